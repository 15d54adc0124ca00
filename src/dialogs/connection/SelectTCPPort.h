// Offers the TCP ports that a register can listen on: its exchange parameters have one byte for
// them.
#pragma once

#include "dialogs/frame/Page.h"

namespace talvex {

// A button for the field of the port.
QWidget* addPortSelection(Page& page, Setting& port);

}  // namespace talvex
