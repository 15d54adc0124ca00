/*
 * Reads the cashier's name and VATIN out of the XML that comes with an operation, and writes dates
 * and whole documents as the text that 1C expects.
 */
#include "onec/documents/Xml1C.h"

#include <fmt/format.h>

#include <stdexcept>

#include "platform/Date.h"

namespace talvex {

TInputParametersRec ParseInputParameters(std::string_view xml) {
    const pugi::xml_document document = ParseXml(xml);
    const pugi::xml_node parameters = document.child("InputParameters").child("Parameters");
    // A child sought in an empty node is empty too, so this one test covers a wrong root element
    // as well as missing Parameters.
    if (!parameters) throw std::runtime_error("Wrong XML input parameters Table");
    return {parameters.attribute("CashierName").value(),
            parameters.attribute("CashierVATIN").value()};
}

std::string DateTimeToXML(DATE value) {
    const auto time = fromDate(value);
    if (!time) throw std::runtime_error("not a date");
    return fmt::format("{:04}-{:02}-{:02}T{:02}:{:02}:{:02}", time->year, time->month, time->day,
                       time->hour, time->minute, time->second);
}

std::string XmlText1C(const pugi::xml_document& document) {
    std::string text;
    for (const char c : XmlText(document)) text.append(c == '\n' ? "\r\n" : std::string(1, c));
    return text;
}

}  // namespace talvex
