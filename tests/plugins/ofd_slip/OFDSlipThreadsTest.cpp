// Which slips reach the operator, of which document, and how often it is bothered.

#include "commands/PrinterFixture.h"
#include "commands/paper/Paper.h"
#include "commands/sales/Sales.h"
#include "commands/shifts/Shifts.h"
#include "emulator/DataOperator.h"
#include "emulator/till/Till.h"
#include "foundation/BinUtils.h"
#include "foundation/CodePage.h"
#include "foundation/StorageRoot.h"
#include "foundation/Text.h"
#include "plugins/ofd_slip/OFDYaSlipPlugin.h"

using namespace talvex;
using emulator::Fault;
using emulator::Manner;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using namespace std::chrono_literals;

// A test plays the cashier on an emulated till, while the plugin under test sends what it makes of
// the printed lines to a data operator in the same process. The plugin is not there until start(),
// so a test can prepare the till or the operator first.
class OFDSlipThreads : public PrinterFixture {
  protected:
    // The members below are built before this body runs, so the operator already has its port when
    // the settings are written. The plugin is created later, in start(), and finds them there.
    OFDSlipThreads() {
        using namespace std::chrono;
        till.setClock(sys_days(2024y / March / 5) + 14h + 7min);
        till.set(17, 1, 17, "2");
        printer.Department = printer.Tax1 = 1;
        // Money counts in ten-thousandths of a rouble: 2 times 50.25 makes 100.50, which the
        // 200.00 handed over in close() covers.
        printer.Quantity = 2;
        printer.Price = {502'500};
        changeSettings(SettingsRoot::User, [&](SettingsKey& root) {
            root.make("SOFTWARE\\Veltaria\\Talvex\\OFDYASLIPPlugin").values = {
                {"Enabled", 1}, {"Host", "127.0.0.1"}, {"Port", ofd.port()}, {"Timeout", 2000}};
        });
        shifts::OpenSession(printer);
    }

    void start() { printer.Plugins().Add(std::make_unique<TOFDYaSlipPlugin>(printer)); }
    int sell() {
        printer.StringForPrinting = "Чай";
        return sales::Sale(printer);
    }
    int close() {
        // sell() leaves the name of the goods in this shared property, so it is emptied before the
        // closing.
        printer.StringForPrinting.clear();
        printer.Summ1 = {2'000'000};
        return sales::CloseCheck(printer);
    }
    void sellWhole() {
        ASSERT_EQ(sell(), 0);
        ASSERT_EQ(close(), 0);
    }
    void print(const std::string& text) {
        printer.StringForPrinting = text;
        ASSERT_EQ(paper::PrintOneString(printer), 0);
    }

    // As number of the document and text.
    std::vector<std::string> slips(std::size_t expected, std::chrono::milliseconds most = 5s) {
        // The operator receives on another thread, so this polls until enough messages are there
        // or the time is up. It does not fail by itself: a shortage shows in the shorter list that
        // the caller compares.
        const auto end = std::chrono::steady_clock::now() + most;
        while (ofd.messages().size() < expected && std::chrono::steady_clock::now() < end)
            std::this_thread::sleep_for(5ms);
        std::this_thread::sleep_for(50ms);  // for one too many
        std::vector<std::string> slips;
        for (const auto& message : ofd.messages()) {
            // The header takes 30 bytes and the enclosing tag 4, so the document starts at 34. The
            // value of its first tag, the number, is at 38, and the text tag at 66. That tag has
            // its length at 68 and its characters from 70 on, with a line end that trim() removes.
            constexpr std::size_t document = 30 + 4, number = document + 4, text = document + 32;
            const auto size = static_cast<std::size_t>(BinToInt(message, text + 2, 2));
            slips.push_back(fmt::format(
                "{} {}", BinToInt(message, number, 4),
                trim(decode(ByteView(message).subspan(text + 4, size), CodePage::Dos866))));
        }
        return slips;
    }

    emulator::Till till{device};
    emulator::DataOperator ofd;
};

TEST_F(OFDSlipThreads, TellOfTheReceiptBeforeThem) {
    // The constructor has opened one shift, and four more follow here, so the receipt falls into
    // the fifth.
    for (int shift = 1; shift < 5; ++shift) {
        ASSERT_EQ(shifts::PrintReportWithCleaning(printer), 0);
        ASSERT_EQ(shifts::OpenSession(printer), 0);
    }
    // Fixed answers about the storage, so that the expected bytes below can be written out in
    // full: its number 9999078900001234 and document 12 come from here.
    device.answer("FF 01",
                  "FF 01 00 03 00 00 01 00 18 03 05 0E 07 39 39 39 39 30 37 38 39 30 30 "
                  "30 30 31 32 33 34 0C 00 00 00");
    device.answer("FF 02", "FF 02 00 39 39 39 39 30 37 38 39 30 30 30 30 31 32 33 34");
    device.answer("FF 0A 1E 00 00 00 0C",
                  "FF 0A 00 03 00 18 03 05 0E 07 0C 00 00 00 78 56 34 F2 01 42 27 00 00 00");
    start();
    sellWhole();
    print("КАРТА");
    // A printed text is held back while more lines may follow it. The next sale ends it, and only
    // then does the message go out.
    EXPECT_THAT(ofd.messages(), IsEmpty());
    sell();
    ASSERT_EQ(slips(1).size(), 1);
    EXPECT_EQ(StrToHex2(ofd.messages()[0]),
              "2A08410A90900105393939393037383930303030313233348600040000"
              "00E8038200E63E04000C000000E73E04000427E765E93E040000000000EA3E040080DE527C"
              "E83E07008A809092800D0A110410003939393930373839303030303132333"
              "4B904010002FA030A0037373031323334353637100404000C000000F40304000427E765"
              "0E040400050000000D0414003030303030303030303130313233343520202020");
}

// Each text is named after what becomes of it. Four arrive. Those printed before the first
// receipt, in a cancelled receipt, after a receipt whose details could not be had, or after
// another program's receipt belong to no document of this driver and are dropped.
TEST_F(OFDSlipThreads, AreNeverThoseOfAnotherDocument) {
    start();
    print("до всего");
    sellWhole();
    const auto first = till.documents().back().number;
    print("первый");
    sell();
    print("отменен");
    sales::CancelCheck(printer);
    sell();
    // The answer is lost twice, so close() fails, yet the till has closed the receipt. It counts
    // as document first + 1, and the text after it still goes out.
    device.misbehave("85", Fault::Cut, 2);
    EXPECT_LT(close(), 0);
    print("без ответа");
    printer.PrintWithPassword<0x40>();
    device.answer("FF 0A", "FF 0A 08", 3);  // as often as it is asked
    sellWhole();
    print("без реквизитов");
    sell();
    print("отменен без ответа");
    device.misbehave("88", Fault::Cut, 2);
    EXPECT_LT(sales::CancelCheck(printer), 0);
    sellWhole();
    {
        // A second driver on the same till makes a receipt of its own. The last document is then
        // not one that the first driver closed, so the text that follows must not be tied to it.
        TFiscalPrinter another;
        another.ConnectionType = 6;
        another.ConnectionParams() = printer.ConnectionParams();
        another.Set_Password(30);
        another.Price = {10'000}, another.Quantity = 1, another.Summ1 = {10'000};
        EXPECT_EQ(sales::Sale(another), 0) << another.ResultCodeDescription;
        EXPECT_EQ(sales::CloseCheck(another), 0);
    }
    print("после чека другой программы");
    sellWhole();
    print("последний");
    const auto last = till.documents().back().number;
    // This report does two things: it releases the slip of the last receipt, and it is itself
    // document last + 1, to which the next text belongs. Opening the shift then releases that one.
    EXPECT_EQ(shifts::PrintReportWithCleaning(printer), 0);
    print("сверка итогов");
    EXPECT_EQ(shifts::OpenSession(printer), 0);
    EXPECT_THAT(
        slips(4),
        ElementsAre(fmt::format("{} первый", first), fmt::format("{} без ответа", first + 1),
                    fmt::format("{} последний", last), fmt::format("{} сверка итогов", last + 1)));
}

// The sale that should release the slip gets no answer, so the driver learns only from the next
// command that a new receipt has begun. The slip must keep the number of the receipt before,
// whichever command that is.
TEST_F(OFDSlipThreads, TellOfTheReceiptBeforeWhenTheNextOneBeganWithoutAnAnswer) {
    start();
    std::vector<std::string> expected;
    for (const char* then : {"close", "print", "cancel"}) {
        sellWhole();
        print(then);
        // The number is taken now, since the next receipt will become the last document. The
        // advertisement below is printed inside the new receipt, so its number is read after the
        // closing.
        expected.push_back(fmt::format("{} {}", till.documents().back().number, then));
        device.misbehave("80", Fault::Cut, 2);
        EXPECT_LT(sell(), 0);
        if (then == std::string_view("print")) print("реклама");
        EXPECT_EQ(then == std::string_view("cancel") ? sales::CancelCheck(printer) : close(), 0);
        if (then == std::string_view("print"))
            expected.push_back(fmt::format("{} реклама", till.documents().back().number));
    }
    // Releases the slip of the last round.
    sell();
    EXPECT_EQ(slips(expected.size()), expected);
}

TEST_F(OFDSlipThreads, AreSentAgainAfterAWhileAndSlowNobodyDown) {
    ofd.behave(Manner::Cut);
    start();
    sellWhole();
    print("КАРТА");
    const auto start = std::chrono::steady_clock::now();
    sellWhole();
    // The operator hangs up without an answer, and a repetition is due after a second. The sale
    // must wait for neither.
    EXPECT_LT(std::chrono::steady_clock::now() - start, 1s);
    // Attempts are expected at 0 and about 1 second and the third not before 2.5, so the pause
    // between them grows.
    std::this_thread::sleep_for(start + 2500ms - std::chrono::steady_clock::now());
    EXPECT_EQ(ofd.messages().size(), 2) << "at once and after a second";
    ofd.behave(Manner::Answers);
    EXPECT_EQ(slips(3).size(), 3);
    std::this_thread::sleep_for(1200ms);
    EXPECT_EQ(ofd.messages().size(), 3) << "then the operator has it";
}

// The length field has two bytes, so at most 65535 bytes can follow the header of 30, and a text
// of 70000 has to be cut. The storage number has room for 16 characters, and the seventeenth is
// dropped rather than moving the length that follows at offset 24.
TEST(OFDSlip, IsCutWhereItsLengthHasNoRoom) {
    const Bytes message = EncodeSlip(
        {.Document = {.FNNumber = "12345678901234567"}, .Text = std::string(70'000, 'A')});
    EXPECT_EQ(message.size(), 30 + 0xFFFF);
    EXPECT_EQ(BinToInt(message, 24, 2), 0xFFFF);
    EXPECT_EQ(charactersOf(ByteView(message).subspan(8, 16)), "1234567890123456");
}

}  // namespace
