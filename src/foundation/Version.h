// The version of the driver.
#pragma once

#include <cstdint>
#include <string>

namespace talvex {

struct TVersionInfo {
    std::uint16_t MajorVersion, MinorVersion, ProductRelease, ProductBuild;
};

TVersionInfo GetFileVersionInfo();
std::string GetFileVersionInfoStr();  // "5.26.1.23"

}  // namespace talvex
