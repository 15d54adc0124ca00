// The receipt export as a host sets it up.

#include "automation/Host.h"
#include "emulator/till/Till.h"

using namespace talvex;
using testing::HasSubstr;

namespace {

class ReceiptExport : public Host {};

TEST_F(ReceiptExport, KeepsItsSettingsBesideTheDrivers) {
    EXPECT_EQ(driver.get(&ITalvex48::Get_CashControlProtocols),
              "Cash Control 1.31\r\nPos Control\r\nCash Control 2.11");
    driver->Set_CashControlHost(String("192.168.1.7").get());
    driver->Set_CashControlUseTCP(VARIANT_FALSE);
    driver->Set_ccProtocol(cpCashControl_2_11);
    driver->Set_ccHeaderLineCount(3);
    EXPECT_EQ(call(&ITalvex7::SaveParams), 0) << resultText();
    driver->Set_ccHeaderLineCount(5);
    EXPECT_EQ(call(&ITalvex48::LoadCashControlParams), 0);
    EXPECT_EQ(driver.get(&ITalvex47::Get_ccHeaderLineCount), 3);

    driver = createDriver();
    EXPECT_EQ(driver.get(&ITalvex6::Get_CashControlHost), "192.168.1.7");
    TCashControlProtocol protocol = cpCashControl;
    driver->Get_ccProtocol(&protocol);
    EXPECT_EQ(protocol, cpCashControl_2_11);
    VARIANT_BOOL usesTcp = VARIANT_TRUE;
    driver->Get_CashControlUseTCP(&usesTcp);
    EXPECT_EQ(usesTcp, VARIANT_FALSE);

    const auto file = folder.path() / "user" / "CashControl.cfg";
    std::filesystem::remove(file);
    std::filesystem::create_directories(file / "in the way");
    EXPECT_EQ(call(&ITalvex7::SaveParams), -8);
    EXPECT_THAT(resultText(), HasSubstr("Ошибка записи параметров: "));
}

}  // namespace
