#include "foundation/NotifyThread.h"

#include "foundation/Log.h"

namespace talvex {

namespace {

template <class Work>
void logFailure(Work work) try {
    work();
} catch (const std::exception& error) {
    TLogger("TNotifyThread").Error("{}", error.what());
} catch (...) {
    TLogger("TNotifyThread").Error("unknown exception");
}

}  // namespace

TNotifyThread AsyncAwait(std::function<void(std::stop_token)> onExecute,
                         std::function<void()> onTerminate) {
    return TNotifyThread([onExecute = std::move(onExecute),
                          onTerminate = std::move(onTerminate)](std::stop_token stop) {
        logFailure([&] { onExecute(stop); });
        if (onTerminate) logFailure(onTerminate);
    });
}

}  // namespace talvex
