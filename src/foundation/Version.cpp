/*
 * Hands out the version that the build sets in TALVEX_VERSION, whose values fill the fields of the
 * struct in order, also as dotted text.
 */
#include "foundation/Version.h"

#include <fmt/format.h>

namespace talvex {

TVersionInfo GetFileVersionInfo() { return {TALVEX_VERSION}; }

std::string GetFileVersionInfoStr() {
    const TVersionInfo version = GetFileVersionInfo();
    return fmt::format("{}.{}.{}.{}", version.MajorVersion, version.MinorVersion,
                       version.ProductRelease, version.ProductBuild);
}

}  // namespace talvex
