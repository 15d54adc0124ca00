// Prints a text of any length, such as the slip of a card payment or the copy of a receipt.
#pragma once

#include <string_view>

namespace talvex {

class TFiscalPrinter;

// Waits for a busy printer, so that it neither loses nor repeats a line. Raises what fails.
void PrintLines(TFiscalPrinter& driver, std::string_view text);

}  // namespace talvex
