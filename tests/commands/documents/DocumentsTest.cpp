// Documents for people: as text, on paper, and as the code of a receipt.

#include "commands/PrinterFixture.h"
#include "commands/documents/Documents.h"
#include "commands/sales/Sales.h"
#include "commands/storage/Storage.h"
#include "commands/storage/Tags.h"
#include "emulator/till/Till.h"

using namespace talvex;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

// The emulated till answers behind the fixture's device, so a receipt made by sell() really exists
// there and can be read back, printed or confirmed. Tests that need an exact register reply put a
// canned one in front with device.answer.
class DocumentTexts : public PrinterFixture {
  protected:
    DocumentTexts() {
        printer.FCommandTimeout = 5000;  // a busy machine is no silent register
        printer.ConnectionParams().Timeout = 2000;
        printer.RequestErrorDescription = false;
        printer.AutoOpenSession = true;
    }

    // Amounts count ten-thousandths, so 12'345'000 is 1234.50. One piece at that price is paid
    // with the same sum, so the receipt closes exactly. A failed ASSERT leaves only this helper,
    // not the test that called it.
    void sell() {
        printer.CheckType = 1, printer.Quantity = 1, printer.Price = {12'345'000};
        printer.Tax1 = 1;
        printer.StringForPrinting = "Чай";
        ASSERT_EQ(sales::FNOperation(printer), 0) << printer.ResultCodeDescription;
        printer.Summ1 = {12'345'000};
        ASSERT_EQ(sales::FNCloseCheckEx(printer), 0) << printer.ResultCodeDescription;
    }

    emulator::Till till{device};
};

// The same Tax1 = 1 has to read as 18% in a receipt of 31 December 2018 and as 20% in one of the
// next day. The clock must therefore be set before each sale, not before the reading.
TEST_F(DocumentTexts, NameTheTaxOfTheirTime) {
    using namespace std::chrono;
    till.setClock(sys_days(2018y / 12 / 31) + 12h);
    sell();
    EXPECT_EQ(documents::GetAsString(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(printer.StringForPrinting, StartsWith("КАССОВЫЙ ЧЕК\r\n"));
    EXPECT_THAT(printer.StringForPrinting, HasSubstr("18%"));
    till.setClock(sys_days(2019y / 1 / 1));
    sell();
    printer.ShowTagNumber = true;
    EXPECT_EQ(documents::GetAsString(printer), 0);
    EXPECT_THAT(printer.StringForPrinting, HasSubstr("1102,"));
    EXPECT_THAT(printer.StringForPrinting, HasSubstr("20%"));

    // From here the registration document is asked for instead of a receipt, and tag 1062 tells
    // that it came.
    printer.RequestDocumentType = 1;
    printer.RegistrationNumber = 1;
    EXPECT_EQ(documents::GetAsString(printer), 0);
    EXPECT_THAT(printer.StringForPrinting, HasSubstr("1062,"));
    // No document has this number, so the register's own code 8 comes back. The text of the
    // previous call must not survive the failure, while the host's DocumentNumber stays.
    printer.DocumentNumber = 99;
    EXPECT_EQ(documents::GetAsString(printer), 8);
    EXPECT_EQ(printer.StringForPrinting, "");
    EXPECT_EQ(printer.DocumentNumber, 99);
}

TEST_F(DocumentTexts, ArePrintedLineByLine) {
    sell();
    // Whatever the sale put on the tape goes first, so that the match below can only come from
    // Print.
    till.clearTape();
    printer.DelayedPrint = false;
    EXPECT_EQ(documents::Print(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(till.tape(), HasSubstr("КАССОВЫЙ ЧЕК"));
    EXPECT_THAT(printer.StringForPrinting, testing::EndsWith("\r\n"));
    EXPECT_FALSE(printer.DelayedPrint);

    // The confirmation exists only once the documents have been sent. Its date is the emulator's
    // own clock, as no test step sets it here.
    till.sendDocuments();
    till.clearTape();
    EXPECT_EQ(documents::PrintOperatorConfirm(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(till.tape(), HasSubstr("ПОДТВЕРЖДЕНИЕ"));
    EXPECT_THAT(till.tape(), HasSubstr("ФН: 9999078900012345"));
    EXPECT_THAT(till.tape(), HasSubstr("ДАТА: 25.12.2026 12:00:00"));
}

TEST_F(DocumentTexts, AreFinishedBehindASlowPrinter) {
    sell();
    till.sendDocuments();
    for (const auto print : {documents::Print, documents::PrintOperatorConfirm}) {
        // The report 0x40 keeps the printer busy when the document's turn comes, and both ways of
        // printing have to get through regardless.
        till.printingTakes(6);
        EXPECT_EQ(printer.PrintWithPassword<0x40>(), 0);
        till.printingTakes(1);
        EXPECT_EQ(print(printer), 0) << printer.ResultCodeDescription;
        EXPECT_EQ(printer.WaitForPrinting(), 0);
    }
    // Two rounds, two executions: a command repeated because the printer was slow would raise the
    // count.
    EXPECT_EQ(device.executed("53"), 2);
}

TEST_F(DocumentTexts, ReceiptHasACodeToCheckItBy) {
    // The text values come from these bytes: 39 39 ... 34 are the ASCII digits of fn. In the
    // second reply 18 03 05 0E 07 is 2024-03-05 14:07, 0C is i=12, 78 56 34 F2 read from the low
    // byte is 4063516280, 01 is n, and 3A E2 01 is 123450, that is 1234.50.
    device.answer("FF 01",
                  "FF 01 00 03 00 00 01 00 18 03 05 0E 07 39 39 39 39 30 37 38 39 30 30 "
                  "30 30 31 32 33 34 14 00 00 00");
    device.answer("FF 0A",
                  "FF 0A 00 03 00 18 03 05 0E 07 0C 00 00 00 78 56 34 F2 01 3A E2 01 00 "
                  "00");
    printer.DocumentNumber = 12;
    EXPECT_EQ(documents::ReadFiscalBarcode(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(printer.BarCode,
              "t=20240305T1407&s=1234.50&fn=9999078900001234&i=12&fp=4063516280&n=1");

    // Type 05 is no receipt, so there is no code to build, and the error names the type that was
    // found.
    device.answer("FF 0A", "FF 0A 00 05 00 18 03 05 0E 07 0C 00 00 00 78 56 34 F2 01 00");
    EXPECT_EQ(documents::ReadFiscalBarcode(printer), -9);
    EXPECT_EQ(printer.ResultCodeDescription, "Неверное значение свойства DocumentType (5).");
}

TEST_F(DocumentTexts, RegistrationIsAskedForByNumberAndTag) {
    printer.RegistrationNumber = 1;
    printer.TagNumber = 1062;
    EXPECT_EQ(documents::RequestRegistration(printer), 0);
    // A TLV with the low byte first: 26 04 is tag 1062, 01 00 the length of one byte, 3F the
    // value.
    EXPECT_EQ(storage::GetTLVDataHex(printer), "26 04 01 00 3F");
    // One more than a byte can hold.
    printer.RegistrationNumber = 256;
    EXPECT_EQ(documents::RequestRegistration(printer), -9);
    EXPECT_EQ(printer.ResultCodeDescription, "Неверное значение свойства RegistrationNumber.");
}

// Hosts take 1 January 1970 as the mark of no date.
TEST_F(DocumentTexts, NothingIsLeftToSend) {
    till.sendDocuments();
    EXPECT_EQ(storage::FNGetInfoExchangeStatus(printer), 0);
    // Day 25569 counted from 30 December 1899 is 1 January 1970.
    EXPECT_EQ(printer.FECRDate, 25569);
    EXPECT_EQ(printer.WithPassword<0xFF3F>(), 0);
    EXPECT_EQ(printer.DocumentCount, 0);
}

}  // namespace
