// Values as log lines show them: logger.Debug("Sale{}={}", ParamsToStr(price, name),
// LogValue(sum)).
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <type_traits>

#include "foundation/CodePage.h"
#include "foundation/Format.h"
#include "foundation/Text.h"

namespace talvex {

// In quotes, with control characters outside of them: 'AB'#$0d#$0a.
std::string StrToText(std::string_view text);

template <class Value>
std::string LogValue(const Value& value) {
    if constexpr (std::is_same_v<Value, std::nullptr_t>) {
        return "NULL";
    } else if constexpr (std::is_same_v<Value, bool>) {
        return std::string(BoolToStr(value));
    } else if constexpr (std::is_same_v<Value, Bytes>) {
        return StrToText(decode(value, AnsiPage));
    } else if constexpr (std::is_convertible_v<Value, std::string_view>) {
        return StrToText(value);
    } else {
        return Format("%s", value);
    }
}

template <class... Values>
std::string ParamsToStr(const Values&... values) {
    std::string text;
    ((text += text.empty() ? "" : ", ", text += LogValue(values)), ...);
    return "(" + text + ")";
}

}  // namespace talvex
