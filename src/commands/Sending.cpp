// The road of every command: from its bytes to the connection driver, and from the answer to the
// driver's state and the result.

#include <fmt/format.h>

#include <algorithm>
#include <mutex>
#include <system_error>

#include "commands/AnswerLayouts.h"
#include "commands/DriverBusy.h"
#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/Patience.h"
#include "commands/marking/MarkingState.h"
#include "commands/shifts/Shifts.h"
#include "commands/storage/OperatorExchange.h"
#include "foundation/BinUtils.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Format.h"
#include "foundation/PrinterError.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"
#include "foundation/Vocabulary.h"
#include "link/CommandMask.h"
#include "link/SerialPort.h"

namespace talvex {

namespace {

std::uint16_t codeOf(ByteView command) {
    if (command.empty()) return 0;
    if (command[0] == 0xFF && command.size() > 1) return 0xFF00 | command[1];
    return command[0];
}

bool beginsWith(ByteView bytes, std::initializer_list<std::uint8_t> start) {
    return bytes.size() >= start.size() && std::equal(start.begin(), start.end(), bytes.begin());
}

// Sent twice they do no harm, so they are sent again behind an error answer.
bool isRepeatable(std::uint16_t code) {
    constexpr std::uint16_t codes[] = {0x10, 0x11, 0x1E,   0x1F,   0x26,  0x2E,
                                       0xF7, 0xFC, 0xFF01, 0xFF04, 0xFF0A};
    return std::find(std::begin(codes), std::end(codes), code) != std::end(codes);
}

bool isTaxCommand(std::uint16_t code) {
    return (code >= 0x64 && code <= 0x69) || code == 0xCD || code == 0xD2 || code == 0xD3;
}

// What plug-ins ask about a receipt, the shift and the register.
bool isQuestion(std::uint16_t code) {
    constexpr std::uint16_t codes[] = {0x11,   0x1A,   0x1B,   0x1F,   0x26,   0x89,
                                       0xFF01, 0xFF02, 0xFF09, 0xFF0A, 0xFF40, 0xFEF4};
    return std::find(std::begin(codes), std::end(codes), code) != std::end(codes);
}

// The queries by which the driver learns what register it talks to.
bool asksForModel(std::uint16_t code) {
    return code == 0xFC || code == 0x16 || code == 0xF7 || code == 0xD1;
}

// Whatever the answer says.
bool alwaysSucceeds(ByteView command) { return beginsWith(command, {0xFE, 0xFB}); }

struct AnswerParts {
    int error;
    ByteView payload;
};

AnswerParts split(ByteView answer) {
    CheckMinLength(answer, 2);
    // A register that does not know the FF series answers it with one code byte.
    const std::size_t errorAt = answer[0] == 0xFF && answer.size() > 2 ? 2 : 1;
    return {answer[errorAt], answer.subspan(errorAt + 1)};
}

// The parts of a frame between bars.
std::string AnswerToHex(ByteView answer) {
    const std::size_t leading = answer.size() > 2 && answer[2] == 0xFF ? 5 : 4;
    std::string text;
    for (std::size_t i = 0; i < answer.size(); ++i) {
        text += StrToHex(answer.subspan(i, 1));
        if (i + 1 == answer.size()) break;
        text += i < leading || i + 2 == answer.size() ? " | " : " ";
    }
    return text;
}

}  // namespace

int TFiscalPrinter::Send(const Command& command) { return send(command, false); }

int TFiscalPrinter::whenPrinted(const Command& command) {
    return whenPrinted([&] { return Send(command); });
}

int TFiscalPrinter::whenPrinted(FunctionRef<int()> command) {
    const Patience patience(longestWait, std::chrono::milliseconds(50));
    for (;;) {
        const int code = command();
        if (!refusal::isBusy(code) || !patience.again()) return code;
        if (const int waited = letPrinterFinish()) return waited;
    }
}

int TFiscalPrinter::send(const Command& command, bool isAuthorized) {
    if (command.failure()) return HandleException(*command.failure());
    if (updateIsRunning()) return setResult(result::UpdateRunning, GetRes(text::UpdateRunning));
    const std::lock_guard guard(sendLock_);
    if (const int code = checkMoneyUnits(command)) return code;
    const int code = DoSend(command.bytes(), isAuthorized);
    if (code == result::Success) operatorExchange_->OFDStartPoll();
    if (code > 0)
        tellBridge([&](IBridgeEvents& bridge, const std::string& serial) {
            bridge.CommandFailed(serial, code, ResultCodeDescription);
        });
    RestartIdleTime();
    return code;
}

// A status that was asked for since the command was built may have shown that its sums are a
// hundred times too high by now.
int TFiscalPrinter::checkMoneyUnits(const Command& command) try {
    if (command.summFactor() == 0 || command.summFactor() == GetSummFactor())
        return result::Success;
    return setResult(result::OtherFailure, GetRes(text::MoneyUnitsChanged));
} catch (const std::exception& error) {
    return HandleException(error);
}

Bytes TFiscalPrinter::Ask(const Command& question, std::chrono::milliseconds patience) {
    constexpr std::chrono::seconds mostForOne{5};  // or one that is lost outlasts the patience
    const Patience wait(patience, std::chrono::milliseconds(100));
    for (;;) try {
            return Execute(question, mostForOne);
        } catch (const std::exception& error) {
            const auto* known = dynamic_cast<const EDriverError*>(&error);
            const int code = known ? known->ErrorCode() : result::OtherFailure;
            const bool mayChange = code < 0 || refusal::isBusy(code);
            if (question.failure() || !mayChange || !wait.again()) throw;
        }
}

Bytes TFiscalPrinter::Execute(const Command& command, std::chrono::milliseconds most) {
    if (command.failure()) throw *command.failure();
    if (updateIsRunning()) RaiseError(result::UpdateRunning, GetRes(text::UpdateRunning));
    const std::lock_guard guard(sendLock_);
    const DriverBusy busy;
    TCommandRec record = announce(command.bytes());
    record.Timeout = static_cast<int>(std::min<std::int64_t>(record.Timeout, most.count()));
    try {
        exchange(record);
    } catch (const EDriverError& error) {
        if (error.ErrorCode() == result::RemoteFailure) dropConnection();
        throw;
    }
    if (alwaysSucceeds(record.Command)) return {};
    const auto [error, payload] = split(record.Answer);
    if (error != 0) RaiseError(error, GetErrorDescription(error, true));
    return {payload.begin(), payload.end()};
}

// Repeats what may be repeated when the register answers with an error, and asks the register for
// its own text of an error. The caller holds the send lock.
int TFiscalPrinter::DoSend(const Bytes& command, bool isAuthorized) {
    const DriverBusy busy;
    const std::uint16_t code = codeOf(command);
    ClearResult();
    logger_.Debug("CommandCode={:04X}", code);

    const int attempts = isRepeatable(code) ? std::max(connectionParams_.CommandRetryCount, 1) : 1;
    for (int attempt = 1;; ++attempt) {
        const int withheld = withheldCommands();
        const int result = SendCommand(command, isAuthorized);
        const bool isRefused = result > 0 && withheldCommands() == withheld;
        const bool repeats = isRefused && attempt < attempts;
        // Ahead of the plug-ins: what they ask makes the register forget its last error.
        if (isRefused && !repeats && wantsErrorText(code, result)) askForErrorText(result);
        receipts_.behind(*this, code, result);
        if (PluginsEnabled) plugins_.AfterCommand(code);
        if (!repeats) return result;
        logger_.Debug("Повтор команды {}/{}", attempt, attempts);
    }
}

bool TFiscalPrinter::wantsErrorText(std::uint16_t code, int result) const {
    return result > 0 && result != refusal::StillPrinting && result != refusal::PowerFailure &&
           code != 0xFC && code != 0x16 && code != 0xF7 && !ownErrorRequest_ &&
           RequestErrorDescription && model_.GetCapErrorDescription();
}

void TFiscalPrinter::askForErrorText(int result) {
    failedInput_ = FECRInput, failedOutput_ = FECROutput;
    const std::string ownText = ResultCodeDescription;
    const int request = SendCommand({0x6B});
    if (PluginsEnabled) plugins_.AfterCommand(0x6B);
    if (request < 0) ResultCodeDescription = GetRes(text::ErrorTextFailed);
    // A register without such texts refuses the question or has none for this error; why it refused
    // is not what failed.
    if (request > 0 || trim(ResultCodeDescription).empty()) ResultCodeDescription = ownText;
    ResultCode = result;
}

// By plug-ins, or for the marking codes that it sells.
bool TFiscalPrinter::isReceiptFollowed() const {
    return (PluginsEnabled && plugins_.FollowReceipts()) || !marking_->sold.empty();
}

// One attempt, of which the plug-ins hear beforehand.
int TFiscalPrinter::SendCommand(const Bytes& command, bool isAuthorized) {
    TCommandRec record;
    record.Code = codeOf(command);
    int code = result::Success;
    try {
        prepareFor(command);
        record = announce(command);
        inOneRound([&] {
            if (isReceiptFollowed()) receipts_.ahead(*this, record.Code);
            if (PluginsEnabled) plugins_.BeforeCommand(record.Code);
        });
        // Last, since the proof holds for the very next command, and a plug-in may take minutes.
        isAuthorized ? exchangeAuthorized(record) : exchange(record);
        code = DecodeOutput(record);
    } catch (const std::exception& error) {
        code = HandleException(error);
    }
    noteExchange(record, code);
    FRxData = std::move(record.Answer);
    return code;
}

// What must be known of the register before this command and its answer make sense.
void TFiscalPrinter::prepareFor(ByteView command) {
    if (asksForModel(codeOf(command))) return;
    GetPrinterModel();
    const AnswerLayout* layout = findAnswerLayout(command);
    if (layout && layout->carriesSums) GetSummFactor();
}

TCommandRec TFiscalPrinter::announce(const Bytes& command) const {
    TCommandRec record;
    record.Code = codeOf(command);
    record.Command = command;
    record.Timeout = GetCmdTimeout(record.Code);
    if (!Logger().Enabled()) return record;
    record.Name = fmt::format("{}: {:02X}h, {}", GetRes(text::Command), record.Code,
                              GetCommandName(record.Code));
    logger_.WriteSeparator();
    logger_.Debug("{}", record.Name);
    logger_.WriteSeparator();
    return record;
}

void TFiscalPrinter::inOneRound(FunctionRef<void()> hooks) {
    const bool isOutermost = !heardInRound_;
    if (isOutermost) heardInRound_.emplace();
    struct End {
        ~End() {
            if (isOutermost) heard.reset();
        }
        const bool isOutermost;
        std::optional<std::map<Bytes, TCommandRec>>& heard;
    } const end{isOutermost, heardInRound_};
    hooks();
}

void TFiscalPrinter::exchange(TCommandRec& record) {
    if (!heardInRound_) return exchangeNow(record);
    // Anything else may change what the register would say.
    if (!isQuestion(layoutCode(record.Command))) {
        heardInRound_->clear();
        return exchangeNow(record);
    }
    if (const auto heard = heardInRound_->find(record.Command); heard != heardInRound_->end()) {
        logger_.Debug("The register has just answered this");
        record = heard->second;
        return;
    }
    exchangeNow(record);
    if (errorIn(record.Answer) == 0) heardInRound_->emplace(record.Command, record);
}

void TFiscalPrinter::exchangeNow(TCommandRec& record) {
    try {
        IPrinterDriver& driver = GetDriver();
        driver.OpenPort();
        driver.Send(record);
    } catch (...) {
        FConnected = false;
        if (connection_ && connectionParams_.UseTCP) {
            logger_.Debug("Close socket due exception");
            connection_->ClosePort();
        }
        throw;
    }
    FConnected = true;
    if (reachedAt_.empty()) reachedAt_ = addressAsSet();
}

int TFiscalPrinter::errorIn(ByteView answer) { return split(answer).error; }

int TFiscalPrinter::DecodeOutput(const TCommandRec& record) {
    if (alwaysSucceeds(record.Command)) return ClearResult();
    const auto [error, payload] = split(record.Answer);
    if (error != 0)
        return setResult(error,
                         GetErrorDescription(error, known_.FGetPrinterModel && model_.GetCapFN()));

    const bool errorText = record.Code == 0x6B && !ownErrorRequest_;
    if (!errorText) ClearResult();
    decodeAnswer(*this, {record.Command, payload});
    return result::Success;
}

int TFiscalPrinter::GetCmdTimeout(std::uint16_t code) const {
    const bool builtIn = FModel != 0 && catalogue_.TimeoutsUsing != 1;
    const TPrinterCommand* known = builtIn ? nullptr : catalogue_.ItemByCode(code);
    const int given = UseCommandTimeout ? static_cast<int>(FCommandTimeout)
                      : known           ? static_cast<int>(known->Timeout)
                                        : 0;
    return given > 0 ? given : GetCommandTimeout(code);
}

void TFiscalPrinter::noteExchange(TCommandRec& record, int code) {
    if (isTaxCommand(record.Code) && !record.Command.empty()) {  // empty: it was never sent
        devices_.FLDTaxPassword = static_cast<std::int32_t>(BinToInt(record.Command, 1, 4));
        devices_.FLDIsEnteredTaxPassword = true;
    }
    if (record.Code == 0x6B && code > 0 && !ownErrorRequest_) {  // and not what failed
        FECRInput = failedInput_, FECROutput = failedOutput_;
        return logger_.Debug("({}, {:02X}h) {}", code, code, ResultCodeDescription);
    }
    if (carriesKey(record.Command)) {
        const ByteView start = ByteView(record.Command).first(2);
        Bytes& sent = record.TxData;
        const auto key = std::search(sent.begin(), sent.end(), start.begin(), start.end());
        sent.resize(key == sent.end() ? 0 : key - sent.begin() + start.size());
    }
    if (asksForPlainData(record.Command)) record.RxData.clear();
    FECRInput = std::move(record.TxData);
    FECROutput = std::move(record.RxData);
    if (code > 0) {
        logger_.Error("({}, {:02X}h) {}", code, code, ResultCodeDescription);
    } else if (code < 0) {
        logger_.Error("({}) {}", code, ResultCodeDescription);
    }
}

std::string TFiscalPrinter::GetECRInput() const {
    return FECRInput ? StrToHex(*FECRInput) + " " : std::string();
}

std::string TFiscalPrinter::GetECROutput() const {
    return FECROutput ? AnswerToHex(*FECROutput) : std::string();
}

int TFiscalPrinter::HandleException(const std::exception& error) {
    logger_.Error("Handle Exception {}", error.what());
    if (dynamic_cast<const ECommError*>(&error))
        return setResult(result::NoConnection, GetRes(text::NoConnection));
    systemFailed_ = dynamic_cast<const std::system_error*>(&error) != nullptr;
    const auto* known = dynamic_cast<const EDriverError*>(&error);
    const int code = known ? known->ErrorCode() : result::OtherFailure;
    // What has failed in the remote server is not repaired but replaced.
    if (code == result::RemoteFailure) dropConnection();
    return setResult(code, reasonOf(error));
}

int TFiscalPrinter::guarded(FunctionRef<void()> work) try {
    work();
    return ClearResult();
} catch (const std::exception& error) {
    return HandleException(error);
}

int TFiscalPrinter::setResult(int code, std::string_view text) {
    ResultCode = code;
    ResultCodeDescription = text;
    return code;
}

int TFiscalPrinter::ClearResult() { return setResult(result::Success, GetRes(text::NoErrors)); }

int TFiscalPrinter::NotSupported() {
    return setResult(result::NotSupported, GetRes(text::NotSupported));
}

int TFiscalPrinter::InvalidParam(std::string_view name) {
    const EDriverError error = InvalidProperty(name);
    return setResult(error.ErrorCode(), error.what());
}

void TFiscalPrinter::Check(int code) const {
    if (code != result::Success) RaiseError(code, ResultCodeDescription);
}

int TFiscalPrinter::SaveState() {
    savedState_ = std::make_shared<const CopiedState>(*this);
    return result::Success;
}

int TFiscalPrinter::RestoreState() {
    static_cast<CopiedState&>(*this) = *savedState_;
    return result::Success;
}

void TFiscalPrinter::keepHostValues(FunctionRef<void()> work) {
    const Kept kept(static_cast<CopiedState&>(*this), static_cast<HeardState&>(*this), savedState_,
                    fieldMin_, fieldMax_, systemFailed_);
    work();
}

int TFiscalPrinter::ReadErrorDescription() {
    ownErrorRequest_ = true;
    const int code = Send(Cmd(0x6B).Byte(ErrorCode));
    ownErrorRequest_ = false;
    return code;
}

int TFiscalPrinter::SendLongData() { return Send(Cmd(0xFFF2).Password().Data(FLongData)); }

int TFiscalPrinter::sendInSession(const Command& command, bool isAuthorized) {
    if (command.failure()) return HandleException(*command.failure());
    if (const int code = shifts::SafeOpenSession(*this)) return code;
    return isAuthorized ? SendAuth(command) : whenPrinted(command);
}

// A cashier who only reads what is wrong would sell the item again, and so would a host that
// repeats what was refused for lack of paper.
int TFiscalPrinter::failBehindItem(int code) {
    if (code == refusal::NoPaper) code = result::NoPaper;
    return setResult(code, Format(GetRes(text::ItemIsInReceipt), ResultCodeDescription));
}

int TFiscalPrinter::LoadBarcodeData(int blockType, ByteView data) {
    constexpr std::size_t blockSize = 64, mostBlocks = 256;
    if (data.size() > mostBlocks * blockSize)
        return setResult(result::TLVTooLong, GetRes(text::TLVTooLong));
    if (Logger().Enabled())
        logger_.Debug("Load data to buffer (BlockType = {}) : {}", blockType, StrToHex(data));
    for (int number = 0; !data.empty(); ++number) {
        const ByteView block = data.first(std::min(blockSize, data.size()));
        const int code =
            whenPrinted(Cmd(0xDD).Password().Number(blockType, 1).Number(number, 1).Data(block));
        if (code != result::Success) return code;
        data = data.subspan(block.size());
    }
    return result::Success;
}

int TFiscalPrinter::sendLoaded(ByteView data, const Command& command) {
    // Nobody else may fill the register's buffer meanwhile.
    const std::lock_guard guard(sendLock_);
    constexpr int tlvBlocks = 1;
    if (const int code = LoadBarcodeData(tlvBlocks, data)) return code;
    return whenPrinted(command);
}

}  // namespace talvex
