// Whatever comes from a device either fails cleanly or is written back as the same bytes.

#include <algorithm>
#include <cstdlib>

#include "fiscaldata/TagText.h"
#include "foundation/DriverError.h"

using namespace talvex;

namespace {

bool isWhole(const TTLVTags& tags) {
    return std::ranges::all_of(
        tags, [](const TTLVTag& tag) { return !tag.Truncated && isWhole(tag.Items); });
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    TTLVTags tags;
    try {
        tags = ParseTLV({data, size});
    } catch (const EDriverError&) {
        return 0;
    }
    if (isWhole(tags) && !std::ranges::equal(GetBinData(tags), ByteView(data, size))) std::abort();
    try {
        TagsToText(tags);
    } catch (const EDriverError&) {
    }
    return 0;
}
