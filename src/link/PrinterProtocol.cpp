#include "link/PrinterProtocol.h"

#include <algorithm>

#include "foundation/BinUtils.h"
#include "link/CommandMask.h"
#include "link/Frames.h"

namespace talvex {

namespace {

constexpr std::uint8_t ENQ = 0x05, ACK = 0x06, NAK = 0x15;
constexpr std::int32_t switchTimeout = 500;  // ms

// The register acknowledges this one and answers nothing.
bool hasNoAnswer(const TCommandRec& command) {
    return command.Code == 0xFE && command.Command.size() > 1 && command.Command[1] == 0xFB;
}

// Some registers answer command 2 with a short status where its readers expect a full one.
void extendShortStatus(Bytes& answer, bool plainTransfer) {
    constexpr std::size_t shortStatus = 5, fullStatus = 37;
    if (answer.size() < shortStatus || answer[2] != 5) return;
    answer.resize(shortStatus);
    answer.resize(fullStatus, 0xFF);
    if (plainTransfer) answer.push_back(checksum(answer));  // where readers have always found it
}

}  // namespace

TPrinterProtocol::TPrinterProtocol(std::shared_ptr<ISerialPort> port, TConnectionParams& params)
    : FrameProtocol("TPrinterProtocol", std::move(port), params) {
    params_.ENQSent = false;
}

Bytes TPrinterProtocol::Encode(ByteView data) const {
    return plainTransfer_ ? encodePlainFrame(data) : encodeFrame(data);
}

void TPrinterProtocol::Send(TCommandRec& command) {
    refuseLongerThan(LongestCommand, command.Command);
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
    port_->Purge();
    setTimeout(params_.Timeout);
    if (!plainTransfer_) askForAnswer(nullptr);
    sendFrame(command);
    if (hasNoAnswer(command)) return;

    setTimeout(command.Timeout);
    if (!readAnswerFrame(&command)) readLostAnswer(command);
    if (command.Code == 0x02) extendShortStatus(answer_, plainTransfer_);
    command.Answer = std::move(answer_);
    command.TxData = std::move(sent_);
    command.RxData = std::move(received_);
}

void TPrinterProtocol::switchToPlainTransfer() {
    if (!params_.UseTCP || params_.PlainTransferMode == 0) {
        plainTransfer_ = false;
        return;
    }
    if (plainTransfer_ || plainRefused_) return;
    TCommandRec command;
    command.Code = 0xFE;
    command.Command = {0xFE, 0x05, 0x00, 0x00, 0x00, 0x00};
    command.Timeout = switchTimeout;
    logger_.Debug("Switching to plain transfer mode");
    switching_ = true;
    try {
        Send(command);
    } catch (...) {
        switching_ = false;
        throw;
    }
    switching_ = false;
    if (command.Answer.empty()) noConnection();  // nobody knows what the register speaks now
    plainRefused_ = command.Answer.size() > 1 && command.Answer[1] != 0;
    plainTransfer_ = !plainRefused_;
    logger_.Debug("Plain transfer mode {}", plainTransfer_ ? "enabled" : "refused");
}

// Asks with ENQ whether an answer is pending. Before a command an old one is read and thrown away;
// a lost one the register gives once more.
void TPrinterProtocol::askForAnswer(const TCommandRec* lost) {
    if (params_.DoNotSendENQ && params_.ENQSent) return;
    for (int enqCount = 0, answerCount = 0;;) {
        writeControl(ENQ);
        const Reply reply = readReply();
        if (reply == Reply::Ack) {
            logger_.Debug("_ Got ACK. ReadAnswerData ({}/4)", answerCount);
            // An old one may be a secret that another program has asked for.
            const HiddenDumps hidden(!lost);
            const bool read = readAnswerFrame(lost);
            if (read && lost) break;
            if (read) {
                answer_.resize(std::min<std::size_t>(answer_.size(), 2));  // its code and error
                logger_.Debug("Old answer: {}", StrToHex(answer_));
            }
            if (!read) logger_.Debug("No answer. Repeat answer reading");
            ++answerCount;
        } else if (reply == Reply::Nak) {
            if (lost) noConnection();
            break;
        } else {
            ++enqCount;
            if (reply != Reply::Unclear) reconnect();
            if (reply != Reply::None) drainInput();
            logger_.Debug("EnqCount = {}, MaxEnqCount = {}", enqCount, params_.MaxENQCount);
        }
        if (enqCount > params_.MaxENQCount || answerCount > params_.MaxAnsCount) noConnection();
        logger_.Debug("Repeat ENQ");
    }
    params_.ENQSent = true;
}

void TPrinterProtocol::reconnect() try {
    logger_.Debug("Reconnect");
    port_->Close();
    Open();
    setTimeout(params_.Timeout);
} catch (const std::exception& error) {
    logger_.Error("Reconnect: Port opening error: {}", error.what());
}

void TPrinterProtocol::sendFrame(const TCommandRec& command) {
    sent_ = Encode(command.Command);
    received_.clear();
    for (int refused = 1;;) {
        if (!plainTransfer_) port_->Purge();
        if (Logger().Enabled()) {
            const auto logged =
                withoutSecrets(sent_, plainTransfer_ ? 1 : 2, command.Command.size());
            logger_.WriteTxData(logged.shown, logged.hidden);
        }
        port_->Write(sent_);
        if (plainTransfer_ || frameAccepted()) return;
        ++refused;
        ++params_.NakCount;
        if (refused > params_.CommandRetryCount) noConnection();
    }
}

// False when the register has refused the frame, which is then sent again. The command must not run
// twice, so a NAK counts only when it stands alone: one before an ACK answers an ENQ that the
// register was late to read, one amid other bytes belongs to an answer whose ACK was damaged.
bool TPrinterProtocol::frameAccepted() {
    Reply reply = Reply::None;
    bool noise = false;
    for (int i = 0; i < params_.MaxAnsCount; ++i) {
        if (i > 0) logger_.Debug("Repeat reading ACK");
        reply = readReply();
        if (reply != Reply::None && reply != Reply::Noise) break;
        noise |= reply == Reply::Noise;
    }
    if (reply == Reply::Nak && !noise) {
        for (int late = 0; reply == Reply::Nak && late <= params_.MaxENQCount; ++late)
            reply = readReply();
        if (reply == Reply::None) return false;
    }
    if (reply != Reply::Ack) noConnection();
    return true;
}

// `asked` is the command whose answer is wanted; without one any is taken. Another command's is an
// old one that was lost: refused like a damaged one, it makes the register keep what it has.
bool TPrinterProtocol::readAnswerFrame(const TCommandRec* asked) try {
    answer_.clear();
    const std::size_t start = received_.size();
    if (!plainTransfer_ && (!receiveByte() || received_.back() != FrameStart)) return false;
    if (!receiveByte()) return false;

    // The command's own time-out covered the register's work; the rest comes at line speed.
    if (!plainTransfer_) setTimeout(params_.Timeout);
    receive(received_.back() + (plainTransfer_ ? 0 : 1), params_.Timeout);
    const ByteView bytes = ByteView(received_).subspan(start);
    Frame frame = plainTransfer_ ? decodePlainFrame(bytes) : decodeFrame(bytes);
    const bool wanted = frame.valid && (!asked || isAnswerTo(asked->Command, frame.data));
    if (!plainTransfer_) writeControl(wanted ? ACK : NAK);
    if (wanted) answer_ = std::move(frame.data);
    return wanted;
} catch (const std::exception& error) {
    logger_.Error("ReadAnswerData: {}", error.what());
    return false;
}

// Leaves the answer empty where nothing can be asked; the caller reports that as an answer too
// short.
void TPrinterProtocol::readLostAnswer(const TCommandRec& command) {
    if (params_.MaxAnsCount < 2) {
        logger_.Debug("No Answer. MaxAnsCount = 1");
        noConnection();
    }
    logger_.Debug("No Answer. repeat");
    if (!plainTransfer_) {
        // The rest of a damaged frame is no reply, and the port may have closed over it.
        port_->Purge();
        if (!port_->GetOpened()) reconnect();
        setTimeout(params_.Timeout);  // the register has had the command's own time
        askForAnswer(&command);
    } else if (!readAnswerFrame(&command)) {
        // The answer may still come, and would then pass for the next command's.
        port_->Close();
        Reset();
    }
    if (answer_.empty()) params_.ENQSent = false;
}

TPrinterProtocol::Reply TPrinterProtocol::readReply() {
    for (int tries = 0; tries < 3; ++tries) {
        logger_.Debug("ReadAckChar try");
        auto byte = readByte();
        if (byte == 0xFF) byte = readByte();  // line noise in front of the real one
        if (!byte) return tries == 0 ? Reply::None : Reply::Noise;
        if (byte == ACK) return Reply::Ack;
        if (byte == NAK && tries == 0) return Reply::Nak;
        if (byte == NAK || byte == ENQ) return Reply::Unclear;
    }
    return Reply::Noise;
}

}  // namespace talvex
