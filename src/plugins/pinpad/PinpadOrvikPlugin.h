// Takes the card part of a receipt on the payment terminal, right before the register closes the
// receipt, and prints the terminal's slip after it. A card that is refused stops the closing.
//
// One receipt is paid by card once, however often the host has to repeat the closing, or the call
// that hands it over whole: see RegisterMemory.
#pragma once

#include <optional>
#include <string>

#include "commands/Plugin.h"
#include "commands/documents/RegisterMemory.h"
#include "platform/MachineLock.h"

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
    bool FollowsReceipts() const override { return params_.Enabled; }
    bool HandlesCallEnd() const override { return hasSucceeded_ && !delayedSlip_.empty(); }
    void CallEnded() override;
    void SaveParams() override { params_.Load(); }
    void LoadParams() override { params_.Load(); }

  private:
    std::string registerNumber();
    std::optional<CardPayment> earlier(int document, bool paysByCard);
    void tellOfLost();
    void tellOfUnclosed(const CardPayment& payment);
    [[noreturn]] static void failOnce(const std::string& what);
    TPinpadOrvik terminal() const;
    std::int64_t paid(std::uint16_t command, std::size_t first, std::size_t last) const;
    bool fitsReceipt(std::uint16_t command, std::int64_t byCard);
    void pay(int document, bool isRefund, std::int64_t kopecks);
    MachineLock takeTerminal();
    void settle(const std::string& number, const CardPayment& unfinished) const;
    std::optional<CardPayment> settled(const CardPayment& payment);
    std::optional<CardPayment> find(const std::string& call);
    void takeFromReceipt(int reason);
    std::string note(const CardPayment& payment);  // gives why that is not possible, or nothing
    void erase(const std::string& call);
    void end(const CardPayment& payment);
    void printSlip(std::string& slip);  // which is empty once it is on paper

    TFiscalPrinter& driver_;
    TPinpadOrvikParams params_;
    // Of the receipt that is being closed or cancelled: nothing when no card was charged for it.
    std::optional<std::string> slip_;
    std::optional<CardPayment> seen_;  // the last one that a closing of this object found done
    std::string delayedSlip_;          // of a closed receipt, until it is printed
    bool hasSucceeded_ = false;        // a command of this call
    bool hasPayments_ = false;         // of this receipt or of others
    int unseenEnds_ = 0;               // of receipts: see ReceiptWatch
};

}  // namespace talvex
