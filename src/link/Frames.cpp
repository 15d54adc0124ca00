#include "link/Frames.h"

#include <algorithm>
#include <array>
#include <functional>
#include <numeric>

namespace talvex {

namespace {

constexpr std::uint8_t escape = 0x9F, escapedStart = 0x81, escapedEscape = 0x83;
constexpr std::uint8_t channel = 0x00;
constexpr std::size_t checksumSize = 2;

constexpr std::array<std::uint16_t, 256> crcTable(std::uint16_t polynomial) {
    std::array<std::uint16_t, 256> table{};
    for (unsigned index = 0; index < table.size(); ++index) {
        std::uint16_t value = static_cast<std::uint16_t>(index << 8);
        for (int bit = 0; bit < 8; ++bit)
            value = static_cast<std::uint16_t>(value << 1 ^ (value & 0x8000 ? polynomial : 0));
        table[index] = value;
    }
    return table;
}

// Highest bit first, starting from all ones.
template <std::uint16_t polynomial>
std::uint16_t crc16(ByteView data) {
    static constexpr auto table = crcTable(polynomial);
    std::uint16_t crc = 0xFFFF;
    for (const std::uint8_t byte : data)
        crc = static_cast<std::uint16_t>(crc << 8 ^ table[crc >> 8 ^ byte]);
    return crc;
}

constexpr auto crcOfBody2 = crc16<0x1021>;
constexpr auto crcOfFrame3 = crc16<0x8005>;

std::uint16_t wordAt(ByteView data, std::size_t position) {
    return static_cast<std::uint16_t>(data[position] | data[position + 1] << 8);
}

void appendWord(Bytes& data, std::size_t word) {
    data.push_back(static_cast<std::uint8_t>(word));
    data.push_back(static_cast<std::uint8_t>(word >> 8));
}

Frame incomplete(std::size_t missing) { return {.missing = missing}; }

}  // namespace

std::uint8_t checksum(ByteView data) {
    return std::accumulate(data.begin(), data.end(), static_cast<std::uint8_t>(data.size()),
                           std::bit_xor<std::uint8_t>());
}

Bytes encodeFrame(ByteView data) {
    Bytes frame;
    frame.reserve(data.size() + 3);
    frame.push_back(FrameStart);
    frame.push_back(static_cast<std::uint8_t>(data.size()));
    frame.insert(frame.end(), data.begin(), data.end());
    frame.push_back(checksum(data));
    return frame;
}

Bytes encodePlainFrame(ByteView data) {
    Bytes frame;
    frame.reserve(data.size() + 1);
    frame.push_back(static_cast<std::uint8_t>(data.size()));
    frame.insert(frame.end(), data.begin(), data.end());
    return frame;
}

Frame decodeFrame(ByteView received) {
    if (received.empty()) return incomplete(3);
    if (received[0] != FrameStart) return {};
    if (received.size() == 1) return incomplete(2);
    const std::size_t whole = received[1] + 3u;
    if (received.size() < whole) return incomplete(whole - received.size());
    const ByteView data = received.subspan(2, received[1]);
    Frame frame = {.checksum = received[whole - 1], .expected = checksum(data)};
    frame.valid = frame.checksum == frame.expected;
    if (frame.valid) frame.data.assign(data.begin(), data.end());
    return frame;
}

Frame decodePlainFrame(ByteView received) {
    if (received.empty()) return incomplete(1);
    const std::size_t whole = received[0] + 1u;
    if (received.size() < whole) return incomplete(whole - received.size());
    return {.valid = true, .data = {received.begin() + 1, received.begin() + whole}};
}

Bytes encodeBody2(std::uint16_t number, ByteView data) {
    Bytes body;
    body.reserve(DataInBody2 + data.size() + checksumSize);
    appendWord(body, data.empty() ? 0 : data.size() + sizeof number);
    if (!data.empty()) appendWord(body, number);
    body.insert(body.end(), data.begin(), data.end());
    appendWord(body, crcOfBody2(body));
    return body;
}

void appendStuffed(Bytes& frame, std::uint8_t byte) {
    const bool reserved = byte == FrameStart2 || byte == escape;
    if (reserved) frame.push_back(escape);
    frame.push_back(!reserved ? byte : byte == escape ? escapedEscape : escapedStart);
}

Bytes encodeFrame2(ByteView body) {
    Bytes frame;
    frame.reserve(body.size() + 8);
    frame.push_back(FrameStart2);
    for (const std::uint8_t byte : body) appendStuffed(frame, byte);
    return frame;
}

Frame decodeFrame2(ByteView received) {
    constexpr std::size_t shortest = DataInBody2 + checksumSize;
    const auto start = std::find(received.rbegin(), received.rend(), FrameStart2).base();
    if (start == received.begin()) return incomplete(1 + shortest);

    Bytes body;
    std::size_t whole = shortest;
    for (auto next = start; next != received.end() && body.size() < whole; ++next) {
        std::uint8_t byte = *next;
        if (byte == escape) {
            if (++next == received.end()) break;
            if (*next != escapedStart && *next != escapedEscape)
                return {.badEscape =
                            body.size() >= DataInBody2 && body.size() < whole - checksumSize};
            byte = *next == escapedStart ? FrameStart2 : escape;
        }
        body.push_back(byte);
        if (body.size() != DataInBody2) continue;
        const std::size_t length = wordAt(body, 0);
        if (length < sizeof(Frame::number)) return {};
        whole = sizeof(std::uint16_t) + length + checksumSize;
        body.reserve(std::min<std::size_t>(whole, received.size()));
    }
    if (body.size() < whole) return incomplete(whole - body.size());

    const std::size_t end = whole - checksumSize;
    Frame frame = {.number = wordAt(body, 2),
                   .checksum = wordAt(body, end),
                   .expected = crcOfBody2(ByteView(body).first(end))};
    frame.valid = frame.checksum == frame.expected;
    if (frame.valid) frame.data.assign(body.begin() + DataInBody2, body.begin() + end);
    return frame;
}

Bytes encodeFrame3(std::uint8_t number, ByteView data) {
    Bytes frame;
    frame.reserve(DataInFrame3 + data.size() + checksumSize);
    for (const std::uint8_t byte : {FrameStart3, channel, number}) frame.push_back(byte);
    appendWord(frame, data.size());
    frame.insert(frame.end(), data.begin(), data.end());
    appendWord(frame, crcOfFrame3(ByteView(frame).subspan(1)));
    return frame;
}

Frame decodeFrame3(ByteView received, std::uint8_t number) {
    const std::uint8_t head[] = {FrameStart3, channel, number};
    const std::size_t known = std::min(received.size(), std::size(head));
    if (!std::equal(head, head + known, received.begin())) return {};
    if (received.size() < DataInFrame3) return incomplete(DataInFrame3 - received.size());
    const std::size_t length = wordAt(received, 3);
    if (length == 0) return {};
    const std::size_t end = DataInFrame3 + length, whole = end + checksumSize;
    if (received.size() < whole) return incomplete(whole - received.size());

    Frame frame = {.number = number,
                   .checksum = wordAt(received, end),
                   .expected = crcOfFrame3(received.subspan(1, end - 1))};
    frame.valid = frame.checksum == frame.expected;
    if (frame.valid) frame.data.assign(received.begin() + DataInFrame3, received.begin() + end);
    return frame;
}

}  // namespace talvex
