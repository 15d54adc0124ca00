// How 1C:Enterprise writes values into its documents, and the document that comes with the
// operations of the newer standards.
#pragma once

#include <string>
#include <string_view>

#include <talvex/automation.h>

#include "foundation/Xml.h"

namespace talvex {

struct TInputParametersRec {
    std::string CashierName;
    std::string CashierVATIN;
};

// Throws std::runtime_error for anything but such a document. Missing names are empty.
TInputParametersRec ParseInputParameters(std::string_view xml);

constexpr std::string_view Bool1C(bool value) { return value ? "true" : "false"; }
std::string DateTimeToXML(DATE value);  // "2024-03-05T07:08:09"

// A whole document as 1C gets it: its lines end with CR LF.
std::string XmlText1C(const pugi::xml_document& document);

}  // namespace talvex
