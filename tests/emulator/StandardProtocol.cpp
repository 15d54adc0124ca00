#include "emulator/StandardProtocol.h"

#include <chrono>

namespace emulator {

namespace {

constexpr int STX = 0x02, ENQ = 0x05, ACK = 0x06, NAK = 0x15;
constexpr int patience = 1000;  // ms that the register waits for the rest of a frame

class Conversation {
  public:
    Conversation(Line& line, Register& device) : line_(line), device_(device) {}

    void run() {
        for (;;) {
            const int first = line_.read(patience);
            if (first == Line::gone) return;
            if (first == Line::nothing) continue;
            const Bytes byte = {static_cast<std::uint8_t>(first)};
            if (plain_ || first == STX) {
                takeFrame(byte);
                continue;
            }
            line_.heard(byte);
            if (device_.silent()) continue;
            if (first == ENQ) {
                line_.write({static_cast<std::uint8_t>(pending_.empty() ? NAK : ACK)});
                if (!pending_.empty()) line_.write(pending_);
            } else if (first == ACK) {
                pending_.clear();
            }
        }
    }

  private:
    void takeFrame(Bytes frame) {
        // Plain frames are length and data; others add the start byte and a checksum.
        if (!plain_) frame.push_back(static_cast<std::uint8_t>(line_.read(patience)));
        const std::size_t length = frame.back();
        std::uint8_t sum = frame.back();
        Bytes command;
        for (std::size_t i = 0; i < length + (plain_ ? 0 : 1); ++i) {
            const int byte = line_.read(patience);
            if (byte < 0) break;
            frame.push_back(static_cast<std::uint8_t>(byte));
            sum ^= frame.back();
            if (i < length) command.push_back(frame.back());
        }
        line_.heard(frame);
        if (device_.silent()) return;
        const bool whole = frame.size() == length + (plain_ ? 1 : 3) && (plain_ || sum == 0);
        if (!whole || command.empty()) {
            if (!plain_) line_.write({NAK});
            return;
        }
        answer(command);
    }

    void answer(const Bytes& command) {
        const auto mishap = device_.takeMishap(command);
        const auto is = [&](Fault fault) { return mishap && mishap->fault == fault; };
        if (is(Fault::Deaf)) return;
        if (!plain_) line_.write({ACK});
        const Bytes data = device_.execute(command);
        if (data.empty()) return;

        const Bytes frame = frameOf(data);
        if (!plain_) pending_ = frame;
        if (command[0] == 0xFE && command.size() > 1 && command[1] == 0x05 && data[1] == 0)
            switchToPlain_ = true;
        if (is(Fault::LoseAnswer)) return;
        if (is(Fault::Late)) std::this_thread::sleep_for(std::chrono::milliseconds(mishap->amount));
        Bytes sent = frame;
        if (is(Fault::Damage)) sent.at(mishap->amount) ^= 0x5A;
        if (is(Fault::Cut)) sent.resize(mishap->amount);
        line_.write(sent);
        if (is(Fault::Twice)) line_.write(sent);
        if (is(Fault::Cut)) line_.cut();
        if (switchToPlain_ && line_.read(patience) == ACK) {
            line_.heard({ACK});
            pending_.clear();
            plain_ = true;
        }
        switchToPlain_ = false;
    }

    Bytes frameOf(const Bytes& data) const {
        Bytes frame;
        if (!plain_) frame.push_back(STX);
        frame.push_back(static_cast<std::uint8_t>(data.size()));
        std::uint8_t sum = frame.back();
        for (const std::uint8_t byte : data) {
            frame.push_back(byte);
            sum ^= byte;
        }
        if (!plain_) frame.push_back(sum);
        return frame;
    }

    Line& line_;
    Register& device_;
    Bytes pending_;  // the frame of an answer that the host has not acknowledged
    bool plain_ = false;
    bool switchToPlain_ = false;
};

}  // namespace

void speakStandardProtocol(Line& line, Register& device) { Conversation(line, device).run(); }

}  // namespace emulator
