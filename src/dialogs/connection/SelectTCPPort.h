// Offers the TCP ports that a register can listen on: its exchange parameters have one byte for
// them.
#pragma once

namespace talvex {

class Window;

// False, and `port` as it was, when the person chose none.
bool ShowSelectTCPPortDlg(Window& owner, int& port);

}  // namespace talvex
