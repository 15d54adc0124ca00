/*
 * Runs one thread that takes a connection, reads a single request, asks the service for an answer,
 * sends it and hangs up before it takes the next. A connection is a chain of OpenSSL BIOs, so
 * plain HTTP and TLS share the same reading and writing code. Each request read in full is kept
 * under the mutex, because tests fetch the list from another thread. The service itself runs on
 * the accepting thread, without that mutex.
 */
#include "emulator/HttpsServer.h"

#include <openssl/bio.h>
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
bool readSome(BIO* session, std::string& text) {
    char data[16384];
    const int count = BIO_read(session, data, sizeof data);
    if (count > 0) text.append(data, count);
    return count > 0;
}

// Collects bytes up to the empty line, splits the head, then reads on until the body has the
// announced length. False means that the connection ended or stayed silent first; such a request
// is neither recorded nor answered.
bool readRequest(BIO* session, HttpRequest& request) {
    std::string text;
    std::size_t end;
    while ((end = text.find("\r\n\r\n")) == text.npos)
        if (!readSome(session, text)) return false;
    const std::size_t method = text.find(' ');
    const std::size_t target = text.find(' ', method + 1);
    request.method = text.substr(0, method);
    // For "GET / HTTP/1.1" the blanks are at 3 and 5, so the target starts at 4 and is one
    // character long.
    request.target = text.substr(method + 1, target - method - 1);
    // The length reaches past the last header by its own line break, so that each header is a
    // whole line. Without headers both positions are the same and the result is empty.
    request.headers = text.substr(text.find("\r\n") + 2, end - text.find("\r\n"));
    request.body = text.substr(end + 4);
    const std::string name = "Content-Length: ";
    const std::size_t length = request.headers.find(name);
    if (length == text.npos) return true;
    const std::size_t size = std::stoul(request.headers.substr(length + name.size()));
    // Part of the body may have come along with the head; only the rest is waited for.
    while (request.body.size() < size)
        if (!readSome(session, request.body)) return false;
    return true;
}

}  // namespace

// The thread starts last, when the certificate is loaded and the port is known, since it uses both
// at once.
HttpsServer::HttpsServer(const Identity& identity, Service service)
    : service_(std::move(service)),
      context_(identity.certificate.empty() ? nullptr : SSL_CTX_new(TLS_server_method())),
      listener_(listenLocally(port_)) {
    if (context_) identify(identity);
    acceptor_ = std::jthread([this] { accept(); });
}

void HttpsServer::identify(const Identity& identity) {
    require(SSL_CTX_use_certificate_file(context_, identity.certificate.c_str(), SSL_FILETYPE_PEM),
            "no certificate");
    require(SSL_CTX_use_PrivateKey_file(context_, identity.key.c_str(), SSL_FILETYPE_PEM),
            "no key");
    if (!identity.clientAuthority.empty()) {
        require(SSL_CTX_load_verify_locations(context_, identity.clientAuthority.c_str(), nullptr),
                "no authority");
        SSL_CTX_set_verify(context_, SSL_VERIFY_PEER | SSL_VERIFY_FAIL_IF_NO_PEER_CERT, nullptr);
    }
}

HttpsServer::~HttpsServer() {
    // This makes the waiting accept4 fail, which ends the thread. The descriptor is closed only
    // after the join, so that the thread cannot meet its number in another use.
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
    // Writing to a connection that the client has closed raises SIGPIPE, which would end the whole
    // process. With the signal blocked in this thread the write merely fails.
    sigemptyset(&pipe);
    sigaddset(&pipe, SIGPIPE);
    pthread_sigmask(SIG_BLOCK, &pipe, nullptr);

    for (;;) {
        const int client = accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC);
        if (client < 0) return;
        // Holds for each single receive. Clients are served in turn, so a silent one would
        // otherwise block those behind it and the destructor's join.
        const timeval longestSilence = {5, 0};
        setsockopt(client, SOL_SOCKET, SO_RCVTIMEO, &longestSilence, sizeof longestSilence);
        BIO* session = BIO_new_socket(client, BIO_CLOSE);
        // The TLS layer goes in front of the socket. BIO_free_all later frees the whole chain and
        // closes the client with it.
        if (context_) session = BIO_push(BIO_new_ssl(context_, 0), session);
        if (BIO_do_handshake(session) == 1 || !context_) talk(session);
        BIO_free_all(session);
    }
}

void HttpsServer::talk(BIO* session) {
    HttpRequest request;
    if (!readRequest(session, request)) return;
    {
        const std::lock_guard guard(mutex_);
        // Recorded before the service is asked, so a request that gets no answer is listed too.
        requests_.push_back(request);
    }
    const std::string answer = service_(request);
    if (answer.empty()) return;
    if (answer.starts_with("HTTP/")) {
        BIO_write(session, answer.data(), static_cast<int>(answer.size()));
        return;
    }
    // "200 OK\n\n{}" has its empty line at 6, so the body starts at 8 and Content-Length becomes
    // 2. Without an empty line everything is status and headers, and the body is empty.
    const std::size_t end = std::min(answer.find("\n\n"), answer.size());
    const std::string body = answer.substr(std::min(end + 2, answer.size()));
    const std::string text = "HTTP/1.1 " + answer.substr(0, end) +
                             "\nContent-Length: " + std::to_string(body.size()) +
                             "\nConnection: close\n\n" + body;
    BIO_write(session, text.data(), static_cast<int>(text.size()));
    // Tells the client that the answer ended on purpose and was not cut off.
    if (context_) BIO_ssl_shutdown(session);
}

}  // namespace emulator
