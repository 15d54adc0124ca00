// Requests to services outside, each over an HTTPS connection of its own. The server's certificate
// is always checked, and a proxy named in the environment is ignored. A request is sent once,
// whatever happens, unless the caller lets redirects be followed. Any thread may call, and a stop
// ends the call at once.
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
    std::string redirect;       // the whole address to which the server sends the client
    bool isSecure = false;      // it came over HTTPS
    bool announcesEnd = false;  // otherwise nobody knows whether all of the body has come

    std::string_view statusText() const;  // "OK"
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
    std::chrono::seconds silenceLimit{0};  // without a byte, while connected; 0 is no limit
    std::size_t longestAnswer = 1 << 20;
    bool allowsPlainToThisComputer = false;  // http:, for a service that runs beside the driver
    // http: to this computer or its own network, whatever name leads there.
    bool allowsPlainToPrivateNetwork = false;
    // The same request goes to the new address, so this is for requests that change nothing. Never
    // from HTTPS to plain HTTP.
    int mostRedirects = 0;

  private:
    HttpAnswer exchange(std::string url, const Headers& headers,
                        std::optional<std::string_view> body, const std::stop_token& stop) const;
    HttpAnswer exchangeOnce(const std::string& url, const Headers& headers,
                            std::optional<std::string_view> body, bool mayBePlain,
                            const std::stop_token& stop) const;
};

// For a text that becomes one part of an address.
std::string percentEncode(std::string_view text);

}  // namespace talvex
