#include "maintenance/firmware/FWUpdateXModem.h"

#include "commands/service/Service.h"
#include "foundation/DriverError.h"
#include "foundation/Format.h"
#include "foundation/Texts.h"
#include "maintenance/firmware/XModem.h"

namespace talvex {

namespace {

constexpr int loaderSpeed = 6;  // 115200, the only one that loaders know

}  // namespace

void TFWUpdateXModem::prepare() {
    if (!isLocal())
        throw std::runtime_error("Для прошивки по XModem необходим тип подключения \"Локально\"");
}

void TFWUpdateXModem::checkRegister() { driver_.Check(service::ReadLoaderVersion(driver_)); }

bool TFWUpdateXModem::write(const TFirmwareFile& file) {
    TXModem transfer;
    try {
        useLoaderSpeed();
        release();
        driver_.Disconnect();
        order_.ShowStatus("Обновление прошивки: Запись прошивки по XMODEM");
        transfer.PortNumber = driver_.ConnectionParams().ComNumber;
        transfer.Timeout = order_.Pauses.XModemByte;
        transfer.LoaderTimeout = order_.Pauses.XModemLoader;
        transfer.OnCancel = [&] {
            return !transfer.IsLoaderEntered() && order_.Stop.stop_requested();
        };
        transfer.OnPercent = [this](int percent) {
            order_.ShowStatus(Format(GetRes("Обновление прошивки по XMODEM: %d%%"), percent));
        };
        return transfer.SendFile(file.Data(), isInLoader_);
    } catch (const std::exception& error) {
        logger_.Error("{}", error.what());
        leaveLoader(transfer.IsLoaderEntered());
        throw;
    }
}

// A register that has lost its fiscal part is left at the speed that it has.
void TFWUpdateXModem::useLoaderSpeed() {
    if (IsError123() || driver_.ConnectionParams().BaudRate == loaderSpeed) return;
    // The update that broke off has set it, and the register will come back with it.
    if (isInLoader_) return void(driver_.ConnectionParams().BaudRate = loaderSpeed);
    SetBaudrate(loaderSpeed);
    driver_.Check(driver_.Connect());
    if (driver_.ConnectionParams().BaudRate != loaderSpeed)
        RaiseError(result::NoConnection, GetRes(text::NoConnection));
}

// The register may go on with its old firmware. The host looks for it at its own speed.
void TFWUpdateXModem::leaveLoader(bool isEntered) try {
    if (isEntered) {
        Delay(pauseAfterWrite());
        find();
        identify();
    } else {
        restoreSpeed();
    }
    if (isReleased()) restoreSettings();
} catch (const std::exception& error) {
    logger_.Error("{}", error.what());
}

}  // namespace talvex
