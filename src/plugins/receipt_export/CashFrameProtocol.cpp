/*
 * Turns the register's commands into event frames, which it appends to Packets. after() updates
 * the shared fields_ from the driver and the command, then report() picks the handler for the act;
 * the handlers fill in further fields and call add(), which sees to a change of operator and
 * leaves the encoding to append(). before() serves closings alone, as it must read the total while
 * the receipt is still open. Since fields_ lives on between frames, a value goes into later ones
 * until something replaces it.
 */
#include "plugins/receipt_export/CashFrameProtocol.h"

#include <fmt/format.h>

#include <algorithm>

#include "commands/sales/ReceiptSum.h"
#include "commands/sales/Sales.h"
#include "foundation/Text.h"
#include "plugins/receipt_export/CashControlFrame.h"

namespace talvex {

namespace {

enum Event {
    Login = 1001,
    Logout = 1003,
    DayClosed = 1007,
    DocumentBegins = 2000,
    DocumentEnds = 2001,
    ItemAdded = 2002,
    ItemDeleted = 2006,
    ReceiptCancelled = 2015,
    Subtotal = 2018,
    Total = 2022,
    Payment = 2024,
    DocumentPrinted = 2025,
    ReceiptDiscount = 2027,
    DrawerOpened = 3000,
    CashOut = 3001,
    CashIn = 3002,
    TextPrinted = 9001,
};

constexpr int firstAdministrator = 29;

}  // namespace

TCashFrameProtocol::TCashFrameProtocol(TFiscalPrinter& driver, LocalClock now,
                                       CashControlVersion version)
    : TCashProtocol(driver, CodePage::Dos866),
      now_(std::move(now)),
      is211_(version == CashControlVersion::v2_11) {}

bool TCashFrameProtocol::HandlesBefore(Act act) const {
    return act == Act::CloseReceipt || act == Act::CloseReceiptInDetail;
}

bool TCashFrameProtocol::HandlesAfter(Act act) const {
    constexpr Act silent[] = {Act::Other, Act::OpenShift, Act::Report, Act::DiscountedItem,
                              Act::MakeCorrection};
    return std::ranges::find(silent, act) == std::end(silent) && (is211_ || act != Act::CloseShift);
}

// Once the receipt is closed, the register no longer tells its total.
void TCashFrameProtocol::before() {
    // The closing has not run yet, and fields_ may still hold the error of an earlier command.
    fields_.ErrorCode = 0;
    isSubtotalKnown_ = ask(&sales::CheckSubTotal);
    if (!isSubtotalKnown_) return;
    fields_.Amount = driver_.Summ1;
    // Version 2.11 waits with this frame until addClosing() knows that the register took the
    // closing.
    if (!is211_) add(Subtotal);
}

void TCashFrameProtocol::after() {
    fields_.ErrorCode = command_.result;
    // Most fiscal answers and all refusals name nobody, so that the property has whoever was named
    // long ago.
    const bool isNamed = isDone() && command_.code <= 0xFF && command_.act != Act::WriteTable &&
                         command_.act != Act::EndText;
    if (isNamed) operator_ = driver_.OperatorNumber;
    // changeOperator() compares this property with the last cashier, so a stale number left here
    // would tell of a logout and login that never happened.
    if (operator_ != 0) driver_.OperatorNumber = operator_;
    if (hasLostReceipt()) endReceipt();
    if (command_.act == Act::Status && isDone()) noteStatus();
    if (command_.act == Act::Status || command_.act == Act::WriteTable) return;
    if (isDone() || is211_) report();
}

// What the register has refused leaves the receipt as it was.
void TCashFrameProtocol::report() {
    const Currency sum = command_.payments[0];
    if (is211_ && !isReceiptOpen_) fields_.DocumentType = documentType();
    switch (command_.act) {
        case Act::PrintLine:
            return addText();
        case Act::EndText:
            if (isDone()) printedLines_.clear();
            return;
        case Act::OpenDrawer:
            return add(DrawerOpened);
        case Act::CloseShift:
            return add(DayClosed);
        case Act::CashIn:
            return addCash(CashIn);
        case Act::CashOut:
            return addCash(CashOut);
        case Act::OpenReceipt:
            return openReceipt();
        case Act::Item:
        case Act::FiscalItem:
            return addItem();
        case Act::Storno:
            openReceipt();
            return addGoods(ItemDeleted, command_.text);
        case Act::Discount:
            // DiscountAmount is the net of both kinds: a discount of 500 units and a surcharge of
            // 200 leave 300. Refused ones do not count.
            if (isDone()) fields_.DiscountAmount.units += sum.units;
            return add(ReceiptDiscount);
        case Act::Surcharge:
            if (isDone()) fields_.DiscountAmount.units -= sum.units;
            return add(ReceiptDiscount);
        case Act::Subtotal:
            if (isDone()) fields_.Amount = sum;
            return add(Subtotal);
        case Act::CloseReceipt:
        case Act::CloseReceiptInDetail:
            return addClosing();
        case Act::CancelReceipt:
            add(ReceiptCancelled);
            if (isDone()) endReceipt();
            return;
        default:
            return;
    }
}

bool TCashFrameProtocol::readStatus() {
    const bool isTold = ask(&TFiscalPrinter::GetECRStatus);
    if (isTold) operator_ = driver_.OperatorNumber;
    if (isTold) noteStatus();
    return isTold;
}

void TCashFrameProtocol::noteStatus() {
    const auto orUnknown = [this](const std::string& text, const char* unknown) {
        return is211_ && text.empty() ? unknown : text;
    };
    fields_.CashRegisterID = orUnknown(driver_.SerialNumber, "????????");
    fields_.FiscalDeviceID = orUnknown(driver_.INN, "????????????");
    fields_.ShiftNumber = driver_.SessionNumber;
    // Until the number is known, add() asks for the status again before each frame. In 2.11 the
    // question marks count as known, so one answer is enough there.
    knowsRegister_ = !fields_.CashRegisterID.empty();
}

// Money that comes in, or goes out.
std::string TCashFrameProtocol::documentType() const {
    constexpr const char* types[] = {"1", "2", "2", "1"};  // sale, purchase, their returns
    const std::size_t kind = driver_.FECRMode8Status;
    return kind < std::size(types) ? types[kind] : "-1";
}

void TCashFrameProtocol::beginDocument() {
    forgetRefusedNames();
    const bool isTold = readStatus();
    // Both clocks are noted as a pair here, so that append() can carry the register's time on
    // without asking for it at each frame.
    computerBegin_ = now_();
    registerBegin_ = isTold ? registerTime(computerBegin_) : computerBegin_;
    const bool isKnown = isTold || is211_;
    fields_.DocumentType = isKnown ? documentType() : "";
    fields_.DocumentNumber = isKnown ? fmt::to_string(driver_.DocumentNumber + 1) : "";
    fields_.Amount = fields_.DiscountAmount = {};
    isReceiptOpen_ = true;
    add(DocumentBegins);
}

void TCashFrameProtocol::openReceipt() {
    if (!isReceiptOpen_ && isDone()) beginDocument();
}

void TCashFrameProtocol::endReceipt() {
    isReceiptOpen_ = false;
    fields_.Amount = fields_.DiscountAmount = {};
    printedLines_.clear();
}

void TCashFrameProtocol::addText() {
    constexpr std::size_t mostLines = 100;
    fields_.Text = onOneLine(command_.text);
    fields_.TextLength = static_cast<int>(lengthOf(fields_.Text));
    // Refused lines must not shift the count by which addItem() finds a name. The limit bounds the
    // list when much text comes without an item.
    if (isDone() && printedLines_.size() < mostLines) printedLines_.push_back(fields_.Text);
    add(TextPrinted);
}

void TCashFrameProtocol::addItem() {
    std::string name = command_.text;
    const std::int64_t header = isReceiptOpen_ ? 0 : Params.HeaderLineCount;
    const std::int64_t line = header + Params.WareNameLineNumber;
    const bool isPrinted = line > 0 && line <= std::ssize(printedLines_);
    if (Params.UseTextAsWareName && isPrinted) name = printedLines_[line - 1];
    openReceipt();
    addGoods(ItemAdded, name);
    // After a refusal the lines stay, so that a second try finds the same name.
    if (isDone()) printedLines_.clear();
}

void TCashFrameProtocol::addGoods(int eventID, const std::string& name) {
    fields_.GoodsName = name;
    fields_.GoodsPrice = command_.price;
    fields_.GoodsQuant = command_.quantity;
    fields_.GoodsAmount = command_.sum;
    add(eventID);
}

void TCashFrameProtocol::addCash(int eventID) {
    fields_.CashAmount = command_.payments[0];
    fields_.FiscalDocNumber = driver_.DocumentNumber + 1;
    add(eventID);
    if (isDone()) printedLines_.clear();
}

void TCashFrameProtocol::addClosing() {
    // For 2.11 a refused closing gives DocumentEnds alone, with the error code, and the receipt
    // stays open. A successful one puts Total before the payments in 2.11 and after them in 1.31.
    if (isDone()) {
        if (is211_ && isSubtotalKnown_) add(Subtotal);
        if (command_.discount > 0) {
            // Adds what the closing's own discount takes off: if closingTotal() makes 950 of 1000
            // units, 50 join the discounts given earlier.
            fields_.DiscountAmount.units +=
                fields_.Amount.units - closingTotal(fields_.Amount, command_.discount).units;
            add(ReceiptDiscount);
        }
        if (is211_) add(Total);
        addPayments();
        if (!is211_) add(Total);
        add(DocumentPrinted);
    }
    fields_.Text = command_.text;
    add(DocumentEnds);
    if (isDone()) endReceipt();
}

void TCashFrameProtocol::addPayments() {
    for (std::size_t type = 0; type < command_.payments.size(); ++type) {
        fields_.Payment = command_.payments[type];
        if (fields_.Payment == Currency{}) continue;
        // Payment types count from 1 and change goes with the first alone: 300 units in the second
        // place give PayType 2 and no Payback.
        fields_.PayType = static_cast<int>(type) + 1;
        fields_.Payback = type == 0 ? command_.change : Currency{};
        add(Payment);
    }
}

void TCashFrameProtocol::add(int eventID) {
    if (!knowsRegister_) readStatus();
    // Printed text is nobody's in the newer version.
    if (!is211_ || eventID != TextPrinted) changeOperator();
    append(eventID);
}

// The one who leaves is told of as he was, then everything that follows names the new one.
void TCashFrameProtocol::changeOperator() {
    const int number = driver_.OperatorNumber;
    const bool changes = number != fields_.CashierID;
    // append() and not add(), which would come back here. At first CashierID is 0 and nobody is
    // logged out; going from 5 to 29 sends Logout with the data of 5, then Login with type 99.
    if (changes && fields_.CashierID != 0) append(Logout);
    fields_.CashierID = number;
    fields_.CashierName = GetOperatorName(number);
    fields_.CashierType = number >= firstAdministrator ? 99 : 1;
    if (changes) append(Login);
}

void TCashFrameProtocol::append(int eventID) {
    fields_.ModelID = fmt::to_string(driver_.FUModel);
    // If the register showed 12:03:00 when the computer had 12:00:00, an event at 12:00:40 is told
    // as 12:03:40. The difference outlives the receipt; before the first document both starts are
    // 0 and the computer's time goes out.
    fields_.ECRDateTime = {now_() - computerBegin_ + registerBegin_};
    Packets.push_back(ParamsToFrame(is211_ ? TCashFrame211 : TCashFrame_1_31, eventID, fields_));
}

}  // namespace talvex
