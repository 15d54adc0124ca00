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
    const int attempts = std::max(params_.CommandRetryCount, 1);
    for (int attempt = 1;; ++attempt) try {
            logger.Debug("Open: {}:{} {}", params_.GetHost(), params_.TCPPort, params_.Timeout);
            stream_ = ByteStream(connectTcp(params_.GetHost(), params_.TCPPort, AddressFamily::Any,
                                            ByteStream::Time(params_.Timeout)));
            return;
        } catch (const std::system_error& error) {
            if (attempt >= attempts) throw;
            logger.Error("Open: {}", error.what());
            logger.Debug("Repeat connect: {}/{}", attempt, attempts);
        }
}

void TTCPSocketPort::Close() {
    logger.Debug("Close socket");
    stream_.close();
}

bool TTCPSocketPort::GetOpened() { return stream_.isOpen() && !stream_.endedByPeer(); }

void TTCPSocketPort::Purge() {
    if (const std::size_t count = stream_.discardInput()) logger.Debug("Purge: {} bytes", count);
}

void TTCPSocketPort::Write(ByteView data) { stream_.write(data, timeout_); }

Bytes TTCPSocketPort::Read(std::size_t count) try {
    if (auto data = readWithin(count, timeout_)) return *std::move(data);
    throw std::system_error(ETIMEDOUT, std::generic_category());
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
