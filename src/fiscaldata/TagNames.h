// What the numbers in some tags mean, in the words that people read.
#pragma once

#include <cstdint>
#include <string>

namespace talvex {

std::string TLVDocTypeToStr(std::int64_t type);
std::string CalcTypeToStr(std::int64_t type);
std::string TaxSystemToStr(std::int64_t systems);   // a bit for each: "ОБЩ.+ПСН"
std::string ReasonCodeToStr(std::int64_t reasons);  // a bit for each, counted from 1: "1,3"
std::string FFDVerToStr(std::int64_t version);

}  // namespace talvex
