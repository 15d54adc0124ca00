// The client's side of a TLS connection over a connected socket, which the caller owns. It never
// waits: what a call cannot do yet, it names. Failures and the end of the connection are
// std::system_error; after one the session is only good for being destroyed.
#pragma once

#include <openssl/types.h>

#include <memory>
#include <span>

#include "platform/Bytes.h"
#include "platform/Waiting.h"

namespace talvex {

class TlsSession {
  public:
    explicit TlsSession(int socket);
    ~TlsSession();  // takes leave of the other side

    Moved connect();  // until it has moved something
    Moved read(std::span<std::uint8_t> target);
    Moved write(ByteView data);
    bool hasPending() const;  // bytes that the kernel has handed over already

  private:
    Moved outcome(int result);

    struct Free {
        void operator()(SSL* session) const;
    };
    std::unique_ptr<SSL, Free> session_;
    int socket_;
    bool failed_ = false;
};

}  // namespace talvex
