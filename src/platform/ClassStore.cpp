/*
 * Finds a class by its name or ID in the settings store and makes objects of it. CoCreateInstance
 * asks CoGetClassObject for a factory, and that one looks up the library's path, loads the library
 * and passes the request to its DllGetClassObject. Both kinds of look-up go through lookUp, which
 * puts the user's entry before the machine's. An exception from a look-up ends here as an HRESULT,
 * with its text left through SetErrorInfo.
 */
#include "platform/ClassStore.h"

#include <dlfcn.h>
#include <fmt/format.h>
#include <unistd.h>

#include <algorithm>
#include <exception>
#include <optional>
#include <vector>

#include <talvex/client.h>

#include "platform/SettingsStore.h"

namespace talvex {

namespace {

HRESULT failure(HRESULT code, const std::string& text) {
    SetErrorInfo(u"Talvex", toUtf16(text).c_str());
    return code;
}

// The default values of a key; what one user registered goes before what everyone has.
std::vector<std::string> lookUp(const std::string& path) {
    std::vector<std::string> found;
    std::exception_ptr unreadable;
    for (const SettingsRoot root : {SettingsRoot::UserClasses, SettingsRoot::MachineClasses}) try {
            const SettingsKey tree = readSettings(root);
            if (const SettingsKey* key = tree.find(path))
                if (auto text = key->get<std::string>("")) found.push_back(*std::move(text));
        } catch (const std::exception&) {
            unreadable = std::current_exception();  // the other one may have it
        }
    // An unreadable root counts only when the other gave nothing. Then the caller hears why,
    // instead of that the class is not registered.
    if (unreadable && found.empty()) std::rethrow_exception(unreadable);
    return found;
}

}  // namespace

HRESULT CLSIDFromProgID(const char16_t* progID, CLSID* classID) try {
    if (!progID || !classID) return E_POINTER;
    const std::string name = toUtf8(progID);
    const auto texts = lookUp(name + "\\CLSID");
    // The first text is the user's if there is one. A text that is no GUID ends like a missing
    // entry.
    const auto id = texts.empty() ? std::nullopt : textToGuid(texts.front());
    if (!id)
        return failure(CO_E_CLASSSTRING,
                       fmt::format("no class is registered under the name {}", name));
    *classID = *id;
    return S_OK;
} catch (const std::exception& error) {
    return failure(CO_E_CLASSSTRING, error.what());
}

HRESULT CoGetClassObject(const CLSID& classID, const IID& iid, void** factory) try {
    if (!factory) return E_POINTER;
    *factory = nullptr;
    const auto libraries = lookUp(classKey(classID) + "\\InprocServer32");
    if (libraries.empty())
        return failure(REGDB_E_CLASSNOTREG,
                       fmt::format("class {} is not registered", guidToText(classID)));

    // A user's own may be gone, while everyone's still serves.
    const auto existing = std::ranges::find_if(
        libraries, [](const std::string& file) { return access(file.c_str(), F_OK) == 0; });
    // When none of the files exists the first is tried all the same, so that dlerror can say what
    // is wrong with it.
    const std::string& library = existing == libraries.end() ? libraries.front() : *existing;
    // Never closed: unloading C++ under a host is not safe, and loading it again costs nothing.
    void* handle = dlopen(library.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!handle)
        return failure(
            CO_E_DLLNOTFOUND,
            fmt::format("{} (if the driver was updated, start this program again)", dlerror()));
    using GetClassObject = HRESULT (*)(const CLSID&, const IID&, void**);
    const auto get = reinterpret_cast<GetClassObject>(dlsym(handle, "DllGetClassObject"));
    if (!get) return failure(CO_E_ERRORINDLL, dlerror());
    return get(classID, iid, factory);
} catch (const std::exception& error) {
    return failure(REGDB_E_CLASSNOTREG, error.what());
}

HRESULT CoCreateInstance(const CLSID& classID, IUnknown* outer, const IID& iid, void** object) {
    // The result is cleared before anything can fail, so that a caller who overlooks the HRESULT
    // finds null and no old pointer.
    if (!object) return E_POINTER;
    *object = nullptr;
    Ptr<IClassFactory> factory;
    const HRESULT result = CoGetClassObject(classID, IID_IClassFactory, factory.receiveVoid());
    return FAILED(result) ? result : factory->CreateInstance(outer, iid, object);
}

}  // namespace talvex
