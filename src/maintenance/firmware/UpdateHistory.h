// Remembers, for each register, the firmware that an automatic update has written last, so that the
// same file is not written evening after evening where its date says that it is newer than itself.
// It outlives the program. Failures are exceptions.
#pragma once

#include <string>

#include "maintenance/firmware/FirmwareStore.h"

namespace talvex::history {

enum class Outcome { None, Failed, Written };

void NoteStart(const TUpdatedRegister& device, const std::string& sha256);
void NoteSuccess(const std::string& serial);
// What the register says of itself when it is met again: a new date is a success as well.
void NoteDate(const TUpdatedRegister& device);

// What became of writing this file into this register.
Outcome OutcomeOf(const std::string& serial, const std::string& sha256);

}  // namespace talvex::history
