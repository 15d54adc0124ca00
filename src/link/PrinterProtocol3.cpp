#include "link/PrinterProtocol3.h"

#include <stdexcept>

#include "foundation/Texts.h"
#include "link/CommandMask.h"
#include "link/Frames.h"

namespace talvex {

namespace {

constexpr std::uint8_t select = 0x90, selected = 0x91;

void logFrame(const TLogger& logger, std::string_view title, ByteView frame, std::size_t start,
              std::size_t length) {
    if (!Logger().Enabled()) return;
    const LoggedFrame logged = withoutSecrets(frame, start, length);
    logger.WriteData(title, logged.shown, logged.hidden);
}

}  // namespace

Bytes TPrinterProtocol3::Encode(ByteView data) const {
    logger_.WriteSeparator();
    logger_.Debug("Функция EncodeFrame");
    logFrame(logger_, "AData:", data, 0, data.size());
    logger_.WriteSeparator();
    Bytes frame = encodeFrame3(frameNumber_, data);
    logFrame(logger_, "Result:", frame, DataInFrame3, data.size());
    logger_.WriteSeparator();
    return frame;
}

void TPrinterProtocol3::Send(TCommandRec& command) {
    refuseLongerThan(LongestCommand3, command.Command);
    try {
        exchange(command);
    } catch (const std::exception& error) {
        logger_.Error("{}", error.what());
        throw;
    }
}

void TPrinterProtocol3::exchange(TCommandRec& command) {
    port_->Purge();
    setTimeout(params_.Timeout);
    if (!CheckVer()) throw std::runtime_error(GetRes("Многоканальный протокол не поддерживается."));
    frameNumber_ = frameNumber_ == 255 ? 1 : frameNumber_ + 1;
    sent_ = Encode(command.Command);
    received_.clear();
    logFrame(logger_, "->", sent_, DataInFrame3, command.Command.size());
    port_->Write(sent_);

    Bytes answer;
    setTimeout(command.Timeout);
    if (!readAnswer(answer, command.Timeout)) return;
    if (!isAnswerTo(command.Command, answer)) {
        logger_.Error("The answer to another command");
        return;
    }
    command.Answer = std::move(answer);
    command.TxData = std::move(sent_);
    command.RxData = std::move(received_);
}

bool TPrinterProtocol3::CheckVer() {
    logger_.WriteSeparator();
    logger_.Debug("Команда: PSEL, Выбор протокола");
    logger_.WriteSeparator();
    for (int tries = 1;; ++tries) {
        write({&select, 1});
        const auto reply = readByte();
        if (!reply) logger_.Debug("No answer");
        if (!reply || *reply == selected) return reply.has_value();
        if (tries == 2) return false;
        drainInput();  // an earlier answer may have come only now
    }
}

// This register may make a pause anywhere in its answer, so all of it may take the time-out.
bool TPrinterProtocol3::readAnswer(Bytes& answer, std::int32_t timeout) {
    constexpr std::size_t checksumSize = 2, mostConfirmations = 4;
    std::size_t start = 0;
    for (;;) {
        const ByteView bytes = ByteView(received_).subspan(start);
        Frame frame = decodeFrame3(bytes, frameNumber_);
        if (frame.missing == 0) {
            const int high = frame.checksum >> 8, low = frame.checksum & 0xFF;
            if (frame.valid) logger_.Debug("CRC16 = {:02X} {:02X}", high, low);
            if (frame.checksum != frame.expected)
                logger_.Error("CRC16 = {:02X} {:02X}, computed {:02X} {:02X}", high, low,
                              frame.expected >> 8, frame.expected & 0xFF);
            answer = std::move(frame.data);
            return frame.valid;
        }
        if (bytes.size() >= DataInFrame3 && frame.missing > checksumSize) {
            receive(frame.missing - checksumSize, timeout);
        } else if (!receiveByte()) {
            logger_.Error("Нет ответа");
            return false;
        }
        // A register that was late to read an earlier selection confirms twice.
        if (received_.back() == selected && received_.size() == start + 1 &&
            start < mostConfirmations)
            ++start;
    }
}

}  // namespace talvex
