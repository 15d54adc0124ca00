#include "automation/VXTalvex.h"

#include <fmt/format.h>

#include <algorithm>
#include <mutex>

#include "automation/Convert.h"

namespace talvex {

namespace {

constexpr Member members[] = {
#include "TypeLibrary.inc"
};

// One pointer serves every interface of the chain, since each only adds to the one before it.
constexpr IID chain[] = {
    IID_IUnknown,  IID_IDispatch, IID_ITalvex,   IID_ITalvex2,  IID_ITalvex3,  IID_ITalvex4,
    IID_ITalvex6,  IID_ITalvex7,  IID_ITalvex8,  IID_ITalvex9,  IID_ITalvex10, IID_ITalvex11,
    IID_ITalvex12, IID_ITalvex13, IID_ITalvex14, IID_ITalvex44, IID_ITalvex45, IID_ITalvex46,
    IID_ITalvex47, IID_ITalvex48, IID_ITalvex49,
};

constexpr std::string_view hidden = "***";

}  // namespace

std::string textOf(BSTR text) { return toUtf8({text ? text : u"", SysStringLen(text)}); }

TypeInfo& talvexTypeInfo() {
    static auto& info = *new TypeInfo(members);
    return info;
}

HRESULT TVXTalvex::create(const IID& iid, void** object) try {
    return Ptr<TVXTalvex>(new TVXTalvex)->QueryInterface(iid, object);
} catch (const std::exception& error) {
    SetErrorInfo(u"TVXTalvex", toUtf16(error.what()).c_str());
    return E_FAIL;
}

TVXTalvex::TVXTalvex() : driver_(std::make_unique<TFiscalPrinter>()) {}

HRESULT TVXTalvex::QueryInterface(const IID& iid, void** object) {
    if (!object) return E_POINTER;
    const bool known = std::find(std::begin(chain), std::end(chain), iid) != std::end(chain);
    *object = known ? static_cast<ITalvex49*>(this) : nullptr;
    if (known) AddRef();
    return known ? S_OK : E_NOINTERFACE;
}

ULONG TVXTalvex::Release() {
    const ULONG left = --references_;
    if (left == 0) delete this;
    return left;
}

HRESULT TVXTalvex::run(const char* name, Shown shown, const void* out,
                       FunctionRef<void(Variant*)> work) try {
    if (!out) return E_POINTER;
    const bool logs = Logger().Enabled() && shown != Shown::Nothing;
    if (logs) logger_.Debug("{}", name);
    Variant value;
    const std::lock_guard guard(callLock_);
    work(logs && shown != Shown::Secret && shown != Shown::NameOnly ? &value : nullptr);
    if (logs && shown != Shown::NameOnly)
        logger_.Debug("{}: {}", name, shown == Shown::Secret ? hidden : value.utf8());
    return S_OK;
} catch (const std::exception& error) {
    return failure(name, error);
}

HRESULT TVXTalvex::failure(const char* name, const std::exception& error) {
    logger_.Error("{} ({})", name, error.what());
    SetErrorInfo(u"TVXTalvex", toUtf16(error.what()).c_str());
    return E_UNEXPECTED;
}

HRESULT TVXTalvex::pending(const char* name) {
    logger_.Debug("{}", name);
    SetErrorInfo(u"TVXTalvex", toUtf16(fmt::format("{} is not built yet", name)).c_str());
    return E_NOTIMPL;
}

}  // namespace talvex
