// Looks for registers on the serial ports of this computer, on all of them at the same time: each
// port has a worker, which drives an automation object of its own through the speeds that a
// register may be set to. Whoever started the search asks from time to time what is known.
#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "foundation/NotifyThread.h"
#include "platform/FunctionRef.h"
#include "platform/SerialLine.h"

namespace talvex {

struct TSearchOptions {
    bool Selected = true;      // a port that is not ends at once
    bool ShortSearch = false;  // only the two most likely speeds
    bool NoBaudrate = false;   // only the first of them
    bool DoTechReset = false;  // bring a register back to work that has lost its memory
    int ConnectionType = 0;
};

// What the search knows of a port.
struct TSearchState {
    std::string Text;  // for people: what happens, what was found, or why nothing
    int BaudRate = 0;  // tried last: index into the table of rates
    std::string BaudRateText;
    bool DeviceFound = false;
    int DefSysPassword = 0;    // of the found model
    std::string SerialNumber;  // read when DoTechReset is set
    bool Completed = false;
};

// One thread starts and stops the search; any thread may ask for its state.
class TSearchPort {
  public:
    explicit TSearchPort(const SerialPort& port);

    const std::string PortName;  // "COM3"
    const std::string FriendlyName;
    const int PortNumber;
    TSearchOptions Options;  // they count when the search starts

    void Start();  // waits for the end of an earlier search
    void Stop() { worker_.request_stop(); }
    TSearchState State() const;

  private:
    void change(FunctionRef<void(TSearchState&)> work);
    void showText(std::string text);
    void search(const TSearchOptions& options, std::stop_token stop);

    mutable std::mutex mutex_;
    TSearchState state_;
    TNotifyThread worker_;
};

class TDeviceSearch {
  public:
    TDeviceSearch(bool doTechReset, bool shortSearch);
    ~TDeviceSearch() { Stop(); }  // all of them before the first one is waited for

    std::vector<std::unique_ptr<TSearchPort>> Ports;

    void Start();
    void Stop();
    bool Completed() const;
};

}  // namespace talvex
