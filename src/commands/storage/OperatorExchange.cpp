/*
 * Fetches a waiting message from the register, sends it to the operator and writes the answer
 * back. OFDStartPoll wakes the thread in work through wanted_, and run then alternates between an
 * exchange and a pause until OFDNeedCancel says otherwise. The flags and stop_ are guarded by
 * mutex_, which is released during an exchange, and every change that somebody may wait for is
 * announced through changed_.
 */
#include "commands/storage/OperatorExchange.h"

#include <stdexcept>
#include <utility>

#include "commands/FiscalPrinter.h"
#include "commands/storage/PrinterDevice.h"
#include "fiscaldata/OFDClient.h"

namespace talvex {

bool OperatorExchange::OFDNeedCancel(const std::stop_token& stop) const {
    // AutoOFDExchange counts only where the model leaves the exchange to the driver; OFDEnabled
    // counts for every model.
    const bool isOn = (hasEoD_ && printer_.AutoOFDExchange) || printer_.OFDEnabled;
    return !isOn || printer_.OFDExchangeSuspended || !printer_.FConnected || stop.stop_requested();
}

void OperatorExchange::OFDStartPoll() try {
    // This must come before OFDNeedCancel, which reads it.
    hasEoD_ = printer_.KnownModel().GetCapEoD();
    if (OFDNeedCancel({})) return;
    const std::lock_guard guard(mutex_);
    // Also beside a run: it may just be ending because the exchange was suspended until now.
    if (std::exchange(wanted_, true)) return;
    logger_.Debug("OFDStartPoll");
    if (!thread_.joinable()) thread_ = std::jthread([this](std::stop_token end) { work(end); });
    changed_.notify_all();
} catch (const std::exception& error) {
    logger_.Error("OFD Thread error: {}", error.what());
}

void OperatorExchange::OFDStopPoll() {
    std::unique_lock guard(mutex_);
    // Withdraws a start that the thread has not taken up yet. The wait below lasts until running_
    // is false, so the thread itself must never call this from within a run.
    wanted_ = false;
    if (!running_) return;
    logger_.Debug("OFDStopPoll");
    stop_.request_stop();
    changed_.wait(guard, [this] { return !running_; });
}

void OperatorExchange::deliverNow() {
    if (OFDNeedCancel({})) return;
    // The background run has to be over first, or both threads could fetch the same message.
    OFDStopPoll();
    OFDExchange({});
}

bool OperatorExchange::waitForCycle(std::stop_token stop) {
    std::unique_lock guard(mutex_);
    // The result is the condition itself, so it is false only if the stop comes while a cycle is
    // still under way.
    return changed_.wait(guard, stop, [this] { return !inCycle_; });
}

bool OperatorExchange::isInCycle() const {
    const std::lock_guard guard(mutex_);
    return inCycle_;
}

void OperatorExchange::work(std::stop_token end) {
    std::unique_lock guard(mutex_);
    while (changed_.wait(guard, end, [this] { return wanted_; })) {
        // Cleared before the run, so a start that arrives meanwhile leads to another one.
        wanted_ = false, running_ = true;
        // A stop source cannot be reset once a stop was requested, so each run gets a new one.
        stop_ = std::stop_source();
        const std::stop_token stop = stop_.get_token();
        guard.unlock();
        run(stop);
        guard.lock();
        running_ = false;
        changed_.notify_all();
    }
}

void OperatorExchange::run(const std::stop_token& stop) {
    const auto noteCycle = [this](bool value) {
        const std::lock_guard guard(mutex_);
        inCycle_ = value;
        changed_.notify_all();
    };
    while (!OFDNeedCancel(stop)) {
        noteCycle(true);
        OFDExchange(stop);
        noteCycle(false);
        OFDDelay(stop);
    }
}

// The settings can end the run as well, so it looks at them from time to time.
void OperatorExchange::OFDDelay(const std::stop_token& stop) {
    constexpr Time step{50};
    const auto end = std::chrono::steady_clock::now() + pollPeriod_;
    std::unique_lock guard(mutex_);
    // The condition is always false, so only a stop ends a step early. A changed setting is
    // noticed after about 50 milliseconds.
    while (!OFDNeedCancel(stop) && std::chrono::steady_clock::now() < end)
        changed_.wait_for(guard, stop, step, [] { return false; });
}

void OperatorExchange::OFDExchange(const std::stop_token& stop) try {
    logger_.Debug("OFDExchange.begin");
    TOFDClient client;
    client.CheckCancelProc = [&] { return OFDNeedCancel(stop); };
    const auto turn = [&](FunctionRef<void()> work) {
        // Stays true if betweenCalls returns without having run the work, so a turn that was never
        // given also ends the exchange.
        bool isCancelled = true;
        printer_.betweenCalls(
            [&] {
                isCancelled = OFDNeedCancel(stop);
                if (!isCancelled) work();
            },
            stop);
        if (isCancelled) throw std::runtime_error("cancelled");
    };
    Bytes message;
    std::int32_t password = 0;
    turn([&] {
        // The settings are copied during the turn, because the network part runs outside the
        // driver's locks.
        pollPeriod_ = std::chrono::seconds(printer_.OFDPollPeriod);
        client.Timeout = Time(printer_.OFDReadTimeout);
        password = printer_.SysAdminPassword;
        // The server has an exchange of its own.
        if (printer_.ConnectionType == connection::RemoteTcp) return;
        TPrinterDevice device(printer_, password);
        message = device.ReadOFDData();
        if (!message.empty()) device.ReadOFDParams(client.Server, client.Port);
    });
    if (!message.empty() && client.Server.empty()) {
        logger_.Error("OFDExchange: the register has no address of the operator");
    } else if (!message.empty()) {
        // SendData runs before the writing and outside any turn, so the host can work while the
        // operator answers. WriteOFDData then takes a turn for each block, and a cancellation
        // between two blocks breaks it off.
        TPrinterDevice(printer_, password).WriteOFDData(client.SendData(message), turn);
    }
    logger_.Debug("OFDExchange.end");
} catch (const std::exception& error) {
    logger_.Error("OFDExchange: {}", error.what());
    logger_.Debug("OFDExchange.end");
}

}  // namespace talvex
