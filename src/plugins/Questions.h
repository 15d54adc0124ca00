// What a plug-in asks the register within a hook, on its own account: in the administrator's name,
// since only he may read settings and counters. The host notices nothing but the time it takes.
// One question that the line has lost is put again; then the rest of the hook asks no more. A busy
// printer is waited for, until that was in vain.
#pragma once

#include <optional>
#include <string>

#include "commands/FiscalPrinter.h"

namespace talvex {

class Questions {
  public:
    explicit Questions(TFiscalPrinter& driver);

    // Whether the register has answered, and the driver's properties hold the answer.
    bool ask(FunctionRef<int(TFiscalPrinter&)> question);
    // By whose password it knows the cashier.
    bool askAsHost(FunctionRef<int(TFiscalPrinter&)> question);
    void letPrinterFinish();
    bool gaveUp() const { return isLinkLost_ || !mayWait_; }  // so some answers may be missing

    // Nothing for what it does not tell.
    std::string setting(int table, int row, int field);
    std::optional<int> formatVersion();  // of fiscal documents
    int shift() const;                   // the current or last one, after a full status
    std::optional<int> operationRegister(int number);
    Currency moneyRegister(int number) { return toldMoneyRegister(number).value_or(Currency{}); }
    std::optional<Currency> toldMoneyRegister(int number);

  private:
    bool put(FunctionRef<int()> question);

    TFiscalPrinter& driver_;
    const std::int32_t hostPassword_;
    bool isLinkLost_ = false, mayRepeat_ = true, mayWait_ = true;
};

}  // namespace talvex
