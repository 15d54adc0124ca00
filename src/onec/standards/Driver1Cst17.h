// The drivers of equipment standards 1.7 and 2.2, to which 1C:Enterprise hands over whole
// documents. They differ in their settings, and the latter's receipts can go to the cloud service.
#pragma once

#include "onec/standards/SettingsDriver1C.h"

namespace talvex {

class TDriver1Cst17 : public TSettingsDriver1C {
  public:
    TDriver1Cst17() : TDriver1Cst17("TDriver1Cst17", Standard17, 21) {}

  protected:
    TDriver1Cst17(const char* name, Standard1C standard, int BPOVersion);
    std::vector<SettingsPage1C> Settings() override;

  private:
    std::string logFile_;
};

class TDriver1Cst22 : public TDriver1Cst17 {
  public:
    TDriver1Cst22() : TDriver1Cst17("TDriver1Cst22", Standard22, 22) {}

  private:
    std::vector<SettingsPage1C> Settings() override;
};

}  // namespace talvex
