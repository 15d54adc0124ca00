// The register's counters and their names.

#include "commands/FiscalPrinter.h"
#include "commands/shifts/Shifts.h"
#include "foundation/DriverError.h"

namespace talvex::shifts {

namespace {

// Hosts show the names in lists of all numbers, known or not.
std::string nameOrMark(FunctionRef<std::string()> name) try {
    return name();
} catch (const EDriverError&) {
    return "?";
}

}  // namespace

int GetCashReg(TFiscalPrinter& p) { return p.Send(p.Cmd(0x1A).Password().Byte(p.RegisterNumber)); }
int GetCashRegEx(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0x1A).Password().Word(p.RegisterNumber));
}
int GetOperationReg(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0x1B).Password().Byte(p.RegisterNumber));
}
int GetWareBaseCashRegs(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0xFF1A).Password().Word(p.WareCode, 1, 9999));
}

std::string NameCashReg(TFiscalPrinter& p) {
    return nameOrMark([&] { return p.KnownModel().GetCashRegName(p.RegisterNumber); });
}
std::string NameCashRegEx(TFiscalPrinter& p) {
    return nameOrMark([&] { return p.KnownModel().GetCashRegNameEx(p.RegisterNumber); });
}
std::string NameOperationReg(TFiscalPrinter& p) {
    return nameOrMark([&] { return p.KnownModel().GetOperRegName(p.RegisterNumber); });
}

}  // namespace talvex::shifts
