/*
 * Converts between the register's compact codes and the values that the driver works with: baud
 * rates, time-outs, TCP ports, time zones and models. The functions share no state and signal an
 * unknown input by an empty text or 0, except for the line width, which has a default.
 */
#include "foundation/Vocabulary.h"

#include <iterator>

#include "foundation/BinUtils.h"

namespace talvex {

std::string_view BaudRateToStr(int index) {
    constexpr std::string_view rates[] = {"2400",  "4800",   "9600",   "19200",  "38400",
                                          "57600", "115200", "230400", "460800", "921600"};
    return index >= 0 && index < static_cast<int>(std::size(rates)) ? rates[index] : "";
}

int ByteToTimeout(std::uint8_t value) {
    if (value <= 150) return value;
    // 151 to 249 stand for 300 ms to 15 s, and 250 to 255 for 30 s to 105 s: 151 gives 2 * 150,
    // 250 gives 2 * 15000.
    return value < 250 ? (value - 149) * 150 : (value - 248) * 15'000;
}

std::uint8_t TimeoutToByte(int timeout) {
    // The inverse of the steps above: 300 / 150 + 149 is 151, and 15000 ms gives 249, the last
    // byte of this step. Values between two steps are rounded.
    if (timeout > 150 && timeout <= 15'000)
        return static_cast<std::uint8_t>(Round2(timeout / 150.0) + 149);
    if (timeout > 15'000 && timeout <= 105'000)
        return static_cast<std::uint8_t>(Round2(timeout / 15'000.0) + 248);
    return static_cast<std::uint8_t>(timeout);
}

std::uint16_t DecodeTCPPort(std::uint8_t value) {
    // The two middle digits are always 0 and 3: 0x12 becomes 0x1032. Only ports of that form
    // survive both ways; 7778, which is 0x1E62, is encoded as 0x12 and comes back as 0x1032.
    return static_cast<std::uint16_t>((value & 0xF0) << 8 | 0x30 | (value & 0x0F));
}

std::uint8_t EncodeTCPPort(std::uint16_t port) {
    return static_cast<std::uint8_t>(port >> 12 << 4 | (port & 0x0F));
}

int TimeZoneNumber(int minutesEast) {
    constexpr int last = 11;
    // 180 minutes give 2; 330 are no whole number of hours and give 0, which the range check below
    // keeps as "none".
    const int number = minutesEast % 60 == 0 ? minutesEast / 60 - 1 : 0;
    return number >= 1 && number <= last ? number : 0;
}

int MetricsToModel(int UModel, int UMajorType, int UMinorType, int UMajorProtocolVersion,
                   int UMinorProtocolVersion) {
    if (UMinorType != 0) return 0;
    if (UMajorType == 5) return UModel == 0 ? 16 : 0;
    if (UMajorType != 0) return 0;
    // Indexed by UModel, less 19 or 248 for the other two tables. A 0 inside marks a number
    // without a model, such as 13 or 251; first[0] is not read, since protocol version decides for
    // UModel 0.
    constexpr std::uint8_t first[] = {0, 3, 4, 5, 6, 7, 9, 10, 12, 13, 15, 8, 14, 0, 11};
    constexpr std::uint8_t later[] = {22, 21, 23, 24, 25, 26, 27, 28};
    constexpr std::uint8_t last[] = {20, 19, 17, 0, 18};
    if (UModel == 0) return UMajorProtocolVersion == 1 && UMinorProtocolVersion >= 4 ? 2 : 1;
    if (UModel > 0 && UModel <= 14) return first[UModel];
    if (UModel >= 19 && UModel <= 26) return later[UModel - 19];
    if (UModel >= 248 && UModel <= 252) return last[UModel - 248];
    return 0;
}

int ModelToDataSize(int model) {
    switch (model) {
        case 22:
            return 19;
        case 5:
            return 20;
        case 23:
            return 21;
        case 24:
            return 22;
        case 25:
            return 23;
        case 4:
        case 26:
            return 24;
        case 27:
            return 25;
        case 28:
            return 26;
        case 9:
        case 18:
            return 32;
        case 1:
        case 2:
        case 3:
        case 6:
        case 12:
            return 36;
        case 13:
        case 17:
            return 48;
        case 10:
        case 11:
            return 50;
        // Also the width for model 0, the unknown one.
        default:
            return 40;
    }
}

}  // namespace talvex
