/*
 * Turns a receipt or correction into its JSON text and passes it, with its Id and document kind,
 * to sendDocument, whose status is returned unchanged.
 */
#include "fiscaldata/cloud/ODClient.h"

#include "fiscaldata/cloud/JsonOD.h"

namespace talvex {

TODDocStatus TODClient::SendDocument1C(const TPositions1C& receipt) const {
    return sendDocument(odkind::Receipt, receipt.Id, GetJsonDoc1C(receipt, Settings));
}

TODDocStatus TODClient::SendCorrection1C(const TCheckCorrectionParamsRec22& correction) const {
    return sendDocument(odkind::Correction, correction.Id,
                        GetJsonCorrection1C(correction, Settings));
}

}  // namespace talvex
