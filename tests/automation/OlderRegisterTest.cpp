// What programs of older registers see: texts that are bytes, whole numbers in narrow fields, and a
// log without the codes of fiscalization.

#include "automation/Host.h"
#include "emulator/till/Till.h"
#include "foundation/CodePage.h"
#include "platform/Files.h"

using namespace talvex;
using testing::HasSubstr;
using testing::Not;

namespace {

class OlderRegister : public Host {};

TEST_F(OlderRegister, PropertiesKeepTheirWidth) {
    EXPECT_EQ(driver.get(&ITalvex44::Get_SlipStringInterval), 24);
    driver->Set_SlipStringInterval(0xC0);
    driver->Set_SlipStringIntervals(String("abc").get());
    const std::string intervals = driver.get(&ITalvex::Get_SlipStringIntervals);
    EXPECT_THAT(intervals, testing::StartsWith("abcАА"));
    EXPECT_EQ(encode(intervals, AnsiPage).size(), 199u);
    driver->Set_TotalFont(-1);
    EXPECT_EQ(driver.get(&ITalvex::Get_TotalFont), 255);
    driver->Set_WareCode(65'537);
    EXPECT_EQ(driver.get(&ITalvex48::Get_WareCode), 1);
}

TEST_F(OlderRegister, RefusesFuelAndStornosOfTheStorage) {
    connectTo(device.listen());
    EXPECT_EQ(call(&ITalvex::OilSale), -12);
    EXPECT_EQ(call(&ITalvex48::FNStorno), -12);
    EXPECT_EQ(resultText(), "Не поддерживается в данной версии драйвера");
    EXPECT_EQ(device.transcript(), "");
}

TEST_F(OlderRegister, LogHoldsNoCodeOfFiscalization) {
    const Path file = folder.path() / "till.log";
    driver->Set_ComLogFile(String(file.string()).get());
    driver->Set_LogOn(VARIANT_TRUE);
    connectTo(device.listen());
    emulator::Till till(device, emulator::Model::Plain);

    driver->Set_NewPasswordTI(87654321);
    driver->Set_RNM(String("1").get());
    driver->Set_INN(String("1").get());
    EXPECT_EQ(call(&ITalvex::Fiscalization), 0) << resultText();
    driver->Set_RegistrationNumber(1);
    EXPECT_EQ(call(&ITalvex::GetFiscalizationParameters), 0) << resultText();
    EXPECT_EQ(driver.get(&ITalvex::Get_Password), 87654321);
    EXPECT_THAT(driver.get(&ITalvex::Get_ECROutput), HasSubstr("B1 7F 39 05"));

    driver->Set_PermitActivizationCode(987654);
    EXPECT_EQ(call(&ITalvex48::MFPSetPermitActivizationCode), 0) << resultText();
    EXPECT_EQ(device.executed("EC 1E000000 987654"), 1);
    driver->Set_PermitActivizationCode(0);
    EXPECT_EQ(call(&ITalvex48::MFPGetPermitActivizationCode), 0) << resultText();
    EXPECT_EQ(driver.get(&ITalvex48::Get_PermitActivizationCode), 987654);
    EXPECT_THAT(driver.get(&ITalvex::Get_ECROutput), HasSubstr("98 76 54"));

    driver->Set_LogOn(VARIANT_FALSE);
    std::istringstream lines(decode(readFile(file), AnsiPage));
    for (std::string line; std::getline(lines, line);)
        for (const char* secret : {"87654321", "B1 7F 39 05", "987654", "98 76 54"})
            EXPECT_THAT(line, Not(HasSubstr(secret)));
}

}  // namespace
