// The description of a dual interface, from which late-bound calls find and call its members.
//
// A table of Member rows, one for each entry of the interface table, is written by the build from
// the type-library source. signature<...> holds what a row needs of the entry's C++ types: their
// description, and a function that calls any entry of that shape with values taken from variants.
#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <type_traits>
#include <unordered_map>
#include <utility>
#include <vector>

#include <talvex/automation.h>

namespace talvex {

template <VARTYPE type>
struct Native;  // how a type travels in an interface table, and where it stands in a variant

#define TALVEX_NATIVE(type, name, field)                        \
    template <>                                                 \
    struct Native<type> {                                       \
        using Type = name;                                      \
        static Type& in(VARIANT& value) { return value.field; } \
    };
TALVEX_NATIVE(VT_I2, std::int16_t, iVal)
TALVEX_NATIVE(VT_I4, LONG, lVal)
TALVEX_NATIVE(VT_INT, LONG, lVal)
TALVEX_NATIVE(VT_UI4, ULONG, ulVal)
TALVEX_NATIVE(VT_R4, float, fltVal)
TALVEX_NATIVE(VT_R8, double, dblVal)
TALVEX_NATIVE(VT_CY, CURRENCY, cyVal)
TALVEX_NATIVE(VT_DATE, DATE, date)
TALVEX_NATIVE(VT_BSTR, BSTR, bstrVal)
TALVEX_NATIVE(VT_BOOL, VARIANT_BOOL, boolVal)
TALVEX_NATIVE(VT_DISPATCH, IDispatch*, pdispVal)
#undef TALVEX_NATIVE

template <>
struct Native<VT_VARIANT> {
    using Type = VARIANT;
    static Type& in(VARIANT& value) { return value; }
};

template <VARTYPE type>
struct In {
    using Type = typename Native<type>::Type;
    static constexpr PARAMDESC description = {type, PARAMFLAG_IN};
    static Type pass(VARIANT& value) { return Native<type>::in(value); }
};

template <VARTYPE type, WORD flags = PARAMFLAG_OUT>
struct Out {
    using Type = typename Native<type>::Type*;
    static constexpr PARAMDESC description = {type, flags};
    static Type pass(VARIANT& value) { return &Native<type>::in(value); }
};

template <VARTYPE type>
using Result = Out<type, PARAMFLAG_OUT | PARAMFLAG_RETVAL>;

struct Signature {
    std::span<const PARAMDESC> params;
    HRESULT (*call)(void* object, std::size_t slot, VARIANT* values);  // one value for each param
};

template <class... Params>
struct SignatureOf {
    static constexpr PARAMDESC params[] = {Params::description...};

    static HRESULT call(void* object, std::size_t slot, VARIANT* values) {
        return call(object, slot, values, std::index_sequence_for<Params...>());
    }

    template <std::size_t... index>
    static HRESULT call(void* object, std::size_t slot, VARIANT* values,
                        std::index_sequence<index...>) {
        using Function = HRESULT (*)(void*, typename Params::Type...);
        void* const* table = *static_cast<void***>(object);
        return reinterpret_cast<Function>(table[slot])(object, Params::pass(values[index])...);
    }
};

template <class... Params>
inline constexpr Signature signature = {SignatureOf<Params...>::params,
                                        &SignatureOf<Params...>::call};

struct Member {
    DISPID id;
    WORD kind;         // DISPATCH_METHOD, DISPATCH_PROPERTYGET or DISPATCH_PROPERTYPUT
    std::size_t slot;  // in the interface table, counted from 0
    const char* name;
    const char* secondName;
    const Signature* signature;
};

// Lives as long as the program, so references to it are not counted. Any thread may use it.
class TypeInfo final : public ITypeInfo {
  public:
    explicit TypeInfo(std::span<const Member> members);

    HRESULT QueryInterface(const IID& iid, void** object) override;
    ULONG AddRef() override { return 1; }
    ULONG Release() override { return 1; }
    HRESULT GetFuncCount(ULONG* count) override;
    HRESULT GetFuncDesc(ULONG index, const FUNCDESC** function) override;

    // The operations of IDispatch for an object whose interface table this describes.
    HRESULT getIDsOfNames(const char16_t* const* names, ULONG count, DISPID* ids) const;
    HRESULT invoke(void* object, DISPID id, WORD flags, DISPPARAMS* params, VARIANT* result,
                   EXCEPINFO* exception, ULONG* badArgument) const;

  private:
    const Member* find(DISPID id, WORD flags) const;

    std::span<const Member> members_;
    std::vector<FUNCDESC> functions_;
    std::unordered_map<std::string, DISPID> ids_;    // by name in lower case
    std::unordered_map<DISPID, std::size_t> first_;  // a member's first row
};

// An object's IDispatch over its TypeInfo.
template <class Interface>
class Dispatch : public Interface {
  public:
    HRESULT GetTypeInfoCount(ULONG* count) override {
        if (!count) return E_POINTER;
        *count = 1;
        return S_OK;
    }
    HRESULT GetTypeInfo(ULONG index, LCID, ITypeInfo** info) override {
        if (!info) return E_POINTER;
        *info = index == 0 ? &typeInfo() : nullptr;
        return index == 0 ? S_OK : DISP_E_BADINDEX;
    }
    HRESULT GetIDsOfNames(const IID& reserved, const char16_t* const* names, ULONG count, LCID,
                          DISPID* ids) override {
        if (!(reserved == IID_NULL)) return DISP_E_UNKNOWNINTERFACE;
        return typeInfo().getIDsOfNames(names, count, ids);
    }
    HRESULT Invoke(DISPID member, const IID& reserved, LCID, WORD flags, DISPPARAMS* params,
                   VARIANT* result, EXCEPINFO* exception, ULONG* badArgument) override {
        if (!(reserved == IID_NULL)) return DISP_E_UNKNOWNINTERFACE;
        return typeInfo().invoke(static_cast<Interface*>(this), member, flags, params, result,
                                 exception, badArgument);
    }

  protected:
    virtual TypeInfo& typeInfo() const = 0;
};

}  // namespace talvex
