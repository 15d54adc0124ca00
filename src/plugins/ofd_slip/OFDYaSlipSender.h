// Sends slips to the operator one after the other, each until it has been answered, while the host
// works. Its thread exists from the first slip on. What is unsent when this ends is lost, and the
// log says so.
#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <string>
#include <thread>

#include "plugins/ofd_slip/OFDSlip.h"

namespace talvex {

class TOFDYaSlipSender {
  public:
    struct Server {
        std::string Host;
        int Port = 0;
        std::chrono::milliseconds Timeout{};
    };

    ~TOFDYaSlipSender();

    // Never waits for the network. The server is that of all slips from now on.
    void Add(TOFDSlipItem item, Server server);

  private:
    void work(const std::stop_token& stop);
    bool send(const TOFDSlipItem& item, const Server& server, const std::stop_token& stop) const;

    std::mutex mutex_;
    std::condition_variable_any changed_;
    std::deque<TOFDSlipItem> items_;  // the first one is being sent
    Server server_;
    bool isAway_ = false;  // the operator, at the last try
    std::jthread thread_;
};

}  // namespace talvex
