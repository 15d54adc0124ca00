// A logical device: a numbered, named profile of how to reach one register, and a few values that
// are kept beside it while the driver object lives.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>

#include "platform/SettingsStore.h"

namespace talvex {

// The values of one device. The list of devices has a set of them too, through which a host reads
// and writes.
struct TLogicDeviceParams {
    std::string FLDName;
    std::int32_t FLDNumber = 0;
    std::int32_t FLDTCPPort = 0;
    std::string FLDEscapeIP;
    std::int32_t FLDTimeout = 0;   // ms
    std::int32_t FLDBaudRate = 0;  // index into the table of rates
    std::string FLDIPAddress;
    std::int32_t FLDComNumber = 0;
    std::int32_t FLDEscapePort = 0;
    std::string FLDComputerName;
    bool FLDUseIPAddress = false;
    std::int32_t FLDEscapeTimeout = 0;  // ms
    std::int32_t FLDConnectionType = 0;
    std::int32_t FLDSysAdminPassword = 0;
    std::int32_t FLDProtocolType = 0;

    // These are not stored.
    std::int32_t FLDCharLineLength = 0;  // 0 until the driver has worked it out
    std::int32_t FLDTaxPassword = 0;
    bool FLDIsEnteredTaxPassword = false;
    std::int32_t FLD1CUserPassword = 0;
    std::int32_t FLD1CAdminPassword = 0;
    bool FLD1CIsFiscalCheck = false;
    bool FLD1CIsReturnCheck = false;
    bool FLD1CIsOpenedCheck = false;
    std::array<std::int32_t, 4> FLD1CTax{};
    bool FLD1CCloseSession = false;
    std::int32_t FLD1CNonFiscalCheckNumber = 0;  // of the next one
    std::string FLD1CSerialNumber;
    std::int32_t FLD1CLineLength = 0;
    bool FLD1CTaxProgrammed = false;
    std::array<std::string, 3> FLD1CPayNames;
    bool FLD1CPayProgrammed = false;
    bool FLD1CCapOpenCheck = false;
    bool FLD1CCapGetShortECRStatus = false;
    bool FLD1CPrintLogo = false;
    std::int32_t FLD1CLogoSize = 0;
};

class TLogicDevice : public TLogicDeviceParams {
  public:
    explicit TLogicDevice(std::int32_t number);  // with the values of a new device

    // All but the number, which only the list can judge. A value of a wrong type leaves the field
    // as it is.
    void LoadParams(const SettingsKey& key);
    void SaveParams(SettingsKey& key) const;

    // Where the device is stored, and what its key held when this process last saw it; nothing when
    // it never was.
    SettingsRoot FRootKey = SettingsRoot::User;
    std::optional<SettingsKey> stored;
    bool isChanged = false;  // since then
};

}  // namespace talvex
