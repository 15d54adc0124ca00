/*
 * Builds the JSON documents for the cloud fiscal service from receipts, corrections and item code
 * queries. Each public function starts with beginDocument, adds its members to the open content
 * object and ends with Finish. The helpers write into the same JsonWriter and close just what they
 * opened, so the order of calls is the order of members. The two functions for the first client
 * use the spaced form and limit the text to one code page; the others use the ASCII form.
 */
#include "fiscaldata/cloud/JsonOD.h"

#include <fmt/format.h>

#include <iterator>

#include "fiscaldata/cloud/JsonWriter.h"
#include "foundation/CodePage.h"
#include "foundation/DriverError.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "platform/Date.h"
#include "platform/Numbers.h"

namespace talvex {

namespace {

using namespace standard3;

constexpr int format12 = 4;  // as FFDversion

std::string DateTimeToJson(DATE date) {
    // 5 March 2024, 9:07 gives 2024-03-05T09:07:00, without a time zone. A date that cannot be
    // converted does not fail: the fields of a default DateTime are written.
    const DateTime t = fromDate(date).value_or(DateTime{});
    return fmt::format("{}-{:02}-{:02}T{:02}:{:02}:{:02}", t.year, t.month, t.day, t.hour, t.minute,
                       t.second);
}

// The service's code of a tax rate. Newer rates have none.
std::string_view TaxToStr(int tax) {
    // Indexed by tax - 1, and the order is not the numeric one: tax 3 gives "5" and tax 5 gives
    // "3". Outside 1 to 6 the result is empty. The TFiscalString22 line refuses that, while the
    // TFiscalString32 line passes it on.
    constexpr std::string_view codes[] = {"1", "2", "5", "6", "3", "4"};
    return tax >= 1 && tax <= std::ssize(codes) ? codes[tax - 1] : "";
}

// Returns with both the root and content open, so whatever the caller adds lands in content.
// Members of the root have to be written here, before content begins.
JsonWriter beginDocument(JsonWriter::Form form, const std::string& id,
                         const TODSettings& settings) {
    JsonWriter json(form);
    json.BeginObject();
    json.Add("id", id);
    json.Add("inn", settings.Inn);
    json.Add("group", settings.Group);
    json.AddStr("key", settings.KeyName);
    json.BeginObject("content");
    return json;
}

// Used for receipts of both clients. The tax system goes inside checkClose here, whereas
// addCorrectionSums puts it next to the sums.
void addCheckClose(JsonWriter& json, const TPayments& payments, int taxationSystem) {
    json.BeginObject("checkClose");
    json.BeginArray("payments");
    // Pairs each sum with the service's code for that kind of payment. All five are written, also
    // those that are zero.
    const std::pair<int, Currency> kinds[] = {{1, payments.Cash},
                                              {2, payments.ElectronicPayment},
                                              {14, payments.PrePayment},
                                              {15, payments.PostPayment},
                                              {16, payments.Barter}};
    for (const auto& [type, amount] : kinds) {
        json.BeginObject();
        json.Add("type", type);
        json.Add("amount", amount);
        json.End();
    }
    json.End();
    json.Add("taxationSystem", taxationSystem);
    json.End();
}

// Also called with a TCheckCorrectionParamsRec3, which must therefore remain usable as a
// TCheckCorrectionParamsRec22. The pairing of fields and numbered tax sums is fixed here alone:
// swapping two lines would report a sum under another rate. Credit goes out as postpaymentSum and
// CashProvision as otherPaymentTypeSum, in line with how GetJsonDoc1C fills its payments.
void addCorrectionSums(JsonWriter& json, const TCheckCorrectionParamsRec22& correction) {
    json.Add("cashSum", correction.Cash);
    json.Add("eCashSum", correction.ElectronicPayment);
    json.Add("prepaymentSum", correction.AdvancePayment);
    json.Add("postpaymentSum", correction.Credit);
    json.Add("otherPaymentTypeSum", correction.CashProvision);
    json.Add("tax1Sum", correction.SumTAX18);
    json.Add("tax2Sum", correction.SumTAX10);
    json.Add("tax3Sum", correction.SumTAX0);
    json.Add("tax4Sum", correction.SumTAXNone);
    json.Add("tax5Sum", correction.SumTAX118);
    json.Add("tax6Sum", correction.SumTAX110);
    json.Add("taxationSystem", correction.TaxVariant);
}

// The first client's service knows the characters of one page only.
std::string finishAnsi(JsonWriter& json) {
    // Encoding and decoding again leaves only characters that the page has. Doing it on the
    // finished JSON covers every text in it at once, and the result is ordinary text again, not
    // bytes of the page.
    return decode(encode(json.Finish(), AnsiPage), AnsiPage);
}

// The e-mail address wins over the phone number; if both are empty, so is the result. A template,
// because the receipts of both clients have these two fields. The reference points into the
// receipt, which must outlive it.
const std::string& contactOf(const auto& receipt) {
    return receipt.CustomerEmail.empty() ? receipt.CustomerPhone : receipt.CustomerEmail;
}

void addFiscalString(JsonWriter& json, const TFiscalString22& line) {
    // A rate without a code, such as 7, stops the whole document, not just this line.
    const std::string_view tax = TaxToStr(line.Tax);
    if (tax.empty())
        RaiseError(result::OtherFailure, fmt::format("Invalid Tax Value: {}", line.Tax));
    json.BeginObject();
    // AddNumber takes the digits as text, so the number of decimals is settled here: 1.5 goes out
    // as 1.500000.
    json.AddNumber("quantity", Format("%.6f", line.Quantity));
    json.Add("price", line.PriceWithDiscount);
    json.AddNumber("tax", tax);
    json.Add("text", line.Name);
    json.Add("paymentMethodType", line.SignMethodCalculation);
    json.Add("paymentSubjectType", line.SignCalculationObject);
    json.End();
}

// Numbers that 1C hands over as texts. Codes that are none count as 0.
void addCode(JsonWriter& json, std::string_view name, const std::string& text) {
    // Parsed and printed again, so that digits reach the JSON whatever the host wrote: "abc"
    // becomes 0. An empty text leaves the member out.
    if (!text.empty()) json.AddNumber(name, std::to_string(textToInteger(text).value_or(0)));
}

// The strict counterpart of addCode: text that is no number ends the document with an error
// quoting it, where addCode would send 0.
template <class Number>
Number required(const std::optional<Number>& number, const std::string& text) {
    if (!number) RaiseError(result::OtherFailure, fmt::format("'{}' is not a number", text));
    return *number;
}

// Opens no object of its own but writes into the one that is open: agentInfo for a line, content
// for the whole receipt.
void addAgent(JsonWriter& json, const standard3::TAgentData& agent) {
    json.AddStrAsList("paymentTransferOperatorPhoneNumbers", agent.PaymentProcessorPhone);
    json.AddStr("paymentAgentOperation", agent.AgentOperation);
    json.AddStrAsList("paymentAgentPhoneNumbers", agent.AgentPhone);
    json.AddStrAsList("paymentOperatorPhoneNumbers", agent.AcquirerOperatorPhone);
    json.AddStr("paymentOperatorName", agent.AcquirerOperatorName);
    json.AddStr("paymentOperatorAddress", agent.AcquirerOperatorAddress);
    json.AddStr("paymentOperatorINN", agent.AcquirerOperatorINN);
}

void addIndustryAttribute(JsonWriter& json, const TIndustryAttribute& attribute) {
    // Serves a line as well as the whole receipt. When disabled, the object is missing altogether
    // rather than empty.
    if (!attribute.Enabled) return;
    json.BeginObject("industryAttribute");
    json.AddStr("foivId", attribute.IdentifierFOIV);
    json.AddStr("causeDocumentDate", attribute.DocumentDate);
    json.AddStr("causeDocumentNumber", attribute.DocumentNumber);
    json.AddStr("value", attribute.AttributeValue);
    json.End();
}

// Does not look at Enabled; the caller has to.
void addGoodCodes(JsonWriter& json, const TGoodCodeData& codes) {
    json.BeginObject("barcodes");
    json.AddStr("ean8", codes.EAN8);
    json.AddStr("ean13", codes.EAN13);
    json.AddStr("itf14", codes.ITF14);
    json.AddStr("gs1", codes.GS1_0);
    json.AddStr("mi", codes.MI);
    json.AddStr("egais20", codes.EGAIS20);
    json.AddStr("egais30", codes.EGAIS30);
    json.AddStr("f1", codes.F1);
    json.AddStr("f2", codes.F2);
    json.AddStr("f3", codes.F3);
    json.AddStr("f4", codes.F4);
    json.AddStr("f5", codes.F5);
    json.AddStr("f6", codes.F6);
    json.End();
}

void addItemCode(JsonWriter& json, const TFiscalString32& line) {
    // A marking code takes precedence and is the one case in which plannedStatus is added. The
    // return keeps a second itemCode out of the same object.
    if (!line.MarkingCode.empty()) {
        json.AddStr("itemCode", line.MarkingCode);
        json.Add("plannedStatus", 1);
        return;
    }
    if (!line.GoodCodeData.Enabled) return;
    const TGoodCodeData& codes = line.GoodCodeData;
    // The first of NotIdentified, GS1_M and KMK that has text is taken, so one code goes out even
    // if several are filled in.
    json.AddStr("itemCode", !codes.NotIdentified.empty() ? codes.NotIdentified
                            : !codes.GS1_M.empty()       ? codes.GS1_M
                                                         : codes.KMK);
}

// Members up to agentInfo are written for every format, the remaining ones from format 1.2 on. An
// error thrown midway abandons the whole document, as the half-written object is never closed.
void addFiscalString(JsonWriter& json, const TFiscalString32& line, bool isFormat12) {
    json.BeginObject();
    json.Add("quantity", line.Quantity);
    json.Add("price", line.PriceWithDiscount);
    // The sum and its tax are passed on as the receipt gives them. They are not recomputed from
    // price and quantity, so the caller must keep them consistent.
    json.Add("totalSum", line.SumWithDiscount);
    json.Add("tax", TaxToStr(line.Tax));
    json.Add("taxSum", line.TaxSumm);
    json.Add("text", line.Name);
    // These codes are handed over as text here, but as plain values in the TFiscalString22 line.
    // The two clients differ in this, so the overloads cannot simply be merged.
    json.Add("paymentMethodType", std::to_string(line.SignMethodCalculation));
    json.Add("paymentSubjectType", std::to_string(line.SignCalculationObject));
    if (!line.Marking.empty()) json.Add("nomenclatureCode", line.MarkingRaw);
    if (line.VendorData.Enabled) {
        json.AddStr("supplierINN", line.VendorData.VendorINN);
        json.BeginObject("supplierInfo");
        json.AddStrAsList("phoneNumbers", line.VendorData.VendorPhone);
        json.AddStr("name", line.VendorData.VendorName);
        json.End();
    }
    addCode(json, "agentType", line.AgentSign);
    json.AddStr("additionalAttribute", line.AdditionalAttribute);
    addCode(json, "manufacturerCountryCode", line.CountryOfOfigin);
    // Free text in every format, but from format 1.2 on the same field must also be an integer for
    // quantityMeasurementUnit below: "kg" passes here and raises an error there.
    json.AddStr("unitOfMeasurement", line.MeasurementUnit);
    json.AddStr("customsDeclarationNumber", line.CustomsDeclaration);
    // An empty text means no excise. Anything else must be a number, because a mistyped sum should
    // not go out as 0.
    if (!line.ExciseAmount.empty())
        json.Add("excise", required(textToNumber(line.ExciseAmount), line.ExciseAmount));
    if (line.AgentData.Enabled) {
        json.BeginObject("agentInfo");
        addAgent(json, line.AgentData);
        json.End();
    }
    if (isFormat12) {
        addItemCode(json, line);
        if (!line.MeasurementUnit.empty())
            json.AddNumber("quantityMeasurementUnit",
                           std::to_string(required(textToInteger(line.MeasurementUnit),
                                                   line.MeasurementUnit)));
        if (line.FractionalQuantity.Enabled) {
            json.BeginObject("fractionalQuantity");
            json.Add("Numerator", line.FractionalQuantity.Numerator);
            json.Add("Denominator", line.FractionalQuantity.Denominator);
            json.End();
        }
        addIndustryAttribute(json, line.IndustryAttribute);
        // Independent of the choice in addItemCode: a line with a marking code still lists its
        // barcodes if they are enabled.
        if (line.GoodCodeData.Enabled) addGoodCodes(json, line.GoodCodeData);
    }
    json.End();
}

void addCustomer(JsonWriter& json, const TCustomerDetail& customer) {
    if (!customer.Enabled) return;
    json.BeginObject("customerInfo");
    json.AddStr("name", customer.Info);
    json.AddStr("inn", customer.INN);
    // The birth date and the document code have flags of their own, since a date or an integer has
    // no empty value to show that it was not given.
    if (customer.DateOfBirthEnabled) {
        const DateTime birth = fromDate(customer.DateOfBirth).value_or(DateTime{});
        // Day first, unlike the dates from DateTimeToJson: 5 March 1990 becomes 05.03.1990.
        json.Add("birthDate", fmt::format("{:02}.{:02}.{:04}", birth.day, birth.month, birth.year));
    }
    json.AddStr("citizenship", customer.Citizenship);
    if (customer.DocumentTypeCodeEnabled)
        json.Add("identityDocumentCode", std::to_string(customer.DocumentTypeCode));
    json.AddStr("identityDocumentData", customer.DocumentData);
    json.AddStr("address", customer.Address);
    json.End();
}

void addOperationalAttribute(JsonWriter& json, const TOperationalAttribute& attribute) {
    if (!attribute.Enabled) return;
    json.BeginObject("operationalAttribute");
    // Carries the time of day as well, in the same form as the dates of corrections.
    json.Add("date", DateTimeToJson(attribute.DateTime));
    json.Add("id", attribute.OperationID);
    json.AddStr("value", attribute.OperationData);
    json.End();
}

}  // namespace

std::string GetJsonDoc1C(const TPositions1C& receipt, const TODSettings& settings) {
    JsonWriter json = beginDocument(JsonWriter::Form::Spaced, receipt.Id, settings);
    json.Add("type", receipt.PaymentType);
    json.BeginArray("positions");
    // Items holds alternatives, and get_if gives null for all but TFiscalString22. The others are
    // passed over without an error, so they do not reach the service.
    for (const TPosition1C& position : receipt.Items)
        if (const auto* line = std::get_if<TFiscalString22>(&position))
            addFiscalString(json, *line);
    json.End();
    // The braces fill TPayments by position: the order here must follow its fields, or sums would
    // go out under another kind of payment.
    addCheckClose(json,
                  {receipt.Cash, receipt.ElectronicPayment, receipt.AdvancePayment, receipt.Credit,
                   receipt.CashProvision},
                  receipt.TaxVariant);
    json.AddStr("customerContact", contactOf(receipt));
    return finishAnsi(json);
}

std::string GetJsonCorrection1C(const TCheckCorrectionParamsRec22& correction,
                                const TODSettings& settings) {
    JsonWriter json = beginDocument(JsonWriter::Form::Spaced, correction.Id, settings);
    json.Add("correctionType", correction.CorrectionType);
    json.Add("type", correction.PaymentType);
    json.Add("description", correction.CorrectionBaseName);
    // The time of day is sent along with the date, as DateTimeToJson has no shorter form.
    json.Add("causeDocumentDate", DateTimeToJson(correction.CorrectionBaseDate));
    json.Add("causeDocumentNumber", correction.CorrectionBaseNumber);
    json.Add("totalSum", correction.Sum);
    addCorrectionSums(json, correction);
    return finishAnsi(json);
}

std::string GetJsonODCheck(const TPositions1C3& receipt, const TODSettings& settings,
                           TODCheckOptions options) {
    // One threshold governs both the lines and the receipt's own members: FFDversion 3 leaves the
    // format 1.2 members out, 4 and above include them.
    const bool isFormat12 = receipt.FFDversion >= format12;
    JsonWriter json = beginDocument(JsonWriter::Form::Ascii, receipt.Id, settings);
    json.Add("type", std::to_string(receipt.OperationType));
    json.Add("ffdVersion", receipt.FFDversion);
    json.BeginArray("positions");
    // As for the first client, positions of another type are passed over. The order of the
    // remaining lines is kept.
    for (const TPosition1C3& position : receipt.Items)
        if (const auto* line = std::get_if<TFiscalString32>(&position))
            addFiscalString(json, *line, isFormat12);
    json.End();
    json.AddStr("additionalAttribute", receipt.AdditionalAttribute);
    json.AddStr("customer", receipt.CustomerInfo);
    json.AddStr("customerINN", receipt.CustomerINN);
    // Automatic suppresses just the name; cashierINN below does not depend on it.
    if (!options.Automatic) json.AddStr("cashier", receipt.CashierName);
    json.AddStr("cashierINN", receipt.CashierVATIN);
    json.AddStr("senderEmail", receipt.SenderEmail);
    if (receipt.DeliveryRetail) {
        json.AddStr("settlementAddress", receipt.SaleAddress);
        json.AddStr("settlementPlace", receipt.SaleLocation);
    }
    // Both conditions count: correction data in a receipt is ignored unless the caller asks for a
    // correction, and asking adds nothing if the data is not enabled.
    if (options.Correction && receipt.CorrectionData.Enabled) {
        json.Add("correctionType", receipt.CorrectionData.AType);
        json.Add("causeDocumentDate", DateTimeToJson(receipt.CorrectionData.Date));
        json.Add("causeDocumentNumber", receipt.CorrectionData.Number);
    }
    json.AddStr("customerContact", contactOf(receipt));
    addCode(json, "agentType", receipt.AgentSign);
    if (receipt.AgentData.Enabled) {
        // Written straight into content, whereas a line wraps the same members in agentInfo.
        addAgent(json, receipt.AgentData);
        json.AddStrAsList("supplierPhoneNumbers", receipt.AgentData.AcquirerOperatorPhone);
    }
    if (receipt.UserAttribute.Enabled) {
        json.BeginObject("additionalUserAttribute");
        json.Add("name", receipt.UserAttribute.Name);
        json.Add("value", receipt.UserAttribute.Value);
        json.End();
    }
    // Comes after the members common to all formats; each of the three helpers still checks its
    // own Enabled flag.
    if (isFormat12) {
        addCustomer(json, receipt.CustomerDetail);
        addOperationalAttribute(json, receipt.OperationalAttribute);
        addIndustryAttribute(json, receipt.IndustryAttribute);
    }
    addCheckClose(json, receipt.Payments, receipt.TaxVariant);
    // Finished without finishAnsi, so characters outside the ANSI page are not lost as they are
    // for the first client.
    return json.Finish();
}

std::string GetJsonODCorrection(const TCheckCorrectionParamsRec3& correction,
                                const TODSettings& settings) {
    JsonWriter json = beginDocument(JsonWriter::Form::Ascii, correction.Id, settings);
    json.Add("correctionType", correction.CorrectionType);
    json.Add("type", correction.PaymentType);
    json.AddStr("description", correction.CorrectionBaseName);
    json.Add("causeDocumentDate", DateTimeToJson(correction.CorrectionBaseDate));
    json.AddStr("causeDocumentNumber", correction.CorrectionBaseNumber);
    json.Add("totalSum", correction.Sum);
    json.AddStr("settlementAddress", correction.SettlementsAddress);
    json.AddStr("settlementPlace", correction.SettlementPlace);
    // The shared sums stand between the settlement and cashier members and include taxationSystem,
    // so it must not be added here again.
    addCorrectionSums(json, correction);
    json.AddStr("cashier", correction.CashierName);
    json.AddStr("cashierINN", correction.CashierVATIN);
    return json.Finish();
}

std::string GetJsonKMCheck(const TKMCheckQueryRec& query, const TODSettings& settings) {
    JsonWriter json = beginDocument(JsonWriter::Form::Ascii, query.id, settings);
    json.Add("plannedStatus", query.plannedStatus);
    // The code arrives as bytes of the ANSI page and has to be decoded before it goes into the
    // JSON, unlike the other texts in this document.
    json.Add("itemCode", decode(query.ItemCode, AnsiPage));
    // The three optional members are left out when unset, so a quantity of 0 that was really given
    // is still sent.
    if (query.quantityMeasurementUnit)
        json.Add("quantityMeasurementUnit", *query.quantityMeasurementUnit);
    if (query.quantity) json.Add("quantity", *query.quantity);
    if (query.fractionalQuantity) {
        json.BeginObject("fractionalQuantity");
        json.Add("numerator", query.fractionalQuantity->Numerator);
        json.Add("denominator", query.fractionalQuantity->Denominator);
        json.End();
    }
    return json.Finish();
}

}  // namespace talvex
