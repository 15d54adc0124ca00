// The payment terminal: a pinpad on the network, with a connection of its own to the bank. Its
// registers are written and read over TCP. Failures are EDriverError; one thread at a time.
#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>

#include "foundation/DriverError.h"
#include "platform/ByteStream.h"
#include "platform/FunctionRef.h"

namespace talvex {

// The terminal has said no to a request. What it does besides is another question.
class EPinpadRefusal : public EDriverError {
  public:
    explicit EPinpadRefusal(std::int64_t code);
};

// An operation has come to its end, and no money has moved.
class ENotCharged : public EDriverError {
  public:
    explicit ENotCharged(const std::string& text) : EDriverError(result::OtherFailure, text) {}
};

struct TPinpadOutcome {
    std::int64_t rrn = 0;  // by which the bank knows the operation
    std::string slip;
};

class TPinpadOrvik {
  public:
    enum OperationType : std::uint8_t { Payment = 1, Refund = 3 };

    TPinpadOrvik(std::string host, std::chrono::milliseconds answerTimeout)
        : host_(std::move(host)), answerTimeout_(answerTimeout) {}

    std::string ReadModelName();
    std::string ReadProtocolVersion();  // "1.2"

    // `starts` hears the RRN of the operation before right ahead of the request that moves money.
    // What it throws prevents that. After any exception but ENotCharged the card may be charged.
    TPinpadOutcome Transaction(OperationType type, std::int64_t kopecks,
                               FunctionRef<void(std::int64_t lastRRN)> starts);

    // What came of an operation that `starts` heard of, once it has ended. Nothing when no money
    // has moved since; without an RRN the terminal cannot tell.
    std::optional<TPinpadOutcome> OutcomeSince(std::int64_t lastRRN, std::int64_t kopecks);

  private:
    Bytes SendCommand(ByteView request);
    void SetRegister(std::uint16_t number, ByteView value);
    Bytes ReadRegister(std::uint16_t number);
    std::int64_t readNumber(std::uint16_t number);
    std::int64_t readIfTold(std::uint16_t number);  // or 0
    std::string ReadSlip();
    void waitUntilIdle(std::string_view failure);
    TPinpadOutcome readOutcome();

    const std::string host_;
    const std::chrono::milliseconds answerTimeout_;
    ByteStream stream_;
};

}  // namespace talvex
