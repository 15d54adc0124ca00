// A till that is given commands without a link between.
#pragma once

#include <gmock/gmock.h>

#include "emulator/till/Letters.h"
#include "emulator/till/Till.h"

class TillFixture : public testing::Test {
  protected:
    std::string says(const std::string& command) {
        return emulator::toHex(device.execute(emulator::fromHex(command)));
    }

    // The same with a text of forty bytes at the end.
    std::string says(const std::string& command, const std::string& text) {
        emulator::Bytes letters = emulator::bytesOf(text, emulator::Letters::Till);
        letters.resize(40);
        return says(command + emulator::toHex(letters));
    }

    emulator::Register device;
    emulator::Till till{device};
};

using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;
