// Between the types of the driver's state and those of the automation interface. Text is UTF-8
// inside; bytes cross as text with one character each; whole numbers are widened without sign and
// stored by their low bits.
#pragma once

#include <string>
#include <type_traits>

#include <talvex/client.h>

#include "foundation/CodePage.h"
#include "foundation/Currency.h"
#include "foundation/Shared.h"
#include "platform/Bytes.h"
#include "platform/Files.h"

namespace talvex {

// What a text argument holds; a null pointer is an empty text.
std::string textOf(BSTR text);

template <class Field>
requires std::is_arithmetic_v<Field>
void toHost(Field field, auto* out) {
    using Out = std::remove_reference_t<decltype(*out)>;
    if constexpr (std::is_same_v<Field, bool> && std::is_same_v<Out, VARIANT_BOOL>) {
        *out = field ? VARIANT_TRUE : VARIANT_FALSE;
    } else {
        *out = static_cast<Out>(field);
    }
}
inline void toHost(Currency field, CURRENCY* out) { *out = {field.units}; }
inline void toHost(const std::string& field, BSTR* out) { *out = String(field).release(); }
inline void toHost(const Bytes& field, BSTR* out) {
    *out = String(decode(field, AnsiPage)).release();
}
inline void toHost(const Variant& field, VARIANT* out) { *out = {}, VariantCopy(out, &field); }

template <class Field>
requires std::is_arithmetic_v<Field>
void fromHost(auto value, Field& field) {
    if constexpr (std::is_same_v<Field, bool>) {
        field = value != 0;
    } else {
        field = static_cast<Field>(value);
    }
}
template <class Value>
void toHost(const Shared<Value>& field, auto* out) {
    toHost(static_cast<Value>(field), out);
}
template <class Value>
void fromHost(auto value, Shared<Value>& field) {
    Value converted{};
    fromHost(value, converted);
    field = converted;
}
inline void fromHost(CURRENCY value, Currency& field) { field = {value.int64}; }
inline void fromHost(BSTR value, std::string& field) { field = textOf(value); }
inline void fromHost(BSTR value, Path& field) { field = textOf(value).c_str(); }  // up to a zero
inline void fromHost(BSTR value, Bytes& field) { field = encode(textOf(value), AnsiPage); }
inline void fromHost(const VARIANT& value, Variant& field) { VariantCopy(&field, &value); }

}  // namespace talvex
