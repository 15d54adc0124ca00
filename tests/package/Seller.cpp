// A till that is never switched off: it sells while a command runs, and says how much.
//
//     seller PORT COMMAND

#include <atomic>
#include <cstdlib>
#include <iostream>
#include <thread>

#include <talvex/client.h>
#include <talvex/talvex.h>

using namespace talvex;

// Sells one item after another on this thread, the only one that uses the driver object, while a
// second thread runs the command. It prints the number of sales and fails if the command or any
// sale fails.
int main(int /*count*/, char** arguments) try {
    const auto till = create<ITalvex49>("Addin.VXTalvex", IID_ITalvex49);
    const auto run = [&](HRESULT (ITalvex49::*method)(LONG*)) {
        if (till.run(method) != 0)
            throw std::runtime_error(till.get(&ITalvex49::Get_ResultCodeDescription));
    };
    till.set(&ITalvex49::Set_Password, 30);
    till.set(&ITalvex49::Set_ConnectionType, 6);  // TCP
    till.set(&ITalvex49::Set_UseIPAddress, true);
    till.set(&ITalvex49::Set_IPAddress, "127.0.0.1");
    till.set(&ITalvex49::Set_TCPPort, std::atoi(arguments[1]));
    run(&ITalvex49::Connect);

    std::atomic<bool> isOver = false;
    int result = -1;
    // If a sale throws, the destructor of the jthread still waits for the command before the
    // handler below runs.
    std::jthread command([&] {
        result = std::system(arguments[2]);
        isOver = true;
    });
    int sold = 0;
    for (bool isLast = false; !isLast; ++sold) {
        // Read before the sale, so that at least one whole sale begins after the command has
        // ended.
        isLast = isOver;
        till->Set_Quantity(1);
        // COM currency counts ten-thousandths: this is 1.0000, and the payment below equals it.
        till->Set_Price({10'000});
        run(&ITalvex49::Sale);
        till->Set_Summ1({10'000});
        run(&ITalvex49::CloseCheck);
    }
    // The result is a plain int, to be read only once its thread is over.
    command.join();
    std::cout << sold << "\n";
    return result == 0 ? 0 : 1;
} catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    std::exit(1);
}
