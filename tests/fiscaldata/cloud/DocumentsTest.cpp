// The documents that the cloud fiscal service is sent, character by character.

#include <gmock/gmock.h>

#include "fiscaldata/cloud/JsonOD.h"
#include "foundation/DriverError.h"
#include "platform/Date.h"
#include "platform/Files.h"

using namespace talvex;
using namespace talvex::standard3;

namespace {

const std::string id = "{6F9619FF-8B86-D011-B42D-00CF4FC964FF}";
// KeyName is not set, so documents made with these settings have no "key" field.
const TODSettings settings = {.Inn = "7701234567", .Group = "Main"};

// Copies the text, so the result does not depend on how long the literal or string lives.
Bytes bytes(std::string_view text) {
    const ByteView view = bytesOf(text);
    return {view.begin(), view.end()};
}

// A date that cannot exist throws here instead of slipping into a document.
DATE date(const DateTime& value) { return toDate(value).value(); }

// What stands in "content".
std::string contentOf(const std::string& document) {
    // 10 is the length of the name with its quotes and colon. The last character is the brace of
    // the outer object, so "content" must be present and be the last field.
    const std::size_t begin = document.find("\"content\":") + 10;
    return document.substr(begin, document.size() - begin - 1);
}

TEST(CloudDocuments, OfTheFirstClient) {
    TPositions1C receipt = {.Id = id, .PaymentType = 1, .CustomerEmail = "a@b.ru"};
    // With both an email and a phone given, customerContact gets the email.
    receipt.CustomerPhone = "+79161234567";
    // Amounts count ten-thousandths: 150'000 is 15.00. The other four kinds of payment are written
    // as zeros, not left out.
    receipt.Cash = {150'000};
    // The first line is text without a sale and must leave no trace among the positions.
    receipt.Items = {
        TNonFiscalString{"not sent"},
        TFiscalString22{
            .Name = "Чай \"Ява\" 1\\2", .Quantity = 1.5, .PriceWithDiscount = 10, .Tax = 1}};
    EXPECT_EQ(
        GetJsonDoc1C(receipt, settings),
        R"({"id": "{6F9619FF-8B86-D011-B42D-00CF4FC964FF}","inn": "7701234567","group": "Main","content": {"type": 1,"positions": [{"quantity": 1.500000,"price": 10.00,"tax": 1,"text": "Чай \"Ява\" 1\\2","paymentMethodType": 4,"paymentSubjectType": 1}],"checkClose": {"payments": [{"type": 1,"amount": 15.00},{"type": 2,"amount": 0.00},{"type": 14,"amount": 0.00},{"type": 15,"amount": 0.00},{"type": 16,"amount": 0.00}],"taxationSystem": 0},"customerContact": "a@b.ru"}})");

    // Quotes, backslash and line break must be escaped. № and € pass through, but ☃ comes out as a
    // question mark.
    TCheckCorrectionParamsRec22 correction = {.Id = id,
                                              .CorrectionType = 1,
                                              .TaxVariant = 2,
                                              .PaymentType = 3,
                                              .CorrectionBaseName = "Акт \"№ 5\"\n€ ☃",
                                              .CorrectionBaseDate = date({2024, 5, 17, 13, 45, 1}),
                                              .CorrectionBaseNumber = "7\\"};
    correction.Sum = {10'000};
    // This client writes two decimals and rounds: 1'666 is 0.1666 and becomes 0.17, and
    // CashProvision, 40'050 or 4.005, becomes 4.01.
    correction.SumTAX18 = {1'666};
    // The numbering does not follow the order of the fields here: SumTAX110 goes to tax6Sum and
    // SumTAX118 to tax5Sum. The different amounts 2.00 and 3.00 would reveal a swap.
    correction.SumTAX110 = {20'000};
    correction.SumTAX118 = {30'000};
    correction.CashProvision = {40'050};
    // Works on a copy, since settings is shared by the tests. The key name then stands between
    // "group" and "content".
    TODSettings withKey = settings;
    withKey.KeyName = "shop";
    EXPECT_EQ(
        GetJsonCorrection1C(correction, withKey),
        R"({"id": "{6F9619FF-8B86-D011-B42D-00CF4FC964FF}","inn": "7701234567","group": "Main","key": "shop","content": {"correctionType": 1,"type": 3,"description": "Акт \"№ 5\"\n€ ?","causeDocumentDate": "2024-05-17T13:45:01","causeDocumentNumber": "7\\","totalSum": 1.00,"cashSum": 0.00,"eCashSum": 0.00,"prepaymentSum": 0.00,"postpaymentSum": 0.00,"otherPaymentTypeSum": 4.01,"tax1Sum": 0.17,"tax2Sum": 0.00,"tax3Sum": 0.00,"tax4Sum": 0.00,"tax5Sum": 3.00,"tax6Sum": 2.00,"taxationSystem": 2}})");

    // The first client refuses a tax number it has no code for, rather than send a receipt with a
    // wrong rate.
    receipt.Items = {TFiscalString22{.Tax = 7}};
    EXPECT_THROW(GetJsonDoc1C(receipt, settings), EDriverError);
}

TEST(CloudDocuments, ReceiptOfFormat12) {
    TPositions1C3 receipt = {.Id = id, .FFDversion = 4};
    receipt.OperationType = 1;
    receipt.CashierName = "Иванова";
    receipt.Payments.Cash = {150'000};
    receipt.Items = {TFiscalString32{.Name = "Чай 1/2",
                                     .Quantity = 1.5,
                                     .PriceWithDiscount = 10,
                                     .SumWithDiscount = 15,
                                     .Tax = 1,
                                     .TaxSumm = 2.5,
                                     .SignCalculationObject = 33,
                                     .MarkingCode = bytes("0104600000000017215abc\x1D"
                                                          "93dGVz")}};
    EXPECT_EQ(
        GetJsonODCheck(receipt, settings, {}),
        R"({"id":"{6F9619FF-8B86-D011-B42D-00CF4FC964FF}","inn":"7701234567","group":"Main","content":{"type":"1","ffdVersion":4,"positions":[{"quantity":1.5,"price":10,"totalSum":15,"tax":"1","taxSum":2.5,"text":"\u0427\u0430\u0439 1\/2","paymentMethodType":"4","paymentSubjectType":"33","itemCode":"0104600000000017215abc\u001D93dGVz","plannedStatus":1}],"cashier":"\u0418\u0432\u0430\u043D\u043E\u0432\u0430","checkClose":{"payments":[{"type":1,"amount":15},{"type":2,"amount":0},{"type":14,"amount":0},{"type":15,"amount":0},{"type":16,"amount":0}],"taxationSystem":0}}})");
}

// A receipt in which 1C has left nothing out.
TPositions1C3 fullReceipt() {
    // Tax 11 has no code with the second client and is written as an empty text, not refused.
    TFiscalString32 line = {.Name = "Tea", .Quantity = 1, .Tax = 11, .SignMethodCalculation = 1};
    line.Marking = bytes("marking");
    line.MarkingRaw = "bWFya2luZw==";
    line.VendorData = {true, "vp", "vn", "vi"};
    // A numeric sign is sent as a number, here 5. The receipt's own sign, "agent", is no number
    // and becomes 0.
    line.AgentSign = "5";
    line.AdditionalAttribute = "aa";
    line.CountryOfOfigin = "643";
    // Appears twice in the result: as text in unitOfMeasurement and as a number in
    // quantityMeasurementUnit.
    line.MeasurementUnit = "11";
    line.CustomsDeclaration = "cd";
    // A decimal comma is accepted and written as 1.25.
    line.ExciseAmount = "1,25";
    // Only the field with a text may appear in agentInfo; the empty ones are left out.
    line.AgentData = {.Enabled = true, .AgentOperation = "op"};
    line.FractionalQuantity = {true, 1, 3};
    line.IndustryAttribute = {true, "030", "", "n", "v"};
    // Each kind of code has a field of its own. itemCode gets GS1_M although KMK is filled as
    // well, while EAN13 and F6 go to barcodes.
    line.GoodCodeData.Enabled = true;
    line.GoodCodeData.GS1_M = bytes("gs1m");
    line.GoodCodeData.KMK = bytes("kmk");
    line.GoodCodeData.EAN13 = bytes("4600000000017");
    line.GoodCodeData.F6 = bytes("f6");

    TPositions1C3 receipt = {.FFDversion = 4, .Items = {line}, .DeliveryRetail = true};
    receipt.OperationType = 2;
    receipt.TaxVariant = 3;
    // The smallest possible amount, {1}, must arrive as 0.0001: this client does not round to two
    // decimals as the first one does. 1'005'000 becomes 100.5.
    receipt.Payments = {{1'005'000}, {1}, {20'000}, {30'000}, {40'000}};
    receipt.SenderEmail = "s@b";
    receipt.SaleAddress = "sa";
    receipt.SaleLocation = "sl";
    // No CustomerEmail is set, so customerContact falls back to the phone.
    receipt.CustomerPhone = "cp";
    receipt.CustomerInfo = "ci";
    receipt.CustomerINN = "cinn";
    receipt.AdditionalAttribute = "ra";
    receipt.CashierName = "cn";
    receipt.CashierVATIN = "cv";
    receipt.AgentSign = "agent";
    // The empty number is written as an empty text, unlike the empty parts of the industry
    // attributes, which disappear.
    receipt.CorrectionData = {true, 1, "d", date({2024, 5, 7, 0, 0, 0}), ""};
    receipt.AgentData = {true, "ao", "ap", "pp", "aop", "aon", "aoa", "aoi"};
    receipt.UserAttribute = {true, "un", ""};
    // The birth date goes out as 01.02.1980, whereas the other DATE values in the receipt take the
    // form 2024-05-07T08:09:10. The document code 21 becomes a text.
    receipt.CustomerDetail = {.Enabled = true,
                              .Info = "i",
                              .INN = "inn",
                              .DateOfBirthEnabled = true,
                              .DateOfBirth = date({1980, 2, 1, 0, 0, 0}),
                              .Citizenship = "643",
                              .DocumentTypeCodeEnabled = true,
                              .DocumentTypeCode = 21,
                              .DocumentData = "dd",
                              .Address = "a"};
    receipt.OperationalAttribute = {true, date({2024, 5, 7, 8, 9, 10}), 4, "od"};
    receipt.IndustryAttribute = {true, "", "07.05.2024", "n", ""};
    return receipt;
}

TEST(CloudDocuments, ReceiptWithEverything) {
    // Compares the whole content, so a change in the order of fields fails as well as a wrong
    // value. With these options cashierINN is written but the cashier's name is not, although the
    // receipt has one.
    TPositions1C3 receipt = fullReceipt();
    EXPECT_EQ(
        contentOf(GetJsonODCheck(receipt, settings, {.Correction = true, .Automatic = true})),
        R"({"type":"2","ffdVersion":4,"positions":[)"
        R"({"quantity":1,"price":0,"totalSum":0,"tax":"","taxSum":0,"text":"Tea",)"
        R"("paymentMethodType":"1","paymentSubjectType":"1","nomenclatureCode":"bWFya2luZw==",)"
        R"("supplierINN":"vi","supplierInfo":{"phoneNumbers":["vp"],"name":"vn"},"agentType":5,)"
        R"("additionalAttribute":"aa","manufacturerCountryCode":643,"unitOfMeasurement":"11",)"
        R"("customsDeclarationNumber":"cd","excise":1.25,)"
        R"("agentInfo":{"paymentAgentOperation":"op"},"itemCode":"gs1m",)"
        R"("quantityMeasurementUnit":11,"fractionalQuantity":{"Numerator":1,"Denominator":3},)"
        R"("industryAttribute":{"foivId":"030","causeDocumentNumber":"n","value":"v"},)"
        R"("barcodes":{"ean13":"4600000000017","f6":"f6"}}],)"
        R"("additionalAttribute":"ra","customer":"ci","customerINN":"cinn","cashierINN":"cv",)"
        R"("senderEmail":"s@b","settlementAddress":"sa","settlementPlace":"sl",)"
        R"("correctionType":1,"causeDocumentDate":"2024-05-07T00:00:00","causeDocumentNumber":"",)"
        R"("customerContact":"cp","agentType":0,"paymentTransferOperatorPhoneNumbers":["pp"],)"
        R"("paymentAgentOperation":"ao","paymentAgentPhoneNumbers":["ap"],)"
        R"("paymentOperatorPhoneNumbers":["aop"],"paymentOperatorName":"aon",)"
        R"("paymentOperatorAddress":"aoa","paymentOperatorINN":"aoi",)"
        R"("supplierPhoneNumbers":["aop"],"additionalUserAttribute":{"name":"un","value":""},)"
        R"("customerInfo":{"name":"i","inn":"inn","birthDate":"01.02.1980","citizenship":"643",)"
        R"("identityDocumentCode":"21","identityDocumentData":"dd","address":"a"},)"
        R"("operationalAttribute":{"date":"2024-05-07T08:09:10","id":4,"value":"od"},)"
        R"("industryAttribute":{"causeDocumentDate":"07.05.2024","causeDocumentNumber":"n"},)"
        R"("checkClose":{"payments":[{"type":1,"amount":100.5},{"type":2,"amount":0.0001},)"
        R"({"type":14,"amount":2},{"type":15,"amount":3},{"type":16,"amount":4}],)"
        R"("taxationSystem":3}})");

    // The same receipt in an older format must drop these names entirely, not send them empty. The
    // missing correctionType has another cause: this call does not set Correction.
    receipt.FFDversion = 2;
    const std::string older = GetJsonODCheck(receipt, settings, {});
    for (const char* name :
         {"itemCode", "quantityMeasurementUnit", "fractionalQuantity", "industryAttribute",
          "barcodes", "customerInfo", "operationalAttribute", "correctionType"})
        EXPECT_THAT(older, Not(testing::HasSubstr(name)));
}

TEST(CloudDocuments, RefuseTextsThatShouldBeNumbers) {
    // Both fields are texts in 1C's data but numbers in the document. The pointers to members let
    // one loop spoil them in turn, each on a fresh line, so that a refusal can have only one
    // cause.
    for (std::string TFiscalString32::*field :
         {&TFiscalString32::MeasurementUnit, &TFiscalString32::ExciseAmount}) {
        TFiscalString32 line;
        line.*field = "шт";
        EXPECT_THROW(GetJsonODCheck({.FFDversion = 4, .Items = {line}}, settings, {}),
                     EDriverError);
    }
}

TEST(CloudDocuments, CorrectionAndMarkingCheckOfTheSecondClient) {
    TCheckCorrectionParamsRec3 correction;
    // CorrectionBaseName and CorrectionBaseNumber stay empty and are left out, while sums of zero
    // are all written.
    correction.CorrectionType = 1;
    correction.PaymentType = 3;
    correction.CorrectionBaseDate = date({2024, 5, 7, 0, 0, 0});
    // The same amount is the total and the sum without tax, so 100.05 must show up in totalSum and
    // in tax4Sum.
    correction.Sum = {1'000'500};
    correction.SettlementPlace = "sp";
    correction.SumTAXNone = {1'000'500};
    correction.CashierVATIN = "cv";
    EXPECT_EQ(contentOf(GetJsonODCorrection(correction, settings)),
              R"({"correctionType":1,"type":3,"causeDocumentDate":"2024-05-07T00:00:00",)"
              R"("totalSum":100.05,"settlementPlace":"sp","cashSum":0,"eCashSum":0,)"
              R"("prepaymentSum":0,"postpaymentSum":0,"otherPaymentTypeSum":0,"tax1Sum":0,)"
              R"("tax2Sum":0,"tax3Sum":0,"tax4Sum":100.05,"tax5Sum":0,"tax6Sum":0,)"
              R"("taxationSystem":0,"cashierINN":"cv"})");

    // The GUID serves the caller alone and must not appear. Fields of quantity that are not set
    // are left out.
    TKMCheckQueryRec query = {.GUID = "not sent", .plannedStatus = 2, .ItemCode = bytes("01\"")};
    EXPECT_EQ(contentOf(GetJsonKMCheck(query, settings)),
              R"({"plannedStatus":2,"itemCode":"01\""})");
    // Zero is a valid unit and must be written: what decides is whether the field is set, not its
    // value.
    query.quantityMeasurementUnit = 0;
    query.quantity = 0.125;
    // The names are in lower case here, whereas a receipt's line has Numerator and Denominator.
    query.fractionalQuantity = {1, 8};
    EXPECT_EQ(contentOf(GetJsonKMCheck(query, settings)),
              R"({"plannedStatus":2,"itemCode":"01\"","quantityMeasurementUnit":0,)"
              R"("quantity":0.125,"fractionalQuantity":{"numerator":1,"denominator":8}})");
}

}  // namespace
