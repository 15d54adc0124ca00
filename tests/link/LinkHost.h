// A host's side of a link to an emulated register of its own, as the command layer uses it.
#pragma once

#include <memory>
#include <string>

#include "emulator/Register.h"
#include "link/Drivers.h"

int count(const std::string& text, const std::string& part);  // how often it stands there

struct LinkHost {
    // Over TCP, or over a serial port whose name the settings store maps to the register's
    // terminal.
    explicit LinkHost(emulator::Protocol protocol = emulator::Protocol::Standard,
                      int comNumber = 0);

    // Sends the command and gives the answer. A failure leaves a TCP connection closed.
    talvex::TCommandRec exchange(const std::string& command = "13 1E 00 00 00");
    std::string answer(const std::string& command = "13 1E 00 00 00") {
        return emulator::toHex(exchange(command).Answer);
    }
    std::string failure(const std::string& command = "13 1E 00 00 00");  // "-1 Нет связи"
    std::string said(const std::string& command);  // the transcript of an exchange that succeeds
    void startAnew();  // as a program that knows nothing of the exchanges before

    emulator::Register device;
    talvex::TConnectionParams params;
    std::int32_t commandTimeout = 300;

  private:
    std::unique_ptr<talvex::IPrinterDriver> driver_;
};
