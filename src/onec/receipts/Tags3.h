// What a receipt of 1C's standards 3.x says of its seller, customer and goods besides the commands
// that make it. Which of it goes depends on the format of the register's documents.
#pragma once

#include "fiscaldata/Positions1C3.h"
#include "onec/device/Device1C.h"

namespace talvex::standard3 {

void SendTags32(TDevice1C& device, const TPositions1C3& receipt, bool IsCorrection);

// With the line that was just registered; some registers want them ahead of it.
void BindTags(TDevice1C& device, const TFiscalString32& line);

}  // namespace talvex::standard3
