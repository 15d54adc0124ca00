#include "commands/PrinterFixture.h"
#include "commands/storage/Storage.h"
#include "emulator/till/Till.h"
#include "plugins/receipt_copy/ReceiptCopies.h"

using namespace talvex;
using testing::HasSubstr;

namespace {

constexpr const char* storage = "9999078900001234";
constexpr DATE march5 = 45'356 + (14 * 60 + 7) / 1440.0;

class ReceiptCopies : public PrinterFixture {
  protected:
    ReceiptCopies() {
        printer.DBFilePath = (folder.path() / "DB").string();
        std::filesystem::create_directory(printer.DBFilePath);
        printer.SerialNumber = storage;
    }

    Path file() const { return Path(printer.DBFilePath) / ("FS" + std::string(storage) + ".db"); }
    void keep(std::uint32_t number, int type = 1) {
        TRecDB(file()).PostReceipt({.FDNumber = number,
                                    .RecText = "ЧЕК " + std::to_string(number) + "\r\n\r\nЧай\r\n",
                                    .FiscalSign = 4'063'516'280,
                                    .RecDateTime = march5,
                                    .RecType = type,
                                    .SessionNumber = 5,
                                    .Summ = {1'005'000}},
                                   std::chrono::seconds(1));
    }

    emulator::Till till{device};
    TReceiptCopies copies{printer};
};

TEST_F(ReceiptCopies, FillTheProperties) {
    EXPECT_EQ(copies.DBFindDocument(), -40);
    EXPECT_EQ(printer.ResultCodeDescription, "Файл не найден " + file().string());
    keep(12);
    printer.DocumentNumber = 13;
    EXPECT_EQ(copies.DBFindDocument(), -41);
    EXPECT_EQ(printer.ResultCodeDescription, "Документ не найден");
    printer.DocumentNumber = 12;
    EXPECT_EQ(copies.DBFindDocument(), 0);
    EXPECT_EQ(printer.StringForPrinting, "ЧЕК 12\r\n\r\nЧай\r\n");
    EXPECT_EQ(printer.FECRDate, 45'356);
    EXPECT_EQ(storage::FiscalSignAsString(printer), "4063516280");
    EXPECT_EQ(printer.DBDocType, 1);
    EXPECT_EQ(printer.SessionNumber, 5);
    EXPECT_EQ(printer.Summ1, Currency{1'005'000});
}

TEST_F(ReceiptCopies, AreThoseOfTheStorageInTheRegister) {
    device.answer("FF 02", "FF 02 00 39 39 39 39 30 37 38 39 30 30 30 30 31 32 33 34");
    keep(12);
    ASSERT_EQ(printer.ReadSerialNumber(), 0);
    for (const std::string& number :
         {printer.SerialNumber, std::string(), std::string("00001234"), std::string("../DB"),
          std::string("5>h\"B/x")}) {  // of an item
        SCOPED_TRACE(number);
        printer.SerialNumber = number;
        printer.DocumentNumber = 12;
        EXPECT_EQ(copies.DBFindDocument(), 0) << printer.ResultCodeDescription;
        EXPECT_EQ(printer.SerialNumber, storage);
    }
}

// As people paste it, and as it comes out of a buffer.
TEST_F(ReceiptCopies, AreThoseOfTheStorageThatIsNamed) {
    keep(12);
    for (const std::string& number :
         {std::string("9999078900001234 "), std::string("9999 0789 0000 1234"),
          std::string("ФН9999078900001234"), storage + std::string("\0007", 2)}) {
        SCOPED_TRACE(number);
        printer.SerialNumber = number;
        printer.DocumentNumber = 12;
        EXPECT_EQ(copies.DBFindDocument(), 0) << printer.ResultCodeDescription;
        EXPECT_EQ(printer.SerialNumber, storage);
    }
}

TEST_F(ReceiptCopies, ArePrintedWithTheCodeOfTheirStorage) {
    keep(12);
    printer.DocumentNumber = 12;
    EXPECT_EQ(copies.DBPrintDocument(), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(printer.BarCode,
              "t=20240305T1407&s=100.50&fn=9999078900001234&i=12&fp=4063516280&n=1");
    EXPECT_THAT(till.tape(), HasSubstr("ЧЕК 12\n\nЧай\n"));
    EXPECT_EQ(printer.DocumentNumber, 12);
    EXPECT_EQ(printer.SerialNumber, storage);
    const auto commands = sent();
    const auto code = std::ranges::find_if(
        commands, [](const std::string& command) { return command.starts_with("DD"); });
    ASSERT_NE(code, commands.end());
    EXPECT_THAT(*code, HasSubstr("DD 1E 00 00 00 00 00 74 3D 32"));
    EXPECT_EQ(code[1], "DD 1E 00 00 00 00 01 6E 3D 31");
    EXPECT_EQ(code[2], "DE 1E 00 00 00 03 43 00 00 00 00 05 00 02 01");

    const std::pair<int, const char*> operations[] = {{2, "&n=3"}, {3, "&n=2"}, {103, "&n=2"}};
    for (std::uint32_t number = 20; const auto& [type, code] : operations) {
        keep(++number, type);
        printer.DocumentNumber = static_cast<std::int32_t>(number);
        EXPECT_EQ(copies.DBPrintDocument(), 0);
        EXPECT_THAT(printer.BarCode, testing::EndsWith(code)) << type;
    }
    sent();

    keep(13, 5);
    printer.DocumentNumber = 13;
    EXPECT_EQ(copies.DBPrintDocument(), 0);
    for (const std::string& command : sent()) EXPECT_FALSE(command.starts_with("DE")) << command;
}

TEST_F(ReceiptCopies, AreAllPrintedHoweverSlowThePrinter) {
    keep(12);
    till.printingTakes(12);
    printer.WaitForPrintingDelay = 1;
    printer.DocumentNumber = 12;
    EXPECT_EQ(copies.DBPrintDocument(), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(till.tape(), HasSubstr("ЧЕК 12\n\nЧай\n"));
}

// The copy has the sum before the receipt's discount.
TEST_F(ReceiptCopies, HaveTheSumInTheirCodeThatTheTaxOfficeKnows) {
    keep(12);
    device.answer("FF 0A 1E 00 00 00 0C",
                  "FF 0A 00 03 00 18 03 05 0E 07 0C 00 00 00 78 56 34 F2 01 4B 25 00 00 00");
    printer.DocumentNumber = 12;
    EXPECT_EQ(copies.DBPrintDocument(), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(printer.BarCode, HasSubstr("&s=95.47&"));
    device.answer("FF 0A 1E 00 00 00 0C",
                  "FF 0A 00 03 00 18 03 05 0E 07 0C 00 00 00 11 22 33 44 01 4B 25 00 00 00");
    printer.DocumentNumber = 12;
    EXPECT_EQ(copies.DBPrintDocument(), 0);
    EXPECT_THAT(printer.BarCode, HasSubstr("&s=100.50&")) << "that document is another";
}

TEST_F(ReceiptCopies, OfAShiftFollowEachOther) {
    keep(12);
    keep(13, 14);
    printer.SessionNumber = 5;
    EXPECT_EQ(copies.DBQueryDocumentsInSession(), 0);
    EXPECT_EQ(copies.DBGetNextDocument(), 0);
    EXPECT_EQ(printer.DocumentNumber, 12);
    EXPECT_EQ(copies.DBPrintNextDocument(), 0);
    EXPECT_EQ(printer.StringForPrinting, "ЧЕК 13\r\n\r\nЧай\r\n");
    EXPECT_THAT(till.tape(), HasSubstr("ЧЕК 13\n"));
    EXPECT_EQ(copies.DBGetNextDocument(), -41);
}

}  // namespace
