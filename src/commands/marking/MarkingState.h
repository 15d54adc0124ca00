// What the driver remembers of marking codes between two commands, and how the marking-code bridge
// hears of them. None of that can make a command of the host fail.
#pragma once

#include <vector>

#include "commands/marking/ImcData.h"
#include "platform/Bytes.h"

namespace talvex {

class TFiscalPrinter;

// The device that shows the cashier what became of a code. It raises what fails.
class IMarkingScanner {
  public:
    virtual ~IMarkingScanner() = default;
    virtual void SendMCStatus(int comNumber, ByteView status) = 0;
};

namespace marking {

struct ReportedCode {
    TimcDataOnline data;
    int status = -1;  // from the marking server
};

struct State {
    bool checkAwaitsDecision = false;  // the host has neither accepted nor declined the code
    std::vector<ReportedCode> codes;   // of the receipt, checked and sold, while somebody watches
    IMarkingScanner* scanner = nullptr;
};

// After the register has accepted a code. `tags` went with it.
void reportCode(TFiscalPrinter& p, ByteView tags);
// After it has closed the receipt, whose number is DocumentNumber.
void reportReceipt(TFiscalPrinter& p);

}  // namespace marking
}  // namespace talvex
