#include "link/LinkHost.h"

#include "foundation/DriverError.h"
#include "platform/SettingsStore.h"

using namespace talvex;

int count(const std::string& text, const std::string& part) {
    int found = 0;
    for (auto at = text.find(part); at != text.npos; at = text.find(part, at + 1)) ++found;
    return found;
}

LinkHost::LinkHost(emulator::Protocol protocol, int comNumber) {
    device.speak(protocol);
    params.ProtocolType = static_cast<int>(protocol);
    params.Timeout = 100;
    if (comNumber == 0) {
        params.UseIPAddress = true;
        params.IPAddress = "127.0.0.1";
        params.TCPPort = device.listen();
        params.UseTCP = true;
        return;
    }
    const std::string terminal = device.openTerminal();
    changeSettings(SettingsRoot::User, [&](SettingsKey& root) {
        root.make("SOFTWARE\\Veltaria\\Talvex\\SerialPorts")
            .values["COM" + std::to_string(comNumber)] = terminal;
    });
    params.ComNumber = comNumber;
}

TCommandRec LinkHost::exchange(const std::string& command) {
    if (!driver_) {
        if (params.UseTCP) {
            driver_ = std::make_unique<TTCPSocketDriver>(params);
        } else {
            driver_ = std::make_unique<TLocalDriver>(params);
        }
    }
    TCommandRec record;
    record.Command = emulator::fromHex(command);
    record.Code = record.Command[0];
    record.Timeout = commandTimeout;
    try {
        driver_->OpenPort();
        driver_->Send(record);
    } catch (...) {
        if (params.UseTCP) driver_->ClosePort();
        throw;
    }
    return record;
}

std::string LinkHost::failure(const std::string& command) try {
    return "answered " + answer(command);
} catch (const EDriverError& error) {
    return std::to_string(error.ErrorCode()) + " " + error.what();
} catch (const std::exception& error) {
    return error.what();
}

void LinkHost::startAnew() {
    driver_.reset();
    const TConnectionParams usual;
    params.ENQSent = usual.ENQSent;
    params.SecretIsDue = usual.SecretIsDue;
}

std::string LinkHost::said(const std::string& command) {
    device.clearTranscript();
    const std::string given = answer(command);
    return given.empty() ? "no answer" : device.transcript();
}
