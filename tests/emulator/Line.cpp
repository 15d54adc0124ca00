/*
 * Carries bytes between a host and the emulated register, and lets a callback decide for each byte
 * whether it is lost, doubled, changed, late or the last one. Reading yields one byte or a
 * negative mark; writing collects what is left of a piece and sends it in as few parts as the
 * slips allow. Both directions share the flag that cuts the line, which is why the reader waits in
 * short steps. The hexadecimal helpers and the listening socket serve the other emulators as well.
 */
#include "emulator/Line.h"

#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <cstdio>
#include <stdexcept>
#include <thread>
#include <utility>

namespace emulator {

namespace {

// Exclusive or with a value other than zero, so the byte always differs from the original: 0x05
// becomes 0x5F.
constexpr std::uint8_t change = 0x5A;  // what a changed byte is combined with

}  // namespace

// Blanks are skipped wherever they stand, even inside a pair. A single digit left over at the end
// is dropped.
Bytes fromHex(const std::string& text) {
    Bytes bytes;
    std::string pair;
    for (const char c : text) {
        if (c == ' ') continue;
        pair += c;
        if (pair.size() < 2) continue;
        bytes.push_back(static_cast<std::uint8_t>(std::stoi(pair, nullptr, 16)));
        pair.clear();
    }
    return bytes;
}

std::string toHex(const Bytes& bytes) {
    std::string text;
    for (const std::uint8_t byte : bytes) {
        char pair[4];
        std::snprintf(pair, sizeof pair, "%02X", byte);
        if (!text.empty()) text += ' ';
        text += pair;
    }
    return text;
}

std::string times(int count, const std::string& text) {
    std::string all;
    for (; count > 0; --count) all += text;
    return all;
}

void Line::hangUp() {
    if (descriptor_ >= 0) close(descriptor_);
    // Makes a second call harmless: the destructor hangs up again after the reader has done so,
    // and by then the number could belong to another descriptor.
    descriptor_ = -1;
}

// Gives a byte from 0 to 255, `nothing` or `gone`. The deadline is checked only after a step
// without data, so even a wait of 1 ms may last about 10.
int Line::read(int milliseconds) {
    using Clock = std::chrono::steady_clock;
    constexpr int step = 10;  // ms; how soon a cut is noticed
    // The second half of a doubled byte comes before anything else, and no slip is asked for it
    // again.
    if (repeated_ != nothing) return std::exchange(repeated_, nothing);
    const auto deadline = Clock::now() + std::chrono::milliseconds(milliseconds);
    for (;;) {
        if (cut_) return gone;
        pollfd item = {descriptor_, POLLIN, 0};
        if (poll(&item, 1, step) <= 0) {
            if (Clock::now() >= deadline) return nothing;
            continue;
        }
        std::uint8_t byte = 0;
        if (::read(descriptor_, &byte, 1) != 1) return gone;
        const Slip slip = slip_('H');
        // The wait goes on with the same deadline, so lost bytes do not prolong it.
        if (slip == Slip::Missing) continue;
        if (slip == Slip::HangUp) return gone;
        if (slip == Slip::Doubled) repeated_ = byte;
        if (slip == Slip::Delayed) std::this_thread::sleep_for(std::chrono::milliseconds(slipTime));
        return slip == Slip::Changed ? byte ^ change : byte;
    }
}

void Line::write(const Bytes& bytes) {
    // Noted as the register meant it, before any slip spoils it.
    note_('R', bytes);
    Bytes ready;
    for (const std::uint8_t byte : bytes) {
        const Slip slip = slip_('R');
        if (slip == Slip::Delayed) {
            // What came before the delayed byte leaves at once. With 02 05 13 and a delay at 05,
            // the host gets 02 now and 05 13 after 300 ms.
            transmit(std::exchange(ready, {}));
            std::this_thread::sleep_for(std::chrono::milliseconds(slipTime));
        }
        if (slip == Slip::HangUp) {
            // The bytes before this one are still sent below; then the reader finds the host gone
            // and ends the connection.
            cut_ = true;
            break;
        }
        if (slip != Slip::Missing)
            ready.push_back(
                static_cast<std::uint8_t>(slip == Slip::Changed ? byte ^ change : byte));
        if (slip == Slip::Doubled) ready.push_back(byte);
    }
    transmit(ready);
}

// With port 0 the system picks a free one, and the number actually bound is written back to
// `port`. Throws when the port cannot be had.
int listenLocally(int& port) {
    const int listener = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const int on = 1;
    // Lets a port be used again while old connections on it are still winding down.
    setsockopt(listener, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<std::uint16_t>(port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    auto* raw = reinterpret_cast<sockaddr*>(&address);
    if (bind(listener, raw, size) < 0 || listen(listener, 8) < 0 ||
        getsockname(listener, raw, &size) < 0)
        throw std::runtime_error(errno == EADDRINUSE
                                     ? "port " + std::to_string(port) +
                                           " is taken, perhaps by another emulated register"
                                     : "cannot listen on port " + std::to_string(port));
    port = ntohs(address.sin_port);
    return listener;
}

void Line::transmit(const Bytes& bytes) {
    for (std::size_t done = 0; done < bytes.size();) {
        // A host that has gone must not end this process.
        ssize_t count = send(descriptor_, bytes.data() + done, bytes.size() - done, MSG_NOSIGNAL);
        // A pseudo-terminal is no socket, so send refuses it and plain write takes over.
        if (count < 0 && errno == ENOTSOCK)
            count = ::write(descriptor_, bytes.data() + done, bytes.size() - done);
        if (count <= 0) return;  // the host has gone
        done += static_cast<std::size_t>(count);
    }
}

}  // namespace emulator
