// From an empty fiscal storage to a closed shift, through the public members. The ledger is what
// the tax office would read.

#include <regex>
#include <sstream>

#include "Host.h"
#include "emulator/till/Till.h"

using namespace talvex;
using emulator::Document;
using emulator::Fault;
using emulator::Form;

namespace {

// Whole roubles only, so no rounding is needed: 70 becomes 700000 ten-thousandths.
constexpr CURRENCY roubles(std::int64_t amount) { return {amount * 10'000}; }

// Starts from a storage without documents, so a test has to call registerStorage() before it
// sells. The steps set the driver's properties and then call one method through run(), as a shop's
// program would.
class FiscalStorage : public Host {
  protected:
    FiscalStorage() {
        till.replaceStorage();
        connectTo(device.listen());
        driver->Set_AutoOpenSession(VARIANT_FALSE);
        driver->Set_UseCommandTimeout(VARIANT_TRUE);
        driver->Set_CommandTimeout(200);
    }

    template <class Interface>
    void run(HRESULT (Interface::*method)(LONG*)) {
        // The assertion leaves only this method: after a failure the test goes on with its next
        // step.
        ASSERT_EQ(call(method), 0) << resultText();
    }

    void registerStorage() {
        driver->Set_INN(String("7701234567").get());
        driver->Set_KKTRegistrationNumber(String("0000000001012345").get());
        driver->Set_TaxType(1);
        driver->Set_WorkMode(0);
        run(&ITalvex48::FNBuildRegistrationReport);
    }

    // 1 is a sale, 2 its return.
    void item(LONG checkType, const char* name, double quantity, std::int64_t price) {
        // Set for each item, because opening a correction uses the same property with another way
        // of counting.
        driver->Set_CheckType(checkType);
        driver->Set_StringForPrinting(String(name).get());
        driver->Set_Quantity(quantity);
        driver->Set_Price(roubles(price));
        driver->Set_Department(1);
        driver->Set_Tax1(1);
        driver->Set_PaymentTypeSign(4);
        driver->Set_PaymentItemSign(1);
        run(&ITalvex48::FNOperation);
    }

    void pay(std::int64_t cash) {
        // The property still holds the name of the last item, which does not belong to the
        // closing.
        driver->Set_StringForPrinting(nullptr);
        driver->Set_Summ1(roubles(cash));
        driver->Set_TaxType(1);
        run(&ITalvex48::FNCloseCheckEx);
        run(&ITalvex45::WaitForPrinting);
    }

    emulator::Till till{device};
};

TEST_F(FiscalStorage, HoldsEveryDocumentOnce) {
    run(&ITalvex::Connect);
    registerStorage();
    run(&ITalvex45::OpenSession);

    // The register executes the command but its answer is lost. Unlike the program in DayTest,
    // run() asks once and expects 0, so the driver itself has to find out that the item is there.
    // Sending it again would show in the ledger.
    device.misbehave("FF 46", Fault::LoseAnswer);
    item(1, "Чай", 1.5, 100);
    driver->Set_UserAttributeName(String("Столик").get());
    driver->Set_UserAttributeValue(String("7").get());
    run(&ITalvex48::FNSendUserAttribute);
    item(1, "Сахар", 2, 40);
    device.misbehave("FF 45", Fault::LoseAnswer);
    pay(300);
    CURRENCY change = {};
    driver->Get_Change(&change);
    // 1.5 x 100 + 2 x 40 is 230, so 300 in cash leaves 70.
    EXPECT_EQ(change.int64, roubles(70).int64);

    item(2, "Сахар", 1, 40);
    pay(40);

    // A correction in one step, and one with items.
    driver->Set_CorrectionType(0);
    driver->Set_CalculationSign(1);
    driver->Set_Summ1(roubles(12));
    driver->Set_Summ2(roubles(12));
    run(&ITalvex48::FNBuildCorrectionReceipt2);
    driver->Set_CheckType(0);  // opening counts from a sale, items count from 1
    run(&ITalvex48::FNOpenCheckCorrection);
    item(1, "Хлеб", 1, 30);
    pay(30);
    run(&ITalvex::PrintReportWithCleaning);

    const std::vector<Document> documents = till.documents();
    std::vector<Form> forms;
    for (const Document& document : documents) {
        forms.push_back(document.form);
        // The form was added just before, so the size is this document's place counted from 1, and
        // the numbers must run without a gap or a repetition.
        EXPECT_EQ(document.number, forms.size()) << "a document is missing or stands there twice";
        if (document.form != Form::Receipt) continue;
        std::int64_t items = 0;
        // For the sale, the items' 15000 and 8000 kopecks must make the 23000 of the total.
        for (const auto& part : document.content.all(1059)) items += part.part(1043).whole();
        EXPECT_EQ(items, document.content.part(1020).whole()) << "items and total";
    }
    EXPECT_THAT(forms, testing::ElementsAre(Form::Registration, Form::ShiftOpening, Form::Receipt,
                                            Form::Receipt, Form::Correction, Form::Correction,
                                            Form::ShiftClosing));
    // The third document, after the registration and the opening of the shift.
    const auto& sale = documents[2].content;
    EXPECT_EQ(sale.part(1020).whole(), 23'000);
    EXPECT_EQ(sale.part(1084).part(1085).text(), "Столик");
    EXPECT_EQ(sale.part(1084).part(1086).text(), "7");
}

// The full status has numbers, a date and a time of its own, under the same names.
TEST_F(FiscalStorage, TellsTheSameWhateverStatusTheDriverAsksFor) {
    using I = ITalvex49;
    // The setting, the last exchange, what only the short status tells, and the firmware's
    // versions.
    const std::regex mayDiffer(
        "(StatusCommand|ECR(In|Out)put|.*Voltage|XState|QuantityOfOperations|PreviousECRMode|"
        "PrinterHeadTemperature|(ECR|FM)(Soft.*|Build))=.*");
    std::vector<std::vector<std::string>> seen;
    const int port = device.listen();
    for (const auto command :
         {STATUS_COMMAND_SHORT, STATUS_COMMAND_DRIVER_SELECTION, STATUS_COMMAND_LONG}) {
        SCOPED_TRACE(command);
        // Each way of asking gets a till, a driver and a day of its own, so that the first pass
        // can serve as the measure for the others.
        emulator::Till same(device);
        same.setOperations(152, 700);
        driver = createDriver();
        connectTo(port);
        driver->Set_StatusCommand(command);
        // Nobody opens the shift here: the first item finds it closed and the second finds it
        // open.
        driver->Set_AutoOpenSession(VARIANT_TRUE);
        // The host's own value must outlast the status requests, though the register has a serial
        // number too.
        driver.set(&I::Set_SerialNumber, "ITEM1");
        std::vector<std::string>& values = seen.emplace_back();
        const auto look = [&](const std::string& step) {
            std::istringstream lines(properties());
            // The step is put in front of the line, so that a difference also tells when it arose.
            for (std::string line; std::getline(lines, line);)
                if (!std::regex_match(line, mayDiffer)) values.push_back(step + ": " + line);
        };
        run(&I::WaitForPrinting);
        look("the first wait");
        for (const std::string shift : {"closed", "open"}) {
            item(1, "Чай", 1, 100);
            EXPECT_EQ(driver.get(&I::Get_SerialNumber), "ITEM1") << shift;
            look("an item, the shift " + shift);
        }
        // Two items at 100 each, paid exactly.
        pay(200);
        EXPECT_EQ(driver.get(&I::Get_DocumentNumber), 3);
        look("a closing");
        run(&I::FNPrintDocument);
        // Printing an earlier document must leave the number as the closing set it.
        EXPECT_EQ(driver.get(&I::Get_DocumentNumber), 3);
        look("a printed document");
        // Stops here if the lists differ in length, since the loop goes through both by the same
        // index.
        ASSERT_EQ(values.size(), seen[0].size());
        for (std::size_t i = 0; i < values.size(); ++i) EXPECT_EQ(values[i], seen[0][i]);
        // The driver is a member and would outlive this round's till, so it is released while the
        // till is still there.
        driver = {};
    }
}

}  // namespace
