// The road of every command: from its bytes to the connection driver, and from the answer to the
// result.

#include <fmt/format.h>

#include <mutex>

#include "commands/FiscalPrinter.h"
#include "foundation/BinUtils.h"
#include "foundation/DriverError.h"
#include "foundation/PrinterError.h"
#include "foundation/Texts.h"
#include "link/Drivers.h"

namespace talvex {

namespace {

enum ConnectionKind { LocalPort = 0, RemoteTcp = 1, RemoteDcom = 2, TcpSocket = 6, Ppp = 7 };

std::uint16_t codeOf(ByteView command) {
    if (command.empty()) return 0;
    if (command[0] == 0xFF && command.size() > 1) return 0xFF00 | command[1];
    return command[0];
}

// As register protocols are usually written down: the parts of the frame between bars.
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

int TFiscalPrinter::Send(const ::talvex::Command& command) {
    if (command.failure()) return HandleException(*command.failure());
    const std::lock_guard guard(sendLock_);
    ClearResult();
    return SendCommand(command.bytes());
}

int TFiscalPrinter::SendCommand(const Bytes& command) {
    TCommandRec exchange;
    exchange.Code = codeOf(command);
    exchange.Name = fmt::format("{}: {:02X}h", GetRes(text::Command), exchange.Code);
    exchange.Command = command;
    exchange.Timeout = UseCommandTimeout ? FCommandTimeout : 10'000;
    logger_.WriteSeparator();
    logger_.Debug("{}", exchange.Name);
    logger_.WriteSeparator();

    int code = result::Success;
    try {
        GetDriver().OpenPort();
        GetDriver().Send(exchange);
        FConnected = true;
        code = DecodeOutput(exchange);
    } catch (const std::exception& error) {
        code = HandleException(error);
        FConnected = FConnected && code != result::NoConnection;
        // The next command connects anew: an answer that is still on its way must not meet it.
        if (ConnectionType == TcpSocket && connection_) connection_->ClosePort();
    }
    ECRInput = StrToHex(exchange.TxData) + " ";
    ECROutput = AnswerToHex(exchange.RxData);
    if (code != result::Success) {
        const std::string number =
            code > 0 ? fmt::format("{}, {:02X}h", code, code) : fmt::format("{}", code);
        logger_.Error("({}) {}", number, ResultCodeDescription);
    }
    return code;
}

int TFiscalPrinter::DecodeOutput(const TCommandRec& exchange) {
    const Bytes& answer = exchange.Answer;
    if (exchange.Command.size() > 1 && exchange.Command[0] == 0xFE && exchange.Command[1] == 0xFB)
        return ClearResult();
    if (answer.size() < 2) RaiseError(result::AnswerLength, GetRes(text::AnswerLength));
    // A register that does not know the FF series answers it with one code byte.
    const std::size_t errorAt = answer[0] == 0xFF && answer.size() > 2 ? 2 : 1;
    const int error = answer[errorAt];
    if (error) return setResult(error, GetErrorDescription(error, false));
    return ClearResult();
}

int TFiscalPrinter::HandleException(const std::exception& error) {
    logger_.Error("Handle Exception {}", error.what());
    const auto* known = dynamic_cast<const EDriverError*>(&error);
    return setResult(known ? known->ErrorCode() : result::OtherFailure, error.what());
}

int TFiscalPrinter::setResult(int code, std::string text) {
    ResultCode = code;
    ResultCodeDescription = std::move(text);
    return code;
}

IPrinterDriver& TFiscalPrinter::GetDriver() {
    if (!connection_) connection_ = CreateDriver();
    return *connection_;
}

std::unique_ptr<IPrinterDriver> TFiscalPrinter::CreateDriver() {
    logger_.Debug("CreateDriver: {}", ConnectionType);
    connectionParams_.UseTCP = ConnectionType == TcpSocket || ConnectionType == Ppp;
    switch (ConnectionType) {
        case TcpSocket:
            return std::make_unique<TTCPSocketDriver>(connectionParams_);
        case RemoteTcp:
        case RemoteDcom:
        case Ppp:
            RaiseError(result::NotSupported, GetRes(text::NotSupported));
        case 3:
        case 4:
        case 5:
            throw std::runtime_error(GetRes("Не  поддерживается"));
        default:
            return std::make_unique<TLocalDriver>(connectionParams_);
    }
}

}  // namespace talvex
