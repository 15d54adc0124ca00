// Reports of the shift that change nothing, and the register's counters.

#include "commands/FiscalPrinter.h"
#include "commands/shifts/Shifts.h"
#include "foundation/DriverError.h"

namespace talvex::shifts {

namespace {

// Hosts show the names in lists of all numbers, known or not.
std::string nameOr(std::string_view unknown, FunctionRef<std::string()> name) try {
    return name();
} catch (const EDriverError&) {
    return std::string(unknown);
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
    return nameOr("?", [&] { return p.KnownModel().GetCashRegName(p.RegisterNumber); });
}
std::string NameCashRegEx(TFiscalPrinter& p) {
    return nameOr("?", [&] { return p.KnownModel().GetCashRegNameEx(p.RegisterNumber); });
}
std::string NameOperationReg(TFiscalPrinter& p) {
    return nameOr("?", [&] { return p.KnownModel().GetOperRegName(p.RegisterNumber); });
}

int JournalOperation(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0xDF).Password().Byte(p.OperationType, 0, 1));
}

}  // namespace talvex::shifts
