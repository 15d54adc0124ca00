// An answer under a wrong key is noise. Whatever it says, no more data comes out of it than went
// in.

#include <cstdlib>
#include <stdexcept>

#include "maintenance/firmware/QuomAnswer.h"

using namespace talvex;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    try {
        if (ParseQuomTLV({data, size}).FirmwareData.size() >= size) std::abort();
    } catch (const std::runtime_error&) {
    }
    return 0;
}
