#include "commands/bridge/BridgeMessages.h"

#include <algorithm>
#include <nlohmann/json.hpp>

#include "fiscaldata/OutsideJson.h"
#include "foundation/Log.h"
#include "foundation/Text.h"

namespace talvex {

namespace {

using Json = nlohmann::ordered_json;

std::string message(const std::string& serial, const std::string& function, Json data) {
    const Json whole = {{"ecrSerial", serial}, {"function", function}, {"data", std::move(data)}};
    // A register's text that is no UTF-8 must not cost the message.
    return whole.dump(2, ' ', false, Json::error_handler_t::replace);
}

std::string ErrorCodeToModule(const TError& error) {
    const auto isIn = [&](int first, int last) {
        return error.code >= first && error.code <= last;
    };
    if (isIn(0, 32) || isIn(160, 165)) return "ФН";
    if (isIn(47, 148) || isIn(192, 213)) return "ККТ";
    return isIn(1024, 1280) ? "DRIVER" : error.module;
}

Json ErrorToJSON(const TError& error) {
    return {{"code", error.code}, {"message", error.message}, {"module", ErrorCodeToModule(error)}};
}

Json EcrInfoToJSON(const TEcrInfo& info) {
    return {{"ecrSerial", info.ecrSerial},
            {"ecrRegNumber", info.ecrRegNumber},
            {"ecrInn", info.ecrInn},
            {"fnSerial", info.fnSerial},
            {"fnVersion", info.fnVersion},
            {"fnValidityDate", info.fnValidityDate},
            {"fnFiscalDocumentNumber", info.fnFiscalDocumentNumber},
            {"fnFiscalDocumentCount", info.fnFiscalDocumentCount},
            {"fnFreeMemory", info.fnFreeMemory},
            {"modelName", info.modelName},
            {"ecrFwVersion", info.ecrFwVersion},
            {"hessumVersion", info.hessumVersion},
            {"developer", info.developer},
            {"manufacturer", info.manufacturer},
            {"shiftState", info.shiftState},
            {"ecrDateTime", info.ecrDateTime}};
}

Json imcParamsToJSON(const TimcParams& params) {
    Json json = {{"imcModeProcessing", params.imcModeProcessing},
                 {"imcType", params.imcType},
                 {"itemEstimatedStatus", params.itemEstimatedStatus},
                 {"ki", params.ki}};
    const bool onePiece =
        params.itemQuantity == 1 && params.itemUnits == 0 && params.itemFractionalAmount.empty();
    if (onePiece) return json;
    json["itemQuantity"] = params.itemQuantity;
    json["itemUnits"] = params.itemUnits;
    json["itemFractionalAmount"] = params.itemFractionalAmount;
    return json;
}

Json offlineValidationToJSON(const TofflineValidation& offline) {
    return {{"fmCheck", offline.fmCheck},
            {"fmCheckErrorReason", offline.fmCheckErrorReason},
            {"fmCheckResult", offline.fmCheckResult}};
}

Json onlineValidationToJSON(const TonlineValidation& online) {
    const TitemInfoCheckResult& check = online.itemInfoCheckResult;
    const TmarkOperatorResponse& response = online.markOperatorResponse;
    return {{"imcType", online.imcType},
            {"itemInfoCheckResult",
             {{"ecrStandAloneFlag", check.ecrStandAloneFlag},
              {"imcCheckFlag", check.imcCheckFlag},
              {"imcCheckResult", check.imcCheckResult},
              {"imcEstimatedStatusCorrect", check.imcEstimatedStatusCorrect},
              {"imcStatusInfo", check.imcStatusInfo}}},
            {"markOperatorItemStatus", online.markOperatorItemStatus},
            {"markOperatorResponse",
             {{"itemStatusCheck", response.itemStatusCheck},
              {"responseStatus", response.responseStatus}}},
            {"markOperatorResponseResult", online.markOperatorResponseResult}};
}

// Whether the server has checked the code and found nothing against its sale; or the register works
// without the server, and its own checks have passed.
bool hasPassed(const TexKi& code) {
    constexpr int checkedOnline = 0x0F, checkedAlone = 0x13;
    const auto status = textToInteger(code.ofdstatus);
    if (!status) {
        TLogger("Bridge").Error("HESSUM: Ofdstatus = \"{}\"", code.ofdstatus);
        return false;
    }
    return *status != -1 &&
           ((*status & checkedOnline) == checkedOnline || (*status & checkedAlone) == checkedAlone);
}

BridgeRequest requestOf(const std::string& function) {
    constexpr std::string_view names[] = {"getConnectedEcrList", "connect",     "getEcrInfo",
                                          "imcPermission",       "encryptData", "decryptData"};
    const auto found = std::ranges::find(names, function);
    return found == std::end(names) ? BridgeRequest::Unknown
                                    : static_cast<BridgeRequest>(found - std::begin(names) + 1);
}

}  // namespace

TError BridgeError(int code) {
    constexpr const char* texts[] = {"ККТ не подключена к драйверу.", "ККТ не доступна.",
                                     "Объект драйвера не найден.", "Драйвер занят."};
    return {.code = code, .message = texts[code - bridge_error::NotConnected], .module = "DRIVER"};
}

THessumHeader ParseRequest(const std::string& text) try {
    const Json json = ParseOutsideJson<Json>(text);
    THessumHeader header;
    header.ecrSerial = json.at("ecrSerial").get<std::string>();
    header.function = json.at("function").get<std::string>();
    header.request = requestOf(header.function);
    if (header.request == BridgeRequest::ImcPermission) {
        const Json& permission = json.at("data").at("imcPermission");
        header.data = permission.at("reason").get<std::string>();
        header.boolval = permission.at("success").get<bool>();
    } else if (header.request == BridgeRequest::EncryptData ||
               header.request == BridgeRequest::DecryptData) {
        header.data = json.at("data").at("data").get<std::string>();
        header.protocol = json.at("data").at("dataType").get<std::string>();
    }
    return header;
} catch (const Json::exception&) {
    // Its own text quotes the request, which may hold what is to be encrypted.
    throw std::runtime_error("The service has sent what is no request");
}

std::string EcrListAnswer(const std::vector<TEcrInfo>& registers) {
    Json list = Json::array();
    for (const TEcrInfo& info : registers) list.push_back(EcrInfoToJSON(info));
    return message("", "getConnectedEcrList", {{"ecrList", std::move(list)}});
}

std::string ConnectAnswer(const TError& error) {
    return message("", "connect", {{"error", ErrorToJSON(error)}});
}

std::string EcrInfoAnswer(const std::string& serial, const TEcrInfo& info) {
    return message(serial, "getEcrInfo", {{"ecrInfo", EcrInfoToJSON(info)}});
}

std::string DataAnswer(const THessumHeader& request, const std::string& data, const TError& error) {
    constexpr int mostData = 768;
    Json json = {{"dataType", request.protocol}, {"data", data}, {"error", ErrorToJSON(error)}};
    if (request.request == BridgeRequest::EncryptData) json["mtu"] = mostData;
    return message(request.ecrSerial, request.function, std::move(json));
}

std::string PlainEvent(const std::string& serial, const std::string& name) {
    return message(serial, name, Json::object());
}

std::string ErrorEvent(const std::string& serial, const TError& error) {
    return message(serial, "errorEvent", {{"error", ErrorToJSON(error)}});
}

std::string CashierEvent(const std::string& serial, const std::string& name) {
    return message(serial, "cashierRegistrationEvent", {{"cashierInfo", {{"operatorName", name}}}});
}

std::string ImcDataEvent(const std::string& serial, const TimcDataOnline& data) {
    const Json json = {{"imcParams", imcParamsToJSON(data.imcParams)},
                       {"offlineValidation", offlineValidationToJSON(data.offlineValidation)},
                       {"onlineValidation", onlineValidationToJSON(data.onlineValidation)}};
    return message(serial, "imcOnlineMethodsEvent", {{"imcData", json}});
}

std::string ReceiptEvent(const std::string& serial, int document, const std::vector<TexKi>& codes) {
    Json list = Json::array();
    for (const TexKi& code : codes)
        list.push_back({{"ki", code.ki}, {"ofdstatus", code.ofdstatus}});
    Json receipt = Json::object();
    if (!codes.empty())
        receipt = {{"receipt_id", document},
                   {"ki", std::move(list)},
                   {"ofd_status", std::ranges::all_of(codes, hasPassed) ? "0" : "1"}};
    return message(serial, "receiptData", {{"receiptImcData", std::move(receipt)}});
}

}  // namespace talvex
