// The register's side of the standard protocol, until the host has gone.
#pragma once

#include "emulator/Register.h"

namespace emulator {

void speakStandardProtocol(Line& line, Register& device);

}  // namespace emulator
