// Runs another program and waits for it. And which program this is.
#pragma once

#include <chrono>
#include <string>
#include <vector>

#include "platform/Files.h"

namespace talvex {

struct ProgramResult {
    int exitCode = 0;  // a program that was killed has 128 and more
    std::string output;
    std::string errors;
};

struct ProgramRules {
    std::vector<std::string> environment;  // "LC_ALL=C", beside and before what the host has
    bool joinsErrors = false;              // into the output, in the order in which both came
    std::chrono::milliseconds longestSilence =
        std::chrono::milliseconds::max();  // then it's killed
};

// The first word is the program, looked for on the path; no shell sees the words. One that cannot
// be started is a std::system_error.
ProgramResult runProgram(const std::vector<std::string>& words, const ProgramRules& rules = {});

Path hostProgram();  // the file that this process was started from

}  // namespace talvex
