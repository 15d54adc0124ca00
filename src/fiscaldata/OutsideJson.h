// Reads JSON that hosts and services hand in. Any thread may call it.
#pragma once

#include <nlohmann/json.hpp>
#include <string>

#include "foundation/DriverError.h"

namespace talvex {

// What is no JSON gives a discarded value. The library copies and writes values by recursion, which
// a hostile text could make as deep as it is long: that is an EDriverError.
template <class Json>
Json ParseOutsideJson(const std::string& text) {
    const auto isShallow = [](int depth, typename Json::parse_event_t, const Json&) {
        constexpr int deepest = 64;
        if (depth > deepest)
            RaiseError(result::OtherFailure, "Json parse error: too deeply nested");
        return true;
    };
    return Json::parse(text, isShallow, false);
}

}  // namespace talvex
