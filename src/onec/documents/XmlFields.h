// How a record is filled from the attributes of an element of 1C: a row for each, in the order in
// which they are read, so that the first one that is wrong is the one 1C hears of.
//
//     constexpr XmlField<TUserAttribute> userAttribute[] = {
//         {"Name", &TUserAttribute::Name, Presence::Required},
//         {"Value", &TUserAttribute::Value, Presence::Required},
//     };
//     LoadFields(element, userAttribute, record);
#pragma once

#include <algorithm>
#include <cstddef>
#include <variant>

#include "onec/documents/Xml1C.h"
#include "onec/documents/XmlUtils.h"
#include "platform/Bytes.h"
#include "platform/Numbers.h"

namespace talvex {

enum class Presence {
    Optional,  // one that is missing or empty leaves the field as it is
    Required,
};

template <class Record>
struct TimeField {
    DATE Record::*field;
};

template <class Record>
struct XmlField {
    // A value with a reader of its own, and with a writer where the record is also written.
    template <class Value>
    struct Parsed {
        Value Record::*field;
        Value (*parse)(std::string_view text);
        std::string (*write)(Value value) = nullptr;
    };

    const char* name;
    std::variant<std::string Record::*, std::int32_t Record::*, double Record::*,
                 Currency Record::*, bool Record::*, Parsed<std::int32_t>, Parsed<Bytes>,
                 TimeField<Record>>
        field;
    Presence presence = Presence::Optional;
};

namespace xmlfield {

inline void load(pugi::xml_node element, const char* name, std::string& value) {
    value = LoadString(element, name, true);
}
inline void load(pugi::xml_node element, const char* name, std::int32_t& value) {
    value = LoadInteger(element, name, true);
}
inline void load(pugi::xml_node element, const char* name, double& value) {
    value = LoadDouble(element, name, true);
}
inline void load(pugi::xml_node element, const char* name, Currency& value) {
    value = LoadDecimal(element, name, true);
}
inline void load(pugi::xml_node element, const char* name, bool& value) {
    value = LoadBool(element, name, true);
}

template <class Record, class Value>
void load(pugi::xml_node element, const char* name, Record& record, Value Record::*field) {
    load(element, name, record.*field);
}
template <class Record, class Parsed>
void load(pugi::xml_node element, const char* name, Record& record, const Parsed& parsed) {
    record.*parsed.field = parsed.parse(LoadString(element, name, true));
}
template <class Record>
void load(pugi::xml_node element, const char* name, Record& record, const TimeField<Record>& time) {
    record.*time.field = LoadDateTime(element, name, true);
}

inline std::string textOf(const std::string& value) { return value; }
inline std::string textOf(std::int32_t value) { return std::to_string(value); }
inline std::string textOf(double value) { return numberToText(value); }
inline std::string textOf(Currency value) { return currencyToText({value.units}); }
inline std::string textOf(bool value) { return std::string(Bool1C(value)); }

template <class Record, class Value>
std::string textOf(const Record& record, Value Record::*field) {
    return textOf(record.*field);
}
template <class Record, class Parsed>
std::string textOf(const Record& record, const Parsed& parsed) {
    return parsed.write(record.*parsed.field);
}
template <class Record>
std::string textOf(const Record& record, const TimeField<Record>& time) {
    return DateTimeToXML(record.*time.field);
}

}  // namespace xmlfield

template <class Record, std::size_t count>
void LoadFields(pugi::xml_node element, const XmlField<Record> (&fields)[count], Record& record) {
    for (const auto& [name, field, presence] : fields) {
        if (presence == Presence::Optional && !HasAttribute(element, name)) continue;
        std::visit([&, name = name](auto where) { xmlfield::load(element, name, record, where); },
                   field);
    }
}

// In the order of the rows. Values with a reader of their own must have a writer.
template <class Record, std::size_t count>
void SaveFields(pugi::xml_node element, const XmlField<Record> (&fields)[count],
                const Record& record) {
    for (const auto& [name, field, presence] : fields)
        element.append_attribute(name) =
            std::visit([&](auto where) { return xmlfield::textOf(record, where); }, field).c_str();
}

// Whether the element has one of the attributes.
template <class Record, std::size_t count>
bool HasAnyOf(pugi::xml_node element, const XmlField<Record> (&fields)[count]) {
    return std::ranges::any_of(
        fields, [&](const auto& field) { return HasAttribute(element, field.name); });
}

}  // namespace talvex
