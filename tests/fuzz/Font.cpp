// A font file is refused, or all its symbols lie within it.

#include <cstdlib>

#include "commands/fonts/Fonts.h"

using namespace talvex;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    try {
        for (const auto& [code, dots] : fonts::ParseFont({data, size}).symbols)
            if (dots.data() < data || dots.data() + dots.size() > data + size) std::abort();
    } catch (const std::exception&) {
    }
    return 0;
}
