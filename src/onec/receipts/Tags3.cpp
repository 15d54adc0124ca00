/*
 * Sends what a receipt says besides its amounts as numbered tags. SendTags32 sends those of the
 * whole receipt and BindTags those of one line, and the two differ in the TagOf they pass on. The
 * small builders turn a record into a list of tags and touch no device; the callers send that list
 * flat or nest it under a tag of its own. The device's FFFDVersion decides which groups go.
 */
#include "onec/receipts/Tags3.h"

#include <cmath>

#include "foundation/BinUtils.h"
#include "foundation/CodePage.h"
#include "foundation/DriverError.h"
#include "onec/device/Tags1C.h"
#include "onec/documents/ReceiptXml3.h"
#include "onec/receipts/FiscalLine.h"
#include "onec/receipts/Marking3.h"
#include "platform/Date.h"

namespace talvex::standard3 {

namespace {

// The numbers grow with the format, so the code can compare them: 1256 goes from 4 on, 1197 below
// 4.
constexpr int format105 = 2, format11 = 3, format12 = 4;  // FFFDVersion
constexpr std::string_view notSent = "Ошибка отправки тега ";
constexpr std::string_view notPassed = "Ошибка передачи тега ";

std::string textOf(const Bytes& ansi) { return decode(ansi, AnsiPage); }

// One list for two places: SendTags32 sends it flat for the whole receipt, BindTags nests it in
// 1223 for a line.
Tag1C::Members AgentTags(const TAgentData& agent) {
    return {{1044, agent.AgentOperation},        {1073, agent.AgentPhone},
            {1074, agent.PaymentProcessorPhone}, {1075, agent.AcquirerOperatorPhone},
            {1026, agent.AcquirerOperatorName},  {1005, agent.AcquirerOperatorAddress},
            {1016, agent.AcquirerOperatorINN}};
}

Tag1C::Members IndustryTags(const TIndustryAttribute& attribute) {
    if (!attribute.Enabled) return {};  // a date alone says nothing
    return {{1262, attribute.IdentifierFOIV, notSent},
            {1263, attribute.DocumentDate, notSent},
            {1264, attribute.DocumentNumber, notSent},
            {1265, attribute.AttributeValue, notSent}};
}

Tag1C::Members CustomerTags(const TCustomerDetail& customer) {
    // The fraction of a DATE is the time of day, so 45356.75 is cut to 45356, which is 05.03.2024.
    // Without a birthday, or with one that cannot be written as text, the tag gets an empty text.
    const auto birthday =
        customer.DateOfBirthEnabled ? dateToText(std::trunc(customer.DateOfBirth)) : std::nullopt;
    // For 1245 the flag decides and not the number, so an enabled document type of 0 still goes as
    // "0".
    return {{1227, customer.Info},
            {1228, customer.INN},
            {1243, birthday.value_or("")},
            {1244, customer.Citizenship},
            {1245, customer.DocumentTypeCodeEnabled ? std::to_string(customer.DocumentTypeCode)
                                                    : std::string()},
            {1246, customer.DocumentData},
            {1254, customer.Address}};
}

// 1C sends it with an empty date and a zero when there is nothing to say.
Tag1C::Members OperationalTags(const TOperationalAttribute& attribute) {
    if (attribute.DateTime == 0 && attribute.OperationID == 0 && attribute.OperationData.empty())
        return {};
    return {{1271, static_cast<std::uint8_t>(attribute.OperationID)},
            {1272, attribute.OperationData},
            {1273, Tag1C::Date{attribute.DateTime}}};
}

// Tag 1235 repeats, once for each payment and in their order: two payments give two entries with
// four members each. No payments give an empty list.
Tag1C::Members PaymentTags(const std::vector<TElectronicPayment>& payments) {
    Tag1C::Members tags;
    for (const TElectronicPayment& payment : payments)
        tags.push_back({1235, Tag1C::Members{{1082, payment.Amount},
                                             {1236, payment.PaymentMethod},
                                             {1237, textOf(payment.Identifiers)},
                                             {1238, textOf(payment.AdditionalInformation)}}});
    return tags;
}

// The basis has its number where its name belongs, which the tax office has always got so. Not all
// registers take the other tag.
void SendCorrection(TDevice1C& device, const TCorrectionData& correction) {
    if (!correction.Enabled) return;
    SendTags(device, TagOf::Document,
             {{1177, correction.Number},
              {1173, static_cast<std::uint8_t>(correction.AType)},
              {1178, Tag1C::Date{std::trunc(correction.Date)}}});
    // Sent apart from the three tags above, so that a register that refuses 1179 has them already.
    // A driver error ends in the log; other exceptions still leave the function.
    try {
        SendTags(device, TagOf::Document, {{1179, correction.Number}});
    } catch (const EDriverError& error) {
        device.Logger().Error("The number of the correction's basis: {}", error.what());
    }
}

// Registers below format 1.2 know one code for a line, which may be the one of its kind of goods.
void SendGoodsCode(TDevice1C& device, const TFiscalString32& line) {
    using I = ITalvex49;
    // Two spaces count as no marking, like an empty value. With a real one GoodCodeData is not
    // looked at.
    const Bytes blank = {' ', ' '};
    device.Logger().Debug("Marking = {}", StrToHex(line.Marking));
    if (!line.Marking.empty() && line.Marking != blank)
        return SendTags(device, TagOf::Operation, {{1162, line.Marking, notPassed}});
    const TItemCodeData code = GetItemCodeData(line.GoodCodeData);
    if (code.MarkingType < 0) return;
    const TMainObject& driver = device.Driver();
    // The command takes its values from the driver's properties, so all four are set ahead of it.
    // Empty ones are set too, or the value of an earlier line would stay.
    driver.set(&I::Set_MarkingType, code.MarkingType);
    driver.set(&I::Set_GTIN, textOf(code.GTIN));
    driver.set(&I::Set_SerialNumber, textOf(code.SerialNumber));
    driver.set(&I::Set_BarCode, textOf(code.Barcode));
    device.Do(&I::FNSendItemCodeData, "Ошибка передачи тега 1162");
}

// The line's own code goes first, with a flag that tells whether FOSUCodes has it. The codes by
// kind follow without the flag, empty ones included.
void SendMarkingCodes(TDevice1C& device, const TFiscalString32& line) {
    SendMarkingCode(device, line.MarkingCode, device.FOSUCodes.contains(line.MarkingCode));
    const TGoodCodeData& codes = line.GoodCodeData;
    for (const Bytes* code :
         {&codes.NotIdentified, &codes.EAN8, &codes.EAN13, &codes.ITF14, &codes.GS1_0, &codes.GS1_M,
          &codes.KMK, &codes.MI, &codes.EGAIS20, &codes.EGAIS30, &codes.F1, &codes.F2, &codes.F3,
          &codes.F4, &codes.F5, &codes.F6})
        SendMarkingCode(device, *code);
}

}  // namespace

void SendTags32(TDevice1C& device, const TPositions1C3& receipt, bool IsCorrection) {
    const int format = device.FFFDVersion;
    const auto send = [&](const Tag1C::Members& tags) { SendTags(device, TagOf::Document, tags); };
    if (!receipt.AdditionalAttribute.empty())
        receipts::PrintPair(device, "ДОП.РЕКВ.", receipt.AdditionalAttribute);
    send({{1192, receipt.AdditionalAttribute}});
    send(AgentTags(receipt.AgentData));
    send({{1171, receipt.VendorData.VendorPhone},
          AgentTag(1057, receipt.AgentSign),
          UserAttributeTag(receipt.UserAttribute)});
    if (IsCorrection) SendCorrection(device, receipt.CorrectionData);
    const TCustomerDetail& customer = receipt.CustomerDetail;
    // Format 2 has the customer as two flat tags, 4 and later as the nested 1256. Format 3 gets
    // neither here.
    if (format == format105) send({{1227, customer.Info}, {1228, customer.INN}});
    if (format >= format12) send({{1256, CustomerTags(customer), notSent}});
    send({{1270, OperationalTags(receipt.OperationalAttribute), notSent},
          {1261, IndustryTags(receipt.IndustryAttribute), notSent},
          {1234, PaymentTags(receipt.ElectronicPayments), notSent}});
}

void BindTags(TDevice1C& device, const TFiscalString32& line) {
    const int format = device.FFFDVersion;
    const auto send = [&](const Tag1C::Members& tags) { SendTags(device, TagOf::Operation, tags); };
    device.Logger().Debug("BindTags, FFFDVersion = {}", format);
    // Formats 2 and 3 take one code for the goods, 4 takes the marking codes and the industry's
    // attribute. Another format gets neither and goes on with the tags below.
    if (format == format105 || format == format11) SendGoodsCode(device, line);
    if (format == format12) {
        SendMarkingCodes(device, line);
        send(IndustryTags(line.IndustryAttribute));
    }
    send({{1230, line.CountryOfOfigin},
          {1231, line.CustomsDeclaration},
          {1191, line.AdditionalAttribute}});
    if (format < format12) send({{1197, line.MeasurementUnit}});
    receipts::SendExcise(device, line.ExciseAmount);
    const TVendorData& vendor = line.VendorData;
    // The vendor's phone and name are nested in 1224, but the INN stands beside it as 1226.
    send({{1223, AgentTags(line.AgentData)},
          {1224, Tag1C::Members{{1171, vendor.VendorPhone}, {1225, vendor.VendorName}}},
          {1226, vendor.VendorINN},
          AgentTag(1222, line.AgentSign)});
}

}  // namespace talvex::standard3
