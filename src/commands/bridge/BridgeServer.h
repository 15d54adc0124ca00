// What the marking-code device service gets from the driver objects of this process: which
// registers there are, what they say of themselves, their fiscal storages' encryption, and events
// of those that it has subscribed to.
//
// One object serves the process and lives as long as it. Any thread may call.
#pragma once

#include <condition_variable>
#include <list>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "commands/BridgeEvents.h"
#include "commands/bridge/BridgeLink.h"
#include "commands/bridge/BridgeMessages.h"
#include "platform/FunctionRef.h"

namespace talvex {

class TFiscalPrinter;

class BridgeServer : public IBridgeEvents {
  public:
    static BridgeServer& Instance();

    void AddDriver(TFiscalPrinter& driver);
    void RemoveDriver(TFiscalPrinter& driver);  // waits for the request that uses it

    std::string Serve(const std::string& request);    // the answer, if there is one
    bool isConnected() { return link_.Connected(); }  // to the service

    bool IsSubscribed(const std::string& serial) override;
    void CommandFailed(const std::string& serial, int code, const std::string& text) override;
    void CodeSent(const std::string& serial, const TimcDataOnline& code) override;
    void ReceiptClosed(const std::string& serial, int document,
                       const std::vector<TexKi>& codes) override;
    void ShiftOpened(const std::string& serial) override;
    void ShiftClosed(const std::string& serial) override;
    void CashierNamed(const std::string& serial, const std::string& name) override;
    void UpdateStarts() override { link_.HessumDisconnect(); }
    void UpdateEnded() override;

  private:
    BridgeServer() = default;

    struct Driver {
        TFiscalPrinter* printer;
        std::string serial;  // as it last told
        int users = 0;
    };

    struct TSubscript {
        bool markPossible = true;
        std::string markReason = "All Ok";
    };

    // Both do the work with an object that serves this register, and give 0 or the error by which
    // the service learns why there is none. An empty serial number stands for any register.
    using Work = FunctionRef<void(TFiscalPrinter&)>;
    int withDriver(const std::string& serial, Work work);
    int withTemporaryDriver(const std::string& serial, Work work);
    bool tryDrivers(FunctionRef<bool(const Driver&)> wanted, FunctionRef<bool(Driver&)> use);

    std::optional<std::string> refresh(TFiscalPrinter& driver);  // gives the serial number
    std::optional<TEcrInfo> cached(const std::string& serial);

    std::string answer(const THessumHeader& request, TFiscalPrinter& driver);
    std::string connect(const std::string& serial);
    std::string getEcrInfo(const std::string& serial, TFiscalPrinter& driver);
    std::string transformData(const THessumHeader& request, TFiscalPrinter& driver);
    void permit(const THessumHeader& request);

    std::mutex mutex_;  // of all below but the link
    std::condition_variable released_;
    std::list<Driver> drivers_;
    std::vector<TEcrInfo> cache_;
    std::map<std::string, int> devices_;  // the logical device of each register, by serial number
    std::map<std::string, TSubscript> subscripts_;  // by serial number

    BridgeLink link_{[this](const std::string& request) { return Serve(request); }};
};

// Makes a driver object known to the service for as long as this lives.
class BridgeMembership {
  public:
    explicit BridgeMembership(TFiscalPrinter& driver) : driver_(driver) {
        BridgeServer::Instance().AddDriver(driver);
    }
    ~BridgeMembership() { BridgeServer::Instance().RemoveDriver(driver_); }
    BridgeMembership(const BridgeMembership&) = delete;
    BridgeMembership& operator=(const BridgeMembership&) = delete;

  private:
    TFiscalPrinter& driver_;
};

}  // namespace talvex
