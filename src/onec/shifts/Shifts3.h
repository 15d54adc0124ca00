// Shifts, reports, cash and text documents as 1C:Enterprise asks for them by its standards 3.x.
#pragma once

#include <string>
#include <string_view>

#include "fiscaldata/Positions1C3.h"
#include "onec/device/Device1C.h"
#include "platform/Date.h"

namespace talvex::standard3 {

// What somebody has left open keeps the register from making a document.
void CancelCheckIfOpened(TDevice1C& device);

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
void PrintTextOrBarcode(TDevice1C& device, const TPosition1C3& position);  // leaves goods alone

// A shift begins with the right time, as far as the register is less than a day off.
void CheckClock(TDevice1C& device, const DateTime& now);

}  // namespace talvex::standard3
