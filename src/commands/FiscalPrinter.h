// The driver object: every register command, and the road that each of them takes to the register.
// One belongs to each automation object, which holds its call lock while it calls. The send lock
// inside guards the link, for whoever else sends.
//
// A command method returns the result code, which also stands in ResultCode with its text.
#pragma once

#include <memory>

#include "commands/Command.h"
#include "commands/DriverState.h"
#include "foundation/Log.h"
#include "link/ConnectionParams.h"
#include "link/Interfaces.h"
#include "platform/FairLock.h"

namespace talvex {

class TFiscalPrinter : public TDriverState {
  public:
    TFiscalPrinter();
    ~TFiscalPrinter();

    TConnectionParams& ConnectionParams() { return connectionParams_; }

    // Results and state
    int ClearResult();
    int SaveState();
    int RestoreState();

    // Connection
    int Disconnect();
    int GetBaudRate() const;
    void SetProtocolType(int value);
    void SetMaxCmdCount(int value);
    void SetMaxAnsCount(int value);
    void SetCommandRetryCount(int value);
    void Set_ComputerName(const std::string& value);

    // Commands
    int Beep();

    // Values that the host reads and writes, and that are no part of the state
    std::int32_t ModelIndex = 0;
    std::int32_t ParameterNumber = 0;
    std::string ParameterValue;
    Bytes FLongData;

  private:
    ::talvex::Command Cmd(std::uint16_t code) const { return {*this, code}; }

    int Send(const ::talvex::Command& command);
    int SendCommand(const Bytes& command);
    int DecodeOutput(const TCommandRec& exchange);
    int HandleException(const std::exception& error);
    int setResult(int code, std::string text);
    IPrinterDriver& GetDriver();
    std::unique_ptr<IPrinterDriver> CreateDriver();

    TLogger logger_{"TFiscalPrinter"};
    FairLock sendLock_;
    TConnectionParams connectionParams_;
    std::unique_ptr<IPrinterDriver> connection_;  // made by the first command
    TDriverState savedState_;
};

}  // namespace talvex
