// The connection to a register at another computer, through the remote driver server that runs
// there: the server frames the commands and can reserve its port for one client. Its members are
// called by name.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "foundation/Log.h"
#include "link/ConnectionParams.h"
#include "link/Interfaces.h"

namespace talvex {

using RemoteValue = std::variant<std::int32_t, std::string>;

// A connection to the server. Failures are exceptions.
class IRemoteServer {
  public:
    virtual ~IRemoteServer() = default;
    virtual bool Connected() = 0;
    // The server may write into the arguments.
    virtual RemoteValue Call(std::string_view method, std::vector<RemoteValue>& arguments) = 0;
    virtual RemoteValue Get(std::string_view property) = 0;
    virtual void Set(std::string_view property, const RemoteValue& value) = 0;
};

// Makes a connection to the server at this host; the port is 0 where the transport has its own.
using RemoteConnector = std::function<std::unique_ptr<IRemoteServer>(const std::string&, int)>;

// No transport to real servers exists on this system, so this one always fails.
std::unique_ptr<IRemoteServer> connectRemoteServer(const std::string& host, int port);

class TRemoteDriver : public IPrinterDriver {
  public:
    TRemoteDriver(TConnectionParams& params, RemoteConnector connector)
        : params_(params), connector_(std::move(connector)) {}

    // Whatever needs the server connects by itself.
    void Connect() override;
    void Disconnect() override;
    void Send(TCommandRec& command) override;
    std::string ServerVersion() override;
    void OpenCheck(int portNumber, int password) override;
    void CloseCheck(int portNumber) override;
    void LockPort() override;
    void OpenPort() override;
    void ClosePort() override;
    void UnlockPort() override;
    void AdminUnlockPorts() override;
    void AdminUnlockPort(int portNumber) override;
    std::string GetPortName() override;
    bool GetPortOpened() override { return portOpened_; }
    bool GetPortLocked() override { return portLocked_; }

  protected:
    virtual std::unique_ptr<IRemoteServer> connectServer() const = 0;
    bool connected() const { return server_ && server_->Connected(); }

    TConnectionParams& params_;
    RemoteConnector connector_;
    bool portOpened_ = false;

  private:
    IRemoteServer& server();
    void call(std::string_view method, std::vector<RemoteValue> arguments = {});

    TLogger logger_{"TRemoteDriver"};
    std::unique_ptr<IRemoteServer> server_;
    bool portLocked_ = false;
};

// Over a socket.
class TTCPDriver final : public TRemoteDriver {
  public:
    explicit TTCPDriver(TConnectionParams& params, RemoteConnector connector = connectRemoteServer)
        : TRemoteDriver(params, std::move(connector)) {}

    std::string GetPortName() override;
    bool GetPortOpened() override { return portOpened_ && connected(); }

  private:
    std::unique_ptr<IRemoteServer> connectServer() const override;
};

// As an object of another computer.
class TDCOMDriver final : public TRemoteDriver {
  public:
    explicit TDCOMDriver(TConnectionParams& params, RemoteConnector connector = connectRemoteServer)
        : TRemoteDriver(params, std::move(connector)) {}

    std::string GetPortName() override;

  private:
    std::unique_ptr<IRemoteServer> connectServer() const override;
};

}  // namespace talvex
