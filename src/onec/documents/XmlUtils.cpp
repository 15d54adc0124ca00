/*
 * Turns the attributes of an XML element into typed values. The readers of numbers and dates first
 * settle what an absent or empty attribute means, then take its text through LoadString and
 * convert it. Those for decimals, doubles and dates raise an error with the attribute's name and
 * text when the conversion fails.
 */
#include "onec/documents/XmlUtils.h"

#include <fmt/format.h>

#include <charconv>
#include <cmath>
#include <cstdio>
#include <stdexcept>

#include "foundation/Text.h"
#include "platform/Date.h"

namespace talvex {

std::string LoadString(pugi::xml_node element, const char* attribute, bool required) {
    return required ? LoadString(element, attribute) : element.attribute(attribute).value();
}

bool LoadBool(pugi::xml_node element, const char* attribute, bool required) {
    // An optional attribute that is missing arrives as an empty text, which IsTrue counts as
    // false.
    return IsTrue(LoadString(element, attribute, required));
}

std::int32_t LoadInteger(pugi::xml_node element, const char* attribute, bool required) {
    return required || HasAttribute(element, attribute) ? LoadInteger(element, attribute) : 0;
}

std::int32_t LoadIntegerDef(pugi::xml_node element, const char* attribute, std::int32_t byDefault) {
    return HasAttribute(element, attribute) ? LoadInteger(element, attribute) : byDefault;
}

Currency LoadDecimal(pugi::xml_node element, const char* attribute, bool required) {
    if (!required && !HasAttribute(element, attribute)) return {};
    const std::string text = LoadString(element, attribute);
    try {
        return StrToCurrency(text);
    } catch (const std::exception&) {
        throw std::runtime_error(fmt::format("Wrong Decimal XML Value {}: {}", attribute, text));
    }
}

DATE LoadDateTime(pugi::xml_node element, const char* attribute, bool required) {
    if (!required && !HasAttribute(element, attribute)) return 0;
    const std::string text = LoadString(element, attribute);
    constexpr std::size_t dateAlone = 10;  // characters
    const std::string moment = text.size() == dateAlone ? text + "T00:00:00" : text;
    // Compared only after midnight was added, so that "0001-01-01" alone is the empty date as
    // well.
    if (moment == "0001-01-01T00:00:00") return 0;
    DateTime time;
    int end = -1;
    // The separator, one T or space, is matched but not counted, nor is %n, so a full match reads
    // 6. The position in end exposes trailing text: "2024-03-05T07:08:09Z" stops at 19 of 20
    // characters and is refused. A scan that breaks off early leaves end at -1.
    const int read =
        std::sscanf(moment.c_str(), "%4d-%2d-%2d%*1[T ]%2d:%2d:%2d%n", &time.year, &time.month,
                    &time.day, &time.hour, &time.minute, &time.second, &end);
    const auto date =
        read == 6 && end == static_cast<int>(moment.size()) ? toDate(time) : std::nullopt;
    if (!date)
        throw std::runtime_error(fmt::format("Wrong format of DateTime {}: {}", attribute, text));
    return *date;
}

double LoadDouble(pugi::xml_node element, const char* attribute, bool required) {
    if (!required && !HasAttribute(element, attribute)) return 0;
    const std::string text = LoadString(element, attribute);
    constexpr double most = 9e14;  // that has a place in a sum
    double number = 0;
    const char* end = text.data() + text.size();
    // The whole text must be used up: "12,5" stops at the comma and is refused. The comparison is
    // negated because from_chars also reads "nan", for which every ordering comparison is false.
    if (text.empty() || std::from_chars(text.data(), end, number).ptr != end ||
        !(std::fabs(number) <= most))
        throw std::runtime_error(fmt::format("Wrong Double XML Value {}: {}", attribute, text));
    return number;
}

bool IsTrue(std::string_view text) {
    return !text.empty() && text != "0" && compareIgnoringCase(text, "false") != 0;
}

}  // namespace talvex
