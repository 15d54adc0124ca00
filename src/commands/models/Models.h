// What the driver knows of register models, and the numbers of a register and its owner as numbers.
#pragma once

#include <cstdint>
#include <string>

namespace talvex {

class TFiscalPrinter;

namespace models {

std::string ModelNames(TFiscalPrinter& p);
std::int32_t ModelsCount(TFiscalPrinter& p);

// What the connected register's model can do.
std::int32_t ModelParamCount(TFiscalPrinter& p);
int ReadModelParam(TFiscalPrinter& p);
int ReadModelParamValue(TFiscalPrinter& p);
int ReadModelParamDescription(TFiscalPrinter& p);

// 0 for what is no number of 32 bits.
std::int32_t SerialNumberAsInteger(TFiscalPrinter& p);
std::int32_t INNAsInteger(TFiscalPrinter& p);

}  // namespace models
}  // namespace talvex
