// The serving half of the class store: what a library says of the classes that it can create, and
// the work behind its five entry points DllGetClassObject, DllCanUnloadNow, DllRegisterServer,
// DllUnregisterServer and DllInstall.
#pragma once

#include <atomic>
#include <span>
#include <string>
#include <string_view>

#include <talvex/automation.h>

#include "platform/Files.h"

namespace talvex {

struct ServedClass {
    CLSID id;
    std::string_view name;  // the second half of the ProgID
    std::string_view description;
    std::string_view threading;
    HRESULT (*create)(const IID& iid, void** object);
};

// Lives as long as the program. Any thread may use it.
class ClassServer {
  public:
    // `name` is the first half of every ProgID, `file` the library that will be loaded.
    ClassServer(std::string_view name, Path file, std::span<const ServedClass> classes);

    HRESULT getClassObject(const CLSID& id, const IID& iid, void** factory) const;

    // For everyone where this user may write there, else for this user alone.
    HRESULT registerClasses() const;
    HRESULT unregisterClasses() const;  // for both

    // Objects and locks that keep the library in use.
    static std::atomic<LONG>& uses();

  private:
    std::string name_;
    Path file_;
    std::span<const ServedClass> classes_;
};

// A member of every served object: the library is in use while one lives.
struct ServerUse {
    ServerUse() { ++ClassServer::uses(); }
    ~ServerUse() { --ClassServer::uses(); }
    ServerUse(const ServerUse&) = delete;
    ServerUse& operator=(const ServerUse&) = delete;
};

}  // namespace talvex
