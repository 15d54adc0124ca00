// A shop's program on its first day: it finds the register, gets to know it, leaves everything set
// up for the next start, and sells.
//
//     shop SERIAL-DEVICE ADDRESS PORT

#include <cstdint>
#include <cstdlib>
#include <iostream>

#include <talvex/client.h>
#include <talvex/talvex.h>

using namespace talvex;

namespace {

using Driver = ITalvex49;
using Register = Ptr<Driver>;

Register createRegister() { return create<Driver>("Addin.VXTalvex", IID_ITalvex49); }

// Calls a method and stops the program when it fails.
void run(const Register& till, HRESULT (Driver::*method)(LONG*)) {
    if (till.run(method) != 0)
        throw std::runtime_error(till.get(&Driver::Get_ResultCodeDescription));
}

void greet(const Register& till, const char* road) {
    run(till, &Driver::Connect);
    run(till, &Driver::ReadSerialNumber);
    std::cout << road << ": " << till.get(&Driver::Get_UDescription) << " № "
              << till.get(&Driver::Get_SerialNumber) << ", firmware "
              << till.get(&Driver::Get_ECRSoftVersion) << ", "
              << till.get(&Driver::Get_ECRModeDescription) << "\n";
    run(till, &Driver::Disconnect);
}

// A device that is not among the usual ones gets the name COM1.
void nameSerialDevice(const Register& till, const char* device) {
    till.set(&Driver::Set_RegistryParamName, "SerialPorts\\COM1");
    till.set(&Driver::Set_RegistryParamType, 2);
    till.set(&Driver::Set_RegistryParamValue, device);
    run(till, &Driver::WriteRegistryParam);
}

void changeWelcome(const Register& till, const char* welcome) {
    till.set(&Driver::Set_TableNumber, 4);
    till.set(&Driver::Set_RowNumber, 12);
    till.set(&Driver::Set_FieldNumber, 1);
    run(till, &Driver::ReadTable);
    std::cout << "The receipt began with \"" << till.get(&Driver::Get_ValueOfFieldString);
    till.set(&Driver::Set_ValueOfFieldString, welcome);
    run(till, &Driver::WriteTable);
    run(till, &Driver::ReadTable);
    std::cout << "\", now with \"" << till.get(&Driver::Get_ValueOfFieldString) << "\"\n";
}

constexpr CURRENCY roubles(std::int64_t amount) { return {amount * 10'000}; }

// A whole day with one customer.
void sell(const Register& till) {
    run(till, &Driver::Connect);
    run(till, &Driver::OpenSession);
    till.set(&Driver::Set_StringForPrinting, "Чай зелёный");
    till.set(&Driver::Set_Quantity, 2);
    till.set(&Driver::Set_Price, roubles(120));
    till.set(&Driver::Set_Department, 1);
    run(till, &Driver::Sale);
    till.set(&Driver::Set_StringForPrinting, "Скидка");
    till.set(&Driver::Set_Summ1, roubles(15));
    run(till, &Driver::Discount);
    till.set(&Driver::Set_StringForPrinting, "Спасибо за покупку!");
    till.set(&Driver::Set_Summ1, roubles(300));
    run(till, &Driver::CloseCheck);
    std::cout << "Sold tea; change: " << till.get(&Driver::Get_Change).int64 / 10'000 << "\n";
    run(till, &Driver::WaitForPrinting);
    run(till, &Driver::PrintReportWithCleaning);
}

}  // namespace

int main(int count, char** arguments) try {
    if (count != 4) {
        std::cerr << "usage: shop SERIAL-DEVICE ADDRESS PORT\n";
        return 2;
    }
    const Register till = createRegister();
    till.set(&Driver::Set_Password, 30);

    nameSerialDevice(till, arguments[1]);
    till.set(&Driver::Set_ConnectionType, 0);  // serial port
    run(till, &Driver::FindDevice);
    std::cout << "Found a register on COM" << till.get(&Driver::Get_ComNumber) << "\n";
    greet(till, "By serial port");

    till.set(&Driver::Set_ConnectionType, 6);  // TCP
    till.set(&Driver::Set_UseIPAddress, true);
    till.set(&Driver::Set_IPAddress, arguments[2]);
    till.set(&Driver::Set_TCPPort, std::atoi(arguments[3]));
    greet(till, "By network");

    till.set(&Driver::Set_LDName, "Till at the door");
    till.set(&Driver::Set_LDConnectionType, 6);
    till.set(&Driver::Set_LDUseIPAddress, true);
    till.set(&Driver::Set_LDIPAddress, arguments[2]);
    till.set(&Driver::Set_LDTCPPort, std::atoi(arguments[3]));
    till.set(&Driver::Set_LDComNumber, 1);
    till.set(&Driver::Set_LDTimeout, 1000);
    run(till, &Driver::AddLD);
    run(till, &Driver::SetActiveLD);
    greet(till, "As a logical device");
    changeWelcome(till, "Добрый день!");
    run(till, &Driver::SaveParams);

    // Any program that starts from now on finds the register at once.
    const Register next = createRegister();
    greet(next, "After a new start");
    sell(next);
    return 0;
} catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
}
