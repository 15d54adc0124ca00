// One end of a line between this process and a program that it started, which carries whole
// messages both ways. One thread at a time sends, one receives.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "platform/Descriptor.h"

namespace talvex {

class MessageSocket {
  public:
    explicit MessageSocket(Descriptor descriptor) : descriptor_(std::move(descriptor)) {}

    static std::pair<MessageSocket, MessageSocket> pair();
    static MessageSocket inherited();  // what RunningProgram gave this process

    void send(std::string_view message);   // std::system_error when the other end is gone
    std::optional<std::string> receive();  // nothing when the other end is gone

    // Returns when the other end of this descriptor's line is gone, whoever sends and receives
    // meanwhile.
    static void waitForEnd(int descriptor);

    void close() { descriptor_.reset(); }
    int descriptor() const { return descriptor_.get(); }

  private:
    bool receiveExactly(char* data, std::size_t size);

    Descriptor descriptor_;
};

}  // namespace talvex
