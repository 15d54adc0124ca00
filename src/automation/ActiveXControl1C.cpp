#include "automation/ActiveXControl1C.h"

#include <vector>

#include "automation/Convert.h"
#include "foundation/Text.h"

namespace talvex {

namespace {

constexpr std::string_view protocolVersion = "1000";
constexpr std::string_view hidden = "***";

// The standards of 1C name a parameter in one argument and give its value in the next, or put both
// into one text.
bool mayHoldPassword(const VARIANT& argument) {
    if (argument.vt != VT_BSTR) return false;
    return toLower(textOf(argument.bstrVal)).find("password") != std::string::npos;
}

// Commands that 1C has built itself carry a password among their bytes.
bool takesCommand(const TDispItem& method) { return method.EngName.starts_with("DeviceControl"); }

std::string shownArguments(std::span<const VARIANT> arguments) {
    std::string line;
    bool secret = false;
    for (const VARIANT& argument : arguments) {
        const bool named = std::exchange(secret, mayHoldPassword(argument));
        Variant text;  // stays empty for a value that has none
        if (!named && !secret) VariantChangeType(&text, &argument, VT_BSTR);
        line += fmt::format(" {}:{},", vtToStr(argument.vt),
                            named || secret ? hidden : textOf(text.bstrVal));
    }
    if (!line.empty()) line.pop_back();
    return line;
}

// How an argument travels. An output replaces the variant that stands there, whatever it held.
VARIANT reference(VARIANT& argument) {
    VARIANT out = {};
    out.vt = VT_BYREF | VT_VARIANT, out.byref = &argument;
    return out;
}

template <class Count>
HRESULT answer(Count* out, LONG value) {
    if (!out) return E_POINTER;
    *out = value;
    return S_OK;
}

HRESULT nameOf(const TDispItem* item, LONG alias, BSTR* name) {
    if (!name) return E_POINTER;
    *name = nullptr;
    if (!item) return S_FALSE;
    *name = String(alias == 0 ? item->EngName : item->RusName).release();
    return S_OK;
}

}  // namespace

std::string textOf(BSTR text) { return toUtf8({text ? text : u"", SysStringLen(text)}); }

HRESULT AddinProtocol::Init(IDispatch* /*connection*/) { return S_OK; }
HRESULT AddinProtocol::Done() { return S_OK; }

HRESULT AddinProtocol::GetInfo(SAFEARRAY** info) {
    if (!info || !*info) return E_POINTER;
    if ((*info)->type != VT_VARIANT) return DISP_E_TYPEMISMATCH;
    const Variant version(protocolVersion);
    return SafeArrayPutElement(*info, (*info)->lowerBound, &version);
}

HRESULT AddinProtocol::RegisterExtensionAs(BSTR* extensionName) {
    if (!extensionName) return E_POINTER;
    *extensionName = String(std::string_view(class_.name())).release();
    return S_OK;
}

HRESULT AddinProtocol::GetNProps(LONG* count) {
    logger_.Debug("TActiveXControl1C.GetNProps");
    return answer(count, members().Props.Count());
}

HRESULT AddinProtocol::GetNMethods(LONG* count) {
    logger_.Debug("TActiveXControl1C.GetNMethods");
    return answer(count, members().Methods.Count());
}

HRESULT AddinProtocol::FindProp(BSTR name, LONG* index) {
    return find("FindProp", members().Props, name, index);
}

HRESULT AddinProtocol::FindMethod(BSTR name, LONG* index) {
    return find("FindMethod", members().Methods, name, index);
}

HRESULT AddinProtocol::find(const char* operation, const TDispItems& items, BSTR name,
                            LONG* index) {
    if (!index) return E_POINTER;
    const std::string wanted = textOf(name);
    // Members without a second name must not answer to an empty one: calling them does something.
    *index = wanted.empty() ? -1 : items.IndexByName(wanted);
    const HRESULT result = *index < 0 ? S_FALSE : S_OK;
    logger_.Debug("{}({}, {})={}", operation, wanted, *index, result);
    return result;
}

HRESULT AddinProtocol::GetPropName(LONG index, LONG alias, BSTR* name) {
    logger_.Debug("TActiveXControl1C.GetPropName");
    return nameOf(members().Props.Item(index), alias, name);
}

HRESULT AddinProtocol::GetMethodName(LONG index, LONG alias, BSTR* name) {
    logger_.Debug("TActiveXControl1C.GetMethodName({},{})", index, alias);
    return nameOf(members().Methods.Item(index), alias, name);
}

HRESULT AddinProtocol::IsPropReadable(LONG index, LONG* flag) {
    logger_.Debug("TActiveXControl1C.IsPropReadable");
    const TDispItem* item = members().Props.Item(index);
    return item ? answer(flag, item->IsReadable) : S_FALSE;
}

HRESULT AddinProtocol::IsPropWritable(LONG index, LONG* flag) {
    logger_.Debug("TActiveXControl1C.IsPropWritable");
    const TDispItem* item = members().Props.Item(index);
    return item ? answer(flag, item->IsWritable) : S_FALSE;
}

HRESULT AddinProtocol::GetNParams(LONG index, LONG* count) {
    logger_.Debug("TActiveXControl1C.GetNParams({})", index);
    const TDispItem* item = members().Methods.Item(index);
    return item ? answer(count, static_cast<LONG>(item->Params.size())) : S_FALSE;
}

// No member declares a default value.
HRESULT AddinProtocol::GetParamDefValue(LONG /*index*/, LONG /*paramIndex*/, VARIANT* /*value*/) {
    logger_.Debug("TActiveXControl1C.GetParamDefValue");
    return S_OK;
}

HRESULT AddinProtocol::HasRetVal(LONG index, LONG* flag) {
    logger_.Debug("TActiveXControl1C.HasRetVal");
    const TDispItem* item = members().Methods.Item(index);
    return item ? answer(flag, item->vt != VT_VOID) : S_OK;
}

// 1C knows neither truth values nor currency.
HRESULT AddinProtocol::GetPropVal(LONG index, VARIANT* value) {
    logger_.Debug("TActiveXControl1C.GetPropVal");
    if (!value) return E_POINTER;
    const TDispItem* item = members().Props.Item(index);
    if (!item) return S_FALSE;
    if (const HRESULT cleared = VariantClear(value); FAILED(cleared)) return cleared;
    const HRESULT result = dispatch().Invoke(item->MemId, IID_NULL, 0, DISPATCH_PROPERTYGET,
                                             nullptr, value, nullptr, nullptr);
    if (FAILED(result)) return result;
    if (value->vt == VT_BOOL) value->vt = VT_I4, value->lVal = value->boolVal != 0;
    if (value->vt == VT_CY) return VariantChangeType(value, value, VT_R8);
    return result;
}

HRESULT AddinProtocol::SetPropVal(LONG index, VARIANT* value) {
    logger_.Debug("TActiveXControl1C.SetPropVal");
    if (!value) return E_POINTER;
    const TDispItem* item = members().Props.Item(index);
    if (!item) return S_FALSE;
    DISPID named = DISPID_PROPERTYPUT;
    DISPPARAMS params = {value, &named, 1, 1};
    return dispatch().Invoke(item->MemId, IID_NULL, 0, DISPATCH_PROPERTYPUT, &params, nullptr,
                             nullptr, nullptr);
}

HRESULT AddinProtocol::CallAsProc(LONG index, SAFEARRAY** params) {
    Variant ignored;
    return CallAsFunc(index, &ignored, params);
}

HRESULT AddinProtocol::CallAsFunc(LONG index, VARIANT* result, SAFEARRAY** params) {
    logger_.Debug("TActiveXControl1C.CallAsFunc({})", index);
    if (!result) return E_POINTER;
    const TDispItem* method = members().Methods.Item(index);
    if (!method) return S_FALSE;
    SAFEARRAY* array = params ? *params : nullptr;
    if (!array) return invoke(*method, result, {});
    if (array->type != VT_VARIANT) return DISP_E_TYPEMISMATCH;
    void* data = nullptr;
    if (const HRESULT locked = SafeArrayAccessData(array, &data); FAILED(locked)) return locked;
    const HRESULT called = invoke(*method, result, {static_cast<VARIANT*>(data), array->count});
    SafeArrayUnaccessData(array);
    return called;
}

HRESULT AddinProtocol::invoke(const TDispItem& method, VARIANT* result, std::span<VARIANT> params) {
    if (params.size() != method.Params.size()) return DISP_E_BADPARAMCOUNT;
    const Ptr<IDispatch> alive(&dispatch());
    if (Logger().Enabled() && !takesCommand(method))
        logger_.Debug("CallAsFunc params ({}):{}", params.size(), shownArguments(params));

    std::vector<VARIANT> arguments(params.size());
    for (std::size_t i = 0; i < params.size(); ++i)
        arguments[params.size() - 1 - i] = reference(params[i]);
    DISPPARAMS passed = {arguments.data(), nullptr, static_cast<ULONG>(arguments.size()), 0};

    logger_.Debug("Invoke {} {}", method.EngName, method.RusName);
    Variant returned;
    const HRESULT called = dispatch().Invoke(method.MemId, IID_NULL, 0, DISPATCH_METHOD, &passed,
                                             &returned, nullptr, nullptr);
    if (FAILED(called)) {
        logger_.Error("Invoke: 0x{:08x}", static_cast<std::uint32_t>(called));
        return called;
    }
    if (Logger().Enabled()) logger_.Debug("RetValue:{}", returned.utf8());
    if (returned.vt == VT_BOOL) returned.boolVal = returned.boolVal ? VARIANT_TRUE : VARIANT_FALSE;
    std::swap<VARIANT>(*result, returned);
    return called;
}

// The host's language changes nothing: the settings name the driver's.
HRESULT AddinProtocol::SetLocale(BSTR /*locale*/) { return S_OK; }

HRESULT AddinProtocol::run(const char* name, Shown shown, const void* out,
                           FunctionRef<void(Variant*)> work) {
    if (!out) return E_POINTER;
    const Ptr<IDispatch> alive(&dispatch());  // another thread may let go of the object meanwhile
    try {
        const bool logs = Logger().Enabled() && shown != Shown::Nothing;
        if (logs) logger_.Debug("{}", name);
        alone([&] {
            Variant value;
            const bool secret = shown == Shown::Secret;
            work(logs && !secret && shown != Shown::NameOnly ? &value : nullptr);
            if (logs && shown != Shown::NameOnly)
                logger_.Debug("{}: {}", name, secret ? hidden : value.utf8());
        });
        return S_OK;
    } catch (const std::exception& error) {
        return failure(name, error);
    }
}

HRESULT AddinProtocol::failure(const char* name, const std::exception& error) {
    logger_.Error("{} ({})", name, error.what());
    SetErrorInfo(toUtf16(class_.typeName()).c_str(), toUtf16(error.what()).c_str());
    return E_UNEXPECTED;
}

std::string vtToStr(VARTYPE type) {
    static constexpr std::string_view plain[] = {
        "VT_EMPTY", "VT_NULL", "VT_I2",      "VT_I4",      "VT_R4",
        "VT_R8",    "VT_CY",   "VT_DATE",    "VT_BSTR",    "VT_DISPATCH",
        "VT_ERROR", "VT_BOOL", "VT_VARIANT", "VT_UNKNOWN", "VT_DECIMAL"};
    static constexpr std::string_view further[] = {
        "VT_I1",     "VT_UI1",         "VT_UI2",   "VT_UI4",     "VT_I8",  "VT_UI8",
        "VT_INT",    "VT_UINT",        "VT_VOID",  "VT_HRESULT", "VT_PTR", "VT_SAFEARRAY",
        "VT_CARRAY", "VT_USERDEFINED", "VT_LPSTR", "VT_LPWSTR"};
    static constexpr std::string_view stored[] = {
        "VT_FILETIME",      "VT_BLOB",        "VT_STREAM", "VT_STORAGE", "VT_STREAMED_OBJECT",
        "VT_STORED_OBJECT", "VT_BLOB_OBJECT", "VT_CF",     "VT_CLSID"};
    const unsigned base = type & 0xFF;
    const auto within = [base](unsigned first, std::span<const std::string_view> names) {
        return base >= first && base - first < names.size();
    };
    std::string name = within(0, plain)      ? std::string(plain[base])
                       : within(16, further) ? std::string(further[base - 16])
                       : within(64, stored)  ? std::string(stored[base - 64])
                                             : fmt::format("Unknown type: 0x{:04x}", type);
    switch (type & 0xF000) {
        case 0x1000:
            return "VT_VECTOR+" + name;
        case VT_ARRAY:
            return "VT_ARRAY+" + name;
        case VT_BYREF:
            return "VT_BYREF+" + name;
        case 0x8000:
            return "VT_RESERVED+" + name;
        default:
            return name;
    }
}

}  // namespace talvex
