// Shifts and reports as 1C:Enterprise asks for them by standard 2.2.
#pragma once

#include <string>
#include <string_view>

#include "onec/device/Device1C.h"

namespace talvex::standard22 {

// The document is the report that the register makes of it.
void OpenShift(TDevice1C& device, std::string_view InputParameters, std::string& OutputParameters,
               int& SessionNumber, int& DocumentNumber);
void CloseShift(TDevice1C& device, std::string_view InputParameters, std::string& OutputParameters,
                int& SessionNumber, int& DocumentNumber);

void ReportCurrentStatusOfSettlements(TDevice1C& device, std::string_view InputParameters,
                                      std::string& OutputParameters);
void PrintXReport(TDevice1C& device, std::string_view InputParameters);

}  // namespace talvex::standard22
