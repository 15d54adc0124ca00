/*
 * Feeds arbitrary bytes to decodeFrame2, then wraps the same bytes in a proper frame and demands
 * them back unchanged.
 */
#include <algorithm>

#include "FrameChecks.h"

using namespace talvex;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const ByteView received(data, size);
    checkDecoder(decodeFrame2, received);
    const Frame frame = decodeFrame2(received);
    if (frame.valid && !frame.data.empty()) {
        const Bytes again = encodeFrame2(encodeBody2(frame.number, frame.data));
        // Encoding what was decoded must give bytes that stand somewhere in the input; a search
        // allows for others around the frame.
        require(std::search(received.begin(), received.end(), again.begin(), again.end()) !=
                received.end());
    }
    // The checksum stops nearly every guess, so whole frames are made as well.
    if (size == 0 || size > LongestCommand2) return 0;
    const Frame made = decodeFrame2(encodeFrame2(encodeBody2(data[0], received)));
    require(made.valid && made.number == data[0] && std::ranges::equal(made.data, received));
    return 0;
}
