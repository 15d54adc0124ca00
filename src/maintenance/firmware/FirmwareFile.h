// Firmware as it lies on the disk: a file, or the description of several that belong together.
//
// Nothing in such a file tells what register it is made for, or who made it. What can be checked is
// checked here: that it is whole, as far as it says so itself, and that nobody writes it meanwhile.
// Failures are EDriverError.
#pragma once

#include <memory>
#include <vector>

#include "platform/TemporaryFolder.h"

namespace talvex {

class TFirmwareFile {
  public:
    // Read once, into a private copy of the same name, from which all writing goes.
    explicit TFirmwareFile(const Path& original);

    const Bytes& Data() const { return data_; }
    Path Copy() const { return folder_->path() / original_.filename(); }
    void CheckOriginal() const;  // it still is what was read

  private:
    Path original_;
    Bytes data_;
    std::unique_ptr<TemporaryFolder> folder_;
};

struct TFirmwarePart {
    TFirmwareFile File;
    bool SaveTables = false;
};

// In the order in which they are written. A description may name no file at all.
std::vector<TFirmwarePart> ReadFirmware(const Path& file, bool saveTables);

}  // namespace talvex
