// The driver of equipment standard 1.0, whose settings come in a value array.
#pragma once

#include "onec/standards/Driver1C.h"

namespace talvex {

class TDriver1Cst : public TDriver1C {
  public:
    TDriver1Cst();

    bool Open(const TValuesArray& array, std::string& deviceID);
    bool DeviceTest(const TValuesArray& array, std::string& description);

    bool LoadLogo(const TValuesArray& array, const std::string& LogoFileName, bool CenterLogo,
                  int& LogoSize, std::string& description);

    bool CloseCheck(const std::string& deviceID, double Cash, double PayByCard, double PayByCredit);

    // When these succeed, the last error stays what it was.
    bool OpenCashDrawer(const std::string& deviceID, int CashDrawerID);
    bool OpenSession(const std::string& deviceID);

    double DiscountOnCheck = 0;  // of every receipt
    double PayType4 = 0;         // the fourth sum with which receipts are paid
};

}  // namespace talvex
