#include "commands/PrinterFixture.h"
#include "commands/memory/FiscalMemory.h"
#include "commands/shifts/Shifts.h"
#include "emulator/till/Till.h"
#include "platform/Date.h"

using namespace talvex;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Reports : public PrinterFixture {
  protected:
    Reports() {
        printer.RequestErrorDescription = false;
        printer.GetSummFactor();
        sent();
    }

    // What the method sends, or the property that it refuses.
    std::string outcomeOf(CommandCall method) {
        method(printer);
        const auto commands = sent();
        if (commands.size() == 1) return commands[0];
        return commands.empty() ? printer.ResultCodeDescription : "several commands";
    }
};

TEST_F(Reports, CommandsCarryTheirFields) {
    printer.RegisterNumber = 0xF1;
    printer.WareCode = 0x0123;
    printer.ReportType = true;
    memory::Set_FirstSessionDate(printer, *toDate({2021, 2, 1}));
    memory::Set_LastSessionDate(printer, *toDate({2021, 2, 28}));
    printer.FirstSessionNumber = 258, printer.LastSessionNumber = 772;
    printer.NewPasswordTI = 7;
    printer.RNM = "12345678", printer.INN = "7701234567";
    printer.SerialNumber = "123";
    printer.FECRDate = *toDate({2026, 12, 25}), shifts::Set_TimeStr(printer, "14:07:09");
    const struct {
        CommandCall method;
        const char* bytes;
    } cases[] = {
        {&TFiscalPrinter::PrintWithPassword<0x40>, "40 1E 00 00 00"},
        {&TFiscalPrinter::PrintWithPassword<0xE8>, "E8 1E 00 00 00"},
        {&TFiscalPrinter::WithPassword<0x27>, "27 1E 00 00 00"},
        {&shifts::GetCashReg, "1A 1E 00 00 00 F1"},
        {&shifts::GetCashRegEx, "1A 1E 00 00 00 F1 00"},
        {&shifts::GetWareBaseCashRegs, "FF 1A 1E 00 00 00 23 01"},
        {&memory::FiscalReportForDatesRange, "66 1E 00 00 00 01 01 02 15 1C 02 15"},
        {&memory::FiscalReportForSessionRange, "67 1E 00 00 00 01 02 01 04 03"},
        {&memory::GetShortReportInSessionRange, "D2 1E 00 00 00 02 01 04 03"},
        {&memory::GetShortReportInDatesRange, "D3 1E 00 00 00 01 02 15 1C 02 15"},
        {&memory::Fiscalization, "65 1E 00 00 00 07 00 00 00 4E 61 BC 00 00 87 83 07 CB 01 00"},
        {&memory::FiscalizationWithLongRNM,
         "0D 1E 00 00 00 07 00 00 00 4E 61 BC 00 00 00 00 87 83 07 CB 01 00"},
        {&memory::SetLongSerialNumber, "0E 1E 00 00 00 7B 00 00 00 00 00 00"},
        {&memory::SetSerialNumber, "FE F5 30 30 30 30 30 30 30 30 30 30 30 30 30 31 32 33"},
        {&memory::InitFM, "61"},
        {&shifts::SetDate, "22 1E 00 00 00 19 0C 1A"},
        {&shifts::SetTime, "21 1E 00 00 00 0E 07 09"},
    };
    for (const auto& [method, bytes] : cases) EXPECT_EQ(outcomeOf(method), bytes);
    printer.KnownModel().SetCapFN(false);
    EXPECT_EQ(outcomeOf(&memory::SetSerialNumber), "60 1E 00 00 00 7B 00 00 00");
}

TEST_F(Reports, ValuesOutsideTheirFieldsAreNotSent) {
    using Printer = TFiscalPrinter;
    const struct {
        const char* property;
        void (*spoil)(Printer&);
        CommandCall method;
    } cases[] = {
        {"RegisterNumber", [](Printer& p) { p.RegisterNumber = 300; }, &shifts::GetCashReg},
        {"WareCode", [](Printer& p) { p.WareCode = 0; }, &shifts::GetWareBaseCashRegs},
        {"OperationType", [](Printer& p) { p.OperationType = 2; }, &shifts::JournalOperation},
        {"CheckingType", [](Printer& p) { p.CheckingType = 5; }, &memory::CheckFM},
        {"LastSessionNumber", [](Printer& p) { p.LastSessionNumber = 10'000; },
         &memory::GetShortReportInSessionRange},
        {"FirstSessionDate",
         [](Printer& p) {
             memory::Set_FirstSessionDate(p, *toDate({1999, 12, 31}));
         },
         &memory::GetShortReportInDatesRange},
        {"RNM", [](Printer& p) { p.RNM = "1000000000000"; }, &memory::Fiscalization},
        {"INN", [](Printer& p) { p.RNM = "1", p.INN = "77O1"; }, &memory::Fiscalization},
        {"NewPasswordTI", [](Printer& p) { p.NewPasswordTI = 1'000'000'000; },
         &memory::Fiscalization},
        {"RegistrationNumber", [](Printer& p) { p.RegistrationNumber = 300; },
         &memory::GetFiscalizationParameters},
        {"Date",
         [](Printer& p) {
             p.FECRDate = *toDate({1999, 12, 31});
         },
         &shifts::SetDate},
        {"SerialNumber",
         [](Printer& p) { p.KnownModel().SetCapFN(false), p.SerialNumber = "100000000"; },
         &memory::SetSerialNumber},
    };
    for (const auto& [property, spoil, method] : cases) {
        spoil(printer);
        EXPECT_EQ(outcomeOf(method), "Неверное значение свойства " + std::string(property) + ".");
        EXPECT_EQ(printer.ResultCode, -9);
    }
}

TEST_F(Reports, ImpossibleDatesOfShiftsAreZero) {
    memory::Set_LastSessionDate(printer, *toDate({2024, 3, 5}));
    EXPECT_EQ(memory::Get_LastSessionDate(printer), *toDate({2024, 3, 5}));
    printer.FLastSessionDay = printer.FLastSessionMonth = printer.FLastSessionYear = 0;
    EXPECT_EQ(memory::Get_LastSessionDate(printer), 0);
}

TEST_F(Reports, NamesOfRegistersNeedNoRegister) {
    printer.ResultCode = 5;
    printer.RegisterNumber = 300;
    EXPECT_EQ(shifts::NameCashReg(printer), "?");
    EXPECT_EQ(shifts::NameOperationReg(printer), "?");
    printer.RegisterNumber = 4228;
    EXPECT_EQ(shifts::NameCashRegEx(printer), "Итоги ФН: кол-во смен");
    EXPECT_EQ(printer.ResultCode, 5);
    EXPECT_THAT(sent(), IsEmpty());
}

// One without a fiscal storage has others, which stay when the line is let go of.
TEST_F(Reports, NamesOfRegistersStayAfterDisconnect) {
    device.answer("F7 01",
                  "F7 00 FF 01 01 0C 10 20 00 00 0C 18 01 0C 10 10 "
                  "00 1E 00 00 00 1E 00 00 00 00 11 FF 00 28");
    const auto names = [&] {
        std::string names;
        for (printer.RegisterNumber = 0; printer.RegisterNumber < 256; ++printer.RegisterNumber)
            names += shifts::NameCashReg(printer) + shifts::NameOperationReg(printer);
        return names;
    };
    const std::string others = names();
    printer.Disconnect();
    printer.Connect();
    const std::string known = names();
    EXPECT_NE(known, others);
    printer.Disconnect();
    EXPECT_EQ(names(), known);
}

TEST_F(Reports, CountersAreNoMoney) {
    device.answer("1A", "1A 00 1E 7B 00 00 00 00 00");
    const struct {
        int number, moneyUnits, contents;  // in hundredths
    } cases[] = {{241, 100, 123}, {241, 1, 12300}, {4228, 100, 12300}, {4228, 1, 12300}};
    for (const auto& [number, moneyUnits, contents] : cases) {
        printer.RegisterNumber = number;
        printer.Known().FSummFactor = moneyUnits;
        EXPECT_EQ(shifts::GetCashRegEx(printer), 0);
        EXPECT_EQ(printer.ContentsOfCashRegister.units, contents * 100) << number;
    }
}

}  // namespace
