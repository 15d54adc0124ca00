// Keeps a copy of everything that the register prints. It writes the text anew from the commands
// that pass and from what the register tells, and stores it when the document is complete.
//
// Copies are less than sales: whatever goes wrong here is logged, and the host's command goes on.
#pragma once

#include <optional>
#include <string>

#include "commands/Plugin.h"
#include "commands/sales/ReceiptSum.h"
#include "plugins/receipt_copy/CopyFiles.h"
#include "plugins/receipt_copy/CopyText.h"
#include "plugins/receipt_copy/RegisterData.h"
#include "plugins/receipt_copy/ShiftReport.h"

namespace talvex {

struct CopiedCommand;

class TDBReceiptFilePlugin : public IDriverPlugin {
  public:
    explicit TDBReceiptFilePlugin(TFiscalPrinter& driver) : driver_(driver) { LoadParams(); }
    ~TDBReceiptFilePlugin() override { storeFreeText(); }

    bool FollowsReceipts() const override { return files_.Params.IsEnabled(); }
    bool HandlesBefore(std::uint16_t command) const override;
    bool HandlesAfter(std::uint16_t command) const override;
    bool HandlesCallEnd() const override { return files_.IsLate(); }
    void CallEnded() override { files_.WriteLate(); }
    void BeforeCommand(std::uint16_t command) override;
    void AfterCommand(std::uint16_t command) override;
    void Connect() override;
    void Disconnect() override { register_ = {}; }
    void SaveParams() override { LoadParams(); }
    void LoadParams() override;

  private:
    struct Copy {
        TReceiptDBRec document;
        std::string storage;
        CopyText text;
        ReceiptSum sum = {};  // of a receipt, as far as the copy has it
    };
    enum class Numbered { AsLast, AsNext };  // the register counts some documents when they end

    Copy begin(Questions& questions);
    Copy beginWithHeader(Questions& questions, Numbered numbered);
    void dropLost();  // a receipt that has ended unseen
    void openReceipt(Questions& questions, std::optional<int> kind = std::nullopt);
    void endFiscal(Questions& questions, Copy& copy, const std::string& taxSystem = {});
    void finish(Copy& copy, int type);
    void storeFreeText();

    void copyCommand(const CopiedCommand& command, Questions& questions);
    void addLine(const CopiedCommand& command, Questions& questions);
    void addItem(const CopiedCommand& command);
    void closeReceipt(const CopiedCommand& command, Questions& questions);
    void copyCash(const CopiedCommand& command, Questions& questions);
    void copyShiftOpening(Questions& questions);
    void copyReport(Questions& questions);
    void copyShiftClosing(Questions& questions);

    TFiscalPrinter& driver_;
    CopyFiles files_;
    RegisterData register_;
    std::optional<Copy> receipt_, freeText_;  // that still grow
    int unseenEnds_ = 0;                      // of receipts
    std::optional<Currency> total_;           // of the receipt that is being closed
    TXReportRec report_;                      // that is being printed
};

}  // namespace talvex
