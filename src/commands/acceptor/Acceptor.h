// The bill acceptor that a register for self-service may have.
#pragma once

namespace talvex {

class TFiscalPrinter;

namespace acceptor {

int Registers(TFiscalPrinter& p);  // how many notes of each kind it has taken

// One of the numbers that Registers has read.
int ReadBanknoteCount(TFiscalPrinter& p);

}  // namespace acceptor
}  // namespace talvex
