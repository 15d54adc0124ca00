/*
 * Plays the register's side of a protocol in which each framed command is acknowledged before its
 * answer goes out, and the host acknowledges the answer in turn. `run` sorts single control bytes
 * from frames, `takeFrame` checks a frame, and `answer` has the device execute it. An answer stays
 * in `pending_` until the host's ACK, so that ENQ can fetch it again. One command switches the
 * line to plain frames, without start byte, checksum or acknowledgements, and another restarts the
 * register.
 */
#include <utility>

#include "emulator/Protocols.h"

namespace emulator {

namespace {

constexpr int STX = 0x02, ENQ = 0x05, ACK = 0x06, NAK = 0x15;

class Conversation {
  public:
    Conversation(Line& line, Register& device) : line_(line), device_(device) {}

    void run() {
        if (device_.isInLoader()) device_.restart(line_);
        for (;;) {
            const int first = line_.read(patience);
            if (first == Line::gone) return;
            // The answer to the command that restarts it goes out first.
            if (restarts_ && (first == Line::nothing || first == ACK)) {
                // Noted here because this branch skips the `heard` call further down.
                if (first == ACK) line_.heard({ACK});
                restarts_ = false;
                // A restarted register has no answer left, so the next ENQ gets NAK.
                pending_.clear();
                device_.restart(line_);
                continue;
            }
            if (first == Line::nothing) continue;
            const Bytes byte = {static_cast<std::uint8_t>(first)};
            // In plain transfer the first byte is a length, so 05 or 06 must not be taken for ENQ
            // or ACK.
            if (plain_ || first == STX) {
                takeFrame(byte);
                continue;
            }
            line_.heard(byte);
            if (device_.silent()) continue;
            if (first == ENQ) {
                // NAK says that no answer is waiting; ACK announces the one that follows once
                // more.
                line_.write({static_cast<std::uint8_t>(pending_.empty() ? NAK : ACK)});
                if (!pending_.empty()) line_.write(pending_);
            } else if (first == ACK) {
                pending_.clear();
                // The switch waits for the ACK because the answer that promises it still travels
                // in the old framing. Nothing in this conversation switches back.
                plain_ = std::exchange(switchToPlain_, false);
            }
        }
    }

  private:
    void takeFrame(Bytes frame) {
        // Plain frames are length and data; others add the start byte and a checksum.
        if (!plain_) frame.push_back(static_cast<std::uint8_t>(line_.read(patience)));
        const std::size_t length = frame.back();
        // The XOR over length, data and checksum is 0 for an intact frame: 02 FE F3 gives 0F, and
        // the checksum 0F makes it 0.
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
        // The size is compared too, since a frame that broke off could have a sum of 0 by chance.
        const bool whole = frame.size() == length + (plain_ ? 1 : 3) && (plain_ || sum == 0);
        if (!whole || command.empty()) {
            if (!plain_) line_.write({NAK});
            return;
        }
        answer(command);
    }

    void answer(const Bytes& command) {
        // Taken before anything is executed, so that a deaf register leaves the command undone and
        // unacknowledged.
        const Mishap mishap = device_.takeMishap(command);
        if (mishap.fault == Fault::Deaf) return;
        if (!plain_) line_.write({ACK});
        const Bytes data = device_.execute(command);
        // Without an answer the acknowledgement is all the host gets. The lines below also rely on
        // an error byte in `data[1]`.
        if (data.empty()) return;

        restarts_ = command[0] == 0xFE && command.size() > 1 && command[1] == 0xF3 && data[1] == 0;
        const Bytes frame = frameOf(data);
        // The held answer has to leave before the next line can replace it.
        if (!late_.empty()) line_.write(std::exchange(late_, {}));
        if (plain_ && mishap.fault == Fault::LoseAnswer) late_ = frame;
        // Only framed transfer has an ENQ to ask again with. After `Fault::Restart` the new answer
        // is not kept, so ENQ cannot fetch it.
        if (!plain_ && mishap.fault != Fault::Restart) pending_ = frame;
        switchToPlain_ =
            command[0] == 0xFE && command.size() > 1 && command[1] == 0x05 && data[1] == 0;
        sendAnswer(line_, frame, mishap);
    }

    // The length is a single byte, so `data` may have at most 255. The checksum leaves out the
    // start byte.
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
    Bytes late_;     // and of one in plain transfer
    bool restarts_ = false;
    bool plain_ = false;
    bool switchToPlain_ = false;  // once the answer that promises it is acknowledged
};

}  // namespace

void speakStandardProtocol(Line& line, Register& device) { Conversation(line, device).run(); }

}  // namespace emulator
