/*
 * Plays the service behind the driver's bridge library: the exported C functions are what the
 * driver calls, and esmBridge() hands the same single object to the tests. Messages from the
 * driver are collected in take(), while requests go the other way through the two callbacks that
 * the driver has set. Both callbacks must be set before a test asks anything. Two locks are in
 * play: mutex_ guards the state, and ownLock_ makes a request with its answer exclude the driver's
 * own messages.
 */
#include "bridge/EsmBridge.h"

#include <condition_variable>
#include <memory>
#include <mutex>

namespace {

class Service : public EsmBridge {
  public:
    void start() override {
        const std::lock_guard guard(mutex_);
        // Also ends a hang, so calls still waiting go on. The callbacks stay as the driver set
        // them.
        refuses_ = hangs_ = connected_ = false;
        messages_.clear();
        changed_.notify_all();
    }
    void refuse(bool refuses) override {
        const std::lock_guard guard(mutex_);
        refuses_ = refuses;
    }
    void hang(bool hangs) override {
        const std::lock_guard guard(mutex_);
        hangs_ = hangs;
        changed_.notify_all();
    }
    bool isConnected() override {
        const std::lock_guard guard(mutex_);
        return connected_;
    }
    std::vector<std::string> messages() override {
        const std::lock_guard guard(mutex_);
        return messages_;
    }

    std::string ask(const std::string& request) override {
        const std::lock_guard guard(ownLock_);
        // Both callbacks run under ownLock_, which take() needs too. A callback that waited for a
        // message to be sent would never return.
        return fetch(announce(request));
    }
    int announce(const std::string& request) override { return onRequest(request.c_str()); }
    std::string fetch(int size) override {
        // One char more than announced, for the closing zero that onAnswer must write, as the
        // result is read up to it.
        const std::unique_ptr<char[]> buffer(new char[static_cast<std::size_t>(size) + 1]);
        onAnswer(buffer.get());
        return buffer.get();
    }

    int connect() {
        std::unique_lock lock(mutex_);
        waitWhileHanging(lock);
        // Looked at after the wait, so a refusal set during a hang counts.
        if (refuses_) return 1;
        connected_ = true;
        return 0;
    }
    int disconnect() {
        std::unique_lock lock(mutex_);
        waitWhileHanging(lock);
        connected_ = false;
        return 0;
    }
    int take(const char* message) {
        // Always ownLock_ before mutex_. A hang keeps ownLock_ held but gives mutex_ up, so
        // hang(false) can still get in.
        const std::lock_guard guard(ownLock_);
        std::unique_lock lock(mutex_);
        waitWhileHanging(lock);
        messages_.push_back(message);
        return 0;
    }

    int (*onRequest)(const char*) = nullptr;
    void (*onAnswer)(char*) = nullptr;

  private:
    void waitWhileHanging(std::unique_lock<std::mutex>& lock) {
        changed_.wait(lock, [&] { return !hangs_; });
    }

    std::mutex ownLock_, mutex_;
    std::condition_variable changed_;
    bool refuses_ = false, hangs_ = false, connected_ = false;
    std::vector<std::string> messages_;
};

Service& service() {
    // Never deleted, so calls that come while the process is ending still find it.
    static auto& service = *new Service;
    return service;
}

}  // namespace

extern "C" {

EsmBridge* esmBridge() { return &service(); }

int libtspiot_bridge_grpc_connect(const char*) { return service().connect(); }
int libtspiot_bridge_grpc_disconnect() { return service().disconnect(); }
int libtspiot_bridge_grpc_is_connected() { return service().isConnected(); }
int libtspiot_bridge_request(const char* message) { return service().take(message); }
void libtspiot_bridge_set_server_request_callback(int (*callback)(const char*)) {
    service().onRequest = callback;
}
void libtspiot_bridge_set_server_answer_callback(void (*callback)(char*)) {
    service().onAnswer = callback;
}
}
