// What 1C sets about a device, and how it reaches the main object.

#include <algorithm>
#include <filesystem>
#include <limits>

#include "foundation/DriverError.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"
#include "onec/Texts1C.h"
#include "onec/device/Device1C.h"
#include "platform/AppendFile.h"

namespace talvex {

namespace {

int CheckGetPassword(const std::string& value, std::string_view name) {
    const auto number = textToInteger(value);
    if (!number || *number < 0 || *number > std::numeric_limits<int>::max())
        RaiseError(result::InvalidProperty, Format(text::InvalidPassword, name));
    return static_cast<int>(*number);
}

// The device may have been set up by another account, whose log this one cannot write. A folder
// that is missing is made with the log, and a name alone lies in the current one.
bool mayLogInto(const Path& name) {
    const Path file = name.has_parent_path() ? name : "." / name;
    const Path folder = file.parent_path();
    std::error_code error;
    return AppendFile::mayOpen(file) ||
           (!std::filesystem::exists(folder, error) && AppendFile::mayOpen(folder));
}

// Every property of the main object that belongs to the device.
template <class Visit>
void forEachSetting(const TDeviceParams17& p, Visit visit) {
    using I = ITalvex49;
    visit(&I::Get_ConnectionType, &I::Set_ConnectionType, p.ConnectionType);
    visit(&I::Get_ProtocolType, &I::Set_ProtocolType, p.ProtocolType);
    visit(&I::Get_ComNumber, &I::Set_ComNumber, p.Port);
    visit(&I::Get_BaudRate, &I::Set_BaudRate, SpeedToBaudrate(p.Baudrate));
    visit(&I::Get_Timeout, &I::Set_Timeout, p.Timeout);
    visit(&I::Get_IPAddress, &I::Set_IPAddress, p.IPAddress);
    visit(&I::Get_TCPPort, &I::Set_TCPPort, p.TCPPort);
    visit(&I::Get_TCPConnectionTimeout, &I::Set_TCPConnectionTimeout, p.Timeout);
    visit(&I::Get_UseIPAddress, &I::Set_UseIPAddress, !p.IPAddress.empty());
    visit(&I::Get_ComputerName, &I::Set_ComputerName, p.ComputerName);
    if (!p.LogFileName.empty() && mayLogInto(p.LogFileName))
        visit(&I::Get_ComLogFile, &I::Set_ComLogFile, p.LogFileName);
    visit(&I::Get_LogOn, &I::Set_LogOn, true);
}

}  // namespace

void RefuseParameter(std::string_view name) {
    RaiseError(result::InvalidProperty, Format("%s \"%s\"", GetRes(text::InvalidParameter), name));
}

int SpeedToBaudrate(int speed) {
    constexpr int speeds[] = {2400,  4800,   9600,   19200,  38400,
                              57600, 115200, 230400, 460800, 921600};
    const auto found = std::find(std::begin(speeds), std::end(speeds), speed);
    if (found == std::end(speeds))
        RaiseError(result::InvalidProperty,
                   Format("%s \"Speed\" = %d", GetRes(text::InvalidParameter), speed));
    return static_cast<int>(found - std::begin(speeds));
}

void TDevice1C::SetParams(const T1CDriverParams& p) {
    constexpr int lastConnectionType = 7, highestLogo = 1200;
    if (p.ConnectionType < 0 || p.ConnectionType > lastConnectionType)
        RefuseParameter("ConnectionType");
    if (p.TCPPort < 0) RefuseParameter("TCPPort");
    Params.Port = p.Port;
    Params.Baudrate = p.Speed;
    Params.Timeout = p.Timeout;
    Params.IPAddress = p.IPAddress;
    Params.ComputerName = p.ComputerName;
    Params.TCPPort = p.TCPPort;
    Params.LogEnabled = p.EnableLog;
    Params.LogFileName = p.LogPath;
    CheckGetPassword(p.UserPassword, "UserPassword");
    Params.AdminPassword = CheckGetPassword(p.AdminPassword, "AdminPassword");
    Params.CloseSession = p.CloseSession;
    FTax = p.Tax;
    Params.Paynames = p.PayNames;
    FSerialNumber = p.SerialNumber;
    FPrintLogo = p.PrintLogo;
    FLogoSize = p.LogoSize;
    Params.ConnectionType = p.ConnectionType;
    Params.ProtocolType = p.ProtocolType;
    FPayProgrammed = false;
    Params.BarcodeFirstLine = p.BarcodeFirstLine;
    Params.QRCodeHeight = p.QRCodeHeight;
    if (p.PrintLogo && (p.LogoSize < 1 || p.LogoSize > highestLogo))
        RaiseError(result::InvalidProperty, GetRes(text::InvalidLogoSize));
}

// Runs before every operation, so what is already there is left alone. The main object stores all
// its settings at once: it first reads what other programs have stored meanwhile.
void TDevice1C::ApplyDeviceParams() {
    logger_.Debug("ApplyDeviceParams");
    driver_.hope();
    FCalls.clear();
    bool same = true;
    forEachSetting(Params, [&](auto get, auto, const auto& value) {
        same = same && driver_.get(get) == value;
    });
    if (same) return;
    const bool isSuspended = driver_.get(&ITalvex49::Get_UpdateFirmwareSuspended);
    const bool canStore = driver_.always(&ITalvex49::ReadParams) == result::Success;
    driver_.set(&ITalvex49::Set_UpdateFirmwareSuspended, isSuspended);  // which is not stored
    forEachSetting(Params, [&](auto, auto set, const auto& value) { driver_.set(set, value); });
    if (canStore) driver_.always(&ITalvex49::SaveParams);
    logger_.Debug("ApplyDeviceParams.end");
}

}  // namespace talvex
