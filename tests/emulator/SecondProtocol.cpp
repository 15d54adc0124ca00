/*
 * Plays the register's side of a protocol whose frames carry a number and a CRC and mark their
 * start with a byte that appears nowhere else. `run` waits for that byte, `readFrame` undoes the
 * pairs and checks the CRC, and `answer` hands the command to the device, which decides by the
 * number whether to execute it. The reading methods share `heard_`, `frame_` and `begun_`, so one
 * conversation belongs to one thread and one line.
 */
#include <utility>

#include "emulator/Protocols.h"

namespace emulator {

namespace {

constexpr int start = 0x8F, escape = 0x9F;

class Conversation {
  public:
    Conversation(Line& line, Register& device) : line_(line), device_(device) {}

    void run() {
        for (;;) {
            const int first = line_.read(patience);
            if (first == Line::gone) return;
            if (first == Line::nothing) continue;
            heard_ = {static_cast<std::uint8_t>(first)};
            bool whole = false;
            // Each pass clears `begun_` before it reads, so the loop goes round again only if a
            // start byte broke off the frame. `heard_` keeps growing over these attempts and is
            // reported as one piece.
            begun_ = first == start;
            while (std::exchange(begun_, false)) whole = readFrame();
            line_.heard(heard_);
            if (whole && !device_.silent()) answer();
        }
    }

  private:
    // The frame without its start byte and pairs, in `frame_`. False when it is damaged.
    bool readFrame() {
        frame_.clear();
        if (!take(2)) return false;
        // The length counts the number and the data, but neither itself nor the CRC: a command of
        // 3 bytes has length 5, and `frame_` ends with 2 + 5 + 2 = 9 bytes.
        const std::size_t length = frame_[0] + 256 * frame_[1];
        if (!take(length + 2)) return false;
        const Bytes covered(frame_.begin(), frame_.end() - 2);
        return crc16(covered, 0x1021) == frame_.end()[-2] + 256u * frame_.end()[-1];
    }

    bool take(std::size_t count) {
        for (; count > 0; --count) {
            int byte = next();
            // Tested before pairs are decoded, so that a 8F that comes out of 9F 81 counts as data
            // and not as a new frame.
            begun_ = byte == start;  // amid a frame it begins a new one
            if (begun_) return false;
            if (byte == escape) {
                const int second = next();
                if (second != 0x81 && second != 0x83) return false;
                byte = second == 0x81 ? start : escape;
            }
            if (byte < 0) return false;
            frame_.push_back(static_cast<std::uint8_t>(byte));
        }
        return true;
    }

    int next() {
        const int byte = line_.read(patience);
        if (byte >= 0) heard_.push_back(static_cast<std::uint8_t>(byte));
        return byte;
    }

    void answer() {
        // Length 0 leaves just the length and the CRC, four bytes. Nothing is executed, and no
        // mishap is used up.
        if (frame_.size() == 4) {  // asks for the number
            line_.write(frameOf(device_.lastNumber(), {}));
            return;
        }
        const Bytes command(frame_.begin() + 4, frame_.end() - 2);
        const Mishap mishap = device_.takeMishap(command);
        if (mishap.fault == Fault::Deaf) return;
        Bytes data;
        unsigned number = device_.executeOnce(frame_[2] + 256 * frame_[3], command, data);
        // Changed only on the way out; the device's own count stays right.
        if (mishap.fault == Fault::Misnumber) number += mishap.amount;
        sendAnswer(line_, frameOf(number, data), mishap);
    }

    // The CRC is taken over the plain body, and then body and CRC are both escaped. Pairs do not
    // count in the length: a data byte 9F adds one to it but goes out as 9F 83.
    static Bytes frameOf(unsigned number, const Bytes& data) {
        Bytes body;
        appendWord(body, data.size() + 2);
        appendWord(body, number);
        body.insert(body.end(), data.begin(), data.end());
        appendWord(body, crc16(body, 0x1021));
        Bytes frame = {start};
        for (const std::uint8_t byte : body) {
            if (byte == start) {
                frame.insert(frame.end(), {0x9F, 0x81});
            } else if (byte == escape) {
                frame.insert(frame.end(), {0x9F, 0x83});
            } else {
                frame.push_back(byte);
            }
        }
        return frame;
    }

    Line& line_;
    Register& device_;
    Bytes heard_;
    Bytes frame_;
    bool begun_ = false;
};

}  // namespace

void speakSecondProtocol(Line& line, Register& device) { Conversation(line, device).run(); }

}  // namespace emulator
