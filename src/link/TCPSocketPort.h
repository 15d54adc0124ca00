// The TCP connection to a register with a network interface, through TLS when the settings ask for
// it. The register's certificate is not checked: none of the settings says whom to trust.
#pragma once

#include <exception>

#include "link/StreamPort.h"

namespace talvex {

class TTCPSocketPort final : public StreamPort {
  public:
    explicit TTCPSocketPort(TConnectionParams& params) : StreamPort(params) {}

    void Open() override;
    void Close() override;
    bool GetOpened() override;
    void Purge() override;
    void Write(ByteView data) override;
    // Each byte may take the time-out, the whole hardly more than that on the slowest line.
    Bytes Read(std::size_t count) override;
    Bytes ReadEx(std::size_t count, std::int32_t timeout) override;
    std::optional<std::uint8_t> ReadChar() override;

  private:
    void connect();

    // Why there is no connection. The protocols go on after a failed attempt to connect again; what
    // they write then fails with this reason.
    std::exception_ptr refusal_;
};

}  // namespace talvex
