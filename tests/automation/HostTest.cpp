// The driver as host programs meet it: created by name through the class store, called through its
// interface table and by name.

#include <cstdio>
#include <cstring>

#include "automation/Host.h"
#include "emulator/till/Till.h"
#include "platform/ClassStore.h"
#include "platform/SettingsStore.h"

using namespace talvex;

namespace {

TEST_F(Host, MakesARegisterBeep) {
    connectTo(device.listen());
    EXPECT_EQ(call(&ITalvex::Beep), 0);
    EXPECT_EQ(resultText(), "Ошибок нет");
    EXPECT_THAT(device.transcript(), testing::HasSubstr("H 05\nR 15\nH 02 05 13 1E 00 00 00 08\n"));

    device.answer("13", "13 37");
    EXPECT_EQ(call(&ITalvex::Beep), 0x37);
    EXPECT_EQ(resultText(), "Команда не поддерживается в данной реализации");
}

TEST_F(Host, LearnsWhyNothingBeeped) {
    int port = 0;
    {
        emulator::Register gone;
        port = gone.listen();
    }
    connectTo(port);
    EXPECT_EQ(call(&ITalvex::Beep), -8);
    EXPECT_THAT(resultText(), testing::HasSubstr("В соединении отказано"));

    connectTo(device.listen());
    driver->Set_Timeout(100);
    device.fallSilent(true);
    EXPECT_EQ(call(&ITalvex::Beep), -1);
    EXPECT_EQ(resultText(), "Нет связи");
}

TEST_F(Host, FindsEveryInterfaceBehindOnePointer) {
    const IID chain[] = {IID_ITalvex,   IID_ITalvex2,  IID_ITalvex3,  IID_ITalvex4,  IID_ITalvex6,
                         IID_ITalvex7,  IID_ITalvex8,  IID_ITalvex9,  IID_ITalvex10, IID_ITalvex11,
                         IID_ITalvex12, IID_ITalvex13, IID_ITalvex14, IID_ITalvex44, IID_ITalvex45,
                         IID_ITalvex46, IID_ITalvex47, IID_ITalvex48, IID_ITalvex49};
    for (const IID& iid : chain) {
        Ptr<IUnknown> found;
        EXPECT_EQ(driver->QueryInterface(iid, found.receiveVoid()), S_OK);
        EXPECT_EQ(found.get(), driver.get());
    }
    Ptr<IUnknown> none;
    EXPECT_EQ(driver->QueryInterface(IID_IClassFactory, none.receiveVoid()), E_NOINTERFACE);
}

// Programs compiled long ago call by position.
TEST_F(Host, KeepsThePlacesOfTheInterfaceTable) {
    // A pointer to a virtual member holds its place in the table.
    const auto slotOf = [](auto member) {
        std::uintptr_t place = 0;
        std::memcpy(&place, &member, sizeof place);
        return place / sizeof(void*);
    };
    EXPECT_EQ(slotOf(&ITalvex49::AddLD), 7u);
    EXPECT_EQ(slotOf(&ITalvex49::ClearPrintBuffer), 951u);
    EXPECT_EQ(slotOf(&ITalvex49::FNCloseCheckEx4), 1902u);

    void** table = *reinterpret_cast<void***>(driver.get());
    const auto set = [&](int slot, CURRENCY value) {
        return reinterpret_cast<HRESULT (*)(void*, CURRENCY)>(table[slot])(driver.get(), value);
    };
    CURRENCY value = {};
    EXPECT_EQ(set(118, {123}), S_OK);
    EXPECT_EQ(driver->Get_CheckResult(&value), S_OK);
    EXPECT_EQ(value.int64, 123);
    EXPECT_EQ(set(1901, {456}), S_OK);
    EXPECT_EQ(driver->Get_TaxValue12(&value), S_OK);
    EXPECT_EQ(value.int64, 456);
}

TEST_F(Host, CanCallByName) {
    EXPECT_EQ(idOf(u"beep"), 2);
    EXPECT_EQ(idOf(u"FNCLOSECHECKEX4"), 2490);
    EXPECT_EQ(idOf(u"Гудок"), DISPID_UNKNOWN) << "second names belong to the add-in interface";

    connectTo(device.listen());
    Variant result;
    EXPECT_EQ(invoke(u"Beep", DISPATCH_METHOD, {}, &result), S_OK);
    EXPECT_EQ(result.utf8(), "0");
    EXPECT_EQ(device.executed("13 1E"), 1);

    EXPECT_EQ(invoke(u"Summ1", DISPATCH_PROPERTYPUT, {Variant("10,5")}), S_OK);
    EXPECT_EQ(invoke(u"Summ1", DISPATCH_METHOD | DISPATCH_PROPERTYGET, {}, &result), S_OK);
    EXPECT_EQ(result.vt, VT_CY);
    EXPECT_EQ(result.utf8(), "10.5");

    EXPECT_EQ(invoke(u"Beep", DISPATCH_METHOD, {Variant(LONG{1})}), DISP_E_BADPARAMCOUNT);
    EXPECT_EQ(invoke(u"ResultCode", DISPATCH_PROPERTYPUT, {Variant(LONG{1})}),
              DISP_E_MEMBERNOTFOUND);
    EXPECT_EQ(invoke(u"Password", DISPATCH_PROPERTYPUT, {Variant("тридцать")}),
              DISP_E_TYPEMISMATCH);
}

TEST_F(Host, HearsOfAFailedPropertyByNameAndText) {
    ASSERT_EQ(driver->Set_BaudRate(10), S_OK);
    LONG rate = 77;
    EXPECT_EQ(driver->Get_BaudRate(&rate), E_UNEXPECTED);
    EXPECT_EQ(rate, 77);

    EXCEPINFO exception = {};
    EXPECT_EQ(invoke(u"BaudRate", DISPATCH_PROPERTYGET, {}, nullptr, &exception), DISP_E_EXCEPTION);
    EXPECT_EQ(exception.scode, E_UNEXPECTED);
    String text;
    *text.receive() = exception.bstrDescription;
    EXPECT_EQ(text.utf8(), "Неверное значение свойства BaudRate.");
    SysFreeString(exception.bstrSource);

    EXPECT_EQ(idOf(u"BoudRate"), DISPID_UNKNOWN);
    GetErrorInfo(nullptr, text.receive());
    EXPECT_EQ(text.utf8(), "no member is called BoudRate");
}

TEST_F(Host, ReadsBackWhatItWrote) {
    const String text("Чай \"зелёный\"");
    driver->Set_StringForPrinting(text.get());
    String back;
    driver->Get_StringForPrinting(back.receive());
    EXPECT_EQ(back.utf8(), text.utf8());

    std::u16string bytes(256, u'\0');  // raw data in text: one character for each byte
    for (int i = 0; i < 128; ++i) bytes[i] = static_cast<char16_t>(i);
    driver->Set_LineData(String(bytes).get());
    driver->Get_LineData(back.receive());
    EXPECT_EQ(back.view(), bytes);

    driver->Set_Price({1'005'000});
    CURRENCY price = {};
    driver->Get_Price(&price);
    EXPECT_EQ(price.int64, 1'005'000);

    driver->Set_UseReceiptRibbon(5);
    VARIANT_BOOL flag = 0;
    driver->Get_UseReceiptRibbon(&flag);
    EXPECT_EQ(flag, VARIANT_TRUE);

    driver->Set_FiscalSign(-231451016);
    driver->Get_FiscalSignAsString(back.receive());
    EXPECT_EQ(back.utf8(), "4063516280");

    EXPECT_EQ(driver->Get_Price(nullptr), E_POINTER);
    EXPECT_EQ(driver->Beep(nullptr), E_POINTER);
    driver->Set_StringForPrinting(nullptr);
    driver->Get_StringForPrinting(back.receive());
    EXPECT_EQ(back.utf8(), "");
}

TEST_F(Host, SellsForAProgramInC) {
    emulator::Till till(device);
    const std::string line = TEA_PROGRAM " 127.0.0.1 " + std::to_string(device.listen());
    FILE* program = popen(line.c_str(), "r");
    std::string said(1000, '\0');
    said.resize(std::fread(said.data(), 1, said.size(), program));
    EXPECT_EQ(pclose(program), 0);
    EXPECT_EQ(said, "Sold a cup of tea; change: 30\n");
    EXPECT_THAT(till.tape(), testing::HasSubstr("Чашка чая"));
    EXPECT_EQ(till.money(241), 12'000);
}

TEST_F(Host, PassesOverARegistrationWhoseLibraryIsGone) {
    changeSettings(SettingsRoot::UserClasses, [](SettingsKey& tree) {
        tree.make(classKey(CLSID_VXTalvex)).make("InprocServer32").values[""] =
            std::string("/gone/libtalvex.so");
    });
    EXPECT_TRUE(create<ITalvex49>("Addin.VXTalvex", IID_ITalvex49));
}

TEST_F(Host, CanUndoTheRegistration) {
    driver = {};
    EXPECT_EQ(callLibrary("DllUnregisterServer"), S_OK);
    EXPECT_THROW(create<ITalvex49>("Addin.VXTalvex", IID_ITalvex49), std::runtime_error);
    Ptr<IUnknown> object;
    EXPECT_EQ(CoCreateInstance(CLSID_VXTalvex, nullptr, IID_IUnknown, object.receiveVoid()),
              REGDB_E_CLASSNOTREG);
}

}  // namespace
