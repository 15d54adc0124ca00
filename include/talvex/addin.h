// The two interfaces through which 1C:Enterprise uses an automation object as an external
// component: it lists the members by number, finds them by either of their names, and passes a
// method's arguments in one array of variants.
//
// The results are S_OK, S_FALSE for a name or a number that no member has, or the failure of the
// member that was called.
#pragma once

#include <talvex/automation.h>

#ifdef __cplusplus
namespace talvex {
#endif

TALVEX_CONSTANT IID IID_IInitDone = {
    0xAB634001, 0xF13D, 0x11D0, {0xA4, 0x59, 0x00, 0x40, 0x95, 0xE1, 0xDA, 0xEA}};
TALVEX_CONSTANT IID IID_ILanguageExtender = {
    0xAB634003, 0xF13D, 0x11D0, {0xA4, 0x59, 0x00, 0x40, 0x95, 0xE1, 0xDA, 0xEA}};

typedef struct IInitDone IInitDone;
typedef struct ILanguageExtender ILanguageExtender;

#ifdef __cplusplus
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
#else
struct IInitDoneVtbl {
    TALVEX_UNKNOWN(IInitDone)
    HRESULT (*Init)(IInitDone* self, IDispatch* connection);
    HRESULT (*Done)(IInitDone* self);
    HRESULT (*GetInfo)(IInitDone* self, SAFEARRAY** info);
};
struct IInitDone {
    const struct IInitDoneVtbl* lpVtbl;
};

struct ILanguageExtenderVtbl {
    TALVEX_UNKNOWN(ILanguageExtender)
    HRESULT (*RegisterExtensionAs)(ILanguageExtender* self, BSTR* extensionName);
    HRESULT (*GetNProps)(ILanguageExtender* self, LONG* count);
    HRESULT (*FindProp)(ILanguageExtender* self, BSTR name, LONG* index);
    HRESULT (*GetPropName)(ILanguageExtender* self, LONG index, LONG alias, BSTR* name);
    HRESULT (*GetPropVal)(ILanguageExtender* self, LONG index, VARIANT* value);
    HRESULT (*SetPropVal)(ILanguageExtender* self, LONG index, VARIANT* value);
    HRESULT (*IsPropReadable)(ILanguageExtender* self, LONG index, LONG* flag);
    HRESULT (*IsPropWritable)(ILanguageExtender* self, LONG index, LONG* flag);
    HRESULT (*GetNMethods)(ILanguageExtender* self, LONG* count);
    HRESULT (*FindMethod)(ILanguageExtender* self, BSTR name, LONG* index);
    HRESULT (*GetMethodName)(ILanguageExtender* self, LONG index, LONG alias, BSTR* name);
    HRESULT (*GetNParams)(ILanguageExtender* self, LONG index, LONG* count);
    HRESULT (*GetParamDefValue)(ILanguageExtender* self, LONG index, LONG param, VARIANT* value);
    HRESULT (*HasRetVal)(ILanguageExtender* self, LONG index, LONG* flag);
    HRESULT (*CallAsProc)(ILanguageExtender* self, LONG index, SAFEARRAY** params);
    HRESULT (*CallAsFunc)(ILanguageExtender* self, LONG index, VARIANT* result, SAFEARRAY** params);
    HRESULT (*SetLocale)(ILanguageExtender* self, BSTR locale);
};
struct ILanguageExtender {
    const struct ILanguageExtenderVtbl* lpVtbl;
};
#endif
