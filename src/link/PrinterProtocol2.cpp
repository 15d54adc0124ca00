#include "link/PrinterProtocol2.h"

#include <stdexcept>
#include <thread>

#include "link/CommandMask.h"

namespace talvex {

Bytes TPrinterProtocol2::Encode(ByteView data) const {
    return encodeFrame2(encodeBody2(frameNumber_, data));
}

void TPrinterProtocol2::Send(TCommandRec& command) {
    refuseLongerThan(LongestCommand2, command.Command);
    try {
        exchange(command);
    } catch (...) {
        // The register may have taken the number; the next command must not be held for this one.
        synchronized_ = false;
        throw;
    }
}

void TPrinterProtocol2::Sync() {
    synchronized_ = false;
    port_->Purge();
    setTimeout(params_.Timeout);
    synchronize();
}

void TPrinterProtocol2::exchange(TCommandRec& command) {
    for (int failures = 0, mismatches = 0;;) {
        port_->Purge();
        received_.clear();
        setTimeout(params_.Timeout);
        synchronize();
        writeCommand(command.Command);
        command.TxData = sent_;

        setTimeout(command.Timeout);
        Frame answer;
        try {
            answer = readAnswer(command.Timeout);
        } catch (const std::exception& error) {
            logger_.Error("No answer: {}", error.what());
            if (++failures >= params_.MaxAnsCount || !port_->GetOpened()) noConnection();
            continue;
        }
        command.Answer = std::move(answer.data);
        command.RxData = received_;
        if (answer.number == frameNumber_) break;
        logger_.Debug("Frame number {}, expected {}", answer.number, frameNumber_);
        synchronized_ = false;
        // Behind a lost answer it means that the register has restarted, perhaps with the command
        // carried out: under a new number it would run twice.
        if (failures > 0 || ++mismatches >= params_.MaxCmdCount) noConnection();
    }
    // Somebody else had this number. The register has sent that answer once more and done nothing.
    if (!isAnswerTo(command.Command, command.Answer)) noConnection();
    ++frameNumber_;
}

void TPrinterProtocol2::synchronize() {
    if (synchronized_) return;
    write(encodeFrame2(encodeBody2(0, {})));
    const Frame answer =
        readFrame(Clock::now() + std::chrono::milliseconds(params_.Timeout), params_.Timeout);
    frameNumber_ = static_cast<std::uint16_t>(answer.number + 1);
    synchronized_ = true;
    if (params_.SyncTimeout <= 0) return;
    logger_.Debug("Sleep SyncTimeout {} ms", params_.SyncTimeout);
    std::this_thread::sleep_for(std::chrono::milliseconds(params_.SyncTimeout));
}

void TPrinterProtocol2::writeCommand(ByteView command) {
    const Bytes body = encodeBody2(frameNumber_, command);
    sent_ = encodeFrame2(body);
    if (Logger().Enabled()) {
        // Secrets are masked before reserved bytes become pairs: the pairs would give them away.
        const LoggedFrame logged = withoutSecrets(body, DataInBody2, command.size());
        Bytes shown = {FrameStart2};
        std::vector<bool> hidden = {false};
        for (std::size_t i = 0; i < logged.shown.size(); ++i) {
            const bool secret = i < logged.hidden.size() && logged.hidden[i];
            if (secret) {
                shown.push_back(0);
            } else {
                appendStuffed(shown, logged.shown[i]);
            }
            hidden.resize(shown.size(), secret);
        }
        logger_.WriteTxData(shown, hidden);
    }
    port_->Write(sent_);
}

Frame TPrinterProtocol2::readAnswer(std::int32_t timeout) {
    const auto deadline = Clock::now() + std::chrono::milliseconds(timeout);
    for (;;) {
        Frame answer = readFrame(deadline, timeout);
        // The previous answer once more. Taken for a lost number, it would make the command run
        // twice.
        if (answer.number != static_cast<std::uint16_t>(frameNumber_ - 1)) return answer;
        logger_.Debug("Late answer {}", answer.number);
    }
}

// A frame that has begun by the deadline may take the time-out once more.
Frame TPrinterProtocol2::readFrame(Clock::time_point deadline, std::int32_t timeout) {
    do {
        if (Clock::now() > deadline || !receiveByte()) noConnection();
    } while (received_.back() != FrameStart2);

    const std::size_t start = received_.size() - 1;
    for (;;) {
        Frame frame = decodeFrame2(ByteView(received_).subspan(start));
        if (frame.valid) return frame;
        if (frame.badEscape) throw std::runtime_error("Некорректный формат пакета");
        if (frame.missing == 0 || Clock::now() > deadline + std::chrono::milliseconds(timeout))
            noConnection();
        try {
            receive(frame.missing, timeout);
        } catch (const std::exception& error) {
            logger_.Error("{}", error.what());
            noConnection();
        }
    }
}

}  // namespace talvex
