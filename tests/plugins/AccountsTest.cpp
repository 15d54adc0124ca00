// Several accounts at one till, whose settings root has saved for the machine.

#include <sys/stat.h>

#include "Accounts.h"
#include "TestFolder.h"
#include "commands/documents/RegisterMemory.h"
#include "foundation/StorageRoot.h"
#include "plugins/receipt_copy/CopyFiles.h"
#include "plugins/receipt_copy/CopyFixture.h"

using namespace talvex;

namespace {

using std::filesystem::perms;

constexpr gid_t cashiers = 5000;

class Accounts : public testing::Test {
  protected:
    void SetUp() override {
        if (!isRoot()) GTEST_SKIP() << "needs several accounts";
        std::filesystem::permissions(folder.path(), perms(0755));
        ASSERT_EQ(chown(commonDataFolder().c_str(), 0, cashiers), 0);
        SetStorageType(0);
    }
    ~Accounts() override { SetStorageType(1); }

    const TestFolder folder;
};

TEST_F(Accounts, AllWriteWhatASaleWrites) {
    // Where the administrator has started their programs.
    std::filesystem::create_directory(folder.path() / "private");
    std::filesystem::permissions(folder.path() / "private", perms(0700));
    std::filesystem::current_path(folder.path() / "private");
    for (const uid_t account : {5010, 5011})
        expectDone(startAs(account, cashiers, [&] {
            EXPECT_EQ(recall("345678").payments.size(), account == 5011) << "of the cashier before";
            EXPECT_EQ(remember("345678", [](auto& memory) { memory.payments = {{}}; }), "");
            CopyFiles files;
            files.Params.SetDefaults();
            files.Params.EnabledDB = files.Params.EnabledTxt = true;
            files.WriteDB({.RecText = "Чай"}, "1");
        }));
    const Path copies = commonDataFolder() / copiesInDatabases / "FS0000000000000001.db";
    EXPECT_EQ(query(copies, "select count(*) from receipts"), "2\n");
}

// Earlier versions let the group write around the folders of sales as well.
TEST_F(Accounts, NobodyGetsMoreThroughALink) {
    const Path common = commonDataFolder(), documents = common / "Documents";
    std::filesystem::permissions(documents, perms(02770));
    expectDone(startAs(5010, cashiers, [&] {
        rename(documents / "DB", documents / "mine");
        std::filesystem::create_directory_symlink("..", documents / "DB");
    }));
    const perms before = status(common).permissions();
    SetStorageType(0);
    EXPECT_EQ(status(common).permissions(), before);
    EXPECT_EQ(status(documents).permissions(), perms(0750));
    EXPECT_FALSE(exists(common / "TALVEXDBLOCK.lock"));
    CopyFiles files;
    files.Params.SetDefaults();
    files.Params.EnabledDB = true;
    files.WriteDB({.RecText = "Чай"}, "1");
    EXPECT_FALSE(exists(common / "FS0000000000000001.db"));
}

TEST_F(Accounts, OnlyRootSaysWhichLibraryIsLoaded) {
    changeSettings(SettingsRoot::MachineClasses, [](SettingsKey& tree) { tree.make("Root's"); });
    EXPECT_TRUE(readSettings(SettingsRoot::MachineClasses).find("Root's"));
    const Path classes = commonDataFolder() / "classes.json";
    for (const mode_t rights : {0644, 0664}) {
        ASSERT_EQ(chown(classes.c_str(), rights == 0644 ? 5010 : 0, cashiers), 0);
        ASSERT_EQ(chmod(classes.c_str(), rights), 0);
        EXPECT_THROW(readSettings(SettingsRoot::MachineClasses), std::runtime_error) << rights;
        changeSettings(SettingsRoot::MachineClasses, [](SettingsKey& tree) { tree.make("New"); });
        EXPECT_FALSE(readSettings(SettingsRoot::MachineClasses).find("Root's")) << rights;
    }
}

}  // namespace
