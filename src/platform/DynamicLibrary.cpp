/*
 * Loads a library and finds its functions by name; failures throw what dlerror says.
 */
#include "platform/DynamicLibrary.h"

#include <dlfcn.h>

#include <stdexcept>

namespace talvex {

namespace {

[[noreturn]] void fail() {
    // A symbol whose address is null is no error to dlsym, so there may be no text.
    const char* text = dlerror();
    throw std::runtime_error(text ? text : "the library cannot be loaded");
}

}  // namespace

DynamicLibrary::DynamicLibrary(const Path& file)
    : handle_(dlopen(file.c_str(), RTLD_NOW | RTLD_LOCAL | RTLD_NODELETE)) {
    if (!handle_) fail();
}

void* DynamicLibrary::address(const char* name) const {
    void* const found = dlsym(handle_, name);
    if (!found) fail();
    return found;
}

}  // namespace talvex
