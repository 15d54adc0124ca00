/*
 * Keeps slips in a queue that Add fills and one worker thread empties, so that the caller doesn't
 * wait for the network. The worker sends the first slip with the mutex released and removes it
 * only after success; otherwise it pauses and tries the same one again, which keeps the order.
 * changed_ works both ways: it wakes the worker for new slips and tells the destructor how a try
 * ended. The mutex guards the queue, the server and isAway_.
 */
#include "plugins/ofd_slip/OFDYaSlipSender.h"

#include <algorithm>

#include "fiscaldata/OFDClient.h"
#include "foundation/BinUtils.h"
#include "foundation/Log.h"
#include "platform/Date.h"

namespace talvex {

namespace {

const TLogger logger("TOFDYaSlipSender");

void log(const TOFDSlipItem& item) {
    if (!Logger().Enabled()) return;
    const TFiscalDocument& document = item.Document;
    logger.WriteSeparator();
    logger.Debug("Sending Slip Item");
    logger.Debug("SessionNumber: {}", document.SessionNumber);
    logger.Debug("FD Number: {}", document.Number);
    logger.Debug("Date: {}", dateToText(document.Date).value_or(""));
    logger.Debug("INN: {}", document.INN);
    logger.Debug("RNM: {}", document.RNM);
    logger.Debug("FNNumber: {}", document.FNNumber);
    logger.Debug("FFD: {}", document.FFD);
    logger.Debug("Text: {}", item.Text);
    logger.WriteSeparator();
}

}  // namespace

// The last slip of the day should arrive, though the host has no more use for the driver.
TOFDYaSlipSender::~TOFDYaSlipSender() {
    constexpr std::chrono::seconds most{1};
    {
        std::unique_lock guard(mutex_);
        // Ends early when the queue is empty or the last try failed, so an operator who is away
        // doesn't hold up the host for the whole second.
        changed_.wait_for(guard, most, [this] { return items_.empty() || isAway_; });
    }
    // The mutex is free again by now, as the worker needs it to finish; joining with it held would
    // deadlock. After the join the queue can be read without it.
    thread_.request_stop();
    if (thread_.joinable()) thread_.join();
    for (const TOFDSlipItem& item : items_)
        logger.Error("Slip of document {} has not been sent", item.Document.Number);
}

void TOFDYaSlipSender::Add(TOFDSlipItem item, Server server) {
    const std::lock_guard guard(mutex_);
    items_.push_back(std::move(item));
    server_ = std::move(server);
    // The new thread blocks on the mutex until Add returns, so it finds the slip already queued.
    if (!thread_.joinable()) thread_ = std::jthread([this](std::stop_token stop) { work(stop); });
    changed_.notify_all();
}

void TOFDYaSlipSender::work(const std::stop_token& stop) {
    constexpr std::chrono::seconds shortestPause{1}, longestPause{60};
    std::chrono::seconds pause = shortestPause;
    std::unique_lock guard(mutex_);
    while (changed_.wait(guard, stop, [this] { return !items_.empty(); })) {
        // Copies, because Add may change the queue and the server while the mutex is released.
        const TOFDSlipItem item = items_.front();
        const Server server = server_;
        guard.unlock();
        const bool isSent = send(item, server, stop);
        guard.lock();
        isAway_ = !isSent;
        changed_.notify_all();
        if (isSent) {
            // Still the slip that was sent: Add appends at the back, and only this thread removes.
            items_.pop_front();
            pause = shortestPause;
        } else {
            // The condition is never true, so a new slip doesn't shorten the pause; only its end
            // or a stop request does.
            changed_.wait_for(guard, stop, pause, [] { return false; });
            // Failures in a row wait 1, 2, 4, 8, 16, 32 and then 60 seconds each time.
            pause = std::min(2 * pause, longestPause);
        }
        // The wait above returns true for a queue with slips in it even after a stop request, so
        // without this check the loop would go on sending.
        if (stop.stop_requested()) return;
    }
}

// Whatever the operator answers means that it has the slip.
bool TOFDYaSlipSender::send(const TOFDSlipItem& item, const Server& server,
                            const std::stop_token& stop) const try {
    log(item);
    TOFDClient client;
    client.Server = server.Host;
    client.Port = server.Port;
    client.Timeout = server.Timeout;
    client.CheckCancelProc = [&] { return stop.stop_requested(); };
    const Bytes message = EncodeSlip(item);
    if (Logger().Enabled()) logger.Debug("To OFD -> {}", StrToHex(message));
    client.SendData(message);
    return true;
} catch (const std::exception& error) {
    logger.Error("OFD SendSlip error: {}", error.what());
    return false;
}

}  // namespace talvex
