// A host program with an automation object, and an emulated register that it can reach.
#pragma once

#include <dlfcn.h>
#include <gmock/gmock.h>

#include <talvex/addin.h>
#include <talvex/client.h>
#include <talvex/talvex.h>

#include "TestFolder.h"
#include "emulator/Register.h"

// Fits entry points without arguments that return an HRESULT. The library is not closed again, so
// it stays loaded for the objects made from it, and a later dlopen returns the same one.
inline talvex::HRESULT callLibrary(const char* entryPoint) {
    void* library = dlopen(TALVEX_LIBRARY, RTLD_NOW);
    if (!library) throw std::runtime_error(dlerror());
    return reinterpret_cast<talvex::HRESULT (*)()>(dlsym(library, entryPoint))();
}

inline talvex::Ptr<talvex::ITalvex49> createDriver() {
    return talvex::create<talvex::ITalvex49>("Addin.VXTalvex", talvex::IID_ITalvex49);
}

// Keeps an emulated register and an automation object side by side. Tests set properties on
// `driver`, run methods through call(), and look at `device` to see what really arrived.
class Host : public testing::Test {
  protected:
    Host() {
        // Registration comes first, because createDriver() looks the class up by its name.
        EXPECT_EQ(callLibrary("DllRegisterServer"), talvex::S_OK);
        driver = createDriver();
    }

    // Only sets properties. The connection is made later, by the method that needs it.
    void connectTo(int port) {
        using I = talvex::ITalvex49;
        driver.set(&I::Set_ConnectionType, 6);
        driver.set(&I::Set_UseIPAddress, true);
        driver.set(&I::Set_IPAddress, "127.0.0.1");
        driver.set(&I::Set_TCPPort, port);
        driver.set(&I::Set_Timeout, 2000);  // a busy machine is no silent register
        driver.set(&I::Set_Password, 30);
    }

    // A method's result code, which is also the object's.
    template <class Interface>
    talvex::LONG call(talvex::HRESULT (Interface::*method)(talvex::LONG*)) {
        const talvex::LONG result = driver.run(method);
        EXPECT_EQ(driver.get(&talvex::ITalvex::Get_ResultCode), result);
        return result;
    }

    std::string resultText() { return driver.get(&talvex::ITalvex::Get_ResultCodeDescription); }

    // Every value that the host can read.
    std::string properties() {
        talvex::Ptr<talvex::ILanguageExtender> addin;
        driver->QueryInterface(talvex::IID_ILanguageExtender, addin.receiveVoid());
        std::string text;
        talvex::LONG count = 0;
        addin->GetNProps(&count);
        for (talvex::LONG i = 0; i < count; ++i) {
            talvex::String name;
            talvex::Variant value;
            addin->GetPropName(i, 0, name.receive());
            // The settings of the export to a video system are left out, so that lists taken with
            // and without it can be compared.
            const bool isOfTheExport =
                name.utf8().starts_with("CashControl") || name.utf8() == "ccProtocol";
            // A property that cannot be read is passed over and gives no line.
            if (!isOfTheExport && addin->GetPropVal(i, &value) == talvex::S_OK)
                text += name.utf8() + "=" + value.utf8() + "\n";
        }
        return text;
    }

    talvex::DISPID idOf(const char16_t* name) {
        talvex::DISPID id = 0;
        const auto result = driver->GetIDsOfNames(talvex::IID_NULL, &name, 1, 0, &id);
        // Result and id must agree: a name is either found, or unknown in both. For an unknown
        // name the id is DISPID_UNKNOWN.
        EXPECT_EQ(result == talvex::S_OK, id != talvex::DISPID_UNKNOWN);
        return id;
    }

    // Arguments are handed over as they stand, and automation expects them in reverse order, so
    // the caller puts the last one first.
    talvex::HRESULT invoke(const char16_t* name, talvex::WORD flags,
                           std::vector<talvex::VARIANT> arguments,
                           talvex::Variant* result = nullptr,
                           talvex::EXCEPINFO* exception = nullptr) {
        talvex::DISPPARAMS params = {arguments.data(), nullptr,
                                     static_cast<talvex::ULONG>(arguments.size()), 0};
        return driver->Invoke(idOf(name), talvex::IID_NULL, 0, flags, &params, result, exception,
                              nullptr);
    }

    TestFolder folder;
    emulator::Register device;
    // Declared after the folder and the register and so released before them, while the register
    // can still answer.
    talvex::Ptr<talvex::ITalvex49> driver;
};
