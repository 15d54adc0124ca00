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

// What the marking server says of the goods, in the tags of its answer; nothing when it says
// nothing. Raises when they cannot be read.
std::optional<int> LoadStatusInfo(ByteView tags);

// What the last check found, until 1C asks for it and decides.
struct TProcessingKMResult {
    int RequestStatus = 0;  // 2 when the marking server has said nothing
    std::string GUID;       // of the request
    bool Res = false;
    int ResultCode = 0;
    std::optional<int> StatusInfo;  // the server's answer on the state of the goods
    int HandleCode = 0;
    bool isOSU = false;    // the code was only announced
    int MarkingType2 = 0;  // as the register has recognised it

    std::string ToXML() const {
        return ProcessingKMResultToXML(GUID, Res, ResultCode, StatusInfo, HandleCode);
    }
};

}  // namespace talvex::standard3
