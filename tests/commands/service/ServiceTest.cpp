#include "commands/PrinterFixture.h"
#include "commands/sales/Sales.h"
#include "commands/service/Service.h"
#include "commands/shifts/Shifts.h"
#include "emulator/till/Till.h"
#include "platform/Files.h"

using namespace talvex;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Service : public PrinterFixture {};

TEST_F(Service, ResetRegisterIsAskedHowItCountsMoney) {
    emulator::Till till(device, emulator::Model::Plain);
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

TEST_F(Service, PasswordsOfTheServiceCentreHaveEightDigits) {
    device.answer("F3", "F3 00 1E");
    printer.SCPassword = 99'999'999, printer.NewSCPassword = 7;
    EXPECT_EQ(service::SetSCPassword(printer), 0);
    EXPECT_THAT(sent(), Contains("F3 FF E0 F5 05 07 00 00 00"));
    printer.NewSCPassword = 100'000'000;
    EXPECT_EQ(service::SetSCPassword(printer), -9);
    EXPECT_EQ(printer.ResultCodeDescription, "Неверное значение свойства NewSCPassword.");
    EXPECT_THAT(sent(), IsEmpty());
}

TEST_F(Service, ModemParametersAreTexts) {
    device.answer("05", "05 00 1E");
    device.answer("04", "04 00 1E E0 E1");
    printer.ParameterNumber = 3;
    EXPECT_EQ(service::ReadModemParameter(printer), 0);
    EXPECT_EQ(printer.ParameterValue, "аб");
    EXPECT_EQ(service::WriteModemParameter(printer), 0);
    EXPECT_THAT(sent(), Contains("05 1E 00 00 00 03 E0 E1"));
    for (int i = 0; i < 127; ++i) printer.ParameterValue += "я";
    EXPECT_EQ(service::WriteModemParameter(printer), -9);
    EXPECT_EQ(printer.ResultCodeDescription,
              "Неверное значение свойства ParameterValue. Допустимая длина: 0..128");
    printer.ParameterNumber = 256;
    EXPECT_EQ(service::WriteModemParameter(printer), -9);
    EXPECT_EQ(printer.ResultCodeDescription, "Неверное значение свойства ParameterNumber.");
}

TEST_F(Service, ExtendedRequestDependsOnItsType) {
    device.answer("F7 10", "F7 00 00");
    printer.OperationType = 2;
    EXPECT_EQ(service::GetECRParams(printer), -9);
    EXPECT_THAT(sent(), IsEmpty());
    printer.OperationType = 16;
    printer.ReadTimeout = 6, printer.LineData = {0xAA};
    printer.FirstLineNumber = 7, printer.LastLineNumber = 8;
    for (printer.RequestType = 0; printer.RequestType < 5; ++printer.RequestType) {
        printer.LineNumber = 5;  // an answer may change it
        EXPECT_EQ(service::GetECRParams(printer), 0);
    }
    EXPECT_THAT(sent(), ElementsAre("F7 10 00 05 06 AA", "F7 10 01 AA", "F7 10 02 07 08",
                                    "F7 10 03 05 06", "F7 10 04"));
    printer.RequestType = 0, printer.LineNumber = 261;
    EXPECT_EQ(service::GetECRParams(printer), -9) << "the request has one byte for it";
}

TEST_F(Service, BytesAreExchangedAsTheyAre) {
    service::Beep(printer);
    sent();
    printer.TransferBytes = {0x13, 0x1D, 0, 0, 0};
    EXPECT_EQ(service::ExchangeBytes(printer), 0);
    EXPECT_EQ(printer.TransferBytes, (Bytes{0x13, 0x00, 0x1E}));
    printer.BinaryConversion = 1;
    printer.TransferBytes = {'1', '3', ' ', '1', 'C'};
    EXPECT_EQ(service::ExchangeBytes(printer), 0);
    EXPECT_EQ(charactersOf(printer.TransferBytes), "13 00 1E");
    printer.TransferBytes.clear();
    EXPECT_EQ(service::ExchangeBytes(printer), 0);
    EXPECT_THAT(sent(), ElementsAre("13 1D 00 00 00", "13 1C"));
}

TEST_F(Service, LongDataIsTheAnswersOrStaysTheHosts) {
    printer.FLongData = {1, 2};
    device.answer("FF F2", "FF F2 00 07 08 09");
    EXPECT_EQ(printer.SendLongData(), 0);
    EXPECT_EQ(printer.FLongData, (Bytes{7, 8, 9}));
    device.answer("FF F2", "FF F2 4F");
    EXPECT_EQ(printer.SendLongData(), 0x4F);
    EXPECT_EQ(printer.FLongData, (Bytes{7, 8, 9}));
    EXPECT_THAT(sent(), Contains("FF F2 1E 00 00 00 01 02"));
}

TEST_F(Service, WholeFileReachesTheMemoryCard) {
    device.answer("FF 4E", "FF 4E 00");
    printer.FileName = folder.path() / "loader";
    const struct {
        std::size_t size;
        int blocks;
        const char* last;
    } cases[] = {
        {28672, 224, " 00 DF 00 98 98"}, {28673, 226, " 00 E1 00"},  // with the end mark
    };
    for (const auto& [size, blocks, last] : cases) {
        replaceFile(printer.FileName, Bytes(size, 0x98));
        EXPECT_EQ(service::LoadFileOnSDCard(printer), 0) << printer.ResultCodeDescription;
        const auto commands = sent();
        EXPECT_EQ(std::count_if(commands.begin(), commands.end(),
                                [](const auto& command) { return command.starts_with("FF 4E"); }),
                  blocks);
        EXPECT_THAT(commands.back(), testing::StartsWith(std::string("FF 4E 1E 00 00 00") + last));
    }
    // Too short, and without a number for the end mark.
    for (const std::size_t size : {28'671, 128 * 65'536}) {
        replaceFile(printer.FileName, Bytes(size));
        EXPECT_EQ(service::LoadFileOnSDCard(printer), -8);
    }
    EXPECT_THAT(sent(), IsEmpty());
}

}  // namespace
