#include "maintenance/firmware/UpdateService.h"

#include <fmt/format.h>

#include <algorithm>
#include <condition_variable>

#include "foundation/Log.h"
#include "foundation/Sha256.h"
#include "maintenance/firmware/Aside.h"
#include "maintenance/firmware/LocalFirmware.h"
#include "maintenance/firmware/QuomClient.h"
#include "maintenance/firmware/UnderWay.h"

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
    worker_ = StartUnderWay([=, this](std::stop_token stop) { OnExecute(params, device, stop); });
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
            if (const auto found = check(params, device, stop))
                update = {found->FileName, Sha256(readFile(found->FileName)), found->Critical};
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
        case updatesource::LocalFolder:
            return CheckFolder(params.LocalPath, device, stop);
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

// The folder may be on a network that dies, so what is found comes to this computer first.
std::optional<TUpdateService::Found> TUpdateService::CheckFolder(
    const Path& folder, const TUpdatedRegister& device, const std::stop_token& stop) const {
    struct Content {
        TLocalFolderUpdateRec Found;
        Bytes Data;
    };
    const auto look = [&] {
        const auto read = [=] {
            Content content{
                LocalFolderCheckForUpdate(folder, device.WithKeys, device.FirmwareDate)};
            if (content.Found.UpdateAvailable)
                content.Data = ReadLocalFirmware(content.Found.FileName);
            return content;
        };
        return readAside(
            read, [&] { CheckAborted(stop); }, std::chrono::hours(1));
    };
    const Content first = look();
    if (!first.Found.UpdateAvailable) return std::nullopt;
    pause(PollUnit, stop);
    const auto [found, data] = look();
    if (data != first.Data) throw std::runtime_error("The firmware is still being copied");
    const Path file = GetFirmwarePath() / DateFolderName(found.Version) / found.FileName.filename();
    const std::string source = fmt::format("{} {}", folder.string(), Sha256(data));
    FetchFirmware(file, {source, device.Serial}, stop,
                  [&](IncomingFile& incoming) { incoming.append(data); });
    return Found{file, found.Critical};
}

}  // namespace talvex
