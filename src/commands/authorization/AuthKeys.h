// Which key the driver authorizes itself with. Usually there is one: the host's property, or that
// of the key file, as AuthKeyStorageType says. While the answer to a key change is missing there
// are more, and the register's next verdict on a proof decides between them.
//
// Belongs to the driver object and is guarded like its state.
#pragma once

#include <string_view>
#include <vector>

#include "platform/Bytes.h"

namespace talvex {

class TFiscalPrinter;

class TAuthKeys {
  public:
    explicit TAuthKeys(TFiscalPrinter& printer) : printer_(printer) {}

    // These raise -9 when the key in use isn't one of 16 bytes.
    Bytes GetAuthKey();
    std::vector<Bytes> Candidates();  // the key in use, then those that it may have become

    void Sending(const Bytes& key);   // it is on disk before the register can have it
    void Refused(const Bytes& key);   // by the register, which never got it
    void Accepted(const Bytes& key);  // from now on it is the one in use, and the only one
    void Save(const Bytes& key);

    // A key from its text in a property, or -9 with the property's name.
    static Bytes decode(std::string_view text, std::string_view property);

  private:
    TFiscalPrinter& printer_;
    Bytes saved_;  // what the key file holds, once it was read
};

}  // namespace talvex
