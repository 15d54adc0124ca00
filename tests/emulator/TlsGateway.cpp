/*
 * Accepts TLS connections and relays each to a plain TCP port in a thread of its own. The acceptor
 * thread starts a `carry` for each host, which does the handshake, connects to the port and stays
 * in `relay` until a side ends. `mutex_` guards `open_` and `ending_`, through which the
 * destructor wakes threads that are blocked on their sockets.
 */
#include "emulator/TlsGateway.h"

#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <openssl/ssl.h>
#include <poll.h>
#include <signal.h>
#include <sys/socket.h>
#include <unistd.h>

#include <memory>

#include "emulator/Line.h"

namespace emulator {

namespace {

sockaddr_in loopback(int port) {
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<std::uint16_t>(port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return address;
}

// Signs the certificate with its own key, for one hour from now. The signature covers the fields
// set before it, so it comes after them. The context takes its own references to both objects,
// which is why they may be freed here.
void useNewCertificate(SSL_CTX* context) {
    const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(EVP_EC_gen("P-256"),
                                                                  EVP_PKEY_free);
    const std::unique_ptr<X509, decltype(&X509_free)> certificate(X509_new(), X509_free);
    X509_gmtime_adj(X509_getm_notBefore(certificate.get()), 0);
    X509_gmtime_adj(X509_getm_notAfter(certificate.get()), 3600);
    X509_set_pubkey(certificate.get(), key.get());
    X509_sign(certificate.get(), key.get(), EVP_sha256());
    SSL_CTX_use_certificate(context, certificate.get());
    SSL_CTX_use_PrivateKey(context, key.get());
}

// Until either side ends.
void relay(SSL* host, int hostSocket, int device) {
    char data[16384];
    for (;;) {
        pollfd ends[] = {{hostSocket, POLLIN, 0}, {device, POLLIN, 0}};
        // Bytes that OpenSSL has already decrypted no longer show on the socket. Without
        // `SSL_pending`, `poll` could wait for ever while they lie there.
        if (!SSL_pending(host) && poll(ends, 2, -1) < 0) return;
        if (SSL_pending(host) || ends[0].revents) {
            const int count = SSL_read(host, data, sizeof data);
            if (count <= 0 || write(device, data, count) != count) return;
        }
        if (ends[1].revents) {
            const ssize_t count = read(device, data, sizeof data);
            if (count <= 0 || SSL_write(host, data, static_cast<int>(count)) <= 0) return;
        }
    }
}

}  // namespace

// `port_` is declared ahead of `listener_`, so it already holds its 0 when `listenLocally` gets
// it.
TlsGateway::TlsGateway(int plainPort, int version)
    : plainPort_(plainPort),
      listener_(listenLocally(port_)),
      context_(SSL_CTX_new(TLS_server_method())) {
    // OpenSSL's higher security levels rule out the oldest TLS versions, which a test may ask for.
    SSL_CTX_set_security_level(context_, 0);
    SSL_CTX_set_min_proto_version(context_, version);
    SSL_CTX_set_max_proto_version(context_, version);
    useNewCertificate(context_);
    // Started last, since its connections need the finished context.
    acceptor_ = std::jthread([this] { accept(); });
}

// The order matters: once the acceptor has been joined, no thread can be added, and only then are
// the remaining connections shut down and their threads awaited.
TlsGateway::~TlsGateway() {
    shutdown(listener_, SHUT_RDWR);
    acceptor_.join();
    {
        const std::lock_guard guard(mutex_);
        ending_ = true;
        for (const int descriptor : open_) shutdown(descriptor, SHUT_RDWR);
    }
    // Joins the threads. The lock has to be free by now, because `carry` takes it to close its
    // sockets.
    threads_.clear();
    close(listener_);
    SSL_CTX_free(context_);
}

void TlsGateway::accept() {
    for (;;) {
        const int host = accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC);
        if (host < 0) return;
        threads_.emplace_back([this, host] { carry(host); });
    }
}

// Checks and adds under one lock, so a descriptor is either in the list when the destructor goes
// through it, or turned away.
bool TlsGateway::keep(int descriptor) {
    const std::lock_guard guard(mutex_);
    if (!ending_) open_.push_back(descriptor);
    return !ending_;
}

void TlsGateway::carry(int host) {
    // Only here: the driver has to get along without it.
    sigset_t pipe;
    sigemptyset(&pipe);
    sigaddset(&pipe, SIGPIPE);
    // Writing to a side that has gone then gives an error, which ends `relay`, and no signal that
    // would end the process.
    pthread_sigmask(SIG_BLOCK, &pipe, nullptr);

    const int device = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const int on = 1;
    for (const int end : {host, device}) setsockopt(end, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    const sockaddr_in address = loopback(plainPort_);
    SSL* session = SSL_new(context_);
    SSL_set_fd(session, host);
    // Both are registered before the first blocking call, so that the destructor can interrupt it.
    // The handshake precedes `connect`: a host that fails it never reaches the plain port.
    if (keep(host) && keep(device) && SSL_accept(session) == 1 &&
        connect(device, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0) {
        relay(session, host, device);
        SSL_shutdown(session);
    }
    SSL_free(session);
    // Removed and closed under the lock, or the destructor might shut down a descriptor number
    // that has since been given to something else.
    const std::lock_guard guard(mutex_);
    for (const int end : {host, device}) {
        open_.remove(end);
        close(end);
    }
}

}  // namespace emulator
