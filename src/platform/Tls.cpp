#include "platform/Tls.h"

#include <openssl/err.h>
#include <openssl/ssl.h>
#include <sys/socket.h>

#include <stdexcept>
#include <string>

namespace talvex {

namespace {

// OpenSSL's own socket functions would raise SIGPIPE in the host's process.
int sendBytes(BIO* bio, const char* data, int size) {
    const int socket = *static_cast<int*>(BIO_get_data(bio));
    const ssize_t count = send(socket, data, size, MSG_NOSIGNAL | MSG_DONTWAIT);
    BIO_clear_retry_flags(bio);
    if (count < 0 && (errno == EAGAIN || errno == EINTR)) BIO_set_retry_write(bio);
    return static_cast<int>(count);
}

int receiveBytes(BIO* bio, char* target, int size) {
    const int socket = *static_cast<int*>(BIO_get_data(bio));
    const ssize_t count = recv(socket, target, size, MSG_DONTWAIT);
    BIO_clear_retry_flags(bio);
    if (count < 0 && (errno == EAGAIN || errno == EINTR)) BIO_set_retry_read(bio);
    return static_cast<int>(count);
}

long control(BIO*, int command, long, void*) { return command == BIO_CTRL_FLUSH; }

BIO_METHOD* quietSocket() {
    static BIO_METHOD* const method = [] {
        BIO_METHOD* created = BIO_meth_new(BIO_get_new_index() | BIO_TYPE_SOURCE_SINK, "socket");
        BIO_meth_set_write(created, sendBytes);
        BIO_meth_set_read(created, receiveBytes);
        BIO_meth_set_ctrl(created, control);
        return created;
    }();
    return method;
}

// Registers live long: many know nothing newer than TLS 1.0, and their own certificates cannot be
// checked. The weak security level holds for these connections, not for the host's.
SSL_CTX* registerContext() {
    static SSL_CTX* const context = [] {
        // A host that exits must not pull the library from under a thread that still uses it.
        OPENSSL_init_ssl(OPENSSL_INIT_NO_ATEXIT, nullptr);
        SSL_CTX* created = SSL_CTX_new(TLS_client_method());
        if (!created) throw std::runtime_error("TLS is not available");
        SSL_CTX_set_min_proto_version(created, TLS1_VERSION);
        SSL_CTX_set_max_proto_version(created, TLS1_2_VERSION);
        SSL_CTX_set_cipher_list(created, "DEFAULT:@SECLEVEL=0");
        SSL_CTX_set_options(created, SSL_OP_LEGACY_SERVER_CONNECT);
        SSL_CTX_set_verify(created, SSL_VERIFY_NONE, nullptr);
        SSL_CTX_set_mode(created,
                         SSL_MODE_ENABLE_PARTIAL_WRITE | SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER);
        SSL_CTX_set_read_ahead(created, 1);  // whole buffers from the kernel
        return created;
    }();
    return context;
}

}  // namespace

void TlsSession::Free::operator()(SSL* session) const { SSL_free(session); }

TlsSession::TlsSession(int socket) : session_(SSL_new(registerContext())), socket_(socket) {
    BIO* bio = session_ ? BIO_new(quietSocket()) : nullptr;
    if (!bio) throw std::bad_alloc();
    BIO_set_data(bio, &socket_);
    BIO_set_init(bio, 1);
    SSL_set_bio(session_.get(), bio, bio);
}

TlsSession::~TlsSession() {
    if (!failed_) SSL_shutdown(session_.get());
    ERR_clear_error();
}

Moved TlsSession::connect() {
    ERR_clear_error();
    errno = 0;
    return outcome(SSL_connect(session_.get()));
}

Moved TlsSession::read(std::span<std::uint8_t> target) {
    ERR_clear_error();
    errno = 0;
    return outcome(SSL_read(session_.get(), target.data(), static_cast<int>(target.size())));
}

Moved TlsSession::write(ByteView data) {
    ERR_clear_error();
    errno = 0;
    return outcome(SSL_write(session_.get(), data.data(), static_cast<int>(data.size())));
}

bool TlsSession::hasPending() const { return SSL_has_pending(session_.get()); }

Moved TlsSession::outcome(int result) {
    const int error = errno ? errno : ECONNRESET;  // none: the other side has ended the connection
    if (result > 0) return {static_cast<std::size_t>(result), 0};
    switch (SSL_get_error(session_.get(), result)) {
        case SSL_ERROR_WANT_READ:
            return {0, POLLIN};
        case SSL_ERROR_WANT_WRITE:
            return {0, POLLOUT};
        case SSL_ERROR_ZERO_RETURN:
            throw std::system_error(ECONNRESET, std::generic_category());
        case SSL_ERROR_SYSCALL:
            failed_ = true;
            throw std::system_error(error, std::generic_category());
        default:
            failed_ = true;
            const char* reason = ERR_reason_error_string(ERR_peek_error());
            throw std::system_error(EPROTO, std::generic_category(),
                                    std::string("TLS: ") + (reason ? reason : "failure"));
    }
}

}  // namespace talvex
