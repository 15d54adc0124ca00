/*
 * Fetches the acceptor's note counts from the register, then serves them one by one from
 * Banknotes.
 */
#include "commands/acceptor/Acceptor.h"

#include "commands/FiscalPrinter.h"

namespace talvex::acceptor {

int Registers(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0xE6).Password().Byte(p.RegisterNumber, 0, 2));
}

int ReadBanknoteCount(TFiscalPrinter& p) {
    const auto kinds = static_cast<std::int32_t>(p.Banknotes.size());
    // Checked first, as BanknoteType is the index below.
    if (p.BanknoteType < 0 || p.BanknoteType >= kinds) return p.InvalidParam("BanknoteType");
    p.BanknoteCount = p.Banknotes[p.BanknoteType];
    return p.ClearResult();
}

}  // namespace talvex::acceptor
