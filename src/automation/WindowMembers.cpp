// Members that open a window. While it stands nobody holds the object's call lock, since the
// window's own calls take it.

#include <mutex>

#include "automation/VXTalvex.h"
#include "foundation/DriverError.h"
#include "foundation/Texts.h"

namespace talvex {

HRESULT TVXTalvex::callWindow(const char* name, int (TVXTalvex::*method)(), LONG* result) {
    if (!result) return E_POINTER;
    const Ptr<ITalvex49> alive(this);  // another thread may let go of the object meanwhile
    logger_.Debug("{}", name);
    *result = (this->*method)();
    logger_.Debug("{}: {}", name, *result);
    return S_OK;
}

int TVXTalvex::show(DriverWindow window) try {
    if (!driverWindows) RaiseError(result::NotSupported, GetRes(text::NoDialogs));
    driverWindows->Show(window, *this, driver_.CallLock());
    const std::lock_guard guard(driver_.CallLock());
    return driver_.ClearResult();
} catch (const std::exception& error) {
    const std::lock_guard guard(driver_.CallLock());
    return driver_.HandleException(error);
}

// Nobody exchanges documents with the register while a person works in the window.
int TVXTalvex::DoShowProperties() {
    const auto suspend = [this](bool value) {
        const std::lock_guard guard(driver_.CallLock());
        return std::exchange(driver_.OFDExchangeSuspended, value);
    };
    const bool before = suspend(true);
    const int code = show(DriverWindow::Properties);
    suspend(before);
    return code;
}

int TVXTalvex::DoShowTablesDlg() {
    LONG code = 0;
    Disconnect(&code);
    return show(DriverWindow::Tables);
}

}  // namespace talvex
