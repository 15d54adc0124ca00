// What a register has made of a change to its connection.
#pragma once

#include "dialogs/frame/Driver.h"

namespace talvex {

// Nothing has changed then. Of a command whose answer was lost nobody knows that.
bool IsRefused(int code);

// Whether it answers when the connection is set so. The property then has the value; the connection
// is closed. Runs beside the window's thread.
bool AnswersAt(Driver& driver, const char* property, int value);

}  // namespace talvex
