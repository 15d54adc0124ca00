// Several accounts at one till, whose settings root has saved for the machine.

#include <gmock/gmock.h>
#include <sys/stat.h>

#include "Accounts.h"
#include "TestFolder.h"
#include "commands/documents/RegisterMemory.h"
#include "foundation/StorageRoot.h"
#include "platform/MachineLock.h"
#include "plugins/receipt_copy/CopyFiles.h"
#include "plugins/receipt_copy/CopyFixture.h"

using namespace talvex;

namespace {

using std::filesystem::perms;

constexpr gid_t cashiers = 5000;

// Root prepares the common folder, and the tests then act as other accounts in child processes.
// The destructor puts the storage type back even when a test was skipped, and before folder is
// destroyed.
class Accounts : public testing::Test {
  protected:
    void SetUp() override {
        if (!isRoot()) GTEST_SKIP() << "needs several accounts";
        // Other accounts must be able to pass through the test's folder to reach what lies in it.
        std::filesystem::permissions(folder.path(), perms(0755));
        // The group of this folder decides who is a cashier, so it is set before SetStorageType is
        // called.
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
    // The children inherit a current folder that they may not enter, and must still do their work.
    std::filesystem::current_path(folder.path() / "private");
    for (const uid_t account : {5010, 5011})
        expectDone(startAs(account, cashiers, [&] {
            // The comparison counts as 0 or 1: the first account finds no payment, the second
            // finds the one that the first has left.
            EXPECT_EQ(recall("345678").payments.size(), account == 5011) << "of the cashier before";
            EXPECT_EQ(remember("345678", [](auto& memory) { memory.payments = {{}}; }), "");
            CopyFiles files;
            files.Params.SetDefaults();
            files.Params.EnabledDB = files.Params.EnabledTxt = true;
            files.WriteDB({.RecText = "Чай"}, "1");
        }));
    const Path copies = commonDataFolder() / copiesInDatabases / "FS0000000000000001.db";
    // One receipt from each account, both in the same database.
    EXPECT_EQ(query(copies, "select count(*) from receipts"), "2\n");
}

TEST_F(Accounts, CashiersShareLocksThatNobodyElseCanTouch) {
    const auto useTemporaryFolder = [&](const char* name) {
        // Each account has a temporary folder of its own, so locks kept there would not be shared.
        const Path own = commonDataFolder() / updateNotes / name;
        std::filesystem::create_directory(own);
        setenv("TMPDIR", own.c_str(), 1);
    };
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const pid_t first = startAs(5010, cashiers, [&] {
        useTemporaryFolder("first");
        MachineLock lock(locksFolder(), "Terminal");
        const MachineMark mark(locksFolder(), "Sales", "1");
        // The byte is sent only when the lock is held and the mark stands. The child then keeps
        // both until it is killed.
        if (lock.tryLock() && write(ready[1], "x", 1) == 1) pause();
    });
    // With this end closed, read returns 0 if the child ends without writing, instead of waiting
    // for ever.
    close(ready[1]);
    char byte;
    EXPECT_EQ(read(ready[0], &byte, 1), 1);
    close(ready[0]);
    expectDone(startAs(5011, cashiers, [&] {
        useTemporaryFolder("second");
        EXPECT_FALSE(MachineLock(locksFolder(), "Terminal").tryLock());
        EXPECT_TRUE(MachineMark::IsSet(locksFolder(), "Sales", "1"));
    }));
    EXPECT_FALSE(MachineLock(locksFolder(), "Terminal").tryLock()) << "root";
    kill(first, SIGKILL);
    waitpid(first, nullptr, 0);
    const Path lock = commonDataFolder() / receiptNotes / "Terminal.lock";
    // This account is in another group. It cannot read the lock file and gets no folder for locks.
    expectDone(startAs(5012, cashiers + 1, [&] {
        EXPECT_NE(access(lock.c_str(), R_OK), 0);
        EXPECT_EQ(locksFolder(), std::nullopt) << "who is no cashier locks as he always did";
    }));
}

// Earlier versions let the group write around the folders of sales as well.
TEST_F(Accounts, NobodyGetsMoreThroughALink) {
    const Path common = commonDataFolder(), documents = common / "Documents";
    std::filesystem::permissions(documents, perms(02770));
    expectDone(startAs(5010, cashiers, [&] {
        // The group may write in Documents, so the cashier can move DB away and put a link there
        // that leads up to the common folder.
        rename(documents / "DB", documents / "mine");
        std::filesystem::create_directory_symlink("..", documents / "DB");
    }));
    const perms before = status(common).permissions();
    // Run again as root, this must take the group's right to write from Documents without changing
    // the folder behind the link.
    SetStorageType(0);
    EXPECT_EQ(status(common).permissions(), before);
    EXPECT_EQ(status(documents).permissions(), perms(0750));
    // This file, like the database below, would appear in the common folder if root had followed
    // the link.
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
    // Two ways in which others could have written the file: 0644 belongs to a cashier, 0664
    // belongs to root but is open to the group. Reading refuses both, and a change begins with a
    // new tree instead of taking over the old one.
    for (const mode_t rights : {0644, 0664}) {
        ASSERT_EQ(chown(classes.c_str(), rights == 0644 ? 5010 : 0, cashiers), 0);
        ASSERT_EQ(chmod(classes.c_str(), rights), 0);
        EXPECT_THROW(readSettings(SettingsRoot::MachineClasses), std::runtime_error) << rights;
        changeSettings(SettingsRoot::MachineClasses, [](SettingsKey& tree) { tree.make("New"); });
        EXPECT_FALSE(readSettings(SettingsRoot::MachineClasses).find("Root's")) << rights;
    }
}

// With a cashier's home, as after `su -m`. A copy beside the file he would only have to rename.
TEST_F(Accounts, RootMakesNothingHisOwnThatOthersHaveWritten) {
    const std::pair<SettingsRoot, Path> stores[] = {
        {SettingsRoot::User, userDataFolder() / "settings.json"},
        {SettingsRoot::UserClasses, userDataFolder() / "classes.json"},
        {SettingsRoot::Machine, commonDataFolder() / "settings.json"}};
    // Three stores, two texts and two kinds of foreign access. Unlike the machine's classes, these
    // stores refuse the change itself.
    for (const auto& store : stores)
        for (const char* text : {R"({"Library": "/home/cashier/mine.so"})", "damaged"})
            for (const mode_t rights : {0600, 0660}) {
                const Path& file = store.second;
                SCOPED_TRACE(testing::Message() << file << text << std::oct << rights);
                replaceFile(file, bytesOf(text));
                ASSERT_EQ(chown(file.c_str(), rights == 0600 ? 5010 : 0, cashiers), 0);
                ASSERT_EQ(chmod(file.c_str(), rights), 0);
                // Damaged text gives the same message as a valid one, so the account counts before
                // the content.
                EXPECT_THAT([&] { changeSettings(store.first, [](SettingsKey&) {}); },
                            testing::ThrowsMessage<std::runtime_error>(
                                testing::HasSubstr(file.string() + ": another account")));
                EXPECT_THROW(readSettings(store.first, Source::Trusted), std::runtime_error);
                // Returns false because there is nothing to remove: the refused file was not set
                // aside.
                EXPECT_FALSE(std::filesystem::remove(file.string() + ".damaged"));
            }
}

// SQLite opens it to read when it may not write, and would wait for a writer.
TEST_F(Accounts, APipeBesideTheCopiesHoldsNobodyUp) {
    const Path file = commonDataFolder() / copiesInDatabases / "copies.db";
    // In WAL mode SQLite keeps an index under this name beside the database.
    const std::string index = file.string() + "-shm";
    const std::chrono::milliseconds patience(100);
    ASSERT_TRUE(TRecDB(file).PostReceipt({}, patience));
    ASSERT_EQ(query(file, "pragma journal_mode=wal"), "wal\n");
    // The last connection to close has removed the index, so the name is free for a pipe. The
    // chmod afterwards gives others the right to read whatever the umask is.
    ASSERT_EQ(mkfifo(index.c_str(), 0600), 0);
    ASSERT_EQ(chmod(index.c_str(), 0644), 0);
    expectDone(startAs(5011, cashiers, [&] {
        // If a call hangs on the pipe, the signal ends the child and the test fails instead of
        // standing still.
        alarm(20);
        EXPECT_THROW(TRecDB(file).PostReceipt({}, patience), std::runtime_error);
        EXPECT_THROW(TRecDB(file).FindReceipt(0), std::runtime_error);
        // With the pipe gone the same account can write, so nothing else was in the way.
        std::filesystem::remove(index);
        EXPECT_TRUE(TRecDB(file).PostReceipt({}, patience));
    }));
    // Root's receipt and the last one; the refused attempt has left nothing.
    EXPECT_EQ(query(file, "select count(*) from receipts"), "2\n");
}

}  // namespace
