// Waits that are part of other calls: they ask with a pause, and end however the register behaves.

#include <fmt/format.h>

#include "commands/PrinterFixture.h"
#include "commands/marking/Marking.h"
#include "commands/paper/Paper.h"
#include "commands/sales/Sales.h"
#include "commands/shifts/Shifts.h"
#include "emulator/till/Till.h"
#include "foundation/DriverError.h"

using namespace talvex;

namespace {

class Waiting : public PrinterFixture {};

TEST_F(Waiting, EndsAtAPrinterThatHangs) {
    device.answer("E0", "E0 00 1E");
    device.answer("41", "41 00 1E");
    device.answer("80", "80 00 1E");
    device.answer("B0", "B0 00 1E");
    device.answer("FF 45", "FF 45 00 F4 01 00 00 00 0C 00 00 00 78 56 34 F2");
    printer.AutoOpenSession = true;
    printer.Price = {10'000}, printer.Quantity = 1;
    printer.longestWait = std::chrono::milliseconds(400);
    printer.WaitForPrintingDelay = 1000;  // for the host's own waits
    printer.Connect();

    const struct {
        const char* command;
        CommandCall call;
    } cases[] = {{"FF 45", &sales::FNCloseCheckEx},
                 {"41", &shifts::PrintReportWithCleaning},
                 {"80", &sales::Sale}};
    for (const std::string submode : {"03", "05"}) {  // it awaits the command to go on, it prints
        device.answer("10", "10 00 1E D3 03 04 " + submode + " 00 A8 D8 00 00 00 00 00 00");
        for (const auto& [command, call] : cases) {
            SCOPED_TRACE(command + (" in submode " + submode));
            sent();
            EXPECT_EQ(call(printer), 0) << printer.ResultCodeDescription;
            const std::vector<std::string> commands = sent();
            EXPECT_EQ(std::ranges::count_if(commands,
                                            [&](const auto& c) { return c.starts_with(command); }),
                      1);
            EXPECT_GT(std::ranges::count(commands, "10 1E 00 00 00"), 2);
            EXPECT_LT(commands.size(), 20u);
        }
    }
}

TEST_F(Waiting, EndsWhereThereIsNoPaper) {
    printer.Connect();
    for (const std::string submode : {"01", "02"}) {  // missing all the while, ran out amid a print
        device.answer("10", "10 00 1E D3 03 04 " + submode + " 00 A8 D8 00 00 00 00 00 00");
        EXPECT_EQ(printer.WaitForPrinting(), result::NoPaper) << submode;
    }
}

// A command that was waiting for the printer has not been carried out, and is to be repeated.
TEST_F(Waiting, WhatWaitedInVainForPaperIsRefused) {
    emulator::Till till(device);
    printer.AutoOpenSession = true;
    printer.Price = {10'000}, printer.Quantity = 1;
    const struct {
        const char* command;
        CommandCall call;
    } cases[] = {{"80", &sales::Sale}, {"85", &sales::CloseCheck}};
    for (const auto& [command, call] : cases) {
        SCOPED_TRACE(command);
        device.answer(command, std::string(command) + " 50", 1);
        till.runOutOfPaper();
        EXPECT_EQ(paper::PrintString(printer), 0) << printer.ResultCodeDescription;
        printer.Summ1 = {10'000};
        EXPECT_EQ(call(printer), 107);
        EXPECT_EQ(printer.ResultCodeDescription, "Нет чековой ленты");
        till.loadPaper();
        EXPECT_EQ(printer.ContinuePrint(), 0) << printer.ResultCodeDescription;
        EXPECT_EQ(call(printer), 0) << printer.ResultCodeDescription;
    }
}

TEST_F(Waiting, WhatPrintsNothingWaitsAsWell) {
    emulator::Till till(device);
    printer.BarCode = "4601234567890";
    printer.ItemStatus = 1;
    const struct {
        std::string command;
        CommandCall call;
    } cases[] = {{"22", &shifts::SetDate},   {"23", &shifts::ConfirmDate},
                 {"21", &shifts::SetTime},   {"28", &sales::OpenDrawer},
                 {"FF 61", &marking::Check}, {"FF 69", &marking::Accept},
                 {"FF 61", &marking::Check}, {"FF 69", &marking::Decline}};
    for (const int StatusCommand : {0, 1, 2}) {
        ASSERT_EQ(printer.GetECRStatus(), 0) << printer.ResultCodeDescription;
        printer.StatusCommand = StatusCommand;
        printer.FECRDate += 1;
        for (const auto& [command, call] : cases) {
            SCOPED_TRACE(command);
            device.answer(command, command + " 50", 1);
            EXPECT_EQ(call(printer), 0) << printer.ResultCodeDescription;
        }
    }
}

// Older registers know no short status, and the host may choose.
TEST_F(Waiting, AsksAsTheRegisterAndTheHostWish) {
    constexpr auto brief = "10 1E 00 00 00", full = "11 1E 00 00 00";
    const struct {
        int minorProtocol, StatusCommand;
        const char* question;
    } cases[] = {{14, 0, brief}, {14, 2, full}, {1, 0, full}};
    device.answer("80", "80 00 1E");
    device.answer("E0", "E0 00 1E");
    printer.AutoOpenSession = true;
    printer.Price = {10'000}, printer.Quantity = 1;
    for (const auto& [minorProtocol, StatusCommand, question] : cases) {
        SCOPED_TRACE(fmt::format("protocol 1.{}, {}", minorProtocol, StatusCommand));
        device.setModel(4, 1, minorProtocol);
        if (minorProtocol == 1) device.answer("10", "10 37");
        printer.Disconnect();
        printer.Connect();
        printer.StatusCommand = StatusCommand;
        device.answer("80 1E", "80 50", 1);  // it still prints
        sent();
        EXPECT_EQ(sales::Sale(printer), 0) << printer.ResultCodeDescription;
        EXPECT_THAT(sent(), testing::Contains(question));
    }
}

// The date that awaits confirmation is the host's, or today's, set by a program that has ended.
TEST_F(Waiting, ResetConfirmsTheDate) {
    using namespace std::chrono;
    emulator::Till till(device);
    till.setClock(sys_days(2024y / 3 / 5));
    for (const int StatusCommand : {0, 1, 2})
        for (const bool isOwn : {false, true}) {
            SCOPED_TRACE(fmt::format("{} {}", StatusCommand, isOwn));
            printer.StatusCommand = StatusCommand;
            ASSERT_EQ(printer.GetECRStatus(), 0);
            printer.FECRDate += isOwn;
            ASSERT_EQ(shifts::SetDate(printer), 0) << printer.ResultCodeDescription;
            if (!isOwn) printer.FECRDate = 0;
            ASSERT_EQ(printer.ResetECR(), 0) << printer.ResultCodeDescription;
            EXPECT_EQ(printer.FECRMode, 4);
        }
}

}  // namespace
