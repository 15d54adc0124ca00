/*
 * Reads JSON answers strictly. ParseAnswer accepts only an object, GetValue fetches one member of
 * the type asked for, and ParseDocStatus joins the two by walking a table of members. A member
 * that is missing or has the wrong type raises an error with its name instead of yielding a
 * default.
 */
#include "fiscaldata/cloud/Answers.h"

#include <fmt/format.h>

#include <cmath>
#include <limits>
#include <nlohmann/json.hpp>

#include "fiscaldata/OutsideJson.h"
#include "foundation/DriverError.h"

namespace talvex {

namespace {

using nlohmann::json;

const json& find(const json& object, const char* name) {
    const auto member = object.find(name);
    if (member == object.end())
        RaiseError(result::OtherFailure, fmt::format("Json parse error: no field {}", name));
    return *member;
}

[[noreturn]] void refuse(const char* name) {
    RaiseError(result::OtherFailure, fmt::format("Json parse error: wrong value of {}", name));
}

// Ties each JSON name to the field it fills and to the first generation that needs it. Fields of
// TODDocStatus without a row here keep their defaults.
constexpr struct {
    const char* name;
    std::string TODDocStatus::*field;
    TODGeneration since;
} documentMembers[] = {
    {"id", &TODDocStatus::id, TODGeneration::First},
    {"fnsWebsite", &TODDocStatus::fnsWebsite, TODGeneration::First},
    {"documentNumber", &TODDocStatus::documentNumber, TODGeneration::First},
    {"shiftNumber", &TODDocStatus::shiftNumber, TODGeneration::First},
    {"documentIndex", &TODDocStatus::documentIndex, TODGeneration::Second},
    {"processedAt", &TODDocStatus::processedAt, TODGeneration::Second},
    {"fp", &TODDocStatus::fp, TODGeneration::First},
};

}  // namespace

json ParseAnswer(const std::string& body) {
    if (body.empty()) RaiseError(result::OtherFailure, "Empty answer");
    json answer = ParseOutsideJson<json>(body);
    if (!answer.is_object()) RaiseError(result::OtherFailure, "Json parse error: no object");
    return answer;
}

template <>
std::string GetValue(const json& object, const char* name) {
    const json& value = find(object, name);
    // A service may send 42 or "42"; both give the text 42.
    if (value.is_number()) return value.dump();
    if (!value.is_string()) refuse(name);
    return value.get<std::string>();
}

template <>
std::int32_t GetValue(const json& object, const char* name) {
    const json& value = find(object, name);
    // The number may be a 64-bit one, which get would cut to 32 bits. A double holds every int32
    // exactly, so the comparison is exact at the limit. The range is symmetric: -2147483648 is
    // refused too.
    if (!value.is_number_integer() ||
        std::abs(value.get<double>()) > std::numeric_limits<std::int32_t>::max())
        refuse(name);
    return value.get<std::int32_t>();
}

template <>
bool GetValue(const json& object, const char* name) {
    const json& value = find(object, name);
    if (!value.is_boolean()) refuse(name);
    return value.get<bool>();
}

template <>
json GetValue(const json& object, const char* name) {
    const json& value = find(object, name);
    if (!value.is_object()) refuse(name);
    return value;
}

TODDocStatus ParseDocStatus(const std::string& body, TODGeneration generation) {
    const json answer = ParseAnswer(body);
    TODDocStatus status;
    for (const auto& [name, field, since] : documentMembers)
        if (since <= generation) status.*field = GetValue<std::string>(answer, name);
    return status;
}

}  // namespace talvex
