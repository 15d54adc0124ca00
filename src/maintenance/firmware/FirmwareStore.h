// Firmware that was fetched from somewhere, as it lies on the disk: complete, and with a small
// record beside it of whom it was fetched for. Firmware without one was put there by hand.
// Failures are exceptions. Any thread, and any program, may call.
#pragma once

#include <stop_token>
#include <string>
#include <string_view>

#include <talvex/automation.h>

#include "platform/Files.h"
#include "platform/FunctionRef.h"

namespace talvex {

// What decides on the firmware that a register gets.
struct TUpdatedRegister {
    std::string Serial;
    DATE FirmwareDate = 0;
    bool WithKeys = true;

    bool operator==(const TUpdatedRegister&) const = default;
};

// By the setting of its table 23, row 1, field 11.
bool IsWithKeys(std::string_view field);

std::string_view FirmwareFileName(bool withKeys);
std::string DateFolderName(DATE date);  // "20210314"
std::string ShortDate(DATE date);       // "14.03.2021"

Path GetFirmwarePath();  // the folder of all that is fetched

inline constexpr std::size_t LargestFirmware = 64 << 20;  // no register has so much memory

// Such as the login page of a guest network. In firmware there are zeros at least.
bool IsText(ByteView data);

struct TFirmwareOrigin {
    std::string Source;
    std::string Serial;  // of the register
};

// Fetches a file that lies two folders below the one that all programs of this user share, where
// only one of them fetches at a time. False: it is there already, complete and of this origin. That
// counts for a day, since a source may mend what it offers.
bool FetchFirmware(const Path& file, const TFirmwareOrigin& origin, const std::stop_token& stop,
                   FunctionRef<void(IncomingFile&)> fetch);

void CheckAborted(const std::stop_token& stop);  // throws when one was requested

}  // namespace talvex
