#include "link/RemoteDriver.h"

#include <fmt/format.h>

#include <stdexcept>

#include "foundation/DriverError.h"
#include "foundation/Texts.h"
#include "foundation/Vocabulary.h"
#include "link/CommandMask.h"
#include "platform/Machine.h"

namespace talvex {

namespace {

std::int32_t numberIn(const RemoteValue& value) {
    const auto* number = std::get_if<std::int32_t>(&value);
    return number ? *number : 0;
}

std::string textIn(const RemoteValue& value) {
    const auto* text = std::get_if<std::string>(&value);
    return text ? *text : "";
}

// Anything but 0 is the server's own error, of which it has the text.
void check(IRemoteServer& server, const RemoteValue& result) {
    if (const int code = numberIn(result))
        RaiseError(code, textIn(server.Get("ResultDescription")));
}

// "01ab7f"; hidden bytes are shown as asterisks.
std::string toHex(ByteView bytes, const std::vector<bool>& hidden = {}) {
    std::string text;
    text.reserve(bytes.size() * 2);
    for (std::size_t i = 0; i < bytes.size(); ++i)
        text += i < hidden.size() && hidden[i] ? "**" : fmt::format("{:02x}", bytes[i]);
    return text;
}

int digitOf(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'a' && c <= 'f') return c - 'a' + 10;
    if (c >= 'A' && c <= 'F') return c - 'A' + 10;
    throw std::runtime_error("Неверный формат данных");
}

// An odd last digit is ignored.
Bytes fromHex(const std::string& text) {
    Bytes bytes;
    bytes.reserve(text.size() / 2);
    for (std::size_t i = 0; i + 1 < text.size(); i += 2)
        bytes.push_back(static_cast<std::uint8_t>(digitOf(text[i]) << 4 | digitOf(text[i + 1])));
    return bytes;
}

}  // namespace

std::unique_ptr<IRemoteServer> connectRemoteServer(const std::string&, int) {
    RaiseError(
        result::RemoteFailure,
        GetRes(text::RemoteFailure) +
            GetRes(": удалённый сервер драйвера не поддерживается в данной версии драйвера"));
}

void TRemoteDriver::Connect() {
    logger_.Debug("Connect");
    Disconnect();
    auto server = connectServer();
    std::vector<RemoteValue> client = {currentProcessId(), std::string(), GetCompName()};
    check(*server, server->Call("Connect", client));
    server_ = std::move(server);
    portOpened_ = false;
}

void TRemoteDriver::Disconnect() {
    if (server_) logger_.Debug("Disconnect");
    server_.reset();
}

IRemoteServer& TRemoteDriver::server() {
    if (!connected()) Connect();
    return *server_;
}

void TRemoteDriver::call(std::string_view method, std::vector<RemoteValue> arguments) {
    IRemoteServer& remote = server();
    check(remote, remote.Call(method, arguments));
}

void TRemoteDriver::Send(TCommandRec& command) {
    const HiddenDumps hidden(asksForSecrets(command.Command));
    const auto logged = withoutSecrets(command.Command, 0, command.Command.size());
    logger_.WriteTxData(logged.shown, logged.hidden);
    logger_.Debug("-> ({})", toHex(logged.shown, logged.hidden));

    // One connection for the whole exchange: another would know nothing of it.
    IRemoteServer& remote = server();
    std::vector<RemoteValue> exchange = {command.Timeout, toHex(command.Command), 0};
    const std::string answer = textIn(remote.Call("SendData", exchange));
    logger_.Debug("<- ({})", HiddenDumps::Active() ? "***" : answer);
    // A failed exchange carries what went over the line as well.
    command.Answer = fromHex(answer);
    command.RxData = fromHex(textIn(remote.Get("RawAnswer")));
    command.TxData = fromHex(textIn(remote.Get("RawTxData")));
    logger_.WriteRxData(command.RxData);
    check(remote, exchange.back());
}

std::string TRemoteDriver::ServerVersion() {
    return connected() ? textIn(server_->Get("FileVersion")) : "недоступна";
}

void TRemoteDriver::OpenCheck(int portNumber, int password) {
    std::vector<RemoteValue> arguments = {portNumber, password};
    server().Call("OpenCheck", arguments);
}

void TRemoteDriver::CloseCheck(int portNumber) {
    std::vector<RemoteValue> arguments = {portNumber};
    server().Call("CloseCheck", arguments);
}

void TRemoteDriver::LockPort() {
    call("LockPort", {params_.ComNumber});
    portLocked_ = true;
}

void TRemoteDriver::OpenPort() {
    server().Set("ProtocolType", params_.ProtocolType);
    call("OpenPort", {params_.ComNumber, params_.BaudRate, params_.Timeout});
    portOpened_ = true;
}

void TRemoteDriver::ClosePort() {
    std::vector<RemoteValue> none;
    if (connected()) server_->Call("ClosePort", none);
}

void TRemoteDriver::UnlockPort() {
    call("UnlockPort");
    portLocked_ = false;
}

void TRemoteDriver::AdminUnlockPorts() {
    call("AdminUnlockPorts");
    portLocked_ = false;
}

void TRemoteDriver::AdminUnlockPort(int portNumber) {
    call("AdminUnlockPort", {portNumber});
    portLocked_ = false;
}

std::string TRemoteDriver::GetPortName() {
    return fmt::format("COM{}:{}", params_.ComNumber, BaudRateToStr(params_.BaudRate));
}

std::string TTCPDriver::GetPortName() {
    return fmt::format("TCP:{}:{} {}", params_.IPAddress, params_.TCPPort,
                       TRemoteDriver::GetPortName());
}

std::unique_ptr<IRemoteServer> TTCPDriver::connectServer() const {
    const std::string& host = params_.GetHost();
    return connector_(host.empty() ? GetCompName() : host, params_.TCPPort);
}

std::string TDCOMDriver::GetPortName() {
    return fmt::format("DCOM:{} {}", params_.ComputerName, TRemoteDriver::GetPortName());
}

std::unique_ptr<IRemoteServer> TDCOMDriver::connectServer() const {
    return connector_(params_.ComputerName, 0);
}

}  // namespace talvex
