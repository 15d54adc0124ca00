// Questions to the fiscal storage, and the documents of its life.

#include "commands/PrinterFixture.h"
#include "commands/service/Service.h"
#include "commands/storage/Storage.h"
#include "emulator/till/Till.h"

using namespace talvex;
using testing::Contains;
using testing::IsEmpty;

namespace {

using Printer = TFiscalPrinter;

class Storage : public PrinterFixture {};

TEST_F(Storage, QuestionsGoOutAsTheRegisterExpectsThem) {
    // A case names a call, the bytes expected and the properties to set first; the default for the
    // last does nothing. The number for 0E fills 16 bytes: ten digits are padded with zeros,
    // twenty are cut to sixteen.
    const struct {
        CommandCall method;
        std::string command;
        void (*given)(Printer&) = [](Printer&) {};
    } cases[] = {
        {&storage::FNGetSerial, "FF 02 1E 00 00 00"},
        {&storage::FNResetState, "FF 07 1E 00 00 00 02", [](Printer& p) { p.RequestType = 2; }},
        {&Printer::WithPassword<0xFF62>, "FF 62 1E 00 00 00"},
        {&storage::FNGetOSUSupportStatus, "FE 0F 02 00 00 00"},
        {&storage::FNGetFiscalizationResultByNumber, "FF 4C 1E 00 00 00 03",
         [](Printer& p) { p.RegistrationNumber = 3; }},
        {&storage::WriteRNMTj, "0E 1E 00 00 00 31 32 33 34 35 36 37 38 39 30 00 00 00 00 00 00",
         [](Printer& p) { p.RNM = "1234567890"; }},
        {&storage::WriteRNMTj, "0E 1E 00 00 00 31 32 33 34 35 36 37 38 39 30 31 32 33 34 35 36",
         [](Printer& p) { p.RNM = "12345678901234567890"; }},
    };
    for (const auto& [method, command, given] : cases) {
        given(printer);
        EXPECT_EQ(method(printer), 0x37) << "the bare register has none of them";
        // Looks for the command among those sent, since others may go out around it.
        EXPECT_THAT(sent(), Contains(command));
    }
}

TEST_F(Storage, IsRegisteredOnlyWithNumbersThatFit) {
    emulator::Till till(device);
    till.replaceStorage();
    printer.KKTRegistrationNumber = "0000000001012345";
    printer.TaxType = 1, printer.WorkMode = 32;
    // Connects beforehand, so that an empty list in the loop means that the INN was refused before
    // anything was sent.
    service::Beep(printer);
    // Nothing at all, a letter O in place of a zero, a sign, and thirteen digits.
    for (const char* inn : {"", "77O1234567", "-701234567", "7701234567890"}) {
        sent();
        printer.INN = inn;
        EXPECT_EQ(storage::FNBuildRegistrationReport(printer), -9) << inn;
        EXPECT_EQ(printer.ResultCodeDescription, "Неверное значение свойства INN.");
        EXPECT_THAT(sent(), IsEmpty());
    }
    // Blanks around the number are dropped. It is then filled with blanks to 12 bytes, the
    // registration number to 20, and the tax type 1 and work mode 32 follow as 01 20.
    printer.INN = " 7701234567 ";
    ASSERT_EQ(storage::FNBuildRegistrationReport(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(sent(), Contains("FF 06 1E 00 00 00 37 37 30 31 32 33 34 35 36 37 20 20 "
                                 "30 30 30 30 30 30 30 30 30 31 30 31 32 33 34 35 20 20 20 20 "
                                 "01 20"));
    EXPECT_EQ(printer.DocumentNumber, 1);
    EXPECT_EQ(storage::FiscalSignAsString(printer), std::to_string(till.documents()[0].sign));

    // The reason travels in one byte, so 256 is refused, while 4 appears as the last byte of the
    // command.
    printer.RegistrationReasonCode = 256;
    EXPECT_EQ(storage::FNBuildReregistrationReport(printer), -9);
    printer.RegistrationReasonCode = 4;
    EXPECT_EQ(storage::FNBuildReregistrationReport(printer), 0);
    EXPECT_THAT(sent(), Contains(testing::EndsWith("20 20 20 20 01 20 04")));
    EXPECT_EQ(storage::FNBuildCalculationStateReport(printer), 0);
    EXPECT_EQ(printer.DocumentCount, 2) << "nothing has been sent";
    EXPECT_EQ(storage::FNCloseFiscalMode(printer), 0);
    // Registration, second registration, report and closing make four documents.
    EXPECT_EQ(printer.DocumentNumber, 4);
    EXPECT_EQ(till.documents().size(), 4);
}

// A host that ends an older registration by these members sees what went wrong before.
TEST_F(Storage, EmptyStepsLeaveTheResult) {
    // Result 2 is planted so that an empty step which cleared ResultCode would be noticed, though
    // that step itself returns 0.
    device.answer("FF 01", "FF 01 02");
    EXPECT_EQ(storage::FNGetStatus(printer), 2);
    EXPECT_EQ(printer.Nothing<int>(), 0);
    EXPECT_EQ(printer.ResultCode, 2);
}

}  // namespace
