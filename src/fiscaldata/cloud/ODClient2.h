// Has the receipts, corrections and marking-code checks of 1C's standards 3.x made by the cloud
// fiscal service.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "fiscaldata/cloud/Exchange.h"
#include "fiscaldata/cloud/JsonOD.h"

namespace talvex {

// What the state's information system answered, as far as it did.
struct TOIsmResponse {
    std::string dateTime;
    std::optional<std::int32_t> resultCode;
    std::optional<std::int32_t> itemCodeType;
    std::optional<std::int32_t> oismStatus;
    std::optional<std::int32_t> processingResults;
    std::optional<std::string> itemId;
};

struct TKMCheckDocStatus {
    std::string id;
    std::string GUID;  // of 1C's request
    std::string deviceSN;
    std::string deviceRN;
    std::string fsNumber;
    std::string processedAt;
    std::string content;
    std::int32_t fsCheckStatus = 0;  // bit 0: checked, bit 1: the code is right
    std::int32_t fsCheckStatusCause = 0;
    std::int32_t fsItemCodeType = 0;
    std::int32_t checkResult = 0;
    std::int32_t oismCheckResultCode = 0;
    std::optional<TOIsmResponse> oismResponse;
};

class TODClient2 : public TODExchange {
  public:
    explicit TODClient2(HttpsClient http = {})
        : TODExchange("TODClient2", TODGeneration::Second, std::move(http)) {}

    // An automatic device has no cashier.
    TODDocStatus SendDocument1C(const standard3::TPositions1C3& receipt, bool automatic) const;
    TODDocStatus SendCorrection1C(const standard3::TCheckCorrectionParamsRec3& correction) const;
    TODDocStatus SendCorrection1C_ffd12(const standard3::TPositions1C3& receipt,
                                        bool automatic) const;
    TKMCheckDocStatus SendKMCheck(const TKMCheckQueryRec& query) const;
};

}  // namespace talvex
