// Files and folders that a person looks for instead of typing their names.
#pragma once

#include <string_view>

#include "dialogs/frame/Page.h"

namespace talvex {

// Buttons "..." whose choice replaces the text of the field. Files are given like this:
// "Log files (*.log);;All files (*.*)".
QWidget* addFileButton(Page& page, const char* name, Setting& field, std::string_view files);
QWidget* addFolderButton(Page& page, const char* name, Setting& field);

void showFolder(std::string_view folder);  // in the file manager of the desktop

}  // namespace talvex
