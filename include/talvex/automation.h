// The object model that host programs and the driver share: reference-counted interfaces, texts,
// variants and safe arrays, and the creation of objects by class ID or ProgID.
//
// Interfaces are plain tables of C functions: no virtual destructor, no overloads, 32-bit results.
// Who receives a BSTR, VARIANT, SAFEARRAY or interface through a pointer owns it and frees it;
// <talvex/client.h> has small classes that do so. Every function here may be called on any thread.
#pragma once

#include <cstdint>
#include <cstring>

namespace talvex {

using HRESULT = std::int32_t;
using LONG = std::int32_t;
using ULONG = std::uint32_t;
using WORD = std::uint16_t;
using DISPID = std::int32_t;
using LCID = std::uint32_t;
using VARTYPE = std::uint16_t;
using VARIANT_BOOL = std::int16_t;  // -1 is true, 0 is false; any other value given counts as true
using DATE = double;                // days since 30 December 1899, the time as the fraction

inline constexpr VARIANT_BOOL VARIANT_TRUE = -1;
inline constexpr VARIANT_BOOL VARIANT_FALSE = 0;

// An amount with four decimals, kept as a whole number of ten-thousandths.
struct CURRENCY {
    std::int64_t int64;
};

// UTF-16 text behind a length prefix, so it may hold zero characters. A null pointer is an empty
// text. Only the functions below create and free it.
using BSTR = char16_t*;

struct GUID {
    std::uint32_t Data1;
    std::uint16_t Data2;
    std::uint16_t Data3;
    std::uint8_t Data4[8];

    friend bool operator==(const GUID& a, const GUID& b) {
        return std::memcmp(&a, &b, sizeof(GUID)) == 0;
    }
};
using IID = GUID;
using CLSID = GUID;

constexpr HRESULT hresult(std::uint32_t code) { return static_cast<HRESULT>(code); }
constexpr bool SUCCEEDED(HRESULT result) { return result >= 0; }
constexpr bool FAILED(HRESULT result) { return result < 0; }

inline constexpr HRESULT S_OK = 0;
inline constexpr HRESULT S_FALSE = 1;
inline constexpr HRESULT E_NOTIMPL = hresult(0x80004001);
inline constexpr HRESULT E_NOINTERFACE = hresult(0x80004002);
inline constexpr HRESULT E_POINTER = hresult(0x80004003);
inline constexpr HRESULT E_FAIL = hresult(0x80004005);
inline constexpr HRESULT E_UNEXPECTED = hresult(0x8000FFFF);
inline constexpr HRESULT E_ACCESSDENIED = hresult(0x80070005);
inline constexpr HRESULT E_OUTOFMEMORY = hresult(0x8007000E);
inline constexpr HRESULT E_INVALIDARG = hresult(0x80070057);
inline constexpr HRESULT CLASS_E_NOAGGREGATION = hresult(0x80040110);
inline constexpr HRESULT CLASS_E_CLASSNOTAVAILABLE = hresult(0x80040111);
inline constexpr HRESULT REGDB_E_CLASSNOTREG = hresult(0x80040154);
inline constexpr HRESULT CO_E_CLASSSTRING = hresult(0x800401F3);
inline constexpr HRESULT CO_E_DLLNOTFOUND = hresult(0x800401F8);
inline constexpr HRESULT CO_E_ERRORINDLL = hresult(0x800401F9);
inline constexpr HRESULT SELFREG_E_CLASS = hresult(0x80040201);
inline constexpr HRESULT DISP_E_UNKNOWNINTERFACE = hresult(0x80020001);
inline constexpr HRESULT DISP_E_MEMBERNOTFOUND = hresult(0x80020003);
inline constexpr HRESULT DISP_E_TYPEMISMATCH = hresult(0x80020005);
inline constexpr HRESULT DISP_E_UNKNOWNNAME = hresult(0x80020006);
inline constexpr HRESULT DISP_E_NONAMEDARGS = hresult(0x80020007);
inline constexpr HRESULT DISP_E_BADVARTYPE = hresult(0x80020008);
inline constexpr HRESULT DISP_E_EXCEPTION = hresult(0x80020009);
inline constexpr HRESULT DISP_E_OVERFLOW = hresult(0x8002000A);
inline constexpr HRESULT DISP_E_BADINDEX = hresult(0x8002000B);
inline constexpr HRESULT DISP_E_BADPARAMCOUNT = hresult(0x8002000E);

enum VARENUM : VARTYPE {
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

struct IUnknown;
struct IDispatch;
struct ITypeInfo;
struct VARIANT;

// A one-dimensional array. Bytes, numbers, texts, interfaces or variants.
struct SAFEARRAY {
    VARTYPE type;
    std::uint16_t locks;
    std::uint32_t elementSize;
    std::uint32_t count;
    LONG lowerBound;
    void* data;
};

struct VARIANT {
    VARTYPE vt;
    std::uint16_t reserved[3];
    union {
        std::int8_t cVal;
        std::uint8_t bVal;
        std::int16_t iVal;
        std::uint16_t uiVal;
        LONG lVal;
        ULONG ulVal;
        std::int64_t llVal;
        std::uint64_t ullVal;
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
};

// Arguments stand last first, as late-bound callers have always passed them.
struct DISPPARAMS {
    VARIANT* rgvarg;
    DISPID* rgdispidNamedArgs;
    ULONG cArgs;
    ULONG cNamedArgs;
};

// What a failed late-bound call has to say. The caller frees the texts.
struct EXCEPINFO {
    WORD wCode;
    BSTR bstrSource;
    BSTR bstrDescription;
    HRESULT scode;
};

inline constexpr DISPID DISPID_UNKNOWN = -1;
inline constexpr DISPID DISPID_PROPERTYPUT = -3;

// Kinds of a late-bound call. A caller that cannot tell a method from a property read sends both.
inline constexpr WORD DISPATCH_METHOD = 1;
inline constexpr WORD DISPATCH_PROPERTYGET = 2;
inline constexpr WORD DISPATCH_PROPERTYPUT = 4;
inline constexpr WORD DISPATCH_PROPERTYPUTREF = 8;

inline constexpr IID IID_NULL = {};
inline constexpr IID IID_IUnknown = {0, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
inline constexpr IID IID_IDispatch = {0x00020400, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
inline constexpr IID IID_IClassFactory = {1, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
inline constexpr IID IID_ITypeInfo = {0x00020401, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};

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

inline constexpr WORD PARAMFLAG_IN = 1;
inline constexpr WORD PARAMFLAG_OUT = 2;
inline constexpr WORD PARAMFLAG_RETVAL = 8;

struct PARAMDESC {
    VARTYPE type;  // of the value itself; a parameter with PARAMFLAG_OUT is a pointer to it
    WORD flags;
};

// One entry of an interface table: a method, or one direction of a property. It lives as long as
// the program.
struct FUNCDESC {
    DISPID memid;
    WORD invkind;             // one of DISPATCH_METHOD, DISPATCH_PROPERTYGET, DISPATCH_PROPERTYPUT
    VARTYPE result;           // VT_VOID when nothing is returned
    const char* name;         // UTF-8
    const char* help;         // UTF-8; the member's second name, empty when it has none
    const PARAMDESC* params;  // without the returned value
    ULONG paramCount;
};

struct ITypeInfo : IUnknown {
    virtual HRESULT GetFuncCount(ULONG* count) = 0;
    virtual HRESULT GetFuncDesc(ULONG index, const FUNCDESC** function) = 0;
};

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
HRESULT CoGetClassObject(const CLSID& classID, const IID& iid, void** factory);
HRESULT CoCreateInstance(const CLSID& classID, IUnknown* outer, const IID& iid, void** object);

}  // namespace talvex
