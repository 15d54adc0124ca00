// XML documents are read and written here; their nodes are pugixml's own. The reader is stricter
// than the library: a second root, text outside it, two attributes of one name and a zero byte are
// damage, not something to pass over. Failures are std::runtime_error.
#pragma once

#include <pugixml.hpp>
#include <string>
#include <string_view>

#include "platform/Files.h"

namespace talvex {

// Text that is UTF-8 already, whatever encoding its declaration names.
pugi::xml_document ParseXml(std::string_view text);

// In UTF-8 or, when the declaration says so, windows-1251.
pugi::xml_document ReadXmlFile(const Path& file);

// The declaration and the indented elements, one on a line, in UTF-8.
std::string XmlText(const pugi::xml_document& document);
std::string ElementText(pugi::xml_node element);  // without the declaration

// A missing attribute is refused, and so is a number that is none.
std::string LoadString(pugi::xml_node element, const char* attribute);
std::int32_t LoadInteger(pugi::xml_node element, const char* attribute);

// Replaces the file, in windows-1251. Characters outside that page become references.
void WriteXmlFile(const Path& file, const pugi::xml_document& document, Access access);

}  // namespace talvex
