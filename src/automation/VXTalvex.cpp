#include "automation/VXTalvex.h"

#include <fmt/format.h>

#include <algorithm>
#include <mutex>

#include "automation/Convert.h"
#include "foundation/DeviceValues.h"
#include "plugins/Plugins.h"
#include "plugins/sbp/Sbp.h"

namespace talvex {

namespace {

constexpr Member rows[] = {
#include "TypeLibrary.inc"
};

// One pointer serves every interface of the chain, since each only adds to the one before it.
constexpr IID chain[] = {
    IID_ITalvex,   IID_ITalvex2,  IID_ITalvex3,  IID_ITalvex4,  IID_ITalvex6,
    IID_ITalvex7,  IID_ITalvex8,  IID_ITalvex9,  IID_ITalvex10, IID_ITalvex11,
    IID_ITalvex12, IID_ITalvex13, IID_ITalvex14, IID_ITalvex44, IID_ITalvex45,
    IID_ITalvex46, IID_ITalvex47, IID_ITalvex48, IID_ITalvex49,
};

constexpr std::string_view hidden = "***";

// A member call keeps an idle driver connected, at its start and at its end.
class Busy {
  public:
    explicit Busy(TFiscalPrinter& driver) : driver_(driver) { driver_.RestartIdleTime(); }
    ~Busy() { driver_.RestartIdleTime(); }
    Busy(const Busy&) = delete;
    Busy& operator=(const Busy&) = delete;

  private:
    TFiscalPrinter& driver_;
};

}  // namespace

std::string textOf(BSTR text) { return toUtf8({text ? text : u"", SysStringLen(text)}); }

HRESULT TVXTalvex::create(const IID& iid, void** object) try {
    return Ptr<ITalvex49>(new TVXTalvex)->QueryInterface(iid, object);
} catch (const std::exception& error) {
    SetErrorInfo(u"TVXTalvex", toUtf16(error.what()).c_str());
    return E_FAIL;
}

// Settings that cannot be loaded are no reason to refuse the object: how it went is its result.
TVXTalvex::TVXTalvex()
    : TActiveXControl1C("VXTalvex"),
      cashControl_(AddPlugins(driver_)),
      sbp_(std::make_unique<TSbp>(driver_)) {
    logger_.Debug("Initialize");
    driver_.LoadParams();
    bridge_.emplace(driver_);
}

TVXTalvex::~TVXTalvex() { logger_.Debug("Destroy"); }

TypeInfo& TVXTalvex::typeInfo() const {
    static auto& info = *new TypeInfo(rows);
    return info;
}

const TDispMembers& TVXTalvex::members() const {
    static const auto& members = *new TDispMembers(typeInfo());
    return members;
}

void* TVXTalvex::interfaceFor(const IID& iid) {
    if (std::find(std::begin(chain), std::end(chain), iid) != std::end(chain))
        return static_cast<ITalvex49*>(this);
    if (iid == IID_ITableWriter) return static_cast<ITableWriter*>(this);
    return TActiveXControl1C::interfaceFor(iid);
}

bool TVXTalvex::IsMethodSupported() {
    return members().Methods.IndexByName(driver_.MethodName) >= 0;
}

bool TVXTalvex::IsPropertySupported() {
    return members().Props.IndexByName(driver_.PropertyName) >= 0;
}

HRESULT TVXTalvex::run(const char* name, Shown shown, const void* out,
                       FunctionRef<void(Variant*)> work) try {
    if (!out) return E_POINTER;
    const bool logs = Logger().Enabled() && shown != Shown::Nothing;
    if (logs) logger_.Debug("{}", name);
    Variant value;
    const std::lock_guard guard(driver_.CallLock());
    const Busy busy(driver_);
    const bool secret = shown == Shown::Secret;
    work(logs && !secret && shown != Shown::NameOnly ? &value : nullptr);
    if (logs && shown != Shown::NameOnly)
        logger_.Debug("{}: {}", name, secret ? hidden : value.utf8());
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
