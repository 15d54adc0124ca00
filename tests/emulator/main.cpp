// The emulated register as a program, for trying things by hand. It prints how to reach it, then
// every byte that passes. Ends with its standard input.

#include <cstdlib>
#include <iostream>
#include <string>

#include "emulator/Register.h"

int main(int count, char** arguments) try {
    emulator::Register device;
    device.onPiece([](const std::string& piece) { std::cout << piece << std::endl; });
    std::cout << "port " << device.listen(count > 1 ? std::atoi(arguments[1]) : 0) << std::endl;
    std::cout << "terminal " << device.openTerminal() << std::endl;
    for (std::string line; std::getline(std::cin, line);) {
    }
    return 0;
} catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
}
