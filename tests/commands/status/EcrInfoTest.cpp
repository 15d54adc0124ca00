/*
 * Checks how FillEcrInfo gathers a register's identity, storage facts and clock into one TEcrInfo.
 * The fixture scripts table fields and storage answers on an emulated device, and the tests
 * compare the filled record with the commands that went out. sent() hands over the commands
 * recorded so far and starts afresh, so a bare call to it discards what came before a step.
 */
#include <thread>

#include "commands/PrinterFixture.h"
#include "commands/SmallTables.h"
#include "commands/service/Service.h"

using namespace talvex;

namespace {

class EcrInfo : public PrinterFixture {
  protected:
    EcrInfo() {
        // Tables are indexed from zero while commands count from one: index 17 is table 18, which
        // needs a list of 18.
        tables.tables.resize(18);
        const SmallTables::Field text = {"", true, 16, 0, 0};
        tables.tables[17] = {"STORAGE", 1, {text, text, text, text}};
        // The blank before the second value is deliberate; the expected INN has none.
        tables.values = {{{18, 1, 1}, "0001"},
                         {{18, 1, 2}, " 7701234567"},
                         {{18, 1, 3}, "RNM"},
                         {{18, 1, 4}, "FN"}};
        tables.serve(device);
        device.answer("FF 01",
                      "FF 01 00 03 00 00 01 00 1A 0C 19 0D 25 39 39 39 39 30 37 38 39 30 30 30 30 "
                      "30 30 30 31 2A 00 00 00");
        device.answer("FF 03", "FF 03 00 1B 03 1F 05 01");
        device.answer("FF 04", "FF 04 00 66 6E 20 31 2E 32 20 20 20 20 20 20 20 20 20 20 01");
        // Numbers come low byte first: 10 27 00 00 is 0x2710, or 10000, and E8 03 00 00 is 1000.
        device.answer("FF 63", "FF 63 00 10 27 00 00 E8 03 00 00");
    }

    SmallTables tables;
    TEcrInfo info;
};

TEST_F(EcrInfo, IsReadOnceAndLeavesTheHostsValuesAlone) {
    // Host values and an error of -9 are planted here; the reading must leave them as they stand.
    printer.DocumentNumber = 77;
    printer.ValueOfFieldString = "host";
    printer.InvalidParam("host");
    ASSERT_TRUE(printer.FillEcrInfo(info));
    EXPECT_EQ(info.ecrSerial + "/" + info.ecrInn + "/" + info.ecrRegNumber + "/" + info.fnSerial,
              "0001/7701234567/RNM/FN");
    EXPECT_EQ(info.fnValidityDate + " " + info.fnVersion, "2027-03-31 00:00:00 fn 1.2");
    EXPECT_EQ(info.fnFiscalDocumentNumber, 42);
    EXPECT_EQ(info.fnFiscalDocumentCount, 10000);
    EXPECT_EQ(info.fnFreeMemory, 1000);
    EXPECT_EQ(info.shiftState, "closed");
    EXPECT_EQ(info.ecrDateTime, "2026-12-25 12:00:00");
    EXPECT_EQ(printer.DocumentNumber, 77);
    EXPECT_EQ(printer.ValueOfFieldString, "host");
    EXPECT_EQ(printer.ResultCode, -9);

    sent();
    // A second call on the same connection asks just for the state, 11; Disconnect drops what was
    // kept.
    EXPECT_TRUE(printer.FillEcrInfo(info));
    EXPECT_THAT(sent(), testing::ElementsAre("11 1E 00 00 00"));
    printer.Disconnect();
    tables.values[{18, 1, 1}] = "0002";
    EXPECT_TRUE(printer.FillEcrInfo(info));
    EXPECT_EQ(info.ecrSerial, "0002") << "another register may hang on the line";
}

TEST_F(EcrInfo, FailureIsRepairedByTheNextCall) {
    device.answer("FF 63", "FF 63 4F");
    EXPECT_FALSE(printer.FillEcrInfo(info));
    // A failed reading hands over no half-filled record.
    EXPECT_EQ(info.ecrSerial, "");
    device.answer("FF 63", "FF 63 00 10 27 00 00 E8 03 00 00");
    EXPECT_TRUE(printer.FillEcrInfo(info));
    EXPECT_EQ(device.executed("FF 04"), 1);
}

TEST_F(EcrInfo, FirmwareThatWantsAPasswordGetsItForThisOnly) {
    device.answer("11",
                  "11 00 1E 54 33 73 1C 01 02 17 01 05 00 D3 03 04 00 00 31 30 01 00 01 02 17 19 "
                  "0C 1A 0C 00 00 01 4E 61 BC 00 07 00 00 08 01 05 87 83 07 CB 01 00");
    // Low byte first, 0x11223344 goes out as 44 33 22 11; the Beep afterwards must again carry 30,
    // that is 1E.
    printer.ServicePassword = 0x11223344;
    EXPECT_TRUE(printer.FillEcrInfo(info));
    EXPECT_EQ(device.executed("FF 01 44 33 22 11"), 1);
    service::Beep(printer);
    EXPECT_EQ(device.executed("13 1E 00 00 00"), 1);
}

}  // namespace
