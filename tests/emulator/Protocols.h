// The register's side of each frame protocol, until the host has gone.
#pragma once

#include "emulator/Register.h"

namespace emulator {

void speakStandardProtocol(Line& line, Register& device);
void speakSecondProtocol(Line& line, Register& device);  // 2.0
void speakThirdProtocol(Line& line, Register& device);   // 3.0
void babble(Line& line, Register& device);

inline constexpr int patience = 100;  // ms that the register waits for the rest of a frame

// Sends an answer's frame, spoilt as the mishap wants.
void sendAnswer(Line& line, Bytes frame, const Mishap& mishap);

// CRC-16 as the numbered protocols use it: highest bit first, starting from all ones, low byte
// first in the frame.
unsigned crc16(const Bytes& bytes, unsigned polynomial);
void appendWord(Bytes& bytes, std::size_t word);

}  // namespace emulator
