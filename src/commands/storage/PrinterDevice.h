// What the driver does with the register on its own account, beside the host: carrying the messages
// between the fiscal storage and the data operator.
//
// A background thread calls them within TFiscalPrinter::betweenCalls, so nothing comes between the
// blocks of a message from the register. What fails raises EDriverError; the host's properties and
// results stay as they are.
#pragma once

#include <cstdint>
#include <string>

#include "commands/FiscalPrinter.h"

namespace talvex {

class TPrinterDevice {
  public:
    // The password is that of the register's system administrator.
    TPrinterDevice(TFiscalPrinter& printer, std::int32_t password)
        : printer_(printer), password_(password) {}

    // The message that waits for the operator; empty when there is none.
    Bytes ReadOFDData();
    // How long an answer is lies with whoever gives it. So this one is called outside, and each
    // command goes out in a turn of its own: the host waits for one block, not for all.
    using Turn = FunctionRef<void(FunctionRef<void()> work)>;
    void WriteOFDData(ByteView data, Turn turn);
    // Where to take it, from the register's own settings.
    void ReadOFDParams(std::string& server, int& port);

  private:
    Command begin(std::uint16_t code) const;
    Bytes readOperatorField(int field);

    TFiscalPrinter& printer_;
    std::int32_t password_;
    TLogger logger_{"TPrinterDevice"};
};

}  // namespace talvex
