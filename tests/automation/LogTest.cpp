// What the log of a till may be shown to others.

#include <talvex/addin.h>

#include "automation/Host.h"
#include "emulator/till/Till.h"
#include "foundation/CodePage.h"
#include "platform/Files.h"

using namespace talvex;
using testing::HasSubstr;
using testing::Not;

namespace {

class CallLog : public Host {
  protected:
    CallLog() {
        driver->Set_ComLogFile(String(file().string()).get());
        driver->Set_LogOn(VARIANT_TRUE);
        connectTo(device.listen());
    }
    Path file() const { return folder.path() / "till.log"; }
    std::string log() {
        driver->Set_LogOn(VARIANT_FALSE);
        const Bytes bytes = readFile(file());
        return decode(bytes, AnsiPage);
    }
};

TEST_F(CallLog, ShowsNamesAndValues) {
    driver->Set_CutType(VARIANT_TRUE);
    driver->Set_StringForPrinting(String("Чай").get());
    driver->Set_Date(45356);
    driver->Set_FiscalSign(-1);
    call(&ITalvex::Beep);
    VARIANT_BOOL busy = 0;
    driver->SetFieldSize(77'777);
    driver->MethodSupported(&busy);
    const std::string text = log();
    EXPECT_THAT(text, HasSubstr("TVXTalvex Set_CutType: True"));
    EXPECT_THAT(text, HasSubstr("TVXTalvex Set_StringForPrinting: Чай"));
    EXPECT_THAT(text, HasSubstr("TVXTalvex Set_Date: 05.03.2024"));
    EXPECT_THAT(text, HasSubstr("TVXTalvex Set_FiscalSign: 4294967295"));
    EXPECT_THAT(text, HasSubstr("TVXTalvex Beep: 0"));
    EXPECT_THAT(text, Not(HasSubstr("77777")));
}

// A run through everything that takes or gives a password, by every road.
TEST_F(CallLog, HoldsNoPasswordOfAWholeRun) {
    constexpr LONG password = 87654321;
    const String digits("87654321");
    emulator::Till till(device);
    till.set(2, 30, 1, "87654321");
    device.answer("F3", "F3 00");
    device.answer("65", "65 00 01 02 03 00 05 03 18");

    driver->Set_Password(password);
    driver->Set_SysAdminPassword(password);
    driver->Set_LDSysAdminPassword(password);
    driver->Set_SCPassword(password);
    driver->Set_NewSCPassword(password);
    driver->Set_NewPasswordTI(password);
    Variant value(password);
    invoke(u"Password", DISPATCH_PROPERTYPUT, {value});
    Ptr<ILanguageExtender> addin;
    driver->QueryInterface(IID_ILanguageExtender, addin.receiveVoid());
    LONG index = 0;
    addin->FindProp(String("Пароль").get(), &index);
    addin->SetPropVal(index, &value);
    addin->GetPropVal(index, &value);

    EXPECT_EQ(call(&ITalvex::Connect), 0) << resultText();
    driver->Set_RNM(String("1").get());
    EXPECT_EQ(call(&ITalvex::Fiscalization), 0) << resultText();
    EXPECT_EQ(call(&ITalvex14::SetSCPassword), 0);
    EXPECT_THAT(driver.get(&ITalvex::Get_ECRInput), HasSubstr("B1 7F 39 05"));
    driver->Set_TransferBytes(digits.get());
    driver.get(&ITalvex11::Get_TransferByte);
    driver->Set_RegistryParamName(String("Param\\SysAdminPassword").get());
    driver->Set_RegistryParamType(1);
    driver->Set_RegistryParamValue(digits.get());
    EXPECT_EQ(call(&ITalvex49::WriteRegistryParam), 0);
    EXPECT_EQ(call(&ITalvex49::ReadRegistryParam), 0);
    EXPECT_EQ(driver.get(&ITalvex49::Get_RegistryParamValue), "87654321");

    driver->Set_TableNumber(2);
    driver->Set_RowNumber(30);
    EXPECT_EQ(call(&ITalvex::ReadTable), 0) << resultText();
    EXPECT_THAT(driver.get(&ITalvex::Get_ECROutput), HasSubstr("B1 7F 39 05"));
    EXPECT_EQ(driver.get(&ITalvex::Get_ValueOfFieldInteger), password);
    driver->Set_TableNumber(4);  // the value is still that of the table before
    EXPECT_EQ(driver.get(&ITalvex::Get_ValueOfFieldString), "87654321");
    driver.get(&ITalvex::Get_ECROutput);
    driver->Set_ValueOfFieldInteger(password);
    driver->Set_ValueOfFieldString(digits.get());
    driver->Set_TableNumber(2);
    EXPECT_EQ(call(&ITalvex::WriteTable), 0) << resultText();
    call(&ITalvex7::SaveParams);
    call(&ITalvex48::LoadParams);

    std::istringstream lines(log());
    int hidden = 0;
    for (std::string line; std::getline(lines, line);) {
        hidden += line.find("***") != std::string::npos;
        for (const char* form : {"87654321", "B1 7F 39 05", "B17F3905", "b1 7f 39 05"})
            EXPECT_THAT(line, Not(HasSubstr(form)));
    }
    EXPECT_GT(hidden, 10);
}

}  // namespace
