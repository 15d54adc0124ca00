// The registration of a register as 1C:Enterprise reads and makes it by its standards 3.x.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "onec/device/Device1C.h"
#include "onec/documents/Documents3.h"

namespace talvex::standard3 {

// What a register is registered for. The same names go to 1C and come from it.
struct TTableParametersRec {
    std::string KKTNumber, KKTSerialNumber, FirmwareVersion;
    bool Fiscal = false;
    std::string FFDVersionFN, FFDVersionKKT, FNSerialNumber;
    std::string DocumentNumber = "0";  // of the last registration
    DATE DateTime = noTime;
    std::string CompanyName, INN, SaleAddress, SaleLocation;
    std::string TaxationSystems, AgentTypes;  // "0,2"
    bool IsOffline = false, IsEncrypted = false, IsService = false, IsExcisable = false,
         IsGambling = false, IsLottery = false, BSOSing = false, IsOnlineOnly = false,
         IsAutomaticPrinter = false, IsAutomatic = false;
    std::string AutomaticNumber, OFDCompany, OFDCompanyINN, FNSURL, SenderEmail;
    bool IsOnline = false, IsMarking = false, IsPawnshop = false, IsAssurance = false,
         IsVendingMachine = false, IsCateringServices = false, IsWholesaleTrade = false,
         TSPIoTPresent = false;

    // Only from 1C.
    std::string CashierName, CashierINN;
    std::int32_t RegistrationReasonCode = 0;
    std::string RegistrationLabelCodes;  // "2,5"
};

void GetDataKKT(TDevice1C& device, std::string& TableParametersKKT);

// 1 registers the register, 2 changes its registration, 3 closes its fiscal storage. Others succeed
// without effect.
void OperationFN(TDevice1C& device, int OperationType, std::string_view ParametersFiscal);

}  // namespace talvex::standard3
