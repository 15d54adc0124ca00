// The emulated register as a program, for trying things by hand.

#include <chrono>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <iostream>
#include <string>

#include "emulator/Register.h"
#include "emulator/till/Till.h"

// Works on its own threads' traffic while this one waits for typed lines. An exception from the
// setup, such as one derived from `std::exception`, ends in the handler below with exit code 1.
int main(int count, char** arguments) try {
    if (count > 1 && std::strcmp(arguments[1], "--help") == 0) {
        std::cout
            << "register-emulator [PORT]\n"
               "An emulated register. It tells its TCP port and serial device, then shows what "
               "it prints.\nType \"out\" to let its paper end with the next thing printed, "
               "\"new\" to put in new\npaper. Ctrl+D ends it.\n";
        return 0;
    }
    emulator::Register device;
    emulator::Till till(device);
    const std::time_t now = std::time(nullptr);
    // The till's clock gets local time, so the offset from UTC is added: 10800 seconds at UTC+3.
    till.setClock(emulator::Clock(std::chrono::seconds(now + std::localtime(&now)->tm_gmtoff)));
    const int port = device.listen(count > 1 ? std::atoi(arguments[1]) : 0);
    std::cout << "port " << port << std::endl;
    std::cout << "terminal " << device.openTerminal() << std::endl;
    using Time = std::chrono::steady_clock;
    // `last` and `shown` live in the closure from one piece to the next. The till's time is moved
    // on here, so it advances with the traffic.
    device.onPiece([&till, last = Time::now(), shown = std::size_t(0)](const std::string&) mutable {
        const auto passed = std::chrono::floor<std::chrono::seconds>(Time::now() - last);
        till.passTime(passed);
        // Moves by whole seconds only, to keep the rest: pieces 0.6 s apart pass 0 seconds, then
        // 1, and 0.2 s stay over.
        last += passed;
        const std::string tape = till.tape();
        // Prints what was added since the last piece, which relies on a tape that only grows.
        std::cout << tape.substr(shown) << std::flush;
        shown = tape.size();
    });
    for (std::string line; std::getline(std::cin, line);) {
        if (line == "out") till.runOutOfPaper();
        if (line == "new") till.loadPaper();
    }
    return 0;
} catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
}
