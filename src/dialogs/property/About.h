/*
 * Lets other code open the about box with a caption and lines of its own.
 */
#pragma once

#include <string>
#include <string_view>
#include <vector>

class QWidget;

namespace talvex {

class Driver;

void ShowAboutBox(Driver& driver, QWidget* owner, std::string_view caption,
                  const std::vector<std::string>& lines);

}  // namespace talvex
