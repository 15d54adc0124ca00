// Takes the card part of a receipt on the payment terminal, right before the register closes the
// receipt, and prints the terminal's slip after it. A card that is refused stops the closing.
//
// One receipt is paid by card once, however often the host has to repeat the closing: see CardNote.
#pragma once

#include <optional>
#include <string>

#include "commands/Plugin.h"
#include "plugins/pinpad/CardNote.h"

namespace talvex {

class TPinpadOrvik;

struct TPinpadOrvikParams {
    bool Enabled = false;
    std::string Host;
    int TransactionTimeout = 300'000;  // ms, of each wait for the terminal

    void Load();
    void Save() const;  // failures are exceptions
};

class TPinpadOrvikPlugin : public IDriverPlugin {
  public:
    explicit TPinpadOrvikPlugin(TFiscalPrinter& driver) : driver_(driver) { params_.Load(); }

    bool HandlesBefore(std::uint16_t command) const override;
    bool HandlesAfter(std::uint16_t command) const override;
    void BeforeCommand(std::uint16_t command) override;
    void AfterCommand(std::uint16_t command) override;
    bool HandlesCallEnd() const override { return hasSucceeded_ && !delayedSlip_.empty(); }
    void CallEnded() override;
    void SaveParams() override { params_.Load(); }
    void LoadParams() override { params_.Load(); }

  private:
    CardNote noteOfRegister();
    static std::optional<CardPayment> earlier(const CardNote& note, bool paysByCard);
    bool isElsewhere(const CardPayment& payment) const;
    [[noreturn]] static void failOnce(const std::string& what);
    TPinpadOrvik terminal() const;
    std::int64_t cardPart(std::uint16_t command) const;
    std::int64_t mostToPay(std::uint16_t command);
    void pay(const CardNote& note, int document, bool isRefund, std::int64_t kopecks);
    std::optional<CardPayment> settle(const CardNote& note, CardPayment payment);
    void endFinished(const CardNote& note);
    void printSlip(std::string& slip);  // which is empty once it is on paper

    TFiscalPrinter& driver_;
    TPinpadOrvikParams params_;
    // Of the receipt that is being closed or cancelled: nothing when no card was charged for it.
    std::optional<std::string> slip_;
    std::string delayedSlip_;    // of a closed receipt, until it is printed
    bool hasSucceeded_ = false;  // a command of this call
};

}  // namespace talvex
