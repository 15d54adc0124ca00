/*
 * Plays the receiving side without a thread of its own: bytes are fetched only while a test calls
 * one of the reading methods. These go through take(), which cuts finished pieces out of a buffer
 * and calls read() when it needs more. For TCP, read() also accepts the next host and notices when
 * one leaves; for UDP the bound socket stands in for the connection. Text is turned into UTF-8
 * only after it has been cut and checked.
 */
#include "emulator/Receiver.h"

#include <arpa/inet.h>
#include <iconv.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdio>
#include <stdexcept>

namespace emulator {

namespace {

std::string convert(const char* from, const char* to, std::string text) {
    iconv_t converter = iconv_open(to, from);
    // Four bytes for each one are more than enough for these single-byte alphabets. What iconv
    // leaves unused is cut off below.
    std::string converted(4 * text.size(), '\0');
    char *in = text.data(), *out = converted.data();
    std::size_t left = text.size(), room = converted.size();
    iconv(converter, &in, &left, &out, &room);
    iconv_close(converter);
    converted.resize(converted.size() - room);
    return converted;
}

// Of the characters between "#CREP;" and the checksum, by their low bytes.
std::string checksum(const std::string& frame) {
    // The last two characters are the checksum itself. UTF-16LE is named with its byte order so
    // that no byte-order mark shifts the positions.
    const std::string characters = convert("CP866", "UTF-16LE", frame.substr(0, frame.size() - 2));
    unsigned sum = 0;
    // The six characters of "#CREP;" take 12 bytes, and every second byte from there is a low one.
    // "AB" behind them gives 0x41 ^ 0x42 = 0x03, so "03".
    for (std::size_t i = 12; i < characters.size(); i += 2)
        sum ^= static_cast<unsigned char>(characters[i]);
    char text[8];
    std::snprintf(text, sizeof text, "%02X", sum);
    return text;
}

}  // namespace

Receiver::Receiver(Kind kind)
    : kind_(kind),
      socket_(socket(AF_INET, (kind == Kind::Tcp ? SOCK_STREAM : SOCK_DGRAM) | SOCK_CLOEXEC, 0)) {
    const int small = 4096;  // so that a host soon notices when nobody reads
    setsockopt(socket_, SOL_SOCKET, SO_RCVBUF, &small, sizeof small);
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    // The port is 0 here, so the system picks one. It is bound from the start, and port() can tell
    // it before hosts are let in.
    if (bind(socket_, reinterpret_cast<sockaddr*>(&address), sizeof address) < 0)
        throw std::runtime_error("no port");
    // There is nobody to accept, so read() goes straight to receiving.
    if (kind == Kind::Udp) connection_ = socket_;
}

Receiver::~Receiver() {
    // For UDP both members are the same descriptor, which must be closed only once.
    if (kind_ == Kind::Tcp) hangUp();
    close(socket_);
}

std::string Receiver::port() const {
    sockaddr_in address = {};
    socklen_t size = sizeof address;
    getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &size);
    return std::to_string(ntohs(address.sin_port));
}

void Receiver::open() { listen(socket_, 8); }

void Receiver::hangUp() {
    if (connection_ >= 0) close(connection_);
    connection_ = -1;
    // Pieces not yet taken are lost with their host, so that they do not mix with what the next
    // one sends.
    data_.clear();
}

// True means that something happened, not that data came: a new host or one that left counts too.
// False is a time-out.
bool Receiver::read(int milliseconds) {
    pollfd item = {connection_ < 0 ? socket_ : connection_, POLLIN, 0};
    if (poll(&item, 1, milliseconds) <= 0) return false;
    if (connection_ < 0) {
        connection_ = accept4(socket_, nullptr, nullptr, SOCK_CLOEXEC);
        return true;
    }
    char buffer[65536];
    const ssize_t count = recv(connection_, buffer, sizeof buffer, 0);
    if (count <= 0) {  // the host has left, and another may come
        hangUp();
        return true;
    }
    data_.append(buffer, count);
    return true;
}

// Looks through the buffer before it waits, and each wait may last 10 seconds anew. From
// "a\r\nb\r\nc" two pieces are "a" and "b", and "c" stays for the next call.
std::vector<std::string> Receiver::take(std::size_t count, const std::string& end) {
    constexpr int patience = 10'000;
    std::vector<std::string> taken;
    while (taken.size() < count) {
        const std::size_t at = data_.find(end);
        if (at != std::string::npos) {
            taken.push_back(data_.substr(0, at));
            data_.erase(0, at + end.size());
        } else if (!read(patience)) {
            break;
        }
    }
    return taken;
}

std::vector<std::string> Receiver::frames(std::size_t count) {
    std::vector<std::string> frames = take(count, "\r\n\r\n");
    for (std::string& frame : frames) {
        // Checked on the bytes as received, since the checksum belongs to the original alphabet
        // and not to UTF-8.
        const bool isWhole = frame.size() > 3 && frame.substr(frame.size() - 2) == checksum(frame);
        frame = (isWhole ? "" : "damaged: ") + convert("CP866", "UTF-8", frame);
    }
    return frames;
}

std::string Receiver::lines(std::size_t count) {
    std::string text;
    for (const std::string& line : take(count)) text += line + "\n";
    return convert("CP1251", "UTF-8", text);
}

// A host that connects or leaves within the 100 ms also counts as noise.
bool Receiver::isQuiet() { return data_.empty() && !read(100); }

}  // namespace emulator
