/*
 * Reads the list of marking codes from XML and writes the results of their check back as XML. The
 * two functions share no state; GUID is the attribute that appears in both documents. Separators
 * are restored while reading, so callers get codes with the real control character.
 */
#include "fiscaldata/ControlMark.h"

#include <stdexcept>

#include "foundation/Text.h"
#include "foundation/Xml.h"

namespace talvex {

namespace {

// XML has no group separator, so the document spells it.
std::string destuffed(std::string code) {
    // Four characters: a backslash, "x1d" and no control character yet.
    constexpr std::string_view spelled = "\\x1d";
    // Each match shrinks from four characters to one, and the search resumes just after it:
    // "01\x1d21" has its match at 2, becomes five characters long and is searched on from 3.
    for (std::size_t at = 0; (at = code.find(spelled, at)) != std::string::npos; ++at)
        code.replace(at, spelled.size(), 1, 0x1D);
    return code;
}

}  // namespace

std::vector<TControlMark> LoadControlMarks(const std::string& xml) {
    const pugi::xml_document document = ParseXml(xml);
    const pugi::xml_node root = document.document_element();
    if (root.name() != std::string_view("ControlMarks"))
        throw std::runtime_error("Error XML ControlMarks node ");
    std::vector<TControlMark> marks;
    for (const pugi::xml_node node : root.children()) {
        // Comments and text between the records are children too and would otherwise become empty
        // marks.
        if (node.type() != pugi::node_element) continue;
        TControlMark& mark = marks.emplace_back();
        mark.GUID = LoadString(node, "GUID");
        mark.MarkingCode = destuffed(LoadString(node, "MarkingCode"));
        mark.State = LoadInteger(node, "State");
    }
    return marks;
}

std::string GetCheckResultsXML(const std::vector<TCheckResult>& results) {
    pugi::xml_document document;
    pugi::xml_node root = document.append_child("CheckResults");
    for (const TCheckResult& result : results) {
        pugi::xml_node record = root.append_child("Record");
        record.append_attribute("GUID") = result.Guid.c_str();
        record.append_attribute("SaleEnable") = BoolToStr(result.SaleEnable).data();
        record.append_attribute("State") = result.State;
        record.append_attribute("Error") = BoolToStr(result.Error).data();
        record.append_attribute("TextError") = result.TextError.c_str();
    }
    return XmlText(document);
}

}  // namespace talvex
