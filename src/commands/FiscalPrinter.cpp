#include "commands/FiscalPrinter.h"

#include <mutex>

#include "foundation/DriverError.h"
#include "foundation/Texts.h"

namespace talvex {

TFiscalPrinter::TFiscalPrinter() { Set_SlipStringInterval(24); }

TFiscalPrinter::~TFiscalPrinter() = default;

int TFiscalPrinter::ClearResult() { return setResult(result::Success, GetRes(text::NoErrors)); }

int TFiscalPrinter::SaveState() {
    savedState_.Assign(*this);
    return result::Success;
}

int TFiscalPrinter::RestoreState() {
    Assign(savedState_);
    return result::Success;
}

int TFiscalPrinter::Disconnect() {
    logger_.Debug("Disconnect");
    const std::lock_guard guard(sendLock_);
    connection_.reset();
    FConnected = false;
    ECRInput.clear(), ECROutput.clear();
    return ClearResult();
}

int TFiscalPrinter::GetBaudRate() const {
    const int index = connectionParams_.BaudRate;
    if (index < 0 || index > 9) throw InvalidProperty("BaudRate");
    return index;
}

void TFiscalPrinter::SetProtocolType(int value) {
    if (value == connectionParams_.ProtocolType) return;
    if (value < 0 || value > 2) throw InvalidProperty("ProtocolType");
    connectionParams_.ProtocolType = value;
}

void TFiscalPrinter::SetMaxCmdCount(int value) {
    if (value > 0) connectionParams_.MaxCmdCount = value;
}

void TFiscalPrinter::SetMaxAnsCount(int value) {
    connectionParams_.MaxAnsCount = std::max(value, 1);
}

void TFiscalPrinter::SetCommandRetryCount(int value) {
    FCommandRetryCount = value;
    connectionParams_.CommandRetryCount = value;
}

void TFiscalPrinter::Set_ComputerName(const std::string& value) {
    if (value == connectionParams_.ComputerName) return;
    connectionParams_.ComputerName = value;
    FComputerNameChanged = true;
}

int TFiscalPrinter::Beep() { return Send(Cmd(0x13).Password()); }

}  // namespace talvex
