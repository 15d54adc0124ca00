/*
 * Checks the classic receipt commands, first byte for byte against canned answers, then against an
 * emulated till that counts the money itself. A test sets properties, calls a function from sales
 * and compares the result code, the frames and the properties filled from the answer. Those
 * properties live in one printer object, so a value written by one call, such as the subtotal put
 * into Summ1, is what a later call would send. sent() empties the log as it returns it, which
 * makes its place among the calls matter.
 */
#include <cmath>

#include "commands/PrinterFixture.h"
#include "commands/sales/Sales.h"
#include "commands/shifts/Shifts.h"
#include "emulator/till/Till.h"

using namespace talvex;
using emulator::zeros;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

const std::string bread = "D5 EB E5 E1";

// Gives the commands used below a successful answer: the code, 00 for no error, then 1E for
// operator 30. Amounts in the answers are 1000 kopecks, E8 03, so 10.00 is what comes back as
// change or subtotal. The final sent() removes the traffic of connecting.
class Receipts : public PrinterFixture {
  protected:
    Receipts() {
        for (const char* code :
             {"80", "81", "82", "83", "84", "86", "87", "88", "8A", "8B", "8C", "8D", "8F", "B0"})
            device.answer(code, std::string(code) + " 00 1E");
        device.answer("28", "28 00 1E");
        device.answer("50", "50 00 1E 07 00");
        device.answer("51", "51 00 1E 08 00");
        for (const char* code : {"85", "89", "8E"})
            device.answer(code, std::string(code) + " 00 1E E8 03 00 00 00");
        device.answer("CC", "CC 00 1E E8 03 00 00 00 31 32");
        device.answer("26", "26 00 80 01 0C 18 01");  // 384 points, 12 for a character
        printer.RequestErrorDescription = false;
        printer.Connect();
        sent();
        printer.Quantity = 1;
        printer.Price = {100'000};
        printer.Department = 1;
        printer.StringForPrinting = "Хлеб";
    }

    const std::string P = " 1E 00 00 00";
};

TEST_F(Receipts, WaresAreKnownByTheirCode) {
    device.answer("4A", "4A 00 1E");
    device.answer("4B", "4B 00 1E E8 03 00 00 00 02 01 00 00 00 " + bread + zeros(50));
    printer.WareCode = 7;
    // Emptied so that the name can come back from ReadWare alone. That answer also sets Tax1 to 1,
    // which the sale then sends.
    printer.StringForPrinting.clear();
    EXPECT_EQ(sales::UpdateWare(printer), 0);
    EXPECT_EQ(sales::ReadWare(printer), 0);
    EXPECT_EQ(printer.StringForPrinting, "Хлеб");
    printer.UseWareCode = true;
    printer.KnownModel().SetCapVarnok(true);
    // A sale by ware code sends FF for the department and the code as four digits of text, "0007",
    // in a field of 40 bytes. Four digits are also why 10'000 is refused.
    EXPECT_EQ(sales::Sale2(printer), 0);
    printer.WareCode = 10'000;
    EXPECT_EQ(sales::Sale2(printer), -9);
    EXPECT_EQ(sales::ReadWare(printer), -9);
    EXPECT_THAT(sent(),
                ElementsAre("4A" + P + " 07 00 E8 03 00 00 00 01 00 00 00 00", "4B" + P + " 07 00",
                            "80" + P +
                                " E8 03 00 00 00 E8 03 00 00 00 FF 01 00 00 00 30 30 "
                                "30 37" +
                                zeros(36)));
}

TEST_F(Receipts, OperationsAsBytes) {
    // Both values lie halfway and are rounded up: 500.5 thousandths become 501, or F5 01, and
    // 100.5 kopecks become 101, or 65.
    printer.Quantity = 0.5005;
    printer.Price = {10'050};
    printer.Tax1 = 1, printer.Tax2 = 2, printer.Tax3 = 3, printer.Tax4 = 4;
    // 100.00 is 10000, or 10 27, and 0.02 is 2. The 49 in Summ4 is less than half a kopeck and
    // goes out as zero, though the property keeps it, as SumAsString shows at the end.
    printer.Summ1 = {1'000'000}, printer.Summ2 = {200}, printer.Summ4 = {49};
    printer.Summ16 = {300};
    // Sent in hundredths of a percent as a signed 16-bit number: -250 is 0xFF06, or 06 FF.
    printer.DiscountOnCheck = -2.5;
    printer.CheckType = 2, printer.DrawerNumber = 1;
    const std::string item = " F5 01 00 00 00 65 00 00 00 00 01 01 02 03 04 " + bread + zeros(36);
    const std::string hundred = " 10 27 00 00 00";
    const std::string taxesAndText = " 01 02 03 04 " + bread + zeros(36);
    const std::string fourSums = hundred + " 02 00 00 00 00" + zeros(10);
    const std::string closing = " 06 FF" + taxesAndText;
    // The subtotal has to stay last: its answer overwrites Summ1, which the rows above send as
    // 100.00. CashOutcome comes after CashIncome, so the document number left at the end is 8 and
    // not 7.
    const std::pair<CommandCall, std::string> cases[] = {
        {&sales::OpenCheck, "8D" + P + " 02"},
        {&sales::Sale, "80" + P + item},
        {&sales::Buy, "81" + P + item},
        {&sales::ReturnSale, "82" + P + item},
        {&sales::ReturnBuy, "83" + P + item},
        {&sales::Storno, "84" + P + item},
        {&sales::Discount, "86" + P + hundred + taxesAndText},
        {&sales::Charge, "87" + P + hundred + taxesAndText},
        {&sales::StornoDiscount, "8A" + P + hundred + taxesAndText},
        {&sales::StornoCharge, "8B" + P + hundred + taxesAndText},
        {&sales::CloseCheck, "85" + P + fourSums + closing},
        {&sales::CloseCheckWithKPK, "CC" + P + fourSums + closing},
        {&sales::CloseCheckEx, "8E" + P + fourSums + zeros(55) + " 03 00 00 00 00" + closing},
        {&sales::CashIncome, "50" + P + hundred},
        {&sales::CashOutcome, "51" + P + hundred},
        {&sales::OpenDrawer, "28" + P + " 01"},
        {&sales::CancelCheck, "88" + P},
        {&TFiscalPrinter::ContinuePrint, "B0" + P},
        {&TFiscalPrinter::PrintWithPassword<0x8C>, "8C" + P},
        {&sales::CheckSubTotal, "89" + P},
    };
    for (const auto& [method, bytes] : cases) {
        EXPECT_EQ(method(printer), 0) << bytes << ": " << printer.ResultCodeDescription;
        EXPECT_THAT(sent(), ElementsAre(bytes));
    }
    EXPECT_EQ(printer.Change, Currency{100'000});
    EXPECT_EQ(printer.Summ1, Currency{100'000}) << "the subtotal";
    EXPECT_EQ(printer.KPKStr, "12");
    EXPECT_EQ(printer.DocumentNumber, 8);
    EXPECT_EQ(sales::SumAsString<&TFiscalPrinter::Summ1>(printer), "10");
    EXPECT_EQ(sales::SumAsString<&TFiscalPrinter::Summ4>(printer), "0.0049");
}

TEST_F(Receipts, WhatFitsNoFieldIsNotSent) {
    // Where two properties are wrong, as in the first row, the one checked first is named. NaN is
    // refused like a negative number. A price of 900'000'000'000'000 times 199'999'999 is about
    // 1.8e23, far beyond 64 bits, and has to end as a refusal of Price, not as a wrapped sum.
    const struct {
        CommandCall method;
        std::function<void()> spoil;
        const char* name;
    } cases[] = {
        {&sales::Sale, [&] { printer.Quantity = -1, printer.Department = 300; }, "Quantity"},
        {&sales::Sale, [&] { printer.Quantity = std::nan(""); }, "Quantity"},
        {&sales::SaleEx, [&] { printer.Quantity = 200'000'000.0001; }, "Quantity"},
        {&sales::SaleEx,
         [&] {
             printer.Price = {900'000'000'000'000};
             printer.Quantity = 199'999'999;
         },
         "Price"},
        {&sales::Buy, [&] { printer.Department = 300; }, "Department"},
        {&sales::Storno, [&] { printer.Price = {std::numeric_limits<std::int64_t>::max()}; },
         "Price"},
        {&sales::Discount, [&] { printer.Tax4 = -1; }, "Tax4"},
        {&sales::CashIncome, [&] { printer.Summ1 = {-100}; }, "Summ1"},
        {&sales::CloseCheck, [&] { printer.DiscountOnCheck = 100.01; }, "DiscountOnCheck"},
        {&sales::CloseCheckEx, [&] { printer.Summ16 = {200'000'000'000'000}; }, "Summ16"},
        {&sales::ExcisableOperation, [&] { printer.OperationType = 4; }, "OperationType"},
    };
    TDriverState good;
    good.Assign(printer);
    for (const auto& [method, spoil, name] : cases) {
        printer.Assign(good);
        printer.Summ16 = {};
        spoil();
        EXPECT_EQ(method(printer), -9) << name;
        EXPECT_EQ(printer.ResultCodeDescription,
                  "Неверное значение свойства " + std::string(name) + ".");
    }
    // Asking for the font with 26 is allowed, because the Ex functions need the line width; no
    // sale or closing may appear.
    for (const std::string& command : sent()) EXPECT_THAT(command, StartsWith("26 "));
}

TEST_F(Receipts, LongTextGivesWay) {
    for (int i = 0; i < 300; ++i) printer.StringForPrinting += "я";
    // Gives the length in bytes of the last command: n bytes are logged as 3n - 1 characters.
    const auto sizeOf = [this](CommandCall method) {
        EXPECT_EQ(method(printer), 0) << printer.ResultCodeDescription;
        return (sent().back().size() + 1) / 3;
    };
    EXPECT_EQ(sizeOf(&sales::Sale), 253u);
    EXPECT_EQ(sizeOf(&sales::CloseCheckEx), 253u);
    printer.BarCode = "";
    EXPECT_EQ(sizeOf(&sales::ExcisableOperation), 17u + 213);
    // The text yields to the bar code: 17 bytes of fields and 80 of bar code leave 156 for the
    // text in a command of 253.
    printer.BarCode = std::string(80, '7');
    EXPECT_EQ(sizeOf(&sales::ExcisableOperation), 253u) << "the bar code is whole";
    printer.ItemNameLength = 4;
    // Twenty bytes of fields, then the name cut to four characters and filled up with zeros to 40.
    EXPECT_EQ(sizeOf(&sales::Sale), 20u + 40);
    EXPECT_EQ(printer.StringForPrinting, "Хлеб") << "and stays cut";
    printer.ItemNameLength = 0;
    printer.FModel = 1;
    printer.StringForPrinting = std::string(50, 'a');
    EXPECT_EQ(sizeOf(&sales::Sale), 20u + 40);
}

TEST_F(Receipts, ExciseCarriesTheBarCodeBehindTheText) {
    // The bar code starts after the full 40 bytes of text and has no closing zero; its last letter
    // becomes the single byte C6.
    printer.OperationType = 17, printer.ExciseCode = 5, printer.BarCode = "46Ж";
    EXPECT_EQ(sales::ExcisableOperation(printer), 0);
    EXPECT_THAT(sent(), ElementsAre("8F" + P + " 11 05 01 E8 03 00 00 00 00 00 00 00 " + bread +
                                    zeros(36) + " 34 36 C6"));
}

TEST_F(Receipts, ExactPriceSellsOnePieceAndShowsTheCalculation) {
    // 2.5 pieces at 10.00 are sold as one piece at 25.00: quantity 1000, E8 03, and price 2500, C4
    // 09. The true figures go into the text as "2.500000 X 10.00", 16 characters, pushed right by
    // 12 spaces to fill the line of 32. The caller's properties are the same afterwards.
    printer.Quantity = 2.5;
    EXPECT_EQ(sales::SaleEx(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(sent(),
                ElementsAre("26" + P + " 01",
                            "80" + P + " E8 03 00 00 00 C4 09 00 00 00 01 00 00 00 00 " + bread +
                                " 20 20 20 20 20 20 20 20 20 20 20 20 "
                                "32 2E 35 30 30 30 30 30 20 58 20 "
                                "31 30 2E 30 30" +
                                zeros(8)));
    EXPECT_EQ(printer.Quantity, 2.5);
    EXPECT_EQ(printer.Price, Currency{100'000});
    EXPECT_EQ(printer.StringForPrinting, "Хлеб");

    // The name is cut to two letters, but the calculation behind it stays whole. A refused command
    // has to restore the properties too.
    printer.ItemNameLength = 2;
    device.answer("84", "84 45");
    EXPECT_EQ(sales::StornoEx(printer), 0x45);
    EXPECT_THAT(sent().back(), AllOf(HasSubstr(" D5 EB 20 20"), HasSubstr(" 31 30 2E 30 30 00")))
        << "the length is that of the name alone";
    EXPECT_EQ(printer.ItemNameLength, 2);
    EXPECT_EQ(printer.StringForPrinting, "Хлеб");
    EXPECT_EQ(printer.Quantity, 2.5);
}

TEST_F(Receipts, ExactPriceIsWholeWhereTheRegisterCountsRoubles) {
    device.answer("11",
                  "11 00 1E 31 30 26 02 01 02 17 01 05 00 C3 03 04 00 00 31 30 01 00 01 02 17 19 "
                  "0C 1A 0C 00 00 01 4E 61 BC 00 07 00 00 08 01 05 00 00 00 00 00 00");
    // Makes the next call connect again and read the new answer to command 11. After that the
    // 25.00 goes out as 25, or 19, and the text shows the price without kopecks.
    printer.Disconnect();
    printer.Quantity = 2.5;
    EXPECT_EQ(sales::SaleEx(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(sent().back(), AllOf(StartsWith("80" + P + " E8 03 00 00 00 19 00 00 00 00 01 "),
                                     HasSubstr(" 30 20 58 20 31 30 00")))
        << "X 10";
}

TEST_F(Receipts, NarrowLineHasRoomForTheCalculationOnly) {
    // 0x78 is 120 points, at 12 for a character. The calculation is longer than that, so the name
    // is dropped and the text starts with a space and the quantity.
    device.answer("26", "26 00 78 00 0C 18 01");  // 10 characters
    EXPECT_EQ(sales::BuyEx(printer), 0);
    EXPECT_THAT(sent().back(), HasSubstr(" 00 00 00 00 20 31 2E 30 30 30 30 30 30 20 58 20 31 30"));
    device.answer("26", "26 37");
    // Forgets the width, so that it is asked for again and the error 0x37 stops the sale before 82
    // is sent.
    printer.Disconnect();
    EXPECT_EQ(sales::ReturnSaleEx(printer), 0x37) << "whose width is unknown";
    EXPECT_EQ(device.executed("82"), 0);
}

TEST_F(Receipts, SalesThatNobodyCanMakeAreNotMadeInAnotherWay) {
    printer.MobilePayEnabled = true;
    // The department of the sale is now the one set for mobile payment. The sale is refused with
    // -12 and not sent as an ordinary one; any other department would sell as usual, like 2 below.
    printer.PayDepartment = 1;
    EXPECT_EQ(sales::Sale(printer), -12);
    printer.Department = 2;
    EXPECT_EQ(sales::Sale(printer), 0);
    printer.UseWareCode = true;
    EXPECT_EQ(sales::Storno(printer), 0) << "this model has no wares";
    EXPECT_EQ(device.executed("80"), 1);
    EXPECT_EQ(device.executed("84"), 1);
}

TEST_F(Receipts, RegisteredStaysRegisteredWhenTheServerCannotNoteIt) {
    EXPECT_EQ(sales::Sale(printer), 0);
    printer.ServerDisconnect();
    printer.ConnectionType = 1;  // a server that cannot be reached
    // The two calls play the start and the end of a receipt with no server to note them. Result
    // code 0 has to survive, since the register has done its part.
    printer.beginReceipt(0);
    printer.endReceipt(ReceiptEnd::Closed, 0);
    EXPECT_EQ(printer.ResultCode, 0);
    EXPECT_EQ(printer.ResultCodeDescription, "Ошибок нет");
}

TEST_F(Receipts, TextBlocksForMessageCodes) {
    for (const char* code : {"D8", "D9"}) device.answer(code, std::string(code) + " 00 1E");
    device.answer("DA", "DA 00 1E 04 03 02 01");
    printer.TextBlockNumber = 7, printer.TextBlock = "аб";
    EXPECT_EQ(printer.WithPassword<0xD8>(), 0);
    EXPECT_EQ(sales::MasterPayAddTextBlock(printer), 0);
    EXPECT_EQ(sales::MasterPayCreateMac(printer), 0);
    EXPECT_THAT(sent(), ElementsAre("D8" + P, "D9" + P + " 07 E0 E1", "DA" + P + " 07"));
    printer.TextBlock = std::string(256, 'a');
    EXPECT_EQ(sales::MasterPayAddTextBlock(printer), -9);
    EXPECT_EQ(printer.ResultCodeDescription, "Неверное значение свойства TextBlock.");
    // The text is still too long, but the number is checked first and is the one named, together
    // with its value.
    printer.TextBlockNumber = 256;
    EXPECT_EQ(sales::MasterPayAddTextBlock(printer), -9);
    EXPECT_EQ(printer.ResultCodeDescription, "Неверное значение свойства TextBlockNumber (256).");
}

// Works against the emulated till with two pieces at 50.50. Nothing is connected here, so the
// first command has to connect and open the shift.
class ReceiptsAtTheTill : public PrinterFixture {
  protected:
    ReceiptsAtTheTill() {
        printer.AutoOpenSession = true;
        printer.StringForPrinting = "Хлеб";
        printer.Quantity = 2;
        printer.Price = {505'000};
    }

    emulator::Till till{device};
};

TEST_F(ReceiptsAtTheTill, SellsWithDiscountAndChange) {
    EXPECT_EQ(sales::Sale(printer), 0) << printer.ResultCodeDescription;
    // 0.333 of 50.50 is 16.8165, rounded to 16.82.
    printer.Quantity = 0.333;
    EXPECT_EQ(sales::SaleEx(printer), 0) << printer.ResultCodeDescription;
    printer.Summ1 = {18'200};
    EXPECT_EQ(sales::Discount(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(sales::CheckSubTotal(printer), 0);
    EXPECT_EQ(printer.Summ1, Currency{1'160'000});  // 101.00 + 16.82 - 1.82
    printer.Summ1 = {1'000'000};
    EXPECT_EQ(sales::CloseCheck(printer), 0x45) << "too little paid";
    printer.Summ1 = {2'000'000};
    // The exchange breaks off during closing, so the call reports a failure and does not repeat
    // the command: the two 85 counted below are the refused payment and this one. The mode read
    // afterwards shows that the receipt did close.
    device.misbehave("85", emulator::Fault::Cut);
    EXPECT_LT(sales::CloseCheck(printer), 0) << "nobody can know";
    EXPECT_EQ(printer.GetShortECRStatus(), 0);
    EXPECT_EQ(printer.FECRMode, 2) << "the receipt is closed";
    EXPECT_EQ(device.executed("85"), 2);
    // The 116.00 of the receipt in kopecks, not the 200.00 handed over.
    EXPECT_EQ(till.money(241), 11'600) << "in the drawer";
}

TEST_F(ReceiptsAtTheTill, AdministratorCancelsTheReceiptOfAnother) {
    // Gives operator 3 the password 4711. The receipt belongs to that operator, so password 30
    // gets 0x59 from a plain cancel. SysAdminCancelCheck gets through, leaves the row of the owner
    // in RowNumber and has 30 back in both password properties.
    till.set(2, 3, 1, "4711");
    printer.Set_Password(4711);
    EXPECT_EQ(sales::Sale(printer), 0) << printer.ResultCodeDescription;
    printer.Set_Password(30);
    EXPECT_EQ(sales::CancelCheck(printer), 0x59);
    EXPECT_EQ(sales::SysAdminCancelCheck(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(printer.FPassw, 30);
    EXPECT_EQ(printer.FPassword, 30);
    EXPECT_EQ(printer.RowNumber, 3);
    EXPECT_EQ(printer.GetShortECRStatus(), 0);
    EXPECT_EQ(printer.FECRMode, 2);
}

class Wares : public PrinterFixture {};

TEST_F(Wares, ReachTheSameMoney) {
    emulator::Till till(device, emulator::Model::Varnok);
    printer.StringForPrinting = "Чай", printer.Department = 1, printer.Tax1 = 1;
    printer.WareCode = 7, printer.Price = {105'000};
    ASSERT_EQ(sales::UpdateWare(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(sent().back(), "4A 1E 00 00 00 07 00 1A 04 00 00 00 01 01 00 00 00 D7 E0 E9");
    // Cleared so that the values checked below can come from the register alone.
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
    // If the code were cut to two bytes, ware 7 would be sold or read in its place. Both calls
    // have to refuse it before anything is sent.
    printer.WareCode = 65'543;  // 7 in its low 16 bits
    EXPECT_EQ(sales::Sale(printer), -9);
    EXPECT_EQ(printer.ResultCodeDescription, "Неверное значение свойства WareCode.");
    EXPECT_EQ(sales::ReadWare(printer), -9);
    EXPECT_EQ(printer.ResultCodeDescription, "Неверное значение свойства WareCode.");
    EXPECT_TRUE(sent().empty());
    printer.Summ1 = {210'000};
    ASSERT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
    // Two pieces at 10.50 are 2100 kopecks; the refused sales added nothing.
    EXPECT_EQ(till.money(241), 2100);
}

}  // namespace
