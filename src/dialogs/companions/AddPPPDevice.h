// Asks on which serial port a new register of the PPP service is.
#pragma once

namespace talvex {

class Window;

// False when the person has changed their mind. The number is the proposal, and then the choice.
bool ShowAddPPPDeviceDlg(Window& owner, int& comNumber, bool& setupSocks);

}  // namespace talvex
