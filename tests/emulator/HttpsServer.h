// The front of a service outside: an HTTPS server on a port of its own that answers one request
// after the other, each on its own connection. What it says is up to the service behind it.
#pragma once

#include <openssl/types.h>

#include <functional>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

namespace emulator {

struct HttpRequest {
    std::string method;
    std::string target;
    std::string headers;  // whole lines
    std::string body;
};

class HttpsServer {
  public:
    // Gives a status, perhaps headers, and behind an empty line the body: "200 OK\n\n{}". Nothing:
    // the server hangs up. What begins with "HTTP/" is sent as it stands, with all its faults.
    using Service = std::function<std::string(const HttpRequest& request)>;

    // PEM files; without a certificate the server speaks plain HTTP. Only clients with a
    // certificate of that authority get in, unless it is "".
    struct Identity {
        std::string certificate, key, clientAuthority;
    };

    HttpsServer(const Identity& identity, Service service);
    ~HttpsServer();

    std::string url() const {
        return (context_ ? "https://127.0.0.1:" : "http://127.0.0.1:") + std::to_string(port_) +
               "/";
    }
    std::vector<HttpRequest> requests() const;  // as they came

  private:
    void identify(const Identity& identity);
    void accept();
    void talk(BIO* session);

    Service service_;
    SSL_CTX* context_;
    int port_ = 0;
    int listener_;
    mutable std::mutex mutex_;
    std::vector<HttpRequest> requests_;
    std::jthread acceptor_;
};

}  // namespace emulator
