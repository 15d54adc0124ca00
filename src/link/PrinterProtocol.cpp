#include "link/PrinterProtocol.h"

#include <algorithm>
#include <functional>
#include <numeric>

#include "foundation/DriverError.h"
#include "foundation/Texts.h"
#include "link/CommandMask.h"

namespace talvex {

namespace {

constexpr std::uint8_t STX = 0x02, ENQ = 0x05, ACK = 0x06, NAK = 0x15;
constexpr std::size_t longestCommand = 255;
constexpr std::int32_t switchTimeout = 500;  // ms
constexpr std::int32_t quietTime = 100;      // ms without a byte: the line has fallen silent

[[noreturn]] void noConnection() { RaiseError(result::NoConnection, GetRes(text::NoConnection)); }

std::uint8_t checksum(std::size_t length, ByteView data) {
    return std::accumulate(data.begin(), data.end(), static_cast<std::uint8_t>(length),
                           std::bit_xor<std::uint8_t>());
}

// The register acknowledges this one and answers nothing.
bool hasNoAnswer(const TCommandRec& command) {
    return command.Code == 0xFE && command.Command.size() > 1 && command.Command[1] == 0xFB;
}

}  // namespace

TPrinterProtocol::TPrinterProtocol(std::shared_ptr<ISerialPort> port, TConnectionParams& params)
    : port_(std::move(port)), params_(params) {
    params_.ENQSent = false;
}

Bytes TPrinterProtocol::Encode(ByteView data) const {
    Bytes frame;
    frame.reserve(data.size() + 3);
    if (!plainTransfer_) frame.push_back(STX);
    frame.push_back(static_cast<std::uint8_t>(data.size()));
    frame.insert(frame.end(), data.begin(), data.end());
    if (!plainTransfer_) frame.push_back(checksum(data.size(), data));
    return frame;
}

void TPrinterProtocol::Send(TCommandRec& command) {
    // The length has one byte; cut off, a command would mean something else to the register.
    if (command.Command.size() > longestCommand)
        RaiseError(result::OtherFailure, "command longer than 255 bytes");
    try {
        exchange(command);
    } catch (...) {
        plainTransfer_ = false;
        params_.ENQSent = false;
        throw;
    }
}

void TPrinterProtocol::exchange(TCommandRec& command) {
    if (!switching_) switchToPlainTransfer();
    answer_.clear(), sent_.clear(), received_.clear();
    port_->Purge();
    setTimeout(params_.Timeout);
    if (!plainTransfer_) handshake(Handshake::BeforeCommand);
    sendFrame(Encode(command.Command), command.Command.size());
    if (hasNoAnswer(command)) return;

    setTimeout(command.Timeout);
    extendShortStatus_ = command.Code == 0x02;
    if (!readAnswerFrame()) {
        if (params_.MaxAnsCount < 2) {
            logger_.Debug("No Answer. MaxAnsCount = 1");
            noConnection();
        }
        logger_.Debug("No Answer. repeat");
        if (plainTransfer_) {
            readAnswerFrame();
        } else {
            handshake(Handshake::RepeatAnswer);
        }
    }
    extendShortStatus_ = false;
    command.Answer = answer_;
    command.TxData = sent_;
    command.RxData = received_;
}

void TPrinterProtocol::switchToPlainTransfer() {
    if (!params_.UseTCP || params_.PlainTransferMode == 0) {
        plainTransfer_ = false;
        return;
    }
    if (plainTransfer_) return;
    TCommandRec command;
    command.Code = 0xFE;
    command.Command = {0xFE, 0x05, 0x00, 0x00, 0x00, 0x00};
    command.Timeout = switchTimeout;
    switching_ = true;
    try {
        logger_.Debug("Switching to plain transfer mode");
        Send(command);
    } catch (...) {
        switching_ = false;
        throw;
    }
    switching_ = false;
    logger_.Debug("Plain transfer mode enabled");
    plainTransfer_ = true;
}

// Asks with ENQ whether an answer is pending. Before a command an old one is read and thrown away;
// after a lost answer the register gives it once more.
void TPrinterProtocol::handshake(Handshake purpose) {
    if (params_.DoNotSendENQ && params_.ENQSent) return;
    const bool beforeCommand = purpose == Handshake::BeforeCommand;
    for (int enqCount = 0, answerCount = 0;;) {
        writeControl(ENQ);
        const auto reply = readControl();
        if (!reply) {
            reconnect();
            ++enqCount;
            logger_.Debug("EnqCount = {}, MaxEnqCount = {}", enqCount, params_.MaxENQCount);
        } else if (*reply == ACK) {
            logger_.Debug("_ Got ACK. ReadAnswerData ({}/4)", answerCount);
            const bool read = readAnswerFrame();
            if (read && !beforeCommand) break;
            if (!read) logger_.Debug("No answer. Repeat answer reading");
            ++answerCount;
        } else if (*reply == NAK) {
            if (!beforeCommand) noConnection();
            break;
        } else {
            ++enqCount;
            drainInput();
        }
        if (enqCount > params_.MaxENQCount || answerCount > params_.MaxAnsCount) noConnection();
        logger_.Debug("Repeat ENQ");
    }
    params_.ENQSent = true;
}

void TPrinterProtocol::reconnect() try {
    logger_.Debug("Reconnect");
    port_->Close();
    port_->Open();
    setTimeout(params_.Timeout);
} catch (const std::exception& error) {
    logger_.Error("Reconnect: Port opening error: {}", error.what());
}

void TPrinterProtocol::sendFrame(const Bytes& frame, std::size_t commandLength) {
    sent_ = frame;
    received_.clear();
    for (int refused = 1;;) {
        if (!plainTransfer_) port_->Purge();
        if (Logger().Enabled()) {
            const auto logged = withoutSecrets(frame, plainTransfer_ ? 1 : 2, commandLength);
            logger_.WriteTxData(logged.shown, logged.hidden);
        }
        port_->Write(frame);
        if (plainTransfer_) return;

        std::optional<std::uint8_t> reply;
        for (int i = 0; i < params_.MaxAnsCount && !reply; ++i) {
            if (i > 0) logger_.Debug("Repeat reading ACK");
            reply = readControl();
        }
        if (reply == ACK) return;
        if (reply != NAK) noConnection();
        ++refused;
        ++params_.NakCount;
        if (refused > params_.CommandRetryCount) noConnection();
    }
}

bool TPrinterProtocol::readAnswerFrame() try {
    answer_.clear();
    if (!plainTransfer_) {
        const auto start = readByte();
        if (!start) return false;
        received_.push_back(*start);
        if (*start != STX) return false;
    }
    const auto length = readByte();
    if (!length) return false;
    received_.push_back(*length);

    // The command's own time-out covered the register's work; the rest comes at line speed.
    if (!plainTransfer_) setTimeout(params_.Timeout);
    Bytes body = port_->ReadEx(*length + (plainTransfer_ ? 0 : 1), params_.Timeout);
    logger_.WriteRxData(body);
    received_.insert(received_.end(), body.begin(), body.end());
    if (!plainTransfer_) {
        const std::uint8_t sum = body.back();
        body.pop_back();
        if (sum != checksum(*length, body)) {
            writeControl(NAK);
            return false;
        }
        writeControl(ACK);
    }
    // Some registers answer command 2 with a short status where its readers expect a full one.
    constexpr std::size_t shortStatus = 5, fullStatus = 37;
    if (std::exchange(extendShortStatus_, false) && body.size() >= shortStatus && body[2] == 5) {
        body.resize(shortStatus);
        body.resize(fullStatus, 0xFF);
    }
    answer_ = std::move(body);
    return true;
} catch (const std::exception& error) {
    logger_.Error("ReadAnswerData: {}", error.what());
    return false;
}

std::optional<std::uint8_t> TPrinterProtocol::readControl() {
    if (plainTransfer_) return ACK;
    for (int tries = 0; tries < 3; ++tries) {
        logger_.Debug("ReadAckChar try");
        auto byte = readByte();
        if (byte == 0xFF) byte = readByte();  // line noise in front of the real one
        if (!byte) return std::nullopt;
        if (byte == ACK || byte == NAK || byte == ENQ) return byte;
    }
    return std::nullopt;
}

std::optional<std::uint8_t> TPrinterProtocol::readByte() {
    const auto byte = port_->ReadChar();
    logger_.WriteRxData(byte ? ByteView(&*byte, 1) : ByteView());
    return byte;
}

void TPrinterProtocol::drainInput() {
    constexpr int most = 4096;  // a line may never fall silent
    logger_.Debug("ReadBadAnswer");
    setTimeout(quietTime);
    for (int i = 0; i < most && readByte(); ++i) {
    }
    setTimeout(params_.Timeout);
}

void TPrinterProtocol::writeControl(std::uint8_t byte) {
    logger_.WriteTxData({&byte, 1});
    port_->Write({&byte, 1});
}

void TPrinterProtocol::setTimeout(std::int32_t milliseconds) {
    logger_.Debug("SetCmdTimeout: {}", milliseconds);
    port_->SetCmdTimeout(milliseconds);
}

}  // namespace talvex
