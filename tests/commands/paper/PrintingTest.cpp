#include "commands/Kept.h"
#include "commands/PrinterFixture.h"
#include "commands/paper/Paper.h"
#include "emulator/till/Till.h"

using namespace talvex;
using emulator::Fault;
using emulator::times;
using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

using Printer = TFiscalPrinter;

std::size_t bytesOf(const std::string& command) { return (command.size() + 1) / 3; }

class Printing : public PrinterFixture {
  protected:
    Printing() {
        printer.Connect();
        printer.RequestErrorDescription = false;
        printer.WrapStrings = false;
        printer.FontType = 1;
        sent();
    }
    emulator::Till till{device};
};

TEST_F(Printing, CommandsCarryTheirProperties) {
    for (const char* code :
         {"52", "53", "54", "C6", "C7", "CA", "DC", "E2", "E3", "E4", "F0", "F1"})
        device.answer(code, std::string(code) + " 00 1E");
    device.answer("C8", "C8 00 05 00 02 00");
    device.answer("C9", "C9 00 41");
    device.answer("DB", "DB 00 1E 41");
    printer.DocumentName = "Акт", printer.DocumentNumber = 300;
    printer.StringQuantity = 3;
    printer.FinishDocumentMode = 1;
    printer.AttributeNumber = 2, printer.AttributeValue = "Яя";
    printer.ReceiptOutputType = 4;
    const struct {
        CommandCall method;
        std::string bytes;
    } cases[] = {
        {&paper::PrintDocumentTitle, "18 P C0 EA F2 " + times(27, "00 ") + "2C 01"},
        {&paper::FeedDocument, "29 P 03 03"},
        {&Printer::WithPassword<0x52>, "52 P"},
        {&Printer::WithPassword<0x54>, "54 P"},
        {&paper::FinishDocument, "53 P 01"},
        {&Printer::WithPassword<0xE2>, "E2 P"},
        {&paper::PrintAttribute, "E4 P 02 DF FF"},
        {&Printer::WithPassword<0xE3>, "E3 P"},
        {&paper::OpenScreen, "F0 P 01"},
        {&paper::CloseScreen, "F0 P 00"},
        {&paper::PresenterKeep, "F1 P 01"},
        {&paper::PresenterPush, "F1 P 00"},
        {&paper::OutputReceipt, "F1 P 04"},
        {&Printer::WithPassword<0xC6>, "C6 P"},
        {&Printer::WithPassword<0xC7>, "C7 P"},
        {&Printer::WithPassword<0xC8>, "C8 P"},
        {&paper::ReadPrintBufferLine, "C9 P 02 00"},  // the number that the last answer told
        {&Printer::WithPassword<0xCA>, "CA P"},
        {&Printer::WithPassword<0xDC>, "DC P"},
    };
    for (const auto& [method, bytes] : cases) {
        EXPECT_EQ(method(printer), 0) << bytes << printer.ResultCodeDescription;
        std::string expected = bytes;
        EXPECT_THAT(sent(), ElementsAre(expected.replace(3, 1, "1E 00 00 00")));
    }
    EXPECT_EQ(printer.FPrintBufferLineNumber, 5);
    printer.DocumentNumber = 7;
    EXPECT_EQ(paper::ReadReportBufferLine(printer), 0);
    EXPECT_THAT(sent(), ElementsAre("DB 1E 00 00 00 07 02"));
}

TEST_F(Printing, ValuesThatDoNotFitAreNamedAndNotSent) {
    const struct {
        CommandCall method;
        std::int32_t& property;
        std::int32_t value;
        const char* name;
    } cases[] = {
        {&paper::PrintStringWithFont, printer.FontType, 256, "FontType"},
        {&paper::PrintDocumentTitle, printer.DocumentNumber, 65536, "DocumentNumber"},
        {&paper::FeedDocument, printer.StringQuantity, 256, "StringQuantity"},
        {&paper::FeedDocument, printer.StringQuantity, -1, "StringQuantity"},
        {&paper::CutCheck, printer.FeedLineCount, 256, "FeedLineCount"},
        {&paper::CutCheck, printer.FeedLineCount, -1, "FeedLineCount"},
        {&paper::FinishDocument, printer.FinishDocumentMode, 256, "FinishDocumentMode"},
        {&paper::PrintAttribute, printer.AttributeNumber, -1, "AttributeNumber"},
        {&paper::PrintAttribute, printer.AttributeNumber, 1, "AttributeValue"},
        {&paper::ReadReportBufferLine, printer.LineNumber, 256, "LineNumber"},
    };
    printer.FeedAfterCut = true;
    printer.AttributeValue.clear();
    for (const auto& [method, property, value, name] : cases) {
        const Kept kept(property);
        property = value;
        EXPECT_EQ(method(printer), -9);
        EXPECT_EQ(printer.ResultCodeDescription,
                  std::string("Неверное значение свойства ") + name + ".");
    }
    EXPECT_THAT(sent(), IsEmpty());
}

TEST_F(Printing, LineIsPaddedAndLongTextGivesWay) {
    printer.StringForPrinting = "Хлеб";
    printer.UseJournalRibbon = false, printer.DelayedPrint = true;
    EXPECT_EQ(paper::PrintString(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(paper::PrintWideString(printer), 0);
    printer.DelayedPrint = false;
    EXPECT_EQ(paper::PrintStringWithFont(printer), 0);
    EXPECT_THAT(sent(), ElementsAre("17 1E 00 00 00 82 D5 EB E5 E1" + times(36, " 00"),
                                    "12 1E 00 00 00 82 D5 EB E5 E1" + times(16, " 00"),
                                    "2F 1E 00 00 00 02 01 D5 EB E5 E1" + times(36, " 00")));
    printer.StringForPrinting = times(300, "я");
    paper::PrintString(printer);
    paper::PrintStringWithFont(printer);
    EXPECT_THAT(sent(), Each(testing::ResultOf(bytesOf, 253)));
}

TEST_F(Printing, VarnokRegistersTakeTheTextAsItIs) {
    printer.KnownModel().SetCapVarnok(true);
    printer.StringForPrinting = "Хлеб";
    paper::PrintString(printer);
    EXPECT_THAT(sent(), ElementsAre("17 1E 00 00 00 03 D5 EB E5 E1"));
    printer.StringForPrinting = times(300, "я");
    paper::PrintWideString(printer);
    paper::PrintStringWithFont(printer);
    EXPECT_THAT(sent(), Each(testing::ResultOf(bytesOf, 255)));
}

TEST_F(Printing, TextIsWrappedAtTheWidthOfTheDefaultFont) {
    const std::string text = times(32, "а") + times(32, "б") + times(6, "в");
    device.answer("2E", "2E 5E");  // the default font is no setting here
    printer.SysAdminPassword = 29;
    printer.WrapStrings = true;
    printer.StringForPrinting = text;
    EXPECT_EQ(paper::PrintString(printer), 0) << printer.ResultCodeDescription;
    const std::string start = "2F 1E 00 00 00 03 01";
    const auto commands = sent();
    ASSERT_GE(commands.size(), 4u);
    EXPECT_THAT(std::vector(commands.end() - 4, commands.end()),
                ElementsAre("26 1D 00 00 00 01", start + times(32, " E0") + times(8, " 00"),
                            start + times(32, " E1") + times(8, " 00"),
                            start + times(6, " E2") + times(34, " 00")));
    EXPECT_EQ(printer.StringForPrinting, text);
    EXPECT_EQ(printer.FPassw, 30);

    printer.StringForPrinting.clear();
    EXPECT_EQ(paper::PrintString(printer), 0);
    EXPECT_THAT(sent(), ElementsAre(start + times(40, " 00")));
}

TEST_F(Printing, WrappedTextWaitsForABusyPrinterButNotForEver) {
    printer.StringForPrinting = times(40, "а");
    till.printingTakes(2);
    EXPECT_EQ(paper::PrintStringWithWrap(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(till.tape(), times(32, "а") + "\n" + times(8, "а") + "\n");
    device.answer("2F", "2F 4B");
    sent();
    for (int i = 1; i <= 5; ++i) device.misbehave("2F", Fault::Late, 80, i);
    EXPECT_EQ(paper::PrintStringWithWrap(printer), 75);
    EXPECT_THAT(sent(), SizeIs(5)) << "however slow the line is";
    device.answer("2F", "2F 6B");
    EXPECT_EQ(paper::PrintStringWithWrap(printer), 107);
    EXPECT_THAT(sent(), SizeIs(1)) << "any other failure ends it";
}

TEST_F(Printing, HeaderIsReadWholeBeforeItIsPrinted) {
    for (const int row : {4, 5, 6}) till.set(4, row, 1, "строка " + std::to_string(row));
    printer.TableNumber = 9;
    printer.StringForPrinting = "текст";
    EXPECT_EQ(paper::PrintHeader(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(till.tape(), "строка 4\nстрока 5\nстрока 6\n");
    EXPECT_EQ(printer.TableNumber, 9);
    EXPECT_EQ(printer.StringForPrinting, "текст");
    device.answer("1F 1E 00 00 00 04 06 00", "1F 5E");
    till.clearTape();
    EXPECT_EQ(paper::PrintHeader(printer), 0x5E);
    EXPECT_EQ(till.tape(), "");
}

TEST_F(Printing, CutIsFollowedByTheFeed) {
    printer.FeedAfterCut = true, printer.FeedLineCount = 3;
    printer.CutType = true;
    EXPECT_EQ(paper::CutCheck(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(sent(), ElementsAre("25 1E 00 00 00 01", "29 1E 00 00 00 02 03"));
    device.answer("29", "29 50", 1);  // still cutting
    EXPECT_EQ(paper::CutCheck(printer), 0) << printer.ResultCodeDescription;
    sent();
    printer.ECRBuild = 4766, printer.ECRSoftDateInt = {30, 1, 6};
    device.answer("25", "25 6B");
    EXPECT_EQ(paper::CutCheck(printer), 107);
    EXPECT_THAT(sent(), ElementsAre("25 1E 00 00 00 00"));
}

TEST_F(Printing, ItemNameIsCutByCharacters) {
    printer.StringForPrinting = "Хлеб ржаной";
    printer.UpdateStringForPrinting();
    EXPECT_EQ(printer.StringForPrinting, "Хлеб ржаной");
    printer.ItemNameLength = 4;
    printer.UpdateStringForPrinting();
    EXPECT_EQ(printer.StringForPrinting, "Хлеб");
}

}  // namespace
