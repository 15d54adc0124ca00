// The emulated register as a program, for trying things by hand. It prints how to reach it, then
// every byte that passes. Ends with its standard input, and then shows the paper.

#include <cstdlib>
#include <ctime>
#include <iostream>
#include <string>

#include "emulator/Register.h"
#include "emulator/till/Till.h"

int main(int count, char** arguments) try {
    emulator::Register device;
    emulator::Till till(device);
    const std::time_t now = std::time(nullptr);
    till.setClock(emulator::Clock(std::chrono::seconds(now + std::localtime(&now)->tm_gmtoff)));
    device.onPiece([](const std::string& piece) { std::cout << piece << std::endl; });
    std::cout << "port " << device.listen(count > 1 ? std::atoi(arguments[1]) : 0) << std::endl;
    std::cout << "terminal " << device.openTerminal() << std::endl;
    for (std::string line; std::getline(std::cin, line);) {
    }
    std::cout << till.tape();
    return 0;
} catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
}
