/*
 * Carries out one exchange on a TCP connection of its own. SendData connects, writes the whole
 * message, reads the header and then as many bytes as the header announces. Each wait is cut into
 * short steps with a call of checkCancelled between them, whose exception abandons the exchange.
 */
#include "fiscaldata/OFDClient.h"

#include <future>
#include <stdexcept>
#include <thread>

#include "foundation/BinUtils.h"
#include "foundation/Log.h"
#include "platform/ByteStream.h"

namespace talvex {

namespace {

using Clock = std::chrono::steady_clock;

const TLogger logger("TOFDClient");

constexpr std::chrono::milliseconds step{10};  // between two looks at CheckCancelProc
constexpr std::chrono::seconds connectTimeout{5};
constexpr std::chrono::minutes longestAnswer{2};  // for a server that dribbles

constexpr std::size_t headerSize = 30, sizeAt = 24;

}  // namespace

Bytes TOFDClient::SendData(ByteView message) const {
    logger.Debug("SendData {}: {}", Server, Port);
    ByteStream stream(connect());
    write(stream, message);
    Bytes answer;
    read(stream, headerSize, answer);
    // The length is in two bytes at offset 24, so the header must be complete by now. This read
    // appends to it and starts both time limits anew.
    read(stream, static_cast<std::size_t>(BinToInt(answer, sizeAt, 2)), answer);
    if (Logger().Enabled()) logger.Debug("OFD recv: {}", StrToHex(answer));
    return answer;
}

// Nothing can interrupt the look-up of a name. So it has a thread of its own, which ends by itself
// when nobody waits for it any more.
Descriptor TOFDClient::connect() const {
    checkCancelled();
    // Server and port are copied because the thread may outlive this object. The future of a
    // packaged_task can be dropped without waiting; one from std::async would block in its
    // destructor until the thread ended.
    std::packaged_task<Descriptor()> task([server = Server, port = Port] {
        return connectTcp(server, port, AddressFamily::Any, connectTimeout);
    });
    auto connection = task.get_future();
    std::thread(std::move(task)).detach();
    while (connection.wait_for(step) != std::future_status::ready) checkCancelled();
    // An exception from connectTcp is thrown again here, in the caller's thread.
    return connection.get();
}

// Timeout covers the whole message here, whereas read starts it again whenever bytes arrive. A
// cancellation is logged as a write error too.
void TOFDClient::write(ByteStream& stream, ByteView message) const try {
    const auto until = Clock::now() + Timeout;
    while (!message.empty()) {
        message = message.subspan(stream.writeSome(message, step));
        checkCancelled();
        if (Clock::now() > until) throw std::runtime_error("No answer from server");
    }
} catch (const std::exception& error) {
    logger.Debug("Write Error: {}", error.what());
    throw;
}

void TOFDClient::read(ByteStream& stream, std::size_t count, Bytes& answer) const {
    std::size_t done = answer.size();
    answer.resize(done + count);
    const auto end = Clock::now() + longestAnswer;
    for (auto silentSince = Clock::now(); done < answer.size();) {
        checkCancelled();
        const std::size_t arrived = stream.readSome(std::span(answer).subspan(done), step);
        done += arrived;
        const auto now = Clock::now();
        if (arrived) silentSince = now;
        // With a Timeout of 10 seconds, a byte every 9 seconds would keep the first condition
        // false for ever; the second ends the read after two minutes.
        if (now - silentSince > Timeout || now > end)
            throw std::runtime_error("No answer from server");
    }
}

void TOFDClient::checkCancelled() const {
    if (CheckCancelProc && CheckCancelProc()) throw std::runtime_error("TCP transer cancelled");
}

}  // namespace talvex
