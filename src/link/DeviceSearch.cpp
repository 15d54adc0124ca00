/*
 * Tries speeds on a serial port until something answers, then reads what the register is.
 * TDeviceSearch makes a TSearchPort for each port that is not ruled out, and Start() runs search()
 * on that port's worker. The worker reports through change(), State() hands out copies under the
 * same mutex, and the callback at the end sets Completed, also after a failure that was caught.
 */
#include "link/DeviceSearch.h"

#include <fmt/format.h>

#include <algorithm>

#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Log.h"
#include "foundation/Secrets.h"
#include "foundation/Texts.h"
#include "link/ComPort.h"
#include "link/TalvexCreate.h"
#include "platform/Machine.h"

namespace talvex {

namespace {

const TLogger logger("TSearchPort");

using I = ITalvex49;

// The three settings are made here, before search() connects, so they hold for the whole probe.
Ptr<I> createDriver() {
    const Ptr<I> driver = Talvex_create();
    driver.set(&I::Set_OFDExchangeSuspended, true);
    driver.set(&I::Set_UpdateFirmwareSuspended, true);
    driver.set(&I::Set_PluginsEnabled, false);
    return driver;
}

std::string textOf(const Ptr<I>& driver) { return driver.get(&I::Get_ResultCodeDescription); }

// textOf() is not given the code but asks the driver for its present text, so this must directly
// follow the call that gave the code.
void check(const Ptr<I>& driver, LONG code) {
    if (code != result::Success)
        throw EDriverError(code, fmt::format("{}, {}", code, textOf(driver)));
}

// Registers that have lost their memory refuse everything until they are reset and know the date.
void resetLostMemory(const Ptr<I>& driver) try {
    constexpr int patience = 5000;  // ms
    driver.set(&I::Set_Timeout, patience);
    const LONG code = driver.run(&I::ReadSerialNumber);
    // Success returns here with the serial number read; another failure throws and is logged
    // below. Only a code that asks for a reset goes on.
    if (!refusal::wantsReset(code)) return check(driver, code);

    LONG reset = driver.run(&I::ResetSettings);
    // The reset is repeated once for this answer; if it comes again, check() throws.
    if (reset == refusal::MemoryRestored) reset = driver.run(&I::ResetSettings);
    check(driver, reset);
    // SetDate and ConfirmDate get the same value, so midnight passing between them cannot make the
    // two dates differ. The time is taken afresh afterwards.
    const DATE now = toDate(localNow().time).value_or(0);
    driver.set(&I::Set_Date, now);
    check(driver, driver.run(&I::SetDate));
    driver.set(&I::Set_Date, now);
    check(driver, driver.run(&I::ConfirmDate));
    driver.set(&I::Set_Time, toDate(localNow().time).value_or(0));
    check(driver, driver.run(&I::SetTime));
    check(driver, driver.run(&I::ReadSerialNumber));
} catch (const std::exception& error) {
    // The failure ends here, so search() still reports the register as found.
    logger.Error("Error: {}", error.what());  // it is a register all the same
}

// Here 37 is the number of a model parameter, not a password. The result of the reading is not
// looked at: a value that is empty or cannot become an integer leads to DefaultSysPassword.
int systemPassword(const Ptr<I>& driver) {
    constexpr LONG defaultSysPassword = 37;
    driver.set(&I::Set_ModelParamNumber, defaultSysPassword);
    (void)driver.run(&I::ReadModelParamValue);
    Variant value = driver.get(&I::Get_ModelParamValue);
    const bool known = value.vt != VT_EMPTY && SUCCEEDED(VariantChangeType(&value, &value, VT_I4));
    return known ? value.lVal : DefaultSysPassword;
}

// NoBaudrate wins over ShortSearch. The counts are 1, 2 or all 10, taken from the front of
// SearchedRates: index 6 (115200) first, then index 1 (4800).
int speedsToTry(const TSearchOptions& options) {
    if (options.NoBaudrate) return 1;
    return options.ShortSearch ? 2 : static_cast<int>(std::size(SearchedRates));
}

// Devices that are known to be no registers.
bool isSomethingElse(const SerialPort& port) {
    return port.usbVendor == 0x0E8D || port.usbProduct == 0x2012;
}

}  // namespace

// FriendlyName is built from PortName, so PortName must stay declared before it. Without a
// description the result looks like "COM3 (device)".
TSearchPort::TSearchPort(const SerialPort& port)
    : PortName(fmt::format("COM{}", port.comNumber)),
      FriendlyName(fmt::format("{} ({})", port.description.empty() ? PortName : port.description,
                               port.device)),
      PortNumber(port.comNumber) {
    state_.Text = FriendlyName;
}

TSearchState TSearchPort::State() const {
    const std::lock_guard guard(mutex_);
    return state_;
}

// After construction state_ is written only through here. The mutex is not recursive, so the work
// must not call State(), change() or showText().
void TSearchPort::change(FunctionRef<void(TSearchState&)> work) {
    const std::lock_guard guard(mutex_);
    work(state_);
}

void TSearchPort::showText(std::string text) {
    change([&](TSearchState& state) { state.Text = std::move(text); });
}

void TSearchPort::Start() {
    // The earlier worker must be gone before the state is cleared, or it could still write its
    // results into the new search.
    worker_ = {};
    change([](TSearchState& state) {
        state = {};
        state.DefSysPassword = DefaultSysPassword;
    });
    // The worker gets a copy of the options, so changing them later does not disturb a running
    // search.
    worker_ = AsyncAwait(
        [this, options = Options](std::stop_token stop) {
            try {
                if (options.Selected) search(options, stop);
            } catch (const std::exception& error) {
                logger.Error("Thread. exception: {}", error.what());
                showText(error.what());
            }
        },
        [this] { change([](TSearchState& state) { state.Completed = true; }); });
}

void TSearchPort::search(const TSearchOptions& options, std::stop_token stop) {
    const Ptr<I> driver = createDriver();
    driver.set(&I::Set_ComNumber, PortNumber);
    driver.set(&I::Set_ConnectionType, options.ConnectionType);
    // A failure here is thrown and shown by the handler in Start(), while a port that cannot be
    // locked ends the search with the driver's text.
    if (const LONG code = driver.run(&I::ServerConnect)) RaiseError(code, textOf(driver));
    if (driver.run(&I::LockPort)) return showText(textOf(driver));
    showText(GetRes(text::Searching));

    // Stopped before the first speed, the search ends as if nothing had been found.
    LONG answer = result::NoConnection;
    // A stop is noticed only between speeds; an attempt under way runs to its end.
    for (int i = 0; i < speedsToTry(options) && !stop.stop_requested(); ++i) {
        const int rate = SearchedRates[i];
        driver.set(&I::Set_BaudRate, rate);
        change([&](TSearchState& state) {
            state.BaudRate = rate;
            state.BaudRateText = std::to_string(IntToBaudRate(rate));
        });
        (void)driver.run(&I::Disconnect);
        driver.set(&I::Set_Timeout, driver.get(&I::Get_SearchTimeout));
        answer = driver.run(&I::GetDeviceMetrics);
        // Even a refusal shows that something answered at this speed, so the others are not tried.
        if (answer != result::NoConnection && answer != result::OtherFailure) break;
    }

    if (answer == result::NoConnection || answer == result::OtherFailure) {
        showText(GetRes(text::NothingFound));
    } else if (answer != result::Success) {
        // The refusal is shown, but DeviceFound stays false.
        showText(fmt::format("{}: {}", answer, textOf(driver)));
    } else {
        std::string serialNumber;
        if (options.DoTechReset) {
            resetLostMemory(driver);
            serialNumber = driver.get(&I::Get_SerialNumber);
        }
        const int password = systemPassword(driver);
        const std::string description = driver.get(&I::Get_UDescription);
        // The driver was asked beforehand, so State() never waits for the line, and a reader sees
        // these four values change together.
        change([&](TSearchState& state) {
            state.Text = description;
            state.SerialNumber = serialNumber;
            state.DefSysPassword = password;
            state.DeviceFound = true;
        });
    }
    (void)driver.run(&I::UnlockPort);
}

TDeviceSearch::TDeviceSearch(bool doTechReset, bool shortSearch) {
    for (const SerialPort& port : serialPorts()) {
        if (isSomethingElse(port)) continue;
        // A port holds a mutex and cannot be moved, hence the pointer.
        Ports.push_back(std::make_unique<TSearchPort>(port));
        Ports.back()->Options.DoTechReset = doTechReset;
        Ports.back()->Options.ShortSearch = shortSearch;
    }
}

void TDeviceSearch::Start() {
    // All workers are asked to stop first; each port's Start() then waits for its own, so the
    // waits overlap instead of adding up.
    Stop();
    for (const auto& port : Ports) port->Start();
}

void TDeviceSearch::Stop() {
    for (const auto& port : Ports) port->Stop();
}

// Without any ports this is true at once.
bool TDeviceSearch::Completed() const {
    return std::all_of(Ports.begin(), Ports.end(),
                       [](const auto& port) { return port->State().Completed; });
}

}  // namespace talvex
