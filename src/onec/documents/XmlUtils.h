// What 1C:Enterprise writes into the attributes of its documents. Failures are std::runtime_error
// with a text that 1C shows. See foundation/Xml.h for attributes that must be there.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include <talvex/automation.h>

#include "foundation/Currency.h"
#include "foundation/Xml.h"

namespace talvex {

// One that is missing is an error, or else an empty text, false, 0 or the default.
std::string LoadString(pugi::xml_node element, const char* attribute, bool required);
bool LoadBool(pugi::xml_node element, const char* attribute, bool required);
std::int32_t LoadInteger(pugi::xml_node element, const char* attribute, bool required);
std::int32_t LoadIntegerDef(pugi::xml_node element, const char* attribute, std::int32_t byDefault);
Currency LoadDecimal(pugi::xml_node element, const char* attribute, bool required);
// 0 for 1C's empty date.
DATE LoadDateTime(pugi::xml_node element, const char* attribute, bool required);

// Refuses what is no number: a sale must not go out at no price. Empty is 0, unless required.
double LoadDouble(pugi::xml_node element, const char* attribute, bool required);

// An empty one counts as absent.
inline bool HasAttribute(pugi::xml_node element, const char* attribute) {
    return *element.attribute(attribute).value() != 0;
}

bool IsTrue(std::string_view text);  // all but "", "0" and "false"

}  // namespace talvex
