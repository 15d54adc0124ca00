// Finding a register again that has restarted: it may have another speed or port, lack its memory,
// or answer only over its USB network interface.

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <thread>

#include "commands/connection/Connection.h"
#include "commands/service/Service.h"
#include "commands/shifts/Shifts.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/StorageRoot.h"
#include "link/DeviceSearch.h"
#include "maintenance/firmware/FWUpdate.h"
#include "platform/Machine.h"

namespace talvex {

namespace {

// Where registers are on their own USB network: a value of the driver's settings.
std::string usbNetworkAddress() {
    const SettingsKey settings = readSettings(GetRegRootKey(GetStorageType()));
    const SettingsKey* key = settings.find(fmt::format("{}\\Param", settingsKey));
    return key ? key->get<std::string>("USBNetworkAddress").value_or("") : "";
}

}  // namespace

void TFWUpdate::useHostLink() {
    driver_.Disconnect();
    driver_.ConnectionParams() = order_.HostLink;
    driver_.ConnectionType = order_.HostConnection;
}

bool TFWUpdate::isHostLink() const {
    const TConnectionParams &now = driver_.ConnectionParams(), &host = order_.HostLink;
    return driver_.ConnectionType == order_.HostConnection && now.ComNumber == host.ComNumber &&
           now.BaudRate == host.BaudRate && now.GetHost() == host.GetHost() &&
           now.TCPPort == host.TCPPort;
}

// A register that is still starting has some time for it.
void TFWUpdate::find() {
    order_.ShowStatus("Обновление прошивки: Поиск устройства");
    const auto deadline =
        std::chrono::steady_clock::now() + std::chrono::milliseconds(driver_.FWUpdateSearchTimeout);
    for (;;) try {
            DiscoverDevice();
            return restoreSpeed();
        } catch (const std::exception& error) {
            if (std::chrono::steady_clock::now() >= deadline) throw;
            logger_.Error("{}", error.what());
            useHostLink();
        }
}

void TFWUpdate::DiscoverDevice() {
    constexpr int slowSpeed = 1, networkPort = 7778;
    const int patience = static_cast<int>(order_.Pauses.SearchedByte.count());
    TConnectionParams& link = driver_.ConnectionParams();
    logger_.Debug("DiscoverDevice {}", serialNumber_);
    logger_.Debug("Try to find at same params");
    link.Timeout = patience;
    if (isFound()) return;
    if (!isHostLink()) {
        useHostLink();
        link.Timeout = patience;
        if (isFound()) return;
    }

    driver_.Disconnect();
    if (driver_.ConnectionType == connection::Local && link.BaudRate != slowSpeed) {
        logger_.Debug("Try to find at speed 4800");
        link.BaudRate = slowSpeed;
        if (isFound()) return;
        driver_.Disconnect();
    }

    logger_.Debug("Try to find on COM ports");
    driver_.ConnectionType = connection::Local;
    hold_.release();  // other threads look there
    if (isFoundOnPorts() && isFound()) return;
    driver_.Disconnect();

    if (const std::string address = usbNetworkAddress(); !address.empty()) {
        logger_.Debug("Try to find at {}", address);
        driver_.ConnectionType = connection::TcpSocket;
        link.IPAddress = address;
        link.TCPPort = networkPort;
        link.UseIPAddress = true;
        if (isFound()) return;
        driver_.Disconnect();
    }
    throw std::runtime_error(fmt::format("Device {} not found", serialNumber_));
}

bool TFWUpdate::isFound() {
    return ReadSerial() == result::Success && isExpected(driver_.SerialNumber);
}

// Firmware tells the number with or without the zeros in front.
bool TFWUpdate::isExpected(const std::string& serialNumber) const {
    const auto digits = [](std::string_view number) {
        number.remove_prefix(std::min(number.find_first_not_of('0'), number.size()));
        return number;
    };
    return serialNumber_.empty() || digits(serialNumber) == digits(serialNumber_);
}

// The register must be told by its number from others in the shop. Without one it has to be alone.
bool TFWUpdate::isFoundOnPorts() {
    TDeviceSearch search(true, true);  // it lets go of the ports when it is gone
    search.Start();
    const auto matching = [&] {
        std::vector<const TSearchPort*> ports;
        for (const auto& port : search.Ports) {
            const TSearchState state = port->State();
            if (state.DeviceFound && isExpected(state.SerialNumber)) ports.push_back(port.get());
        }
        return ports;
    };
    const auto isDecided = [&] { return !serialNumber_.empty() && !matching().empty(); };
    while (!search.Completed() && !isDecided())
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    const std::vector<const TSearchPort*> found = matching();
    if (found.empty() || (serialNumber_.empty() && found.size() > 1)) return false;
    driver_.ConnectionParams().ComNumber = found.front()->PortNumber;
    driver_.ConnectionParams().BaudRate = found.front()->State().BaudRate;
    return true;
}

int TFWUpdate::ReadSerial() {
    int code = driver_.ReadSerialNumber();
    if (code == refusal::WrongPassword) {
        useOtherPassword();
        code = driver_.ReadSerialNumber();
    }
    if (!refusal::wantsReset(code)) return code;
    if (const int failure = resetLostMemory()) return failure;
    return driver_.ReadSerialNumber();
}

// Registers without their memory refuse everything until they are reset and know the date.
int TFWUpdate::resetLostMemory() {
    int code = service::ResetSettings(driver_);
    if (code == refusal::MemoryRestored) code = service::ResetSettings(driver_);
    if (code != result::Success) return code;
    const DATE now = toDate(localNow().time).value_or(0);
    driver_.FECRDate = std::floor(now);
    driver_.FECRTime = now - driver_.FECRDate;
    code = shifts::SetDate(driver_);
    if (code == refusal::WrongPassword) {
        useOtherPassword();
        code = shifts::SetDate(driver_);
    }
    if (code == result::Success) code = shifts::ConfirmDate(driver_);
    if (code == result::Success) code = shifts::SetTime(driver_);
    return code;
}

// A register whose tables are lost has the password with which it left the factory, until the
// shop's are back.
void TFWUpdate::useOtherPassword() {
    isReset_ = !isReset_;
    driver_.Set_Password(isReset_ ? driver_.GetPrinterModel().GetDefaultSysPassword()
                                  : driver_.SysAdminPassword);
}

// The host will look for the register with its own settings.
void TFWUpdate::restoreSpeed() {
    if (!isLocal()) return;
    if (driver_.ConnectionType == connection::Local &&
        driver_.ConnectionParams().BaudRate == order_.HostLink.BaudRate)
        return;
    order_.ShowStatus("Обновление прошивки: Установка скорости обмена");
    SetBaudrate(order_.HostLink.BaudRate);
}

// Changes the speed of the register's serial port, and the link's with it. What fails leaves both.
void TFWUpdate::SetBaudrate(int code) {
    logger_.Debug("Set baudrate {}", code);
    if (driver_.Connect() != result::Success) return;
    TConnectionParams& link = driver_.ConnectionParams();
    const int before = link.BaudRate, timeout = link.Timeout;
    driver_.PortNumber = 0;
    link.Timeout = static_cast<int>(order_.Pauses.SpeedChange.count());
    link.BaudRate = code;
    const int outcome = connection::SetExchangeParam(driver_);
    link.Timeout = timeout;
    driver_.Disconnect();
    if (outcome == result::Success) return;
    // When only the answer was lost, the register has the new speed all the same.
    const bool mayHaveChanged = outcome < 0 && driver_.ConnectionType == connection::Local;
    if (mayHaveChanged && driver_.Connect() == result::Success) return;
    link.BaudRate = before;
    driver_.Disconnect();
}

// A line that fails once must not cost a shop its settings: what is done here may be done again.
void TFWUpdate::insist(FunctionRef<void()> step) {
    constexpr int tries = 3;
    for (int attempt = 1;; ++attempt) try {
            return step();
        } catch (const EDriverError& error) {
            if (error.ErrorCode() > 0 || attempt == tries) throw;  // refused once, refused again
            logger_.Error("{}", error.what());
            driver_.Disconnect();
            find();
        }
}

}  // namespace talvex
