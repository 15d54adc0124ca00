#include "platform/TypeInfo.h"

#include <algorithm>

#include <talvex/client.h>

#include "platform/VariantTypes.h"

namespace talvex {

namespace {

std::string lowerCase(std::string name) {
    for (char& c : name)
        if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
    return name;
}

bool isResult(const PARAMDESC& param) { return param.flags & PARAMFLAG_RETVAL; }
bool isOut(const PARAMDESC& param) { return param.flags & PARAMFLAG_OUT; }

FUNCDESC describe(const Member& member) {
    auto params = member.signature->params;
    VARTYPE result = VT_VOID;
    if (!params.empty() && isResult(params.back())) {
        result = params.back().type;
        params = params.first(params.size() - 1);
    }
    return {member.id,
            member.kind,
            result,
            member.name,
            member.secondName,
            params.data(),
            static_cast<ULONG>(params.size())};
}

// Where an output goes: a variant, which takes the member's type, or a plain value of that type.
// Whatever could go wrong with it is found here, before the call: a member that has sold something
// must not seem to have failed.
HRESULT findPlace(const VARIANT& argument, VARTYPE type, VARIANT& place) {
    if (!(argument.vt & VT_BYREF) || !argument.byref) return DISP_E_TYPEMISMATCH;
    place = argument;
    if (argument.vt == (VT_BYREF | VT_VARIANT)) {
        const auto& target = *static_cast<const VARIANT*>(argument.byref);
        if (target.vt == (VT_BYREF | VT_VARIANT)) return E_INVALIDARG;  // it may point to itself
        return target.vt & VT_BYREF ? findPlace(target, type, place) : S_OK;
    }
    return argument.vt == (VT_BYREF | type) ? S_OK : DISP_E_TYPEMISMATCH;
}

// What the member gets for an argument that comes in. No object is a null pointer.
HRESULT takeArgument(VARIANT& argument, VARTYPE type, Variant& value) {
    if (type == VT_VARIANT) return VariantCopyInd(&value, &argument);
    const HRESULT converted = VariantChangeType(&value, &argument, type);
    if (SUCCEEDED(converted) || type != VT_DISPATCH) return converted;
    const HRESULT copied = VariantCopyInd(&value, &argument);
    if (FAILED(copied) || (value.vt != VT_EMPTY && value.vt != VT_NULL)) return converted;
    value.vt = VT_DISPATCH, value.pdispVal = nullptr;
    return S_OK;
}

// What stood there before goes into `value`, whose owner frees it.
void giveBack(VARIANT& value, const VARIANT& place) {
    if (place.vt == (VT_BYREF | VT_VARIANT)) {
        std::swap(*static_cast<VARIANT*>(place.byref), value);
    } else {
        char* target = static_cast<char*>(place.byref);
        std::swap_ranges(target, target + sizeOfType(value.vt),
                         reinterpret_cast<char*>(&value.llVal));
    }
}

void fillException(EXCEPINFO& exception, HRESULT code) {
    exception = {};
    exception.scode = code;
    GetErrorInfo(&exception.bstrSource, &exception.bstrDescription);
}

}  // namespace

TypeInfo::TypeInfo(std::span<const Member> members) : members_(members) {
    functions_.reserve(members.size());
    for (std::size_t i = 0; i < members.size(); ++i) {
        functions_.push_back(describe(members[i]));
        ids_.emplace(lowerCase(members[i].name), members[i].id);
        first_.emplace(members[i].id, i);
    }
}

HRESULT TypeInfo::QueryInterface(const IID& iid, void** object) {
    if (!object) return E_POINTER;
    const bool known = iid == IID_IUnknown || iid == IID_ITypeInfo;
    *object = known ? this : nullptr;
    return known ? S_OK : E_NOINTERFACE;
}

HRESULT TypeInfo::GetFuncCount(ULONG* count) {
    if (!count) return E_POINTER;
    *count = static_cast<ULONG>(functions_.size());
    return S_OK;
}

HRESULT TypeInfo::GetFuncDesc(ULONG index, const FUNCDESC** function) {
    if (!function) return E_POINTER;
    if (index >= functions_.size()) return DISP_E_BADINDEX;
    *function = &functions_[index];
    return S_OK;
}

HRESULT TypeInfo::getIDsOfNames(const char16_t* const* names, ULONG count, DISPID* ids) const {
    if (!names || !ids) return E_POINTER;
    // Only the first name is a member's; the others would be names of arguments, which have none.
    HRESULT result = count == 1 ? S_OK : DISP_E_UNKNOWNNAME;
    std::fill_n(ids, count, DISPID_UNKNOWN);
    if (count == 0) return S_OK;
    const auto found = names[0] ? ids_.find(lowerCase(toUtf8(names[0]))) : ids_.end();
    if (found == ids_.end()) {
        const std::u16string name = names[0] ? names[0] : u"";
        SetErrorInfo(u"Talvex", (u"no member is called " + name).c_str());
        return DISP_E_UNKNOWNNAME;
    }
    ids[0] = found->second;
    return result;
}

// The rows of one member stand together: a property's read entry, then its write entry.
const Member* TypeInfo::find(DISPID id, WORD flags) const {
    const auto first = first_.find(id);
    if (first == first_.end()) return nullptr;
    if (flags & DISPATCH_PROPERTYPUTREF) flags |= DISPATCH_PROPERTYPUT;
    for (std::size_t i = first->second; i < members_.size() && members_[i].id == id; ++i)
        if (members_[i].kind & flags) return &members_[i];
    return nullptr;
}

HRESULT TypeInfo::invoke(void* object, DISPID id, WORD flags, DISPPARAMS* given, VARIANT* result,
                         EXCEPINFO* exception, ULONG* badArgument) const try {
    const DISPPARAMS none = {};
    const DISPPARAMS& arguments = given ? *given : none;
    if (arguments.cArgs && !arguments.rgvarg) return E_INVALIDARG;

    const Member* member = find(id, flags);
    if (!member) return DISP_E_MEMBERNOTFOUND;
    const bool isPut = member->kind == DISPATCH_PROPERTYPUT;
    const bool namesValue = arguments.cNamedArgs == 1 && arguments.rgdispidNamedArgs &&
                            arguments.rgdispidNamedArgs[0] == DISPID_PROPERTYPUT;
    if (arguments.cNamedArgs && !(isPut && namesValue)) return DISP_E_NONAMEDARGS;

    const auto params = member->signature->params;
    const bool hasResult = !params.empty() && isResult(params.back());
    const std::size_t expected = params.size() - hasResult;
    if (arguments.cArgs != expected) return DISP_E_BADPARAMCOUNT;

    const auto argument = [&](std::size_t i) -> VARIANT& {
        return arguments.rgvarg[expected - 1 - i];
    };
    const auto refuse = [&](std::size_t i, HRESULT reason) {
        if (badArgument) *badArgument = static_cast<ULONG>(expected - 1 - i);
        return reason;
    };

    std::vector<Variant> values(params.size());
    for (std::size_t i = 0; i < expected; ++i) {
        if (isOut(params[i])) continue;
        const HRESULT converted = takeArgument(argument(i), params[i].type, values[i]);
        if (FAILED(converted)) return refuse(i, converted);
    }
    std::vector<VARIANT> places(expected);
    for (std::size_t i = 0; i < expected; ++i) {
        if (!isOut(params[i])) continue;
        const HRESULT found = findPlace(argument(i), params[i].type, places[i]);
        if (FAILED(found)) return refuse(i, found);
    }

    GetErrorInfo(nullptr, nullptr);  // an old one must not explain this call
    const HRESULT called = member->signature->call(object, member->slot, values.data());
    if (FAILED(called)) {
        if (!exception) return called;
        fillException(*exception, called);
        return DISP_E_EXCEPTION;
    }
    for (std::size_t i = 0; i < params.size(); ++i) {
        if (!isOut(params[i])) continue;
        if (params[i].type != VT_VARIANT) values[i].vt = params[i].type;
        if (i < expected) giveBack(values[i], places[i]);
    }
    if (result) {
        VariantInit(result);
        if (hasResult) std::swap<VARIANT>(*result, values.back());
    }
    return called;
} catch (const std::bad_alloc&) {
    return E_OUTOFMEMORY;  // for a text without end
}

}  // namespace talvex
