// A worker thread that runs one job and tells when it has ended, also when it failed.
#pragma once

#include <functional>
#include <thread>

namespace talvex {

using TNotifyThread = std::jthread;

// Starts at once. The job looks at its stop token, which `request_stop` and the destruction of the
// thread set. An exception that leaves the job is logged, and is its end like any other. The end is
// told on the worker's own thread, so whoever hears of it must not wait there for the thread.
TNotifyThread AsyncAwait(std::function<void(std::stop_token)> onExecute,
                         std::function<void()> onTerminate = {});

}  // namespace talvex
