/*
 * Tries locks and marks that hold for the whole machine, within one process and against a forked
 * one. A lock shuts out others of its name until its object is gone, while a mark merely shows
 * that it stands.
 */
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <optional>
#include <thread>

#include "TestFolder.h"
#include "platform/Files.h"
#include "platform/MachineLock.h"

using namespace talvex;

namespace {

TEST(MachineLock, IsOpenToEveryAccountAndHeldByOne) {
    const TestFolder folder;
    // This umask would take the read bits from everybody else, yet the file must end up as 0644.
    // It belongs to the whole process, so it is put back at once.
    const mode_t before = umask(077);
    std::optional<MachineLock> first(std::in_place, std::nullopt, "Update");
    umask(before);
    MachineLock second({}, "Update"), other({}, "Another");
    EXPECT_TRUE(first->tryLock());
    EXPECT_FALSE(second.tryLock());
    EXPECT_TRUE(other.tryLock());
    first.reset();
    EXPECT_TRUE(second.tryLock());
    struct stat status = {};
    ASSERT_EQ(stat((commonDataFolder() / "Update.lock").c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0644u);
}

TEST(MachineMark, IsSeenByOthersWhileItStands) {
    const TestFolder folder;
    {
        const MachineMark first({}, "Sales", "1"), second({}, "Sales", "2");
        EXPECT_TRUE(MachineMark::IsSet({}, "Sales", "1"));
        EXPECT_TRUE(MachineMark::IsSet({}, "Sales", "2"));
        EXPECT_FALSE(MachineMark::IsSet({}, "Sales", "3"));
        EXPECT_FALSE(MachineMark::IsSet({}, "Updates", "1"));
    }
    EXPECT_FALSE(MachineMark::IsSet({}, "Sales", "1"));

    const pid_t program = fork();
    // The child never leaves its loop and SIGKILL runs no destructors, so the mark must vanish
    // with the process.
    if (program == 0) {
        const MachineMark mark({}, "Sales", "1");
        for (;;) pause();
    }
    while (!MachineMark::IsSet({}, "Sales", "1")) std::this_thread::yield();
    kill(program, SIGKILL);
    waitpid(program, nullptr, 0);
    EXPECT_FALSE(MachineMark::IsSet({}, "Sales", "1"));
}

}  // namespace
