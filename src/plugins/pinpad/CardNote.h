// What a register's open receipt has taken from a card, in a file that outlives the program: it is
// written before the terminal starts, so that no crash and no lost answer makes a customer pay
// twice. Failures are exceptions.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "platform/Files.h"

namespace talvex {

struct CardPayment {
    static constexpr int noReceipt = -1;

    int document = noReceipt;  // of the register, while the receipt is open
    std::int64_t kopecks = 0;
    std::int64_t lastRRN = 0;  // the terminal's, before this operation
    bool isDone = false;       // false: nobody has seen how it ended
    std::int64_t rrn = 0;
    std::string slip;
    std::string terminal;  // its address; nothing in older notes
};

class CardNote {
  public:
    explicit CardNote(const std::string& registerNumber);

    std::optional<CardPayment> read() const;
    void write(const CardPayment& payment) const;
    void remove() const;
    void putAside() const;  // under another name, for whoever wants to know

  private:
    Path file_;
};

}  // namespace talvex
