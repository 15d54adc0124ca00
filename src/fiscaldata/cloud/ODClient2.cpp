/*
 * Builds the JSON of a receipt, a correction or a marking-code check, sends it through the base
 * class and returns the resulting status. Receipts and corrections go through sendDocument, while
 * a check goes through send, and its answer is parsed here. Where logged stands between building
 * and sending, it writes the text to the debug log and passes it on unchanged.
 */
#include "fiscaldata/cloud/ODClient2.h"

#include <nlohmann/json.hpp>

#include "fiscaldata/cloud/Answers.h"

namespace talvex {

namespace {

using nlohmann::json;

std::string logged(std::string text) {
    Logger().Write(LogLevel::Debug, "OD JSON: " + text);
    return text;
}

// An absent member leaves the target empty, which keeps it apart from a zero that the service
// really sent. The type to read follows from the target.
template <class Value>
void takeIfThere(const json& object, const char* name, std::optional<Value>& target) {
    if (object.contains(name)) target = GetValue<Value>(object, name);
}

// The outer members are read without asking whether they are there; only oismResponse and what it
// holds may be missing.
TKMCheckDocStatus ParseKMCheckDocStatus(const std::string& body) {
    const json answer = ParseAnswer(body);
    TKMCheckDocStatus status;
    status.id = GetValue<std::string>(answer, "id");
    const json check = GetValue<json>(answer, "checkResult");
    status.fsCheckStatus = GetValue<std::int32_t>(check, "fsCheckStatus");
    status.fsCheckStatusCause = GetValue<std::int32_t>(check, "fsCheckStatusCause");
    status.fsItemCodeType = GetValue<std::int32_t>(check, "fsItemCodeType");
    status.checkResult = GetValue<std::int32_t>(check, "checkResult");
    status.oismCheckResultCode = GetValue<std::int32_t>(check, "oismCheckResultCode");
    if (check.contains("oismResponse")) {
        const json response = GetValue<json>(check, "oismResponse");
        // Created before its members are read, so a response without any of them still counts as
        // present.
        TOIsmResponse& target = status.oismResponse.emplace();
        takeIfThere(response, "resultCode", target.resultCode);
        takeIfThere(response, "itemCodeType", target.itemCodeType);
        takeIfThere(response, "oismStatus", target.oismStatus);
        takeIfThere(response, "processingResults", target.processingResults);
        takeIfThere(response, "itemId", target.itemId);
    }
    return status;
}

}  // namespace

TODDocStatus TODClient2::SendDocument1C(const standard3::TPositions1C3& receipt,
                                        bool automatic) const {
    // Correction keeps its default of false here.
    return sendDocument(odkind::Receipt, receipt.Id,
                        logged(GetJsonODCheck(receipt, Settings, {.Automatic = automatic})));
}

TODDocStatus TODClient2::SendCorrection1C(
    const standard3::TCheckCorrectionParamsRec3& correction) const {
    return sendDocument(odkind::Correction, correction.Id,
                        GetJsonODCorrection(correction, Settings));
}

// Uses the receipt's builder, not that of the other corrections; the option and the document kind
// mark it as a correction.
TODDocStatus TODClient2::SendCorrection1C_ffd12(const standard3::TPositions1C3& receipt,
                                                bool automatic) const {
    const TODCheckOptions options = {.Correction = true, .Automatic = automatic};
    return sendDocument(odkind::Correction12, receipt.Id,
                        logged(GetJsonODCheck(receipt, Settings, options)));
}

TKMCheckDocStatus TODClient2::SendKMCheck(const TKMCheckQueryRec& query) const {
    TKMCheckDocStatus status = ParseKMCheckDocStatus(
        send(odkind::MarkingCheck, query.id, logged(GetJsonKMCheck(query, Settings))));
    // The GUID is not sent to the service, so it is carried over from the query to let the caller
    // match the status to the request.
    status.GUID = query.GUID;
    return status;
}

}  // namespace talvex
