// Tells a CashControl receiver what the register does, a frame for each event. Version 2.11 also
// tells what the register has refused, with its error code.
#pragma once

#include "plugins/receipt_export/CashFrames.h"
#include "plugins/receipt_export/CashProtocol.h"

namespace talvex {

enum class CashControlVersion { v1_31, v2_11 };

class TCashFrameProtocol : public TCashProtocol {
  public:
    TCashFrameProtocol(TFiscalPrinter& driver, LocalClock now, CashControlVersion version);

    bool HandlesBefore(Act act) const override;
    bool HandlesAfter(Act act) const override;

  private:
    void before() override;
    void after() override;
    void report();
    bool isDone() const { return command_.result == 0; }

    bool readStatus();
    void noteStatus();
    std::string documentType() const;
    void beginDocument();
    void openReceipt();  // unless it is open
    void endReceipt();

    void addText();
    void addItem();
    void addGoods(int eventID, const std::string& name);
    void addCash(int eventID);
    void addClosing();
    void addPayments();

    void add(int eventID);  // with the frames of a new operator before it
    void append(int eventID);
    void changeOperator();

    const LocalClock now_;
    const bool is211_;
    TCashFieldsRec fields_;  // as the last frame had them
    int operator_ = 0;       // whom the register has named last
    bool knowsRegister_ = false;
    bool isReceiptOpen_ = false;
    bool isSubtotalKnown_ = false;                // of the receipt that is being closed
    std::vector<std::string> printedLines_;       // since the last item
    DATE computerBegin_ = 0, registerBegin_ = 0;  // of the document, by both clocks
};

}  // namespace talvex
