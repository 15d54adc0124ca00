#include <algorithm>

#include "FrameChecks.h"

using namespace talvex;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const ByteView received(data, size);
    checkDecoder(decodeFrame, received);
    checkDecoder(decodePlainFrame, received);
    const Frame frame = decodeFrame(received), plain = decodePlainFrame(received);
    if (frame.valid)
        require(std::ranges::equal(encodeFrame(frame.data), received.first(frame.data.size() + 3)));
    if (plain.valid)
        require(std::ranges::equal(encodePlainFrame(plain.data),
                                   received.first(plain.data.size() + 1)));
    return 0;
}
