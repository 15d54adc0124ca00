// The registration of a register as 1C:Enterprise reads and makes it by standard 2.2.
#pragma once

#include <string>
#include <string_view>

#include "onec/device/Device1C.h"

namespace talvex::standard22 {

void GetDataKKT(TDevice1C& device, std::string& TableParametersKKT);

// 1 registers the register, 2 changes its registration, 3 closes its fiscal storage. Others succeed
// without effect.
void OperationFN(TDevice1C& device, int OperationType, std::string_view ParametersFiscal);

}  // namespace talvex::standard22
