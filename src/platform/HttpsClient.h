// Requests to services outside, each over an HTTPS connection of its own. The server's certificate
// is always checked, a proxy named in the environment is ignored, and a redirect is an answer like
// any other. A request is sent once, whatever happens. Any thread may call.
#pragma once

#include <chrono>
#include <cstddef>
#include <optional>
#include <stdexcept>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

#include "platform/Files.h"

namespace talvex {

struct HttpAnswer {
    int status = 0;
    std::string statusLine;  // "HTTP/1.1 200 OK"
    std::string body;
};

// There was no answer, or none that may be used.
class HttpError : public std::runtime_error {
  public:
    HttpError(const std::string& text, bool connected)
        : std::runtime_error(text), connected_(connected) {}

    // False: the server knows nothing of the request. True: it may have acted on it.
    bool connected() const { return connected_; }

  private:
    bool connected_;
};

class HttpsClient {
  public:
    using Headers = std::vector<std::string>;  // "Accept: application/json"

    HttpAnswer get(const std::string& url, const Headers& headers, std::stop_token stop = {}) const;
    HttpAnswer post(const std::string& url, const Headers& headers, std::string_view body,
                    std::stop_token stop = {}) const;

    // PEM files. A key with a pass phrase cannot be used.
    Path certificate;  // shown to servers that want to know the client
    Path key;          // that of the certificate
    Path authority;    // trusted in place of the system's

    std::chrono::milliseconds connectLimit = std::chrono::seconds(10);
    std::chrono::milliseconds answerLimit = std::chrono::seconds(60);
    std::size_t longestAnswer = 1 << 20;
    bool allowsPlainToThisComputer = false;  // http:, for a service that runs beside the driver

  private:
    HttpAnswer exchange(const std::string& url, const Headers& headers,
                        std::optional<std::string_view> body, const std::stop_token& stop) const;
};

// For a text that becomes one part of an address.
std::string percentEncode(std::string_view text);

}  // namespace talvex
