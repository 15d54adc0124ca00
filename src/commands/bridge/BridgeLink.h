// The connection to the marking-code device service, which a closed library keeps. That library may
// be missing, may take as long as it likes, and calls back on threads of its own, at any time: so
// one thread of ours does all the calling, and no lock is held meanwhile.
//
// One object serves the process and lives as long as it.
#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <string>
#include <vector>

#include "platform/Files.h"

namespace talvex {

// Between two looks for a service that has not started yet, or has ended. Tests are less patient.
inline std::chrono::milliseconds bridgePause = std::chrono::seconds(30);

class BridgeLink {
  public:
    // Gives the answer to a request of the service, or nothing; called on the library's threads.
    using Server = std::function<std::string(const std::string& request)>;
    explicit BridgeLink(Server server) : server_(std::move(server)) {}
    BridgeLink(const BridgeLink&) = delete;
    BridgeLink& operator=(const BridgeLink&) = delete;

    // These return at once. What is sent while there is no connection, or more than the service
    // takes off, is lost.
    void Start();
    void HessumDisconnect();
    bool Send(std::string message);
    bool Connected();

    // What the library calls: a request, whose answer has as many bytes as this returns, and then
    // the answer, into a buffer with one byte more.
    int request(const char* text);
    void answer(char* buffer);

  private:
    using Clock = std::chrono::steady_clock;

    struct Library;

    // A buffer that the library has been told to make, and has not brought yet.
    struct Buffer {
        std::size_t size;  // without the zero byte at the end
        Clock::time_point since;
    };

    void work(Path file);
    void handOver(const Library& library, const std::string& message);

    const Server server_;
    std::mutex mutex_;  // of all below
    std::condition_variable changed_;
    bool isWorking_ = false;  // the thread exists
    bool isWanted_ = false, isConnected_ = false, triesAgain_ = false;
    std::deque<std::string> messages_;
    int requestsAtWork_ = 0;
    std::string answer_;        // to the last request
    bool awaitsFetch_ = false;  // it has been announced
    std::vector<Buffer> buffers_;
};

}  // namespace talvex
