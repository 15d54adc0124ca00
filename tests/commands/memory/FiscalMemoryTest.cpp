#include "commands/PrinterFixture.h"
#include "commands/memory/FiscalMemory.h"
#include "commands/paper/Paper.h"
#include "emulator/till/Till.h"

using namespace talvex;
using testing::StartsWith;

namespace {

class FiscalMemory : public PrinterFixture {
  protected:
    emulator::Till till{device, emulator::Model::Plain};
};

TEST_F(FiscalMemory, IsFiscalizedOnceThoughTheAnswerIsLost) {
    printer.NewPasswordTI = 12345;
    printer.RNM = "1234567890", printer.INN = "7701234567";
    device.misbehave("65", emulator::Fault::Cut);
    EXPECT_LT(memory::Fiscalization(printer), 0);
    EXPECT_EQ(device.executed("65 1E000000 39300000 D202964900 878307CB0100"), 1);
    EXPECT_EQ(till.fiscalizations(), 1);

    // The host asks what became of it, and sees the inspector's password.
    printer.RegistrationNumber = 1;
    printer.RNM.clear();
    ASSERT_EQ(memory::GetFiscalizationParameters(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(printer.RNM, "1234567890");
    EXPECT_EQ(printer.FPassword, 12345);
    EXPECT_EQ(printer.Devices().FLDTaxPassword, 30) << "the one that was sent";
}

TEST_F(FiscalMemory, InspectorsPasswordIsShownButNotUsed) {
    device.answer("69", "69 00 39 30 00 00 01 00 00 00 00 01 00 00 00 00 00 01 00 19 0C 1A");
    printer.RegistrationNumber = 1;
    ASSERT_EQ(memory::GetFiscalizationParameters(printer), 0) << printer.ResultCodeDescription;
    // Finding the width of a line borrows the administrator's password.
    printer.SysAdminPassword = 29;
    till.set(2, 29, 1, "29");
    printer.StringForPrinting = "Чай";
    ASSERT_EQ(paper::PrintString(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(sent().back(), StartsWith("2F 1E 00 00 00"));
    EXPECT_EQ(printer.FPassword, 12345);
}

}  // namespace
