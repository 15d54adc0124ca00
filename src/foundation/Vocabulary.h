// The register's vocabulary: names that people and the log see for its modes, registers and
// commands, and the encodings of its exchange parameters and type. Every function takes any number.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace talvex {

// The whole mode byte; bit 7 marks a correction receipt.
std::string GetECRModeDescription(int mode);

// `capFN`: the register has a fiscal storage.
std::string GetCashRegisterName(int number, bool capFN);
std::string GetOperRegisterName(int number, bool capFN);

// Two-byte commands are 0xFF01 and above. Unknown ones have no name.
std::string GetCommandName(std::uint16_t code);
int GetCommandTimeout(std::uint16_t code);  // ms, unless the user or the register says otherwise

// The bill acceptor's state.
std::string PollToDescription(int poll1, int poll2);

std::string_view BaudRateToStr(int index);  // "" for an index that the register does not know

// Time-outs in one byte: in steps of 1 ms, then of 150 ms, then of 15 s.
int ByteToTimeout(std::uint8_t value);
std::uint8_t TimeoutToByte(int timeout);

// TCP ports in one byte, which has room for the first and the last hexadecimal digit.
std::uint16_t DecodeTCPPort(std::uint8_t value);
std::uint8_t EncodeTCPPort(std::uint16_t port);

// The register's number of a time zone, from 1 for UTC+2 to 11. It has none for halves of an hour.
int TimeZoneNumber(int minutesEast);  // 0 when it has none

// The driver's model number, 0 when unknown, from what the register says of its type.
int MetricsToModel(int UModel, int UMajorType, int UMinorType, int UMajorProtocolVersion,
                   int UMinorProtocolVersion);
int ModelToDataSize(int model);  // characters in a line

}  // namespace talvex
