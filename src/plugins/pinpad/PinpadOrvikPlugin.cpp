#include "plugins/pinpad/PinpadOrvikPlugin.h"

#include <algorithm>
#include <ctime>
#include <span>
#include <utility>

#include "commands/FiscalPrinter.h"
#include "commands/Patience.h"
#include "commands/paper/Paper.h"
#include "commands/sales/Acts.h"
#include "commands/sales/Closing.h"
#include "commands/sales/Sales.h"
#include "foundation/DeviceValues.h"
#include "foundation/Format.h"
#include "foundation/PluginSettings.h"
#include "foundation/PrinterError.h"
#include "foundation/StorageRoot.h"
#include "foundation/Texts.h"
#include "platform/HttpsClient.h"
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

// In kopecks, as the register rounds each sum. The first one is cash.
std::int64_t TPinpadOrvikPlugin::paid(std::uint16_t command, std::size_t first,
                                      std::size_t last) const {
    std::int64_t kopecks = 0;
    const auto payments = paymentsOf(driver_, command);
    for (const Currency sum : std::span(payments).subspan(first - 1, last - first + 1))
        kopecks += toKopecks(sum);
    return kopecks;
}

// Whether the register will take the payments. It rounds a discount in its own way and may let the
// kopecks of a total go; what it takes without a charge is given away. So only a closing whose
// cards exceed the subtotal is left for it to refuse.
bool TPinpadOrvikPlugin::fitsReceipt(std::uint16_t command, std::int64_t byCard) {
    constexpr std::int64_t rouble = 100;
    const std::int64_t cash = paid(command, 1, 1), others = paid(command, 2, 16);
    const bool hasDiscount = !closesFiscally(command) && driver_.DiscountOnCheck != 0;
    driver_.Check(sales::CheckSubTotal(driver_));
    const std::int64_t total = toKopecks(totalOf(driver_, command, driver_.Summ1));
    const bool isTooMuch = others > total + hasDiscount;
    if (!isTooMuch && cash + others > total - rouble) return true;
    if (byCard > toKopecks(driver_.Summ1)) return false;
    const int code = isTooMuch ? refusal::CashlessTooMuch : refusal::PaidTooLittle;
    Withhold(code, GetErrorDescription(code, driver_.KnownModel().GetCapFN()));
}

void TPinpadOrvikPlugin::BeforeCommand(std::uint16_t command) {
    logger.Debug("BeforeCommand.begin {:02X}", command);
    slip_.reset();
    driver_.PluginsEnabled = false;  // these questions are not the host's
    const std::int64_t kopecks = closesReceipt(command) ? paid(command, 2, 13) : 0;
    hasPayments_ = kopecks > 0 || !recall(registerNumber()).payments.empty();
    if (!hasPayments_) return;
    driver_.Check(driver_.GetECRStatus());
    if (driver_.FECRMode != mode::ReceiptOpen) return;
    const int document = driver_.DocumentNumber;
    const int kind = driver_.FECRMode8Status;
    const bool hasNoPaper = driver_.ECRAdvancedMode == submode::PaperRanOut;

    auto payment = earlier(document, kopecks > 0);
    if (payment && closesReceipt(command)) payment = settled(*payment);
    if (payment) slip_ = payment->slip;
    if (cancelsReceipt(command)) return;
    if (payment) seen_ = payment;
    if (payment && payment->kopecks != kopecks)
        Withhold(result::OtherFailure,
                 Format(GetRes("Pinpad: По этому чеку картой уже оплачено %s"),
                        toText(payment->kopecks)));
    // A sale returned by card is paid back at the terminal, by the cashier.
    constexpr int sale = 0, purchase = 1;
    if (payment || kopecks == 0 || (kind != sale && kind != purchase)) return;
    if (!fitsReceipt(command, kopecks)) return;  // the register will refuse
    if (hasNoPaper) {
        const int code = driver_.letPrinterFinish();
        // The register has refused nothing, so it has no text for it.
        if (code > result::Success) Withhold(code, driver_.ResultCodeDescription);
        driver_.Check(code);
    }
    const MachineLock held = takeTerminal();
    pay(document, kind == purchase, kopecks);
    logger.Debug("BeforeCommand.end {:02X}", command);
}

// The cashier reads it, and looks whether the customer has paid, before he tries again.
void TPinpadOrvikPlugin::failOnce(const std::string& what) {
    Withhold(result::OtherFailure,
             Format(GetRes("Pinpad: %s. Проверьте, списаны ли деньги: повторное закрытие чека "
                           "проведет новую оплату"),
                    what));
}

// What has been paid for the receipt that is open. One that is handed over whole may have been
// begun anew; but the next customer may buy the same when the first one has left.
std::optional<CardPayment> TPinpadOrvikPlugin::earlier(int document, bool paysByCard) {
    constexpr std::int64_t longest = 10 * 60;  // s
    const bool wasLost = driver_.Receipts().hasLostOne(unseenEnds_);
    if (paysByCard && recall(registerNumber()).isDamaged) {
        remember(registerNumber(), [](RegisterMemory& damaged) { damaged.isDamaged = false; });
        failOnce(GetRes("Запись о прежней оплате картой не читается"));
    }
    const std::string& call = CardPaysFor::call();
    if (const auto ofHost = find({})) {
        // A receipt with an earlier number may have been closed without an answer. But no closing
        // follows a payment that is not done, and our own would have shown in the fiscal storage.
        const bool isUnclosed =
            !ofHost->isDone || (wasLost && ofHost == seen_ && driver_.KnownModel().GetCapFN());
        if (ofHost->document == document ? wasLost || !call.empty() : isUnclosed)
            takeFromReceipt(CardPayment::lostReceipt);
        if (paysByCard) tellOfLost();
    }
    const auto isOwn = [&, now = std::time(nullptr)](const CardPayment& payment) {
        return payment.call == call && now - payment.startedAt < longest;
    };
    // Only those that are not done: the receipt of any other may have been closed.
    for (const CardPayment& payment : recall(registerNumber()).payments)
        if (paysByCard && !payment.call.empty() && !payment.isDone && !isOwn(payment))
            tellOfUnclosed(payment);
    std::optional<CardPayment> paid = find(call);
    if (!paid) return std::nullopt;
    const bool isMeant = call.empty() ? paid->document == document : isOwn(*paid);
    if (isMeant) return paid;
    if (!paysByCard) return std::nullopt;
    paid = settled(*paid);
    if (paid) end(*paid);
    return std::nullopt;
}

// The receipt is gone, and the same customer may stand there with another one.
void TPinpadOrvikPlugin::tellOfLost() {
    const std::optional<CardPayment> paid = find({});
    if (paid && paid->document == CardPayment::lostReceipt) tellOfUnclosed(*paid);
}

void TPinpadOrvikPlugin::tellOfUnclosed(const CardPayment& payment) {
    const std::optional<CardPayment> paid = settled(payment);
    if (!paid) return;
    end(*paid);
    failOnce(Format(GetRes("Чек, оплаченный картой на %s, не закрыт"), toText(paid->kopecks)));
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
            if (!failure.empty()) throw ENotCharged(failure);
        });
        payment.isDone = true;
        payment.rrn = rrn;
        payment.slip = slip;
    } catch (const ENotCharged& error) {
        erase(payment.call);
        Withhold(error.ErrorCode(), error.what());
    }
    slip_ = payment.slip;
    seen_ = payment;
    note(payment);
}

// One operation at a time, from whichever till. The next one hides from the terminal what became of
// the last one, so that is noted first.
MachineLock TPinpadOrvikPlugin::takeTerminal() {
    const Patience patience(std::chrono::milliseconds(params_.TransactionTimeout),
                            std::chrono::milliseconds(100));
    MachineLock terminalLock(locksFolder(), "Pinpad-" + percentEncode(params_.Host));
    while (!terminalLock.tryLock())
        if (!patience.again())
            RaiseError(result::OtherFailure, GetRes("Pinpad: Выполняется предыдущая операция"));
    for (const std::string& number : rememberedRegisters())
        for (const CardPayment& payment : recall(number).payments)
            if (!payment.isDone && payment.terminal == params_.Host) settle(number, payment);
    return terminalLock;
}

void TPinpadOrvikPlugin::settle(const std::string& number, const CardPayment& unfinished) const {
    const auto outcome = terminal().OutcomeSince(unfinished.lastRRN, unfinished.kopecks);
    remember(number, [&](RegisterMemory& memory) {
        const auto payment =
            std::ranges::find(memory.payments, unfinished.call, &CardPayment::call);
        if (payment == memory.payments.end()) return;
        if (!outcome) {
            memory.payments.erase(payment);
        } else if (outcome->rrn == 0) {
            payment->terminal.clear();
        } else {
            payment->isDone = true;
            payment->rrn = outcome->rrn;
            payment->slip = outcome->slip;
        }
    });
}

// Nothing when it took no money. A terminal that was reset cannot tell, nor can a spare one.
std::optional<CardPayment> TPinpadOrvikPlugin::settled(const CardPayment& payment) {
    if (payment.isDone) return payment;
    takeTerminal();
    const auto known = find(payment.call);
    if (!known || known->isDone) return known;
    erase(payment.call);
    failOnce(Format(GetRes("Оплата картой на %s не завершена"), toText(payment.kopecks)));
}

std::optional<CardPayment> TPinpadOrvikPlugin::find(const std::string& call) {
    const auto payments = recall(registerNumber()).payments;
    const auto found = std::ranges::find(payments, call, &CardPayment::call);
    return found == payments.end() ? std::nullopt : std::optional(*found);
}

// What was paid for a receipt that the host had made itself.
void TPinpadOrvikPlugin::takeFromReceipt(int reason) {
    remember(registerNumber(), [&](RegisterMemory& memory) {
        for (CardPayment& payment : memory.payments)
            if (payment.call.empty()) payment.document = reason;
    });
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
    // The host itself has cancelled the receipt that it had made; unless it knew of the payment,
    // that is as if the register had lost it. What was handed over whole may come again, until the
    // register makes another document.
    if (cancelsReceipt(command) && slip_)
        takeFromReceipt(find({}) == seen_ ? CardPayment::noReceipt : CardPayment::lostReceipt);
    for (const CardPayment& payment : recall(registerNumber()).payments)
        if (payment.isDone && payment.document != CardPayment::lostReceipt &&
            (closesReceipt(command) || payment.document == CardPayment::noReceipt))
            end(payment);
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
