// Reading files that people have put somewhere, perhaps on a network that has died since: nothing
// can stop such a read then, and whoever waits for its thread waits with it.
#pragma once

#include <atomic>
#include <chrono>
#include <future>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <thread>

#include "foundation/DriverError.h"
#include "platform/FunctionRef.h"

namespace talvex {

// Does the work on a thread that is left behind when the patience ends, or when `whileWaiting`,
// which is called all the time, throws. So the work owns all that it uses. It returns something, or
// throws an EDriverError or a text.
template <class Work>
auto readAside(Work work, FunctionRef<void()> whileWaiting,
               std::chrono::milliseconds patience = std::chrono::seconds(30)) {
    struct Outcome {
        std::optional<decltype(work())> Result;
        int Code = result::OtherFailure;
        std::string Failure;
    };
    constexpr const char* silent = "Папка с прошивкой не отвечает";
    constexpr int most = 8;            // those left behind end when the network is back
    static std::atomic<int> underWay;  // nothing to destroy: work goes on while the program ends
    const std::shared_ptr<void> place(nullptr, [](void*) { --underWay; });
    if (++underWay > most) throw std::runtime_error(silent);
    std::packaged_task<Outcome()> task([work, place]() -> Outcome {
        try {
            return {work()};
        } catch (const EDriverError& error) {
            return {{}, error.ErrorCode(), error.what()};
        } catch (const std::exception& error) {
            return {{}, result::OtherFailure, error.what()};
        }
    });
    auto answer = task.get_future();
    std::thread(std::move(task)).detach();
    const auto deadline = std::chrono::steady_clock::now() + patience;
    while (answer.wait_for(std::chrono::milliseconds(10)) != std::future_status::ready) {
        whileWaiting();
        if (std::chrono::steady_clock::now() > deadline) throw std::runtime_error(silent);
    }
    Outcome outcome = answer.get();
    if (!outcome.Result) RaiseError(outcome.Code, outcome.Failure);
    return std::move(*outcome.Result);
}

}  // namespace talvex
