/*
 * Sends one command at a time to the display and reads its answer, which ends with a line break.
 * SendCommand opens the port, clears old input, writes the name in brackets with its parameter,
 * and closes the port on every way out. readAnswer gives up when a byte fails to come or the whole
 * answer takes too long.
 */
#include "plugins/sbp/IkodDisplay.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>

#include "foundation/DriverError.h"
#include "foundation/Texts.h"
#include "platform/Files.h"

namespace talvex {

namespace {

constexpr std::string_view lineEnd = "\r\n";

}  // namespace

TIkodDisplay::TIkodDisplay(int portNumber) {
    params_.ComNumber = portNumber;
    params_.BaudRate = 6;
    params_.Timeout = 2000;
}

std::string TIkodDisplay::SendCommand(std::string_view name, std::string_view parameter) {
    std::string text(parameter);
    // They would end the command, and what follows would be another.
    std::ranges::replace_if(
        text, [](char c) { return static_cast<unsigned char>(c) < ' ' || c == '\x7F'; }, ' ');

    struct Open {
        explicit Open(TComPort& port) : port(port) { port.Open(); }
        ~Open() { port.Close(); }
        TComPort& port;
    } open(port_);
    // A late answer to an earlier command would otherwise be read as the answer to this one.
    port_.Purge();
    port_.Write(bytesOf(fmt::format("[{}]{}{}", name, text, lineEnd)));
    // Set before the answer is read: even if none comes, the display may have carried out the
    // command.
    hasWritten_ = true;
    const std::string answer = readAnswer();
    // Drops everything up to the bracket: "[ID]123" gives "123". Without a bracket, npos + 1 is 0
    // and the whole answer is returned.
    return answer.substr(answer.find(']') + 1);
}

std::string TIkodDisplay::readAnswer() {
    using namespace std::chrono;
    port_.SetCmdTimeout(1000);
    // Bounds the whole answer, since bytes that trickle in would each satisfy the timeout of a
    // single read.
    const auto deadline = steady_clock::now() + seconds(2);
    std::string answer;
    while (!answer.ends_with(lineEnd)) {
        const auto byte = port_.ReadChar();
        if (!byte) RaiseError(result::NoConnection, GetRes(text::NoConnection));
        if (steady_clock::now() > deadline)
            RaiseError(result::OtherFailure, GetRes("Нет ответа от дисплея QR-кода"));
        answer += static_cast<char>(*byte);
    }
    answer.resize(answer.size() - lineEnd.size());
    return answer;
}

}  // namespace talvex
