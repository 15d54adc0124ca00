// A till that is given commands without a link between.
#pragma once

#include <gmock/gmock.h>

#include "emulator/till/Till.h"

class TillFixture : public testing::Test {
  protected:
    std::string says(const std::string& command) {
        return emulator::toHex(device.execute(emulator::fromHex(command)));
    }

    emulator::Register device;
    emulator::Till till{device};
};

using testing::EndsWith;
using testing::StartsWith;
