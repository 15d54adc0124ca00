// What the frame protocols have in common: bytes to and from the port with their lines in the log,
// and the record of the exchange.
#pragma once

#include <memory>
#include <string>

#include "foundation/Log.h"
#include "link/ConnectionParams.h"
#include "link/Interfaces.h"

namespace talvex {

class FrameProtocol : public IPrinterProtocol {
  public:
    void Open() override;

  protected:
    FrameProtocol(const char* name, std::shared_ptr<ISerialPort> port, TConnectionParams& params)
        : logger_(name), port_(std::move(port)), params_(params) {}

    [[noreturn]] static void noConnection();
    // The length field would be cut off, and the command would mean something else to the register.
    static void refuseLongerThan(std::size_t most, ByteView command);
    static bool isAnswerTo(ByteView command, ByteView answer);  // by its code

    void setTimeout(std::int32_t milliseconds);
    std::optional<std::uint8_t> readByte();
    // The same as part of an answer's frame.
    bool receiveByte();
    void receive(std::size_t count, std::int32_t timeout);  // all of them, or an exception
    void drainInput();                                      // until the line has fallen silent

    void write(ByteView bytes);  // what holds no secret

    TLogger logger_;
    std::shared_ptr<ISerialPort> port_;
    TConnectionParams& params_;
    Bytes sent_;      // the last command's frame, as written
    Bytes received_;  // all that came for its answer
};

}  // namespace talvex
