/*
 * Fills a TPositions1C from the XML of a receipt or text document, and holds the range checks that
 * the 3.x reader uses too. ReadFromXML finds the package element and hands each known child to its
 * loader, which copies attributes by constant tables that pair an XML name with a member.
 * BPOVersion, set by the caller beforehand, decides whether the 2.2 tables are used in place of or
 * on top of the older ones. Failures leave as exceptions, with the receipt filled as far as
 * reading had got.
 */
#include "onec/documents/ReceiptXml.h"

#include <fmt/format.h>

#include <stdexcept>

#include "foundation/Text.h"
#include "onec/documents/TaxSystems.h"
#include "onec/documents/XmlFields.h"

namespace talvex {

namespace {

using enum Presence;

// The value of BPOVersion for standard 2.2. The loaders treat every other value as the older
// standard.
constexpr int standard22 = 22;

constexpr XmlField<TPositions1C> parameters[] = {
    {"PaymentType", &TPositions1C::PaymentType, Required},
    {"CustomerEmail", &TPositions1C::CustomerEmail},
    {"CustomerPhone", &TPositions1C::CustomerPhone},
    {"TaxVariant", &TPositions1C::TaxVariant, Required},
    {"AgentPhone", &TPositions1C::AgentPhone},
    {"AgentSign", &TPositions1C::AgentSign},
    {"CustomerInfo", &TPositions1C::CustomerInfo},
    {"CustomerINN", &TPositions1C::CustomerINN},
};

constexpr XmlField<TPositions1C> parameters22[] = {
    {"SenderEmail", &TPositions1C::SenderEmail},
    {"CashierName", &TPositions1C::CashierName, Required},
    {"CashierVATIN", &TPositions1C::CashierVATIN},
    {"AdditionalAttribute", &TPositions1C::AdditionalAttribute},
};

constexpr XmlField<TAgentData> agentData[] = {
    {"PayingAgentOperation", &TAgentData::PayingAgentOperation},
    {"PayingAgentPhone", &TAgentData::PayingAgentPhone},
    {"ReceivePaymentsOperatorPhone", &TAgentData::ReceivePaymentsOperatorPhone},
    {"MoneyTransferOperatorPhone", &TAgentData::MoneyTransferOperatorPhone},
    {"MoneyTransferOperatorName", &TAgentData::MoneyTransferOperatorName},
    {"MoneyTransferOperatorAddress", &TAgentData::MoneyTransferOperatorAddress},
    {"MoneyTransferOperatorVATIN", &TAgentData::MoneyTransferOperatorVATIN},
};

constexpr XmlField<TPurveyorData> purveyorData[] = {
    {"PurveyorPhone", &TPurveyorData::PurveyorPhone},
    {"PurveyorName", &TPurveyorData::PurveyorName},
    {"PurveyorVATIN", &TPurveyorData::PurveyorVATIN},
};

constexpr XmlField<TUserAttribute> userAttribute[] = {
    {"Name", &TUserAttribute::Name, Required},
    {"Value", &TUserAttribute::Value, Required},
};

constexpr XmlField<TPositions1C> payments[] = {
    {"CashLessType1", &TPositions1C::Payment1},
    {"CashLessType2", &TPositions1C::Payment2},
    {"CashLessType3", &TPositions1C::Payment3},
};

constexpr XmlField<TPositions1C> payments22[] = {
    {"ElectronicPayment", &TPositions1C::ElectronicPayment, Required},
    {"AdvancePayment", &TPositions1C::AdvancePayment, Required},
    {"Credit", &TPositions1C::Credit, Required},
    {"CashProvision", &TPositions1C::CashProvision, Required},
};

// Codes up to 6 are the rates these standards know: "20/120" gives 5, while "5", which would be 7,
// and "22", which would be 11, raise. A plain function is needed because the tables take a parser
// of one argument.
std::int32_t taxToInt(std::string_view rate) { return TaxToInt(rate, 6); }

constexpr XmlField<TFiscalString> fiscalString[] = {
    {"Name", &TFiscalString::Name, Required},
    {"Barcode", &TFiscalString::Barcode},
    {"Quantity", &TFiscalString::Quantity, Required},
    {"Price", &TFiscalString::Price, Required},
    {"Amount", &TFiscalString::Amount, Required},
    {"Tax", XmlField<TFiscalString>::Parsed<std::int32_t>{&TFiscalString::Tax, taxToInt}, Required},
    {"Department", &TFiscalString::Department},
};

constexpr XmlField<TFiscalString22> fiscalString22[] = {
    {"Name", &TFiscalString22::Name, Required},
    {"Quantity", &TFiscalString22::Quantity, Required},
    {"PriceWithDiscount", &TFiscalString22::PriceWithDiscount, Required},
    {"SumWithDiscount", &TFiscalString22::SumWithDiscount, Required},
    {"DiscountSum", &TFiscalString22::DiscountSum},
    {"SignMethodCalculation", &TFiscalString22::SignMethodCalculation},
    {"SignCalculationObject", &TFiscalString22::SignCalculationObject},
    {"Tax", XmlField<TFiscalString22>::Parsed<std::int32_t>{&TFiscalString22::Tax, taxToInt},
     Required},
    {"Department", &TFiscalString22::Department},
    {"SignSubjectCalculationAgent", &TFiscalString22::AgentSign},
    {"ExciseAmount", &TFiscalString22::ExciseAmount},
    {"CountryOfOrigin", &TFiscalString22::CountryOfOfigin},
    {"CustomsDeclaration", &TFiscalString22::CustomsDeclaration},
    {"AdditionalAttribute", &TFiscalString22::AdditionalAttribute},
    {"MeasurementUnit", &TFiscalString22::MeasurementUnit},
};

constexpr XmlField<TItemCodeData> goodCodeData[] = {
    {"StampType", &TItemCodeData::StampType},
    {"Stamp", &TItemCodeData::Stamp},
    {"GTIN", &TItemCodeData::GTIN},
    {"SerialNumber", &TItemCodeData::SerialNumber},
    {"MarkingCode", &TItemCodeData::MarkingCode},
    {"State", &TItemCodeData::State},
};

// Enabled is set either way, so a value from before does not survive. A missing element never
// reaches LoadFields, and that is why the Required fields of userAttribute are asked for only when
// UserAttribute is there. An element without attributes still counts as present.
template <class Record, std::size_t count>
void loadPart(pugi::xml_node element, const XmlField<Record> (&fields)[count], Record& record) {
    record.Enabled = !element.empty();
    if (record.Enabled) LoadFields(element, fields, record);
}

// The agent sign is checked right after loading and for both standards, hence before the early
// return. What follows the return exists in 2.2 only.
void loadParameters(TPositions1C& receipt, pugi::xml_node element) {
    LoadFields(element, parameters, receipt);
    CheckAgentSign("AgentSign", receipt.AgentSign);
    if (receipt.BPOVersion != standard22) return;
    LoadFields(element, parameters22, receipt);
    loadPart(element.child("AgentData"), agentData, receipt.AgentData);
    loadPart(element.child("PurveyorData"), purveyorData, receipt.PurveyorData);
    loadPart(element.child("UserAttribute"), userAttribute, receipt.UserAttribute);
}

// Cash has the same name in both standards. The other sums differ in name and land in different
// members, so code that uses them must look at BPOVersion as well.
void loadPayments(TPositions1C& receipt, pugi::xml_node element) {
    receipt.Cash = LoadDecimal(element, "Cash", false);
    if (receipt.BPOVersion == standard22) {
        LoadFields(element, payments22, receipt);
    } else {
        LoadFields(element, payments, receipt);
    }
}

// A nameLength of 0 or less leaves the name whole. The test must come before the cast, since -1 as
// a size_t would be a huge length.
template <class Line, std::size_t count>
Line loadLine(pugi::xml_node element, const XmlField<Line> (&fields)[count], int nameLength) {
    Line line;
    LoadFields(element, fields, line);
    if (nameLength > 0)
        line.Name = std::string(left(line.Name, static_cast<std::size_t>(nameLength)));
    return line;
}

TFiscalString22 loadFiscalString22(pugi::xml_node element, int nameLength) {
    TFiscalString22 line = loadLine(element, fiscalString22, nameLength);
    CheckAgentSign("SignSubjectCalculationAgent", line.AgentSign);
    LoadFields(element.child("GoodCodeData"), goodCodeData, line.ItemCodeData);
    // Stricter than loadParameters: on a line, an agent or purveyor element without attributes
    // counts as absent. loadPart is then not called, and Enabled keeps the default of the new
    // line.
    const pugi::xml_node agent = element.child("AgentData");
    if (agent.first_attribute()) loadPart(agent, agentData, line.AgentData);
    const pugi::xml_node purveyor = element.child("PurveyorData");
    if (purveyor.first_attribute()) loadPart(purveyor, purveyorData, line.PurveyorData);
    return line;
}

// Items keeps the order of the XML, so texts and barcodes stay between the goods they were written
// between. Goods are skipped in a text document, and elements with unknown names are passed over
// without an error.
void loadPositions(TPositions1C& receipt, pugi::xml_node element, Package package) {
    for (const pugi::xml_node position : element.children()) {
        const std::string_view name = position.name();
        if (name == "FiscalString" && package == Package::Receipt) {
            if (receipt.BPOVersion == standard22) {
                receipt.Items.emplace_back(loadFiscalString22(position, receipt.ItemNameLength));
            } else {
                receipt.Items.emplace_back(
                    loadLine(position, fiscalString, receipt.ItemNameLength));
            }
        } else if (name == "TextString") {
            receipt.Items.emplace_back(TNonFiscalString{LoadString(position, "Text")});
        } else if (name == "Barcode") {
            TBarcode barcode;
            barcode.BarcodeType = LoadString(position, "BarcodeType");
            barcode.Barcode = LoadString(position, "Barcode");
            receipt.Items.emplace_back(std::move(barcode));
        }
    }
}

}  // namespace

// For a text document the result may be a null node. pugixml gives it no children, so the loop in
// ReadFromXML simply does nothing. A receipt without its element raises instead.
pugi::xml_node PackageElement(const pugi::xml_document& document, Package package) {
    const char* name = package == Package::Text ? "Document" : "CheckPackage";
    const pugi::xml_node element = document.child(name);
    if (!element && package == Package::Receipt)
        throw std::runtime_error("Error XML CheckPackage node ");
    return element;
}

// Both ends are allowed: with 1 and 4, the values 1 and 4 pass while 0 and 5 raise.
void CheckRange(const char* attribute, std::int32_t value, std::int32_t least, std::int32_t most) {
    if (value < least || value > most)
        throw std::runtime_error(fmt::format("Wrong Integer XML Value {}: {}", attribute, value));
}

// The sign stays text, since an empty one means that there is no agent and must not turn into 0.
// "7" passes, while "8", "-1" and "x" raise.
void CheckAgentSign(const char* attribute, const std::string& sign) {
    if (sign.empty()) return;
    const auto number = textToInteger(sign);
    if (!number || *number < 0 || *number > 7)
        throw std::runtime_error(fmt::format("Wrong Integer XML Value {}: {}", attribute, sign));
}

// Parts are read in the order they stand in, and a repeated Positions adds to Items instead of
// replacing them. Nothing is cleared first, so the caller should pass a fresh receipt.
void ReadFromXML(TPositions1C& receipt, std::string_view xml, Package package) {
    const pugi::xml_document document = ParseXml(xml);
    for (const pugi::xml_node part : PackageElement(document, package).children()) {
        const std::string_view name = part.name();
        if (name == "Parameters") loadParameters(receipt, part);
        if (name == "Positions") loadPositions(receipt, part, package);
        if (name == "Payments") loadPayments(receipt, part);
    }
    // Another type would leave the register with that of the receipt before.
    if (package == Package::Receipt) CheckRange("PaymentType", receipt.PaymentType, 1, 4);
}

}  // namespace talvex
