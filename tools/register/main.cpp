// Makes the driver's classes known to host programs, for all users when run as root, else for this
// one; with --remove it takes them back.

#include <dlfcn.h>

#include <cstring>
#include <iostream>

#include <talvex/client.h>

using namespace talvex;

int main(int count, char** arguments) {
    if (count > 1 && std::strcmp(arguments[1], "--help") == 0) {
        std::cout << "talvex-register [--remove] [LIBRARY]\n"
                     "Makes the driver known to programs: run as root to those of all users, else "
                     "to your own.\n--remove takes it back. LIBRARY is the driver's file if the "
                     "system would not find it.\n";
        return 0;
    }
    const bool remove = count > 1 && std::strcmp(arguments[1], "--remove") == 0;
    const char* file = count > 1 + remove ? arguments[1 + remove] : "libtalvex.so";
    void* library = dlopen(file, RTLD_NOW);
    void* entry =
        library ? dlsym(library, remove ? "DllUnregisterServer" : "DllRegisterServer") : nullptr;
    if (!entry) {
        std::cerr << dlerror() << "\n";
        return 1;
    }
    if (SUCCEEDED(reinterpret_cast<HRESULT (*)()>(entry)())) return 0;
    String source, text;
    GetErrorInfo(source.receive(), text.receive());
    std::cerr << text.utf8() << "\n";
    return 1;
}
