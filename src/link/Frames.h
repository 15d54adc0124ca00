// The frames of the three protocols, as functions over bytes that know nothing of lines, time-outs
// or numbers already used. A decoder takes what has come so far, from any peer, in any state.
#pragma once

#include <cstddef>

#include "platform/Bytes.h"

namespace talvex {

inline constexpr std::uint8_t FrameStart = 0x02, FrameStart2 = 0x8F, FrameStart3 = 0x82;

// While something is missing, nothing else in it holds.
struct Frame {
    std::size_t missing = 0;  // at least so many bytes are still to come
    bool valid = false;       // whole and undamaged
    bool badEscape = false;   // damaged so that a pair of the data has no meaning
    std::uint16_t number = 0;
    std::uint16_t checksum = 0;  // as received
    std::uint16_t expected = 0;  // over what was received
    Bytes data;
};

// Standard: start byte, length, data, XOR of length and data. Plain transfer has length and data
// only.
inline constexpr std::size_t LongestCommand = 0xFF;
std::uint8_t checksum(ByteView data);
Bytes encodeFrame(ByteView data);
Bytes encodePlainFrame(ByteView data);
Frame decodeFrame(ByteView received);
Frame decodePlainFrame(ByteView received);

// 2.0: start byte, then the body in which the start byte and the escape byte are replaced by pairs.
// No data at all makes the frame that asks for the register's number. A start byte begins a frame
// wherever it stands, so the last one counts.
inline constexpr std::size_t LongestCommand2 = 0xFFFF - 2;
inline constexpr std::size_t DataInBody2 = 4;
Bytes encodeBody2(std::uint16_t number, ByteView data);
void appendStuffed(Bytes& frame, std::uint8_t byte);
Bytes encodeFrame2(ByteView body);
Frame decodeFrame2(ByteView received);

// 3.0: start byte, channel, number, length, data, checksum.
inline constexpr std::size_t LongestCommand3 = 0xFFFF;
inline constexpr std::size_t DataInFrame3 = 5;
Bytes encodeFrame3(std::uint8_t number, ByteView data);
Frame decodeFrame3(ByteView received, std::uint8_t number);  // only this number is valid

}  // namespace talvex
