#include "link/DeviceSearch.h"

#include <fmt/format.h>

#include <algorithm>
#include <system_error>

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

// An automation object with its result codes, as the search needs them.
class SearchDriver {
  public:
    SearchDriver() : object_(Talvex_create()) {
        object_->Set_OFDExchangeSuspended(VARIANT_TRUE);
        object_->Set_UpdateFirmwareSuspended(VARIANT_TRUE);
        object_->Set_PluginsEnabled(VARIANT_FALSE);
    }
    ITalvex49* operator->() const { return object_.get(); }

    template <class Interface>
    LONG run(HRESULT (Interface::*method)(LONG*)) const {
        LONG code = result::OtherFailure;
        (object_.get()->*method)(&code);
        return code;
    }
    void check(LONG code) const {
        if (code != result::Success) throw EDriverError(code, fmt::format("{}, {}", code, text()));
    }
    std::string text() const {
        String description;
        object_->Get_ResultCodeDescription(description.receive());
        return description.utf8();
    }

  private:
    Ptr<ITalvex49> object_;
};

// Registers that have lost their memory refuse everything until they are reset and know the date.
void resetLostMemory(const SearchDriver& driver) try {
    constexpr int patience = 5000;  // ms
    driver->Set_Timeout(patience);
    const LONG code = driver.run(&ITalvex48::ReadSerialNumber);
    if (code != refusal::MemoryLost && code != refusal::ProgramReplaced &&
        code != refusal::StorageReplaced)
        return driver.check(code);

    LONG reset = driver.run(&ITalvex::ResetSettings);
    if (reset == refusal::MemoryRestored) reset = driver.run(&ITalvex::ResetSettings);
    driver.check(reset);
    const DATE now = toDate(localNow().time).value_or(0);
    driver->Set_Date(now);
    driver.check(driver.run(&ITalvex::SetDate));
    driver->Set_Date(now);
    driver.check(driver.run(&ITalvex::ConfirmDate));
    driver->Set_Time(toDate(localNow().time).value_or(0));
    driver.check(driver.run(&ITalvex::SetTime));
    driver.check(driver.run(&ITalvex48::ReadSerialNumber));
} catch (const std::exception& error) {
    logger.Error("Error: {}", error.what());  // it is a register all the same
}

int systemPassword(const SearchDriver& driver) {
    constexpr LONG defaultSysPassword = 37;
    driver->Set_ModelParamNumber(defaultSysPassword);
    driver.run(&ITalvex48::ReadModelParamValue);
    Variant value;
    driver->Get_ModelParamValue(&value);
    const bool known = value.vt != VT_EMPTY && SUCCEEDED(VariantChangeType(&value, &value, VT_I4));
    return known ? value.lVal : DefaultSysPassword;
}

int speedsToTry(const TSearchOptions& options) {
    if (options.NoBaudrate) return 1;
    return options.ShortSearch ? 2 : static_cast<int>(std::size(SearchedRates));
}

// Devices that are known to be no registers.
bool isSomethingElse(const SerialPort& port) {
    return port.usbVendor == 0x0E8D || port.usbProduct == 0x2012;
}

}  // namespace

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

void TSearchPort::change(FunctionRef<void(TSearchState&)> work) {
    const std::lock_guard guard(mutex_);
    work(state_);
}

void TSearchPort::showText(std::string text) {
    change([&](TSearchState& state) { state.Text = std::move(text); });
}

void TSearchPort::Start() {
    worker_ = {};
    change([](TSearchState& state) {
        state = {};
        state.DefSysPassword = DefaultSysPassword;
    });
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
    const SearchDriver driver;
    driver->Set_ComNumber(PortNumber);
    driver->Set_ConnectionType(options.ConnectionType);
    if (const LONG code = driver.run(&ITalvex2::ServerConnect)) RaiseError(code, driver.text());
    if (driver.run(&ITalvex2::LockPort)) return showText(driver.text());
    showText(GetRes(text::Searching));

    LONG answer = result::NoConnection;
    for (int i = 0; i < speedsToTry(options) && !stop.stop_requested(); ++i) {
        const int rate = SearchedRates[i];
        driver->Set_BaudRate(rate);
        change([&](TSearchState& state) {
            state.BaudRate = rate;
            state.BaudRateText = std::to_string(IntToBaudRate(rate));
        });
        driver.run(&ITalvex::Disconnect);
        LONG timeout = 0;
        driver->Get_SearchTimeout(&timeout);
        driver->Set_Timeout(timeout);
        answer = driver.run(&ITalvex::GetDeviceMetrics);
        if (answer != result::NoConnection && answer != result::OtherFailure) break;
    }

    if (answer == result::NoConnection || answer == result::OtherFailure) {
        showText(GetRes(text::NothingFound));
    } else if (answer != result::Success) {
        showText(fmt::format("{}: {}", answer, driver.text()));
    } else {
        String serialNumber, description;
        if (options.DoTechReset) {
            resetLostMemory(driver);
            driver->Get_SerialNumber(serialNumber.receive());
        }
        const int password = systemPassword(driver);
        driver->Get_UDescription(description.receive());
        change([&](TSearchState& state) {
            state.Text = description.utf8();
            state.SerialNumber = serialNumber.utf8();
            state.DefSysPassword = password;
            state.DeviceFound = true;
        });
    }
    driver.run(&ITalvex2::UnlockPort);
}

TDeviceSearch::TDeviceSearch(bool doTechReset, bool shortSearch) {
    for (const SerialPort& port : serialPorts()) {
        if (isSomethingElse(port)) continue;
        Ports.push_back(std::make_unique<TSearchPort>(port));
        Ports.back()->Options.DoTechReset = doTechReset;
        Ports.back()->Options.ShortSearch = shortSearch;
    }
}

void TDeviceSearch::Start() {
    Stop();
    for (const auto& port : Ports) port->Start();
}

void TDeviceSearch::Stop() {
    for (const auto& port : Ports) port->Stop();
}

bool TDeviceSearch::Completed() const {
    return std::all_of(Ports.begin(), Ports.end(),
                       [](const auto& port) { return port->State().Completed; });
}

}  // namespace talvex
