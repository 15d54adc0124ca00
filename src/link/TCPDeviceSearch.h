// Finds the registers on the network: it listens for their announcements and lists each once. It
// sends nothing itself.
#pragma once

#include <functional>
#include <mutex>
#include <thread>
#include <vector>

#include "foundation/Log.h"
#include "link/TCPSearchRec.h"
#include "platform/Datagrams.h"

namespace talvex {

class TTCPDeviceSearch {  // used by one thread; OnFound comes on another
  public:
    static constexpr int port = 16327;  // UDP

    // Called for each newly found register, one at a time, on the listener's own thread. It must
    // neither stop the search nor wait for the thread that does.
    std::function<void(const TTCPSearchRec&)> OnFound;  // set before Start

    // Begins with an empty list. A port that cannot be opened is a std::system_error.
    void Start();
    void Stop();

    std::vector<TTCPSearchRec> Items() const;  // from any thread

  private:
    void listen(DatagramReceiver& receiver, std::stop_token stop);
    bool addItem(const TTCPSearchRec& found);

    TLogger logger_{"TTCPDeviceSearch"};
    mutable std::mutex mutex_;
    std::vector<TTCPSearchRec> items_;
    std::jthread listener_;
};

}  // namespace talvex
