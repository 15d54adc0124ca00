// What all protocols of the receipt export have in common: they follow the register's commands and
// turn them into packets. Their hooks run inside those of the export, so whatever they ask the
// register or set in the driver object goes unnoticed.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <string>

#include <talvex/automation.h>

#include "commands/FiscalPrinter.h"
#include "foundation/CodePage.h"
#include "plugins/ReportedCommand.h"
#include "plugins/receipt_export/CashParams.h"

namespace talvex {

using LocalClock = std::function<DATE()>;

class TCashProtocol {
  public:
    TCashProtocol(TFiscalPrinter& driver, CodePage page) : Page(page), driver_(driver) {}
    virtual ~TCashProtocol() = default;

    virtual bool HandlesBefore(Act act) const = 0;
    virtual bool HandlesAfter(Act act) const = 0;
    void BeforeCommand(std::uint16_t command);
    void AfterCommand(std::uint16_t command);

    const CodePage Page;              // of the receiver
    TCashParam Params;                // in force during a hook
    std::deque<std::string> Packets;  // made and not yet sent

  protected:
    virtual void before() = 0;
    virtual void after() = 0;

    // The receipt that was being told of is over, though nobody has seen it end.
    bool hasLostReceipt() { return driver_.Receipts().hasLostOne(unseenEnds_); }

    // The export's own question. After a lost link the rest of the hook asks no more.
    bool ask(FunctionRef<int(TFiscalPrinter&)> question);
    // Kept once it is told. A register that refuses is asked again in the next document.
    std::string GetOperatorName(int number);
    void forgetRefusedNames();
    // Of the register's last status; the computer's when that has no valid date.
    DATE registerTime(DATE now) const;

    TFiscalPrinter& driver_;
    ReportedCommand command_;

  private:
    void begin(std::uint16_t command);

    bool isLinkLost_ = false;
    int unseenEnds_ = 0;        // of receipts
    std::string serialNumber_;  // of the register whose operators these are
    std::map<int, std::string> operatorNames_;
};

std::unique_ptr<TCashProtocol> createCashProtocol(std::uint32_t number, TFiscalPrinter& driver,
                                                  const LocalClock& now);

}  // namespace talvex
