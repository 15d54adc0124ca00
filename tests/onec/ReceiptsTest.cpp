// Receipts and prints that the operations of several standards share, on a device of its own.

#include "onec/DeviceFixture.h"
#include "onec/device/Printing1C.h"
#include "onec/receipts/Receipts1C.h"

using testing::Contains;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

// Calls the steps of a receipt one by one, opening, selling and closing, and also cash movements,
// texts and bar codes, against an emulated register. The fixture's sell() opens a receipt with one
// line of 150, and the closing functions get the payments together with a FiscalDocument that
// begin() has made beforehand. Results are judged by the commands sent, the documents kept and the
// printed tape. Since taking commands empties the log, it is cleared just before the step in
// question.
std::size_t receiptsIn(const emulator::Till& till) {
    const auto documents = till.documents();
    return static_cast<std::size_t>(std::count_if(
        documents.begin(), documents.end(),
        [](const auto& document) { return document.form == emulator::Form::Receipt; }));
}

class Receipts1C : public Device1C {
  protected:
    Receipts1C() {
        object.Open3();
        object.FTax = {20, 10, 18, 0};
    }

    // The tests make it before sell(), and each receipt that is to be closed gets its own, with a
    // different package text.
    FiscalDocument begin(const char* package) {
        return {object, {{fiscal::Receipt, fiscal::StrictForm}}, "ProcessCheck", package};
    }
    // One line, 3 at 50, so the payments must cover 150. The receipt stays open until the test
    // closes it.
    void sell(int type = 1) {
        receipts::OpenCheckFN(object, "Иванова", type, true, check, shift, false);
        receipts::PrintFiscalString2(object, "Чай", 3, 50, 150, 1, 1, 0, 0, 0);
    }

    int check = 0, shift = 0;
};

TEST_F(Receipts1C, AreClosedWithThePaymentsOfTheirStandard) {
    TPositions1C positions;
    // A Currency counts ten-thousandths: 1'000'000 is 100.00, sent as 10000 kopecks, 10 27. Cash
    // and one of the 50.00 payments make up the 150.
    positions.Cash = Currency{1'000'000};
    positions.AdvancePayment = Currency{500'000};
    positions.Payment2 = Currency{500'000};
    // Appends as many empty sums of five bytes as asked. The two closings differ in where the
    // 50.00 stands: twelve empty sums after the cash for CloseCheckFN22, a single one for
    // CloseCheckFN.
    const auto money = [](const char* sum, int zeros) {
        std::string text = sum;
        while (zeros--) text += " 00 00 00 00 00";
        return text;
    };
    FiscalDocument first = begin("а");
    sell();
    device.takeCommands();
    receipts::CloseCheckFN22(object, positions, first);
    EXPECT_THAT(device.takeCommands(),
                Contains(HasSubstr(money("10 27 00 00 00", 12) + " 88 13 00 00 00")));
    FiscalDocument second = begin("б");
    sell();
    device.takeCommands();
    receipts::CloseCheckFN(object, positions, second);
    EXPECT_THAT(device.takeCommands(),
                Contains(HasSubstr(money("10 27 00 00 00", 1) + " 88 13 00 00 00")));
    EXPECT_EQ(receiptsIn(till), 2u);
    EXPECT_FALSE(object.FIsOpenedCheck);
    // Nothing is open any more, so a further closing fails instead of repeating the last receipt.
    EXPECT_THAT(failure([&] { receipts::CloseCheckFN(object, positions, second); }),
                StartsWith("2000 "));
}

TEST_F(Receipts1C, AreCancelledOnlyWhenTheRegisterHasNotClosedThem) {
    TPositions1C positions;
    positions.Cash = Currency{1'500'000};
    // The register carries out the closing and the line breaks before the answer. The receipt must
    // be found, because a cancellation would contradict what is already stored.
    device.misbehave("FF 45", emulator::Fault::Cut);
    FiscalDocument lost = begin("а");
    sell();
    receipts::CloseCheckFN22(object, positions, lost);
    EXPECT_EQ(receiptsIn(till), 1u);
    EXPECT_EQ(device.executed("88"), 0);

    FiscalDocument refused = begin("б");
    sell();
    // 10'000 is 1.00, far less than the 150 due, so the register itself refuses and the receipt is
    // cancelled, once.
    positions.Cash = Currency{10'000};
    EXPECT_THAT(failure([&] { receipts::CloseCheckFN22(object, positions, refused); }),
                StartsWith("69 Ошибка закрытия чека: "));
    EXPECT_EQ(device.executed("88"), 1);
    EXPECT_TRUE(object.FIsOpenedCheck);
    sell();  // which clears it
}

TEST_F(Receipts1C, AreOpenedAsWhat1CWants) {
    // Types 4 and 5 open the same kind. No receipt is closed between the rounds, so each opening
    // must also cope with the one left open before it.
    for (const auto& [type, command] : {std::pair(1, "8D 1E 00 00 00 00"),
                                        {2, "8D 1E 00 00 00 02"},
                                        {3, "8D 1E 00 00 00 01"},
                                        {4, "8D 1E 00 00 00 03"},
                                        {5, "8D 1E 00 00 00 03"}}) {
        device.takeCommands();
        receipts::OpenCheckFN(object, "Иванова", type, true, check, shift, false);
        EXPECT_THAT(device.takeCommands(), Contains(command)) << type;
    }
    EXPECT_EQ(till.setting(2, 30, 2), "Иванова");
    EXPECT_THAT(
        failure([&] { receipts::OpenCheckFN(object, "Иванова", 1, false, check, shift, false); }),
        StartsWith("2001 "));
    device.takeCommands();
    object.FSessionRegOpened = true;  // the receipt is open already
    receipts::OpenCheckFN(object, "Иванова", 1, true, check, shift, false);
    EXPECT_THAT(device.takeCommands(), testing::IsEmpty());
}

TEST_F(Receipts1C, MoveCashUnderTheCashiersName) {
    const auto cash = [&] { return till.money(241); };
    printing::OpenShift(object);
    const auto before = cash();
    receipts::CashInOutcome22(
        object, "<InputParameters><Parameters CashierName=\"Петрова\"/></InputParameters>", 300.1);
    // 300.1 has no exact binary form, yet exactly 30010 kopecks must arrive.
    EXPECT_EQ(cash(), before + 30010);
    EXPECT_EQ(till.setting(2, 30, 2), "Петрова");
    EXPECT_NE(failure([&] { receipts::CashInOutcome22(object, "<a/>", 1); }), "");
    EXPECT_THAT(failure([&] { receipts::CashInOutcome(object, -1e9); }), StartsWith("70 "));
    // Neither the document without a cashier nor the withdrawal that was refused has moved any
    // money.
    EXPECT_EQ(cash(), before + 30010);
}

TEST_F(Receipts1C, HoldTextsAsWideAsThePaper) {
    const auto printed = [&](std::string_view text, bool wrap) {
        till.clearTape();
        printing::PrintText(object, text, wrap);
        return till.tape();
    };
    // "Спасибо за" is ten characters, so the width counts letters and not bytes. Wrapping keeps
    // the rest, with its space, on the next line, while without it the rest is cut off. An empty
    // line is printed as a space.
    object.FLineLength = 10;
    EXPECT_EQ(printed("Спасибо за покупку", true), "Спасибо за\n покупку\n");
    EXPECT_EQ(printed("Спасибо за покупку\r\n\nВсё", false), "Спасибо за\n \nВсё\n");
    EXPECT_EQ(printed("1\u00A0000 ■", true), "1 000 ?\n");
    // The leading space makes this plain text, cut at ten characters. Without one, as in
    // "&charge;" below, it is a command, and a sum that is no number is an error.
    EXPECT_EQ(printed(" &discount;5;1;0;0;0;", false), " &discount\n");
    EXPECT_EQ(printed("", true), " \n");
    object.FLineLength = 0;
    // A width of 0 must not loop for ever; one character goes on each line.
    EXPECT_EQ(printed("да", true), "д\nа\n");
    EXPECT_NE(failure([&] { printed("&charge;пять;1;0;0;0;", true); }), "");
}

TEST_F(Receipts1C, HoldQRCodesAsLargeAsTheUserWants) {
    device.answer("DD", "DD 00 1E");
    device.answer("DE", "DE 00 1E");
    // 3 and 8 are used as they are, while 12 and 0 give way to 5.
    for (const auto& [wanted, dot] : {std::pair(3, "03"), {8, "08"}, {12, "05"}, {0, "05"}}) {
        object.Params.QRCodeDotWidth = wanted;
        device.takeCommands();
        printing::PrintBarCode(object, "QR", "чек");
        EXPECT_THAT(device.takeCommands(),
                    Contains("DE 1E 00 00 00 03 03 00 00 00 00 " + std::string(dot) + " 00 00 01"));
    }
    device.answer("C2", "C2 37");
    printing::PrintBarCode(object, "EAN13", "460123456789");  // it can do without
}

}  // namespace
