/*
 * Locks and unlocks ports, searches the serial ports for a register, and reads or changes the
 * exchange parameters of one. Locking goes straight to the low-level driver through onDriver,
 * while the rest sends commands with the settings in ConnectionParams. FindDevice and
 * ChangeProtocol alter those settings as they go, so the order in which they disconnect, change
 * and restore matters.
 */
#include <chrono>
#include <thread>
#include <tuple>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/connection/Connection.h"
#include "foundation/DriverError.h"
#include "foundation/Texts.h"
#include "foundation/Vocabulary.h"
#include "link/ComPort.h"
#include "link/DevicePorts.h"

namespace talvex::connection {

namespace {

constexpr int networkPort = 128;  // the register's TCP interface among its port numbers

}  // namespace

int LockPort(TFiscalPrinter& p) {
    p.Log().Debug("LockPort");
    return p.onDriver([](IPrinterDriver& driver) { driver.LockPort(); });
}

int UnlockPort(TFiscalPrinter& p) {
    p.Log().Debug("UnlockPort");
    return p.onDriver([](IPrinterDriver& driver) { driver.UnlockPort(); });
}

int AdminUnlockPort(TFiscalPrinter& p) {
    return p.onDriver(
        [&](IPrinterDriver& driver) { driver.AdminUnlockPort(p.ConnectionParams().ComNumber); });
}

int AdminUnlockPorts(TFiscalPrinter& p) {
    return p.onDriver([](IPrinterDriver& driver) { driver.AdminUnlockPorts(); });
}

int LockPortTimeout(TFiscalPrinter& p) {
    constexpr auto pause = std::chrono::milliseconds(20);
    const auto deadline =
        std::chrono::steady_clock::now() + std::chrono::milliseconds(p.LockTimeout);
    int code = LockPort(p);
    // The time is checked after each pause and one more attempt follows, so even a LockTimeout of
    // 0 gives two attempts. With 50 ms and pauses of exactly 20 ms they fall at about 0, 20, 40
    // and 60 ms. Any other code than PortLocked ends the loop at once.
    for (bool late = false; code == result::PortLocked && !late;) {
        std::this_thread::sleep_for(pause);
        late = std::chrono::steady_clock::now() > deadline;
        code = LockPort(p);
    }
    return code;
}

std::string GetPortNames(TFiscalPrinter& p) {
    std::string names;
    p.onDriver([&](IPrinterDriver& driver) { names = driver.GetPortNames(); });
    return names;
}

int FindDevice(TFiscalPrinter& p) {
    constexpr int searchTimeout = 200;  // ms
    const Kept port(p.PortNumber);
    TConnectionParams& link = p.ConnectionParams();
    // Remembered together, since the search overwrites all four and a failed one has to leave them
    // as they were.
    const auto former = std::tuple(p.ConnectionType, link.ComNumber, link.Timeout, link.BaudRate);
    const int timeout = link.Timeout;
    p.Disconnect();
    p.ConnectionType = Local;  // which stays when a register is found

    int code = result::NoConnection;
    std::string text = GetRes(text::NoConnection);
    for (const TDevicePort& candidate : TDevicePorts::GetPorts()) {
        link.ComNumber = candidate.Number;
        for (const int speed : SearchedRates) {
            link.Timeout = searchTimeout;
            link.BaudRate = speed;
            const int probe = p.GetDeviceMetrics();
            // A port that is missing cannot be opened at another speed either.
            if (probe == result::PortUnavailable) break;
            code = probe;
            text = p.ResultCodeDescription;
            p.Disconnect();
            if (code == result::Success) {
                // The port and speed that were found stay; the short search timeout must not be
                // saved with them.
                link.Timeout = timeout;
                p.SaveParams();
                return p.ClearResult();
            }
            if (code == result::PortBusy) break;
        }
    }
    std::tie(p.ConnectionType, link.ComNumber, link.Timeout, link.BaudRate) = former;
    return p.setResult(code, text);
}

int SetExchangeParam(TFiscalPrinter& p) {
    const Kept suspended(p.OFDExchangeSuspended);
    // Holds the exchange off while the parameters change; Kept restores the host's setting on
    // return.
    p.OFDExchangeSuspended = true;
    constexpr int lastSpeed = 11;  // that a register may know
    const int baudRate = p.Port.BaudRate.value_or(p.ConnectionParams().BaudRate);
    Command command = p.Cmd(0x14).Password().Byte(p.PortNumber);
    if (p.ShownTimeout() < 1000) {
        command.Fail(InvalidProperty("Timeout"));
    } else if (p.PortNumber != networkPort && (baudRate < 0 || baudRate > lastSpeed)) {
        command.Fail(InvalidProperty("BaudRate"));
    } else {
        const int encoded = TimeoutToByte(p.ShownTimeout());
        // The register gets the timeout as one encoded byte. Decoding it again shows the host the
        // value that byte stands for, which may differ from the one asked for.
        p.Port.Timeout = ByteToTimeout(encoded);
        if (p.PortNumber == networkPort) {
            command.Number(EncodeTCPPort(p.ShownTCPPort()), 1).Number(0, 1);
        } else {
            command.Number(baudRate, 1).Number(encoded, 1);
        }
    }
    return p.Send(command);
}

int GetExchangeParam(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0x15).Password().Byte(p.PortNumber));
}

int ChangeProtocol(TFiscalPrinter& p) {
    TConnectionParams& link = p.ConnectionParams();
    const int wanted = link.ProtocolType;
    // The register can be reached only in the protocol it speaks now, so the wanted one is set
    // aside until the command has gone out.
    link.ProtocolType = p.FCurrentProtocolType;
    int code = p.GetECRStatus();
    if (code == result::Success) {
        // Reading the parameters is a means here, so what the host sees in Port is put back.
        const Kept shown(p.Port);
        code = GetExchangeParam(p);
    }
    if (code != result::Success) return code;
    // These two bytes are the speed and timeout just read. They go back unchanged, so the command
    // alters neither.
    const Bytes answered(p.FRxData.begin() + 2, p.FRxData.begin() + 4);
    if ((code = p.Send(p.Cmd(0x14).Password().Byte(p.PortNumber).Data(answered)))) return code;
    link.ProtocolType = wanted;
    // The next command then connects anew in the wanted protocol, and GetDeviceMetrics shows
    // whether the register answers in it.
    if ((code = p.Disconnect())) return code;
    return p.GetDeviceMetrics();
}

}  // namespace talvex::connection
