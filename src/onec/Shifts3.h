// Shifts, reports, cash and text documents as 1C:Enterprise asks for them by its standards 3.x.
#pragma once

#include <string>
#include <string_view>

#include "onec/Device1C.h"
#include "platform/Date.h"

namespace talvex::standard3 {

// Each answers with the state that the register is in afterwards.
void OpenShift(TDevice1C& device, std::string_view InputParameters, std::string& OutputParameters);
void CloseShift(TDevice1C& device, std::string_view InputParameters, std::string& OutputParameters);
void ReportCurrentStatusOfSettlements(TDevice1C& device, std::string_view InputParameters,
                                      std::string& OutputParameters);
void GetCurrentStatus(TDevice1C& device, std::string_view InputParameters,
                      std::string& OutputParameters);

void PrintXReport(TDevice1C& device, std::string_view InputParameters);

// A negative sum is taken out.
void CashInOutcome(TDevice1C& device, std::string_view InputParameters, double Amount);

void PrintTextDocument(TDevice1C& device, std::string_view DocumentPackage);

// A shift begins with the right time, as far as the register is less than a day off.
void CheckClock(TDevice1C& device, const DateTime& now);

}  // namespace talvex::standard3
