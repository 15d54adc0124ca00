// What the register says of one field of its settings tables. All rows of a table share it.
#pragma once

#include <cstdint>
#include <string>

namespace talvex {

struct TFieldStruct {
    int TableNumber = 0;
    int FieldNumber = 0;
    std::string FieldName;
    int FieldSize = 0;           // bytes; a number has 1 to 8
    std::uint64_t MinValue = 0;  // of a number
    std::uint64_t MaxValue = 0;
    bool FieldType = false;  // true for text
};

}  // namespace talvex
