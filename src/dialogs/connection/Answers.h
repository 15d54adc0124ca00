// Whether the register answers when the connection is set so.
#pragma once

#include "dialogs/frame/Driver.h"

namespace talvex {

// The property then has the value; the connection is closed. Runs beside the window's thread.
bool AnswersAt(Driver& driver, const char* property, int value);

}  // namespace talvex
