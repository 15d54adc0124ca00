// Shows a PosControl receiver the receipt as lines of text, much as the register prints it.
#pragma once

#include <optional>

#include "plugins/ReceiptText.h"
#include "plugins/receipt_export/CashProtocol.h"

namespace talvex {

class TPosControlProtocol : public TCashProtocol {
  public:
    TPosControlProtocol(TFiscalPrinter& driver, LocalClock now);

    bool HandlesBefore(Act act) const override;
    bool HandlesAfter(Act act) const override;

  private:
    void before() override;
    void after() override;

    void addHeader();  // of any document
    void openReceipt(std::optional<std::size_t> kind);
    void addItem(std::string_view label, std::string_view taxes);
    void addCash(std::string_view title);
    void addClosing();

    void add(std::string_view line);
    void add(std::string_view text, std::string_view atEnd);
    void add(const ReceiptLines& lines);
    int operationRegister(int number);

    const LocalClock now_;
    bool isReceiptOpen_ = false;
    std::optional<Currency> total_;  // of the receipt that is being closed
    int cashDocument_ = 0;
};

}  // namespace talvex
