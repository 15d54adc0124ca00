// The driver keeps some files beside itself, for all users. One that is linked into a test program
// would keep them beside that program, for all tests; so it is told that it lies among the data of
// the test that runs.

#include <dlfcn.h>

#include "platform/Files.h"

// Takes the place of the platform library's function in the whole program.
talvex::Path talvex::fileOfAddress(const void* address) {
    Dl_info found, program;
    dladdr(address, &found);
    dladdr(reinterpret_cast<const void*>(&fileOfAddress), &program);
    const Path file = std::filesystem::canonical(found.dli_fname);
    if (found.dli_fbase != program.dli_fbase) return file;
    const Path folder = commonDataFolder() / "driver", texts = file.parent_path() / "locale";
    std::error_code known;
    std::filesystem::create_directory(folder, known);
    if (std::filesystem::exists(texts))
        std::filesystem::create_directory_symlink(texts, folder / "locale", known);
    return folder / file.filename();
}
