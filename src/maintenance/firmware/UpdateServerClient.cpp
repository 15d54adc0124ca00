#include "maintenance/firmware/UpdateServerClient.h"

#include <fmt/format.h>

#include <nlohmann/json.hpp>
#include <stdexcept>

#include "fiscaldata/cloud/Answers.h"
#include "foundation/Log.h"
#include "foundation/Text.h"

namespace talvex {

namespace {

const TLogger logger("TUpdateServerClient");

void requireSuccess(const HttpAnswer& answer) {
    if (answer.status != 200)
        throw std::runtime_error(
            fmt::format("Invalid server response code: {} {}", answer.status, answer.statusText()));
}

// What was said in secret must not send anybody out into the open.
void requireSecure(const std::string& url) {
    if (toLower(url).starts_with("http:"))
        throw std::runtime_error("The update server leads from https: to " + WithoutPasswords(url));
}

}  // namespace

TUpdateServerClient::TUpdateServerClient(HttpsClient http) : http_(std::move(http)) {
    using namespace std::chrono_literals;
    http_.allowsPlainToPrivateNetwork = true;
    http_.mostRedirects = 10;
    http_.connectLimit = 20s;
    if (http_.silenceLimit == 0s) http_.silenceLimit = 30s;
    http_.answerLimit = 1h;
}

TUpdateServerRec TUpdateServerClient::USCheckForUpdate(const std::string& url, DATE firmwareDate,
                                                       const std::stop_token& stop) const {
    const std::string question = fmt::format(R"({{"build_date": "{}"}})", ShortDate(firmwareDate));
    const HttpAnswer answer =
        http_.post(url, {"Content-Type: application/json; charset=utf-8"}, question, stop);
    requireSuccess(answer);
    const TUpdateServerRec update = ParseJson(answer.body);
    if (Logger().Enabled())
        logger.Debug("Server Response: \r\n{}", WithoutPasswords(ParseAnswer(answer.body).dump()));
    if (answer.isSecure)
        for (const std::string& place : {update.DownloadUrl, update.DownloadUrlOld})
            requireSecure(place);
    return update;
}

TUpdateServerRec ParseJson(const std::string& text) {
    const nlohmann::json answer = ParseAnswer(text);
    TUpdateServerRec update;
    update.UpdateAvailable = GetValue<bool>(answer, "update_available");
    if (!update.UpdateAvailable) return update;
    update.Description = GetValue<std::string>(answer, "description");
    update.DownloadUrl = GetValue<std::string>(answer, "url");
    update.DownloadUrlOld = GetValue<std::string>(answer, "url_old_frs");
    update.Version = GetValue<std::int32_t>(answer, "version");
    update.Critical = GetValue<bool>(answer, "critical");
    return update;
}

Path TUpdateServerClient::GetFirmware(const std::string& url, const TUpdateServerRec& offer,
                                      const TUpdatedRegister& device,
                                      const std::stop_token& stop) const {
    logger.Debug("KKTWithKeys: {:d}", device.WithKeys);
    const Path file =
        GetFirmwarePath() / std::to_string(offer.Version) / FirmwareFileName(device.WithKeys);
    const std::string& place = device.WithKeys ? offer.DownloadUrl : offer.DownloadUrlOld;
    const bool isFetched = FetchFirmware(
        file, {WithoutPasswords(url), device.Serial}, stop, [&](IncomingFile& incoming) {
            logger.Debug("HTTP download file:{}, to: {}", WithoutPasswords(place), file.string());
            incoming.append(Download(place, stop));
        });
    if (!isFetched) logger.Error("Files already exists");
    return file;
}

Bytes TUpdateServerClient::Download(const std::string& url, const std::stop_token& stop) const {
    HttpsClient http = http_;
    http.longestAnswer = LargestFirmware;
    const HttpAnswer answer = http.get(url, {}, stop);
    requireSuccess(answer);
    if (!answer.announcesEnd)
        throw std::runtime_error("The server does not say how long the file is");
    const ByteView data = bytesOf(answer.body);
    if (IsText(data)) throw std::runtime_error("The server has sent no firmware but a text");
    return {data.begin(), data.end()};
}

void TUpdateServerClient::HttpDownloadFile(const std::string& url, const Path& file,
                                           const std::stop_token& stop) const {
    logger.Debug("HTTP download file:{}, to: {}", WithoutPasswords(url), file.string());
    createFolder(file.parent_path(), Access::OwnerOnly);
    replaceFile(file, Download(url, stop));
}

std::string WithoutPasswords(std::string_view text) {
    constexpr std::string_view start = "://";
    std::string result;
    for (std::size_t at; (at = text.find(start)) != text.npos;) {
        result.append(text.substr(0, at + start.size()));
        text.remove_prefix(at + start.size());
        const std::string_view host = text.substr(0, text.find_first_of("/?#\"\\ \r\n"));
        if (const std::size_t end = host.rfind('@'); end != host.npos) {
            result.append("***");
            text.remove_prefix(end);
        }
    }
    return result.append(text);
}

}  // namespace talvex
