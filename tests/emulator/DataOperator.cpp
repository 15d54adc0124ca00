/*
 * Plays the operator's server on one background thread, which takes one host at a time. accept()
 * registers each connection with keep(), and serve() reads one message, stores it and answers in
 * the chosen manner. The mutex guards the messages and the state that the destructor needs to
 * interrupt a connection.
 */
#include "emulator/DataOperator.h"

#include <sys/socket.h>
#include <unistd.h>

#include <chrono>

namespace emulator {

namespace {

constexpr std::size_t headerSize = 30, sizeAt = 24;

// False when the host hangs up first.
bool receive(int host, Bytes& message, std::size_t count) {
    const std::size_t start = message.size();
    message.resize(start + count);
    // MSG_WAITALL gathers split packets, so a short count means that the connection ended or
    // failed.
    return count == 0 ||
           recv(host, message.data() + start, count, MSG_WAITALL) == static_cast<ssize_t>(count);
}

void transmit(int host, const Bytes& answer, std::size_t from, std::size_t to) {
    // Without MSG_NOSIGNAL a host that has hung up would end the test program with SIGPIPE.
    send(host, answer.data() + from, to - from, MSG_NOSIGNAL);
}

}  // namespace

DataOperator::DataOperator() : listener_(listenLocally(port_)) {
    acceptor_ = std::thread([this] { accept(); });
}

DataOperator::~DataOperator() {
    // Wakes a blocked accept4(), which then fails and ends the loop.
    shutdown(listener_, SHUT_RDWR);
    {
        const std::lock_guard guard(mutex_);
        ending_ = true;
        // Under the same lock as keep(): a host is either registered already and cut off here, or
        // sees ending_ and isn't served.
        if (host_ >= 0) shutdown(host_, SHUT_RDWR);
    }
    acceptor_.join();
    close(listener_);
}

std::vector<Bytes> DataOperator::messages() const {
    const std::lock_guard guard(mutex_);
    return messages_;
}

bool DataOperator::keep(int host) {
    const std::lock_guard guard(mutex_);
    host_ = host;
    return !ending_;
}

void DataOperator::accept() {
    for (int host; (host = accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC)) >= 0; close(host)) {
        if (keep(host)) serve(host);
        // Forgotten before the loop closes it, so the destructor can't shut down a reused
        // descriptor.
        keep(-1);
    }
}

void DataOperator::serve(int host) {
    Bytes message;
    // The length has its low byte first: 2C 01 means 300 bytes.
    if (!receive(host, message, headerSize) ||
        !receive(host, message, message[sizeAt] | message[sizeAt + 1] << 8))
        return;
    {
        const std::lock_guard guard(mutex_);
        // Stored before answering, so whoever has the answer finds the message.
        messages_.push_back(message);
    }
    const Manner manner = manner_;
    const std::size_t body = manner == Manner::TooLong ? 65535
                             : manner == Manner::Long  ? 65000
                                                       : 100;
    Bytes answer(headerSize + body, 0x5A);
    answer[sizeAt] = static_cast<std::uint8_t>(body);
    answer[sizeAt + 1] = static_cast<std::uint8_t>(body >> 8);
    Bytes rest;
    if (manner == Manner::Dribbles) {
        // 130 bytes make 13 parts of 10, about 2.7 seconds.
        for (std::size_t sent = 0; sent < answer.size(); sent += 10) {
            std::this_thread::sleep_for(std::chrono::milliseconds(210));
            transmit(host, answer, sent, sent + 10);
        }
        return;
    }
    if (manner != Manner::Silent) transmit(host, answer, 0, headerSize + 10);
    if (manner == Manner::Cut) return;
    if (manner == Manner::Slow) std::this_thread::sleep_for(std::chrono::milliseconds(500));
    if (manner != Manner::Silent) transmit(host, answer, headerSize + 10, answer.size());
    // Also ends when the destructor shuts the connection down.
    receive(host, rest, 1);  // until the host has hung up
}

}  // namespace emulator
