// A driver object and an emulated register that it reaches over TCP.
#pragma once

#include <gmock/gmock.h>

#include <functional>

#include "TestFolder.h"
#include "commands/FiscalPrinter.h"
#include "emulator/Register.h"

// A command: a method of the driver object, or a function of a family.
using CommandCall = std::function<int(talvex::TFiscalPrinter&)>;

class PrinterFixture : public testing::Test {
  protected:
    PrinterFixture() {
        printer.ConnectionType = 6;
        auto& link = printer.ConnectionParams();
        link.UseIPAddress = true;
        link.IPAddress = "127.0.0.1";
        link.TCPPort = device.listen();
        link.Timeout = 100;
        printer.UseCommandTimeout = true;
        printer.FCommandTimeout = 300;
        printer.RequestErrorDescription = true;
        link.CommandRetryCount = 3;
        printer.Set_Password(30);
    }

    // The commands that went out since the last look, by their bytes.
    std::vector<std::string> sent() { return device.takeCommands(); }

    TestFolder folder;
    emulator::Register device;
    talvex::TFiscalPrinter printer;
};
