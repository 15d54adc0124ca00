#include "link/LogicDevice.h"

#include <variant>

#include "foundation/Log.h"
#include "foundation/Secrets.h"
#include "foundation/Texts.h"
#include "platform/Machine.h"

namespace talvex {

namespace {

const TLogger logger("TLogicDevice");

using Params = TLogicDeviceParams;

struct StoredField {
    const char* name;
    std::variant<std::int32_t Params::*, bool Params::*, std::string Params::*> field;
};

// Besides these a device's key holds its number. The names and types are fixed: the marking-code
// bridge reads them too.
const StoredField storedFields[] = {
    {"Name", &Params::FLDName},
    {"TCPPort", &Params::FLDTCPPort},
    {"IPAddress", &Params::FLDIPAddress},
    {"Timeout", &Params::FLDTimeout},
    {"Baudrate", &Params::FLDBaudRate},
    {"ComputerName", &Params::FLDComputerName},
    {"ComNumber", &Params::FLDComNumber},
    {"ConnectionType", &Params::FLDConnectionType},
    {"UseIPAddress", &Params::FLDUseIPAddress},
    {"EscapeIP", &Params::FLDEscapeIP},
    {"EscapePort", &Params::FLDEscapePort},
    {"EscapeTimeout", &Params::FLDEscapeTimeout},
    {"SysAdminPassword", &Params::FLDSysAdminPassword},
    {"ProtocolType", &Params::FLDProtocolType},
};

template <class Type>
using Stored = std::conditional_t<std::is_same_v<Type, bool>, std::int32_t, Type>;

}  // namespace

TLogicDevice::TLogicDevice(std::int32_t number) {
    FLDNumber = number;
    FLDName = GetRes(text::DeviceNumber) + std::to_string(number);
    FLDTCPPort = 1002;
    FLDEscapeIP = "127.0.0.1";
    FLDTimeout = 300;
    FLDBaudRate = 1;
    FLDComNumber = 1;
    FLDEscapePort = 1000;
    FLDComputerName = GetCompName();
    FLDEscapeTimeout = 1000;
    FLDSysAdminPassword = DefaultSysPassword;
    FLDTaxPassword = DefaultTaxPassword;
    FLD1CUserPassword = DefaultOperatorPassword;
    FLD1CAdminPassword = DefaultSysPassword;
    FLD1CNonFiscalCheckNumber = 1;
    FLD1CLineLength = 40;
    FLD1CPayNames = {"ПЛАТ. КАРТОЙ", "КРЕДИТОМ"};
}

void TLogicDevice::LoadParams(const SettingsKey& key) {
    logger.Debug("LoadParams");
    for (const auto& [name, field] : storedFields) {
        if (!key.values.contains(name)) continue;
        const auto load = [&]<class Type>(Type Params::*member) {
            const auto value = key.get<Stored<Type>>(name);
            if (value) this->*member = static_cast<Type>(*value);
            return value.has_value();
        };
        if (!std::visit(load, field)) logger.Error("LoadParams: {} has a wrong type", name);
    }
}

void TLogicDevice::SaveParams(SettingsKey& key) const {
    key.values["Number"] = FLDNumber;
    for (const auto& [name, field] : storedFields)
        std::visit(
            [&]<class Type>(Type Params::*member) {
                key.values[name] = static_cast<Stored<Type>>(this->*member);
            },
            field);
}

}  // namespace talvex
