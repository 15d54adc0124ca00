/*
 * Runs the window program for one window and serves its calls on the object until it closes,
 * turning a missing program, a silent one or a lost line into a driver error.
 */
#include "automation/WindowProgram.h"

#include "automation/ObjectCalls.h"
#include "foundation/DriverError.h"
#include "foundation/Texts.h"
#include "platform/Programs.h"

namespace talvex {

void WindowProgram::Show(DriverWindow window, ITalvex49& object, FairLock& callLock) {
    if (!std::filesystem::exists(file_)) RaiseError(result::NotSupported, GetRes(text::NoDialogs));
    auto [ours, theirs] = MessageSocket::pair();
    const RunningProgram program({file_.string(), std::string(nameOf(window))}, theirs);
    // Were this copy left open, the line could outlive the program and serveObject would go on
    // waiting.
    theirs.close();
    bool begun = false;
    const bool closed = serveObject(ours, object, callLock, begun);
    ours.close();
    // It calls as soon as it has a screen.
    if (!begun) RaiseError(result::NotSupported, GetRes(text::NoScreen));
    if (!closed) RaiseError(result::OtherFailure, GetRes(text::WindowLost));
}

}  // namespace talvex
