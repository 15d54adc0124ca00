#include <algorithm>

#include "FrameChecks.h"

using namespace talvex;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (size == 0) return 0;
    const ByteView received(data + 1, size - 1);
    const std::uint8_t number = data[0];
    checkDecoder([&](ByteView bytes) { return decodeFrame3(bytes, number); }, received);
    // The checksum stops nearly every guess, so whole frames are made as well.
    if (received.empty() || received.size() > LongestCommand3) return 0;
    const Frame made = decodeFrame3(encodeFrame3(number, received), number);
    require(made.valid && std::ranges::equal(made.data, received));
    return 0;
}
