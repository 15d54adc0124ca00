// The register's mode and shift as the host last heard of them, for a plug-in's questions: a
// receipt that was open when the plug-in asked would still look open to the host that has just
// closed it.
#pragma once

#include "commands/FiscalPrinter.h"

namespace talvex {

class HeardState {
  public:
    explicit HeardState(TFiscalPrinter& driver)
        : driver_(driver), mode_(driver.FullECRMode), memoryFlags_(driver.FFMFlags) {}
    ~HeardState() {
        driver_.SetECRMode(mode_);
        driver_.SetFMFlags(memoryFlags_);
    }
    HeardState(const HeardState&) = delete;
    HeardState& operator=(const HeardState&) = delete;

  private:
    TFiscalPrinter& driver_;
    const std::uint8_t mode_, memoryFlags_;
};

}  // namespace talvex
