// A payment terminal with a ledger of what it has charged. It shares no code with the driver, and
// has an address of its own, since all terminals listen on the same port.
#pragma once

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <functional>
#include <map>
#include <mutex>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

#include "emulator/Line.h"

// One thread serves one line at a time, while the tests turn the switches from theirs. The mutex
// guards the texts, lists and counters, and what is read outside it is atomic. The ledger holds
// only charges that came over the line, so a test can compare it with its receipts.
class CardTerminal {
  public:
    CardTerminal()
        : address_("127." + std::to_string(1 + (getpid() >> 16) % 200) + "." +
                   std::to_string(getpid() >> 8 & 0xFF) + "." + std::to_string(getpid() & 0xFF)),
          listener_(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
        const int on = 1;
        setsockopt(listener_, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
        sockaddr_in place = {};
        place.sin_family = AF_INET;
        place.sin_port = htons(10100);
        inet_pton(AF_INET, address_.c_str(), &place.sin_addr);
        if (bind(listener_, reinterpret_cast<sockaddr*>(&place), sizeof place) < 0 ||
            listen(listener_, 8) < 0)
            throw std::runtime_error("no terminal on " + address_);
        thread_ = std::jthread([this] {
            for (int line; (line = accept(listener_, nullptr, nullptr)) >= 0; close(line))
                while (talk(line)) {
                }
        });
    }
    ~CardTerminal() {
        // This makes the waiting accept() fail, which ends the loop of the thread. The descriptor
        // is closed only after the join, so the thread cannot meet its number in another use.
        shutdown(listener_, SHUT_RDWR);
        thread_.join();
        close(listener_);
    }

    const std::string& address() const { return address_; }

    // The line ends after so many more bytes in both directions, once.
    void cutAfter(int bytes) { untilCut_ = bytes; }
    bool wasCut() const { return untilCut_ < 0; }
    // The answer is given to exactly this request in place of the usual one, and nothing is
    // booked. It stays until it is replaced, and need not be a refusal: tests also set slips with
    // it.
    void refuse(const std::string& request, const std::string& answer) {
        const std::lock_guard guard(mutex_);
        refusals_[request] = answer;
    }
    void answerAtOnce() { polls_ = 0; }
    void declineCard(bool declines) { declines_ = declines; }
    void cutBehindCharge() { cutsBehindCharge_ = true; }  // once
    // It counts as an operation and changes the last sum, but stays out of the ledger.
    void charge(const std::string& sum) {                 // for somebody else's till
        const std::lock_guard guard(mutex_);
        sum_ = sum;
        ++operations_;
    }
    // The ledger is kept, as it belongs to the test and not to the terminal's memory.
    void reset() {  // it forgets what it has done
        const std::lock_guard guard(mutex_);
        sum_ = nothing;
        operations_ = 0;
        isDeclined_ = false;
    }

    void whileCardPays(std::function<void()> event) {  // once
        const std::lock_guard guard(mutex_);
        event_ = std::move(event);
    }

    int asked() const { return asked_; }  // to charge a card, whatever came of it
    std::vector<std::string> ledger() const {
        const std::lock_guard guard(mutex_);
        return ledger_;
    }
    std::vector<std::string> takeRequests() {
        const std::lock_guard guard(mutex_);
        return std::exchange(requests_, {});
    }

  private:
    // After cutAfter(2) two bytes pass, the third finds 0 and fails, and the counter stays at -1.
    // That is what wasCut() sees, and from then on everything passes again.
    bool passes() { return untilCut_ == never || wasCut() || untilCut_-- > 0; }

    bool talk(int line) {
        emulator::Bytes request;
        // The first two bytes give the length of the rest, low byte first: 03 00 means three more,
        // five in all.
        std::size_t expected = 2;
        while (request.size() < expected) {
            std::uint8_t byte;
            if (recv(line, &byte, 1, 0) != 1 || !passes()) return false;
            request.push_back(byte);
            if (request.size() == 2) expected += request[0] + request[1] * 256;
        }
        // The charge is booked before the event runs and before the first byte of the answer
        // leaves. A cut from here on therefore leaves a charge that the driver does not know of.
        // The event runs without the mutex, so it may call this terminal.
        const std::string answer = answerTo(emulator::toHex(request));
        const bool charges = request[2] == 0xF1 && request[3] == 3;
        asked_ += charges;
        if (const auto event = charges ? takeEvent() : nullptr) event();
        for (const std::uint8_t byte : emulator::fromHex(answer))
            if (!passes() || send(line, &byte, 1, MSG_NOSIGNAL) != 1) return false;
        return !charges || !cutsBehindCharge_.exchange(false);
    }

    std::function<void()> takeEvent() {
        const std::lock_guard guard(mutex_);
        return std::exchange(event_, nullptr);
    }

    // Positions are in the hex text, three characters a byte: 6 is the third byte, 9 the fourth
    // and 15 the sixth. Of "09 00 F1 04 00 00 00 00 12 34 56" the sum is thus "00 00 00 12 34 56".
    std::string answerTo(const std::string& request) {
        const std::lock_guard guard(mutex_);
        requests_.push_back(request);
        if (const auto refusal = refusals_.find(request); refusal != refusals_.end())
            return refusal->second;
        const std::string number = request.substr(9, 2);
        if (request.substr(6, 2) == "F1") {
            if (number == "04") sum_ = request.substr(15);
            if (number == "03") {
                busy_ = polls_;
                isDeclined_ = declines_;
                // A declined card gets the same answer as an accepted one. The driver learns of it
                // only when it asks for the result with 08.
                if (isDeclined_) return "02 00 00 00";
                ledger_.push_back(request.substr(15) + ": " + sum_);
                ++operations_;
            }
            return "02 00 00 00";
        }
        // With one poll set, the first question finds the terminal busy and the second finds it
        // done. The counter is put back to 0 so that it does not sink further.
        if (number == "07") return busy_-- > 0 ? "03 00 00 00 01" : (busy_ = 0, "03 00 00 00 00");
        if (number == "04") return "08 00 00 00 " + sum_;
        if (number == "08") return isDeclined_ ? "04 00 00 00 10 00" : "03 00 00 00 00";
        if (number == "09") {
            if (operations_ == 0) return "02 00 01 00";
            // Six digits that differ for each operation: the first one has 120001.
            const std::string digits = std::to_string(120'000 + operations_);
            return "08 00 00 00 00 00 00" + digits;
        }
        return "05 00 00 00 41 0D 42";  // the slip
    }

    static constexpr int never = 1 << 30;
    static constexpr auto nothing = "00 00 00 00 00 00";

    const std::string address_;
    const int listener_;
    std::atomic<int> untilCut_ = never;
    mutable std::mutex mutex_;
    std::map<std::string, std::string> refusals_;
    std::vector<std::string> ledger_, requests_;
    std::string sum_ = nothing;
    std::function<void()> event_;
    std::atomic<int> asked_ = 0;
    std::atomic<bool> declines_ = false, cutsBehindCharge_ = false;
    bool isDeclined_ = false;
    std::atomic<int> polls_ = 1;  // while an operation lasts
    int busy_ = 0, operations_ = 0;
    std::jthread thread_;
};
