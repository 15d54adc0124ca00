// One marking code as the marking-code device service hears of it: what was asked about it, what
// the fiscal storage found by itself, and what the marking server said.
#pragma once

#include <string>

namespace talvex {

struct TimcParams {
    int imcModeProcessing = 0;
    int imcType = 256;  // until the register has told it
    int itemEstimatedStatus = 0;
    std::string ki;  // the code
    double itemQuantity = 1;
    int itemUnits = 0;
    std::string itemFractionalAmount;  // "1/3"
};

struct TofflineValidation {
    bool fmCheck = false;
    std::string fmCheckErrorReason = "other";
    bool fmCheckResult = false;
};

struct TitemInfoCheckResult {
    bool ecrStandAloneFlag = false;
    bool imcCheckFlag = false;
    bool imcCheckResult = false;
    bool imcEstimatedStatusCorrect = false;
    bool imcStatusInfo = false;
};

struct TmarkOperatorResponse {
    bool itemStatusCheck = false;
    bool responseStatus = false;
};

struct TonlineValidation {
    std::string imcType = "Unknown";
    TitemInfoCheckResult itemInfoCheckResult;
    std::string markOperatorItemStatus;
    TmarkOperatorResponse markOperatorResponse;
    std::string markOperatorResponseResult = "incorrect";
};

struct TimcDataOnline {
    TimcParams imcParams;
    TofflineValidation offlineValidation;
    TonlineValidation onlineValidation;
};

// A code of a receipt, and how the marking server's check of it went: bits in decimal, "-1" without
// one.
struct TexKi {
    std::string ki, ofdstatus;
};

}  // namespace talvex
