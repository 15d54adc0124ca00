#include "link/StreamPort.h"

#include <algorithm>

namespace talvex {

std::optional<Bytes> StreamPort::readWithin(std::size_t count, ByteStream::Time time) {
    const auto deadline = std::chrono::steady_clock::now() + time;
    Bytes data;
    data.reserve(count);
    while (data.size() < count) {
        const auto left =
            std::chrono::ceil<ByteStream::Time>(deadline - std::chrono::steady_clock::now());
        const auto byte = stream_.read(std::max(left, ByteStream::Time::zero()));
        if (!byte) return std::nullopt;
        data.push_back(*byte);
    }
    return data;
}

}  // namespace talvex
