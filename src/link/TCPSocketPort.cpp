#include "link/TCPSocketPort.h"

#include <algorithm>
#include <cerrno>
#include <system_error>

#include "foundation/Log.h"

namespace talvex {

namespace {

const TLogger logger("TTCPSocketPort");

}  // namespace

void TTCPSocketPort::Open() {
    if (GetOpened()) return;
    stream_.close();
    refusal_ = nullptr;
    const int attempts = std::max(params_.CommandRetryCount, 1);
    for (int attempt = 1;; ++attempt) try {
            return connect();
        } catch (const std::system_error& error) {
            stream_.close();
            if (attempt >= attempts) {
                refusal_ = std::current_exception();
                throw;
            }
            logger.Error("Open: {}", error.what());
            logger.Debug("Repeat connect: {}/{}", attempt, attempts);
        }
}

void TTCPSocketPort::connect() {
    const std::string& host = params_.GetHost();
    const ByteStream::Time timeout(params_.Timeout);
    const bool tls = params_.TLSMode != 0;
    logger.Debug("Open: {}{}:{} {}", tls ? "[TLS] " : "", host, params_.TCPPort, params_.Timeout);
    // Only an address of version 6 has colons; a name stands for addresses of version 4.
    const bool version6 = host.find(':') != std::string::npos;
    stream_ = ByteStream(connectTcp(host, params_.TCPPort,
                                    version6 ? AddressFamily::IPv6 : AddressFamily::IPv4, timeout));
    if (tls) stream_.startTls(timeout);
}

void TTCPSocketPort::Close() {
    if (!stream_.isOpen()) return;
    logger.Debug("Close socket");
    stream_.close();
}

bool TTCPSocketPort::GetOpened() { return stream_.isOpen() && !stream_.endedByPeer(); }

// A connection that has ended shows itself to the next write or read.
void TTCPSocketPort::Purge() try {
    if (const std::size_t count = stream_.discardInput()) logger.Debug("Purge: {} bytes", count);
} catch (const std::system_error& error) {
    logger.Error("Purge: {}", error.what());
}

void TTCPSocketPort::Write(ByteView data) try {
    if (refusal_) std::rethrow_exception(refusal_);
    stream_.write(data, timeout_);
} catch (const std::system_error&) {
    stream_.close();
    throw;
}

Bytes TTCPSocketPort::Read(std::size_t count) try {
    constexpr ByteStream::Time slowestByte{5};  // at 2400 baud, behind a converter
    const auto deadline = std::chrono::steady_clock::now() + timeout_ + slowestByte * count;
    Bytes data(count);
    for (std::size_t done = 0; done < count;) {
        const std::size_t arrived = stream_.readSome(std::span(data).subspan(done), timeout_);
        if (arrived == 0 || std::chrono::steady_clock::now() > deadline)
            throw std::system_error(ETIMEDOUT, std::generic_category());
        done += arrived;
    }
    return data;
} catch (const std::system_error& error) {
    logger.Error("Error {}", error.what());
    stream_.close();
    throw;
}

Bytes TTCPSocketPort::ReadEx(std::size_t count, std::int32_t) { return Read(count); }

std::optional<std::uint8_t> TTCPSocketPort::ReadChar() try {
    return stream_.read(timeout_);
} catch (const std::system_error& error) {
    logger.Debug("Error reading byte from socket: {}", error.what());
    return std::nullopt;
}

}  // namespace talvex
