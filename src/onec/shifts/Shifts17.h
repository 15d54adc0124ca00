// Shifts and reports as 1C:Enterprise asks for them by standard 1.7.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/Xml.h"
#include "onec/device/Device1C.h"

namespace talvex::standard17 {

// Documents that the operator does not have yet.
struct Backlog {
    int count = 0;
    std::uint32_t first = 0;
    DATE time = 0;
};
Backlog BacklogOf(const TMainObject& driver);  // after FNGetInfoExchangeStatus
void AddBacklog(pugi::xml_node parameters, const Backlog& backlog);

// The document is the report that the register makes of it.
void OpenShiftFN(TDevice1C& device, std::string_view CashierName, int& SessionNumber,
                 int& DocumentNumber);
void CloseShiftFN(TDevice1C& device, std::string_view CashierName, int& SessionNumber,
                  int& DocumentNumber);

// By the register's mode: 1 for a closed shift, 2 for an open one, 3 for one of more than 24 hours.
int StateOfShift(int mode);
void GetCurrentStatus(TDevice1C& device, int& CheckNumber, int& SessionNumber, int& SessionState,
                      std::string& StatusParameters);

void ReportCurrentStatusOfSettelements(TDevice1C& device);

}  // namespace talvex::standard17
