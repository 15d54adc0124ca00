// What the marking-code bridge publishes of one register, and what the driver keeps of it so that a
// question of the bridge costs the register little time.
#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>

#include <talvex/automation.h>

namespace talvex {

struct TEcrInfo {
    std::string ecrSerial, ecrRegNumber, ecrInn, fnSerial, fnVersion, fnValidityDate;
    std::int32_t fnFiscalDocumentNumber = 0;
    std::int32_t fnFiscalDocumentCount = 0;  // what is left of the storage's five years
    std::int32_t fnFreeMemory = 0;           // and of its 30 days without the data operator
    std::string modelName, ecrFwVersion, hessumVersion, developer, manufacturer;
    std::string shiftState;   // "opened", "expired" or "closed"
    std::string ecrDateTime;  // "2026-12-25 14:07:09"

    // When the register told this, by its own clock and by one that nobody sets.
    using Clock = std::chrono::steady_clock;
    DATE deviceTime = 0;
    Clock::time_point lastupdate{};

    void UpdateECRDateTime();  // for the time that has passed since
};

// Texts that a register never changes are read once, what its work changes every two minutes.
struct EcrInfoCache {
    using Clock = std::chrono::steady_clock;

    std::optional<std::string> serial, storageSerial, registrationNumber, expiry, storageVersion;
    std::string inn;
    std::int32_t documentNumber = 0, fiveYears = 0, thirtyDays = 0;
    std::optional<Clock::time_point> read;  // the values of the two lines above
};

}  // namespace talvex
