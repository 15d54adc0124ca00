// A receipt in one JSON text: what goes to the register, and what the host hears of it.

#include "commands/PrinterFixture.h"
#include "commands/declarative/DeclarativeCheck.h"
#include "commands/documents/Outcome.h"
#include "commands/sales/Sales.h"
#include "commands/shifts/Shifts.h"
#include "commands/storage/Tags.h"
#include "emulator/till/Till.h"

using namespace talvex;
using emulator::Fault;
using emulator::Form;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

// Left open after the tax so that a test can append members to the item. It comes to 10.5 * 1.5 =
// 15.75, which leaves 4.25 of the 20 paid in the receipt below.
const std::string tea = R"("items":[{"name":"Чай","price":10.5,"quantity":1.5,"vat_type":1)";
const std::string receipt =
    R"({"operation_type":"in","tax_system_type":1,"customer":{"name":"Иванов"},"total_cash":20,)" +
    tea + R"(,"excise":0.29}]})";

// Builds the exact text of a failed call. The description goes in as it is, so quotation marks in
// it must be passed already escaped.
std::string errorAnswer(int code, const std::string& text) {
    return R"({"status":"error","error":{"code":)" + std::to_string(code) + R"(,"description":")" +
           text + "\"}}";
}

// Renders JSON against an emulated till that keeps a ledger of documents. A test can thus compare
// three things: the result code, the text for the host and what was really recorded. Answers set
// on the device take precedence over those of the till.
class Declarative : public PrinterFixture {
  protected:
    Declarative() {
        printer.FCommandTimeout = 5000;  // a busy machine is no silent register
        printer.ConnectionParams().Timeout = 2000;
        printer.RequestErrorDescription = false;
        printer.AutoOpenSession = false;
    }

    // Returns the result code; the answer for the host is then in DeclarativeOutput.
    int render(const std::string& json) {
        printer.DeclarativeInput = json;
        return declarative::Render(printer);
    }

    // Empties the list of sent commands and returns those from the first one with this prefix on,
    // or none if it did not occur. This cuts off the preparations before a receipt, which begins
    // with 8D.
    std::vector<std::string> sentFrom(const std::string& first) {
        std::vector<std::string> commands = sent();
        const auto start = std::ranges::find_if(
            commands, [&](const std::string& command) { return command.starts_with(first); });
        return {start, commands.end()};
    }

    // The ledger holds other documents too, such as the opening of a shift, so the form has to be
    // looked at.
    int receipts() const {
        int count = 0;
        for (const auto& document : till.documents()) count += document.form == Form::Receipt;
        return count;
    }
    // Asks the register itself, since the mode the printer remembers may be out of date. Mode 8 is
    // an open receipt.
    bool isReceiptOpen() {
        printer.GetShortECRStatus();
        return printer.FECRMode == 8;
    }

    emulator::Till till{device};
};

TEST_F(Declarative, ReceiptGoesOutAsTheHostDescribesIt) {
    shifts::OpenSession(printer);
    // After the result 00 come the change, A9 01 or 425 kopecks, the number 12 and the sign
    // F2345678, which is 4063516280 in decimal.
    device.answer("FF 45", "FF 45 00 A9 01 00 00 00 0C 00 00 00 78 56 34 F2");
    // The bytes 18 03 05 0E 07 are 2024-03-05 14:07. The answer to the host repeats this time
    // unconverted, with a Z behind it.
    device.answer("FF 0A",
                  "FF 0A 00 03 00 18 03 05 0E 07 0C 00 00 00 78 56 34 F2 01 27 06 00 00 "
                  "00");
    sent();
    // The commands below carry 1E, the administrator's 30, and at the end the host's own password
    // 1 must be back in place.
    printer.Set_Password(1);
    printer.SysAdminPassword = 30;
    EXPECT_EQ(render(receipt), 0) << printer.ResultCodeDescription;
    std::vector<std::string> commands = sentFrom("8D");
    // More than eight, since commands also follow the closing. The check guards the resize as
    // well, which would otherwise pad a short list with empty strings.
    ASSERT_GT(commands.size(), 8);
    commands.resize(8);
    // The item has the quantity 16E360, or 1'500'000 millionths, and the price 041A, or 1050
    // kopecks. Its name is in code page 1251, while the customer's name in the tag is in 866. The
    // excise 1D is 29 kopecks and belongs to the item sent just before it. The closing has 07D0,
    // or 20.00 in cash, and ends with the tax system.
    EXPECT_THAT(commands,
                testing::ElementsAre(
                    "8D 1E 00 00 00 00",
                    "FF 0C 1E 00 00 00 E8 04 0A 00 CB 04 06 00 88 A2 A0 AD AE A2", "10 1E 00 00 00",
                    "FF 46 1E 00 00 00 01 60 E3 16 00 00 00 1A 04 00 00 00 FF FF FF FF FF FF FF FF "
                    "FF FF 01 00 04 01 D7 E0 E9",
                    "FF 4D 1E 00 00 00 CD 04 06 00 1D 00 00 00 00 00", "89 1E 00 00 00",
                    "FF 01 1E 00 00 00",
                    "FF 45 1E 00 00 00 D0 07 00 00 00" + emulator::zeros(106) + " 01"));
    EXPECT_THAT(printer.DeclarativeOutput,
                StartsWith(R"({"status":"done","result":{"number":12,"fp":"4063516280",)"
                           R"("datetime":"2024-03-05T14:07:00.000Z","change":4.25,)"));
    EXPECT_EQ(printer.FPassw, 1);
}

// The sums all differ, so that two swapped places would show. The five payments come to 15.15, and
// with the 7 kopecks of rounding they make up the price of 15.22. In the closing, 1.01 becomes 65
// and 3.03 becomes 2F 01, with the lowest byte first; the rounding takes a single byte.
TEST_F(Declarative, EachSumHasItsPlaceInTheClosing) {
    ASSERT_EQ(render(R"({"operation_type":"in","tax_system_type":2,"total_cash":1.01,
        "total_cashless":2.02,"total_prepay":3.03,"total_postpay":4.04,"total_counter_grant":5.05,
        "rounding":7,"vat1_sum":0.11,"vat2_sum":0.12,"vat3_sum":0.13,"vat4_sum":0.14,
        "vat5_sum":0.15,"vat6_sum":0.16,
        "items":[{"name":"Чай","price":15.22,"quantity":1,"vat_type":1}]})"),
              0)
        << printer.ResultCodeDescription;
    EXPECT_THAT(sent(),
                testing::Contains("FF 45 1E 00 00 00 65 00 00 00 00 CA 00 00 00 00" +
                                  emulator::zeros(11 * 5) +
                                  " 2F 01 00 00 00 94 01 00 00 00 F9 01 00 00 00 07 0B 00 00 00 00 "
                                  "0C 00 00 00 00 0D 00 00 00 00 0E 00 00 00 00 0F 00 00 00 00 "
                                  "10 00 00 00 00 02"));
}

TEST_F(Declarative, ShiftOpensAndTheAnswerNamesRegisterAndReceipt) {
    // No shift has been opened and AutoOpenSession is off, so rendering has to open one itself.
    ASSERT_EQ(render(receipt), 0) << printer.ResultCodeDescription;
    ASSERT_EQ(render(receipt), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(printer.DeclarativeOutput,
                HasSubstr(R"("change":4.25,"session_number":1,"check_number_in_session":2,)"));
    EXPECT_THAT(printer.DeclarativeOutput, HasSubstr(R"("inn":"7701234567")"));

    // The receipt is already made when the shift's numbers are asked for. A refusal here must not
    // turn the call into a failure, so both numbers are 0.
    device.answer("FF 40", "FF 40 02");
    ASSERT_EQ(render(receipt), 0);
    EXPECT_EQ(printer.ResultCode, 0);
    EXPECT_THAT(printer.DeclarativeOutput,
                HasSubstr(R"("session_number":0,"check_number_in_session":0,)"));
}

TEST_F(Declarative, LostAnswerToTheClosingIsSettledWithTheRegister) {
    render(receipt);
    const std::string second = [&] {
        render(receipt);
        return printer.DeclarativeOutput;
    }();
    // The answer to the closing is lost. There must be three receipts, not four: the outcome is
    // found out before anything is repeated.
    device.misbehave("FF 45", Fault::Cut);
    EXPECT_EQ(render(receipt), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(receipts(), 3);
    EXPECT_THAT(printer.DeclarativeOutput,
                HasSubstr(R"("change":4.25,"session_number":1,"check_number_in_session":3,)"));

    // A card may have paid, and would pay again for a new receipt.
    printer.ConnectionParams().Timeout = 300;
    // This time the closing does not get through. It is sent again for the same open receipt; the
    // count of command 88, which cancels, must not grow.
    device.misbehave("FF 45", Fault::Deaf);
    const int cancelled = device.executed("88");
    EXPECT_EQ(render(receipt), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(device.executed("88"), cancelled);
    EXPECT_EQ(receipts(), 4);

    // When the attempts are used up, the host is told of a failure. That is true only if no
    // receipt was made and none is left open.
    for (int attempt = 0; attempt < 3; ++attempt) device.misbehave("FF 45", Fault::Deaf);
    EXPECT_EQ(render(receipt), -1);
    EXPECT_EQ(printer.DeclarativeOutput, errorAnswer(-1, "Нет связи"));
    EXPECT_EQ(receipts(), 4);
    EXPECT_FALSE(isReceiptOpen());
}

TEST_F(Declarative, ReceiptThatWasMadeIsFoundBehindAStorageThatIsSilentOrBusy) {
    // In the first case the till closes the receipt and just the answer is replaced; in the second
    // the closing is answered once without being carried out. Both look alike to the driver, yet
    // each must end with exactly one more receipt.
    const struct {
        const char* name;
        std::function<void()> happen;
    } cases[] = {
        {"silent after the closing", [&] { device.answerAfterwards("FF 45", "FF 45 2F"); }},
        {"silent instead of the closing", [&] { device.answer("FF 45", "FF 45 2F", 1); }},
        {"busy when it is asked",
         [&] {
             device.misbehave("FF 45", Fault::Cut);
             device.answer("FF 0A", "FF 0A 50", 2);
         }},
    };
    int made = 0;
    for (const auto& [name, happen] : cases) {
        happen();
        EXPECT_EQ(render(receipt), 0) << name << ": " << printer.ResultCodeDescription;
        EXPECT_EQ(receipts(), ++made) << name;
    }

    // Neither the closing nor the question about it gets a usable answer, so the host is told that
    // the outcome is unknown. Handing in the same text again must then leave one receipt for both
    // calls, though equal texts otherwise make a receipt each.
    device.misbehave("FF 45", Fault::Cut);
    device.answer("FF 0A", "FF 0A 2F", 1);
    EXPECT_NE(render(receipt), 0);
    EXPECT_THAT(printer.DeclarativeOutput, HasSubstr("Неизвестно"));
    EXPECT_EQ(render(receipt), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(receipts(), made + 1);
}

// At every command in turn, and at some other one when the call is handed in again. Only the text
// may say that nobody knows, and in the end there is one receipt.
TEST_F(Declarative, WhatTheHostHearsAgreesWithTheLedger) {
    // Drops the closing "]}" of the receipt and appends a second item, so that a receipt with an
    // item lost or doubled can be told from a whole one.
    const std::string two = receipt.substr(0, receipt.size() - 2) +
                            R"(,{"name":"Сахар","price":1,)"
                            R"("quantity":1,"vat_type":1}]})";
    // Shared by the whole program, so it has to be set back at the end of the test. The short time
    // keeps the many rounds quick.
    documents::settlingTime = std::chrono::milliseconds(200);
    shifts::OpenSession(printer);
    int before = 0;
    // Lets one fault happen at the given command, whichever that is, and renders. Returns whether
    // the host was told of success and whether the fault came about at all. Unless the text says
    // the outcome is unknown, the receipts added since "before" must be 1 after a success and 0
    // after a failure.
    const auto renderWith = [&](Fault fault, int command) {
        printer.ConnectionParams().Timeout = fault == Fault::Restart ? 50 : 2000;
        printer.FCommandTimeout = fault == Fault::Restart ? 100 : 5000;
        device.misbehave("", fault, 1, command);
        const bool isTold = render(two) == 0;
        // Also takes back a fault that has not come about, so that it cannot strike in a later
        // call.
        const bool hasHappened = device.behave();
        const bool isUnknown = printer.DeclarativeOutput.find("Неизвестно") != std::string::npos;
        EXPECT_TRUE(isUnknown || receipts() - before == isTold)
            << static_cast<int>(fault) << " at command " << command << ": "
            << printer.DeclarativeOutput;
        return std::pair(isTold, hasHappened);
    };
    constexpr Fault faults[] = {Fault::Cut, Fault::Restart, Fault::Restarted, Fault::Vanish};
    for (std::size_t kind = 0; kind < std::size(faults); ++kind)
        for (int command = 1, goesOn = true; goesOn && !HasFailure(); ++command) {
            before = receipts();
            const auto [isTold, hasHappened] = renderWith(faults[kind], command);
            goesOn = hasHappened;
            // The second attempt meets the next kind of fault at a scattered place from 1 to 31:
            // command 3 leads to 22, command 5 to 5. If that fails too, a third attempt without
            // faults has to succeed.
            if (!isTold && !renderWith(faults[(kind + 1) % 4], 1 + command * 7 % 31).first) {
                EXPECT_EQ(render(two), 0) << printer.DeclarativeOutput;
            }
            // However many attempts it took, the ledger has grown by one receipt, with both items
            // in it.
            EXPECT_EQ(receipts(), before + 1) << "at command " << command;
            EXPECT_EQ(till.documents().back().content.all(1059).size(), 2);
        }
    documents::settlingTime = std::chrono::seconds(25);
}

// The register gets prices in kopecks and quantities in millionths.
TEST_F(Declarative, ItemsCountAsTheyWereSent) {
    // Prices and quantities are rounded before they are multiplied. 14.2857 becomes 1429 kopecks,
    // times 7 is 10'003, where the unrounded price would give 10'000. 52.345 becomes 5235, so half
    // a kopeck goes up. The last quantity becomes 0.333333, hence 33'333.30.
    const struct {
        std::string price, quantity;
        std::int64_t total;
    } items[] = {{"14.2857", "7", 10'003},
                 {"52.345", "30", 157'050},
                 {"100000", "0.3333333333333333", 3'333'330}};
    for (const auto& [price, quantity, total] : items) {
        ASSERT_EQ(render(R"({"operation_type":"in","tax_system_type":1,"total_cash":40000,)"
                         R"("items":[{"name":"Чай","vat_type":1,"price":)" +
                         price + ",\"quantity\":" + quantity + "}]}"),
                  0)
            << price << ": " << printer.ResultCodeDescription;
        EXPECT_EQ(till.documents().back().content.part(1020).whole(), total);
    }
}

TEST_F(Declarative, RefusedItemLeavesNoReceipt) {
    // The register's own code comes back to the host unchanged, and the receipt already opened is
    // cancelled.
    device.answer("FF 46", "FF 46 33");
    EXPECT_EQ(render(receipt), 0x33);
    EXPECT_EQ(printer.ResultCode, 0x33);
    EXPECT_EQ(printer.DeclarativeOutput, errorAnswer(0x33, printer.ResultCodeDescription));
    EXPECT_FALSE(isReceiptOpen());
    EXPECT_EQ(receipts(), 0);
}

// Missing paper hides the sum only for a while.
TEST_F(Declarative, ReceiptWhoseSumAwaitsPaperIsNotClosed) {
    // 6B is 107. The register refuses just once, but the call must give up with that code and not
    // close a receipt whose sum it has not seen.
    device.answer("89", "89 6B", 1);
    EXPECT_EQ(render(receipt), 107);
    EXPECT_EQ(receipts(), 0);
}

// The same whether the register still prints what came before.
TEST_F(Declarative, EverythingReachesTheDocument) {
    till.printingTakes(2);
    printer.WaitForPrintingDelay = 1;
    storage::FNBeginSTLVTag(printer);  // the host's own is not used
    // Numbers may come as strings, as in total_cashless, and strings as numbers, as in
    // supplier_inn.
    ASSERT_EQ(render(R"({"operation_type":"in_return","tax_system_type":2,"cashier":"Петров",
        "contact":"a@b.ru","agent_type":1,"supplier_phones":["+71","+72"],"total_cashless":"40.50",
        "operation_property":{"datetime":"2024-03-05T14:07:00+03:00","id":7,"value":"x"},
        "__meta__":{"print_document":false},
        "items":[
          {"name":"Сыр","price":100,"quantity":0.3,"vat_type":3,"measurement":11,"total":30,
           "supplier_info":{"phones":["+73"],"name":"Ферма"},"supplier_inn":7701234567,
           "industry_property":{"id":"030","value":"v"},
           "item_code":{"codes":["MDEyMzQ1Njc4OQ==","c2hvcnQ=",""]}},
          {"name":"Таблетки","price":10.5,"quantity":0.5,"vat_type":9,
           "fraction":{"numerator":1,"denominator":2}}]})"),
              0)
        << printer.ResultCodeDescription;
    const emulator::Document document = till.documents().back();
    const emulator::Tag& content = document.content;
    EXPECT_EQ(content.part(1054).whole(), 2);
    EXPECT_EQ(content.part(1021).text(), "Петров");
    EXPECT_EQ(content.part(1057).whole(), 1);
    EXPECT_EQ(content.all(1171).size(), 2);
    EXPECT_EQ(content.part(1270).part(1273).whole(), 1709636820) << "11:07 in UTC";
    const auto items = content.all(1059);
    ASSERT_EQ(items.size(), 2);
    EXPECT_EQ(items[0].part(1199).whole(), 3) << "which is the driver's tax 5";
    EXPECT_EQ(items[0].part(2108).whole(), 11);
    EXPECT_EQ(items[0].part(1224).part(1225).text(), "Ферма");
    // The ten digits are filled up with spaces to twelve characters.
    EXPECT_EQ(items[0].part(1226).text(), "7701234567  ");
    EXPECT_EQ(emulator::toHex(items[0].part(1265).value), "76");
    // The codes arrive in Base64 and are stored decoded. The ten digits go under 2000, the five
    // letters of "short" under 1300.
    EXPECT_EQ(items[0].part(2000).text(), "0123456789");
    EXPECT_EQ(emulator::toHex(items[0].part(1300).value), "73 68 6F 72 74");
    EXPECT_EQ(items[1].part(1294).whole(), 2);
    EXPECT_EQ(till.setting(17, 1, 7), "2") << "nothing is printed any more";
}

TEST_F(Declarative, WrongTextsReachNoReceipt) {
    const std::string head = R"({"operation_type":"in","tax_system_type":1,)";
    // A null counts as a missing tag. The bad Base64 stands deep inside an item and still has to
    // be found before the receipt is opened.
    const struct {
        std::string json, error;
    } cases[] = {
        {"{", "Json parse error"},
        {"[]", R"(\"\": Conversion from array to object is not supported)"},
        {R"({"operation_type":null})", R"(\"operation_type\" tag missed)"},
        {head + "\"x\":1}", R"(\"items\" tag missed)"},
        {head + "\"items\":{}}", R"(\"items\": Conversion from object to array is not supported)"},
        {head + "\"items\":[1]}",
         R"(\"items\": Conversion from number to object is not supported)"},
        {head + R"("items":[{"price":1}]})", R"(\"name\" tag mised)"},
        {R"({"operation_type":"sale","tax_system_type":1,"items":[]})",
         "unknown operation_type value"},
        {head + R"("total_cash":"much","items":[]})",
         R"(\"total_cash\": Conversion from string to number is not supported)"},
        {head + R"("additional_user_property":{"name":"a"},"items":[]})",
         R"(\"additional_user_property.value\" tag missed)"},
        {head + tea + R"(,"item_code":{"codes":["AAA"]}}]})", "Base64 decode error"},
    };
    for (const auto& [json, error] : cases) {
        sent();
        EXPECT_EQ(render(json), -100) << json;
        EXPECT_EQ(printer.DeclarativeOutput, errorAnswer(-100, error));
        EXPECT_THAT(sentFrom("8D"), testing::IsEmpty());
    }
    // An empty contact is well-formed JSON, so it is refused as a wrong property, with -9 instead
    // of -100.
    EXPECT_EQ(render(head + R"("contact":"","items":[]})"), -9);
    EXPECT_EQ(printer.ResultCodeDescription, "Неверное значение свойства contact.");
    // Deep enough to exhaust the stack of a parser that recurses without a limit. It has to end in
    // an ordinary error.
    const std::string deep = std::string(70'000, '[') + std::string(70'000, ']');
    EXPECT_EQ(render("{\"x\":" + deep + ",\"y\":1}"), -100);
    EXPECT_EQ(printer.ResultCodeDescription, "Json parse error: too deeply nested");
    // Checked before OpenCheck below, which opens a receipt on purpose.
    EXPECT_EQ(device.executed("8D"), 0);

    shifts::OpenSession(printer);
    sales::OpenCheck(printer);
    EXPECT_TRUE(isReceiptOpen());
    // Even a text that cannot be parsed clears away a receipt left open earlier.
    EXPECT_EQ(render("{"), -100);
    EXPECT_FALSE(isReceiptOpen()) << "cancelled even so";
}

}  // namespace
