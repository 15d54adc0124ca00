// A shop switches the copies on, sells, and prints the receipt once more.

#include "automation/Host.h"
#include "emulator/till/Till.h"

using namespace talvex;
using testing::HasSubstr;

namespace {

class ReceiptCopies : public Host {
  protected:
    template <class Interface>
    void run(HRESULT (Interface::*method)(LONG*)) {
        ASSERT_EQ(call(method), 0) << resultText();
    }

    emulator::Till till{device};
};

TEST_F(ReceiptCopies, AreFoundAndPrintedAgain) {
    driver->Set_RegistryParamName(String("DBPlugin\\EnabledDB").get());
    driver->Set_RegistryParamType(3);
    driver->Set_RegistryParamValue(String("true").get());
    run(&ITalvex49::WriteRegistryParam);
    connectTo(device.listen());  // the settings have just been read again
    run(&ITalvex::Connect);
    run(&ITalvex45::OpenSession);

    driver->Set_StringForPrinting(String("Чай").get());
    driver->Set_Quantity(2);
    driver->Set_Price({502'500});
    run(&ITalvex::Sale);
    driver->Set_StringForPrinting(String("").get());
    driver->Set_Summ1({2'000'000});
    run(&ITalvex::CloseCheck);

    const emulator::Document receipt = till.documents().back();
    till.clearTape();
    driver->Set_DocumentNumber(static_cast<LONG>(receipt.number));
    run(&ITalvex48::DBPrintDocument);
    EXPECT_EQ(driver.get(&ITalvex48::Get_DBDocType), 1);
    EXPECT_THAT(till.tape(), HasSubstr("КАССОВЫЙ ЧЕК/ПРИХОД\nЧай"));
    EXPECT_THAT(till.tape(), HasSubstr("ФП:" + std::to_string(receipt.sign)));

    driver->Set_SessionNumber(1);
    run(&ITalvex48::DBQueryDocumentsInSession);
    run(&ITalvex48::DBGetNextDocument);
    EXPECT_EQ(driver.get(&ITalvex48::Get_DBDocType), 5) << "the shift's opening";
    run(&ITalvex48::DBPrintNextDocument);
    EXPECT_EQ(call(&ITalvex48::DBGetNextDocument), -41);
}

}  // namespace
