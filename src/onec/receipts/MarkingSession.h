// Marking codes of standard 2.2: they are checked by the register while the receipt that will sell
// them is open already. That receipt is the one of the next sale. No member of the 2.2 object
// reaches these yet.
#pragma once

#include <string>
#include <string_view>

#include "onec/device/Device1C.h"

namespace talvex::marking1c {

void OpenSessionRegistrationKM(TDevice1C& device, std::string_view Parameters);
void ExecuteCheckKM(TDevice1C& device, std::string_view ControlMarks, std::string& CheckResults);
void CloseSessionRegistrationKM(TDevice1C& device);  // the sale ends it

}  // namespace talvex::marking1c
