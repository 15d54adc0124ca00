// Runs another program and waits for it, or keeps it beside this one. And which program this is.
#pragma once

#include <chrono>
#include <string>
#include <vector>

#include "platform/Files.h"
#include "platform/MessageSocket.h"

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
    // Neither the end of this program nor that of the terminal window ends it.
    bool outlivesHost = false;
};

// The first word is the program, looked for on the path; no shell sees the words. One that cannot
// be started is a std::system_error.
ProgramResult runProgram(const std::vector<std::string>& words, const ProgramRules& rules = {});

// A program that runs beside this one and talks to it over a line. Killed, if need be, and
// forgotten with this object.
class RunningProgram {
  public:
    // The first word is the program's file. It finds its end of the line as its standard input,
    // and no standard output.
    RunningProgram(const std::vector<std::string>& words, const MessageSocket& line);
    ~RunningProgram();
    RunningProgram(const RunningProgram&) = delete;
    RunningProgram& operator=(const RunningProgram&) = delete;

  private:
    int process_;
};

Path hostProgram();  // the file that this process was started from

}  // namespace talvex
