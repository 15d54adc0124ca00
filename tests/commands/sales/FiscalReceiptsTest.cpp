// Receipts whose documents go to the tax office: the bytes of each command, and what becomes of
// them in a till.

#include "commands/PrinterFixture.h"
#include "commands/marking/Marking.h"
#include "commands/paper/Paper.h"
#include "commands/sales/Sales.h"
#include "commands/service/Service.h"
#include "commands/shifts/Shifts.h"
#include "commands/storage/Tags.h"
#include "emulator/till/Till.h"

using namespace talvex;
using emulator::Fault;
using emulator::times;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// The password 30 as four bytes, low byte first; the leading space lets it follow a command code
// directly.
const std::string password = " 1E 00 00 00";

// Prepares a sale of 1.5 pieces at 10.50, which makes 15.75. The printer is connected first, so
// that the closing sent() can discard the traffic of connecting and a test finds its own commands
// alone.
class FiscalReceipts : public PrinterFixture {
  protected:
    FiscalReceipts() {
        printer.Connect();
        printer.CheckType = 1, printer.Quantity = 1.5, printer.Price = {105'000};
        printer.Department = 1, printer.Tax1 = 1;
        printer.PaymentTypeSign = 4, printer.PaymentItemSign = 1;
        printer.StringForPrinting = "Чай";
        sent();
    }
};

TEST_F(FiscalReceipts, ItemsCarryTheirSums) {
    for (const char* code : {"46", "0D", "44", "4B"})
        device.answer(std::string("FF ") + code, std::string("FF ") + code + " 00");
    // FF 46 takes the quantity in millionths, in six bytes: 1.5 is 1'500'000, or 0x16E360. The
    // price follows in kopecks, in five bytes.
    const std::string begin = "FF 46" + password + " 01 60 E3 16 00 00 00 1A 04 00 00 00";
    // Five FF bytes stand for a sum or a tax that the host has not given, as long as its Enabled
    // property is off.
    const std::string none = " FF FF FF FF FF", end = " 01 01 04 01 D7 E0 E9";
    EXPECT_EQ(sales::FNOperation(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(sent(), ElementsAre(begin + none + none + end));
    printer.Summ1Enabled = printer.TaxValueEnabled = true;
    printer.Summ1 = {157'500}, printer.TaxValue = {26'300};
    EXPECT_EQ(sales::FNOperation(printer), 0);
    EXPECT_THAT(sent(), ElementsAre(begin + " 27 06 00 00 00 07 01 00 00 00" + end));

    printer.DiscountValue = {10'000}, printer.ChargeValue = {20'000};
    printer.BarCode = "4607001234567", printer.DiscountName = "Скидка";
    // Here the quantity is in thousandths and five bytes long, unlike in FF 46: 1.5 is 1500, or DC
    // 05.
    const std::string discounted =
        " 01 DC 05 00 00 00 1A 04 00 00 00 64 00 00 00 00 C8 00 00 00 00";
    EXPECT_EQ(sales::FNDiscountOperation(printer), 0);
    EXPECT_EQ(sales::FNDiscountTaxOperation(printer), 0);
    EXPECT_EQ(sales::FNDiscountChargeRN(printer), 0);
    // The thirteenth digit is left off; the other twelve travel as one number, which five bytes
    // can hold up to 1'099'511'627'775.
    const std::string barCode = " 40 01 DE 43 6B";  // 460700123456
    EXPECT_THAT(sent(),
                ElementsAre("FF 0D" + password + discounted + " 01 01" + barCode +
                                " D7 E0 E9 00 D1 EA E8 E4 EA E0 00",
                            "FF 44" + password + discounted + " 07 01 00 00 00 01 01" + barCode +
                                " D7 E0 E9" + times(212, " 00"),
                            "FF 4B" + password + " 64 00 00 00 00 C8 00 00 00 00 01 D7 E0 E9"));
}

TEST_F(FiscalReceipts, TagsStandWhereTheRegisterLooksForThem) {
    device.answer("FF 46", "FF 46 00");
    device.answer("FF 4D", "FF 4D 00");
    // A unit makes FNOperation send a tag, FF 4D, besides the item. It follows the item, or goes
    // ahead of it on a model with CapVarnok.
    printer.MeasureUnit = 10;
    const auto item = testing::StartsWith("FF 46"), tag = testing::StartsWith("FF 4D");
    EXPECT_EQ(sales::FNOperation(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(sent(), ElementsAre(item, tag));
    printer.KnownModel().SetCapVarnok(true);
    EXPECT_EQ(sales::FNOperation(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(sent(), ElementsAre(tag, item));
}

// From another program, say, while this one goes on with its connection.
TEST_F(FiscalReceipts, RegisterMayBeToldToCountWholeRoubles) {
    emulator::Till till(device);
    // A second connection changes the setting, while printer still goes by what it learned when
    // the fixture connected.
    TFiscalPrinter technician;
    technician.ConnectionType = 6;
    technician.ConnectionParams() = printer.ConnectionParams();
    technician.PointPosition = false;
    ASSERT_EQ(service::SetPointPosition(technician), 0) << technician.ResultCodeDescription;
    technician.Disconnect();

    printer.AutoOpenSession = true;
    printer.Price = {3'000'000}, printer.Quantity = 1;
    // The shift is opened after the sums are counted and before the item is sent. The call then
    // stops with -8, because a price of 30000 kopecks would be taken for 30000 roubles. The next
    // call counts afresh and sends 300, or 2C 01.
    EXPECT_EQ(sales::FNOperation(printer), -8)
        << "its sums were counted before the shift was opened";
    EXPECT_EQ(device.executed("FF 46"), 0);
    sent();
    EXPECT_EQ(sales::FNOperation(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(sent().back(),
                testing::StartsWith("FF 46" + password + " 01 40 42 0F 00 00 00 2C 01 00 00 00"));
}

TEST_F(FiscalReceipts, TaxGroupsAreBits) {
    device.answer("FF 4B", "FF 4B 00");
    // A group becomes a mask: 5 is bit 4, or 10, and 6 is bit 5, or 20, while 7 sets two bits, 81.
    // Both 0 and 64 give an empty mask without an error.
    const std::pair<int, std::string> cases[] = {{0, "00"},  {5, "10"},  {6, "20"},  {7, "81"},
                                                 {10, "88"}, {11, "CB"}, {63, "FF"}, {64, "00"}};
    printer.StringForPrinting.clear();
    for (const auto& [group, bits] : cases) {
        printer.Tax1 = group;
        EXPECT_EQ(sales::FNDiscountChargeRN(printer), 0);
        EXPECT_THAT(sent(), ElementsAre("FF 4B" + password + times(10, " 00") + " " + bits));
    }
}

TEST_F(FiscalReceipts, LongTextsGiveWay) {
    for (const char* code : {"46", "0D", "45"})
        device.answer(std::string("FF ") + code, std::string("FF ") + code + " 00");
    for (int i = 0; i < 300; ++i) printer.StringForPrinting += "я";
    printer.DiscountName = "Скидка";
    sales::FNOperation(printer);
    sales::FNDiscountOperation(printer);
    sales::FNCloseCheckEx(printer);
    const auto commands = sent();
    // A logged command of n bytes has 3n - 1 characters, two digits for a byte and spaces between,
    // hence (size + 1) / 3. In the sums on the right the first number is the part before the text,
    // the second the room left for the text.
    EXPECT_EQ((commands[0].size() + 1) / 3, 32u + 128);
    EXPECT_EQ((commands[1].size() + 1) / 3, 253u) << "what the frame carries";
    EXPECT_EQ((commands[2].size() + 1) / 3, 118u + 64);
    printer.ItemNameLength = 10;
    sales::FNOperation(printer);
    EXPECT_EQ((sent()[0].size() + 1) / 3, 32u + 10);
}

TEST_F(FiscalReceipts, NothingIsSentWhenAValueDoesNotFit) {
    // Several rows lie just past a limit: 256 is one more than a byte holds, and fourteen digits
    // are one too many for a bar code. The Summ16 of 110'000'000'000 roubles is ten times what
    // five bytes of kopecks can carry. With Numerator "1" accepted, the complaint moves on to
    // Denominator.
    const struct {
        std::function<void()> spoil;
        CommandCall member;
        std::string property;
    } cases[] = {
        {[&] { printer.Quantity = -1; }, &sales::FNOperation, "Quantity"},
        {[&] { printer.Price = {-1'0000}; }, &sales::FNOperation, "Price"},
        {[&] { printer.Tax1 = 256; }, &sales::FNOperation, "Tax1"},
        {[&] { printer.MeasureUnit = 256; }, &sales::FNOperation, "MeasureUnit"},
        {[&] { printer.DivisionalQuantity = true, printer.Numerator = "1/2"; }, &sales::FNOperation,
         "Numerator"},
        {[&] { printer.DivisionalQuantity = true, printer.Numerator = "1"; }, &sales::FNOperation,
         "Denominator"},
        {[&] { printer.BarCode = "46070012345678"; }, &sales::FNDiscountOperation, "BarCode"},
        {[&] { printer.Summ3 = {-1'0000}; }, &sales::FNBuildCorrectionReceipt2, "Summ3"},
        {[&] { printer.Summ16 = {110'000'000'000'0000}; }, &sales::FNCloseCheckEx, "Summ16"},
        {[&] { printer.RoundingSumm = 256; }, &sales::FNCloseCheckEx, "RoundingSumm"},
        {[&] { printer.DiscountOnCheck = 100.01; }, &sales::CloseCheckBel, "DiscountOnCheck"},
    };
    // A sale may now open a shift first, so an empty log also proves that values are checked
    // before that happens.
    printer.AutoOpenSession = true;
    for (const auto& [spoil, member, property] : cases) {
        // Copies the TDriverState part of printer alone; the cast at the end of the loop puts it
        // back, so that one row's bad value does not reach the next.
        const TDriverState good = printer;
        spoil();
        EXPECT_EQ(member(printer), -9);
        EXPECT_EQ(printer.ResultCodeDescription, "Неверное значение свойства " + property + ".");
        EXPECT_THAT(sent(), IsEmpty()) << property;
        static_cast<TDriverState&>(printer) = good;
    }
    printer.BarCode = "milk";
    EXPECT_EQ(sales::FNDiscountOperation(printer), -8);
    EXPECT_THAT(sent(), IsEmpty());
}

TEST_F(FiscalReceipts, ClosingIsDoneWhateverThePrinterDoes) {
    // The answer holds 500 kopecks of change, document 12 and the fiscal sign 0xF2345678, which is
    // negative when read as a signed 32-bit number.
    device.answer("FF 45", "FF 45 00 F4 01 00 00 00 0C 00 00 00 78 56 34 F2");
    // The receipt is closed by the time command 10 can fail with 4F, so that failure must not show
    // in ResultCode: a host that saw an error might close the receipt again.
    device.answer("10", "10 4F");
    printer.RequestErrorDescription = false;
    printer.StringForPrinting.clear();
    printer.Summ1 = {200'000}, printer.TaxType = 1;
    EXPECT_EQ(sales::FNCloseCheckEx(printer), 0);
    EXPECT_EQ(sent()[0], "FF 45" + password + " D0 07 00 00 00" + times(106, " 00") + " 01");
    EXPECT_EQ(printer.Change, Currency{50'000});
    EXPECT_EQ(printer.DocumentNumber, 12);
    EXPECT_EQ(printer.FiscalSign, -231451016);
    EXPECT_EQ(printer.ResultCode, 0);
    EXPECT_EQ(printer.ResultCodeDescription, "Ошибок нет");
    EXPECT_THAT(printer.GetECRInput(), testing::HasSubstr("FF 45"));
    EXPECT_EQ(printer.ConnectionTimeout, 15'000u);
}

TEST_F(FiscalReceipts, CorrectionsAndAnnulments) {
    // FF 4A, FF 77 and FF 79 differ in the run of zero bytes before the tax type: 55, 75 or 85. In
    // command 57 the discount of -5 percent is sent in hundredths, -500 or 0xFE0C, low byte first.
    const struct {
        CommandCall member;
        std::string command;
    } cases[] = {
        {&sales::FNBeginCorrectionReceipt, "FF 35" + password},
        {&sales::FNBuildCorrectionReceipt, "FF 36" + password + " 64 00 00 00 00 01"},
        {&sales::FNBuildCorrectionReceipt2,
         "FF 4A" + password + " 01 03 64 00 00 00 00" + times(55, " 00") + " 02"},
        {&sales::FNBuildCorrectionReceipt3,
         "FF 77" + password + " 01 03 64 00 00 00 00" + times(75, " 00") + " 02"},
        {&sales::FNBuildCorrectionReceipt4,
         "FF 79" + password + " 01 03 64 00 00 00 00" + times(85, " 00") + " 02"},
        {&sales::FNOpenCheckCorrection, "8D" + password + " 81"},
        {&sales::Annulment, "55" + password + " 05 00 00 00 64 00 00 00 00 00"},
        {&sales::AnnulmentRB,
         "56" + password + " 05 00 00 00 64 00 00 00 00 00" + times(18, " 00")},
        {&sales::CloseCheckBel, "57" + password + " 64 00 00 00 00" + times(25, " 00") + " 0C FE"},
    };
    printer.CorrectionType = 1, printer.CalculationSign = 3, printer.TaxType = 2;
    printer.Summ1 = {10'000}, printer.DiscountOnCheck = -5;
    for (const auto& [member, command] : cases) {
        // Codes that start with FF are two bytes long, the others one, and the answer has to
        // repeat the whole code.
        const bool isLong = command.starts_with("FF");
        const std::string code = command.substr(0, isLong ? 5 : 2);
        device.answer(code, code + " 00 07 00 05 00 00 00 78 56 34 F2");
        // The annulments send DocumentNumber, which an earlier answer may have replaced, so it is
        // set again for each row.
        printer.DocumentNumber = 5;
        EXPECT_EQ(member(printer), 0) << printer.ResultCodeDescription;
        EXPECT_EQ(sent()[0], command);
    }
    sales::FNBuildCorrectionReceipt2(printer);
    EXPECT_EQ(printer.ReceiptNumber, 7);
    EXPECT_EQ(printer.FiscalSign, -231451016);
}

// Puts an emulated till behind the device in place of canned answers, so that documents and sums
// can be compared as the register keeps them. The till is built after the base class has connected
// and before this constructor's body runs.
class FiscalTill : public FiscalReceipts {
  protected:
    FiscalTill() { printer.AutoOpenSession = true; }

    emulator::Till till{device};
};

TEST_F(FiscalTill, TagsWaitForAHangingPrinterOnlySoLong) {
    EXPECT_EQ(shifts::SafeOpenSession(printer), 0);
    till.printingTakes(emulator::Till::forever);
    // The tag waits for the printer, which here would take forever; this limit makes the call end
    // with 0x50 instead.
    printer.longestWait = std::chrono::milliseconds(20);
    printer.MeasureUnit = 10;
    EXPECT_EQ(sales::FNOperation(printer), 0x50);
}

TEST_F(FiscalTill, WhatMakesADocumentWaitsForThePrinter) {
    using Printer = TFiscalPrinter;
    // One piece at 1.00, so that the Summ1 of 10'000 set in the loop pays for the receipt exactly.
    const auto sell = [](Printer& p) {
        p.CheckType = 1, p.Price = {10'000}, p.Quantity = 1;
        return sales::Sale(p);
    };
    // The Z report stands last because it closes the shift that the other rows work in.
    const struct {
        const char* name;
        CommandCall member;
        bool closesReceipt;
    } cases[] = {{"cash", &sales::CashIncome, false},
                 {"closing", &sales::CloseCheck, true},
                 {"detailed closing", &sales::CloseCheckEx, true},
                 {"fiscal closing", &sales::FNCloseCheckEx, true},
                 {"X report", &Printer::PrintWithPassword<0x40>, false},
                 {"Z report", &shifts::PrintReportWithCleaning, false}};
    EXPECT_EQ(shifts::SafeOpenSession(printer), 0);
    till.printingTakes(2);
    printer.WaitForPrintingDelay = 1;
    for (const auto& [name, member, closesReceipt] : cases) {
        EXPECT_EQ(closesReceipt ? sell(printer) : 0, 0) << name;
        // The sale has to be printed before the line below is accepted. That line then keeps the
        // printer busy, so member itself must do the waiting.
        printer.letPrinterFinish();
        printer.Summ1 = {10'000};
        printer.StringForPrinting = "Спасибо";
        EXPECT_EQ(paper::PrintOneString(printer), 0) << name;
        EXPECT_EQ(member(printer), 0) << name << ": " << printer.ResultCodeDescription;
    }
}

TEST_F(FiscalTill, RefusedTagDoesNotHideThatTheItemIsSold) {
    printer.MeasureUnit = 10;
    // The till takes the item and refuses the tag with its unit. The refusal is returned, but its
    // description starts by saying that the item is already in the receipt, lest the cashier sell
    // it twice.
    till.refuseTag(2108);
    EXPECT_EQ(sales::FNOperation(printer), 0x33);
    EXPECT_THAT(printer.ResultCodeDescription, testing::StartsWith("Товар уже в чеке. "));
    EXPECT_EQ(device.executed("FF 46"), 1);
    // 6B is 107, and the last argument makes this answer good for one use. The code is replaced by
    // -34, since the item must not be sent again.
    device.answer("FF 4D", "FF 4D 6B", 1);
    EXPECT_EQ(sales::FNOperation(printer), -34) << "after 107 the host would repeat it";

    printer.MeasureUnit = 0;
    printer.BarCode = "0123456789012", printer.UserAttributeValue = "mdlp7/";
    for (const char* step : {"FF 4D", "FF 67"}) {
        device.answer(step, std::string(step) + " 33", 1);
        EXPECT_EQ(marking::SellMedicine(printer), 0x33) << step;
        EXPECT_THAT(printer.ResultCodeDescription, testing::StartsWith("Товар уже в чеке. "))
            << step;
    }
    // Two calls of FNOperation and two of SellMedicine: no item went out twice.
    EXPECT_EQ(device.executed("FF 46"), 4);
}

TEST_F(FiscalTill, WhatWasBegunForOneCustomerEndsWithTheReceipt) {
    // Leaves an open receipt and a tag 1084, with 1085 inside it, that is composed but not yet
    // sent.
    const auto begin = [this] {
        sales::FNOperation(printer);
        printer.TagNumber = 1084;
        storage::FNBeginSTLVTag(printer);
        printer.TagNumber = 1085, printer.TagType = 7, printer.TagValueStr = "Анна";
        EXPECT_EQ(storage::FNAddTag(printer), 0);
    };
    printer.Summ1 = {200'000}, printer.TaxType = 1;
    // Whichever way the receipt ends, the unsent tag has to go with it, or it would turn up in the
    // next customer's receipt.
    const std::function<void()> ends[] = {
        [this] { EXPECT_EQ(sales::CancelCheck(printer), 0); },
        [this] { EXPECT_EQ(sales::FNCloseCheckEx(printer), 0) << printer.ResultCodeDescription; },
        [this] { EXPECT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription; },
        [this] { printer.Disconnect(), sales::CancelCheck(printer); },
    };
    for (const auto& end : ends) {
        begin();
        end();
        EXPECT_EQ(storage::FNSendSTLVTag(printer), -8) << "there is nothing to send";
    }

    begin();
    // A refused cancel leaves the receipt open, so the tag is kept, even through the idle
    // disconnect that follows.
    device.answer("88", "88 4F");
    EXPECT_EQ(sales::CancelCheck(printer), 0x4F);
    printer.DisconnectOnIdle = true, printer.DisconnectOnIdleTimeout = 30;
    printer.GetShortECRStatus();
    // The connection is dropped by another thread. The guard is released at the end of each pass,
    // or that thread could not take the lock.
    for (bool connected = true; connected;) {
        const std::lock_guard guard(printer.CallLock());
        connected = printer.FConnected;
    }
    printer.DisconnectOnIdle = false;
    EXPECT_EQ(printer.Connect(), 0);
    EXPECT_EQ(storage::FNSendSTLVTag(printer), 0) << "the receipt is still open";
}

TEST_F(FiscalTill, EachTagStandsWithItsItem) {
    till.printingTakes(2);
    EXPECT_EQ(sales::FNOperation(printer), 0);
    printer.StringForPrinting = "Таблетки", printer.Price = {100'000};
    // Quantity is still 1.5, yet the receipt shows one piece and the fraction 1/3 in tags 1293 and
    // 1294.
    printer.DivisionalQuantity = true, printer.Numerator = "1", printer.Denominator = "3";
    printer.Summ1Enabled = true, printer.Summ1 = {100'000};
    printer.MeasureUnit = 10;
    EXPECT_EQ(sales::FNOperation(printer), 0) << "the tags come while the item is printed";
    printer.TagNumber = 1191, printer.TagType = 7, printer.TagValueStr = "№ 5";
    EXPECT_EQ(storage::FNSendTagOperation(printer), 0) << printer.ResultCodeDescription;
    printer.CustomerEmail = "a@b.ru";
    EXPECT_EQ(storage::FNSendCustomerEmail(printer), 0);
    printer.Summ1 = {300'000}, printer.TaxType = 1;
    // The receipt gets closed but the answer is lost. The call still has to report success, change
    // and fiscal sign, and the count of three documents shows that nothing was closed twice.
    device.misbehave("FF 45", Fault::LoseAnswer);
    EXPECT_EQ(sales::FNCloseCheckEx(printer), 0) << printer.ResultCodeDescription;
    // 15.75 and 10.00 make 25.75, and 30.00 was paid.
    EXPECT_EQ(printer.Change, Currency{42'500});

    const emulator::Document receipt = till.documents().back();
    EXPECT_EQ(till.documents().size(), 3u) << "registration, shift, receipt";
    EXPECT_EQ(static_cast<std::uint32_t>(printer.FiscalSign), receipt.sign);
    EXPECT_EQ(receipt.content.part(1008).text(), "a@b.ru");
    const auto items = receipt.content.all(1059);
    ASSERT_EQ(items.size(), 2u);
    EXPECT_EQ(items[0].part(1023).text(), "1.5");
    EXPECT_EQ(items[0].part(2108).number, 0);
    EXPECT_EQ(items[1].part(1023).text(), "1");
    EXPECT_EQ(items[1].part(2108).whole(), 10);
    EXPECT_EQ(items[1].part(1293).whole(), 1);
    EXPECT_EQ(items[1].part(1294).whole(), 3);
    EXPECT_EQ(items[1].part(1191).text(), "№ 5");
    EXPECT_EQ(receipt.content.part(1020).whole(), 2575);
}

}  // namespace
