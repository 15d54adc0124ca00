#include "maintenance/firmware/XModem.h"

#include <fmt/format.h>

#include <algorithm>
#include <stdexcept>
#include <system_error>
#include <thread>

#include "foundation/BinUtils.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

using Clock = std::chrono::steady_clock;

enum : std::uint8_t { SOH = 0x01, EOT = 0x04, ENQ = 0x05, ACK = 0x06, NAK = 0x15, Start = 'C' };

constexpr std::size_t blockSize = 128;
constexpr int tries = 5;      // of a block, an end or a question
constexpr int transfers = 3;  // of the whole file

[[noreturn]] void noConnection() { throw std::runtime_error(GetRes(text::NoConnection)); }

std::uint16_t crc16(ByteView data) {
    std::uint16_t crc = 0;
    for (const std::uint8_t byte : data) {
        crc ^= byte << 8;
        for (int bit = 0; bit < 8; ++bit)
            crc = static_cast<std::uint16_t>(crc << 1 ^ (crc & 0x8000 ? 0x1021 : 0));
    }
    return crc;
}

}  // namespace

// Whether the loader has already asked for the file again.
struct TXModem::BrokenOff : std::runtime_error {
    explicit BrokenOff(bool asked) : runtime_error(GetRes(text::NoConnection)), isAsked(asked) {}
    bool isAsked;
};

struct TXModem::Opened {
    explicit Opened(TXModem& transfer) : port(transfer.port_) {
        port.Close();
        port.SetPortName(fmt::format("COM{}", transfer.PortNumber));
        port.SetBaudRate(transfer.Baudrate);
        port.SetReadTimeout(static_cast<int>(transfer.Timeout.count()));
        port.Open();
    }
    ~Opened() { port.Close(); }
    TAsyncSerialPort& port;
};

bool TXModem::IsFileAwaited() try {
    const Opened opened(*this);
    waitForLoader();
    return true;
} catch (const std::exception& error) {
    logger_.Debug("{}", error.what());
    return false;
}

bool TXModem::SendFile(ByteView data, bool isLoaderEntered) {
    isLoaderEntered_ = isLoaderEntered;
    const Opened opened(*this);
    logsBytes_ = true;
    if (!isLoaderEntered) enterLoader();
    logsBytes_ = false;
    waitForLoader();
    for (int transfer = 1;; ++transfer) try {
            return transmit(data);
        } catch (const BrokenOff& error) {
            if (transfer == transfers) throw;
            logger_.Error("Transfer {}: {}", transfer, error.what());
            if (!error.isAsked) waitForLoader();
        }
}

// The register answers NAK when it has nothing to say and listens.
void TXModem::enterLoader() {
    constexpr std::uint8_t restart[] = {0x02, 0x06, 0xFE, 0xF3, 0, 0, 0, 0, 0x0B};
    constexpr int answerSize = 6;
    port_.PurgeIn();
    port_.PurgeOut();
    for (int attempt = 1;; ++attempt) {
        checkCancelled();
        write(Bytes{ENQ});
        try {
            const std::uint8_t answer = readAcknowledgement();
            if (answer == NAK) break;
            if (answer == ACK) takeOldAnswer();
        } catch (const std::exception&) {
            if (attempt == tries) throw;
        }
        if (attempt == tries) noConnection();
    }
    isLoaderEntered_ = true;
    write(restart);
    // Without an answer it may be restarting all the same.
    for (int i = 0; i < answerSize && readByte(); ++i) {
    }
    write(Bytes{ACK});
}

// The register repeats its last answer until it is acknowledged: start, length, data, checksum.
void TXModem::takeOldAnswer() {
    readByte();
    const auto length = readByte();
    for (int i = 0; length && i <= *length && readByte(); ++i) {
    }
    write(Bytes{ACK});
}

void TXModem::waitForLoader() {
    const auto deadline = Clock::now() + LoaderTimeout;
    for (;;) {
        checkCancelled();
        if (Clock::now() >= deadline)
            throw std::runtime_error("Не удается установить связь по XModem");
        if (port_.InQueCount() <= 0) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            continue;
        }
        const auto byte = readByte();
        if (byte == Start) break;
        if (byte) logger_.Debug("Try to read sync char: {}", StrToHex(Bytes{*byte}));
    }
    logger_.Debug("Got XModem Sync char");
}

bool TXModem::transmit(ByteView data) {
    logger_.Debug("Transmit {} bytes", data.size());
    port_.PurgeIn();  // the loader may have asked more than once
    const std::size_t total = std::max<std::size_t>(1, (data.size() + blockSize - 1) / blockSize);
    for (std::size_t sent = 0; sent < total; ++sent) {
        const ByteView left = data.subspan(sent * blockSize);
        sendBlock(sent, left.first(std::min(blockSize, left.size())));
        if (OnPercent) OnPercent(static_cast<int>((sent + 1) * 100 / total));
        checkCancelled();
    }
    return sendEnd();
}

void TXModem::sendBlock(std::size_t index, ByteView data) {
    const auto number = static_cast<std::uint8_t>(index + 1);
    Bytes block = {SOH, number, static_cast<std::uint8_t>(0xFF - number)};
    block.insert(block.end(), data.begin(), data.end());
    const std::uint16_t crc = crc16(data);
    block.push_back(crc >> 8);
    block.push_back(crc & 0xFF);
    for (int attempt = 0; attempt < tries; ++attempt) {
        checkCancelled();
        write(block);
        const std::uint8_t answer = readAnswer(index == 0);
        if (answer == ACK) return;
        if (answer == Start) throw BrokenOff(true);
    }
    throw BrokenOff(false);
}

// The loader may restart at once, and its answer get lost, as the end itself may.
bool TXModem::sendEnd() {
    bool isRefused = false;
    for (int attempt = 0; attempt < tries; ++attempt) {
        write(Bytes{EOT});
        const auto answer = readByte();
        if (answer == ACK) return true;
        if (answer == Start) throw BrokenOff(true);
        isRefused = answer == NAK;
    }
    if (isRefused) throw BrokenOff(false);
    return false;
}

std::optional<std::uint8_t> TXModem::readByte() try {
    const Bytes byte = port_.Read(1);
    if (byte.empty()) return std::nullopt;
    if (logsBytes_) logger_.Debug("<- {} ", StrToHex(byte));
    return byte[0];
} catch (const std::system_error& error) {
    if (error.code() == std::errc::timed_out) return std::nullopt;
    throw;
}

std::uint8_t TXModem::readAcknowledgement() {
    const auto deadline = Clock::now() + HandshakeTimeout;
    while (Clock::now() < deadline) {
        const auto byte = readByte();
        if (!byte) break;
        if (byte == ACK || byte == NAK || byte == ENQ) return *byte;
    }
    noConnection();
}

// A loader that has missed a block, or whose answer got lost, says so when its own patience is
// over, and has what it got until then. While the first block was on its way, it may have asked for
// it once more.
std::uint8_t TXModem::readAnswer(bool mayBeAskedStill) {
    const auto start = Clock::now();
    while (Clock::now() - start < LoaderTimeout) {
        const auto answer = readByte();
        if (answer == ACK || answer == NAK) return *answer;
        if (answer == Start && (!mayBeAskedStill || Clock::now() - start >= Timeout)) return Start;
        checkCancelled();
    }
    noConnection();
}

void TXModem::write(ByteView data) {
    if (logsBytes_) logger_.Debug("-> {} ", StrToHex(data));
    port_.Write(data);
}

void TXModem::checkCancelled() const {
    if (OnCancel && OnCancel()) throw std::runtime_error("Operation aborted");
}

}  // namespace talvex
