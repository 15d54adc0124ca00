// The program that has the driver's windows, as the automation object sees it: started anew for
// each window, it calls the object over a line of its own until the window is closed.
#pragma once

#include "automation/DriverWindows.h"
#include "foundation/Folders.h"

namespace talvex {

class WindowProgram final : public IDriverWindows {
  public:
    explicit WindowProgram(Path file = GetModulePath() / "talvex-dialogs")
        : file_(std::move(file)) {}

    void Show(DriverWindow window, ITalvex49& object, FairLock& callLock) override;

  private:
    Path file_;
};

}  // namespace talvex
