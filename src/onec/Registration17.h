// The registration of a register as 1C:Enterprise reads and makes it by standard 1.7.
#pragma once

#include <string>
#include <string_view>

#include "onec/Device1C.h"

namespace talvex::standard17 {

// What 1C hands over to register with.
struct TFiscalParametersRec {
    std::string KKTNumber, INN;
    int Tax = 0, WorkMode = 0;  // bits
    int ReasonCode = 0;
    std::string OFDOrganizationName, OrganizationName, AddressSettle, OFDVATIN, AutomatNumber;
};
TFiscalParametersRec ParseFiscalParameters(std::string_view xml);

void GetDataKKT(TDevice1C& device, std::string& TableParametersKKT);
void OperationFN(TDevice1C& device, int OperationType, std::string_view CashierName,
                 std::string_view ParametersFiscal);

}  // namespace talvex::standard17
