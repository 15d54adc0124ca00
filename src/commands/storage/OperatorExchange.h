// Carries the documents of a fiscal storage that has no network of its own to the fiscal data
// operator, and the operator's answers back, while the host works with the register. One belongs to
// each driver object.
//
// Its thread exists from the first run on. A run begins with a successful command, lasts as long as
// the register is connected and the settings allow it, and takes the driver's locks only while it
// talks to the register, never while it waits for the network. The host notices nothing: what fails
// is logged, and the document goes out next time.
#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <stop_token>
#include <thread>

#include "foundation/Log.h"
#include "foundation/Shared.h"

namespace talvex {

class TFiscalPrinter;

class OperatorExchange {
  public:
    explicit OperatorExchange(TFiscalPrinter& printer) : printer_(printer) {}
    ~OperatorExchange() { OFDStopPoll(); }

    void OFDStartPoll();  // after each successful command; never waits
    void OFDStopPoll();   // and waits for the end of the run

    // On the caller's thread, for a call of the host that itself waits until documents are sent: no
    // background thread gets its turn while that lasts.
    void deliverNow();

    // For whoever ends the connection because nothing happens. False when a stop comes first.
    bool waitForCycle(std::stop_token stop);
    bool isInCycle() const;

  private:
    using Time = std::chrono::milliseconds;

    bool OFDNeedCancel(const std::stop_token& stop) const;
    void work(std::stop_token end);
    void run(const std::stop_token& stop);
    void OFDDelay(const std::stop_token& stop);
    void OFDExchange(const std::stop_token& stop);

    TFiscalPrinter& printer_;
    TLogger logger_{"TFiscalPrinter"};
    Shared<bool> hasEoD_;  // the register leaves the exchange to the driver
    Time pollPeriod_{};    // as of the last cycle

    mutable std::mutex mutex_;
    std::condition_variable_any changed_;
    bool wanted_ = false, running_ = false, inCycle_ = false;
    std::stop_source stop_;  // of the run under way, so a stop is never left for the next one
    std::jthread thread_;
};

}  // namespace talvex
