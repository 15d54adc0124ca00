// What a guard sees beside the picture of the till, in each of the three protocols.

#include "commands/paper/Paper.h"
#include "plugins/ExportFixture.h"

using namespace talvex;
using emulator::Fault;
using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

// Runs sales on the emulated till and reads what the plugin sends to the receiver. CashProtocol
// chooses the form: 0 gives frames of version 1.31, 1 gives printed lines, 2 gives frames of
// version 211. Frames are taken in order and stay until taken, so each test first removes those it
// does not care about. Most checks follow the plugin's memory between commands: who the cashier
// is, whether a receipt has begun and what its total is.
class ReceiptExport : public ExportFixture {
  protected:
    // The events that the next frames tell of, and nothing after them.
    std::vector<int> events(std::size_t count) {
        std::vector<int> events;
        for (const std::string& frame : receiver.frames(count)) {
            // The event follows #CREP; at 6 or, in version 211, #CREP;211; at 10. std::stoi stops
            // at the next semicolon. Whatever is not such a frame counts as 0.
            const std::size_t at = frame.find(";211;") == std::string::npos ? 6 : 10;
            events.push_back(frame.starts_with("#CREP;") ? std::stoi(frame.substr(at)) : 0);
        }
        EXPECT_TRUE(receiver.isQuiet());
        return events;
    }

    // Without OpenCheck the sale itself begins the receipt.
    void sell() {
        prepareItem();
        EXPECT_EQ(sales::Sale(printer), 0);
    }
    void sellInOneReceipt() {
        EXPECT_EQ(sales::OpenCheck(printer), 0);
        sell();
        EXPECT_EQ(pay(150), 0);
    }
};

TEST_F(ReceiptExport, CashControl) {
    sellInOneReceipt();
    const std::string header = ";\"KELMOR\";4;;00001234;31032024090507;1;\"Иванова\";1";
    // The fixture sets the document counter to 41, so this receipt is 42.
    const std::string document = header + ";1;42;";
    EXPECT_THAT(
        receiver.frames(8),
        ElementsAre(
            StartsWith("#CREP;1001" + header + ";0*"), StartsWith("#CREP;2000" + document + ";0*"),
            "#CREP;2002" + document + "-1;;;\"Шоколад\";50.25;2.000;100.50;0.00;;;;;0.00;0*31",
            "#CREP;2018" + document + "100.50;0.00;0*2E",
            "#CREP;2024" + document + "100.50;0.00;1;;;150.00;49.50;0*17",
            StartsWith("#CREP;2022" + document + "1;100.50;0.00;;;;0*"),
            StartsWith("#CREP;2025" + document + "1;;;0*"),
            StartsWith("#CREP;2001" + document + "\"\";0*")));
}

TEST_F(ReceiptExport, CashControl211) {
    param().CashProtocol = 2;
    sellInOneReceipt();
    // Here 2022 comes before 2024; in version 1.31 it is the other way round.
    EXPECT_THAT(events(8), ElementsAre(1001, 2000, 2002, 2018, 2022, 2024, 2025, 2001));
    prepareItem();
    sales::ReturnSale(printer);
    EXPECT_EQ(receiver.frames(2).back(),
              "#CREP;211;2002;\"KELMOR\";4;;00001234;31032024090507;1;Иванова;1;2;;;-1;;;Шоколад;"
              "50.25;2.000;100.50;810;0.00;0;0;;0.00;0.00;0*1A");
}

TEST_F(ReceiptExport, CashControl211TellsWhatIsRefused) {
    param().CashProtocol = 2;
    device.answer("80", "80 4E");
    prepareItem();
    EXPECT_EQ(sales::Sale(printer), 0x4E);
    // 0x4E is 78, the last field of both frames. There is no 2000, as the refused sale has not
    // begun a receipt.
    EXPECT_THAT(receiver.frames(2), ElementsAre(AllOf(HasSubstr(";1001;"), HasSubstr(";78*")),
                                                AllOf(HasSubstr(";2002;"), HasSubstr(";78*"))));
    device.answer("80", "80 00 01");
    EXPECT_EQ(sales::Sale(printer), 0);
    device.answer("85", "85 45");
    EXPECT_EQ(pay(1), 0x45);
    // The cashier is known by now, so 1001 is not repeated. Of the refused closing only 2001 is
    // told, without total or payment.
    EXPECT_THAT(events(3), ElementsAre(2000, 2002, 2001));
}

TEST_F(ReceiptExport, PosControl) {
    param().CashProtocol = 1;
    // The counter of sales stands at 7, so the receipt is number 8, while its document number is
    // still 42.
    till.setOperations(148, 7);
    sellInOneReceipt();
    EXPECT_EQ(receiver.lines(11),
              "\n"
              "ККМ 00001234 ИНН 007701234567  #0042\n"
              "31.03.24 09:05               Иванова\n"
              "ПРОДАЖА                        №0008\n"
              "Шоколад\n"
              "                       2.000 X 50.25\n"
              "01                         =100.50_А\n"
              "\n"
              "ИТОГ                         =100.50\n"
              "НАЛИЧНЫМИ                    =150.00\n"
              "СДАЧА                         =49.50\n");

    param().PosControlReceiptSeparator = "* * *";
    printer.CheckType = 2;
    sales::OpenCheck(printer);
    EXPECT_THAT(receiver.lines(5), AllOf(StartsWith("\n* * *\nККМ"),
                                         HasSubstr("\nВОЗВРАТ ПРОДАЖИ                №0001\n")))
        << "as the register says once the receipt is open";
    printer.StringForPrinting = "Шоколад молочный с орехами и изюмом, 200 г";
    printer.DiscountOnCheck = 5;
    sales::ReturnSale(printer);
    // A line has 36 characters. The name has 42, so its first six are dropped and the end is kept.
    EXPECT_THAT(receiver.lines(3), StartsWith("д молочный с орехами и изюмом, 200 г\n"));
    pay(96);
    // 5 % of 100.50 is 5.025, rounded to 5.03, which leaves 95.47. The line with the sum before
    // the discount is absent from the first receipt, which had none.
    EXPECT_EQ(receiver.lines(5),
              "\n"
              "ВСЕГО                        =100.50\n"
              "СКИДКА 5.00 %                =5.03_А\n"
              "ИТОГ                          =95.47\n"
              "НАЛИЧНЫМИ                     =96.00\n");
}

TEST_F(ReceiptExport, NamesWhoeverStandsAtTheTill) {
    till.set(2, 29, 2, "Петров");
    sell();
    receiver.frames(3);
    printer.Set_Password(29);
    sales::OpenDrawer(printer);
    // A new password first signs off the old cashier with 1003, then signs on the new one with
    // 1001, and only then tells of the drawer.
    EXPECT_THAT(receiver.frames(3),
                ElementsAre(AllOf(StartsWith("#CREP;1003;"), HasSubstr(";1;\"Иванова\";1;0*")),
                            AllOf(StartsWith("#CREP;1001;"), HasSubstr(";29;\"Петров\";99;0*")),
                            AllOf(StartsWith("#CREP;3000;"), HasSubstr(";29;\"Петров\";99;"))));

    printer.Set_Password(30);
    // The plugin must notice the new name as it is written to the table, for the register is not
    // asked again below.
    printer.WriteTableStr(2, 29, 2, "Сидоров");
    printer.Set_Password(29);
    sent();
    sales::OpenDrawer(printer);
    EXPECT_THAT(receiver.frames(1), ElementsAre(HasSubstr("\"Сидоров\"")));
    // Just the drawer command went out, with password 29 as 1D.
    EXPECT_THAT(sent(), ElementsAre("28 1D 00 00 00 00")) << "all of this is known";
}

TEST_F(ReceiptExport, KeepsTheCashierWhomNoAnswerNames) {
    printer.Set_Password(30);
    // The status asked for with password 30 must not make 30 the cashier of the sales that follow.
    EXPECT_EQ(printer.GetECRStatus(), 0);
    prepareItem();
    printer.CheckType = printer.PaymentTypeSign = printer.PaymentItemSign = 1;
    for (const int cashier : {1, 2}) {
        printer.Set_Password(cashier);
        for (int items = 0; items < 2; ++items)
            EXPECT_EQ(sales::FNOperation(printer), 0) << printer.ResultCodeDescription;
        EXPECT_EQ(sales::CancelCheck(printer), 0);
    }
    // Five events for the first cashier and six for the second, whose first sale also signs off
    // the one before. The second item of each receipt brings only a 2002.
    EXPECT_THAT(events(11), ElementsAre(1001, 2000, 2002, 2002, 2015,  //
                                        1003, 1001, 2000, 2002, 2002, 2015));
}

TEST_F(ReceiptExport, KeepsTheCashierWhenTheRegisterRefuses) {
    param().CashProtocol = 2;
    prepareItem();
    printer.CheckType = printer.PaymentTypeSign = printer.PaymentItemSign = 1;
    EXPECT_EQ(sales::FNOperation(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(events(3), ElementsAre(1001, 2000, 2002));
    device.answer("80", "80 4E", 1);
    EXPECT_EQ(sales::Sale(printer), 0x4E);
    printer.Set_Password(2);
    EXPECT_EQ(printer.GetECRStatus(), 0);
    device.answer("FF 46", "FF 46 4E", 1);
    EXPECT_EQ(sales::FNOperation(printer), 0x4E);
    // The first 2002 is the refused sale, still by cashier 1. The change shows only with the next
    // operation, and is told although that one is refused too.
    EXPECT_THAT(events(4), ElementsAre(2002, 1003, 1001, 2002));
}

TEST_F(ReceiptExport, NamesItemsByTheTextPrintedBeforeThem) {
    param().UseTextAsWareName = true;
    // The first line printed belongs to the header and is not counted. Of the lines after it the
    // second names the item: first "Чай" with "чёрный", whose line break becomes a space, then
    // "Кофе". The header is not expected again before the second item.
    param().HeaderLineCount = 1;
    param().WareNameLineNumber = 2;
    const auto print = [&](const char* text) {
        printer.StringForPrinting = text;
        paper::PrintOneString(printer);
    };
    for (const char* text : {"ООО «Лавка»", "Артикул 7", "Чай\r\nчёрный"}) print(text);
    sell();
    for (const char* text : {"Артикул 8", "Кофе"}) print(text);
    sell();
    const std::vector<std::string> frames = receiver.frames(9);
    // 11 is the length of the text in characters.
    EXPECT_THAT(frames[1], AllOf(HasSubstr(";11;ООО "), Not(StartsWith("damaged"))))
        << "the receiver's code page has no such quotes";
    EXPECT_THAT(frames[5], HasSubstr("\"Чай чёрный\""));
    EXPECT_THAT(frames[8], HasSubstr("\"Кофе\""));
}

// code also becomes the name of the test, where GoogleTest allows no spaces; hence FF45 in one
// word.
struct Closing {
    const char* code;
    CommandCall close;
};

class EveryClosing : public ReceiptExport, public testing::WithParamInterface<Closing> {};

// Or the next one would be without its beginning.
TEST_P(EveryClosing, EndsTheReceipt) {
    const auto [code, close] = GetParam();
    if (code[0] == 'C') device.answer("CC", "CC 00 01 00 00 00 00 00 31");
    // Sells and closes with the given protocol, then returns the first line of the next receipt.
    // If the closing had not ended the receipt, that would be an item and not a beginning. The
    // next receipt is cancelled, so that each call starts without an open one.
    const auto firstOfNextReceipt = [&](std::uint32_t protocol) {
        param().CashProtocol = protocol;
        sell();
        printer.Summ1 = {2'000'000};
        EXPECT_EQ(close(printer), 0) << printer.ResultCodeDescription;
        // The answer to CC is made up, so the till's own receipt is still open and needs an
        // ordinary closing.
        if (code[0] == 'C') pay(200);  // the till has no such command
        while (!receiver.isQuiet()) receiver.take(1);
        sell();
        const std::string first = receiver.take(1).front();
        sales::CancelCheck(printer);
        while (!receiver.isQuiet()) receiver.take(1);
        return first;
    };
    EXPECT_THAT(firstOfNextReceipt(0), StartsWith("#CREP;2000;"));
    EXPECT_THAT(firstOfNextReceipt(2), StartsWith("#CREP;211;2000;"));
    // A receipt in lines begins with an empty one.
    EXPECT_EQ(firstOfNextReceipt(1), "");
}

INSTANTIATE_TEST_SUITE_P(ReceiptExport, EveryClosing,
                         testing::Values(Closing{"85", &sales::CloseCheck},
                                         Closing{"8E", &sales::CloseCheckEx},
                                         Closing{"CC", &sales::CloseCheckWithKPK},
                                         Closing{"FF45", &sales::FNCloseCheckEx},
                                         Closing{"FF76", &sales::FNCloseCheckEx3},
                                         Closing{"FF78", &sales::FNCloseCheckEx4}),
                         [](const auto& closing) { return closing.param.code; });

TEST_F(ReceiptExport, OpeningAlwaysBeginsADocument) {
    sell();
    // The answer to the closing is cut off, so the driver cannot know whether the receipt was
    // closed. The total, 2018, is told before that; payment and end are not.
    device.misbehave("85", Fault::Cut, 0);
    EXPECT_LT(pay(150), 0);
    EXPECT_THAT(events(4), ElementsAre(1001, 2000, 2002, 2018));
    // Both clocks move by the same hour.
    now += 1.0 / 24;
    till.passTime(std::chrono::hours(1));
    sales::OpenCheck(printer);
    EXPECT_THAT(receiver.frames(1),
                ElementsAre(AllOf(StartsWith("#CREP;2000;"), HasSubstr(";31032024100507;"))));
    sell();
    // The opening has already begun the document, so the sale does not do it again.
    EXPECT_THAT(events(1), ElementsAre(2002));
    device.misbehave("85", Fault::Cut, 0);
    EXPECT_LT(pay(150), 0);
    EXPECT_THAT(events(1), ElementsAre(2018));
    sell();
    EXPECT_THAT(events(2), ElementsAre(2000, 2002)) << "the next customer";
}

TEST_F(ReceiptExport, SumsAreThoseOfTheReceipt) {
    sell();
    receiver.frames(3);
    sales::CheckSubTotal(printer);
    EXPECT_THAT(receiver.frames(1), ElementsAre(HasSubstr(";100.50;0.00;0*")));
    printer.Summ1 = {5'000};
    sales::Discount(printer);
    EXPECT_THAT(receiver.frames(1),
                ElementsAre(AllOf(StartsWith("#CREP;2027;"), HasSubstr(";100.50;;;0.50;0*"))));
    // The register refuses to tell the total, so the plugin has to use the one it remembers. 10 %
    // of 100.50 is 10.05, and with the 0.50 given before it makes 10.55.
    device.answer("89", "89 73");
    printer.DiscountOnCheck = 10;
    pay(150);
    EXPECT_THAT(receiver.frames(5),
                Contains(AllOf(StartsWith("#CREP;2022;"), HasSubstr(";1;100.50;10.55;"))))
        << "the total last known, with both discounts";
    printer.DiscountOnCheck = 0;

    // With three decimals in the frame and six on the way to the register.
    printer.Quantity = 1.0 / 3;
    printer.Price = {30'000'000};
    printer.Summ1Enabled = false;
    printer.CheckType = printer.PaymentTypeSign = printer.PaymentItemSign = 1;
    EXPECT_EQ(sales::FNOperation(printer), 0) << printer.ResultCodeDescription;
    // The amount comes from the full quantity; from the 0.333 shown it would be 999.00.
    EXPECT_THAT(receiver.frames(2).back(), HasSubstr(";3000.00;0.333;1000.00;"));
}

TEST_F(ReceiptExport, TellsOfNoDiscountThatTheClosingDoesNotGive) {
    sell();
    receiver.frames(3);
    printer.DiscountOnCheck = 10;  // left from an earlier receipt
    printer.Summ1 = {2'000'000};
    EXPECT_EQ(sales::FNCloseCheckEx(printer), 0) << printer.ResultCodeDescription;
    // FNCloseCheckEx gives no discount from DiscountOnCheck, unlike CloseCheck above, so the frame
    // must show 0.00.
    EXPECT_THAT(receiver.frames(4),
                Contains(AllOf(StartsWith("#CREP;2022;"), HasSubstr(";1;100.50;0.00;"))));
}

TEST_F(ReceiptExport, LeavesALostLinkAlone) {
    for (int i = 1; i <= 20; ++i) device.misbehave("11", Fault::Deaf, 0, i);
    sell();
    EXPECT_THAT(sent(), ElementsAre(StartsWith("80 "))) << "no name is asked for";
    // The item is reported all the same, with an empty cashier name.
    EXPECT_THAT(receiver.frames(3), Contains(AllOf(StartsWith("#CREP;2002;"),
                                                   HasSubstr(";\"\";1;;;-1;;;\"Шоколад\";"))));

    device.fallSilent(true);
    EXPECT_LT(sales::OpenDrawer(printer), 0);
    // A refusal by the register is told with its code, but a command without any answer is not
    // told at all.
    EXPECT_TRUE(receiver.isQuiet());
}

TEST_F(ReceiptExport, APortWithoutSettingsSellsUnseen) {
    // In this mode the number of the COM port chooses the set, so COM3 uses Items[3].
    exporter->Params.Mode = TCashControlMode::cmPortParams;
    exporter->Params.Items[3].CashProtocol = 1;
    printer.ConnectionParams().ComNumber = 3;
    EXPECT_EQ(sales::OpenDrawer(printer), 0);
    printer.StringForPrinting = "Текст";
    paper::PrintOneString(printer);
    // The first line to arrive is the text, so opening the drawer has sent none in this protocol.
    EXPECT_EQ(receiver.lines(1), "Текст\n");
    // The last set is 256, so COM300 has none. The sale must still succeed; only the log tells
    // that nothing was reported.
    printer.ConnectionParams().ComNumber = 300;
    const auto log = folder.path() / "log";
    Logger().SetFileName(log);
    Logger().SetEnabled(true);
    sellInOneReceipt();
    Logger().SetEnabled(false);
    EXPECT_TRUE(receiver.isQuiet());
    EXPECT_THAT(decode(readFile(log), AnsiPage), HasSubstr("Параметры не найдены, COM300."));
}

}  // namespace
