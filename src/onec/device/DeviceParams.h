// What 1C:Enterprise sets about a device. Every standard fills the same record, each the fields
// that it knows. Nothing depends on LogEnabled, CloseSession, BarcodeFirstLine, QRCodeHeight,
// ODIsMarking, ODIsPawnshop, ODIsAssurance and KgKKTUrl: 1C may set them all the same.
#pragma once

#include <array>
#include <string>
#include <string_view>

namespace talvex {

struct TDeviceParams17 {
    // The connection.
    int ConnectionType = 0, ProtocolType = 0, Port = 0;
    int Baudrate = 0;  // bits per second
    int Timeout = 0;   // ms
    std::string IPAddress, ComputerName;
    int TCPPort = 0;

    int AdminPassword = 0;  // with which every operation runs
    bool LogEnabled = false;
    std::string LogFileName;
    bool CloseSession = false;
    std::array<std::string, 3> Paynames;  // of the pay types 2 to 4

    int BarcodeFirstLine = 0, QRCodeHeight = 0;
    bool EnablePaymentSignPrint = false;
    int QRCodeDotWidth = 0;

    // A receipt service in the cloud takes the place of the register.
    bool ODEnabled = false;
    std::string ODServerURL, ODINN, ODGroup, ODCertFileName, ODKeyFileName, ODSignKeyFileName,
        ODKeyName;
    int ODRetryCount = 0, ODRetryTimeout = 0;

    int ItemNameLength = 0, CheckFontNumber = 0, ODFFDVersion = 0;
    bool ODTaxOSN = false, ODTaxUSND = false, ODTaxUSNDMR = false, ODTaxENVD = false,
         ODTaxESN = false, ODTaxPSN = false;
    bool EnableNonFiscalHeader = false, EnableNonFiscalFooter = false;
    int FormatVersion = 0;
    bool DisablePrintReports = false, CheckClock = false;

    // What the service in the cloud says of its register.
    bool ODKKTRetailDelivery = false;
    std::string ODKKTSerialNumber, ODKKTRNM, ODKKTFNSerialNumber;
    bool ODIsOffline = false, ODIsEncrypted = false, ODIsService = false, ODIsExcisable = false,
         ODIsGambling = false, ODIsLottery = false, ODBSOSing = false, ODIsOnline = false,
         ODIsAutomaticPrinter = false, ODIsAutomatic = false, ODIsMarking = false,
         ODIsPawnshop = false, ODIsAssurance = false;
    std::string ODAutomaticNumber, ODSaleAddress, ODSaleLocation;

    // A register that is reached by its address in the web, not through the main object.
    bool KgKKTEnabled = false;
    std::string KgKKTUrl;

    bool UseRepeatDocument = false;
    int TimeZone = 0;
};

// What the value array of standard 1.0 holds.
struct T1CDriverParams {
    int Port = 0, Speed = 0;
    std::string UserPassword, AdminPassword;
    int Timeout = 0;
    std::string SerialNumber;
    std::array<float, 4> Tax = {};
    bool CloseSession = false, EnableLog = false;
    std::string LogPath;
    std::array<std::string, 3> PayNames;
    bool PrintLogo = false;
    int LogoSize = 0;
    int ConnectionType = 0;
    std::string ComputerName, IPAddress;
    int TCPPort = 0, ProtocolType = 0;
    bool BufferStrings = false;
    int BarcodeFirstLine = 0, QRCodeHeight = 0;
};

[[noreturn]] void RefuseParameter(std::string_view name);

// The register's code of a serial speed; raises for a speed that it has not.
int SpeedToBaudrate(int speed);

}  // namespace talvex
