// The documents of the cloud fiscal service: receipts, corrections and checks of marking codes.
// A value that cannot be written is EDriverError.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "fiscaldata/Positions1C.h"
#include "fiscaldata/Positions1C3.h"
#include "fiscaldata/cloud/Exchange.h"
#include "platform/Bytes.h"

namespace talvex {

// For the first client, as its service reads them.
std::string GetJsonDoc1C(const TPositions1C& receipt, const TODSettings& settings);
std::string GetJsonCorrection1C(const TCheckCorrectionParamsRec22& correction,
                                const TODSettings& settings);

// For the second. A receipt that corrects another has format 1.2; one of an automatic device names
// no cashier.
struct TODCheckOptions {
    bool Correction = false;
    bool Automatic = false;
};
std::string GetJsonODCheck(const standard3::TPositions1C3& receipt, const TODSettings& settings,
                           TODCheckOptions options);
std::string GetJsonODCorrection(const standard3::TCheckCorrectionParamsRec3& correction,
                                const TODSettings& settings);

struct TFractionalQuantityRec {
    std::int32_t Numerator = 0;
    std::int32_t Denominator = 0;
};

struct TKMCheckQueryRec {
    std::string id = newGuid();
    std::string GUID;  // of 1C's request; the service does not see it
    std::int32_t plannedStatus = 0;
    Bytes ItemCode;
    std::optional<std::int32_t> quantityMeasurementUnit;
    std::optional<double> quantity;
    std::optional<TFractionalQuantityRec> fractionalQuantity;
};
std::string GetJsonKMCheck(const TKMCheckQueryRec& query, const TODSettings& settings);

}  // namespace talvex
