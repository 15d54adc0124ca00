/*
 * Judges by a command's first bytes which bytes of its frame, and whether its answer, may go into
 * the log. withoutSecrets() first asks carriesKey() and cuts the frame short if it says yes;
 * otherwise it marks the bytes that secretOf() points to and whatever lies behind the command.
 * asksForSecrets() does the same job for the answer. Nothing is kept between calls.
 */
#include "link/CommandMask.h"

#include <algorithm>

#include "foundation/DeviceValues.h"

namespace talvex {

namespace {

struct Secret {
    std::size_t position = 0;  // in the command
    std::size_t length = 0;
};

// Commands that read or write a table's field have the table behind the password, and the value
// behind table, row and field.
constexpr std::uint8_t readField = 0x1F, writeField = 0x1E;
// The code is byte 0 and the password bytes 1 to 4, which puts the table at 5.
constexpr std::size_t tablePosition = 5, valuePosition = 9;

bool isForPasswordTable(ByteView command, std::uint8_t code) {
    return command.size() > tablePosition && command[0] == code &&
           command[tablePosition] == table::Passwords;
}

Secret secretOf(ByteView command) {
    if (command.empty()) return {};
    // -1 matches no second byte, so a lone FF falls to the general case and withoutSecrets() clips
    // the range to the frame.
    const int second = command.size() > 1 ? command[1] : -1;
    switch (command[0]) {
        case 0xFF: {
            const bool without = second == 0x16 || (second >= 0x50 && second <= 0x53);
            return without ? Secret{} : Secret{2, 4};
        }
        case 0x0D:
        case 0x65:
        case 0xF3:
            return {1, 8};  // the present password and a new one
        case 0xEC:
            return {1, 7};  // the password and an activation code
        case 0x16:
        case 0x61:
        case 0x6B:
        case 0xF7:
        case 0xFC:
        case 0xFE:
            return {};
        // A code that is not listed counts as having a password behind it, so a new command
        // without one needs a case above or four harmless bytes are hidden.
        default:
            return {1, 4};
    }
}

}  // namespace

LoggedFrame withoutSecrets(ByteView frame, std::size_t start, std::size_t length) {
    const ByteView command = frame.subspan(start, length);
    // carriesKey() has checked that there are two bytes, so the cut stays inside the frame. Even
    // the key's length is left out.
    if (carriesKey(command)) return {frame.first(start + 2), {}};

    LoggedFrame logged = {frame, std::vector<bool>(frame.size())};
    const Secret secret = secretOf(command);
    if (secret.length == 0) return logged;
    // With start 2 and a five-byte command of code 10 in an eight-byte frame, bytes 3 to 6 are
    // hidden here and the checksum, byte 7, below. The limits matter for commands shorter than
    // their secret.
    const std::size_t begin = std::min(start + secret.position, frame.size());
    const std::size_t end = std::min(begin + secret.length, frame.size());
    std::fill(logged.hidden.begin() + begin, logged.hidden.begin() + end, true);
    const bool writesPassword = isForPasswordTable(command, writeField);
    // For a write to the password table hiding starts at the value already, so table, row and
    // field stay readable.
    const std::size_t rest = start + (writesPassword ? std::min(valuePosition, length) : length);
    std::fill(logged.hidden.begin() + rest, logged.hidden.end(), true);
    return logged;
}

bool carriesKey(ByteView command) {
    constexpr std::uint8_t scanner = 0x0C, reset = 0xE8, write = 0xE9;
    return command.size() > 1 && command[0] == 0xFE &&
           (command[1] == scanner || command[1] == reset || command[1] == write);
}

bool asksForPlainData(ByteView command) {
    return command.size() > 1 && command[0] == 0xFF && command[1] == 0xF1;
}

bool asksForSecrets(ByteView command) {
    if (command.empty()) return false;
    switch (command[0]) {
        case 0x69:  // fiscalization parameters, the tax inspector's password among them
        case 0xEA:  // an activation code
            return true;
        case 0xFF:
            // a payment token
            return asksForPlainData(command) || (command.size() > 1 && command[1] == 0x53);
        default:
            return isForPasswordTable(command, readField);
    }
}

}  // namespace talvex
