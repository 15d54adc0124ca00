// The register's texts, one byte for each character, and UTF-8.
#pragma once

#include <string>

#include "emulator/Line.h"

namespace emulator {

enum class Letters {
    Till,     // commands, tables and paper: page 1251
    Storage,  // fiscal documents: page 866
};

std::string textOf(const Bytes& bytes, Letters page);      // up to the first zero byte
Bytes bytesOf(const std::string& text, Letters page);      // "?" for what the page lacks
Bytes padded(const std::string& text, std::size_t width);  // with blanks, for the till

std::size_t letterCount(const std::string& text);
std::string firstLetters(const std::string& text, std::size_t count);

}  // namespace emulator
