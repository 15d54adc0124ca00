/*
 * Turns the register's commands into lines of text, each of them one packet. Before a cash
 * operation or the closing of a receipt it asks for numbers that the command itself will change;
 * after a successful command it writes the lines. A receipt gets its header and title once, from
 * whichever comes first, the opening command or an item. What the register does not tell is
 * replaced by a fallback, so the text goes on without it.
 */
#include "plugins/receipt_export/PosControlProtocol.h"

#include <fmt/format.h>

#include <algorithm>

#include "commands/sales/Sales.h"
#include "commands/shifts/Shifts.h"
#include "foundation/DriverError.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "platform/Date.h"

namespace talvex {

namespace {

// Sales, purchases and their returns, as the register numbers them.
constexpr std::string_view titles[] = {"ПРОДАЖА", "ПОКУПКА", "ВОЗВРАТ ПРОДАЖИ", "ВОЗВРАТ ПОКУПКИ"};
// The kind is added to this: a sale is 148, a purchase 149, a sale's return 150 and a purchase's
// return 151.
constexpr int receiptNumbers = 148;  // the operation register of the first; the others follow
constexpr int cashInNumber = 155, cashOutNumber = 156;

std::string numberText(int number) { return Format("№%.4d", number); }

}  // namespace

TPosControlProtocol::TPosControlProtocol(TFiscalPrinter& driver, LocalClock now)
    : TCashProtocol(driver, AnsiPage), now_(std::move(now)) {}

bool TPosControlProtocol::HandlesBefore(Act act) const {
    return act == Act::CashIn || act == Act::CashOut || act == Act::CloseReceipt;
}

bool TPosControlProtocol::HandlesAfter(Act act) const {
    // A list of exceptions: an act added to the enumeration is handled until it is named here,
    // though after() then writes nothing for it unless it gets a case.
    constexpr Act silent[] = {Act::Other,      Act::Status,        Act::EndText,
                              Act::OpenDrawer, Act::OpenShift,     Act::Report,
                              Act::CloseShift, Act::FiscalItem,    Act::DiscountedItem,
                              Act::Subtotal,   Act::MakeCorrection};
    return std::ranges::find(silent, act) == std::end(silent);
}

void TPosControlProtocol::before() {
    if (command_.act == Act::CloseReceipt) {
        // The subtotal can be asked for only while the receipt is open. If it is refused, the old
        // total must go too, or addClosing would use that of an earlier receipt.
        const bool isTold = ask(&sales::CheckSubTotal);
        total_ = isTold ? std::optional(driver_.Summ1) : std::nullopt;
    } else {
        const bool comesIn = command_.act == Act::CashIn;
        // The register holds the number of the last such operation: 41 now means that this one is
        // shown as №0042.
        cashDocument_ = operationRegister(comesIn ? cashInNumber : cashOutNumber) + 1;
    }
}

void TPosControlProtocol::after() {
    if (command_.result != result::Success) return;
    // Must come before the switch, or the first item of a new receipt would be added to the lost
    // one without a header.
    if (hasLostReceipt()) isReceiptOpen_ = false;
    switch (command_.act) {
        case Act::PrintLine:
            return add(command_.text);
        case Act::CashIn:
            return addCash("ВНЕСЕНИЕ");
        case Act::CashOut:
            return addCash("ВЫПЛАТА");
        case Act::OpenReceipt:
            return openReceipt(std::nullopt);
        case Act::Item:
            // The low part of the command code is the kind: 0x82 gives 2, a sale's return. Nothing
            // happens when the receipt is open already.
            openReceipt(command_.code - 0x80);
            return addItem("", taxLetters(command_.taxes));
        case Act::Storno:
            return addItem("СТОРНО", "");
        case Act::Discount:
        case Act::Surcharge:
            add(command_.text);
            return add(adjustmentTitle(command_.code), sumText(command_.payments[0]));
        case Act::CloseReceipt:
            isReceiptOpen_ = false;
            return addClosing();
        case Act::CloseReceiptInDetail:
            isReceiptOpen_ = false;
            return;
        case Act::CancelReceipt:
            isReceiptOpen_ = false;
            return add("ЧЕК АННУЛИРОВАН");
        default:
            return;
    }
}

void TPosControlProtocol::addHeader() {
    // A header starts a document, so this is where refused names get another chance.
    forgetRefusedNames();
    add("");
    if (!Params.PosControlReceiptSeparator.empty()) add(Params.PosControlReceiptSeparator);
    // Asked before the lines below are made, since they use the fields of the status, and
    // openReceipt takes the kind from it as well.
    const bool isTold = ask(&TFiscalPrinter::GetECRStatus);
    const auto digits = [](const std::string& number, std::size_t count) {
        // An unknown number becomes question marks of the same width; "1234" in eight places
        // becomes "00001234".
        return number.empty() ? std::string(count, '?') : padLeft(number, count, '0');
    };
    add(Format("ККМ %s ИНН %s  #%.4d", digits(driver_.SerialNumber, 8),
               digits(driver_.INN, driver_.KnownModel().GetInnDigitCount()),
               driver_.DocumentNumber + 1));
    // Without a fresh status the register's date would be that of some earlier one, so the
    // computer's clock is used.
    const DateTime t = fromDate(isTold ? registerTime(now_()) : now_()).value_or(DateTime{});
    add(fmt::format("{:02}.{:02}.{:02} {:02}:{:02}", t.day, t.month, t.year % 100, t.hour,
                    t.minute),
        GetOperatorName(driver_.OperatorNumber));
}

// Nothing for the kind: the register's status says it.
void TPosControlProtocol::openReceipt(std::optional<std::size_t> kind) {
    if (isReceiptOpen_) return;
    addHeader();
    // Read only after addHeader, whose status request refreshes this field.
    const std::size_t known = kind.value_or(driver_.FECRMode8Status);
    // A mode beyond the four kinds gives no title, and the number is then №0001.
    const bool hasTitle = known < std::size(titles);
    const int number = hasTitle ? operationRegister(receiptNumbers + static_cast<int>(known)) : 0;
    add(hasTitle ? titles[known] : "", numberText(number + 1));
    isReceiptOpen_ = true;
}

void TPosControlProtocol::addItem(std::string_view label, std::string_view taxes) {
    add(command_.text);
    add(itemLines(command_, label, taxes));
}

void TPosControlProtocol::addCash(std::string_view title) {
    addHeader();
    // The number comes from before(); asked for now, the register would already count this
    // operation.
    add(title, numberText(cashDocument_));
    add("", sumText(command_.payments[0]));
}

void TPosControlProtocol::addClosing() {
    constexpr double least = 0.005;  // percent
    const std::string paymentNames[] = {"НАЛИЧНЫМИ", "КРЕДИТОМ", "ТАРОЙ", "ПЛАТ. КАРТОЙ"};
    add(command_.text);
    // Without a subtotal the total is worked out from the payments and the change. No discount is
    // shown then, as there is no independent total to compare them with.
    Currency total = total_.value_or(keptMoney(command_.payments, command_.change));
    if (total_) add(discountLines(command_, least, total));
    add(paymentLines(total, command_.payments, paymentNames, command_.change));
}

void TPosControlProtocol::add(const ReceiptLines& lines) {
    for (const auto& [text, atEnd] : lines) add(text, atEnd);
}

// The end of a long name tells more than its start.
void TPosControlProtocol::add(std::string_view line) {
    Packets.emplace_back(right(line, usualLineWidth(driver_.FUModel)));
}

// The second text at the end of the line, unless there is no room for it.
void TPosControlProtocol::add(std::string_view text, std::string_view atEnd) {
    const std::size_t width = usualLineWidth(driver_.FUModel);
    // Equality counts as no room, so that at least one space parts the texts. At a width of 40, 10
    // and 29 characters fit with one space; with 10 and 30 the second text is left out.
    if (lengthOf(text) + lengthOf(atEnd) >= width) return add(left(text, width));
    add(std::string(text) + padLeft(atEnd, width - lengthOf(text)));
}

int TPosControlProtocol::operationRegister(int number) {
    driver_.RegisterNumber = number;
    // After a failure the callers, which add one, show number 1.
    return ask(&shifts::GetOperationReg) ? driver_.FContentsOfOperationRegister : 0;
}

}  // namespace talvex
