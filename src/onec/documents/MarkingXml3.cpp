/*
 * Turns 1C's marking-code request into a TRequestKM and writes the XML answers that go back to 1C.
 * LoadRequestKM fills the record through attribute tables, then adds flags for what was really
 * present. LoadStatusInfo picks the server's status out of its tags, and the optional it returns
 * fits straight into ProcessingKMResultToXML. The functions share no state and may be called in
 * any order.
 */
#include "onec/documents/MarkingXml3.h"

#include <algorithm>
#include <stdexcept>

#include "fiscaldata/TLVTag.h"
#include "foundation/Base64.h"
#include "foundation/BinUtils.h"
#include "onec/documents/Xml1C.h"
#include "onec/documents/XmlFields.h"

namespace talvex::standard3 {

namespace {

using enum Presence;

constexpr XmlField<TRequestKM> request[] = {
    {"GUID", &TRequestKM::GUID},
    {"WaitForResult", &TRequestKM::WaitForResult},
    {"MarkingCode", XmlField<TRequestKM>::Parsed<Bytes>{&TRequestKM::MarkingCode, DecodeBase64},
     Required},
    {"PlannedStatus", &TRequestKM::PlannedStatus, Required},
    {"Quantity", &TRequestKM::Quantity},
    {"MeasureOfQuantity", &TRequestKM::MeasureOfQuantity},
    {"NotSendToServer", &TRequestKM::NotSendToServer},
};

constexpr XmlField<TRequestKM> fraction[] = {
    {"Numerator", &TRequestKM::Numerator},
    {"Denominator", &TRequestKM::Denominator},
};

}  // namespace

TRequestKM LoadRequestKM(std::string_view xml) {
    const pugi::xml_document document = ParseXml(xml);
    const pugi::xml_node element = document.child("RequestKM");
    if (!element) throw std::runtime_error("Wrong XML RequestKM Table");
    TRequestKM query;
    LoadFields(element, request, query);
    // Both numbers start at 0, so on their own they cannot tell a written 0 from a missing
    // attribute. The flags keep that difference.
    query.HasQuantity = HasAttribute(element, "Quantity");
    query.HasMeasureOfQuantity = HasAttribute(element, "MeasureOfQuantity");
    query.FractionalQuantity = !element.child("FractionalQuantity").empty();
    LoadFields(element.child("FractionalQuantity"), fraction, query);
    return query;
}

std::string RequestKMResultToXML(bool checking, bool checkingResult) {
    pugi::xml_document document;
    pugi::xml_node element = document.append_child("RequestKMResult");
    element.append_attribute("Checking") = Bool1C(checking).data();
    element.append_attribute("CheckingResult") = Bool1C(checkingResult).data();
    return XmlText(document);
}

// No such tag gives nullopt, which differs from a tag that holds 0. A cut-off tag raises, because
// the bytes that are left would give a wrong number.
std::optional<int> LoadStatusInfo(ByteView tags) {
    constexpr int statusInfo = 2109;
    const TTLVTags parsed = ParseTLV(tags);
    const TTLVTag* found = FindTag(parsed, statusInfo);
    if (!found) return std::nullopt;
    if (found->Truncated) throw std::runtime_error("the tag is cut off");
    return static_cast<int>(BinToInt(found->Data, 0, found->Data.size()));
}

std::string ProcessingKMResultToXML(const std::string& guid, bool result, int resultCode,
                                    std::optional<int> statusInfo, int handleCode) {
    pugi::xml_document document;
    pugi::xml_node element = document.append_child("ProcessingKMResult");
    element.append_attribute("GUID") = guid.c_str();
    element.append_attribute("Result") = Bool1C(result).data();
    // A negative code goes out as 0, so -1 and 0 look the same to 1C.
    element.append_attribute("ResultCode") = std::max(resultCode, 0);
    // Left out altogether when there is no status, so that silence does not read as status 0.
    if (statusInfo) element.append_attribute("StatusInfo") = *statusInfo;
    element.append_attribute("HandleCode") = handleCode;
    return XmlText(document);
}

}  // namespace talvex::standard3
