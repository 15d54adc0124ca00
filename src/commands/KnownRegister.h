// What was learnt of the register on the line. It holds until the driver lets go of that register,
// or another one answers, and is then forgotten as a whole.
#pragma once

#include <map>
#include <utility>

#include "commands/status/EcrInfo.h"
#include "commands/tables/FieldStruct.h"

namespace talvex {

struct KnownRegister {
    bool FGetDeviceMetrics = false, FGetExDeviceMetrics = false, FGetPrinterModel = false;
    bool FGetECRStatus = false;
    int FSummFactor = 0;                                 // 0 until known
    int defaultFont = 0, printStringWidth = 0;           // 0 until asked
    std::map<std::pair<int, int>, TFieldStruct> fields;  // by table and field
    EcrInfoCache info;
    bool isPublished = false;  // to the marking-code bridge, as its status has shown
};

}  // namespace talvex
