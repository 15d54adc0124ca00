// What other accounts of the machine see and can do. Only root can try it.
#pragma once

#include <grp.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>

inline bool isRoot() { return geteuid() == 0; }

// Starts the work in a process of that account, with its expectations.
template <class Work>
pid_t startAs(uid_t account, gid_t group, Work work) {
    std::fflush(nullptr);
    if (const pid_t process = fork()) return process;
    if (setgroups(0, nullptr) || setgid(group) || setuid(account)) _exit(2);
    work();
    std::fflush(nullptr);
    _exit(testing::Test::HasFailure());
}

inline void expectDone(pid_t process) {
    int status = -1;
    waitpid(process, &status, 0);
    EXPECT_EQ(status, 0);
}
