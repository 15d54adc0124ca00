// Puts TLS in front of a TCP port of this computer, as registers with TLS do: what hosts send
// arrives there in the clear, and the other way round. Its certificate is nobody's.
#pragma once

#include <openssl/types.h>

#include <list>
#include <mutex>
#include <thread>

namespace emulator {

class TlsGateway {
  public:
    // `version` is the only one it speaks: TLS1_VERSION and so on.
    TlsGateway(int plainPort, int version);
    ~TlsGateway();

    int port() const { return port_; }

  private:
    void accept();
    void carry(int host);
    bool keep(int descriptor);

    int plainPort_;
    int port_ = 0;
    int listener_;
    SSL_CTX* context_;
    std::mutex mutex_;
    bool ending_ = false;
    std::list<int> open_;  // shut down at the end, closed by their threads
    std::list<std::jthread> threads_;
    std::jthread acceptor_;
};

}  // namespace emulator
