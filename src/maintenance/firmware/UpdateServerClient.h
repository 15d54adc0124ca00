// The update server: an address that tells whether there is newer firmware, and where. Nobody signs
// firmware, so all that vouches for it is the way on which it comes: HTTPS with a checked
// certificate, or plain HTTP inside the shop's own network.
//
// Failures are exceptions, also a stop. Any thread may call.
#pragma once

#include <stop_token>
#include <string>
#include <string_view>

#include <talvex/automation.h>

#include "platform/HttpsClient.h"

namespace talvex {

struct TUpdateServerRec {
    bool UpdateAvailable = false;
    bool Critical = false;
    std::int32_t Version = 0;
    std::string Description;
    std::string DownloadUrl;     // for registers with keys
    std::string DownloadUrlOld;  // for older ones
};

class TUpdateServerClient {
  public:
    explicit TUpdateServerClient(HttpsClient http = {});

    TUpdateServerRec USCheckForUpdate(const std::string& url, DATE firmwareDate,
                                      const std::stop_token& stop = {}) const;

    // A whole firmware, or nothing.
    Bytes Download(const std::string& url, const std::stop_token& stop = {}) const;
    void HttpDownloadFile(const std::string& url, const Path& file,
                          const std::stop_token& stop = {}) const;

  private:
    HttpsClient http_;
};

TUpdateServerRec ParseJson(const std::string& text);

// For the log: addresses may have a user and a password before the host.
std::string WithoutPasswords(std::string_view text);

}  // namespace talvex
