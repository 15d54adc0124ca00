// Marked goods by 1C's standards 3.x: the register or the cloud service checks a code before the
// sale, 1C accepts or declines it, and the receipt binds it to its line.
#pragma once

#include <string>
#include <string_view>

#include "onec/device/Device1C.h"

namespace talvex::standard3 {

// Codes that were announced to be sold without a check count until the next session.
void OpenSessionRegistrationKM(TDevice1C& device);
void CloseSessionRegistrationKM(TDevice1C& device);

void RequestKM(TDevice1C& device, std::string_view RequestKM, std::string& RequestKMResult);
void GetProcessingKMResult(TDevice1C& device, std::string& ProcessingKMResult, int& RequestStatus);
void ConfirmKM(TDevice1C& device, std::string_view RequestGUID, int ConfirmationType);

// With the line that was just registered. An empty code binds nothing.
void SendMarkingCode(TDevice1C& device, const Bytes& Code, bool IsOSU = false);

}  // namespace talvex::standard3
