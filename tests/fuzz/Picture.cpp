// A file that says it is a picture becomes one of a size that was allowed, or an exception.

#include "platform/Picture.h"

#include <cstdlib>
#include <stdexcept>

using namespace talvex;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    constexpr int widest = 320, highest = 1200;
    try {
        const Picture picture = readPicture({data, size}, [](int width, int height) {
            if (width > widest || height > highest) throw std::runtime_error("too large");
        });
        if (picture.Width() > widest || picture.Height() > highest) std::abort();
    } catch (const std::exception&) {
    }
    return 0;
}
