// A shop's program on its first day: it finds the register, gets to know it, leaves everything set
// up for the next start, and sells.
//
//     shop SERIAL-DEVICE ADDRESS PORT

#include <cstdlib>
#include <iostream>

#include <talvex/client.h>
#include <talvex/talvex.h>

using namespace talvex;

namespace {

class Register {
  public:
    ITalvex49* operator->() const { return driver_.get(); }

    std::string text(HRESULT (ITalvex49::*property)(BSTR*)) const {
        String value;
        (driver_.get()->*property)(value.receive());
        return value.utf8();
    }

    // Calls a method and stops the program when it fails.
    void run(HRESULT (ITalvex49::*method)(LONG*)) const {
        LONG result = -1;
        if (FAILED((driver_.get()->*method)(&result))) throw std::runtime_error("the call failed");
        if (result != 0) throw std::runtime_error(text(&ITalvex49::Get_ResultCodeDescription));
    }

  private:
    Ptr<ITalvex49> driver_ = create<ITalvex49>("Addin.VXTalvex", IID_ITalvex49);
};

void greet(const Register& till, const char* road) {
    till.run(&ITalvex49::Connect);
    till.run(&ITalvex49::ReadSerialNumber);
    std::cout << road << ": " << till.text(&ITalvex49::Get_UDescription) << " № "
              << till.text(&ITalvex49::Get_SerialNumber) << ", firmware "
              << till.text(&ITalvex49::Get_ECRSoftVersion) << ", "
              << till.text(&ITalvex49::Get_ECRModeDescription) << "\n";
    till.run(&ITalvex49::Disconnect);
}

// A device that is not among the usual ones gets the name COM1.
void nameSerialDevice(const Register& till, const char* device) {
    till->Set_RegistryParamName(String("SerialPorts\\COM1").get());
    till->Set_RegistryParamType(2);
    till->Set_RegistryParamValue(String(device).get());
    till.run(&ITalvex49::WriteRegistryParam);
}

void changeWelcome(const Register& till, const char* welcome) {
    till->Set_TableNumber(4);
    till->Set_RowNumber(12);
    till->Set_FieldNumber(1);
    till.run(&ITalvex49::ReadTable);
    std::cout << "The receipt began with \"" << till.text(&ITalvex49::Get_ValueOfFieldString);
    till->Set_ValueOfFieldString(String(welcome).get());
    till.run(&ITalvex49::WriteTable);
    till.run(&ITalvex49::ReadTable);
    std::cout << "\", now with \"" << till.text(&ITalvex49::Get_ValueOfFieldString) << "\"\n";
}

constexpr CURRENCY roubles(int amount) { return {amount * 10'000}; }

// A whole day with one customer.
void sell(const Register& till) {
    till.run(&ITalvex49::Connect);
    till.run(&ITalvex49::OpenSession);
    till->Set_StringForPrinting(String("Чай зелёный").get());
    till->Set_Quantity(2);
    till->Set_Price(roubles(120));
    till->Set_Department(1);
    till.run(&ITalvex49::Sale);
    till->Set_StringForPrinting(String("Скидка").get());
    till->Set_Summ1(roubles(15));
    till.run(&ITalvex49::Discount);
    till->Set_StringForPrinting(String("Спасибо за покупку!").get());
    till->Set_Summ1(roubles(300));
    till.run(&ITalvex49::CloseCheck);
    CURRENCY change = {};
    till->Get_Change(&change);
    std::cout << "Sold tea; change: " << change.int64 / 10'000 << "\n";
    till.run(&ITalvex49::WaitForPrinting);
    till.run(&ITalvex49::PrintReportWithCleaning);
}

}  // namespace

int main(int count, char** arguments) try {
    if (count != 4) {
        std::cerr << "usage: shop SERIAL-DEVICE ADDRESS PORT\n";
        return 2;
    }
    const Register till;
    till->Set_Password(30);

    nameSerialDevice(till, arguments[1]);
    till->Set_ConnectionType(0);  // serial port
    till.run(&ITalvex49::FindDevice);
    LONG port = 0;
    till->Get_ComNumber(&port);
    std::cout << "Found a register on COM" << port << "\n";
    greet(till, "By serial port");

    till->Set_ConnectionType(6);  // TCP
    till->Set_UseIPAddress(VARIANT_TRUE);
    till->Set_IPAddress(String(arguments[2]).get());
    till->Set_TCPPort(std::atoi(arguments[3]));
    greet(till, "By network");

    till->Set_LDName(String("Till at the door").get());
    till->Set_LDConnectionType(6);
    till->Set_LDUseIPAddress(VARIANT_TRUE);
    till->Set_LDIPAddress(String(arguments[2]).get());
    till->Set_LDTCPPort(std::atoi(arguments[3]));
    till->Set_LDComNumber(1);
    till->Set_LDTimeout(1000);
    till.run(&ITalvex49::AddLD);
    till.run(&ITalvex49::SetActiveLD);
    greet(till, "As a logical device");
    changeWelcome(till, "Добрый день!");
    till.run(&ITalvex49::SaveParams);

    // Any program that starts from now on finds the register at once.
    const Register next;
    greet(next, "After a new start");
    sell(next);
    return 0;
} catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
}
