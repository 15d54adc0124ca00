// Variants and safe arrays: what an element of each type needs when it is cleared, copied or
// converted.

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <optional>
#include <vector>

#include <talvex/client.h>

#include "platform/Date.h"
#include "platform/Numbers.h"
#include "platform/VariantTypes.h"

namespace talvex {

namespace {

// What a value is while it travels from one type to another.
struct Value {
    enum class Kind { None, Whole, Natural, Real, Money, Moment, Truth, Text } kind = Kind::None;
    std::int64_t whole = 0;  // also ten-thousandths of Money, and Truth
    std::uint64_t natural = 0;
    double real = 0;
    std::string text;
};
using Kind = Value::Kind;

std::optional<Value> valueOf(const VARIANT& v) {
    switch (v.vt) {
        case VT_EMPTY:
            return Value{};
        case VT_I1:
            return Value{Kind::Whole, v.cVal};
        case VT_I2:
            return Value{Kind::Whole, v.iVal};
        case VT_I4:
        case VT_INT:
        case VT_ERROR:
            return Value{Kind::Whole, v.lVal};
        case VT_I8:
            return Value{Kind::Whole, v.llVal};
        case VT_UI1:
            return Value{Kind::Natural, 0, v.bVal};
        case VT_UI2:
            return Value{Kind::Natural, 0, v.uiVal};
        case VT_UI4:
        case VT_UINT:
            return Value{Kind::Natural, 0, v.ulVal};
        case VT_UI8:
            return Value{Kind::Natural, 0, v.ullVal};
        case VT_R4:
            return Value{Kind::Real, 0, 0, v.fltVal};
        case VT_R8:
            return Value{Kind::Real, 0, 0, v.dblVal};
        case VT_DATE:
            return Value{Kind::Moment, 0, 0, v.date};
        case VT_CY:
            return Value{Kind::Money, v.cyVal.int64};
        case VT_BOOL:
            return Value{Kind::Truth, v.boolVal ? -1 : 0};
        case VT_BSTR: {
            const char16_t* text = v.bstrVal ? v.bstrVal : u"";
            return Value{Kind::Text, 0, 0, 0, toUtf8({text, SysStringLen(v.bstrVal)})};
        }
        default:
            return std::nullopt;
    }
}

std::optional<bool> truthOfText(std::string_view text) {
    const auto is = [text](std::string_view word) {
        return std::equal(text.begin(), text.end(), word.begin(), word.end(),
                          [](char a, char b) { return (a | 0x20) == (b | 0x20); });
    };
    if (is("true")) return true;
    if (is("false")) return false;
    return std::nullopt;
}

HRESULT toReal(const Value& value, double& real) {
    switch (value.kind) {
        case Kind::None:
            real = 0;
            return S_OK;
        case Kind::Whole:
        case Kind::Truth:
            real = static_cast<double>(value.whole);
            return S_OK;
        case Kind::Natural:
            real = static_cast<double>(value.natural);
            return S_OK;
        case Kind::Money:
            real = static_cast<double>(value.whole) / 10'000;
            return S_OK;
        case Kind::Real:
        case Kind::Moment:
            real = value.real;
            return S_OK;
        case Kind::Text: {
            const auto number = textToNumber(value.text);
            const auto truth = truthOfText(value.text);
            if (!number && !truth) return DISP_E_TYPEMISMATCH;
            real = number ? *number : *truth ? -1 : 0;
            return S_OK;
        }
    }
    return DISP_E_TYPEMISMATCH;
}

// Every whole type fits one of the two 64-bit ones exactly; only fractions are rounded.
template <class Integer>
HRESULT toInteger(const Value& value, Integer& integer) {
    if (value.kind == Kind::Natural) {
        if (value.natural > static_cast<std::uint64_t>(std::numeric_limits<Integer>::max()))
            return DISP_E_OVERFLOW;
        integer = static_cast<Integer>(value.natural);
        return S_OK;
    }
    if (value.kind == Kind::Truth) {
        integer = static_cast<Integer>(value.whole);  // all bits set, also in an unsigned type
        return S_OK;
    }
    std::int64_t whole = value.whole;
    if (value.kind == Kind::Text) {
        const char* end = value.text.data() + value.text.size();
        const auto exact = std::from_chars(value.text.data(), end, integer);
        if (exact.ec == std::errc{} && exact.ptr == end) return S_OK;
    }
    if (value.kind != Kind::Whole) {
        double real = 0;
        if (const HRESULT result = toReal(value, real); FAILED(result)) return result;
        real = std::nearbyint(real);
        if (!(std::abs(real) < 9.2233720368547748e18)) return DISP_E_OVERFLOW;
        whole = static_cast<std::int64_t>(real);
    }
    if constexpr (std::is_unsigned_v<Integer>) {
        if (whole < 0 ||
            static_cast<std::uint64_t>(whole) > std::uint64_t{std::numeric_limits<Integer>::max()})
            return DISP_E_OVERFLOW;
    } else if (whole < std::numeric_limits<Integer>::min() ||
               whole > std::numeric_limits<Integer>::max()) {
        return DISP_E_OVERFLOW;
    }
    integer = static_cast<Integer>(whole);
    return S_OK;
}

HRESULT toCurrency(const Value& value, CURRENCY& currency) {
    std::optional<CURRENCY> exact;
    if (value.kind == Kind::Money) {
        exact = CURRENCY{value.whole};
    } else if (value.kind == Kind::Text) {
        exact = textToCurrency(value.text);
        if (!exact && !textToNumber(value.text)) return DISP_E_TYPEMISMATCH;
    } else if (std::int64_t units; value.kind == Kind::Whole || value.kind == Kind::Truth) {
        if (!__builtin_mul_overflow(value.whole, 10'000, &units)) exact = CURRENCY{units};
    } else {
        double real = 0;
        toReal(value, real);
        exact = numberToCurrency(real);
    }
    if (!exact) return DISP_E_OVERFLOW;
    currency = *exact;
    return S_OK;
}

HRESULT toDateValue(const Value& value, DATE& date) {
    if (value.kind == Kind::Text) {
        if (const auto parsed = textToDate(value.text)) {
            date = *parsed;
            return S_OK;
        }
    }
    double real = 0;
    if (const HRESULT result = toReal(value, real); FAILED(result)) return result;
    if (!fromDate(real)) return DISP_E_OVERFLOW;
    date = real;
    return S_OK;
}

HRESULT toTextValue(const Value& value, BSTR& text) {
    std::string utf8;
    switch (value.kind) {
        case Kind::None:
            break;
        case Kind::Whole:
            utf8 = fmt::format("{}", value.whole);
            break;
        case Kind::Natural:
            utf8 = fmt::format("{}", value.natural);
            break;
        case Kind::Real:
            utf8 = numberToText(value.real);
            break;
        case Kind::Money:
            utf8 = currencyToText(CURRENCY{value.whole});
            break;
        case Kind::Truth:
            utf8 = value.whole ? "True" : "False";
            break;
        case Kind::Text:
            utf8 = value.text;
            break;
        case Kind::Moment: {
            const auto date = dateToText(value.real);
            if (!date) return DISP_E_OVERFLOW;
            utf8 = *date;
        }
    }
    text = String(utf8).release();
    return text ? S_OK : E_OUTOFMEMORY;
}

HRESULT toTruth(const Value& value, VARIANT_BOOL& truth) {
    double real = 0;
    if (const HRESULT result = toReal(value, real); FAILED(result)) return result;
    truth = real != 0 ? VARIANT_TRUE : VARIANT_FALSE;
    return S_OK;
}

HRESULT convert(const Value& value, VARTYPE type, VARIANT& out) {
    switch (type) {
        case VT_I1:
            return toInteger(value, out.cVal);
        case VT_I2:
            return toInteger(value, out.iVal);
        case VT_I4:
        case VT_INT:
        case VT_ERROR:
            return toInteger(value, out.lVal);
        case VT_I8:
            return toInteger(value, out.llVal);
        case VT_UI1:
            return toInteger(value, out.bVal);
        case VT_UI2:
            return toInteger(value, out.uiVal);
        case VT_UI4:
        case VT_UINT:
            return toInteger(value, out.ulVal);
        case VT_UI8:
            return toInteger(value, out.ullVal);
        case VT_R8:
            return toReal(value, out.dblVal);
        case VT_R4: {
            double real = 0;
            const HRESULT result = toReal(value, real);
            if (FAILED(result)) return result;
            if (std::isfinite(real) && std::abs(real) > std::numeric_limits<float>::max())
                return DISP_E_OVERFLOW;
            out.fltVal = static_cast<float>(real);
            return S_OK;
        }
        case VT_CY:
            return toCurrency(value, out.cyVal);
        case VT_DATE:
            return toDateValue(value, out.date);
        case VT_BSTR:
            return toTextValue(value, out.bstrVal);
        case VT_BOOL:
            return toTruth(value, out.boolVal);
        default:
            return DISP_E_TYPEMISMATCH;
    }
}

// Where a variant keeps its value, whatever the type.
void* valuePointer(VARIANT& v) { return &v.llVal; }

HRESULT copyElement(VARTYPE type, void* target, const void* source) {
    switch (type) {
        case VT_BSTR: {
            const BSTR text = *static_cast<const BSTR*>(source);
            BSTR copy = text ? SysAllocStringLen(text, SysStringLen(text)) : nullptr;
            if (text && !copy) return E_OUTOFMEMORY;
            *static_cast<BSTR*>(target) = copy;
            return S_OK;
        }
        case VT_VARIANT: {
            auto* copy = static_cast<VARIANT*>(target);
            VariantInit(copy);
            return VariantCopy(copy, static_cast<const VARIANT*>(source));
        }
        case VT_UNKNOWN:
        case VT_DISPATCH: {
            auto* object = *static_cast<IUnknown* const*>(source);
            if (object) object->AddRef();
            *static_cast<IUnknown**>(target) = object;
            return S_OK;
        }
        default:
            std::memcpy(target, source, sizeOfType(type));
            return S_OK;
    }
}

void clearElement(VARTYPE type, void* element) {
    if (type == VT_BSTR) {
        SysFreeString(*static_cast<BSTR*>(element));
    } else if (type == VT_VARIANT) {
        VariantClear(static_cast<VARIANT*>(element));
    } else if (type == VT_UNKNOWN || type == VT_DISPATCH) {
        if (auto* object = *static_cast<IUnknown**>(element)) object->Release();
    }
}

char* elementAt(const SAFEARRAY& array, std::size_t index) {
    return static_cast<char*>(array.data) + index * array.elementSize;
}

// The position of an index, or nothing when the array does not reach it.
std::optional<std::size_t> position(const SAFEARRAY& array, LONG index) {
    const std::int64_t offset = std::int64_t{index} - array.lowerBound;
    if (offset < 0 || offset >= array.count) return std::nullopt;
    return static_cast<std::size_t>(offset);
}

}  // namespace

std::size_t sizeOfType(VARTYPE type) {
    switch (type) {
        case VT_I1:
        case VT_UI1:
            return 1;
        case VT_I2:
        case VT_UI2:
        case VT_BOOL:
            return 2;
        case VT_I4:
        case VT_UI4:
        case VT_INT:
        case VT_UINT:
        case VT_ERROR:
        case VT_R4:
            return 4;
        case VT_I8:
        case VT_UI8:
        case VT_R8:
        case VT_CY:
        case VT_DATE:
            return 8;
        case VT_BSTR:
        case VT_UNKNOWN:
        case VT_DISPATCH:
            return sizeof(void*);
        case VT_VARIANT:
            return sizeof(VARIANT);
        default:
            return 0;
    }
}

void VariantInit(VARIANT* variant) {
    if (variant) *variant = {};
}

HRESULT VariantClear(VARIANT* variant) {
    if (!variant) return E_POINTER;
    if (variant->vt == VT_VARIANT) return DISP_E_BADVARTYPE;
    if (variant->vt & VT_ARRAY && !(variant->vt & VT_BYREF)) {
        if (const HRESULT result = SafeArrayDestroy(variant->parray); FAILED(result)) return result;
    } else if (!(variant->vt & VT_BYREF)) {
        clearElement(variant->vt, valuePointer(*variant));
    }
    VariantInit(variant);
    return S_OK;
}

HRESULT VariantCopy(VARIANT* target, const VARIANT* source) {
    if (!target || !source) return E_POINTER;
    if (target == source) return S_OK;
    VARIANT copy = *source;
    HRESULT result = S_OK;
    if (source->vt & VT_ARRAY && !(source->vt & VT_BYREF)) {
        result = SafeArrayCopy(source->parray, &copy.parray);
    } else if (source->vt == VT_BSTR || source->vt == VT_UNKNOWN || source->vt == VT_DISPATCH) {
        result = copyElement(source->vt, valuePointer(copy), &source->llVal);
    }
    if (FAILED(result)) return result;
    if (result = VariantClear(target); FAILED(result)) {
        VariantClear(&copy);
        return result;
    }
    *target = copy;
    return S_OK;
}

HRESULT VariantCopyInd(VARIANT* target, const VARIANT* source) {
    if (!target || !source) return E_POINTER;
    // A reference may point to a variant that is a reference itself, but no deeper.
    if (source->vt == (VT_BYREF | VT_VARIANT)) {
        source = static_cast<const VARIANT*>(source->byref);
        if (!source || source->vt == (VT_BYREF | VT_VARIANT)) return E_INVALIDARG;
    }
    if (!(source->vt & VT_BYREF)) return VariantCopy(target, source);
    if (!source->byref) return E_INVALIDARG;

    VARIANT value = {};
    value.vt = source->vt & ~VT_BYREF;
    const std::size_t size = value.vt & VT_ARRAY ? sizeof(void*) : sizeOfType(value.vt);
    if (size == 0) return DISP_E_BADVARTYPE;
    std::memcpy(valuePointer(value), source->byref, size);
    return VariantCopy(target, &value);
}

HRESULT VariantChangeType(VARIANT* target, const VARIANT* source, VARTYPE type) try {
    if (!target || !source) return E_POINTER;
    // No array becomes anything else, so a big one is not copied first.
    const auto* pointed =
        source->vt == (VT_BYREF | VT_VARIANT) ? static_cast<const VARIANT*>(source->byref) : source;
    if (pointed && pointed->vt & VT_ARRAY && (pointed->vt & ~VT_BYREF) != type)
        return DISP_E_TYPEMISMATCH;
    Variant direct;
    if (const HRESULT result = VariantCopyInd(&direct, source); FAILED(result)) return result;

    if (direct.vt != type) {
        Variant converted;
        if (type == VT_UNKNOWN || type == VT_DISPATCH) {
            if (direct.vt != VT_UNKNOWN && direct.vt != VT_DISPATCH) return DISP_E_TYPEMISMATCH;
            const IID& iid = type == VT_UNKNOWN ? IID_IUnknown : IID_IDispatch;
            void* object = nullptr;
            if (direct.punkVal && FAILED(direct.punkVal->QueryInterface(iid, &object)))
                return DISP_E_TYPEMISMATCH;
            converted.punkVal = static_cast<IUnknown*>(object);
        } else {
            const auto value = valueOf(direct);
            if (!value) return DISP_E_TYPEMISMATCH;
            if (const HRESULT result = convert(*value, type, converted); FAILED(result))
                return result;
        }
        converted.vt = type;
        direct = std::move(converted);
    }
    if (const HRESULT result = VariantClear(target); FAILED(result)) return result;
    std::swap<VARIANT>(*target, direct);
    return S_OK;
} catch (const std::bad_alloc&) {
    return E_OUTOFMEMORY;  // for a text without end
}

SAFEARRAY* SafeArrayCreateVector(VARTYPE type, LONG lowerBound, ULONG count) {
    const std::size_t size = sizeOfType(type);
    if (size == 0) return nullptr;
    auto* array = static_cast<SAFEARRAY*>(std::calloc(1, sizeof(SAFEARRAY)));
    if (!array) return nullptr;
    array->data = std::calloc(std::max<std::size_t>(count, 1), size);
    if (!array->data) {
        std::free(array);
        return nullptr;
    }
    array->type = type;
    array->elementSize = static_cast<std::uint32_t>(size);
    array->count = count;
    array->lowerBound = lowerBound;
    return array;
}

// Arrays inside an array wait for their turn, since a host may nest them deeper than the stack
// goes.
HRESULT SafeArrayDestroy(SAFEARRAY* array) {
    if (!array) return S_OK;
    if (array->locks) return E_UNEXPECTED;
    thread_local std::vector<SAFEARRAY*>* waiting = nullptr;
    if (waiting) {
        waiting->push_back(array);
        return S_OK;
    }
    std::vector<SAFEARRAY*> inner;
    waiting = &inner;
    for (;;) {
        for (std::size_t i = 0; i < array->count; ++i)
            clearElement(array->type, elementAt(*array, i));
        std::free(array->data);
        std::free(array);
        if (inner.empty()) break;
        array = inner.back();
        inner.pop_back();
    }
    waiting = nullptr;
    return S_OK;
}

HRESULT SafeArrayCopy(const SAFEARRAY* source, SAFEARRAY** copy) {
    if (!copy) return E_POINTER;
    *copy = nullptr;
    if (!source) return S_OK;
    constexpr int deepest = 64;  // arrays within arrays
    thread_local int depth = 0;
    if (depth == deepest) return E_INVALIDARG;
    SAFEARRAY* array = SafeArrayCreateVector(source->type, source->lowerBound, source->count);
    if (!array) return E_OUTOFMEMORY;
    HRESULT result = S_OK;
    ++depth;
    for (std::size_t i = 0; i < source->count && SUCCEEDED(result); ++i)
        result = copyElement(source->type, elementAt(*array, i), elementAt(*source, i));
    --depth;
    if (FAILED(result)) {
        SafeArrayDestroy(array);
        return result;
    }
    *copy = array;
    return S_OK;
}

HRESULT SafeArrayAccessData(SAFEARRAY* array, void** data) {
    if (!array || !data) return E_POINTER;
    if (array->locks == std::numeric_limits<std::uint16_t>::max()) return E_UNEXPECTED;
    ++array->locks;
    *data = array->data;
    return S_OK;
}

HRESULT SafeArrayUnaccessData(SAFEARRAY* array) {
    if (!array) return E_POINTER;
    if (array->locks == 0) return E_UNEXPECTED;
    --array->locks;
    return S_OK;
}

HRESULT SafeArrayGetElement(const SAFEARRAY* array, LONG index, void* element) {
    if (!array || !element) return E_POINTER;
    const auto place = position(*array, index);
    if (!place) return DISP_E_BADINDEX;
    return copyElement(array->type, element, elementAt(*array, *place));
}

HRESULT SafeArrayPutElement(SAFEARRAY* array, LONG index, const void* element) {
    if (!array || !element) return E_POINTER;
    const auto place = position(*array, index);
    if (!place) return DISP_E_BADINDEX;
    alignas(VARIANT) char copy[sizeof(VARIANT)];
    if (const HRESULT result = copyElement(array->type, copy, element); FAILED(result))
        return result;
    clearElement(array->type, elementAt(*array, *place));
    std::memcpy(elementAt(*array, *place), copy, array->elementSize);
    return S_OK;
}

}  // namespace talvex
