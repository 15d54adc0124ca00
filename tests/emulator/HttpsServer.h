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
    // the server hangs up.
    using Service = std::function<std::string(const HttpRequest& request)>;

    // PEM files. Only clients with a certificate of that authority get in, unless it is "".
    struct Identity {
        std::string certificate, key, clientAuthority;
    };

    HttpsServer(const Identity& identity, Service service);
    ~HttpsServer();

    std::string url() const { return "https://127.0.0.1:" + std::to_string(port_) + "/"; }
    std::vector<HttpRequest> requests() const;  // as they came

  private:
    void accept();
    void talk(SSL* session);

    Service service_;
    SSL_CTX* context_;
    int port_ = 0;
    int listener_;
    mutable std::mutex mutex_;
    std::vector<HttpRequest> requests_;
    std::jthread acceptor_;
};

}  // namespace emulator
