// Collects the text that the register prints behind a fiscal document and hands it, with what
// identifies that document, to the operator when the next one begins. A text whose document is not
// known for certain is dropped: it must not appear in somebody else's receipt.
#pragma once

#include <optional>
#include <string>

#include "commands/Plugin.h"
#include "commands/documents/Outcome.h"
#include "plugins/ofd_slip/OFDYaSlipSender.h"

namespace talvex {

class Questions;

struct TOFDYaSlipPluginParams {
    bool Enabled = false;
    std::string Host;  // nothing is sent without one
    int Port = 7779;
    int Timeout = 20'000;  // ms

    void Load();
    void Save() const;  // failures are exceptions
};

class TOFDYaSlipPlugin : public IDriverPlugin {
  public:
    explicit TOFDYaSlipPlugin(TFiscalPrinter& driver) : driver_(driver) { LoadParams(); }
    ~TOFDYaSlipPlugin() override { sendText(); }

    bool FollowsReceipts() const override { return isActive(); }
    bool HandlesAfter(std::uint16_t command) const override;
    void AfterCommand(std::uint16_t command) override;
    void SaveParams() override { LoadParams(); }
    void LoadParams() override;

  private:
    bool isActive() const;
    void openReceipt();
    void expectReceipt(std::uint16_t command);
    void expect(ExpectedDocument document, std::uint32_t number = 0);
    void readDocument();
    std::optional<TFiscalDocument> lastDocument(Questions& questions);
    void sendText();
    void dropText();
    void forget();  // also the document

    TFiscalPrinter& driver_;
    TOFDYaSlipPluginParams params_;
    TOFDYaSlipSender sender_;
    std::optional<TFiscalDocument> document_;   // the last one, once a text wants to know
    std::optional<ExpectedDocument> expected_;  // until then
    std::uint32_t number_ = 0;                  // 0 when the register has not named it
    std::string text_;                          // printed since it began
    bool isReceiptOpen_ = false;
    int unseenEnds_ = 0;
};

}  // namespace talvex
