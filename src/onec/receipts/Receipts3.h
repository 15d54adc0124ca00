// Sales and corrections that 1C:Enterprise hands over whole by its standards 3.x, made by the
// register or by the cloud service, and their copies. 1C books a sale by the answer alone.
#pragma once

#include <string>
#include <string_view>

#include "onec/device/Device1C.h"

namespace talvex::standard3 {

// A failure means that there is no such receipt, or that nobody knows: the same package then gets
// the one that was made, if it was.
void ProcessCheck(TDevice1C& device, bool Electronically, std::string_view CheckPackage,
                  std::string& DocumentOutputParameters);
void ProcessCorrectionCheck(TDevice1C& device, bool Electronically, std::string_view CheckPackage,
                            std::string& DocumentOutputParameters);

void PrintCheckCopy(TDevice1C& device, std::string_view DocumentNumber);

}  // namespace talvex::standard3
