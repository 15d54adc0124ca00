#include "commands/PrinterFixture.h"
#include "commands/shifts/Shifts.h"
#include "commands/slip/Slip.h"
#include "emulator/till/Till.h"

using namespace talvex;
using emulator::times;
using emulator::zeros;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

class Slip : public PrinterFixture {
  protected:
    Slip() {
        for (int code = 0x70; code <= 0x7E; ++code) {
            const std::string name = emulator::toHex({static_cast<std::uint8_t>(code)});
            device.answer(name, name + " 00 1E F4 01 00 00 00");
        }
        device.answer("2A", "2A 00 1E");
        printer.GetSummFactor();
        sent();
        printer.StringForPrinting = "Чай";
        printer.OperationBlockFirstString = 3;
    }

    const std::string P = " 1E 00 00 00", tea = " D7 E0 E9" + zeros(37);
};

TEST_F(Slip, CommandsCarryLayoutAndFields) {
    printer.Quantity = 2, printer.Price = {105'000}, printer.Department = 1;
    printer.Summ1 = {1'000'000}, printer.DiscountOnCheck = 5, printer.Tax1 = 4;
    printer.CheckType = 2, printer.CopyType = 9, printer.CopyOffset5 = 8;
    printer.ClicheFont = 7, printer.FMOffset = 6;
    printer.QuantityFormat = 0x21, printer.DepartmentOffset = 0x22;
    printer.OperationNameFont = 0x31, printer.SummOffset = 0x32;
    printer.SlipDocumentWidth = 500, printer.SlipDocumentLength = 700;
    printer.SlipEqualStringIntervals = 30;
    printer.StringNumber = 5, printer.InfoType = 1, printer.EjectDirection = 1;
    const std::string copies = " 09 00 00 00 00 00 08";
    const std::string item = " 03 D0 07 00 00 00 1A 04 00 00 00 01 04 00 00 00" + tea;
    const std::string sum = " 03 10 27 00 00 00 04 00 00 00" + tea;
    const std::string layout = zeros(5) + " 31" + zeros(5) + " 32";
    const std::pair<CommandCall, std::string> cases[] = {
        {slip::Open, "70" + P + " 02" + copies + " 07" + zeros(11) + " 06"},
        {slip::OpenStandard, "71" + P + " 02" + copies},
        {slip::Register, "72" + P + " 21" + zeros(18) + " 32 22" + item},
        {slip::RegisterStandard, "73" + P + item},
        {slip::Discount, "74" + P + layout + " 00" + sum},
        {slip::Charge, "74" + P + layout + " 01" + sum},
        {slip::DiscountStandard, "75" + P + " 00" + sum},
        {slip::ChargeStandard, "75" + P + " 01" + sum},
        {slip::CloseStandard,
         "77" + P + " 03 10 27 00 00 00" + zeros(15) + " F4 01 04 00 00 00" + tea},
        {slip::Configure, "78" + P + " F4 01 BC 02 00" + times(199, " 18")},
        {&TFiscalPrinter::WithPassword<0x79>, "79" + P},
        {slip::FillLine, "7A" + P + " 05 D7 E0 E9"},
        {slip::ClearLine, "7B" + P + " 05"},
        {&TFiscalPrinter::WithPassword<0x7C>, "7C" + P},
        {slip::Print, "7D" + P + " 01 01"},
        {slip::ConfigureEvenly, "7E" + P + " F4 01 BC 02 00 1E"},
        {slip::Eject, "2A" + P + " 01"},
    };
    for (const auto& [command, bytes] : cases) {
        EXPECT_EQ(command(printer), 0) << bytes << ": " << printer.ResultCodeDescription;
        EXPECT_THAT(sent(), ElementsAre(bytes));
    }
    EXPECT_EQ(printer.Change, Currency{50'000});
    printer.IsClearUnfiscalInfo = true;
    slip::Print(printer);
    EXPECT_THAT(sent(), ElementsAre("7D" + P + " 00 01"));
}

TEST_F(Slip, ClosingTellsWhereEveryPartStands) {
    const struct {
        std::uint8_t CopiedState::*property;
        std::size_t position;  // behind the password
    } places[] = {
        {&TFiscalPrinter::StringQuantityInOperation, 0},
        {&TFiscalPrinter::TotalStringNumber, 1},
        {&TFiscalPrinter::DiscountOnCheckStringNumber, 17},
        {&TFiscalPrinter::TextFont, 18},
        {&TFiscalPrinter::Tax3RateFont, 41},
        {&TFiscalPrinter::DiscountOnCheckSumFont, 50},
        {&TFiscalPrinter::TextSymbolNumber, 51},
        {&TFiscalPrinter::DiscountOnCheckSumSymbolNumber, 76},
        {&TFiscalPrinter::TextOffset, 77},
        {&TFiscalPrinter::DiscountOnCheckSumOffset, 109},
    };
    for (const auto& [property, position] : places)
        printer.*property = static_cast<std::uint8_t>(position + 1);
    ASSERT_EQ(slip::Close(printer), 0) << printer.ResultCodeDescription;
    const Bytes command = emulator::fromHex(sent().at(0));
    ASSERT_EQ(command.size(), 182u);
    for (const auto& [property, position] : places) EXPECT_EQ(command[5 + position], position + 1);
    EXPECT_EQ(std::count(command.begin() + 5, command.begin() + 115, 0), 100);
    EXPECT_EQ(command[115], 3) << "the first line";
}

TEST_F(Slip, LongTextGivesWay) {
    for (int i = 0; i < 300; ++i) printer.StringForPrinting += "я";
    for (const auto command : {slip::Register, slip::RegisterStandard, slip::Discount,
                               slip::ChargeStandard, slip::Close, slip::FillLine}) {
        EXPECT_EQ(command(printer), 0);
        EXPECT_EQ((sent().at(0).size() + 1) / 3, 253u);
    }
}

TEST_F(Slip, IntervalsAreKeptForEachLine) {
    printer.IntervalNumber = 199, printer.IntervalValue = 7;
    EXPECT_EQ(slip::SetInterval(printer), 0);
    slip::SetAllIntervals(printer, {1, 2, 3});
    EXPECT_EQ(slip::Configure(printer), 0);
    EXPECT_THAT(sent(), ElementsAre("78" + P + zeros(5) + " 01 02 03" + times(195, " 18") + " 07"));
    printer.IntervalNumber = 2;
    EXPECT_EQ(slip::GetInterval(printer), 0);
    EXPECT_EQ(printer.IntervalValue, 2);
    slip::SetAllIntervals(printer, Bytes(300, 9));
    printer.Set_SlipStringInterval(300);
    EXPECT_EQ(slip::AllIntervals(printer), Bytes(199, 44));
}

TEST_F(Slip, ValuesOutsideTheirFieldsAreNotSent) {
    using Printer = TFiscalPrinter;
    const struct {
        const char* name;
        std::int32_t& property;
        std::int32_t value;
        int (*command)(Printer&);
    } cases[] = {
        {"OperationBlockFirstString", printer.OperationBlockFirstString, 300, slip::Close},
        {"SlipWidth", printer.SlipDocumentWidth, 65'536, slip::Configure},
        {"SlipLength", printer.SlipDocumentLength, -1, slip::ConfigureEvenly},
        {"SlipEqualStringIntervals", printer.SlipEqualStringIntervals, 256, slip::ConfigureEvenly},
        {"StringNumber", printer.StringNumber, 256, slip::FillLine},
        {"InfoType", printer.InfoType, 256, slip::Print},
        {"EjectDirection", printer.EjectDirection, 256, slip::Eject},
        {"IntervalNumber", printer.IntervalNumber, 0, slip::GetInterval},
        {"IntervalNumber", printer.IntervalNumber, 200, slip::SetInterval},
        {"IntervalValue", printer.IntervalValue, 256, slip::SetInterval},
    };
    for (const auto& [name, property, value, command] : cases) {
        const std::int32_t good = property;
        property = value;
        EXPECT_EQ(command(printer), -9) << name;
        EXPECT_EQ(printer.ResultCodeDescription,
                  "Неверное значение свойства " + std::string(name) + ".");
        property = good;
    }
    EXPECT_THAT(sent(), IsEmpty());
}

class SlipAtTheTill : public PrinterFixture {};

TEST_F(SlipAtTheTill, ReceiptIsMoneyLikeAnyOther) {
    emulator::Till till(device, emulator::Model::Plain);
    ASSERT_EQ(shifts::OpenSession(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(slip::OpenStandard(printer), 0xC6) << "no sheet";
    till.insertSheet();
    ASSERT_EQ(slip::OpenStandard(printer), 0) << printer.ResultCodeDescription;
    printer.Quantity = 2, printer.Price = {105'000}, printer.StringForPrinting = "Чай";
    ASSERT_EQ(slip::Register(printer), 0) << printer.ResultCodeDescription;
    printer.Summ1 = {10'000};
    ASSERT_EQ(slip::DiscountStandard(printer), 0) << printer.ResultCodeDescription;
    printer.Summ1 = {250'000};
    ASSERT_EQ(slip::Close(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(printer.Change, Currency{50'000});
    EXPECT_EQ(till.money(241), 2000);
    EXPECT_THAT(till.sheet(), HasSubstr("Чай"));
    EXPECT_THAT(till.tape(), testing::Not(HasSubstr("Чай")));

    EXPECT_EQ(slip::Print(printer), 0xC5) << "no text";
    printer.StringForPrinting = "Накладная";
    slip::FillLine(printer);
    printer.IsClearUnfiscalInfo = true;
    EXPECT_EQ(slip::Print(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(slip::Print(printer), 0xC5) << "cleared";
    EXPECT_THAT(till.sheet(), HasSubstr("Накладная"));
    printer.GetShortECRStatus();
    EXPECT_TRUE(printer.FSlipDocumentIsPresent);
    EXPECT_EQ(slip::Eject(printer), 0);
    printer.GetShortECRStatus();
    EXPECT_FALSE(printer.FSlipDocumentIsPresent);
    EXPECT_TRUE(printer.FSlipDocumentIsMoving);
}

}  // namespace
