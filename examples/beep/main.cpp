// A shop's program in its smallest form: it reaches a register over TCP and makes it beep.
//
//     beep ADDRESS PORT

#include <cstdlib>
#include <iostream>

#include <talvex/client.h>
#include <talvex/talvex.h>

using namespace talvex;

int main(int count, char** arguments) try {
    if (count != 3) {
        std::cerr << "usage: beep ADDRESS PORT\n";
        return 2;
    }
    const auto driver = create<ITalvex49>("Addin.VXTalvex", IID_ITalvex49);
    driver->Set_ConnectionType(6);  // TCP
    driver->Set_UseIPAddress(VARIANT_TRUE);
    driver->Set_IPAddress(String(arguments[1]).get());
    driver->Set_TCPPort(std::atoi(arguments[2]));
    driver->Set_Timeout(1000);
    driver->Set_Password(30);

    LONG result = 0;
    driver->Beep(&result);
    String text;
    driver->Get_ResultCodeDescription(text.receive());
    std::cout << "Beep: " << result << " " << text.utf8() << "\n";
    return result == 0 ? 0 : 1;
} catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
}
