#include "maintenance/firmware/UpdateService.h"

#include <fmt/format.h>

#include <algorithm>
#include <condition_variable>

#include "foundation/Log.h"
#include "foundation/Sha256.h"
#include "maintenance/firmware/LocalFirmware.h"
#include "maintenance/firmware/QuomClient.h"
#include "maintenance/firmware/UpdateHistory.h"

namespace talvex {

namespace {

const TLogger logger("TUpdateService");

std::optional<Path> CheckQuom(const std::string& host, int port, const TUpdatedRegister& device,
                              const std::stop_token& stop) {
    logger.Debug("Check for Quom update: fwversion: {} {}", device.Serial,
                 ShortDate(device.FirmwareDate));
    const Path file = TQuomClient(host, port, stop).GetFirmware(device).FileName;
    if (file.empty()) return std::nullopt;
    logger.Debug("Update available: {}", file.string());
    return file;
}

void pause(std::chrono::milliseconds time, const std::stop_token& stop) {
    std::mutex mutex;
    std::condition_variable_any never;
    std::unique_lock guard(mutex);
    never.wait_for(guard, stop, time, [] { return false; });
}

}  // namespace

void TUpdateService::Start(const TFirmwareUpdateParams& params, const TUpdatedRegister& device) {
    Stop();
    worker_ = AsyncAwait([=, this](std::stop_token stop) { OnExecute(params, device, stop); });
}

void TUpdateService::Stop() {
    worker_ = {};
    publish(std::nullopt);
}

std::optional<TReadyUpdate> TUpdateService::Update() const {
    const std::lock_guard guard(mutex_);
    return update_;
}

void TUpdateService::Postpone() {
    const std::lock_guard guard(mutex_);
    if (update_) update_->Critical = false;
    critical_ = false;
}

void TUpdateService::publish(std::optional<TReadyUpdate> update) {
    const std::lock_guard guard(mutex_);
    critical_ = update && update->Critical;
    update_ = std::move(update);
}

void TUpdateService::OnExecute(const TFirmwareUpdateParams& params, const TUpdatedRegister& device,
                               const std::stop_token& stop) {
    constexpr int most = 1'000'000;  // about a year
    const auto interval = PollUnit * std::clamp(params.PollInterval, 1, most);
    while (!stop.stop_requested()) {
        try {
            std::optional<TReadyUpdate> update;
            if (const auto found = check(params, device, stop)) {
                const std::string sha256 = Sha256(readFile(found->FileName));
                const auto outcome = history::OutcomeOf(device.Serial, sha256);
                if (outcome == history::Outcome::Written) {
                    logger.Debug("The register has this firmware already");
                } else {
                    const bool isFirstTry = outcome == history::Outcome::None;
                    update = TReadyUpdate{found->FileName, sha256, found->Critical && isFirstTry};
                }
            }
            publish(std::move(update));
        } catch (const std::exception& error) {
            logger.Error("{}", error.what());  // and what was found before still holds
        }
        pause(interval, stop);
    }
}

std::optional<TUpdateService::Found> TUpdateService::check(const TFirmwareUpdateParams& params,
                                                           const TUpdatedRegister& device,
                                                           const std::stop_token& stop) const {
    constexpr int makersPort = 4243;
    std::optional<Path> file;
    switch (params.FWUpdateSource) {
        case updatesource::Server:
            return CheckUpdateServer(params.ServerUrl, device, stop);
        case updatesource::LocalFolder: {
            const TLocalFolderUpdateRec found =
                LocalFolderCheckForUpdate(params.LocalPath, device.WithKeys, device.FirmwareDate);
            if (!found.UpdateAvailable) return std::nullopt;
            return Found{found.FileName, found.Critical};
        }
        case updatesource::Quom:
            logger.Debug("Use normal Quom");
            file = CheckQuom(params.QuomServerAddress, makersPort, device, stop);
            break;
        case updatesource::LocalQuom:
            logger.Debug("Use local quom: {}: {}", params.LocalQuomServerAddress,
                         params.LocalQuomServerPort);
            file =
                CheckQuom(params.LocalQuomServerAddress, params.LocalQuomServerPort, device, stop);
            break;
        default:
            break;
    }
    return file ? std::optional(Found{*file}) : std::nullopt;
}

std::optional<TUpdateService::Found> TUpdateService::CheckUpdateServer(
    const std::string& url, const TUpdatedRegister& device, const std::stop_token& stop) const {
    logger.Debug("Check for server update: {} fwversion {}", WithoutPasswords(url),
                 ShortDate(device.FirmwareDate));
    const TUpdateServerRec offer = server_.USCheckForUpdate(url, device.FirmwareDate, stop);
    if (!offer.UpdateAvailable) return std::nullopt;
    logger.Debug("Update available");
    return Found{server_.GetFirmware(url, offer, device, stop), offer.Critical};
}

}  // namespace talvex
