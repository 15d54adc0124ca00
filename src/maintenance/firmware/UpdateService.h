// Looks for new firmware beside the daily work. It asks the source that the settings name at once
// and then again and again, fetches what it finds for the register that it was started for, and
// tells of it when the file lies ready on this computer. It never touches the register.
//
// One thread at a time starts and stops it; a stop ends whatever is going on at once. The result
// can be read from any thread. Why there is none is in the log.
#pragma once

#include <atomic>
#include <chrono>
#include <mutex>
#include <optional>
#include <string>

#include "commands/firmware/FirmwareUpdateParams.h"
#include "foundation/NotifyThread.h"
#include "maintenance/firmware/FirmwareStore.h"
#include "maintenance/firmware/UpdateServerClient.h"

namespace talvex {

struct TReadyUpdate {
    Path FileName;
    std::string Sha256;
    bool Critical = false;
};

class TUpdateService {
  public:
    explicit TUpdateService(HttpsClient http = {}) : server_(std::move(http)) {}
    ~TUpdateService() { Stop(); }

    std::chrono::milliseconds PollUnit{30'000};

    void Start(const TFirmwareUpdateParams& params, const TUpdatedRegister& device);
    void Stop();  // and forgets what was found

    std::optional<TReadyUpdate> Update() const;
    bool Critical() const { return critical_; }  // there is one, and it is
    // From now on what is ready waits for the end of the shift like any other.
    void Postpone();

  private:
    struct Found {
        Path FileName;
        bool Critical = false;
    };

    void OnExecute(const TFirmwareUpdateParams& params, const TUpdatedRegister& device,
                   const std::stop_token& stop);
    std::optional<Found> check(const TFirmwareUpdateParams& params, const TUpdatedRegister& device,
                               const std::stop_token& stop) const;
    std::optional<Found> CheckUpdateServer(const std::string& url, const TUpdatedRegister& device,
                                           const std::stop_token& stop) const;
    std::optional<Found> CheckFolder(const Path& folder, const TUpdatedRegister& device,
                                     const std::stop_token& stop) const;
    void publish(std::optional<TReadyUpdate> update);

    TUpdateServerClient server_;
    mutable std::mutex mutex_;
    std::optional<TReadyUpdate> update_;
    std::atomic<bool> critical_ = false;
    TNotifyThread worker_;
};

}  // namespace talvex
