#include <gmock/gmock.h>
#include <sys/stat.h>

#include <optional>

#include "TestFolder.h"
#include "platform/Files.h"
#include "platform/MachineLock.h"

using namespace talvex;

namespace {

TEST(MachineLock, IsOpenToEveryAccountAndHeldByOne) {
    const TestFolder folder;
    const mode_t before = umask(077);
    std::optional<MachineLock> first(std::in_place, "Update");
    umask(before);
    MachineLock second("Update"), other("Another");
    EXPECT_TRUE(first->tryLock());
    EXPECT_FALSE(second.tryLock());
    EXPECT_TRUE(other.tryLock());
    first.reset();
    EXPECT_TRUE(second.tryLock());
    struct stat status = {};
    ASSERT_EQ(stat((commonDataFolder() / "Update.lock").c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0644u);
}

}  // namespace
