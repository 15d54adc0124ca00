// Has the receipts and corrections of 1C's standard 2.2 made by the cloud fiscal service.
#pragma once

#include "fiscaldata/Positions1C.h"
#include "fiscaldata/cloud/Exchange.h"

namespace talvex {

class TODClient : public TODExchange {
  public:
    explicit TODClient(HttpsClient http = {})
        : TODExchange("TODClient", TODGeneration::First, std::move(http)) {}

    TODDocStatus SendDocument1C(const TPositions1C& receipt) const;
    TODDocStatus SendCorrection1C(const TCheckCorrectionParamsRec22& correction) const;
};

}  // namespace talvex
