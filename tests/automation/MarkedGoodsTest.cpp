// A marked item from its check to the ledger, through the public members, while the marking-code
// device service listens.

#include <thread>

#include "Host.h"
#include "bridge/EsmBridge.h"
#include "emulator/till/Till.h"
#include "foundation/StorageRoot.h"

using namespace talvex;

namespace {

EsmBridge& service() { return loadEsmBridge(ESM_BRIDGE_LIBRARY); }

class MarkedGoods : public Host {
  protected:
    template <class Interface>
    void run(HRESULT (Interface::*method)(LONG*)) {
        ASSERT_EQ(call(method), 0) << resultText();
    }

    template <class Done>
    static void waitFor(Done done) {
        for (int i = 0; i < 2000 && !done(); ++i)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        EXPECT_TRUE(done());
    }

    emulator::Till till{device};
};

TEST_F(MarkedGoods, AreCheckedSoldAndReported) {
    changeSettings(SettingsRoot::User, [](SettingsKey& root) {
        root.make("SOFTWARE\\Veltaria\\Talvex\\Bridge").values["Library"] =
            std::string(ESM_BRIDGE_LIBRARY);
    });
    service().start();
    driver = createDriver();
    connectTo(device.listen());
    run(&ITalvex::Connect);
    waitFor([] { return service().isConnected(); });
    const std::string request =
        "{\"ecrSerial\":\"" + till.setting(18, 1, 1) + "\",\"function\":\"connect\"}";
    waitFor([&] { return service().ask(request).find("\"code\": 0") != std::string::npos; });

    run(&ITalvex45::OpenSession);
    driver->Set_BarCode(String("0104601234567890215ABC").get());
    driver->Set_ItemStatus(1);
    run(&ITalvex48::FNCheckItemBarcode);
    EXPECT_EQ(driver.get(&ITalvex48::Get_KMServerCheckingStatus), 15);
    run(&ITalvex48::FNAcceptMarkingCode);
    driver->Set_CheckType(1);
    driver->Set_Quantity(1);
    driver->Set_Price({100'000});
    driver->Set_PaymentTypeSign(4);
    driver->Set_PaymentItemSign(33);
    run(&ITalvex48::FNOperation);
    run(&ITalvex48::FNSendItemBarcode);
    driver->Set_Summ1({100'000});
    run(&ITalvex48::FNCloseCheckEx);

    const emulator::Tag receipt = till.documents().back().content;
    EXPECT_EQ(receipt.part(1059).part(2106).whole(), 15);
    waitFor([] {
        const auto messages = service().messages();
        return !messages.empty() && messages.back().find("\"receiptData\"") != std::string::npos;
    });
    driver = {};
    waitFor([] { return !service().isConnected(); });
}

}  // namespace
