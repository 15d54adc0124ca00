#include "link/TCPDeviceSearch.h"

#include <algorithm>

namespace talvex {

namespace {

constexpr char group[] = "FF02::2606:1";
constexpr std::size_t mostRegisters = 1000;  // far beyond any shop: anyone can send datagrams

}  // namespace

void TTCPDeviceSearch::Start() {
    Stop();
    listener_ = std::jthread([this, receiver = DatagramReceiver(port, group)](
                                 std::stop_token stop) mutable { listen(receiver, stop); });
}

void TTCPDeviceSearch::Stop() {
    listener_ = {};
    const std::lock_guard guard(mutex_);
    items_.clear();
}

std::vector<TTCPSearchRec> TTCPDeviceSearch::Items() const {
    const std::lock_guard guard(mutex_);
    return items_;
}

void TTCPDeviceSearch::listen(DatagramReceiver& receiver, std::stop_token stop) try {
    while (const auto datagram = receiver.receive(stop)) {
        const auto found = TTCPSearchRec::Parse(*datagram);
        if (found && addItem(*found) && OnFound) OnFound(*found);
    }
} catch (const std::exception& error) {
    logger_.Error("Search ended: {}", error.what());
}

// False for a register that is listed already.
bool TTCPDeviceSearch::addItem(const TTCPSearchRec& found) {
    const std::lock_guard guard(mutex_);
    const bool known = std::any_of(items_.begin(), items_.end(),
                                   [&](const auto& item) { return item.SN == found.SN; });
    if (known || items_.size() >= mostRegisters) return false;
    items_.push_back(found);
    return true;
}

}  // namespace talvex
