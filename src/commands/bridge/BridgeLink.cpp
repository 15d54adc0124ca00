#include "commands/bridge/BridgeLink.h"

#include <algorithm>
#include <thread>

#include "foundation/Folders.h"
#include "foundation/Log.h"
#include "foundation/StorageRoot.h"
#include "platform/DynamicLibrary.h"

namespace talvex {

namespace {

using namespace std::chrono_literals;

const TLogger logger("Bridge");

constexpr std::size_t mostMessages = 256;
constexpr auto patience = 3s;  // with an answer that the library does not fetch
// After this time it will not come for it any more.
constexpr auto oldAge = 30s;

BridgeLink* calledBack = nullptr;  // the library's functions for us carry no object

int onRequest(const char* text) { return calledBack->request(text); }
void onAnswer(char* buffer) { calledBack->answer(buffer); }

// Beside the driver's own library, or where the setting says.
Path libraryFile() {
    const SettingsKey root = readSettings(GetRegRootKey(GetStorageType()), Source::Trusted);
    const SettingsKey* key = root.find(std::string(settingsKey) + "\\Bridge");
    const Path chosen = key ? key->get<std::string>("Library").value_or("") : "";
    if (chosen.is_absolute()) return chosen;
    if (!chosen.empty()) logger.Error("{} is no absolute path", chosen.string());
    return GetModulePath() / "libesm_bridge.so";
}

}  // namespace

struct BridgeLink::Library : private DynamicLibrary {
    explicit Library(const Path& file) : DynamicLibrary(file) {}

    int (*connect)(const char*) = function<int(const char*)>("libtspiot_bridge_grpc_connect");
    int (*disconnect)() = function<int()>("libtspiot_bridge_grpc_disconnect");
    int (*isConnected)() = function<int()>("libtspiot_bridge_grpc_is_connected");
    int (*request)(const char*) = function<int(const char*)>("libtspiot_bridge_request");
    void (*setRequestCallback)(int (*)(const char*)) =
        function<void(int (*)(const char*))>("libtspiot_bridge_set_server_request_callback");
    void (*setAnswerCallback)(void (*)(char*)) =
        function<void(void (*)(char*))>("libtspiot_bridge_set_server_answer_callback");
};

void BridgeLink::Start() try {
    const std::lock_guard guard(mutex_);
    isWanted_ = triesAgain_ = true;
    changed_.notify_all();
    if (isWorking_) return;
    const Path file = libraryFile();
    if (!std::filesystem::exists(file)) return;
    std::thread([this, file] { work(file); }).detach();
    isWorking_ = true;
} catch (const std::exception& error) {
    logger.Error("{}", error.what());
}

void BridgeLink::HessumDisconnect() {
    const std::lock_guard guard(mutex_);
    isWanted_ = false;
    changed_.notify_all();
}

bool BridgeLink::Send(std::string message) {
    const std::lock_guard guard(mutex_);
    if (!isConnected_ || message.empty()) return false;
    if (messages_.size() >= mostMessages) {
        logger.Error("Send error: the service does not listen");
        return false;
    }
    messages_.push_back(std::move(message));
    changed_.notify_all();
    return true;
}

bool BridgeLink::Connected() {
    const std::lock_guard guard(mutex_);
    return isConnected_;
}

void BridgeLink::work(Path file) try {
    const Library library(file);
    const std::string logFolder = (commonDataFolder() / "logs").string() + "/";
    calledBack = this;
    std::unique_lock lock(mutex_);
    for (;;) {
        const bool isCalled = changed_.wait_for(lock, bridgePause, [&] {
            return (isWanted_ && triesAgain_) || (!isWanted_ && isConnected_) || !messages_.empty();
        });
        if (!isCalled) {
            triesAgain_ = true;
        } else if (!messages_.empty()) {
            const std::string message = std::move(messages_.front());
            messages_.pop_front();
            lock.unlock();
            handOver(library, message);
            lock.lock();
        } else if (isWanted_) {
            triesAgain_ = false;
            lock.unlock();
            bool connected = library.isConnected() == 1;
            if (!connected && library.connect(logFolder.c_str()) == 0) {
                library.setRequestCallback(onRequest);
                library.setAnswerCallback(onAnswer);
                connected = true;
            }
            lock.lock();
            isConnected_ = connected;
        } else {
            isConnected_ = false;
            lock.unlock();
            if (library.isConnected() == 1) library.disconnect();
            lock.lock();
        }
    }
} catch (const std::exception& error) {
    logger.Error("{}", error.what());
}

void BridgeLink::handOver(const Library& library, const std::string& message) {
    if (library.isConnected() != 1) return;
    const int answer = library.request(message.c_str());
    if (answer != 0)
        logger.Error("При отправке сообщениия ответ не равен нулю. Answer = {}", answer);
}

int BridgeLink::request(const char* text) try {
    constexpr std::size_t nothing = 1;  // announced where there is no answer
    {
        std::unique_lock lock(mutex_);
        changed_.wait_for(lock, patience, [&] { return requestsAtWork_ == 0 && !awaitsFetch_; });
        ++requestsAtWork_;
        answer_.clear();
    }
    std::string answer;
    try {
        if (text) answer = server_(text);
    } catch (const std::exception& error) {
        logger.Error("{}", error.what());
    }
    const std::lock_guard guard(mutex_);
    --requestsAtWork_;
    awaitsFetch_ = true;
    answer_ = std::move(answer);
    const auto now = Clock::now();
    std::erase_if(buffers_, [&](const Buffer& buffer) { return now - buffer.since > oldAge; });
    buffers_.push_back({std::max(answer_.size(), nothing), now});
    return static_cast<int>(buffers_.back().size);
} catch (...) {
    return 1;
}

// The library does not say which request the buffer is for. While more than one is missing, this
// may be the smallest of them, and so may those that still come.
void BridgeLink::answer(char* buffer) {
    const std::lock_guard guard(mutex_);
    awaitsFetch_ = false;
    changed_.notify_all();
    std::size_t room = 0;
    if (!buffers_.empty()) {
        room = std::ranges::min(buffers_, {}, &Buffer::size).size;
        buffers_.erase(std::ranges::max_element(buffers_, {}, &Buffer::size));
    }
    if (!buffer) return;
    const std::string_view text = answer_.size() <= room ? answer_ : std::string_view();
    std::ranges::copy(text, buffer);
    buffer[text.size()] = '\0';
}

}  // namespace talvex
