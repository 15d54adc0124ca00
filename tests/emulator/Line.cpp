#include "emulator/Line.h"

#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>

namespace emulator {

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

void Line::hangUp() {
    if (descriptor_ >= 0) close(descriptor_);
    descriptor_ = -1;
}

int Line::read(int milliseconds) {
    constexpr int step = 10;  // how soon a cut is noticed
    for (int waited = 0;; waited += step) {
        if (cut_) return gone;
        pollfd item = {descriptor_, POLLIN, 0};
        if (poll(&item, 1, std::min(step, milliseconds - waited)) > 0) {
            std::uint8_t byte = 0;
            return ::read(descriptor_, &byte, 1) == 1 ? byte : gone;
        }
        if (waited + step >= milliseconds) return nothing;
    }
}

void Line::write(const Bytes& bytes) {
    note_('R', bytes);
    for (std::size_t done = 0; done < bytes.size();) {
        const ssize_t count = ::write(descriptor_, bytes.data() + done, bytes.size() - done);
        if (count <= 0) return;  // the host has gone
        done += static_cast<std::size_t>(count);
    }
}

}  // namespace emulator
