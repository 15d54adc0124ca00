#include "plugins/pinpad/PinpadOrvikPlugin.h"

#include <cmath>
#include <span>
#include <utility>

#include "commands/FiscalPrinter.h"
#include "commands/paper/Paper.h"
#include "commands/sales/Acts.h"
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

// Money was taken for a receipt that is over. One that nobody has cancelled here may have been
// closed by a command whose answer was lost.
void tellOfPayment(const CardPayment& payment, bool isCancelled) {
    logger.Error("{}: картой оплачено {}, RRN {:012}",
                 isCancelled ? "Чек отменен, нужен возврат на терминале"
                             : "Чек завершен без ответа ККТ, проверьте, закрыт ли он",
                 toText(payment.kopecks), payment.rrn);
}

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
           ((slip_ && HandlesBefore(command)) || !delayedSlip_.empty());
}

CardNote TPinpadOrvikPlugin::noteOfRegister() {
    if (driver_.KnownSerialNumber().empty()) driver_.Check(driver_.GetECRStatus());
    return CardNote(driver_.KnownSerialNumber());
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

// The register's subtotal is without the surcharge that the closing brings along.
std::int64_t TPinpadOrvikPlugin::mostToPay(std::uint16_t command) {
    driver_.Check(sales::CheckSubTotal(driver_));
    const std::int64_t subtotal = toKopecks(driver_.Summ1);
    if (closesFiscally(command) || driver_.DiscountOnCheck >= 0) return subtotal;
    const double surcharge = static_cast<double>(subtotal) * -driver_.DiscountOnCheck / 100;
    return subtotal + static_cast<std::int64_t>(std::ceil(surcharge));
}

void TPinpadOrvikPlugin::BeforeCommand(std::uint16_t command) {
    logger.Debug("BeforeCommand.begin {:02X}", command);
    slip_.reset();
    driver_.PluginsEnabled = false;  // these questions are not the host's
    const std::int64_t kopecks = closesReceipt(command) ? cardPart(command) : 0;
    const CardNote note = noteOfRegister();
    auto noted = earlier(note, kopecks > 0);
    if (kopecks <= 0 && !noted) return;
    driver_.Check(driver_.GetECRStatus());
    if (driver_.FECRMode != mode::ReceiptOpen) return;
    const int document = driver_.DocumentNumber;
    const int kind = driver_.FECRMode8Status;

    const bool isOfThisReceipt = noted && noted->document == document;
    if (cancelsReceipt(command)) {
        if (isOfThisReceipt) slip_ = noted->slip;
        return;
    }
    if (noted && !noted->isDone && isElsewhere(*noted) && (isOfThisReceipt || kopecks > 0)) {
        note.remove();
        failOnce(Format(GetRes("Оплата картой на терминале %s не завершена"), noted->terminal));
    }
    if (isOfThisReceipt) {
        if (!noted->isDone) noted = settle(note, *noted);
        if (noted) {
            if (noted->kopecks != kopecks)
                RaiseError(result::OtherFailure,
                           Format(GetRes("Pinpad: По этому чеку картой уже оплачено %s"),
                                  toText(noted->kopecks)));
            slip_ = noted->slip;
            return;
        }
    }

    // A sale returned by card is paid back at the terminal, by the cashier.
    constexpr int sale = 0, purchase = 1;
    if (kopecks <= 0 || (kind != sale && kind != purchase)) return;
    if (kopecks > mostToPay(command)) return;  // the register will refuse

    if (noted) endFinished(note);
    pay(note, document, kind == purchase, kopecks);
    logger.Debug("BeforeCommand.end {:02X}", command);
}

// The cashier reads it, and looks whether the customer has paid, before he tries again.
void TPinpadOrvikPlugin::failOnce(const std::string& what) {
    RaiseError(result::OtherFailure,
               Format(GetRes("Pinpad: %s. Проверьте, списаны ли деньги: повторное закрытие чека "
                             "проведет новую оплату"),
                      what));
}

bool TPinpadOrvikPlugin::isElsewhere(const CardPayment& payment) const {
    return !payment.terminal.empty() && payment.terminal != params_.Host;
}

// A note that cannot be read is in the way of cards only.
std::optional<CardPayment> TPinpadOrvikPlugin::earlier(const CardNote& note, bool paysByCard) {
    try {
        return note.read();
    } catch (const std::exception& error) {
        logger.Error("{}", error.what());
    }
    if (!paysByCard) return std::nullopt;
    note.putAside();
    failOnce(GetRes("Запись о прежней оплате картой не читается"));
}

void TPinpadOrvikPlugin::pay(const CardNote& note, int document, bool isRefund,
                             std::int64_t kopecks) {
    CardPayment payment{.document = document, .kopecks = kopecks, .terminal = params_.Host};
    const auto type = isRefund ? TPinpadOrvik::Refund : TPinpadOrvik::Payment;
    try {
        const auto [rrn, slip] = terminal().Transaction(type, kopecks, [&](std::int64_t lastRRN) {
            payment.lastRRN = lastRRN;
            note.write(payment);
        });
        payment.isDone = true;
        payment.rrn = rrn;
        payment.slip = slip;
    } catch (const ENotCharged&) {
        note.remove();
        throw;
    }
    slip_ = payment.slip;
    try {
        note.write(payment);
    } catch (const std::exception& error) {
        logger.Error("{}", error.what());  // the terminal still knows
    }
}

// How an operation has ended whose end nobody saw. Nothing when it took no money.
std::optional<CardPayment> TPinpadOrvikPlugin::settle(const CardNote& note, CardPayment payment) {
    const auto outcome = terminal().OutcomeSince(payment.lastRRN);
    if (!outcome) {
        note.remove();
        return std::nullopt;
    }
    payment.isDone = true;
    payment.rrn = outcome->rrn;
    payment.slip = outcome->slip;
    note.write(payment);
    return payment;
}

// Before the next operation, which hides from the terminal what became of this one.
void TPinpadOrvikPlugin::endFinished(const CardNote& note) {
    auto payment = note.read();
    if (payment && !payment->isDone) payment = settle(note, *payment);
    if (!payment) return;
    tellOfPayment(*payment, payment->document == CardPayment::noReceipt);
    note.remove();
}

void TPinpadOrvikPlugin::AfterCommand(std::uint16_t command) {
    hasSucceeded_ = true;
    if (!slip_ || !HandlesBefore(command)) return;
    logger.Debug("AfterCommand.begin {:02X}", command);
    const CardNote note = noteOfRegister();
    if (closesReceipt(command)) {
        note.remove();
        delayedSlip_ = *std::exchange(slip_, std::nullopt);
        printSlip(delayedSlip_);
    } else if (auto payment = note.read()) {
        if (payment->isDone) {
            tellOfPayment(*payment, true);
            note.remove();
        } else {
            payment->document = CardPayment::noReceipt;
            note.write(*payment);
        }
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
