/*
 * Has the marking code of an item checked before its sale, through the register's driver or
 * through the cloud client, and later binds a code to a registered line. RequestKM leaves its
 * verdict in device.FProcessingKMResult; GetProcessingKMResult hands that to 1C as XML, and
 * ConfirmKM consults it before the register is told to accept or decline. Both therefore depend on
 * a RequestKM that came before. Codes that 1C wants kept from the server skip the check and are
 * collected in FOSUCodes, which opening a session empties.
 */
#include "onec/receipts/Marking3.h"

#include "fiscaldata/cloud/ODClient2.h"
#include "foundation/BinUtils.h"
#include "foundation/CodePage.h"
#include "onec/device/Tags1C.h"
#include "onec/receipts/Cloud1C.h"

namespace talvex::standard3 {

namespace {

// A status of 3 is checked and right, 1 is checked and found wrong, 0 is not checked. Higher bits
// are masked away here.
constexpr int wasChecked = 1, isRight = 2;  // bits of every status of a check
// Announce stores it for a code that was not examined, and ConfirmKM takes it as the sign that
// there is nothing to accept or decline.
constexpr int unknownMarking = 255;

// Without a status, which is -1, nothing has been found right.
bool IsRight(int status) { return status >= 0 && (status & isRight) != 0; }

// Tells whether the server answered, not what it thought of the code: a status of 1, checked and
// wrong, still gives 0, while -1 gives 2.
int StatusFor(int serversAnswer) { return serversAnswer >= 0 ? 0 : 2; }

// Sends nothing to the register. The result is marked as right and as OSU, so
// GetProcessingKMResult has something to report and ConfirmKM knows to skip it.
void Announce(TDevice1C& device, const TRequestKM& request) {
    device.Logger().Debug("Признак ОСУ {}", decode(request.MarkingCode, AnsiPage));
    device.FOSUCodes.insert(request.MarkingCode);
    device.FProcessingKMResult = {
        .GUID = request.GUID, .Res = true, .isOSU = true, .MarkingType2 = unknownMarking};
}

// The register has accepted the check by now, so an answer that cannot be read fails nothing.
std::optional<int> StatusInfo(TDevice1C& device) try {
    // The driver hands the TLV data over as hex digits, which become bytes again before they are
    // parsed.
    return LoadStatusInfo(HexToStr(device.Driver().get(&ITalvex49::Get_TLVDataHex)));
} catch (const std::exception& error) {
    device.Logger().Error("The marking server's answer: {}", error.what());
    return std::nullopt;
}

// Sets the request's properties, runs the check, then reads two verdicts. The local one goes back
// to 1C at once, the server's waits in FProcessingKMResult. With a local result of 1 and a server
// status of -1, 1C first hears "checked, not right" and afterwards gets RequestStatus 2 with Res
// false.
std::string Check(TDevice1C& device, const TRequestKM& request) {
    using I = ITalvex49;
    const TMainObject& driver = device.Driver();
    device.SetAdminPassword();
    driver.set(&I::Set_MeasureUnit, request.MeasureOfQuantity);
    // A request that names no quantity is checked as one piece.
    driver.set(&I::Set_Quantity, request.HasQuantity ? request.Quantity : 1);
    driver.set(&I::Set_DivisionalQuantity, request.FractionalQuantity);
    driver.set(&I::Set_Numerator, std::to_string(request.Numerator));
    driver.set(&I::Set_Denominator, std::to_string(request.Denominator));
    driver.set(&I::Set_ItemStatus, request.PlannedStatus);
    // Hex digits carry bytes that plain text might lose, such as separators inside a code.
    driver.set(&I::Set_BarcodeHex, StrToHex(request.MarkingCode));
    driver.set(&I::Set_CheckItemMode, 0);
    device.Do(&I::FNCheckItemBarcode2);
    // The code may have been announced earlier for sale without a check. It has had one now, so
    // the announcement no longer holds.
    device.FOSUCodes.erase(request.MarkingCode);

    const int here = driver.get(&I::Get_CheckItemLocalResult);
    const int atServer = driver.get(&I::Get_KMServerCheckingStatus);
    device.FProcessingKMResult = {.RequestStatus = StatusFor(atServer),
                                  .GUID = request.GUID,
                                  .Res = IsRight(atServer),
                                  .ResultCode = atServer,
                                  .StatusInfo = StatusInfo(device),
                                  .MarkingType2 = driver.get(&I::Get_MarkingType2)};
    return RequestKMResultToXML(here & wasChecked, here & isRight);
}

// The cloud counterpart of Check. One call brings both verdicts: fsCheckStatus is returned to 1C
// at once, checkResult is kept for GetProcessingKMResult.
std::string ODRequestKM(TDevice1C& device, const TRequestKM& request) {
    TKMCheckQueryRec query = {.GUID = request.GUID,
                              .plannedStatus = request.PlannedStatus,
                              .ItemCode = request.MarkingCode};
    // With another planned status, such as 1, measure and quantity stay out of the query even if
    // 1C gave them. The fraction below goes along with any status.
    const bool isSoldInParts = request.PlannedStatus == 2 || request.PlannedStatus == 4;
    if (isSoldInParts && request.HasMeasureOfQuantity)
        query.quantityMeasurementUnit = request.MeasureOfQuantity;
    if (isSoldInParts && request.HasQuantity) query.quantity = request.Quantity;
    if (request.FractionalQuantity)
        query.fractionalQuantity = {request.Numerator, request.Denominator};

    TODClient2 client(receipts::cloudHttps);
    client.Settings = receipts::ODSetParams(device.Params);
    const TKMCheckDocStatus status = client.SendKMCheck(query);
    // RequestStatus and Res come from different fields, so an answered request can still hold a
    // code that is not right. HandleCode is 0 both without a response and with one that lacks a
    // code.
    device.FProcessingKMResult = {
        .RequestStatus = StatusFor(status.oismCheckResultCode),
        .GUID = status.GUID,
        .Res = IsRight(status.checkResult),
        .ResultCode = status.checkResult,
        .HandleCode = status.oismResponse ? status.oismResponse->resultCode.value_or(0) : 0};
    return RequestKMResultToXML(status.fsCheckStatus & wasChecked, status.fsCheckStatus & isRight);
}

}  // namespace

// Leaves FProcessingKMResult alone, since RequestKM resets that itself.
void OpenSessionRegistrationKM(TDevice1C& device) {
    device.Logger().Debug("OpenSessionRegistrationKM");
    device.FOSUCodes.clear();
}

// The announced codes outlive this call; they go when the next session opens.
void CloseSessionRegistrationKM(TDevice1C& device) {
    device.Logger().Debug("CloseSessionRegistrationKM");
}

void RequestKM(TDevice1C& device, std::string_view RequestKM, std::string& RequestKMResult) {
    const bool isElsewhere = device.IsElsewhere("RequestKM");
    if (device.Params.KgKKTEnabled) return;
    device.Logger().Debug("RequestKM {}", RequestKM);
    // The old verdict goes before anything below can raise. Otherwise a failed request would leave
    // 1C reading the verdict on the code before.
    device.FProcessingKMResult.reset();
    const TRequestKM request = LoadRequestKM(RequestKM);
    // The wish to keep a code from the server counts for the register alone; the cloud path checks
    // it regardless. RequestKMResult stays as the caller passed it.
    if (!isElsewhere && request.NotSendToServer) return Announce(device, request);
    RequestKMResult = isElsewhere ? ODRequestKM(device, request) : Check(device, request);
    device.Logger().Debug("RequestKM: {}", RequestKMResult);
}

// The cloud service is asked about once, the register as often as 1C likes.
void GetProcessingKMResult(TDevice1C& device, std::string& ProcessingKMResult, int& RequestStatus) {
    const bool isElsewhere = device.IsElsewhere("GetProcessingKMResult");
    if (device.Params.KgKKTEnabled) return;
    if (isElsewhere && !device.FProcessingKMResult)
        throw std::runtime_error("Не была произведена проверка КМ");
    // For the register a missing verdict becomes a default one instead of the error above.
    const TProcessingKMResult found = device.FProcessingKMResult.value_or(TProcessingKMResult());
    if (isElsewhere) device.FProcessingKMResult.reset();
    RequestStatus = found.RequestStatus;
    ProcessingKMResult = found.ToXML();
    device.Logger().Debug("RequestStatus: {}", RequestStatus);
    device.Logger().Debug("GetProcessingKMResult: {}", ProcessingKMResult);
}

void ConfirmKM(TDevice1C& device, std::string_view /*RequestGUID*/, int ConfirmationType) {
    constexpr int accept = 0;
    if (device.IsElsewhere("ConfirmKM")) return;
    device.Logger().Debug("ConfirmKM {}", ConfirmationType);
    const TProcessingKMResult found = device.FProcessingKMResult.value_or(TProcessingKMResult());
    // An announced code was not checked by the register, which thus has no check to accept or
    // decline.
    if (found.isOSU) return device.Logger().Debug("OSU, skip");
    if (found.MarkingType2 == unknownMarking)
        return device.Logger().Debug("MarkingType2 = 255, skip");
    device.SetAdminPassword();
    // Zero accepts; any other ConfirmationType declines.
    device.Do(ConfirmationType == accept ? &ITalvex49::FNAcceptMakringCode
                                         : &ITalvex49::FNDeclineMarkingCode);
}

void SendMarkingCode(TDevice1C& device, const Bytes& Code, bool IsOSU) {
    constexpr std::size_t shortestCode = 8;
    constexpr int unrecognisedCode = 1300;
    if (Code.empty()) return;
    // The decoded text serves the log and tag 1300. FNSendItemBarcode gets the original bytes as
    // hex, untouched by the code page.
    const std::string text = decode(Code, AnsiPage);
    device.Logger().Debug("SendMarkingCode Code: {} OSU: {}", text, IsOSU);
    // Seven bytes still go as a string in tag 1300, eight go to FNSendItemBarcode.
    if (Code.size() < shortestCode) {
        device.Logger().Debug("Длина КМ < 8, привязка тега 1300");
        return SendStrTag(device, TagOf::Operation, unrecognisedCode, text,
                          "ошибка передачи тега 1300 в операции");
    }
    device.Driver().set(&ITalvex49::Set_BarcodeHex, StrToHex(Code));
    device.Driver().set(&ITalvex49::Set_MCOSUSign, IsOSU);
    device.Do(&ITalvex49::FNSendItemBarcode, "Ошибка привязки КМ");
}

}  // namespace talvex::standard3
