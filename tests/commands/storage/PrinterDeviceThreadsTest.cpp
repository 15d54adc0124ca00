// What the driver does with the register beside the host.

#include <thread>

#include "commands/PrinterFixture.h"
#include "commands/service/Service.h"
#include "commands/storage/PrinterDevice.h"
#include "foundation/DriverError.h"

using namespace talvex;
using testing::ElementsAre;

namespace {

// Tries the link between register and operator on a scripted device. The link has its own
// password, 30, which appears as 1E 00 00 00 in its commands.
class PrinterDevice : public PrinterFixture {
  protected:
    static std::string hex(const Bytes& bytes) { return emulator::toHex(bytes); }

    // Turns a thrown EDriverError into its code and a quiet return into 0; other exceptions pass
    // through and fail the test.
    template <class Work>
    static int codeOf(Work work) {
        try {
            work();
            return 0;
        } catch (const EDriverError& error) {
            return error.ErrorCode();
        }
    }

    TPrinterDevice operatorLink{printer, 30};
};

TEST_F(PrinterDevice, CarriesMessagesInBlocks) {
    // Five bytes in blocks of at most two: offsets 0, 2 and 4, the last asking for one byte. The
    // longer pattern below answers the block at offset 4, the shorter one the others.
    device.answer("FF 30", "FF 30 00 05 00 02");
    device.answer("FF 31", "FF 31 00 0A 0B");
    device.answer("FF 31 1E 00 00 00 04 00", "FF 31 00 0C");
    EXPECT_EQ(hex(operatorLink.ReadOFDData()), "0A 0B 0A 0B 0C");
    EXPECT_THAT(sent(), ElementsAre("FF 30 1E 00 00 00", "FF 31 1E 00 00 00 00 00 02",
                                    "FF 31 1E 00 00 00 02 00 02", "FF 31 1E 00 00 00 04 00 01"));

    // The register takes blocks of 0x80, or 128 bytes, so 300 bytes become 128, 128 and 44. With
    // the announcement of the length that makes four commands.
    device.answer("FF 32", "FF 32 00 80");
    device.answer("FF 33", "FF 33 00");
    int turns = 0;
    // Each command is handed to the callback by itself, which lets the caller free the link
    // between two of them.
    operatorLink.WriteOFDData(Bytes(300, 0x55), [&](FunctionRef<void()> work) { ++turns, work(); });
    EXPECT_EQ(turns, 4) << "one for each command";
    const std::vector<std::string> commands = sent();
    ASSERT_EQ(commands.size(), 4);
    EXPECT_EQ(commands[0], "FF 32 1E 00 00 00 2C 01");
    EXPECT_THAT(commands[2], testing::StartsWith("FF 33 1E 00 00 00 80 00 80 55 "));
    EXPECT_THAT(commands[3], testing::StartsWith("FF 33 1E 00 00 00 00 01 2C 55 "));
    // Nine bytes of code, password, offset and length precede the 44 of data. A byte prints as two
    // digits and a blank, save for the last one's blank.
    EXPECT_EQ(commands[3].size(), 3 * (9 + 44) - 1);

    // Length zero means that no message waits, so no block may be asked for.
    device.answer("FF 30", "FF 30 00 00 00 00");
    EXPECT_EQ(hex(operatorLink.ReadOFDData()), "");
    EXPECT_THAT(sent(), ElementsAre("FF 30 1E 00 00 00"));
}

TEST_F(PrinterDevice, DamagedMessageGoesNoFurther) {
    // Six bytes need three blocks; the second is refused, so the third must not be requested.
    device.answer("FF 30", "FF 30 00 06 00 02");
    device.answer("FF 31", "FF 31 00 0A 0B");
    device.answer("FF 31 1E 00 00 00 02 00", "FF 31 37");
    EXPECT_EQ(codeOf([&] { operatorLink.ReadOFDData(); }), 0x37);
    EXPECT_EQ(device.executed("FF 31"), 2) << "it stops at the failed block";
    // One byte comes where two were asked for. Going on would shift the rest of the message, so
    // the reading ends with -7.
    device.answer("FF 31 1E 00 00 00 02 00", "FF 31 00 0A");
    EXPECT_EQ(codeOf([&] { operatorLink.ReadOFDData(); }), -7) << "a block with a hole";

    device.answer("FF 32", "FF 32 00 02");
    device.answer("FF 33", "FF 33 37");
    const auto write = [&] {
        operatorLink.WriteOFDData(Bytes(6), [](FunctionRef<void()> work) { work(); });
    };
    EXPECT_EQ(codeOf(write), 0x37);
    EXPECT_EQ(device.executed("FF 33"), 1);
    // A block size of zero would never get through the data, so it is reported as an error.
    device.answer("FF 32", "FF 32 00 00");
    EXPECT_EQ(codeOf(write), -7) << "nothing was written";
}

TEST_F(PrinterDevice, HostNoticesNothing) {
    device.answer("13", "13 4F");
    printer.RequestErrorDescription = false;
    service::Beep(printer);
    printer.DataLength = 77;
    // The device has no answer for FF 30, so the exchange fails with 0x37 while the host's last
    // result is 0x4F.
    EXPECT_EQ(codeOf([&] { operatorLink.ReadOFDData(); }), 0x37);
    EXPECT_EQ(printer.ResultCode, 0x4F);
    EXPECT_EQ(printer.ResultCodeDescription, "Неверный пароль");
    // Still the frame of the Beep: start byte, length 5, five bytes, and the check 05 xor 13 xor
    // 1E, which is 08.
    EXPECT_EQ(printer.GetECRInput(), "02 05 13 1E 00 00 00 08 ");
    EXPECT_EQ(printer.DataLength, 77);
}

using PrinterDeviceThreads = PrinterDevice;

TEST_F(PrinterDeviceThreads, HostAndExchangeShareTheLink) {
    device.answer("FF 30", "FF 30 00 06 00 02");
    device.answer("FF 31", "FF 31 00 0A 0B");
    printer.Connect();
    sent();
    std::jthread exchange([&] {
        for (int i = 0; i < 20; ++i)
            printer.betweenCalls([&] { EXPECT_EQ(operatorLink.ReadOFDData().size(), 6); });
    });
    for (int i = 0; i < 50; ++i) {
        // Taken anew in each round, so the exchange can slip in between two host calls but not
        // into one.
        const std::lock_guard guard(printer.CallLock());
        printer.FCommandTimeout = 300 + i;
        EXPECT_EQ(printer.Connect(), 0);
        EXPECT_EQ(service::Beep(printer), 0) << printer.ResultCodeDescription;
    }
    // Both sides must have finished before the commands are collected.
    exchange.join();

    const std::vector<std::string> commands = sent();
    for (std::size_t i = 0; i < commands.size(); ++i) {
        if (!commands[i].starts_with("FF 30")) continue;
        // A message of six bytes in blocks of two needs three FF 31 straight after FF 30; a Beep
        // among them would mean the turns overlap. at() throws if the list ends too early.
        for (int block = 1; block <= 3; ++block)
            EXPECT_THAT(commands.at(i + block), testing::StartsWith("FF 31"));
    }
}

}  // namespace
