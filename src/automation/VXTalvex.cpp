#include "automation/VXTalvex.h"

#include <mutex>

#include "maintenance/firmware/FWUpdater.h"
#include "maintenance/firmware/FirmwareUpdatePlugin.h"
#include "plugins/Plugins.h"
#include "plugins/receipt_copy/ReceiptCopies.h"
#include "plugins/sbp/Sbp.h"

namespace talvex {

namespace {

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

// Settings that cannot be loaded are no reason to refuse the object: how it went is its result.
TVXTalvex::TVXTalvex()
    : TActiveXControl1C(Class),
      cashControl_(AddPlugins(driver_)),
      sbp_(std::make_unique<TSbp>(driver_)),
      copies_(std::make_unique<TReceiptCopies>(driver_)) {
    logger_.Debug("Initialize");
    driver_.SetFirmwareUpdate(std::make_unique<TFWUpdater>());
    driver_.Plugins().Add(std::make_unique<TFirmwareUpdatePlugin>(driver_));
    driver_.LoadParams();
    bridge_.emplace(driver_);
}

TVXTalvex::~TVXTalvex() { logger_.Debug("Destroy"); }

void* TVXTalvex::interfaceFor(const IID& iid) {
    if (iid == IID_ITableWriter) return static_cast<ITableWriter*>(this);
    return TActiveXControl1C::interfaceFor(iid);
}

bool TVXTalvex::IsMethodSupported() {
    return members().Methods.IndexByName(driver_.MethodName) >= 0;
}

bool TVXTalvex::IsPropertySupported() {
    return members().Props.IndexByName(driver_.PropertyName) >= 0;
}

void TVXTalvex::alone(FunctionRef<void()> work) {
    const std::lock_guard guard(driver_.CallLock());
    const Busy busy(driver_);
    work();
    driver_.Plugins().CallEnded();
}

}  // namespace talvex
