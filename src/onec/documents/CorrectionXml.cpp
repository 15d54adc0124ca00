// The corrections of standards 1.7 and 2.2.

#include <stdexcept>

#include "onec/documents/ReceiptXml.h"
#include "onec/documents/XmlFields.h"

namespace talvex {

namespace {

using enum Presence;
using Correction = TCheckCorrectionParamsRec;
using Correction22 = TCheckCorrectionParamsRec22;

// The attribute TaxVariant goes into TaxType here, whereas parameters22 has a field of the same
// name.
constexpr XmlField<Correction> parameters[] = {
    {"PaymentType", &Correction::PaymentType, Required},
    {"TaxVariant", &Correction::TaxType, Required},
};

// None of these is marked as required, unlike the sums in payments22.
constexpr XmlField<Correction> payments[] = {
    {"Cash", &Correction::Cash},
    {"CashLessType1", &Correction::CashLessType1},
    {"CashLessType2", &Correction::CashLessType2},
    {"CashLessType3", &Correction::CashLessType3},
};

// SumTAX20 and SumTAX120 are not in this table: ParseCheckCorrection22 puts them into SumTAX18 and
// SumTAX118 afterwards.
constexpr XmlField<Correction22> parameters22[] = {
    {"CashierName", &Correction22::CashierName, Required},
    {"CashierVATIN", &Correction22::CashierVATIN},
    {"CorrectionType", &Correction22::CorrectionType, Required},
    {"TaxVariant", &Correction22::TaxVariant, Required},
    {"PaymentType", &Correction22::PaymentType, Required},
    {"CorrectionBaseName", &Correction22::CorrectionBaseName},
    {"CorrectionBaseNumber", &Correction22::CorrectionBaseNumber},
    {"CorrectionBaseDate", TimeField{&Correction22::CorrectionBaseDate}},
    {"Sum", &Correction22::Sum, Required},
    {"SumTAX18", &Correction22::SumTAX18},
    {"SumTAX118", &Correction22::SumTAX118},
    {"SumTAX10", &Correction22::SumTAX10},
    {"SumTAX0", &Correction22::SumTAX0},
    {"SumTAXNone", &Correction22::SumTAXNone},
    {"SumTAX110", &Correction22::SumTAX110},
};

constexpr XmlField<Correction22> payments22[] = {
    {"Cash", &Correction22::Cash, Required},
    {"ElectronicPayment", &Correction22::ElectronicPayment, Required},
    {"AdvancePayment", &Correction22::AdvancePayment, Required},
    {"Credit", &Correction22::Credit, Required},
    {"CashProvision", &Correction22::CashProvision, Required},
};

// The standard rate has an attribute for what it was and one for what it is.
void addCurrentRate(pugi::xml_node element, const char* attribute, Currency& sum) {
    // The sum must already hold the older attribute. SumTAX20 of 20.00 with SumTAX18 absent or
    // zero makes SumTAX18 20.00; if both are non-zero, it raises, since one field cannot hold two
    // sums. A zero counts as absent.
    const Currency current = LoadDecimal(element, attribute, false);
    if (current == Currency{}) return;
    if (sum != Currency{}) throw std::runtime_error("Error in tax sums");
    sum = current;
}

// pugixml answers a missing element with a null node that can be read on without an error, so it
// is caught here, where its name is still known.
pugi::xml_node child(pugi::xml_node parent, const char* name) {
    const pugi::xml_node element = parent.child(name);
    if (!element) throw std::runtime_error(std::string("Error XML ") + name + " node ");
    return element;
}

}  // namespace

TCheckCorrectionParamsRec ParseCheckCorrection(std::string_view xml) {
    // The nodes below are only handles into this document, which therefore has to live until the
    // fields are loaded.
    const pugi::xml_document document = ParseXml(xml);
    const pugi::xml_node package = child(document, "CheckCorrectionPackage");
    Correction correction;
    LoadFields(child(package, "Parameters"), parameters, correction);
    LoadFields(child(package, "Payments"), payments, correction);
    return correction;
}

TCheckCorrectionParamsRec22 ParseCheckCorrection22(std::string_view xml) {
    const pugi::xml_document document = ParseXml(xml);
    const pugi::xml_node package = child(document, "CheckCorrectionPackage");
    const pugi::xml_node element = child(package, "Parameters");
    Correction22 correction;
    LoadFields(element, parameters22, correction);
    // Only after LoadFields: before it the older sums would not be there to compare with, and
    // loading could overwrite what was added.
    addCurrentRate(element, "SumTAX20", correction.SumTAX18);
    addCurrentRate(element, "SumTAX120", correction.SumTAX118);
    LoadFields(child(package, "Payments"), payments22, correction);
    return correction;
}

}  // namespace talvex
