// Marked goods are sold, and at every command in turn something goes wrong: each item has its code
// all the same, no code is in two receipts, and the marking-code device service hears of each
// receipt once, with its own codes.

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <nlohmann/json.hpp>
#include <thread>

#include "bridge/EsmBridge.h"
#include "foundation/Base64.h"
#include "foundation/StorageRoot.h"
#include "onec/DeviceFixture.h"
#include "onec/device/Printing1C.h"
#include "onec/receipts/Marking3.h"
#include "onec/receipts/ProcessCheck.h"
#include "onec/receipts/Receipts3.h"

using emulator::Fault;
using emulator::Form;

namespace {

using Codes = std::vector<std::string>;

// The requests of standard 3 and the declarative JSON carry marking codes in base64. sellPlainly
// is the exception: it hands the driver the code as it is.
std::string base64(const std::string& code) {
    return EncodeBase64(Bytes(code.begin(), code.end()));
}

// Goes through question and decision under one GUID. Since "g" serves for every code, the decision
// has to follow its own question before the next code is asked about. The last argument of
// ConfirmKM is 0 for a piece that is to be sold and 1 for one that is not.
void checkCode(TDevice1C& device, const std::string& code, bool isSold) {
    std::string answer;
    standard3::RequestKM(
        device,
        fmt::format("<RequestKM GUID=\"g\" MarkingCode=\"{}\" PlannedStatus=\"1\"/>", base64(code)),
        answer);
    standard3::ConfirmKM(device, "g", isSold ? 0 : 1);
}

void sell3(TDevice1C& device, const Codes& codes) {
    std::string lines, answer;
    // Each piece costs 10 and the cash is fixed at 20, so the request adds up for exactly two
    // codes.
    for (const std::string& code : codes)
        lines += fmt::format(
            "<FiscalString Name=\"Сыр\" Quantity=\"1\" PriceWithDiscount=\"10\" "
            "AmountWithDiscount=\"10\" VATRate=\"20\" MarkingCode=\"{}\"/>",
            base64(code));
    standard3::ProcessCheck(
        device, false,
        "<CheckPackage><Parameters OperationType=\"1\" TaxationSystem=\"0\"/><Positions>" + lines +
            "</Positions><Payments Cash=\"20\" ElectronicPayment=\"0\" PrePayment=\"0\" "
            "PostPayment=\"0\" Barter=\"0\"/></CheckPackage>",
        answer);
}

void sellDeclared(TDevice1C& device, const Codes& codes) {
    std::vector<std::string> items;
    for (const std::string& code : codes)
        items.push_back(fmt::format(R"({{"name":"Сыр","price":10,"quantity":1,"vat_type":1,)"
                                    R"("item_code":{{"codes":["{}"]}}}})",
                                    base64(code)));
    // As in sell3, the total is fixed: two pieces at 10 make the 20 in cash.
    device.Driver().set(
        &ITalvex49::Set_DeclarativeInput,
        fmt::format(R"({{"operation_type":"in","tax_system_type":1,"total_cash":20,"items":[{}]}})",
                    fmt::join(items, ",")));
    device.Driver().hope();
    device.Do(&ITalvex49::RenderDeclarativeDocument);
}

// A program that makes the receipt itself. It looks whether that is complete, and for the document
// when the closing fails.
void sellPlainly(TDevice1C& device, const Codes& codes) {
    using I = ITalvex49;
    const TMainObject& driver = device.Driver();
    driver.hope();
    device.SetAdminPassword();
    // Connects and sets the password anew before it asks, because it also runs right after a
    // failed closing.
    const auto lastDocument = [&] {
        device.WaitForConnect();
        device.SetAdminPassword();
        device.Do(&I::FNGetStatus);
        return driver.get(&I::Get_DocumentNumber);
    };
    // Must be read before the receipt is opened: the failed closing below is judged by whether
    // this number has moved on.
    const LONG before = lastDocument();
    device.CancelReceipt();
    driver.set(&I::Set_CheckType, 0);
    device.Do(&I::OpenCheck);
    for (const std::string& code : codes) {
        driver.set(&I::Set_CheckType, 1);
        driver.set(&I::Set_Quantity, 1);
        // Currency counts ten-thousandths, so 100'000 is a price of 10 and the two pieces come to
        // 200'000, which is 20.
        driver.set(&I::Set_Price, Currency{100'000});
        driver.set(&I::Set_Summ1Enabled, false);
        driver.set(&I::Set_PaymentTypeSign, 4);
        driver.set(&I::Set_PaymentItemSign, 33);
        driver.set(&I::Set_BarCode, code);
        device.Do(&I::FNOperation);
        device.Do(&I::FNSendItemBarcode);
    }
    device.Do(&I::CheckSubTotal);
    // An item that was lost or entered twice changes the subtotal. Throwing here, before the
    // closing, lets insist begin the sale again instead of closing a wrong receipt.
    if (driver.get(&I::Get_Summ1) != Currency{200'000}) throw std::runtime_error("incomplete");
    driver.set(&I::Set_Summ1, Currency{200'000});
    // An error from the closing doesn't prove that the receipt wasn't closed. Only an unchanged
    // document number does, and only then may the caller try again; a retry after a closing that
    // went through would put the same codes into a second receipt. The number is asked for only
    // when the closing reports an error.
    if (driver.run(&I::FNCloseCheckEx) != 0 && lastDocument() == before)
        throw std::runtime_error("not closed");
}

// One way for a program to sell. The function gets two codes and has to throw when the sale
// failed, since insist repeats it on that sign alone. With tagsComeFirst the same function runs
// against a till set to take tags first, and shifts are not opened automatically.
struct Road {
    const char* name;
    void (*sell)(TDevice1C&, const Codes&);
    bool tagsComeFirst = false;

    // GoogleTest finds this by argument-dependent lookup and shows the name in its messages
    // instead of the bytes of the struct.
    friend void PrintTo(const Road& road, std::ostream* stream) { *stream << road.name; }
};
constexpr Road roads[] = {{"Standard3", sell3},
                          {"Standard3TagsFirst", sell3, true},
                          {"Declared", sellDeclared},
                          {"DeclaredTagsFirst", sellDeclared, true},
                          {"Plain", sellPlainly}};

// Sells through one road again and again while the emulated till misbehaves at a chosen command.
// The constructor connects till, driver and code service; failAtEachCommand learns the commands of
// an undisturbed sale and then breaks them one by one; sell repeats what failed and compares the
// receipts in the till and the reports at the service with the same expected text. That text
// covers the whole life of the fixture, so a code that turns up late or twice is noticed in any
// later sale too.
class MarkedReceipts : public Device1C, public testing::WithParamInterface<Road> {
  protected:
    MarkedReceipts() {
        // The order matters from here on: the path of the library is stored and the service
        // started before the listener is created, because a driver looks for the service at its
        // creation.
        changeSettings(SettingsRoot::User, [](SettingsKey& root) {
            root.make("SOFTWARE\\Veltaria\\Talvex\\Bridge").values["Library"] =
                std::string(ESM_BRIDGE_LIBRARY);
        });
        service().start();
        listener.emplace();
        till.set(17, 1, 17, "4");
        till.set(10, 1, 29, "4");
        if (GetParam().tagsComeFirst) till.takeTagsFirst();
        driver.set(&ITalvex49::Set_UseCommandTimeout, true);
        driver.set(&ITalvex49::Set_CommandTimeout, 5000);
        object.Open3();
        call([&] { printing::OpenShift(object); });
        driver.set(&ITalvex49::Set_AutoOpenSession, !GetParam().tagsComeFirst);
        // Waits until the service answers for the serial number of this very till. A connection
        // alone doesn't show that it knows the register.
        const std::string request =
            "{\"ecrSerial\":\"" + till.setting(18, 1, 1) + "\",\"function\":\"connect\"}";
        EXPECT_TRUE(comes([&] {
            return service().isConnected() &&
                   service().ask(request).find("\"code\": 0") != std::string::npos;
        }));
    }

    static EsmBridge& service() { return loadEsmBridge(ESM_BRIDGE_LIBRARY); }

    // Asks every 10 ms, at most 500 times, so it gives up after about five seconds. The condition
    // is evaluated once more for the result, so it must bear being asked again after it has come
    // true.
    template <class Done>
    static bool comes(Done done) {
        for (int i = 0; i < 500 && !done(); ++i)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        return done();
    }

    // Gives the text of the failure, or an empty string when the work went through. What an
    // earlier attempt left open is cancelled first, within the same guarded call, so a fault
    // during the cancelling counts as a failed attempt as well.
    std::string run(const std::function<void()>& work) {
        return failure([&] {
            call([&] {
                receipts::CancelLeftOpen(object);
                work();
            });
        });
    }
    // By a person who tries again.
    std::string insist(const std::function<void()>& work) {
        // An attempt that succeeds wipes out the failures before it. The texts come back, joined,
        // only when all three attempts have failed.
        std::string told, texts;
        for (int attempt = 0; attempt < 3; ++attempt) {
            told = run(work);
            if (told.empty()) return "";
            texts += told + " / ";
        }
        return texts;
    }

    // One line for each receipt in the till, such as "5: code code", and other documents are left
    // out. An item without a code still adds its space, so the missing code shows in the
    // comparison.
    std::string sold() const {
        std::string text;
        for (const auto& document : till.documents()) {
            if (document.form != Form::Receipt) continue;
            text += fmt::format("{}:", document.number);
            for (const auto& item : document.content.all(1059)) {
                text += " ";
                for (const auto& code : item.all(2000))
                    text.append(code.value.begin(), code.value.end());
            }
            text += "\n";
        }
        return text;
    }
    // Builds the same lines as sold, but from what the service was told, so both can be compared
    // with one expected text. A receipt that was reported twice gives two lines.
    static std::string reported() {
        std::string text;
        for (const std::string& message : service().messages()) {
            if (message.find("\"receiptData\"") == message.npos) continue;
            const auto event = nlohmann::json::parse(message);
            const auto& receipt = event["data"]["receiptImcData"];
            text += fmt::format("{}:", receipt["receipt_id"].get<int>());
            for (const auto& code : receipt["ki"]) text += " " + code["ki"].get<std::string>();
            text += "\n";
        }
        return text;
    }

    // Two pieces are sold and a third one stays in the shop. Gives the commands that it took.
    std::vector<std::string> sell(const std::string& number, const std::string& where) {
        // Ten fixed digits, five for the sale and one for the piece: sale 00007 and piece 1 give
        // 0104601234000071. No two sales share a number, so a code in the wrong receipt can be
        // traced to its origin.
        const auto code = [&](int item) { return "0104601234" + number + std::to_string(item); };
        device.takeCommands();
        std::string told;
        // The piece that stays is checked between the two that are sold, so its refusal must
        // neither reach the receipt nor disturb the decision on the first one.
        for (const int item : {1, 0, 2})
            told += insist([&] { checkCode(object, code(item), item != 0); });
        told += insist([&] { GetParam().sell(object, {code(1), code(2)}); });
        EXPECT_TRUE(told.empty()) << where << ": " << told;
        device.behave();
        // Taken before the status is asked below, so that this question is not among the commands
        // that failAtEachCommand counts.
        auto commands = device.takeCommands();
        call([&] { object.Do(&ITalvex49::GetECRStatus); });
        // The number is taken from the till, because faults and retries may use up numbers. What
        // is tested is that this receipt has these two codes, in this order, and is there once.
        expected += fmt::format("{}: {} {}\n", till.documents().back().number, code(1), code(2));
        EXPECT_EQ(sold(), expected) << where;
        // The service hears of a receipt with some delay. The result can be ignored, since the
        // comparison that follows shows what is missing.
        comes([&] { return reported().size() >= expected.size(); });
        EXPECT_EQ(reported(), expected) << where;
        return commands;
    }

    // The second sale runs without faults and gives the commands to break; the loop then makes one
    // sale for each of them. It ends at the first failure, because the expected text is cumulative
    // and every later comparison would fail with it.
    void failAtEachCommand(Fault fault) {
        sell("00000", "");  // the first receipt takes questions that others don't
        const auto commands = sell("99999", "");
        const auto isItem = [](const auto& command) { return command.starts_with("FF 46"); };
        // Counted from 1 like the loop: an item at offset 11 is command 12. Without any item the
        // result lies one beyond the last command, and nothing is skipped.
        const auto firstItem = std::ranges::find_if(commands, isItem) - commands.begin() + 1;
        for (int command = 1; command <= std::ssize(commands) && !HasFailure(); ++command) {
            // Between the last question and the item nobody can tell.
            if (GetParam().tagsComeFirst && fault == Fault::Restarted && command == firstItem)
                continue;
            // The driver may take twice the time-out for a whole command: 100 for a restart, 4000
            // for the other faults.
            const int timeout = fault == Fault::Restart ? 50 : 2000;
            object.Params.Timeout = timeout;
            driver.set(&ITalvex49::Set_CommandTimeout, 2 * timeout);
            device.misbehave("", fault, 0, command);
            // Whoever makes a receipt call by call would have to remember more.
            if (GetParam().sell != sellPlainly)
                device.misbehave("", Fault::Cut, 0, command + 1 + command % 9);
            // The text names the command as the undisturbed sale had it; after a fault the real
            // sequence may differ.
            sell(fmt::format("{:05}", command),
                 fmt::format("at command {}, {}", command, commands[command - 1].substr(0, 5)));
        }
    }

    std::string expected;
    std::optional<TMainObject> listener;  // the driver looks for the service when one is created
};

TEST_P(MarkedReceipts, SurviveALostAnswer) { failAtEachCommand(Fault::Cut); }
TEST_P(MarkedReceipts, SurviveARestart) { failAtEachCommand(Fault::Restart); }
TEST_P(MarkedReceipts, SurviveARestartThatNobodyNoticed) { failAtEachCommand(Fault::Restarted); }

// The names become part of the test names, so GoogleTest needs them unique and made of letters and
// digits.
INSTANTIATE_TEST_SUITE_P(Roads, MarkedReceipts, testing::ValuesIn(roads),
                         [](const auto& info) { return std::string(info.param.name); });

}  // namespace
