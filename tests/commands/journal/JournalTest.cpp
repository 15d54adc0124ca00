/*
 * Drives the control tape and the fiscal memory through numbered commands. The first tests compare
 * the bytes built from the properties and the values refused before sending. The later ones attach
 * an emulated till of a certain model and run whole sequences: shifts are sold and closed before
 * their report is read, and activation goes step by step. Every test shares one printer, whose
 * properties are both input and output, so a call may overwrite what the next one uses.
 */
#include "commands/PrinterFixture.h"
#include "commands/journal/Journal.h"
#include "commands/memory/FiscalMemory.h"
#include "commands/sales/Sales.h"
#include "commands/shifts/Shifts.h"
#include "emulator/till/Till.h"
#include "foundation/CodePage.h"
#include "platform/Date.h"

using namespace talvex;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using Printer = TFiscalPrinter;

class Journal : public PrinterFixture {
  protected:
    Journal() {
        printer.RequestErrorDescription = false;
        // Asked for ahead, so that its own exchange is discarded here and does not turn up among
        // the commands compared later.
        printer.GetSummFactor();
        sent();
    }
};

TEST_F(Journal, CommandsCarryTheirFields) {
    memory::Set_FirstSessionDate(printer, *toDate({2007, 3, 5}));
    memory::Set_LastSessionDate(printer, *toDate({2007, 3, 10}));
    // Chosen so that swapped bytes would show: 258 is 02 01, 772 is 04 03 and the shift number 513
    // is 01 02. 99'999'999 is 0x05F5E0FF, sent as FF E0 F5 05.
    printer.FirstSessionNumber = 258, printer.LastSessionNumber = 772;
    printer.Department = 2, printer.SessionNumber = 513, printer.KPKNumber = 99'999'999;
    printer.EKLZResultCode = 0xA1, printer.RegistrationNumber = 1, printer.CustomerCode = 4;
    printer.INN = "7701234567", printer.RNM = "12345678";
    const std::string dates = "05 03 07 0A 03 07", numbers = "02 01 04 03";
    // INN 7701234567 is 0x01CB078387, sent in six bytes from the low one.
    const std::string taxpayer = "87 83 07 CB 01 00";
    const std::pair<int, std::string> cases[] = {
        {0xA0, " 01 02 " + dates},
        {0xA1, " 01 02 " + numbers},
        {0xA2, " 01 " + dates},
        {0xA3, " 01 " + numbers},
        {0xA4, " 01 02"},
        {0xA5, " FF E0 F5 05"},
        {0xA9, ""},
        {0xB4, " 01 02"},
        {0xB5, " FF E0 F5 05"},
        {0xB6, " 01 02 " + dates},
        {0xB9, " 01 " + numbers},
        {0xBA, " 01 02"},
        {0xBC, " A1"},
        {0xCD, " 01"},
        {0xE9, " 04"},
        {0xEB, " " + taxpayer},
        {0xEC, " 00 00 07"},
        {0xED, " " + taxpayer + " 4E 61 BC 00 00 00"},
        {0xF2, ""},
    };
    // This code travels as decimal digits in three bytes, the high pair first, so 7 becomes 00 00
    // 07.
    printer.PermitActivizationCode = 7;
    for (const auto& [code, fields] : cases) {
        journal::Send(printer, code);
        EXPECT_THAT(sent(), ElementsAre(emulator::toHex({static_cast<std::uint8_t>(code)}) +
                                        " 1E 00 00 00" + fields));
    }
    // Thirteen digits need more than 32 bits: 0x011F71FB04CB fills all six bytes.
    printer.RNM = "1234567890123";
    journal::Send(printer, 0xED);
    EXPECT_THAT(sent(), ElementsAre("ED 1E 00 00 00 " + taxpayer + " CB 04 FB 71 1F 01"));
}

TEST_F(Journal, ValuesOutsideTheirFieldsAreNotSent) {
    // Rows leave their bad values behind, so a command must check the properties it sends and no
    // others. Code 999'999 is refused although its six digits would fit the three bytes.
    const struct {
        const char* name;
        std::int32_t& property;
        std::int32_t value;
        int code;
    } cases[] = {
        {"KPKNumber", printer.KPKNumber, 100'000'000, 0xB5},
        {"EKLZResultCode", printer.EKLZResultCode, 256, 0xBC},
        {"EKLZResultCode", printer.EKLZResultCode, -1, 0xBC},
        {"RegistrationNumber", printer.RegistrationNumber, 0, 0xCD},
        {"CustomerCode", printer.CustomerCode, 256, 0xE9},
        {"PermitActivizationCode", printer.PermitActivizationCode, 999'999, 0xEC},
        {"PermitActivizationCode", printer.PermitActivizationCode, -1, 0xEC},
        {"LastSessionNumber", printer.LastSessionNumber, 65'536, 0xA3},
    };
    for (const auto& [name, property, value, code] : cases) {
        property = value;
        EXPECT_EQ(journal::Send(printer, code), -9) << name;
        EXPECT_EQ(printer.ResultCodeDescription,
                  "Неверное значение свойства " + std::string(name) + ".");
    }
    // The third character is the letter O, not a zero.
    printer.INN = "77O1";
    EXPECT_EQ(journal::Send(printer, 0xEB), -9);
    EXPECT_EQ(printer.ResultCodeDescription, "Неверное значение свойства INN.");
    EXPECT_THAT(sent(), IsEmpty());
}

TEST_F(Journal, LastCodeWasMadeAt) {
    // This reply gives the date with the year first, 07 03 05 for 5 March 2007, whereas the
    // commands above send the day first.
    device.answer("AD", "AD 00 64 00 00 00 00 07 03 05 09 05 08 00 00 00 07 00 00 00 00 01");
    ASSERT_EQ(printer.WithPassword<0xAD>(), 0);
    EXPECT_EQ(journal::LastCodeDate(printer), *toDate({2007, 3, 5}));
    EXPECT_DOUBLE_EQ(journal::LastCodeTime(printer), *toDate({.hour = 9, .minute = 5}));
    EXPECT_EQ(journal::LastCodeTimeText(printer), "09:05:00");
    // Day 0 and hour 24 make no date or time, so the numbers become 0. The text still shows the
    // parts as they are, with 2000 added to the year.
    printer.FLastKPKDay = printer.FLastKPKMonth = printer.FLastKPKYear = 0;
    printer.FLastKPKHour = 24;
    EXPECT_EQ(journal::LastCodeDate(printer), 0);
    EXPECT_EQ(journal::LastCodeTime(printer), 0);
    EXPECT_EQ(journal::LastCodeDateText(printer), "00.00.2000");
}

TEST_F(Journal, ReportIsReadToItsEnd) {
    emulator::Till till(device, emulator::Model::Plain);
    // The fixture has already talked to the device, so the driver must connect anew to learn the
    // model of this till.
    printer.Disconnect();
    ASSERT_EQ(journal::Send(printer, 0xA9), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(journal::Send(printer, 0xA9), 0xA3) << "only once";
    for (const int sum : {1, 2}) {
        ASSERT_EQ(shifts::OpenSession(printer), 0) << printer.ResultCodeDescription;
        // Sums of 1'000'000 and 2'000'000 are 100.00 and 200.00, each paid exactly.
        printer.Quantity = 1, printer.Price = printer.Summ1 = {sum * 1'000'000};
        ASSERT_EQ(sales::Sale(printer), 0) << printer.ResultCodeDescription;
        ASSERT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
        ASSERT_EQ(shifts::PrintReportWithCleaning(printer), 0) << printer.ResultCodeDescription;
    }
    printer.FirstSessionNumber = 1, printer.LastSessionNumber = 2;
    ASSERT_EQ(journal::Send(printer, 0xB9), 0) << printer.ResultCodeDescription;
    std::vector<std::string> lines;
    while (journal::Send(printer, 0xB3) == 0) lines.push_back(decode(printer.EKLZData, AnsiPage));
    // The loop above stops at any error, so only this code proves that the report was read to its
    // end and not broken off.
    EXPECT_EQ(printer.ResultCode, 0xA9) << "no more data";
    EXPECT_THAT(lines, ElementsAre("ОТЧЕТ ПО СМЕНАМ", "СМЕНА 1 =100.00", "СМЕНА 2 =200.00",
                                   "ИТОГ =300.00"));
    EXPECT_EQ(memory::GetShortReportInSessionRange(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(printer.Summ1, Currency{3'000'000});

    // The fiscal memory agrees.
    printer.Summ1 = {}, printer.FirstSessionNumber = 2;
    // FirstSessionNumber is 2 now, yet the sum still covers both shifts. The printed report that
    // follows does keep to the range and totals 200.00.
    EXPECT_EQ(memory::GetFMRecordsSum(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(printer.Summ1, Currency{3'000'000});
    EXPECT_EQ(memory::FiscalReportForSessionRange(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(till.tape(), testing::HasSubstr("ИТОГ =200.00"));
    EXPECT_EQ(printer.WithPassword<0x64>(), 0) << printer.ResultCodeDescription;
    // The command replaced the 2 set by the host with the first shift it found.
    EXPECT_EQ(printer.FirstSessionNumber, 1);
    EXPECT_EQ(memory::Get_LastSessionDate(printer), *toDate({2026, 12, 25}));
}

TEST_F(Journal, IsActivatedWithCodesOfItsSupplier) {
    emulator::Till till(device, emulator::Model::Plain);
    printer.Disconnect();
    // The steps depend on each other: 0xEB takes the taxpayer and returns the numbers of the
    // device, 0xEC brings the supplier's code, and 0xED activates.
    const auto send = [this](int code) { return journal::Send(printer, code); };
    printer.INN = "7701234567", printer.RNM = "1";
    ASSERT_EQ(send(0xEB), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(printer.SerialNumber + " " + printer.INN, "000000001234 7701234567");
    EXPECT_EQ(printer.MFPNumber, "5678");
    printer.PermitActivizationCode = 654'321;
    ASSERT_EQ(send(0xEC), 0) << printer.ResultCodeDescription;
    // The digits of 654'321 can be read straight from the bytes.
    EXPECT_EQ(sent().back(), "EC 1E 00 00 00 65 43 21");
    // The register carries out the command but its answer is cut. The driver has to report an
    // error rather than send it again, and the state read next tells that it succeeded.
    device.misbehave("ED", emulator::Fault::Cut);
    EXPECT_LT(send(0xED), 0);
    ASSERT_EQ(send(0xD4), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(printer.ActivizationStatus, 1) << "it was done, and once";
    EXPECT_EQ(device.executed("ED"), 1);
}

// On this model the same command 0xAD fills SKNOError instead of the details of the last code, so
// the reply must be read according to the model.
TEST_F(Journal, AnotherDeviceStandsInItsPlace) {
    emulator::Till till(device, emulator::Model::SKNO);
    printer.Disconnect();
    ASSERT_EQ(printer.WithPassword<0xAD>(), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(printer.SKNOError, 3);
    ASSERT_EQ(journal::Send(printer, 0xBD), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(printer.SKNOIdentifier, "SKNO-0000001");
    ASSERT_EQ(journal::Send(printer, 0xAE), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(printer.SKNOStatus, 0x0201);
    EXPECT_EQ(printer.FECRDate, *toDate({2026, 12, 25}));
}

}  // namespace
