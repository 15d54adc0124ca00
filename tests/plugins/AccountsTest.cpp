// Several accounts at one till, whose settings root has saved for the machine.

#include "Accounts.h"
#include "TestFolder.h"
#include "commands/documents/RegisterMemory.h"
#include "foundation/StorageRoot.h"
#include "plugins/receipt_copy/CopyFiles.h"
#include "plugins/receipt_copy/CopyFixture.h"

using namespace talvex;

namespace {

TEST(Accounts, AllWriteWhatASaleWrites) {
    if (!isRoot()) GTEST_SKIP() << "needs several accounts";
    constexpr gid_t cashiers = 5000;
    const TestFolder folder;
    std::filesystem::permissions(folder.path(), std::filesystem::perms(0755));
    ASSERT_EQ(chown(commonDataFolder().c_str(), 0, cashiers), 0);
    SetStorageType(0);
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
    SetStorageType(1);
}

}  // namespace
