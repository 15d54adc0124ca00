// Stands in for the closed library through which the marking-code device service reaches the
// driver, and plays the service: tests ask through it and read what the driver has sent.
#pragma once

#include <dlfcn.h>

#include <stdexcept>
#include <string>
#include <vector>

class EsmBridge {
  public:
    virtual ~EsmBridge() = default;

    virtual void start() = 0;               // forgets the past and lets the driver connect
    virtual void refuse(bool refuses) = 0;  // to connect
    virtual void hang(bool hangs) = 0;      // in whatever the driver calls
    virtual bool isConnected() = 0;
    virtual std::vector<std::string> messages() = 0;  // of the driver

    // A request and its answer, with a lock held that the driver's calls need as well.
    virtual std::string ask(const std::string& request) = 0;

    // The same in two steps: the size that the driver announces, and the answer in a buffer of just
    // that size.
    virtual int announce(const std::string& request) = 0;
    virtual std::string fetch(int size) = 0;
};

// The one of this process, in the library at that path.
inline EsmBridge& loadEsmBridge(const char* path) {
    void* library = dlopen(path, RTLD_NOW);
    if (!library) throw std::runtime_error(dlerror());
    return *reinterpret_cast<EsmBridge* (*)()>(dlsym(library, "esmBridge"))();
}
