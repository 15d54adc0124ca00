// The object model that host programs and the driver share: reference-counted interfaces, texts,
// variants and safe arrays, and the creation of objects by class ID or ProgID.
//
// Interfaces are plain tables of C functions: no virtual destructor, no overloads, 32-bit results.
// C++ finds everything in the namespace talvex and calls `object->Beep(&result)`; C17 has the same
// names without it and calls `object->lpVtbl->Beep(object, &result)`.
//
// Who receives a BSTR, VARIANT, SAFEARRAY or interface through a pointer owns it and frees it;
// <talvex/client.h> has small C++ classes that do so. Every function here may be called on any
// thread.
#pragma once

#include <stdint.h>

// What the two languages write differently: numbers, other constants, the type of an enumeration.
#ifdef __cplusplus
#include <cstdint>
#include <cstring>

#define TALVEX_NUMBER(type, name, value) inline constexpr type name = static_cast<type>(value)
#define TALVEX_CONSTANT inline constexpr
#define TALVEX_TYPED(type) : type

namespace talvex {
#else
#include <uchar.h>

#define TALVEX_NUMBER(type, name, value) enum { name = (type)(value) }
#define TALVEX_CONSTANT static const
#define TALVEX_TYPED(type)
#endif

typedef int32_t HRESULT;
typedef int32_t LONG;
typedef uint32_t ULONG;
typedef uint16_t WORD;
typedef int32_t DISPID;
typedef uint32_t LCID;
typedef uint16_t VARTYPE;
typedef int16_t VARIANT_BOOL;  // -1 is true, 0 is false; any other value given counts as true
typedef double DATE;           // days since 30 December 1899, the time as the fraction

TALVEX_NUMBER(VARIANT_BOOL, VARIANT_TRUE, -1);
TALVEX_NUMBER(VARIANT_BOOL, VARIANT_FALSE, 0);

// An amount with four decimals, kept as a whole number of ten-thousandths.
typedef struct CURRENCY {
    int64_t int64;
} CURRENCY;

// UTF-16 text behind a length prefix, so it may hold zero characters. A null pointer is an empty
// text. Only the functions below create and free it.
typedef char16_t* BSTR;

typedef struct GUID {
    uint32_t Data1;
    uint16_t Data2;
    uint16_t Data3;
    uint8_t Data4[8];
} GUID;
typedef GUID IID;
typedef GUID CLSID;

#ifdef __cplusplus
typedef const IID& REFIID;
typedef const CLSID& REFCLSID;

inline bool operator==(const GUID& a, const GUID& b) {
    return std::memcmp(&a, &b, sizeof(GUID)) == 0;
}

constexpr bool SUCCEEDED(HRESULT result) { return result >= 0; }
constexpr bool FAILED(HRESULT result) { return result < 0; }
#else
typedef const IID* REFIID;
typedef const CLSID* REFCLSID;

#define SUCCEEDED(result) ((HRESULT)(result) >= 0)
#define FAILED(result) ((HRESULT)(result) < 0)
#endif

TALVEX_NUMBER(HRESULT, S_OK, 0);
TALVEX_NUMBER(HRESULT, S_FALSE, 1);
TALVEX_NUMBER(HRESULT, E_NOTIMPL, 0x80004001);
TALVEX_NUMBER(HRESULT, E_NOINTERFACE, 0x80004002);
TALVEX_NUMBER(HRESULT, E_POINTER, 0x80004003);
TALVEX_NUMBER(HRESULT, E_FAIL, 0x80004005);
TALVEX_NUMBER(HRESULT, E_UNEXPECTED, 0x8000FFFF);
TALVEX_NUMBER(HRESULT, E_ACCESSDENIED, 0x80070005);
TALVEX_NUMBER(HRESULT, E_OUTOFMEMORY, 0x8007000E);
TALVEX_NUMBER(HRESULT, E_INVALIDARG, 0x80070057);
TALVEX_NUMBER(HRESULT, CLASS_E_NOAGGREGATION, 0x80040110);
TALVEX_NUMBER(HRESULT, CLASS_E_CLASSNOTAVAILABLE, 0x80040111);
TALVEX_NUMBER(HRESULT, REGDB_E_CLASSNOTREG, 0x80040154);
TALVEX_NUMBER(HRESULT, CO_E_CLASSSTRING, 0x800401F3);
TALVEX_NUMBER(HRESULT, CO_E_DLLNOTFOUND, 0x800401F8);
TALVEX_NUMBER(HRESULT, CO_E_ERRORINDLL, 0x800401F9);
TALVEX_NUMBER(HRESULT, SELFREG_E_CLASS, 0x80040201);
TALVEX_NUMBER(HRESULT, DISP_E_UNKNOWNINTERFACE, 0x80020001);
TALVEX_NUMBER(HRESULT, DISP_E_MEMBERNOTFOUND, 0x80020003);
TALVEX_NUMBER(HRESULT, DISP_E_TYPEMISMATCH, 0x80020005);
TALVEX_NUMBER(HRESULT, DISP_E_UNKNOWNNAME, 0x80020006);
TALVEX_NUMBER(HRESULT, DISP_E_NONAMEDARGS, 0x80020007);
TALVEX_NUMBER(HRESULT, DISP_E_BADVARTYPE, 0x80020008);
TALVEX_NUMBER(HRESULT, DISP_E_EXCEPTION, 0x80020009);
TALVEX_NUMBER(HRESULT, DISP_E_OVERFLOW, 0x8002000A);
TALVEX_NUMBER(HRESULT, DISP_E_BADINDEX, 0x8002000B);
TALVEX_NUMBER(HRESULT, DISP_E_BADPARAMCOUNT, 0x8002000E);

enum VARENUM {
    VT_EMPTY = 0,
    VT_NULL = 1,
    VT_I2 = 2,
    VT_I4 = 3,
    VT_R4 = 4,
    VT_R8 = 5,
    VT_CY = 6,
    VT_DATE = 7,
    VT_BSTR = 8,
    VT_DISPATCH = 9,
    VT_ERROR = 10,
    VT_BOOL = 11,
    VT_VARIANT = 12,
    VT_UNKNOWN = 13,
    VT_I1 = 16,
    VT_UI1 = 17,
    VT_UI2 = 18,
    VT_UI4 = 19,
    VT_I8 = 20,
    VT_UI8 = 21,
    VT_INT = 22,
    VT_UINT = 23,
    VT_VOID = 24,
    VT_ARRAY = 0x2000,
    VT_BYREF = 0x4000,
    VT_TYPEMASK = 0x0FFF,
};

typedef struct IUnknown IUnknown;
typedef struct IDispatch IDispatch;
typedef struct IClassFactory IClassFactory;
typedef struct ITypeInfo ITypeInfo;

// A one-dimensional array. Bytes, numbers, texts, interfaces or variants.
typedef struct SAFEARRAY {
    VARTYPE type;
    uint16_t locks;
    uint32_t elementSize;
    uint32_t count;
    LONG lowerBound;
    void* data;
} SAFEARRAY;

typedef struct VARIANT {
    VARTYPE vt;
    uint16_t reserved[3];
    union {
        int8_t cVal;
        uint8_t bVal;
        int16_t iVal;
        uint16_t uiVal;
        LONG lVal;
        ULONG ulVal;
        int64_t llVal;
        uint64_t ullVal;
        float fltVal;
        double dblVal;
        VARIANT_BOOL boolVal;
        HRESULT scode;
        CURRENCY cyVal;
        DATE date;
        BSTR bstrVal;
        IUnknown* punkVal;
        IDispatch* pdispVal;
        SAFEARRAY* parray;
        void* byref;
    };
} VARIANT;

// Arguments stand last first, as late-bound callers have always passed them.
typedef struct DISPPARAMS {
    VARIANT* rgvarg;
    DISPID* rgdispidNamedArgs;
    ULONG cArgs;
    ULONG cNamedArgs;
} DISPPARAMS;

// What a failed late-bound call has to say. The caller frees the texts.
typedef struct EXCEPINFO {
    WORD wCode;
    BSTR bstrSource;
    BSTR bstrDescription;
    HRESULT scode;
} EXCEPINFO;

TALVEX_NUMBER(DISPID, DISPID_UNKNOWN, -1);
TALVEX_NUMBER(DISPID, DISPID_PROPERTYPUT, -3);

// Kinds of a late-bound call. A caller that cannot tell a method from a property read sends both.
TALVEX_NUMBER(WORD, DISPATCH_METHOD, 1);
TALVEX_NUMBER(WORD, DISPATCH_PROPERTYGET, 2);
TALVEX_NUMBER(WORD, DISPATCH_PROPERTYPUT, 4);
TALVEX_NUMBER(WORD, DISPATCH_PROPERTYPUTREF, 8);

TALVEX_CONSTANT IID IID_NULL = {0, 0, 0, {0}};
TALVEX_CONSTANT IID IID_IUnknown = {0, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
TALVEX_CONSTANT IID IID_IDispatch = {0x00020400, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
TALVEX_CONSTANT IID IID_IClassFactory = {1, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
TALVEX_CONSTANT IID IID_ITypeInfo = {0x00020401, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};

TALVEX_NUMBER(WORD, PARAMFLAG_IN, 1);
TALVEX_NUMBER(WORD, PARAMFLAG_OUT, 2);
TALVEX_NUMBER(WORD, PARAMFLAG_RETVAL, 8);

typedef struct PARAMDESC {
    VARTYPE type;  // of the value itself; a parameter with PARAMFLAG_OUT is a pointer to it
    WORD flags;
} PARAMDESC;

// One entry of an interface table: a method, or one direction of a property. It lives as long as
// the program.
typedef struct FUNCDESC {
    DISPID memid;
    WORD invkind;             // one of DISPATCH_METHOD, DISPATCH_PROPERTYGET, DISPATCH_PROPERTYPUT
    VARTYPE result;           // VT_VOID when nothing is returned
    const char* name;         // UTF-8
    const char* help;         // UTF-8; the member's second name, empty when it has none
    const PARAMDESC* params;  // without the returned value
    ULONG paramCount;
} FUNCDESC;

#ifdef __cplusplus
struct IUnknown {
    virtual HRESULT QueryInterface(const IID& iid, void** object) = 0;
    virtual ULONG AddRef() = 0;
    virtual ULONG Release() = 0;
};

struct IDispatch : IUnknown {
    virtual HRESULT GetTypeInfoCount(ULONG* count) = 0;
    virtual HRESULT GetTypeInfo(ULONG index, LCID locale, ITypeInfo** info) = 0;
    virtual HRESULT GetIDsOfNames(const IID& reserved, const char16_t* const* names, ULONG count,
                                  LCID locale, DISPID* ids) = 0;
    virtual HRESULT Invoke(DISPID member, const IID& reserved, LCID locale, WORD flags,
                           DISPPARAMS* params, VARIANT* result, EXCEPINFO* exception,
                           ULONG* badArgument) = 0;
};

struct IClassFactory : IUnknown {
    virtual HRESULT CreateInstance(IUnknown* outer, const IID& iid, void** object) = 0;
    virtual HRESULT LockServer(LONG lock) = 0;
};

struct ITypeInfo : IUnknown {
    virtual HRESULT GetFuncCount(ULONG* count) = 0;
    virtual HRESULT GetFuncDesc(ULONG index, const FUNCDESC** function) = 0;
};

#else
// The operations of IUnknown and IDispatch, with which every table begins.
// clang-format off
#define TALVEX_UNKNOWN(Interface)                                          \
    HRESULT (*QueryInterface)(Interface* self, REFIID iid, void** object); \
    ULONG (*AddRef)(Interface* self);                                      \
    ULONG (*Release)(Interface* self);
#define TALVEX_DISPATCH(Interface)                                                              \
    TALVEX_UNKNOWN(Interface)                                                                   \
    HRESULT (*GetTypeInfoCount)(Interface* self, ULONG* count);                                 \
    HRESULT (*GetTypeInfo)(Interface* self, ULONG index, LCID locale, ITypeInfo** info);        \
    HRESULT (*GetIDsOfNames)(Interface* self, REFIID reserved, const char16_t* const* names,    \
                             ULONG count, LCID locale, DISPID* ids);                            \
    HRESULT (*Invoke)(Interface* self, DISPID member, REFIID reserved, LCID locale, WORD flags, \
                      DISPPARAMS* params, VARIANT* result, EXCEPINFO* exception,                \
                      ULONG* badArgument);
// clang-format on

struct IUnknownVtbl {
    TALVEX_UNKNOWN(IUnknown)
};
struct IUnknown {
    const struct IUnknownVtbl* lpVtbl;
};

struct IDispatchVtbl {
    TALVEX_DISPATCH(IDispatch)
};
struct IDispatch {
    const struct IDispatchVtbl* lpVtbl;
};

struct IClassFactoryVtbl {
    TALVEX_UNKNOWN(IClassFactory)
    HRESULT (*CreateInstance)(IClassFactory* self, IUnknown* outer, REFIID iid, void** object);
    HRESULT (*LockServer)(IClassFactory* self, LONG lock);
};
struct IClassFactory {
    const struct IClassFactoryVtbl* lpVtbl;
};

struct ITypeInfoVtbl {
    TALVEX_UNKNOWN(ITypeInfo)
    HRESULT (*GetFuncCount)(ITypeInfo* self, ULONG* count);
    HRESULT (*GetFuncDesc)(ITypeInfo* self, ULONG index, const FUNCDESC** function);
};
struct ITypeInfo {
    const struct ITypeInfoVtbl* lpVtbl;
};
#endif

#ifdef __cplusplus
extern "C" {
#endif

// Texts
BSTR SysAllocString(const char16_t* text);
BSTR SysAllocStringLen(const char16_t* text, ULONG length);
ULONG SysStringLen(BSTR text);
void SysFreeString(BSTR text);

// Variants. Texts are converted without regard to the locale: numbers are written with a point and
// read with a point or a comma, dates are dd.mm.yyyy hh:mm:ss.
void VariantInit(VARIANT* variant);
HRESULT VariantClear(VARIANT* variant);
HRESULT VariantCopy(VARIANT* target, const VARIANT* source);
HRESULT VariantCopyInd(VARIANT* target, const VARIANT* source);  // follows a reference
HRESULT VariantChangeType(VARIANT* target, const VARIANT* source, VARTYPE type);

// Safe arrays. An access counts as a lock: an array that is locked cannot be destroyed.
SAFEARRAY* SafeArrayCreateVector(VARTYPE type, LONG lowerBound, ULONG count);
HRESULT SafeArrayDestroy(SAFEARRAY* array);
HRESULT SafeArrayCopy(const SAFEARRAY* source, SAFEARRAY** copy);
HRESULT SafeArrayAccessData(SAFEARRAY* array, void** data);
HRESULT SafeArrayUnaccessData(SAFEARRAY* array);
HRESULT SafeArrayGetElement(const SAFEARRAY* array, LONG index, void* element);
HRESULT SafeArrayPutElement(SAFEARRAY* array, LONG index, const void* element);

// The text behind the last failed call of this thread. Reading it takes it away; S_FALSE: none.
HRESULT SetErrorInfo(const char16_t* source, const char16_t* description);
HRESULT GetErrorInfo(BSTR* source, BSTR* description);

// Classes. DllRegisterServer of a library makes its classes known to these functions.
HRESULT CLSIDFromProgID(const char16_t* progID, CLSID* classID);
HRESULT CoGetClassObject(REFCLSID classID, REFIID iid, void** factory);
HRESULT CoCreateInstance(REFCLSID classID, IUnknown* outer, REFIID iid, void** object);

#ifdef __cplusplus
}  // extern "C"
}  // namespace talvex
#endif
