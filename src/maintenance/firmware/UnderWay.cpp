#include "maintenance/firmware/UnderWay.h"

#include <openssl/crypto.h>

#include <atomic>
#include <cstdlib>
#include <mutex>
#include <shared_mutex>

#include "foundation/Log.h"
#include "platform/Machine.h"

namespace talvex {

namespace {

const TLogger logger("TFWUpdater");

struct UnderWay {
    std::shared_timed_mutex jobs;  // each holds it
    std::stop_source end;
    const int process = currentProcessId();
};

void waitForJobs();

UnderWay& underWay() {
    static std::atomic<UnderWay*> own = [] {
        // OpenSSL ends behind us if the program has used it before, and otherwise never.
        OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr);
        std::atexit(waitForJobs);
        return new UnderWay;
    }();
    // A forked program has none of the threads that hold its parent's.
    for (UnderWay* known = own; known->process != currentProcessId(); known = own)
        own.compare_exchange_strong(known, new UnderWay);
    return *own;
}

void waitForJobs() {
    UnderWay& all = underWay();
    all.end.request_stop();
    const std::unique_lock ended(all.jobs, std::chrono::milliseconds(500));
    if (ended) return;
    logger.Info("The program ends when the register can be left alone");
    const std::lock_guard wait(all.jobs);
}

}  // namespace

TNotifyThread StartUnderWay(std::function<void(std::stop_token)> job) {
    return AsyncAwait([job = std::move(job), &all = underWay()](const std::stop_token& stopped) {
        const std::shared_lock held(all.jobs);
        std::stop_source stop;
        const auto request = [&] { stop.request_stop(); };
        const std::stop_callback byOwner(stopped, request), byEnd(all.end.get_token(), request);
        job(stop.get_token());
        // Left to the end of the thread, this would run when nobody waits for it any more.
        OPENSSL_thread_stop();
    });
}

}  // namespace talvex
