// What is owed to a register survives the driver's update, too.

#include <gmock/gmock.h>

#include "TestFolder.h"
#include "commands/documents/RegisterMemory.h"
#include "foundation/StorageRoot.h"

using namespace talvex;

namespace {

// The notes are planted as an older version kept them, in the user's settings, and then read
// through recall and changed through remember only.
TEST(RegisterMemory, KnowsTheNotesOfEarlierVersions) {
    const TestFolder folder;
    constexpr std::string_view place = "SOFTWARE\\Veltaria\\Talvex\\Params1C\\Registers";
    changeSettings(SettingsRoot::User, [&](SettingsKey& root) {
        // The single "document" is expected as the first of documents, and the entry of "sales" as
        // the second, with its number 7 as made.
        root.make(place).values["345678"] = std::string(
            R"({"document":{"call":"a","before":{"number":5,"storage":"99"},"expected":{"types":[3,4],)"
            R"("operation":1,"total":{"units":100},"counter":0}},"cashMovement":null,"sales":[)"
            R"({"call":"b","document":{"number":7,"storage":"99"}}],"cloudDocuments":{"c":{"id":"i",)"
            R"("sentAt":17}},"hasReceiptOpen":true,"fields":[{"table":17,"row":1,"field":7,"value":0}]})");
    });
    // Run before and after the first write: reading alone understands the old notes, and writing
    // must carry them over whole.
    const auto expectAll = [] {
        const RegisterMemory memory = recall("345678");
        ASSERT_EQ(memory.documents.size(), 2u);
        EXPECT_EQ(memory.documents[0].before.number, 5u);
        EXPECT_EQ(memory.documents[0].expected.total, Currency{100});
        EXPECT_EQ(memory.documents[1].made, 7u);
        EXPECT_EQ(memory.cloudDocuments.at("c").id, "i");
        EXPECT_TRUE(memory.hasReceiptOpen);
        EXPECT_EQ(memory.fields, (std::vector{TableField{17, 1, 7, 0}}));
    };
    expectAll();
    remember("345678", [](RegisterMemory& memory) { memory.payments.push_back({"d"}); });
    expectAll();
    // The write took the value out of its old place but left the key there.
    EXPECT_TRUE(readSettings(SettingsRoot::User).find(place)->values.empty());
    EXPECT_EQ(recall("345678").payments.at(0).call, "d");
    // Once emptied, the memory stays empty; old notes must not come back.
    remember("345678", [](RegisterMemory& memory) { memory = {}; });
    EXPECT_TRUE(recall("345678").documents.empty());
}

}  // namespace
