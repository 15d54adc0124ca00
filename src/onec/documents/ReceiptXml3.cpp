/*
 * Fills a TPositions1C3 from the XML of standards 3.x and answers two questions about the result:
 * whether the tax sums can be used, and which single code stands for a marked item. ReadFromXML
 * passes each part of the package to a loader, and the loaders copy attributes by constant tables.
 * Optional groups carry an Enabled flag, which is mostly worked out from their content and not
 * from the mere presence of the element. The package lookup and the range checks are shared with
 * the older standards, and so are the rules for text documents.
 */
#include "onec/documents/ReceiptXml3.h"

#include <algorithm>

#include "fiscaldata/GS1Barcode.h"
#include "foundation/Base64.h"
#include "foundation/CodePage.h"
#include "foundation/Text.h"
#include "onec/documents/TaxSystems.h"
#include "onec/documents/XmlFields.h"

namespace talvex::standard3 {

namespace {

using enum Presence;

constexpr XmlField<TPositions1C3> parameters[] = {
    {"CashierName", &TPositions1C3::CashierName},
    {"CashierINN", &TPositions1C3::CashierVATIN},
    {"OperationType", &TPositions1C3::OperationType, Required},
    {"TaxationSystem", &TPositions1C3::TaxVariant, Required},
    {"CustomerInfo", &TPositions1C3::CustomerInfo},
    {"CustomerINN", &TPositions1C3::CustomerINN},
    {"CustomerEmail", &TPositions1C3::CustomerEmail},
    {"CustomerPhone", &TPositions1C3::CustomerPhone},
    {"SenderEmail", &TPositions1C3::SenderEmail},
    {"SaleAddress", &TPositions1C3::SaleAddress},
    {"SaleLocation", &TPositions1C3::SaleLocation},
    {"AgentType", &TPositions1C3::AgentSign},
    {"AdditionalAttribute", &TPositions1C3::AdditionalAttribute},
    {"AutomatNumber", &TPositions1C3::AutomatNumber},
    {"TimeZone", &TPositions1C3::TimeZone},
    {"OperationOnline", &TPositions1C3::OnlineOperation},
};

constexpr XmlField<TCorrectionData> correctionData[] = {
    {"Type", &TCorrectionData::AType},
    {"Description", &TCorrectionData::Description},
    {"Date", TimeField{&TCorrectionData::Date}},
    {"Number", &TCorrectionData::Number},
};

constexpr XmlField<TAgentData> agentData[] = {
    {"AgentOperation", &TAgentData::AgentOperation},
    {"AgentPhone", &TAgentData::AgentPhone},
    {"PaymentProcessorPhone", &TAgentData::PaymentProcessorPhone},
    {"AcquirerOperatorPhone", &TAgentData::AcquirerOperatorPhone},
    {"AcquirerOperatorName", &TAgentData::AcquirerOperatorName},
    {"AcquirerOperatorAddress", &TAgentData::AcquirerOperatorAddress},
    {"AcquirerOperatorINN", &TAgentData::AcquirerOperatorINN},
};

constexpr XmlField<TVendorData> vendorData[] = {
    {"VendorPhone", &TVendorData::VendorPhone},
    {"VendorName", &TVendorData::VendorName},
    {"VendorINN", &TVendorData::VendorINN},
};

constexpr XmlField<TUserAttribute> userAttribute[] = {
    {"Name", &TUserAttribute::Name, Required},
    {"Value", &TUserAttribute::Value, Required},
};

constexpr XmlField<TCustomerDetail> customerDetail[] = {
    {"Info", &TCustomerDetail::Info},
    {"INN", &TCustomerDetail::INN},
    {"DateOfBirth", TimeField{&TCustomerDetail::DateOfBirth}},
    {"Citizenship", &TCustomerDetail::Citizenship},
    {"DocumentTypeCode", &TCustomerDetail::DocumentTypeCode},
    {"DocumentData", &TCustomerDetail::DocumentData},
    {"Address", &TCustomerDetail::Address},
};

constexpr XmlField<TOperationalAttribute> operationalAttribute[] = {
    {"DateTime", TimeField{&TOperationalAttribute::DateTime}},
    {"OperationID", &TOperationalAttribute::OperationID},
    {"OperationData", &TOperationalAttribute::OperationData},
};

// The date is loaded but does not count when loadIndustryAttribute decides whether there is an
// attribute at all.
constexpr XmlField<TIndustryAttribute> industryAttribute[] = {
    {"IdentifierFOIV", &TIndustryAttribute::IdentifierFOIV},
    {"DocumentDate", &TIndustryAttribute::DocumentDate},
    {"DocumentNumber", &TIndustryAttribute::DocumentNumber},
    {"AttributeValue", &TIndustryAttribute::AttributeValue},
};

// Cash alone may be missing. The other sums must be written even when they are 0.
constexpr XmlField<TPayments> payments[] = {
    {"Cash", &TPayments::Cash},
    {"ElectronicPayment", &TPayments::ElectronicPayment, Required},
    {"PrePayment", &TPayments::PrePayment, Required},
    {"PostPayment", &TPayments::PostPayment, Required},
    {"Barter", &TPayments::Barter, Required},
};

constexpr XmlField<TFractionalQuantity> fractionalQuantity[] = {
    {"Numerator", &TFractionalQuantity::Numerator},
    {"Denominator", &TFractionalQuantity::Denominator},
};

// For values that arrive as plain text but are kept as bytes in the ANSI code page: the MI code,
// barcode values and the details of electronic payments.
Bytes ansi(std::string_view text) { return encode(text, AnsiPage); }

// Shortens the table below, where nearly every field is Base64 text to be decoded into bytes.
constexpr auto code(Bytes TGoodCodeData::*field) {
    return XmlField<TGoodCodeData>::Parsed<Bytes>{field, DecodeBase64};
}

// MI is the exception: it comes as plain text and goes through ansi. Decoding it as Base64 would
// spoil it or fail.
constexpr XmlField<TGoodCodeData> goodCodeData[] = {
    {"NotIdentified", code(&TGoodCodeData::NotIdentified)},
    {"EAN8", code(&TGoodCodeData::EAN8)},
    {"EAN13", code(&TGoodCodeData::EAN13)},
    {"ITF14", code(&TGoodCodeData::ITF14)},
    {"GS1.0", code(&TGoodCodeData::GS1_0)},
    {"GS1.M", code(&TGoodCodeData::GS1_M)},
    {"KMK", code(&TGoodCodeData::KMK)},
    {"MI", XmlField<TGoodCodeData>::Parsed<Bytes>{&TGoodCodeData::MI, ansi}},
    {"EGAIS20", code(&TGoodCodeData::EGAIS20)},
    {"EGAIS30", code(&TGoodCodeData::EGAIS30)},
    {"F1", code(&TGoodCodeData::F1)},
    {"F2", code(&TGoodCodeData::F2)},
    {"F3", code(&TGoodCodeData::F3)},
    {"F4", code(&TGoodCodeData::F4)},
    {"F5", code(&TGoodCodeData::F5)},
    {"F6", code(&TGoodCodeData::F6)},
    {"GTIN", code(&TGoodCodeData::GTIN)},
};

// The limit of 12 lets through every code that TaxToInt lists, up to "22/122", which is 12. The
// older standards stop at 6, so this function cannot be shared with them.
std::int32_t taxToInt(std::string_view rate) { return TaxToInt(rate, 12); }

constexpr XmlField<TFiscalString32> fiscalString[] = {
    {"Name", &TFiscalString32::Name, Required},
    {"Quantity", &TFiscalString32::Quantity, Required},
    {"PriceWithDiscount", &TFiscalString32::PriceWithDiscount, Required},
    {"AmountWithDiscount", &TFiscalString32::SumWithDiscount, Required},
    {"DiscountAmount", &TFiscalString32::DiscountSum},
    {"PaymentMethod", &TFiscalString32::SignMethodCalculation},
    {"CalculationSubject", &TFiscalString32::SignCalculationObject},
    {"VATRate", XmlField<TFiscalString32>::Parsed<std::int32_t>{&TFiscalString32::Tax, taxToInt},
     Required},
    {"VATAmount", &TFiscalString32::TaxSumm},
    {"Department", &TFiscalString32::Department},
    {"CalculationAgent", &TFiscalString32::AgentSign},
    {"ExciseAmount", &TFiscalString32::ExciseAmount},
    {"CountryOfOrigin", &TFiscalString32::CountryOfOfigin},
    {"CustomsDeclaration", &TFiscalString32::CustomsDeclaration},
    {"AdditionalAttribute", &TFiscalString32::AdditionalAttribute},
    {"MeasurementUnit", &TFiscalString32::MeasurementUnit},
    {"MeasureOfQuantity", &TFiscalString32::MeasureOfQuantity},
    {"MarkingCode",
     XmlField<TFiscalString32>::Parsed<Bytes>{&TFiscalString32::MarkingCode, DecodeBase64}},
};

// 1C sends some elements whether or not there is anything to say.
template <class Record, std::size_t count>
void loadPart(pugi::xml_node parent, const char* name, const XmlField<Record> (&fields)[count],
              Record& record) {
    // Enabled says here only that the element exists. Callers that need to know whether it holds
    // anything overwrite the flag afterwards.
    const pugi::xml_node element = parent.child(name);
    record.Enabled = !element.empty();
    if (record.Enabled) LoadFields(element, fields, record);
}

// Enabled ends up true only if at least one text is not empty, so an element full of empty
// attributes counts as absent. The new value must be set after loadPart, which sets the flag by
// presence. Every field of the table must be a plain std::string member, because std::get raises
// on any other kind. A table with a TimeField or a parsed field therefore needs a loader of its
// own, as customerDetail has.
template <class Record, std::size_t count>
void loadTexts(pugi::xml_node parent, const char* name, const XmlField<Record> (&fields)[count],
               Record& record) {
    loadPart(parent, name, fields, record);
    record.Enabled = std::ranges::any_of(fields, [&](const auto& field) {
        return !(record.*std::get<std::string Record::*>(field.field)).empty();
    });
}

// Needs its own test, for a DocumentDate alone is not enough: one of the other three texts must be
// filled. Serves both the whole receipt and single lines.
void loadIndustryAttribute(pugi::xml_node parent, TIndustryAttribute& attribute) {
    loadPart(parent, "IndustryAttribute", industryAttribute, attribute);
    attribute.Enabled = !attribute.IdentifierFOIV.empty() || !attribute.DocumentNumber.empty() ||
                        !attribute.AttributeValue.empty();
}

// customerDetail holds a time and a number besides texts, so loadTexts cannot take it. Each of
// these two gets a flag of its own: the date counts when it is not 0, while the document type
// counts when its attribute is written, so that a code of 0 is not lost.
void loadCustomer(pugi::xml_node parent, TCustomerDetail& customer) {
    loadPart(parent, "CustomerDetail", customerDetail, customer);
    const pugi::xml_node element = parent.child("CustomerDetail");
    customer.Enabled = HasAnyOf(element, customerDetail);
    customer.DateOfBirthEnabled = customer.DateOfBirth != 0;
    customer.DocumentTypeCodeEnabled = HasAttribute(element, "DocumentTypeCode");
}

void loadParameters(TPositions1C3& receipt, pugi::xml_node element) {
    LoadFields(element, parameters, receipt);
    CheckAgentSign("AgentType", receipt.AgentSign);
    // The one group here whose flag stays as loadPart sets it: an empty CorrectionData element
    // still enables it.
    loadPart(element, "CorrectionData", correctionData, receipt.CorrectionData);
    loadTexts(element, "AgentData", agentData, receipt.AgentData);
    loadTexts(element, "VendorData", vendorData, receipt.VendorData);
    loadTexts(element, "UserAttribute", userAttribute, receipt.UserAttribute);
    loadCustomer(element, receipt.CustomerDetail);
    loadPart(element, "OperationalAttribute", operationalAttribute, receipt.OperationalAttribute);
    // Replaces the flag that loadPart has just set by presence, so this line must stay below that
    // call.
    receipt.OperationalAttribute.Enabled =
        HasAnyOf(element.child("OperationalAttribute"), operationalAttribute);
    loadIndustryAttribute(element, receipt.IndustryAttribute);
}

// Reads one line of goods. Any failure raises before the line is added to the receipt, so Items
// never holds half a line.
TFiscalString32 loadFiscalString(pugi::xml_node element, int nameLength) {
    TFiscalString32 line;
    LoadFields(element, fiscalString, line);
    CheckAgentSign("CalculationAgent", line.AgentSign);
    // As in the older standards, 0 or less means no limit, and the test keeps a negative length
    // away from the cast.
    if (nameLength > 0)
        line.Name = std::string(left(line.Name, static_cast<std::size_t>(nameLength)));
    loadIndustryAttribute(element, line.IndustryAttribute);
    loadPart(element, "FractionalQuantity", fractionalQuantity, line.FractionalQuantity);
    loadPart(element, "GoodCodeData", goodCodeData, line.GoodCodeData);
    // This MarkingCode stands on the GoodCodeData element, while the one in the fiscalString table
    // stands on the line itself and goes to line.MarkingCode. The two are kept apart. This one is
    // held twice, as the Base64 text that came and as the decoded bytes.
    line.MarkingRaw = LoadString(element.child("GoodCodeData"), "MarkingCode", false);
    line.Marking = DecodeBase64(line.MarkingRaw);
    loadTexts(element, "AgentData", agentData, line.AgentData);
    loadTexts(element, "VendorData", vendorData, line.VendorData);
    return line;
}

TBarcode32 loadBarcode(pugi::xml_node element) {
    TBarcode32 barcode;
    barcode.BarcodeType = LoadString(element, "Type");
    // ValueBase64 wins when both attributes are written, and it is chosen by presence, even if
    // empty. Value is for content that can be written as text.
    barcode.Barcode = HasAttribute(element, "ValueBase64")
                          ? DecodeBase64(LoadString(element, "ValueBase64"))
                          : ansi(LoadString(element, "Value", false));
    return barcode;
}

// As with the older standards, Items follows the order of the XML, goods are left out of text
// documents and unknown elements are skipped.
void loadPositions(TPositions1C3& receipt, pugi::xml_node element, Package package) {
    for (const pugi::xml_node position : element.children()) {
        const std::string_view name = position.name();
        if (name == "FiscalString" && package == Package::Receipt)
            receipt.Items.emplace_back(loadFiscalString(position, receipt.ItemNameLength));
        if (name == "TextString")
            receipt.Items.emplace_back(TNonFiscalString32{LoadString(position, "Text")});
        if (name == "Barcode") receipt.Items.emplace_back(loadBarcode(position));
    }
}

// Each ElectronicPayment element adds one entry. The reference from emplace_back is used only
// until the next round, when the list may grow and move its entries.
void loadElectronicPayments(TPositions1C3& receipt, pugi::xml_node element) {
    for (const pugi::xml_node node : element.children("ElectronicPayment")) {
        TElectronicPayment& payment = receipt.ElectronicPayments.emplace_back();
        payment.Amount = LoadDecimal(node, "Amount", true);
        const std::int32_t method = LoadInteger(node, "PaymentMethod");
        // Must come before the cast to one byte, which would turn 256 into 0 and 257 into 1
        // without a word.
        CheckRange("PaymentMethod", method, 0, 255);
        payment.PaymentMethod = static_cast<std::uint8_t>(method);
        payment.Identifiers = ansi(LoadString(node, "Identifiers"));
        payment.AdditionalInformation = ansi(LoadString(node, "AdditionalInformation", false));
    }
}

}  // namespace

// Items and ElectronicPayments are added to and not cleared, so a receipt should be read into only
// once. The members that the header names must be set before the call, as ItemNameLength is used
// while lines are loaded.
void ReadFromXML(TPositions1C3& receipt, std::string_view xml, Package package) {
    const pugi::xml_document document = ParseXml(xml);
    for (const pugi::xml_node part : PackageElement(document, package).children()) {
        const std::string_view name = part.name();
        if (name == "Parameters") loadParameters(receipt, part);
        if (name == "Positions") loadPositions(receipt, part, package);
        if (name == "Payments") LoadFields(part, payments, receipt.Payments);
        if (name == "ElectronicPaymentInfo") loadElectronicPayments(receipt, part);
    }
    // Checked after all parts, so a receipt that has no Parameters element is judged by the value
    // the record held before. A text document needs no operation type.
    if (package == Package::Receipt) CheckRange("OperationType", receipt.OperationType, 1, 4);
}

// 1C also writes 0 where it has not worked a tax out.
bool HasTaxSums(const TPositions1C3& receipt) {
    // The codes that TaxToInt gives for "0" and "none", where a tax of 0 is right. On other rates
    // a 0 is believed only if the line's sum is 0 too. A line of 120.00 at "20" with a tax of 0
    // makes the whole answer false, even if all other lines name theirs. Texts and barcodes do not
    // count, and a receipt without goods gives true.
    constexpr int zeroRate = 3, noTax = 4;
    return std::ranges::all_of(receipt.Items, [](const TPosition1C3& position) {
        const auto* line = std::get_if<TFiscalString32>(&position);
        return !line || line->Tax == zeroRate || line->Tax == noTax || line->TaxSumm != 0 ||
               line->SumWithDiscount == 0;
    });
}

// The first code in the list that is not empty wins, so the order is a ranking: with both EAN13
// and GS1_M filled, EAN13 is returned with type 0x450D. KMK and NotIdentified come last and have
// type 0. Codes that are not listed, such as GS1_0 and F1 to F6, have no part in the choice.
TItemCodeData GetItemCodeData(const TGoodCodeData& codes) {
    constexpr std::int32_t gs1 = 0x444D;
    // The pairs hold references into codes, so nothing is copied until a code is chosen.
    const std::pair<std::int32_t, const Bytes&> candidates[] = {
        {0x4508, codes.EAN8},    {0x450D, codes.EAN13}, {0x490E, codes.ITF14},
        {gs1, codes.GS1_M},      {0x5246, codes.MI},    {0xC514, codes.EGAIS20},
        {0xC51E, codes.EGAIS30}, {0, codes.KMK},        {0, codes.NotIdentified}};
    for (const auto& [type, code] : candidates) {
        if (code.empty()) continue;
        // Every type but gs1 hands its bytes on whole. A GS1 code is taken apart, and only its
        // GTIN and serial number are returned.
        if (type != gs1) return {type, {}, {}, code};
        const TGS1Barcode decoded = DecodeGS1_full(std::string(code.begin(), code.end()));
        return {type,
                Bytes(decoded.GTIN.begin(), decoded.GTIN.end()),
                Bytes(decoded.Serial.begin(), decoded.Serial.end()),
                {}};
    }
    return {};
}

}  // namespace talvex::standard3
