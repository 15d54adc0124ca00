/*
 * Holds what the frame protocols have in common: sending an answer with its mishap, the checksum
 * and the order of bytes in a word, besides a partner that only babbles.
 */
#include "emulator/Protocols.h"

#include <algorithm>
#include <chrono>

namespace emulator {

void sendAnswer(Line& line, Bytes frame, const Mishap& mishap) {
    const std::size_t size = frame.size(), amount = mishap.amount;
    switch (mishap.fault) {
        case Fault::LoseAnswer:
        case Fault::Restart:
            return;
        case Fault::Vanish:
            // With an amount of 0 the connection stays open but silent.
            if (amount != 0) line.cut();
            return;
        case Fault::Late:
            std::this_thread::sleep_for(std::chrono::milliseconds(mishap.amount));
            break;
        case Fault::Damage:
            frame.at(std::min(amount, size - 1)) ^= 0x5A;
            break;
        case Fault::Cut:
            frame.resize(std::min(amount, size));
            break;
        default:
            break;
    }
    line.write(frame);
    if (mishap.fault == Fault::Twice) line.write(frame);
    // The shortened frame has already gone out, so the host sees its beginning and then the end of
    // the connection.
    if (mishap.fault == Fault::Cut) line.cut();
}

void babble(Line& line, Register&) {
    while (line.read(1) != Line::gone) line.write({0x05});
}

// Compares the top bit with each message bit and applies the polynomial when they differ. A first
// bit of 1 gives 0xFFFE, a first bit of 0 gives 0xFFFE combined with the polynomial.
unsigned crc16(const Bytes& bytes, unsigned polynomial) {
    unsigned crc = 0xFFFF;
    for (const std::uint8_t byte : bytes)
        for (int bit = 7; bit >= 0; --bit) {
            const bool carry = ((crc >> 15) ^ (byte >> bit)) & 1;
            crc = (crc << 1) & 0xFFFF;
            if (carry) crc ^= polynomial;
        }
    return crc;
}

void appendWord(Bytes& bytes, std::size_t word) {
    bytes.push_back(word % 256);
    bytes.push_back(word / 256 % 256);
}

}  // namespace emulator
