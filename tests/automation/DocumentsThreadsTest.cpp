// A shop's day with the fiscal documents, through the public members: sell by JSON, let the driver
// deliver, archive what the storage holds.

#include <fstream>
#include <thread>

#include "Host.h"
#include "emulator/DataOperator.h"
#include "emulator/till/Till.h"

using namespace talvex;

namespace {

using DocumentsThreads = Host;

TEST_F(DocumentsThreads, AreSoldDeliveredAndArchived) {
    emulator::Till till(device);
    emulator::DataOperator server;
    // The operator's address and port stand in the register's own table, and the server's port is
    // known only once it runs.
    till.set(19, 1, 1, "127.0.0.1");
    till.set(19, 1, 2, std::to_string(server.port()));
    connectTo(device.listen());
    driver->Set_SysAdminPassword(30);
    driver->Set_OFDEnabled(5);
    VARIANT_BOOL enabled = 0;
    driver->Get_OFDEnabled(&enabled);
    // The property is a VARIANT_BOOL, yet the number itself must come back and not merely true.
    EXPECT_EQ(enabled, 5);
    driver->Set_OFDPollPeriod(0);

    driver->Set_DeclarativeInput(
        String(R"({"operation_type":"in","tax_system_type":1,"total_cash":20,)"
               R"("items":[{"name":"Чай","price":20,"quantity":1,"vat_type":1}]})")
            .get());
    ASSERT_EQ(call(&ITalvex49::RenderDeclarativeDocument), 0) << resultText();
    EXPECT_THAT(driver.get(&ITalvex49::Get_DeclarativeOutput),
                testing::StartsWith(R"({"status":"done")"));
    // Delivery goes on in the background, so the test looks every 10 ms, for about 20 seconds at
    // most, until the till has nothing left to send.
    for (int i = 0; i < 2000 && !till.messageForOperator().empty(); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    EXPECT_EQ(call(&ITalvex49::FNGetUnconfirmedDocCount), 0);
    EXPECT_EQ(driver.get(&ITalvex49::Get_DocumentCount), 0);

    const std::string file = (folder.path() / "archive").string();
    driver->Set_FileName(String(file).get());
    // The order matters: begin, then one call for each document number, then save.
    EXPECT_EQ(call(&ITalvex49::FNBeginReadArchive), 0);
    for (const int document : {2, 3}) {
        driver->Set_DocumentNumber(document);
        EXPECT_EQ(call(&ITalvex49::FNReadArchiveItem), 0);
    }
    EXPECT_EQ(call(&ITalvex49::FNSaveArchive), 0) << resultText();
    // Both lengths are given because the head contains zero bytes, at which a plain literal would
    // end. If the file cannot be read, the zeros stay and the comparison fails.
    std::string head(8, '\0');
    std::ifstream(file).read(head.data(), 8);
    EXPECT_EQ(head, std::string("CRPT\3\0\0\0", 8));
}

}  // namespace
