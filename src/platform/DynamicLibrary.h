// A shared library that may be missing, loaded while the program runs. It stays mapped for ever:
// its threads may outlive whoever asked for it.
#pragma once

#include "platform/Files.h"

namespace talvex {

class DynamicLibrary {
  public:
    explicit DynamicLibrary(const Path& file);  // std::runtime_error when it cannot be loaded

    // The same for a function that it lacks.
    template <class Function>
    Function* function(const char* name) const {
        return reinterpret_cast<Function*>(address(name));
    }

  private:
    void* address(const char* name) const;

    void* handle_;
};

}  // namespace talvex
