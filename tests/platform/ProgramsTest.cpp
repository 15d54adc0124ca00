/*
 * Checks that a program started with outlivesHost goes on after its host is killed, with two files
 * as signs of its progress.
 */
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <thread>

#include "TestFolder.h"
#include "platform/Programs.h"

using namespace talvex;
using namespace std::chrono_literals;

namespace {

// The host is killed with its terminal while the register is being written.
TEST(Programs, MayOutliveTheirHost) {
    const TestFolder folder;
    const std::string begun = folder.path() / "begun", done = folder.path() / "done";
    const auto isThere = [](const std::string& file) {
        for (int i = 0; i < 1000 && !std::filesystem::exists(file); ++i)
            std::this_thread::sleep_for(10ms);
        return std::filesystem::exists(file);
    };
    const pid_t host = fork();
    if (host == 0) {
        // In a group of its own, the host can be killed with its whole group without the test
        // being hit.
        setpgid(0, 0);
        // The program prints before it makes the second file, so losing the reader of its output
        // must not end it either.
        runProgram(
            {"perl", "-e",
             "$| = 1; open A, '>" + begun + "'; sleep 1; print 'goes on'; open A, '>" + done + "'"},
            {.outlivesHost = true});
        _exit(0);
    }
    EXPECT_TRUE(isThere(begun));
    kill(-host, SIGKILL);
    waitpid(host, nullptr, 0);
    EXPECT_TRUE(isThere(done));
}

}  // namespace
