/*
 * Manages the list of logical devices and makes one of them the current connection. Most calls
 * pass straight to TLogicDevices through atDevices, where guarded turns an exception into a result
 * code. SetActiveLD does more: it copies the stored settings of the chosen device into the driver
 * object, from which later commands take them.
 */
#include "commands/FiscalPrinter.h"
#include "commands/connection/Connection.h"

namespace talvex::connection {

namespace {

int atDevices(TFiscalPrinter& p, void (TLogicDevices::*action)()) {
    return p.guarded([&] { (p.Devices().*action)(); });
}

}  // namespace

int AddLD(TFiscalPrinter& p) { return atDevices(p, &TLogicDevices::AddLD); }
int DeleteLD(TFiscalPrinter& p) { return atDevices(p, &TLogicDevices::DeleteLD); }
int EnumLD(TFiscalPrinter& p) { return atDevices(p, &TLogicDevices::EnumLD); }
int GetActiveLD(TFiscalPrinter& p) { return atDevices(p, &TLogicDevices::GetActiveLD); }
int GetParamLD(TFiscalPrinter& p) { return atDevices(p, &TLogicDevices::GetParamLD); }
int SetParamLD(TFiscalPrinter& p) { return atDevices(p, &TLogicDevices::SetParamLD); }

int SetActiveLD(TFiscalPrinter& p) {
    TLogicDevices& devices = p.Devices();
    p.Log().Debug("SetActive LD {}", devices.FLDNumber);
    p.Log().Debug("Current LD {}", devices.FActiveLDNumber);
    const TLogicDevice* device = devices.ItemByNumber(devices.FLDNumber);
    // An unknown number is refused before anything changes, so the former device stays active and
    // connected.
    if (!device) return p.InvalidParam("LDNumber");
    // Done while the former settings still stand; choosing the active device again does not cut
    // its connection here.
    if (devices.FActiveLDNumber != devices.FLDNumber) p.Disconnect();
    return p.guarded([&] {
        devices.SetActiveLD();
        p.Log().Debug(
            "Apply LD params: COM {}, baud rate {}, connection {}, protocol {}, {} {} {}, {} ms",
            device->FLDComNumber, device->FLDBaudRate, device->FLDConnectionType,
            device->FLDProtocolType, device->FLDIPAddress, device->FLDComputerName,
            device->FLDUseIPAddress, device->FLDTimeout);
        TConnectionParams& link = p.ConnectionParams();
        // Values set here go before those of the link, as SetExchangeParam shows with BaudRate, so
        // leftovers would hide the new device's own.
        p.Port = {};
        link.Timeout = device->FLDTimeout;
        link.BaudRate = device->FLDBaudRate;
        link.ComNumber = device->FLDComNumber;
        link.SetComputerName(device->FLDComputerName);
        link.TCPPort = device->FLDTCPPort;
        link.IPAddress = device->FLDIPAddress;
        link.UseIPAddress = device->FLDUseIPAddress;
        p.ConnectionType = device->FLDConnectionType;
        // Asked once the link and ConnectionType hold the new values.
        if (p.isSetElsewhere()) p.Disconnect();
        p.EscapeIP = device->FLDEscapeIP;
        p.EscapePort = device->FLDEscapePort;
        p.EscapeTimeout = device->FLDEscapeTimeout;
        p.SysAdminPassword = device->FLDSysAdminPassword;
        link.SetProtocolType(device->FLDProtocolType);
    });
}

}  // namespace talvex::connection
