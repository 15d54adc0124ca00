#include "commands/SettingsTable.h"

#include <functional>
#include <optional>
#include <type_traits>

#include "commands/FiscalPrinter.h"
#include "foundation/AES.h"
#include "foundation/Log.h"
#include "foundation/LogFileName.h"
#include "platform/Machine.h"

namespace talvex {

namespace {

using Driver = TFiscalPrinter;
using Link = TConnectionParams;
using Log = TLogFile;

template <class Type, class Owner>
Owner& ownerOf(TFiscalPrinter& printer, Type Owner::*) {
    if constexpr (std::is_same_v<Owner, Link>) {
        return printer.ConnectionParams();
    } else if constexpr (std::is_same_v<Owner, Log>) {
        return Logger();
    } else if constexpr (std::is_base_of_v<Owner, TLogicDevices>) {
        return printer.Devices();
    } else {
        return printer;
    }
}

template <class Value>
SettingsValue toStored(const Value& value) {
    if constexpr (std::is_arithmetic_v<Value>) {
        return static_cast<std::int32_t>(value);
    } else {
        return std::string(value);
    }
}

template <class Value>
SettingsValue toStored(const Shared<Value>& value) {
    return toStored(static_cast<Value>(value));
}

// Throws when the stored value is of another type.
template <class Value>
Value fromStored(const SettingsValue& stored) {
    if constexpr (std::is_same_v<Value, bool>) {
        return std::get<std::int32_t>(stored) != 0;
    } else if constexpr (std::is_arithmetic_v<Value>) {
        return static_cast<Value>(std::get<std::int32_t>(stored));
    } else {
        return std::get<std::string>(stored);
    }
}

template <class Value>
Value plain(const Value&);
template <class Value>
Value plain(const Shared<Value>&);

using Default = std::optional<SettingsValue>;

Default defaultOf() { return std::nullopt; }
template <class Value>
Default defaultOf(Value value) {
    return toStored(value);
}

// A setting that is a field. One without a default keeps, when nothing is stored, the value that
// the driver object was created with.
template <auto field, class... Value>
Setting row(std::string_view name, Value... value) {
    return {name, defaultOf(value...),
            [](TFiscalPrinter& printer) { return toStored(ownerOf(printer, field).*field); },
            [](TFiscalPrinter& printer, const SettingsValue& stored) {
                auto& place = ownerOf(printer, field).*field;
                place = fromStored<decltype(plain(place))>(stored);
            }};
}

template <class Owner, class Argument>
std::remove_cvref_t<Argument> argumentOf(void (Owner::*)(Argument));

// A setting that is written by a function, and read by another one or as a field.
template <auto getter, auto setter, class... Value>
requires std::is_member_function_pointer_v<decltype(setter)> Setting row(std::string_view name,
                                                                         Value... value) {
    return {name, defaultOf(value...),
            [](TFiscalPrinter& printer) {
                return toStored(std::invoke(getter, ownerOf(printer, getter)));
            },
            [](TFiscalPrinter& printer, const SettingsValue& stored) {
                std::invoke(setter, ownerOf(printer, setter),
                            fromStored<decltype(argumentOf(setter))>(stored));
            }};
}

// Written for programs that expect it, and never read.
Setting ignored(std::string_view name) {
    return {name, std::nullopt, [](TFiscalPrinter&) { return SettingsValue(0); },
            [](TFiscalPrinter&, const SettingsValue&) {}};
}

Setting secret(Setting setting) {
    setting.secret = true;
    return setting;
}

Setting ofProcess(Setting setting) {
    setting.ofProcess = true;
    return setting;
}

template <auto field>
Setting encrypted(std::string_view name) {
    return {name,
            std::nullopt,
            [](TFiscalPrinter& printer) { return SettingsValue(EncryptPass(printer.*field)); },
            [](TFiscalPrinter& printer, const SettingsValue& stored) {
                printer.*field = DecryptPass(std::get<std::string>(stored));
            },
            true,
            true};
}

}  // namespace

const std::vector<Setting>& driverSettings() {
    static const auto& table = *new std::vector<Setting>{
        ofProcess(row<&Log::Enabled, &Log::SetEnabled>("LogOn", false)),
        ofProcess(row<&Log::FileName, &Log::SetFileName>("ComLogFile", GetDefaultLogFileName())),
        row<&Link::Timeout>("Timeout", 3000),
        row<&Link::PlainTransferMode>("PlainTransferMode", 0),
        row<&Link::TLSMode>("TLSMode", 0),
        row<&Driver::ConnectionTimeout>("ConnectionTimeout", 0),
        row<&Link::TCPConnectionTimeout>("TCPConnectionTimeout", 10000),
        row<&Link::SyncTimeout>("SyncTimeout", 0),
        row<&Link::GetBaudRate, &Driver::SetBaudRate>("BaudRate", 1),
        row<&Link::ComNumber>("ComNumber", 1),
        row<&Link::ProtocolType, &Link::SetProtocolType>("ProtocolType"),
        row<&Link::ComputerName, &Link::SetComputerName>("ComputerName", GetCompName()),
        row<&TLogicDevices::FLDIndex>("CurrentDevice", 0),
        row<&Driver::LockTimeout>("LockTimeout"),
        row<&Link::TCPPort>("TCPPort", 7778),
        row<&Link::IPAddress>("IPAddress", "192.168.1.100"),
        row<&Link::UseIPAddress>("UseIPAddress", true),
        row<&Driver::ConnectionType>("ConnectionType", 0),
        row<&Driver::EscapeIP>("EscapeIP"),
        row<&Driver::EscapePort>("EscapePort"),
        row<&Driver::EscapeTimeout>("EscapeTimeout"),
        secret(row<&Driver::SysAdminPassword>("SysAdminPassword")),
        secret(row<&Driver::ServicePassword>("ServicePassword")),
        row<&Driver::CardPayType>("CardPayType", 2),
        row<&Driver::CardPayEnabled>("CardPayEnabled", false),
        ignored("LogCommands"),
        ignored("LogMethods"),
        row<&Driver::SaleError>("SaleError"),
        row<&Driver::MobilePayEnabled>("MobilePayEnabled", false),
        row<&Driver::PayDepartment>("PayDepartment", 15),
        row<&Driver::ParamsPageIndex>("ParamsPageIndex", 0),
        row<&Driver::RealPayDepartment>("RealPayDepartment", 1),
        row<&Driver::WaitForPrintingDelay>("WaitForPrintingDelay", 300),
        row<&Link::BufferingType>("BufferingType"),
        row<&Link::CommandRetryCount>("CommandRetryCount", 3),
        row<&Driver::FeedAfterCut>("FeedAfterCut", false),
        row<&Driver::FeedLineCount>("FeedLineCount", 3),
        row<&Driver::StatusCommand>("StatusCommand", 0),
        row<&Link::MaxAnsCount, &Link::SetMaxAnsCount>("MaxAnsCount"),
        ofProcess(row<&Log::MaxFileCount, &Log::SetMaxFileCount>("LogMaxFileCount", 10)),
        ofProcess(row<&Log::MaxFileSize, &Log::SetMaxFileSize>("LogMaxFileSize", 10)),
        row<&Driver::CodePage>("CodePage", 1),
        row<&Driver::PrintJournalBeforeZReport>("PrintJournalBeforeZReport", false),
        row<&Driver::TranslationEnabled>("TranslationEnabled", false),
        row<&Driver::ModelIndex>("ModelIndex"),
        row<&Link::AdjustRITimeout>("AdjustRITimeout", false),
        row<&Link::ReconnectPort>("ReconnectPort", false),
        row<&Link::DoNotSendENQ>("DoNotSendENQ", false),
        row<&Driver::SwapBytesMode>("SwapBytesMode", 3),
        row<&Driver::AutoSensorValues>("AutoSensorValues", true),
        row<&Driver::AutoStartSearch>("AutoStartSearch", false),
        row<&Driver::SearchTimeout>("SearchTimeout", 200),
        row<&Link::MaxCmdCount, &Link::SetMaxCmdCount>("MaxCmdCount"),
        row<&Driver::RequestErrorDescription>("RequestErrorDescription", true),
        row<&Driver::OFDEnabled>("OFDEnabled", false),
        row<&Driver::AutoOFDExchange>("AutoOFDExchange"),
        row<&Driver::OFDPollPeriod>("OFDPollPeriod", 30),
        row<&Driver::OFDPort>("OFDPort", 19082),
        row<&Driver::OFDServer>("OFDServer", "127.0.0.1"),
        row<&Driver::AutoOpenSession>("AutoOpenSession", true),
        row<&Driver::GetICSEnabled, &Driver::SetICSEnabled>("ICSEnabled", false),
        row<&Driver::ICSPollPeriod>("ICSPollPeriod", 60),
        row<&Driver::OFDReadTimeout>("OFDReadTimeout", 10000),
        row<&Driver::DelayOnDisconnect>("DelayOnDisconnect"),
        row<&Driver::WrapStrings>("WrapStrings"),
        row<&Driver::AuthKeyStorageType>("AuthKeyStorageType", 0),
        row<&Driver::ItemNameLength>("ItemNameLength", 0),
        row<&Driver::FWUpdateSearchTimeout>("FWUpdateSearchTimeout", 30000),
        row<&Driver::FWUpdDelayAfterReboot>("FWUpdDelayAfterReboot", 10000),
        row<&Driver::FWUpdDelayBeforeSearch>("FWUpdDelayBeforeSearch", 30000),
        row<&Driver::FWUpdDelayBeforeWrite>("FWUpdDelayBeforeWrite", 3000),
        row<&Driver::FWUpdWriteTimeout>("FWUpdWriteTimeout", 20000),
        row<&Driver::FWUpdateFFDParams>("FWUpdateFFDParams", 2),
        row<&Driver::FWUpdateFFDWaitInterval>("FWUpdateFFDWaitInterval", 3),
        row<&Driver::FWUpdPrintStatus>("FWUpdPrintStatus", true),
        row<&Driver::MCScannerAutoSendMCStatus>("MCScannerAutoSendMCStatus"),
        row<&Driver::MCScannerComNumber>("MCScannerComNumber"),
        row<&Driver::BrisvanServerURL>("BrisvanServerURL", "https://sbp.invalid:7000/"),
        row<&Driver::BrisvanUseQRDisplay>("BrisvanUseQRDisplay"),
        row<&Driver::QRDisplayPortNumber>("QRDisplayPortNumber"),
        row<&Driver::BrisvanCashRegisterCode>("BrisvanCashRegisterCode"),
        secret(row<&Driver::SbpLogin>("Brisvan_Sbp_Login")),
        encrypted<&Driver::SbpPassword>("Brisvan_Sbp_Password"),
        row<&Driver::SbpINN>("Brisvan_Sbp_INN"),
        row<&Driver::CorrectDateTimeOnOpenSession>("CorrectDateTimeOnOpenSession", false),
        row<&Driver::FWUpdateSaveCashCounter>("FWUpdateSaveCashCounter"),
        row<&Driver::DisconnectOnIdle>("DisconnectOnIdle", false),
        row<&Driver::DisconnectOnIdleTimeout>("DisconnectOnIdleTimeout", 2000),
        row<&Driver::FTimeZone>("TimeZone"),
        row<&Driver::FAutoSetTimeZone>("SetTZonOpenStage"),
    };
    return table;
}

}  // namespace talvex
