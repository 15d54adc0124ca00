// How the host chooses the register that it talks to: link settings, logical devices, the port.

#include <algorithm>
#include <chrono>
#include <mutex>
#include <thread>
#include <tuple>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "foundation/DriverError.h"
#include "foundation/Folders.h"
#include "foundation/Texts.h"
#include "foundation/Vocabulary.h"
#include "link/ComPort.h"
#include "link/DevicePorts.h"

namespace talvex {

namespace {

// Beside the library, or with the user's data where that folder cannot be written.
constexpr const char* timeoutsName = "Timeouts.cfg";
Path timeoutsFile() {
    return (isWritable(GetModulePath()) ? GetModulePath() : userDataFolder()) / timeoutsName;
}

constexpr int networkPort = 128;  // the register's TCP interface among its port numbers

}  // namespace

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

int TFiscalPrinter::AddLD() {
    return guarded([this] { devices_.AddLD(); });
}
int TFiscalPrinter::DeleteLD() {
    return guarded([this] { devices_.DeleteLD(); });
}
int TFiscalPrinter::EnumLD() {
    return guarded([this] { devices_.EnumLD(); });
}
int TFiscalPrinter::GetActiveLD() {
    return guarded([this] { devices_.GetActiveLD(); });
}
int TFiscalPrinter::GetParamLD() {
    return guarded([this] { devices_.GetParamLD(); });
}
int TFiscalPrinter::SetParamLD() {
    return guarded([this] { devices_.SetParamLD(); });
}

int TFiscalPrinter::SetActiveLD() {
    logger_.Debug("SetActive LD {}", devices_.FLDNumber);
    logger_.Debug("Current LD {}", devices_.FActiveLDNumber);
    const TLogicDevice* device = devices_.ItemByNumber(devices_.FLDNumber);
    if (!device) return InvalidParam("LDNumber");
    // The next command connects with the new settings.
    if (devices_.FActiveLDNumber != devices_.FLDNumber) Disconnect();
    return guarded([&] {
        devices_.FActiveLDNumber = devices_.FLDNumber;
        DeviceToParams(*device);
    });
}

void TFiscalPrinter::DeviceToParams(const TLogicDevice& device) {
    logger_.Debug(
        "Apply LD params: COM {}, baud rate {}, connection {}, protocol {}, {} {} {}, {} ms",
        device.FLDComNumber, device.FLDBaudRate, device.FLDConnectionType, device.FLDProtocolType,
        device.FLDIPAddress, device.FLDComputerName, device.FLDUseIPAddress, device.FLDTimeout);
    TConnectionParams& link = connectionParams_;
    Port = {};
    link.Timeout = device.FLDTimeout;
    link.BaudRate = device.FLDBaudRate;
    link.ComNumber = device.FLDComNumber;
    Set_ComputerName(device.FLDComputerName);
    link.TCPPort = device.FLDTCPPort;
    link.IPAddress = device.FLDIPAddress;
    link.UseIPAddress = device.FLDUseIPAddress;
    ConnectionType = device.FLDConnectionType;
    EscapeIP = device.FLDEscapeIP;
    EscapePort = device.FLDEscapePort;
    EscapeTimeout = device.FLDEscapeTimeout;
    SysAdminPassword = device.FLDSysAdminPassword;
    SetProtocolType(device.FLDProtocolType);
}

int TFiscalPrinter::LockPort() {
    logger_.Debug("LockPort");
    return onDriver([](IPrinterDriver& driver) { driver.LockPort(); });
}

int TFiscalPrinter::UnlockPort() {
    logger_.Debug("UnlockPort");
    return onDriver([](IPrinterDriver& driver) { driver.UnlockPort(); });
}

int TFiscalPrinter::AdminUnlockPort() {
    return onDriver(
        [this](IPrinterDriver& driver) { driver.AdminUnlockPort(connectionParams_.ComNumber); });
}

int TFiscalPrinter::AdminUnlockPorts() {
    return onDriver([](IPrinterDriver& driver) { driver.AdminUnlockPorts(); });
}

int TFiscalPrinter::LockPortTimeout() {
    constexpr auto pause = std::chrono::milliseconds(20);
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::milliseconds(LockTimeout);
    int code = LockPort();
    for (bool late = false; code == result::PortLocked && !late;) {
        std::this_thread::sleep_for(pause);
        late = std::chrono::steady_clock::now() > deadline;
        code = LockPort();
    }
    return code;
}

bool TFiscalPrinter::GetPortLocked() {
    const std::lock_guard guard(sendLock_);
    return GetDriver().GetPortLocked();
}

std::string TFiscalPrinter::GetPortNames() {
    std::string names;
    onDriver([&](IPrinterDriver& driver) { names = driver.GetPortNames(); });
    return names;
}

// Tries every serial port at every speed, the usual speeds first.
int TFiscalPrinter::FindDevice() {
    constexpr int searchTimeout = 200;  // ms
    const Kept port(PortNumber);
    TConnectionParams& link = connectionParams_;
    const auto former = std::tuple(ConnectionType, link.ComNumber, link.Timeout, link.BaudRate);
    const int timeout = link.Timeout;
    Disconnect();
    ConnectionType = 0;  // which stays when a register is found

    int code = result::NoConnection;
    std::string text = GetRes(text::NoConnection);
    for (const TDevicePort& candidate : TDevicePorts::GetPorts()) {
        connectionParams_.ComNumber = candidate.Number;
        for (const int speed : SearchedRates) {
            connectionParams_.Timeout = searchTimeout;
            connectionParams_.BaudRate = speed;
            const int probe = GetDeviceMetrics();
            // A port that is missing cannot be opened at another speed either.
            if (probe == result::PortUnavailable) break;
            code = probe;
            text = ResultCodeDescription;
            Disconnect();
            if (code == result::Success) {
                connectionParams_.Timeout = timeout;
                SaveParams();
                return ClearResult();
            }
            if (code == result::PortBusy) break;
        }
    }
    std::tie(ConnectionType, link.ComNumber, link.Timeout, link.BaudRate) = former;
    return setResult(code, text);
}

int TFiscalPrinter::SetExchangeParam() {
    const Kept suspended(OFDExchangeSuspended);
    OFDExchangeSuspended = true;
    constexpr int lastSpeed = 11;  // that a register may know
    const int baudRate = Port.BaudRate.value_or(connectionParams_.BaudRate);
    Command command = Cmd(0x14).Password().Byte(PortNumber);
    if (ShownTimeout() < 1000) {
        command.Fail(InvalidProperty("Timeout"));
    } else if (PortNumber != networkPort && (baudRate < 0 || baudRate > lastSpeed)) {
        command.Fail(InvalidProperty("BaudRate"));
    } else {
        const int encoded = TimeoutToByte(ShownTimeout());
        Port.Timeout = ByteToTimeout(encoded);
        if (PortNumber == networkPort) {
            command.Number(EncodeTCPPort(ShownTCPPort()), 1).Number(0, 1);
        } else {
            command.Number(baudRate, 1).Number(encoded, 1);
        }
    }
    return Send(command);
}

int TFiscalPrinter::GetExchangeParam() { return Send(Cmd(0x15).Password().Byte(PortNumber)); }

// Makes the register speak the protocol that ProtocolType names, by way of the one it speaks now.
int TFiscalPrinter::ChangeProtocol() {
    TConnectionParams& link = connectionParams_;
    const int wanted = link.ProtocolType;
    link.ProtocolType = FCurrentProtocolType;
    int code = GetECRStatus();
    if (code == result::Success) {
        const Kept shown(Port);
        code = GetExchangeParam();
    }
    if (code != result::Success) return code;
    const Bytes answered(FRxData.begin() + 2, FRxData.begin() + 4);
    if ((code = Send(Cmd(0x14).Password().Byte(PortNumber).Data(answered)))) return code;
    link.ProtocolType = wanted;
    if ((code = Disconnect())) return code;
    return GetDeviceMetrics();
}

int TFiscalPrinter::GetCommandParams() {
    const TPrinterCommand* command = catalogue_.GetItem(CommandIndex);
    if (!command) return InvalidParam("CommandIndex");
    FCommandCode = command->Code;
    FCommandName = command->Name;
    FCommandTimeout = command->Timeout;
    FCommandDefTimeout = command->DefTimeout;
    return ClearResult();
}

int TFiscalPrinter::SetCommandParams() {
    TPrinterCommand* command = catalogue_.GetItem(CommandIndex);
    if (!command) return InvalidParam("CommandIndex");
    command->Timeout = FCommandTimeout;
    return ClearResult();
}

int TFiscalPrinter::SaveCommandParams() {
    return guarded([&] { catalogue_.SaveToFile(timeoutsFile()); });
}

// Who has none of his own uses those that the administrator has saved for all.
void TFiscalPrinter::LoadCommandParams() try {
    const Path own = timeoutsFile();
    std::error_code unreadable;
    const bool hasOwn = std::filesystem::exists(own, unreadable);
    catalogue_.LoadFromFile(hasOwn ? own : GetModulePath() / timeoutsName);
} catch (const std::exception& error) {
    logger_.Error("LoadCommandParams {}", error.what());
}

int TFiscalPrinter::SetAllCommandsParams() {
    catalogue_.SetTimeout(FCommandTimeout);
    return ClearResult();
}

int TFiscalPrinter::SetDefCommandsParams() {
    catalogue_.SetDefTimeout();
    return ClearResult();
}

}  // namespace talvex
