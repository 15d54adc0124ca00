/*
 * Plays the register's side of a protocol with CRC-guarded frames that are told apart by their
 * length alone, without escaping. The loop answers a select byte at once; a start byte leads
 * through `readFrame` to the device and back out through `frameOf`. Nothing is remembered between
 * frames: the answer repeats the host's number, and a command sent twice is executed twice.
 */
#include "emulator/Protocols.h"

namespace emulator {

namespace {

constexpr int select = 0x90, selected = 0x91, start = 0x82;

// What the host's frame holds from the channel on; empty when a part of it is missing or damaged.
Bytes readFrame(Line& line, Bytes& heard) {
    Bytes frame;
    // Four bytes come first: channel, number and the length, low byte before high. The fourth one
    // settles the full size: a command of 3 bytes gives 4 + 3 + 2 = 9.
    for (std::size_t size = 4; frame.size() < size;) {
        const int byte = line.read(patience);
        if (byte < 0) return {};
        heard.push_back(static_cast<std::uint8_t>(byte));
        frame.push_back(heard.back());
        if (frame.size() == 4) size = 4 + frame[2] + 256 * frame[3] + 2;
    }
    const Bytes covered(frame.begin(), frame.end() - 2);
    const bool good = crc16(covered, 0x8005) == frame.end()[-2] + 256u * frame.end()[-1];
    return good ? covered : Bytes();
}

// The start byte is put in front last, because the CRC does not cover it. The number keeps its low
// eight bits, so 255 and one more becomes 0.
Bytes frameOf(int number, const Bytes& data) {
    Bytes frame = {0x00, static_cast<std::uint8_t>(number)};
    appendWord(frame, data.size());
    frame.insert(frame.end(), data.begin(), data.end());
    appendWord(frame, crc16(frame, 0x8005));
    frame.insert(frame.begin(), start);
    return frame;
}

}  // namespace

void speakThirdProtocol(Line& line, Register& device) {
    for (;;) {
        const int first = line.read(patience);
        if (first == Line::gone) return;
        if (first == Line::nothing) continue;
        Bytes heard = {static_cast<std::uint8_t>(first)};
        const Bytes frame = first == start ? readFrame(line, heard) : Bytes();
        line.heard(heard);
        if (device.silent()) continue;
        if (first == select) line.write({selected});
        // Stops here for single bytes, damaged frames, and intact ones that hold no command.
        if (frame.size() <= 4) continue;
        const Bytes command(frame.begin() + 4, frame.end());
        const Mishap mishap = device.takeMishap(command);
        if (mishap.fault == Fault::Deaf) continue;
        const int number = frame[1] + (mishap.fault == Fault::Misnumber ? mishap.amount : 0);
        sendAnswer(line, frameOf(number, device.execute(command)), mishap);
    }
}

}  // namespace emulator
