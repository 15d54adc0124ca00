#include "plugins/pinpad/PinpadOrvikPlugin.h"

#include <algorithm>
#include <ctime>
#include <span>
#include <utility>

#include "commands/FiscalPrinter.h"
#include "commands/paper/Paper.h"
#include "commands/sales/Acts.h"
#include "commands/sales/ReceiptSum.h"
#include "commands/sales/Sales.h"
#include "foundation/DeviceValues.h"
#include "foundation/Format.h"
#include "foundation/PluginSettings.h"
#include "foundation/Texts.h"
#include "plugins/PrintLines.h"
#include "plugins/pinpad/PinpadOrvik.h"

namespace talvex {

namespace {

const TLogger logger("TPinpadOrvikPlugin");

std::int64_t toKopecks(Currency sum) { return (sum.units + 50) / 100; }
std::string toText(std::int64_t kopecks) { return CurrencyToStr({kopecks * 100}); }

constexpr std::string_view plugin = "PinpadOrvikPlugin";

// Names each value to the visitor, with the field that holds it.
template <class Params, class Visitor>
void visitValues(Params& params, Visitor visit) {
    visit("Enabled", params.Enabled);
    visit("Host", params.Host);
    visit("TransactionTimeout", params.TransactionTimeout);
}

}  // namespace

void TPinpadOrvikParams::Load() {
    *this = {};
    const PluginSettings settings(plugin);
    visitValues(*this, [&](const char* name, auto& field) { settings.read(name, field); });
}

void TPinpadOrvikParams::Save() const {
    PluginSettings settings;
    visitValues(*this, [&](const char* name, const auto& field) { settings.write(name, field); });
    settings.write("PrintSlip", true);  // which nobody reads
    settings.save(plugin);
}

bool TPinpadOrvikPlugin::HandlesBefore(std::uint16_t command) const {
    return params_.Enabled && (closesReceipt(command) || cancelsReceipt(command));
}

bool TPinpadOrvikPlugin::HandlesAfter(std::uint16_t command) const {
    return params_.Enabled && driver_.ResultCode == result::Success &&
           ((hasPayments_ && HandlesBefore(command)) || !delayedSlip_.empty());
}

std::string TPinpadOrvikPlugin::registerNumber() {
    if (driver_.KnownSerialNumber().empty()) driver_.Check(driver_.GetECRStatus());
    return driver_.KnownSerialNumber();
}

TPinpadOrvik TPinpadOrvikPlugin::terminal() const {
    return {params_.Host, std::chrono::milliseconds(params_.TransactionTimeout)};
}

// Summ1 is cash.
std::int64_t TPinpadOrvikPlugin::cardPart(std::uint16_t command) const {
    using Printer = TFiscalPrinter;
    constexpr Currency Printer::*summs[] = {&Printer::Summ2,  &Printer::Summ3,  &Printer::Summ4,
                                            &Printer::Summ5,  &Printer::Summ6,  &Printer::Summ7,
                                            &Printer::Summ8,  &Printer::Summ9,  &Printer::Summ10,
                                            &Printer::Summ11, &Printer::Summ12, &Printer::Summ13};
    const bool inDetail = actOf(command) == Act::CloseReceiptInDetail;
    Currency sum;
    for (const auto summ : std::span(summs).first(inDetail ? std::size(summs) : 3))
        sum.units += (driver_.*summ).units;
    return toKopecks(sum);
}

std::int64_t TPinpadOrvikPlugin::mostToPay(std::uint16_t command) {
    const Currency rounding = {driver_.RoundingSumm * 100};
    driver_.Check(sales::CheckSubTotal(driver_));
    return toKopecks(closesFiscally(command)
                         ? closingTotal(driver_.Summ1, 0, rounding)
                         : closingTotal(driver_.Summ1, driver_.DiscountOnCheck));
}

void TPinpadOrvikPlugin::BeforeCommand(std::uint16_t command) {
    logger.Debug("BeforeCommand.begin {:02X}", command);
    slip_.reset();
    driver_.PluginsEnabled = false;  // these questions are not the host's
    const std::int64_t kopecks = closesReceipt(command) ? cardPart(command) : 0;
    hasPayments_ = kopecks > 0 || !recall(registerNumber()).payments.empty();
    if (!hasPayments_) return;
    driver_.Check(driver_.GetECRStatus());
    if (driver_.FECRMode != mode::ReceiptOpen) return;
    const int document = driver_.DocumentNumber;
    const int kind = driver_.FECRMode8Status;

    auto paid = earlier(document, kopecks > 0);
    if (paid && !paid->isDone && closesReceipt(command)) paid = settle(*paid);
    if (paid) slip_ = paid->slip;
    if (cancelsReceipt(command)) return;
    if (paid && paid->kopecks != kopecks)
        RaiseError(result::OtherFailure,
                   Format(GetRes("Pinpad: По этому чеку картой уже оплачено %s"),
                          toText(paid->kopecks)));
    // A sale returned by card is paid back at the terminal, by the cashier.
    constexpr int sale = 0, purchase = 1;
    if (paid || kopecks <= 0 || (kind != sale && kind != purchase)) return;
    if (kopecks > mostToPay(command)) return;  // the register will refuse

    // The next operation hides from the terminal what became of the last one.
    for (const CardPayment& other : recall(registerNumber()).payments)
        if (!other.isDone) settle(other);
    pay(document, kind == purchase, kopecks);
    logger.Debug("BeforeCommand.end {:02X}", command);
}

// The cashier reads it, and looks whether the customer has paid, before he tries again.
void TPinpadOrvikPlugin::failOnce(const std::string& what) {
    RaiseError(result::OtherFailure,
               Format(GetRes("Pinpad: %s. Проверьте, списаны ли деньги: повторное закрытие чека "
                             "проведет новую оплату"),
                      what));
}

// What has been paid for the receipt that is open. One that is handed over whole may have been begun
// anew; but the next customer may buy the same when the first one has left.
std::optional<CardPayment> TPinpadOrvikPlugin::earlier(int document, bool paysByCard) {
    constexpr std::int64_t longest = 10 * 60;  // s
    const bool wasLost = driver_.Receipts().hasLostOne(unseenEnds_);
    const RegisterMemory memory = recall(registerNumber());
    if (memory.isDamaged && paysByCard) {
        remember(registerNumber(), [](RegisterMemory& damaged) { damaged.isDamaged = false; });
        failOnce(GetRes("Запись о прежней оплате картой не читается"));
    }
    const std::string& call = CardPaysFor::call();
    const auto found = std::ranges::find(memory.payments, call, &CardPayment::call);
    if (found == memory.payments.end()) return std::nullopt;
    std::optional<CardPayment> paid = *found;
    const bool isMeant = call.empty() ? paid->document == document
                                      : std::time(nullptr) - paid->startedAt < longest;
    if (isMeant && !(call.empty() && wasLost)) return paid;
    if (!paysByCard) return std::nullopt;
    if (!paid->isDone) paid = settle(*paid);
    if (!paid) return std::nullopt;
    end(*paid);
    // The register has lost the receipt, and the same customer may stand there with another one.
    if (isMeant)
        failOnce(Format(GetRes("Чек, оплаченный картой на %s, не закрыт"), toText(paid->kopecks)));
    return std::nullopt;
}

void TPinpadOrvikPlugin::pay(int document, bool isRefund, std::int64_t kopecks) {
    CardPayment payment{.call = CardPaysFor::call(),
                        .document = document,
                        .kopecks = kopecks,
                        .startedAt = std::time(nullptr),
                        .terminal = params_.Host};
    const auto type = isRefund ? TPinpadOrvik::Refund : TPinpadOrvik::Payment;
    try {
        const auto [rrn, slip] = terminal().Transaction(type, kopecks, [&](std::int64_t lastRRN) {
            payment.lastRRN = lastRRN;
            const std::string failure = note(payment);
            if (!failure.empty()) RaiseError(result::OtherFailure, failure);
        });
        payment.isDone = true;
        payment.rrn = rrn;
        payment.slip = slip;
    } catch (const ENotCharged&) {
        erase(payment.call);
        throw;
    }
    slip_ = payment.slip;
    note(payment);
}

// How an operation has ended whose end nobody saw. Nothing when it took no money. A spare terminal
// cannot tell.
std::optional<CardPayment> TPinpadOrvikPlugin::settle(CardPayment payment) {
    if (!payment.terminal.empty() && payment.terminal != params_.Host) {
        erase(payment.call);
        failOnce(Format(GetRes("Оплата картой на терминале %s не завершена"), payment.terminal));
    }
    const auto outcome = terminal().OutcomeSince(payment.lastRRN);
    if (!outcome) {
        erase(payment.call);
        return std::nullopt;
    }
    payment.isDone = true;
    payment.rrn = outcome->rrn;
    payment.slip = outcome->slip;
    note(payment);
    return payment;
}

std::string TPinpadOrvikPlugin::note(const CardPayment& payment) {
    return remember(registerNumber(), [&](RegisterMemory& memory) {
        std::erase_if(memory.payments, [&](const auto& p) { return p.call == payment.call; });
        memory.payments.push_back(payment);
    });
}

void TPinpadOrvikPlugin::erase(const std::string& call) {
    remember(registerNumber(), [&](RegisterMemory& memory) {
        std::erase_if(memory.payments, [&](const auto& payment) { return payment.call == call; });
    });
}

// Money was taken for a receipt that is over. It may have been closed by a command whose answer was
// lost.
void TPinpadOrvikPlugin::end(const CardPayment& payment) {
    const auto owed = recall(registerNumber()).documents;
    const auto document = std::ranges::find(owed, payment.call, &OwedDocument::call);
    const bool isOwed = document != owed.end();
    const bool isCancelled =
        payment.call.empty() ? payment.document == CardPayment::noReceipt : !isOwed;
    if (!isOwed || document->made == 0)
        logger.Error("{}: картой оплачено {}, RRN {:012}",
                     isCancelled ? "Чек отменен, нужен возврат на терминале"
                                 : "Чек завершен без ответа ККТ, проверьте, закрыт ли он",
                     toText(payment.kopecks), payment.rrn);
    erase(payment.call);
}

void TPinpadOrvikPlugin::AfterCommand(std::uint16_t command) {
    hasSucceeded_ = true;
    if (!hasPayments_ || !HandlesBefore(command)) return;
    logger.Debug("AfterCommand.begin {:02X}", command);
    if (closesReceipt(command) && slip_) erase(CardPaysFor::call());
    for (CardPayment payment : recall(registerNumber()).payments) {
        // The host itself has cancelled the receipt that it had made. What was handed over whole
        // may come again, until the register makes another document.
        if (cancelsReceipt(command)) {
            if (!slip_ || !payment.call.empty()) continue;
            payment.document = CardPayment::noReceipt;
            note(payment);
        }
        if (payment.isDone) end(payment);
    }
    if (closesReceipt(command) && slip_) {
        delayedSlip_ = *std::exchange(slip_, std::nullopt);
        printSlip(delayedSlip_);
    }
    logger.Debug("AfterCommand.end {:02X}", command);
}

void TPinpadOrvikPlugin::printSlip(std::string& slip) {
    if (slip.empty()) return;
    PrintLines(driver_, slip);
    slip.clear();
    driver_.Check(paper::FinishDocument(driver_));
}

// A slip that the register could not print, because its paper had ended or the line was broken, is
// printed from its start as soon as the register is ready. It has one such chance.
void TPinpadOrvikPlugin::CallEnded() {
    hasSucceeded_ = false;
    driver_.Check(driver_.GetShortECRStatus());
    if (driver_.ECRAdvancedMode != submode::Idle) return;
    std::string slip = std::exchange(delayedSlip_, {});
    if (driver_.FECRMode == mode::ReceiptOpen) {
        logger.Error("The next receipt has begun, the slip of the last one is not printed");
        return;
    }
    printSlip(slip);
}

}  // namespace talvex
