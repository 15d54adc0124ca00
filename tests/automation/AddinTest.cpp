// The automation object as an external component of 1C:Enterprise: members by number and by their
// second names, arguments in one array.

#include "automation/Arguments.h"
#include "automation/Host.h"

using namespace talvex;

namespace {

// The same object is reached through two interfaces, so what is set through the driver can be read
// through the add-in and the other way round.
class Addin : public Host {
  protected:
    Addin() { driver->QueryInterface(IID_ILanguageExtender, addin.receiveVoid()); }

    // The index starts at -1, which stands for no member, so a name that is not found cannot pass
    // for the member at 0.
    LONG property(std::string_view name) {
        LONG index = -1;
        EXPECT_EQ(addin->FindProp(String(name).get(), &index), S_OK) << name;
        return index;
    }
    LONG method(std::string_view name) {
        LONG index = -1;
        EXPECT_EQ(addin->FindMethod(String(name).get(), &index), S_OK) << name;
        return index;
    }

    Ptr<ILanguageExtender> addin;
};

TEST_F(Addin, DoesTheSameAsEveryOtherWay) {
    connectTo(device.listen());
    driver->Set_Password(29);
    EXPECT_EQ(call(&ITalvex::Beep), 0);
    const auto early = device.takeCommands();
    // The password 29 is 0x1D and follows the command's number in four bytes, lowest first.
    EXPECT_EQ(early.back(), "13 1D 00 00 00");

    // Each way starts disconnected. What a new connection sends is then in each list, and the
    // lists can be compared whole.
    call(&ITalvex::Disconnect);
    Variant result;
    EXPECT_EQ(invoke(u"Password", DISPATCH_PROPERTYPUT, {Variant(LONG{29})}), S_OK);
    EXPECT_EQ(invoke(u"Beep", DISPATCH_METHOD, {}, &result), S_OK);
    EXPECT_EQ(result.utf8(), "0");
    EXPECT_EQ(device.takeCommands(), early);

    call(&ITalvex::Disconnect);
    Variant password(LONG{29});
    EXPECT_EQ(addin->SetPropVal(property("пАРОЛЬ"), &password), S_OK);
    // A method without parameters takes a null pointer in place of an array.
    EXPECT_EQ(addin->CallAsFunc(method("Гудок"), &result, nullptr), S_OK);
    EXPECT_EQ(result.utf8(), "0");
    EXPECT_EQ(device.takeCommands(), early);
}

TEST_F(Addin, ListsTheMembers) {
    LONG methods = 0, properties = 0, flag = -1;
    addin->GetNMethods(&methods);
    addin->GetNProps(&properties);
    // Both totals change whenever a member is added or removed.
    EXPECT_EQ(methods, 436);
    EXPECT_EQ(properties, 834);

    String name;
    // The 1 asks for the second name, so a property found by its English name gives the Russian
    // one; 0 asks for the first.
    EXPECT_EQ(addin->GetPropName(property("Password"), 1, name.receive()), S_OK);
    EXPECT_EQ(name.utf8(), "Пароль");
    EXPECT_EQ(addin->IsPropWritable(property("Password"), &flag), S_OK);
    EXPECT_EQ(flag, 1);
    EXPECT_EQ(addin->IsPropWritable(property("ResultCode"), &flag), S_OK);
    EXPECT_EQ(flag, 0);
    EXPECT_EQ(addin->HasRetVal(method("SetFieldSize"), &flag), S_OK);
    EXPECT_EQ(flag, 0);
    EXPECT_EQ(addin->GetNParams(method("SetFieldSize"), &flag), S_OK);
    EXPECT_EQ(flag, 1);
    EXPECT_EQ(addin->RegisterExtensionAs(name.receive()), S_OK);
    EXPECT_EQ(name.utf8(), "VXTalvex");

    // The flag still holds 1 from the check above, so the -1 shows that a failed search writes its
    // answer too.
    EXPECT_EQ(addin->FindMethod(nullptr, &flag), S_FALSE) << "it would send long data";
    EXPECT_EQ(flag, -1);
    // Methods and properties are searched apart: Beep exists, but only as a method.
    EXPECT_EQ(addin->FindProp(String("Beep").get(), &flag), S_FALSE);
    // Indexes start at 0, so the number of methods is the first index past the end.
    EXPECT_EQ(addin->GetMethodName(methods, 0, name.receive()), S_FALSE);
}

TEST_F(Addin, GivesValuesInTypesThat1CKnows) {
    // A currency value counts ten-thousandths: 1,005,000 is 100.5. The add-in gives it as a
    // double, and a boolean as the integer 1 rather than -1.
    driver->Set_Price({1'005'000});
    driver->Set_UseReceiptRibbon(VARIANT_TRUE);
    Variant value;
    EXPECT_EQ(addin->GetPropVal(property("Price"), &value), S_OK);
    EXPECT_EQ(value.vt, VT_R8);
    EXPECT_EQ(value.utf8(), "100.5");
    EXPECT_EQ(addin->GetPropVal(property("UseReceiptRibbon"), &value), S_OK);
    EXPECT_EQ(value.vt, VT_I4);
    EXPECT_EQ(value.utf8(), "1");

    // The text "40" is converted to the number that the method takes; the word "сорок" in the next
    // test cannot be.
    Arguments size({Variant("40")});
    EXPECT_EQ(addin->CallAsProc(method("SetFieldSize"), size.get()), S_OK);
    EXPECT_EQ(driver.get(&ITalvex::Get_FieldSize), 40);
}

TEST_F(Addin, RefusesWhatNoMemberTakes) {
    Arguments two({Variant(LONG{1}), Variant(LONG{2})}), word({Variant("сорок")});
    Variant result, nothing;
    EXPECT_EQ(addin->CallAsFunc(method("Beep"), &result, two.get()), DISP_E_BADPARAMCOUNT);
    EXPECT_EQ(addin->CallAsFunc(method("SetFieldSize"), &result, word.get()), DISP_E_TYPEMISMATCH);
    // A member that does not exist gives S_FALSE, while a wrong call of an existing one gives an
    // error code.
    EXPECT_EQ(addin->CallAsFunc(-1, &result, nullptr), S_FALSE);
    EXPECT_EQ(addin->SetPropVal(property("ResultCode"), &nothing), DISP_E_MEMBERNOTFOUND);

    // The count of elements is right, but they are bare numbers and not variants, so the array is
    // refused as a whole. It stays the caller's to destroy.
    SAFEARRAY* numbers = SafeArrayCreateVector(VT_I4, 0, 1);
    EXPECT_EQ(addin->CallAsFunc(method("SetFieldSize"), &result, &numbers), DISP_E_TYPEMISMATCH);
    SafeArrayDestroy(numbers);

    driver->Set_BaudRate(10);
    // The setter's answer is not looked at; it is reading the value back that must fail. The host
    // finds the reason in the error information, not in the result.
    EXPECT_EQ(addin->GetPropVal(property("BaudRate"), &result), E_UNEXPECTED);
    String source, text;
    GetErrorInfo(source.receive(), text.receive());
    EXPECT_EQ(text.utf8(), "Неверное значение свойства BaudRate.");
}

TEST_F(Addin, KnowsWhatTheObjectCan) {
    // An empty name counts as supported, both as a method and as a property.
    const struct {
        const char* name;
        bool method, property;
    } cases[] = {{"connect", true, false},
                 {"УСТАНОВИТЬСВЯЗЬ", true, false},
                 {"Пароль", false, true},
                 {"Fly", false, false},
                 {"", true, true}};
    for (const auto& known : cases) {
        // Both start as true, so an answer of "no" has to be written and cannot be a value left
        // from before.
        VARIANT_BOOL method = 1, property = 1;
        driver->Set_MethodName(String(known.name).get());
        driver->Set_PropertyName(String(known.name).get());
        driver->MethodSupported(&method);
        driver->PropertySupported(&property);
        EXPECT_EQ(method != 0, known.method) << known.name;
        EXPECT_EQ(property != 0, known.property) << known.name;
    }
}

}  // namespace
