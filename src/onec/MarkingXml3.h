// The marking-code checks of 1C's standards 3.x: its request, and the answers that it reads.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/Bytes.h"

namespace talvex::standard3 {

struct TRequestKM {
    std::string GUID;
    bool WaitForResult = false;
    Bytes MarkingCode;
    std::int32_t PlannedStatus = 0;
    bool HasQuantity = false;
    double Quantity = 0;
    bool HasMeasureOfQuantity = false;
    std::int32_t MeasureOfQuantity = 0;
    bool FractionalQuantity = false;
    std::int32_t Numerator = 0;
    std::int32_t Denominator = 0;
    bool NotSendToServer = false;
};

TRequestKM LoadRequestKM(std::string_view xml);  // raises std::runtime_error

std::string RequestKMResultToXML(bool checking, bool checkingResult);
std::string ProcessingKMResultToXML(const std::string& guid, bool result, int resultCode,
                                    std::optional<int> statusInfo, int handleCode);

}  // namespace talvex::standard3
