// What a Quom update service answers, deciphered.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include <talvex/automation.h>

#include "platform/Bytes.h"

namespace talvex {

// What an answer did not say is missing.
struct TQuomAnswerRec {
    std::int64_t ErrorCode = 0;
    std::int64_t FlagsServer = 0;
    std::int64_t KKMDocNumber = 0;
    std::optional<DATE> FirmwareVersion;  // when it was built
    std::optional<std::int64_t> PartCount;
    std::optional<std::int64_t> PartNumber;
    Bytes FirmwareData;  // of this part
};

TQuomAnswerRec ParseQuomTLV(ByteView data);  // throws for what is too short to say anything

std::string QuomErrorToStr(std::int64_t code);

}  // namespace talvex
