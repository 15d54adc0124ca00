// Reports of the shift that change nothing, and the register's counters.

#include "commands/FiscalPrinter.h"
#include "foundation/DriverError.h"

namespace talvex {

namespace {

// Hosts show the names in lists of all numbers, known or not.
std::string nameOr(std::string_view unknown, FunctionRef<std::string()> name) try {
    return name();
} catch (const EDriverError&) {
    return std::string(unknown);
}

}  // namespace

int TFiscalPrinter::PrintReportWithoutCleaning() { return whenPrinted(Cmd(0x40).Password()); }
int TFiscalPrinter::PrintDepartmentReport() { return whenPrinted(Cmd(0x42).Password()); }
int TFiscalPrinter::PrintTaxReport() { return whenPrinted(Cmd(0x43).Password()); }
int TFiscalPrinter::PrintCashierReport() { return whenPrinted(Cmd(0x44).Password()); }
int TFiscalPrinter::PrintHourlyReport() { return whenPrinted(Cmd(0x45).Password()); }
int TFiscalPrinter::PrintWareReport() { return whenPrinted(Cmd(0x46).Password()); }
int TFiscalPrinter::PrintOperationReg() { return whenPrinted(Cmd(0x2C).Password()); }
int TFiscalPrinter::PrintOperationalTaxReport() { return whenPrinted(Cmd(0xE8).Password()); }
int TFiscalPrinter::ResetSummary() { return Send(Cmd(0x27).Password()); }

int TFiscalPrinter::GetCashReg() { return Send(Cmd(0x1A).Password().Byte(RegisterNumber)); }
int TFiscalPrinter::GetCashRegEx() { return Send(Cmd(0x1A).Password().Word(RegisterNumber)); }
int TFiscalPrinter::GetOperationReg() { return Send(Cmd(0x1B).Password().Byte(RegisterNumber)); }
int TFiscalPrinter::GetWareBaseCashRegs() {
    return Send(Cmd(0xFF1A).Password().Word(WareCode, 1, 9999));
}

std::string TFiscalPrinter::Get_NameCashReg() const {
    return nameOr("?", [this] { return known_.model.GetCashRegName(RegisterNumber); });
}
std::string TFiscalPrinter::Get_NameCashRegEx() const {
    return nameOr("?", [this] { return known_.model.GetCashRegNameEx(RegisterNumber); });
}
std::string TFiscalPrinter::Get_NameOperationReg() const {
    return nameOr("?", [this] { return known_.model.GetOperRegName(RegisterNumber); });
}

int TFiscalPrinter::ReadLastReceipt() { return Send(Cmd(0xD5).Password()); }
int TFiscalPrinter::ReadLastReceiptLine() { return Send(Cmd(0xD6).Password()); }
int TFiscalPrinter::ReadLastReceiptMac() { return Send(Cmd(0xD7).Password()); }
int TFiscalPrinter::JournalOperation() {
    return Send(Cmd(0xDF).Password().Byte(OperationType, 0, 1));
}

}  // namespace talvex
