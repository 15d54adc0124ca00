// What must hold for whatever a frame decoder is given.
#pragma once

#include <cstdlib>

#include "link/Frames.h"

inline void require(bool holds) {
    if (!holds) std::abort();
}

// `missing` is how a protocol decides what to read: while it is not 0 nothing else may be told, and
// a frame that it calls whole must not become another one when bytes are taken away.
template <class Decode>
void checkDecoder(Decode decode, talvex::ByteView received) {
    const talvex::Frame frame = decode(received);
    require(!frame.valid || frame.missing == 0);
    require(frame.valid || frame.data.empty());
    require(frame.missing <= 0x10000 + 8);
    if (frame.missing > 0 && frame.missing < 0x200) {
        // Fewer bytes than it asks for can never complete it.
        talvex::Bytes more(received.begin(), received.end());
        more.resize(received.size() + frame.missing - 1);
        require(!decode(more).valid);
    }
}
