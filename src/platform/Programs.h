// Runs another program and waits for it.
#pragma once

#include <string>
#include <vector>

namespace talvex {

struct ProgramResult {
    int exitCode = 0;  // a program that was killed has 128 and more
    std::string output;
    std::string errors;
};

// The first word is the program, looked for on the path; no shell sees the words. One that cannot
// be started is a std::system_error.
ProgramResult runProgram(const std::vector<std::string>& words);

}  // namespace talvex
