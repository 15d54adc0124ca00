// The two interfaces through which 1C:Enterprise uses an automation object as an external
// component: it lists the members by number, finds them by either of their names, and passes a
// method's arguments in one array of variants.
//
// The results are S_OK, S_FALSE for a name or a number that no member has, or the failure of the
// member that was called.
#pragma once

#include <talvex/automation.h>

namespace talvex {

inline constexpr IID IID_IInitDone = {
    0xAB634001, 0xF13D, 0x11D0, {0xA4, 0x59, 0x00, 0x40, 0x95, 0xE1, 0xDA, 0xEA}};
inline constexpr IID IID_ILanguageExtender = {
    0xAB634003, 0xF13D, 0x11D0, {0xA4, 0x59, 0x00, 0x40, 0x95, 0xE1, 0xDA, 0xEA}};

struct IInitDone : IUnknown {
    virtual HRESULT Init(IDispatch* connection) = 0;
    virtual HRESULT Done() = 0;
    virtual HRESULT GetInfo(SAFEARRAY** info) = 0;  // element 0 becomes the version of the protocol
};

// Numbers count from 0, flags are 0 or 1. Alias 0 asks for a member's name, any other for its
// second one.
struct ILanguageExtender : IUnknown {
    virtual HRESULT RegisterExtensionAs(BSTR* extensionName) = 0;
    virtual HRESULT GetNProps(LONG* count) = 0;
    virtual HRESULT FindProp(BSTR name, LONG* index) = 0;
    virtual HRESULT GetPropName(LONG index, LONG alias, BSTR* name) = 0;
    virtual HRESULT GetPropVal(LONG index, VARIANT* value) = 0;
    virtual HRESULT SetPropVal(LONG index, VARIANT* value) = 0;
    virtual HRESULT IsPropReadable(LONG index, LONG* flag) = 0;
    virtual HRESULT IsPropWritable(LONG index, LONG* flag) = 0;
    virtual HRESULT GetNMethods(LONG* count) = 0;
    virtual HRESULT FindMethod(BSTR name, LONG* index) = 0;
    virtual HRESULT GetMethodName(LONG index, LONG alias, BSTR* name) = 0;
    virtual HRESULT GetNParams(LONG index, LONG* count) = 0;
    virtual HRESULT GetParamDefValue(LONG index, LONG paramIndex, VARIANT* value) = 0;
    virtual HRESULT HasRetVal(LONG index, LONG* flag) = 0;
    virtual HRESULT CallAsProc(LONG index, SAFEARRAY** params) = 0;
    virtual HRESULT CallAsFunc(LONG index, VARIANT* result, SAFEARRAY** params) = 0;
    virtual HRESULT SetLocale(BSTR locale) = 0;
};

}  // namespace talvex
