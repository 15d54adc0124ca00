// The payment terminal as a program: it tells its address, and when its input ends what it has
// charged.

#include <iostream>
#include <utility>

#include "plugins/pinpad/CardTerminal.h"

int main() {
    CardTerminal terminal;
    std::cout << terminal.address() << std::endl;
    while (std::cin.get() != EOF) {
    }
    for (const std::string& charge : terminal.ledger()) std::cout << charge << "\n";
}
