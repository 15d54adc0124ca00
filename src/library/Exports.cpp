// The entry points of the library: all that a program sees of it without creating an object.

#include "automation/VXTalvex.h"
#include "automation/WindowProgram.h"
#include "onec/Objects.h"
#include "platform/ClassServer.h"
#include "platform/Files.h"

// C linkage keeps the plain names by which a loader looks these functions up; default visibility
// exports them even if the build hides other symbols.
#define TALVEX_EXPORT extern "C" __attribute__((visibility("default")))

namespace talvex {

namespace {

constexpr ServedClass classes[] = {
#include "Classes.inc"
};

const ClassServer& server() {
    // Made once, on the first call, even if threads compete. Held by reference to a heap object,
    // it is not destroyed at exit, so late calls still find it.
    static const auto& instance = *[] {
        driverWindows = new WindowProgram;
        return new ClassServer("Addin", fileOfAddress(&classes), classes);
    }();
    return instance;
}

}  // namespace

TALVEX_EXPORT HRESULT DllGetClassObject(const CLSID& classID, const IID& iid, void** factory) {
    return server().getClassObject(classID, iid, factory);
}

// Asks for the count of uses without creating the server.
TALVEX_EXPORT HRESULT DllCanUnloadNow() { return ClassServer::uses() == 0 ? S_OK : S_FALSE; }

TALVEX_EXPORT HRESULT DllRegisterServer() { return server().registerClasses(); }

TALVEX_EXPORT HRESULT DllUnregisterServer() { return server().unregisterClasses(); }

// Any value but 0 registers, 0 unregisters.
TALVEX_EXPORT HRESULT DllInstall(LONG install, const char16_t* /*commandLine*/) {
    return install ? DllRegisterServer() : DllUnregisterServer();
}

}  // namespace talvex
