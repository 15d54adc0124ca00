// The dots that a till keeps for printing, eight to a byte. Lines that nobody has loaded are white.
#pragma once

#include <map>

#include "emulator/Line.h"

namespace emulator {

struct Graphics {
    std::map<int, Bytes> lines;            // of 320 dots, by number
    std::map<int, Bytes> largeBuffers[2];  // of up to 512
    std::map<int, Bytes> font;             // symbols by code, with their size in front
    bool lowestBitFirst = false;           // in a line that is printed at once
};

}  // namespace emulator
