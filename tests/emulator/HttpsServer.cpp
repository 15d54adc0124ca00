#include "emulator/HttpsServer.h"

#include <openssl/ssl.h>
#include <signal.h>
#include <sys/socket.h>
#include <sys/time.h>
#include <unistd.h>

#include <stdexcept>

#include "emulator/Line.h"

namespace emulator {

namespace {

void require(bool done, const char* what) {
    if (!done) throw std::runtime_error(what);
}

// False at the end of the connection.
bool readSome(SSL* session, std::string& text) {
    char data[16384];
    const int count = SSL_read(session, data, sizeof data);
    if (count > 0) text.append(data, count);
    return count > 0;
}

bool readRequest(SSL* session, HttpRequest& request) {
    std::string text;
    std::size_t end;
    while ((end = text.find("\r\n\r\n")) == text.npos)
        if (!readSome(session, text)) return false;
    const std::size_t method = text.find(' ');
    const std::size_t target = text.find(' ', method + 1);
    request.method = text.substr(0, method);
    request.target = text.substr(method + 1, target - method - 1);
    request.headers = text.substr(text.find("\r\n") + 2, end - text.find("\r\n"));
    request.body = text.substr(end + 4);
    const std::string name = "Content-Length: ";
    const std::size_t length = request.headers.find(name);
    if (length == text.npos) return true;
    const std::size_t size = std::stoul(request.headers.substr(length + name.size()));
    while (request.body.size() < size)
        if (!readSome(session, request.body)) return false;
    return true;
}

}  // namespace

HttpsServer::HttpsServer(const Identity& identity, Service service)
    : service_(std::move(service)),
      context_(SSL_CTX_new(TLS_server_method())),
      listener_(listenLocally(port_)) {
    require(SSL_CTX_use_certificate_file(context_, identity.certificate.c_str(), SSL_FILETYPE_PEM),
            "no certificate");
    require(SSL_CTX_use_PrivateKey_file(context_, identity.key.c_str(), SSL_FILETYPE_PEM),
            "no key");
    if (!identity.clientAuthority.empty()) {
        require(SSL_CTX_load_verify_locations(context_, identity.clientAuthority.c_str(), nullptr),
                "no authority");
        SSL_CTX_set_verify(context_, SSL_VERIFY_PEER | SSL_VERIFY_FAIL_IF_NO_PEER_CERT, nullptr);
    }
    acceptor_ = std::jthread([this] { accept(); });
}

HttpsServer::~HttpsServer() {
    shutdown(listener_, SHUT_RDWR);
    acceptor_.join();
    close(listener_);
    SSL_CTX_free(context_);
}

std::vector<HttpRequest> HttpsServer::requests() const {
    const std::lock_guard guard(mutex_);
    return requests_;
}

void HttpsServer::accept() {
    // Only here: the driver has to get along without it.
    sigset_t pipe;
    sigemptyset(&pipe);
    sigaddset(&pipe, SIGPIPE);
    pthread_sigmask(SIG_BLOCK, &pipe, nullptr);

    for (;;) {
        const int client = accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC);
        if (client < 0) return;
        const timeval longestSilence = {5, 0};
        setsockopt(client, SOL_SOCKET, SO_RCVTIMEO, &longestSilence, sizeof longestSilence);
        SSL* session = SSL_new(context_);
        SSL_set_fd(session, client);
        if (SSL_accept(session) == 1) talk(session);
        SSL_free(session);
        close(client);
    }
}

void HttpsServer::talk(SSL* session) {
    HttpRequest request;
    if (!readRequest(session, request)) return;
    {
        const std::lock_guard guard(mutex_);
        requests_.push_back(request);
    }
    const std::string answer = service_(request);
    if (answer.empty()) return;
    const std::size_t end = std::min(answer.find("\n\n"), answer.size());
    const std::string body = answer.substr(std::min(end + 2, answer.size()));
    const std::string text = "HTTP/1.1 " + answer.substr(0, end) +
                             "\nContent-Length: " + std::to_string(body.size()) +
                             "\nConnection: close\n\n" + body;
    SSL_write(session, text.data(), static_cast<int>(text.size()));
    SSL_shutdown(session);
}

}  // namespace emulator
