#include "commands/PrinterFixture.h"
#include "commands/memory/FiscalMemory.h"
#include "commands/paper/Paper.h"
#include "commands/sales/Sales.h"
#include "commands/service/Service.h"
#include "commands/shifts/Shifts.h"
#include "emulator/till/Till.h"

using namespace talvex;
using testing::ElementsAre;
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

TEST_F(FiscalMemory, ResetRegisterIsAskedHowItCountsMoney) {
    ASSERT_EQ(shifts::OpenSession(printer), 0) << printer.ResultCodeDescription;
    printer.Summ1 = {100'000};
    ASSERT_EQ(sales::CashIncome(printer), 0) << printer.ResultCodeDescription;
    ASSERT_EQ(shifts::PrintReportWithCleaning(printer), 0) << printer.ResultCodeDescription;
    device.misbehave("16", emulator::Fault::Cut);
    EXPECT_LT(service::ResetSettings(printer), 0) << "but the register has done it";
    ASSERT_EQ(shifts::OpenSession(printer), 0) << printer.ResultCodeDescription;
    ASSERT_EQ(sales::CashIncome(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(sent().back(), "50 1E 00 00 00 0A 00 00 00 00");
    EXPECT_EQ(till.money(241), 2000);
}

class Wares : public PrinterFixture {};

TEST_F(Wares, ReachTheSameMoney) {
    emulator::Till till(device, emulator::Model::Varnok);
    printer.StringForPrinting = "Чай", printer.Department = 1, printer.Tax1 = 1;
    printer.WareCode = 7, printer.Price = {105'000};
    ASSERT_EQ(sales::UpdateWare(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(sent().back(), "4A 1E 00 00 00 07 00 1A 04 00 00 00 01 01 00 00 00 D7 E0 E9");
    printer.StringForPrinting.clear(), printer.Price = {}, printer.Department = 0;
    ASSERT_EQ(sales::ReadWare(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(printer.StringForPrinting, "Чай");
    EXPECT_EQ(printer.Price, Currency{105'000});
    EXPECT_EQ(printer.Department, 1);

    ASSERT_EQ(shifts::OpenSession(printer), 0) << printer.ResultCodeDescription;
    printer.UseWareCode = true, printer.Quantity = 2;
    ASSERT_EQ(sales::Sale(printer), 0) << printer.ResultCodeDescription;
    printer.WareCode = 8;
    EXPECT_EQ(sales::Sale(printer), 0xD3);
    sent();
    printer.WareCode = 65'543;  // 7 in its low 16 bits
    EXPECT_EQ(sales::Sale(printer), -9);
    EXPECT_EQ(printer.ResultCodeDescription, "Неверное значение свойства WareCode.");
    EXPECT_EQ(sales::ReadWare(printer), -9);
    EXPECT_EQ(printer.ResultCodeDescription, "Неверное значение свойства WareCode.");
    EXPECT_TRUE(sent().empty());
    printer.Summ1 = {210'000};
    ASSERT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(till.money(241), 2100);
}

}  // namespace
