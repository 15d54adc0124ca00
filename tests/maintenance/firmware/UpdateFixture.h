// A host whose register can be written over USB and over a serial line, with pauses for tests.
#pragma once

#include <fmt/format.h>
#include <stdlib.h>

#include <thread>

#include "DeviceEnd.h"
#include "commands/PrinterFixture.h"
#include "commands/firmware/Firmware.h"
#include "emulator/Firmware.h"
#include "emulator/till/Till.h"
#include "maintenance/firmware/FWUpdater.h"

enum Method { Usb, Serial };

inline constexpr int speed19200 = 3;

inline constexpr const char* success = "0 Обновление прошло успешно";

class UpdateFixture : public PrinterFixture {
  protected:
    UpdateFixture() {
        using namespace std::chrono_literals;
        setenv("LD_LIBRARY_PATH", TALVEX_TEST_LIBUSB, 1);  // for the programs that start from here
        auto own = std::make_unique<talvex::TFWUpdater>();
        updater = own.get();
        updater->Pauses = {.AfterXModem = 50ms,
                           .AfterXModemReboot = 50ms,
                           .SilentDFUUtil = 1s,
                           .SpeedChange = 1s,
                           .SearchedByte = 200ms,
                           .XModemByte = 1s,
                           .XModemLoader = 3s};
        printer.SetFirmwareUpdate(std::move(own));
        printer.FWUpdDelayBeforeWrite = 50;
        printer.FWUpdWriteTimeout = 1000;
        printer.FWUpdDelayBeforeSearch = 50;
        printer.FWUpdDelayAfterReboot = 50;
        printer.FWUpdateSearchTimeout = 3000;
        printer.FWUpdPrintStatus = true;
        printer.FWUpdateFFDParams = 0;
        printer.SysAdminPassword = 30;
        printer.RequestErrorDescription = false;
        printer.ConnectionParams().Timeout = 300;
        printer.FCommandTimeout = 500;
        till.set(4, 1, 1, "Чай у дома");

        hideSystemPorts();
        device.plugIn(port);
        nameDevice("COM3", port);
        newFirmware.resize(5000);
        for (std::size_t i = 0; i < newFirmware.size(); ++i)
            newFirmware[i] = static_cast<std::uint8_t>(i * i / 3);
        writeFile(newFirmware);
    }

    void connectBy(Method method) {
        printer.UpdateFirmwareMethod = method;
        if (method == Usb) return;
        printer.ConnectionType = 0;
        printer.ConnectionParams().ComNumber = 3;
        printer.ConnectionParams().BaudRate = speed19200;
        device.setSpeed(19'200);
    }

    void writeFile(const talvex::Bytes& content) {
        file = folder.path() / "upd_app.bin";
        talvex::replaceFile(file, content);
        printer.FileName = file.string();
    }

    int start() {
        const std::lock_guard call(printer.CallLock());
        return talvex::firmware::UpdateFirmware(printer);
    }

    // The status, with the text that people see.
    std::string finish() {
        while (updater->IsRunning()) std::this_thread::sleep_for(std::chrono::milliseconds(5));
        return std::to_string(updater->Status()) + " " + updater->StatusMessage();
    }
    std::string update() {
        EXPECT_EQ(start(), 0) << printer.ResultCodeDescription;
        return finish();
    }

    // From now on the register says this of itself, whatever it does.
    void showState(int mode, int submode) {
        const std::string state = fmt::format("D3 03 {:02X} {:02X} ", mode, submode);
        device.answer("10", "10 00 1E " + state + "00 A8 D8 00 00 00 00 00 00");
        device.answer("11", "11 00 1E 54 33 73 1C 01 02 17 01 01 00 " + state +
                                "00 31 30 01 00 01 02 17 01 02 17 0C 00 00 01 4E 61 BC 00 01 00 "
                                "00 08 01 05 00 00 00 00 00 00");
    }

    int ordersToSwitch() const { return device.executed("FE ED") + device.executed("FE F3"); }

    const std::string port = folder.path() / "port";
    emulator::Till till{device};
    emulator::Firmware memory{device};
    talvex::TFWUpdater* updater = nullptr;
    talvex::Path file;
    talvex::Bytes newFirmware;
};
