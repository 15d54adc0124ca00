// Asking a person for a file.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/Files.h"

namespace talvex {

class Window;

struct ChosenFile {
    Path file;
    int kind = 0;  // index of the chosen one
};

struct FileKind {
    std::string text;       // with the mask: "Файлы таблиц (*.csv)"
    std::string extension;  // added to the name of a file to save that has another; "" for none
};

// One for each purpose: it begins in the folder of the time before.
class FileDialog {
  public:
    std::optional<ChosenFile> open(Window& owner, const std::vector<FileKind>& kinds,
                                   const std::string& name = {});
    // Asks before a file that is there is replaced.
    std::optional<ChosenFile> save(Window& owner, const std::vector<FileKind>& kinds,
                                   const std::string& name);

  private:
    std::string folder_;
};

}  // namespace talvex
