// The key that newer registers want a proof of before they make a fiscal document. A register
// begins without one, and asks for none then.
#pragma once

#include "emulator/till/Command.h"

namespace emulator {

struct Authorization {
    static constexpr std::uint64_t uniqueNumber = 30'000'000'012'345'678;

    Bytes key;
    Bytes challenge;  // of the last question
    Bytes proof;      // for the next command

    // Whether the command may be carried out; whatever it is, the proof is used up.
    bool admits(const Bytes& command);
};

std::span<const Command> keyCommands();

}  // namespace emulator
