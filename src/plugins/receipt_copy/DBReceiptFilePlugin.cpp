/*
 * Builds a text copy of what the register prints, from the host's commands and the register's
 * answers. BeforeCommand fetches what a closing or a report would wipe out: the subtotal into
 * total_, the figures into report_. AfterCommand takes the successful command as a CopiedCommand,
 * and copyCommand passes it on by its act. Lines gather in receipt_ while a receipt is open and in
 * freeText_ otherwise; finish hands a complete document to files_. Most steps refresh register_
 * through begin, so its fields are read after that call.
 */
#include "plugins/receipt_copy/DBReceiptFilePlugin.h"

#include <fmt/format.h>

#include <algorithm>
#include <utility>

#include "commands/documents/Documents.h"
#include "commands/sales/Sales.h"
#include "commands/storage/Storage.h"
#include "foundation/CodedText.h"
#include "foundation/DeviceValues.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "platform/Date.h"
#include "plugins/Questions.h"
#include "plugins/receipt_copy/CopiedCommand.h"

namespace talvex {

namespace {

const TLogger logger("TDBReceiptFilePlugin");

// Stored as RecType beside the types of receiptKinds, 1 to 4 and 101 to 104, so no number may
// occur in both.
enum DocumentType {
    ShiftOpening = 5,
    ShiftClosing = 6,
    ReportOnly = 11,
    CashIncome = 12,
    CashOutcome = 13,
    FreeText = 14,
};

// By the status of a register whose receipt is open.
struct ReceiptKind {
    int status, type;
    std::string_view title;
};

constexpr ReceiptKind receiptKinds[] = {
    {0, 1, "КАССОВЫЙ ЧЕК/ПРИХОД"},
    {1, 2, "КАССОВЫЙ ЧЕК/РАСХОД"},
    {2, 3, "КАССОВЫЙ ЧЕК/ВОЗВРАТ ПРИХОДА"},
    {3, 4, "КАССОВЫЙ ЧЕК/ВОЗВРАТ РАСХОДА"},
    {8, 101, "ЧЕК КОРРЕКЦИИ/ПРИХОД"},
    {9, 102, "ЧЕК КОРРЕКЦИИ/РАСХОД"},
    {10, 103, "ЧЕК КОРРЕКЦИИ/ВОЗВРАТ ПРИХОДА"},
    {11, 104, "ЧЕК КОРРЕКЦИИ/ВОЗВРАТ РАСХОДА"},
};

// As the commands of the fiscal storage number them, from 1.
std::optional<int> kindOfCheckType(int type) {
    // The two numberings differ in the middle: type 2 is status 2, a return of income, while type
    // 3 is status 1. Any type outside 1 to 4 gives nothing, and openReceipt then goes by the
    // register's status.
    constexpr int statuses[] = {0, 2, 1, 3};
    if (type < 1 || type > std::ssize(statuses)) return std::nullopt;
    return statuses[type - 1];
}

std::string_view unitName(int unit) {
    static constexpr CodedText names[] = {
        {0, "шт."},     {10, "г"},       {11, "кг"},     {12, "т"},     {20, "см"},   {21, "дм"},
        {22, "м"},      {30, "кв. см"},  {31, "кв. дм"}, {32, "кв. м"}, {40, "мл"},   {41, "л"},
        {42, "куб. м"}, {50, "кВт * ч"}, {51, "Гкал"},   {70, "сутки"}, {71, "час"},  {72, "мин"},
        {73, "с"},      {80, "Кбайт"},   {81, "Мбайт"},  {82, "Гбайт"}, {83, "Тбайт"}};
    // A unit added out of order stops the build.
    static_assert(ascending(names));
    return findText(names, unit);
}

std::string taxSystemName(int system) {
    constexpr std::string_view names[] = {"ОСН", "УСНД", "УСНДМР", "ЕНВД", "ЕСН", "ПСН"};
    // The highest bit that has a name wins: 5 has bits 0 and 2 and gives УСНДМР. With none of the
    // six bits set, as in 0 or 64, the number itself is shown.
    for (int bit = std::ssize(names) - 1; bit >= 0; --bit)
        if (system >> bit & 1) return std::string(names[bit]);
    return std::to_string(system);
}

// Numbers have four digits and start again at 1, not at 0.
int numberAfter(int number) { return number == 9999 ? 1 : number + 1; }

}  // namespace

void TDBReceiptFilePlugin::LoadParams() {
    files_.Params.Load();
    // Its next lines pass unseen.
    if (!files_.Params.IsEnabled()) receipt_.reset();
}

void TDBReceiptFilePlugin::Connect() {
    if (!files_.Params.IsEnabled()) return;
    Questions questions(driver_);
    register_.Update(driver_, questions);
}

bool TDBReceiptFilePlugin::HandlesBefore(std::uint16_t command) const {
    return files_.Params.IsEnabled() && (closesReceipt(command) || isReport(actOf(command)));
}

bool TDBReceiptFilePlugin::HandlesAfter(std::uint16_t command) const {
    constexpr Act silent[] = {Act::Other,   Act::Status,     Act::WriteTable,
                              Act::EndText, Act::OpenDrawer, Act::Subtotal};
    // A reprinted document has no second copy.
    if (!files_.Params.IsEnabled() || driver_.isReprinting) return false;
    // A refused command changes nothing in the copy. A cancelling passes whatever its act is,
    // because the receipt's copy has to go.
    return driver_.ResultCode == result::Success &&
           (cancelsReceipt(command) ||
            std::ranges::find(silent, actOf(command)) == std::end(silent));
}

// Afterwards the register no longer tells them.
void TDBReceiptFilePlugin::BeforeCommand(std::uint16_t command) try {
    logger.Debug("BeforeCommand.begin {:02X}", command);
    Questions questions(driver_);
    if (closesReceipt(command)) {
        // If the question below fails, closeReceipt must find no total rather than that of an
        // earlier closing.
        total_.reset();
        // Before openReceipt, which would otherwise keep a lost receipt and take it for the one
        // being closed.
        dropLost();
        // Without an answer the closing is still copied: closeReceipt then opens the receipt if
        // need be and works the total out from the payments.
        if (questions.askAsHost(&sales::CheckSubTotal)) {
            total_ = driver_.Summ1;
            openReceipt(questions);  // while the register still says of what kind it is
        }
    } else {
        register_.Update(driver_, questions);
        report_.Read(driver_, questions);
    }
    logger.Debug("BeforeCommand.end {:02X}", command);
} catch (const std::exception& error) {
    // The exception ends here and does not reach the caller; the copy merely lacks what was not
    // read.
    logger.Error("{}", error.what());
}

void TDBReceiptFilePlugin::AfterCommand(std::uint16_t command) {
    logger.Debug("AfterCommand.begin {:02X}", command);
    // Has to come before any question, because the answers arrive in the same properties of
    // driver_ that the command is read from.
    const CopiedCommand copied(driver_, command);
    Questions questions(driver_);
    copyCommand(copied, questions);
    logger.Debug("AfterCommand.end {:02X}", command);
}

void TDBReceiptFilePlugin::copyCommand(const CopiedCommand& command, Questions& questions) {
    dropLost();
    // The copy is dropped without being written.
    if (cancelsReceipt(command.code)) return receipt_.reset();
    switch (command.act) {
        case Act::PrintLine:
            return addLine(command, questions);
        case Act::OpenReceipt:
            return openReceipt(questions);
        case Act::Item:
            // The low digit of the command is the receipt's status: 0x82 gives 2, a return of
            // income. It matters only for the first item, since an open receipt keeps its kind.
            openReceipt(questions, command.code - 0x80);
            return addItem(command);
        case Act::FiscalItem:
        case Act::DiscountedItem:
            openReceipt(questions, kindOfCheckType(command.checkType));
            return addItem(command);
        case Act::Storno:
            openReceipt(questions);
            // A storno takes its sum back from the running one, which closeReceipt compares with
            // the register's total.
            receipt_->sum.add({-command.sum.units});
            receipt_->text.add(command.text);
            return receipt_->text.addInOneLine(itemLines(command, "СТОРНО", ""));
        case Act::Discount:
        case Act::Surcharge:
            openReceipt(questions);
            // The amount of a discount or surcharge stands in the first payment; only its sign
            // differs here.
            receipt_->sum.add({command.act == Act::Discount ? -command.payments[0].units
                                                            : command.payments[0].units});
            return receipt_->text.addInOneLine(adjustmentTitle(command.code),
                                               sumText(command.payments[0]));
        case Act::CloseReceipt:
        case Act::CloseReceiptInDetail:
            return closeReceipt(command, questions);
        case Act::CashIn:
        case Act::CashOut:
            return copyCash(command, questions);
        case Act::OpenShift:
            return copyShiftOpening(questions);
        case Act::Report:
            return copyReport(questions);
        case Act::CloseShift:
            return copyShiftClosing(questions);
        default:
            return;
    }
}

void TDBReceiptFilePlugin::dropLost() {
    // The copy of a lost receipt is discarded unwritten, so that the lines of the next receipt do
    // not join it.
    if (driver_.Receipts().hasLostOne(unseenEnds_)) receipt_.reset();
}

TDBReceiptFilePlugin::Copy TDBReceiptFilePlugin::begin(Questions& questions) {
    constexpr int operators = 30, name = 2;
    // First of all, because the storage, the width, the moment and the cashier below are taken
    // from it.
    register_.Update(driver_, questions);
    const TDBReceiptFileParams& params = files_.Params;
    Copy copy{{},
              register_.storage,
              CopyText(params.AutoPrintWidth ? register_.lineWidth : params.CustomPrintWidth)};
    TReceiptDBRec& document = copy.document;
    document.RecDateTime = register_.moment;
    document.SessionNumber = register_.shift;
    // The fiscal storage's shift replaces the register's when it answers. It tells the last
    // receipt, so this one is the next: after 17 comes 18.
    if (questions.ask(&storage::FNGetCurrentSessionParams)) {
        document.SessionNumber = driver_.SessionNumber;
        document.RecInSession = numberAfter(driver_.ReceiptNumber);
    }
    const int cashier = register_.operatorNumber;
    // Only operators 1 to 30 are looked up in the table; for others the name stays empty.
    if (cashier >= 1 && cashier <= operators)
        document.Operator = questions.setting(table::Passwords, cashier, name);
    return copy;
}

TDBReceiptFilePlugin::Copy TDBReceiptFilePlugin::beginWithHeader(Questions& questions,
                                                                 Numbered numbered) {
    constexpr int documentCounter = 152;
    Copy copy = begin(questions);
    TReceiptDBRec& document = copy.document;
    // With the counter at 41, AsNext gives 42, for a document that is not counted yet, and AsLast
    // gives 41.
    if (const auto number = questions.operationRegister(documentCounter))
        document.RecNumber = numbered == Numbered::AsNext ? numberAfter(*number) : *number;

    CopyText& text = copy.text;
    const RegisterData& data = register_;
    // A moment that cannot be converted gives an empty date in the header instead of ending the
    // copy.
    const DateTime t = fromDate(document.RecDateTime).value_or(DateTime{});
    text.add(data.header);
    text.add("РН ККТ:" + data.registrationNumber,
             fmt::format("{:02}.{:02}.{:02} {:02}:{:02}", t.day, t.month, t.year % 100, t.hour,
                         t.minute));
    text.add("ЗН ККТ:" + data.serialNumber,
             Format("СМЕНА:%d ЧЕК %d", document.SessionNumber, document.RecInSession));
    text.add("ИНН:" + data.taxpayer, "ФН:" + data.storage);
    // Number 42 is shown as #0042.
    text.add(document.Operator, Format("#%.4d", document.RecNumber));
    text.add("Сайт ФНС:", data.taxSite);
    text.add(data.user);
    text.add(data.address);
    text.add("МЕСТО РАСЧЕТОВ", data.place);
    return copy;
}

// Nothing for the kind: the register's status says it.
void TDBReceiptFilePlugin::openReceipt(Questions& questions, std::optional<int> kind) {
    // Can be called before every line of a receipt: only the first call has an effect, and its
    // kind stays.
    if (receipt_) return;
    // Text printed before the receipt is a document of its own and has to be stored ahead of it.
    storeFreeText();
    receipt_ = beginWithHeader(questions, Numbered::AsNext);
    // Read after beginWithHeader, which has just refreshed the register's status.
    const int status = kind.value_or(register_.receiptKind);
    logger.Debug("Doctype: {}", status);
    const auto known = std::ranges::find(receiptKinds, status, &ReceiptKind::status);
    // A status without an entry leaves the receipt open all the same, with its header but no title
    // and no type.
    if (known == std::end(receiptKinds)) return;
    receipt_->text.add(known->title);
    receipt_->document.RecType = known->type;
}

// The document is the storage's last one, unless the register's answer has named it.
void TDBReceiptFilePlugin::endFiscal(Questions& questions, Copy& copy,
                                     const std::string& taxSystem) {
    TReceiptDBRec& document = copy.document;
    if (document.FDNumber == 0 && questions.ask(&storage::FNGetStatus))
        document.FDNumber = static_cast<std::uint32_t>(driver_.DocumentNumber);
    // Tells documents::Find which document to look for.
    driver_.DocumentNumber = static_cast<std::int32_t>(document.FDNumber);
    // Cleared so that a sign left from an earlier command cannot pass for the answer.
    driver_.FiscalSign = 0;
    if (document.FDNumber != 0 && questions.ask(&documents::Find) && driver_.FiscalSign != 0) {
        // The found document's sign and time take precedence. When it is not found, the sign from
        // the closing's answer and the register's moment remain.
        document.FiscalSign = static_cast<std::uint32_t>(driver_.FiscalSign);
        document.RecDateTime = driver_.FECRDate + driver_.FECRTime;
    }
    copy.text.add(taxSystem, fmt::format("ФД:{} ФП:{}", document.FDNumber, document.FiscalSign));
}

void TDBReceiptFilePlugin::finish(Copy& copy, int type) {
    copy.document.RecType = type;
    // The text is taken here, so whatever belongs to the copy must have been added before.
    copy.document.RecText = copy.text.text();
    files_.WriteDB(copy.document, copy.storage);
}

void TDBReceiptFilePlugin::storeFreeText() {
    // Emptied before it is written, so the same text cannot be stored twice.
    if (auto text = std::exchange(freeText_, std::nullopt)) finish(*text, FreeText);
}

void TDBReceiptFilePlugin::addLine(const CopiedCommand& command, Questions& questions) {
    // Lines printed inside a receipt are part of its copy.
    if (receipt_) return receipt_->text.add(command.text);
    if (!freeText_) {
        freeText_ = begin(questions);
        // The text belongs to no receipt, so the number that begin worked out is taken back.
        freeText_->document.RecInSession = 0;
    }
    freeText_->text.add(command.text);
    // A program may print nothing else for weeks.
    constexpr std::size_t most = 64 << 10;
    // Measured after the line is added: the one that passes 65536 bytes still belongs to this
    // document, and the next begins another.
    if (freeText_->text.text().size() > most) storeFreeText();
}

void TDBReceiptFilePlugin::addItem(const CopiedCommand& command) {
    constexpr int format12 = 4;
    CopiedCommand item = command;
    const bool isFormat12 = register_.formatVersion == format12;
    const bool isAdjusted = item.act == Act::DiscountedItem;
    if (isFormat12 && !isAdjusted) {
        // Unit 41 turns "Молоко" into "Молоко, л".
        item.text.append(", ").append(unitName(item.measureUnit));
        const auto part = [](const std::string& text) { return textToInteger(text).value_or(0); };
        // Only a part of a piece shows its fraction: 1 and 2 give (ДРОБЬ 1/2). A part that is not
        // a number is shown as 0.
        if (item.isDivided && item.measureUnit == 0)
            item.text +=
                fmt::format(" (ДРОБЬ {}/{})", part(item.numerator), part(item.denominator));
        if (item.isDivided) {
            // The price is that of the part itself, so it becomes the sum unless the host has
            // given one.
            if (!item.hasOwnSum) item.sum = item.price;
            item.quantity = {1000};
        }
    }
    // An item of 100.00 with a surcharge of 5.00 and a discount of 10.00 adds 95.00. Other items
    // count with their sum alone.
    receipt_->sum.add({item.sum.units + (isAdjusted ? item.itemSurcharge.units : 0) -
                       (isAdjusted ? item.itemDiscount.units : 0)});
    // Such an item is left out of the text, but only after its sum was counted; otherwise the
    // total would not fit at the closing.
    if (command.text.starts_with("//")) return;
    receipt_->text.add(item.text);
    ReceiptLines lines = itemLines(item, "", taxLetters(item.taxes));
    if (isAdjusted) {
        const auto addBeforeSum = [&](const char* title, Currency sum) {
            // Each goes in front of the last line, so the surcharge stands above the discount and
            // the last line stays last. This needs itemLines to give at least one line.
            if (sum.units > 0) lines.insert(lines.end() - 1, {title, CurrencyToStr(sum)});
        };
        addBeforeSum("НАДБАВКА", item.itemSurcharge);
        addBeforeSum("СКИДКА", item.itemDiscount);
    }
    receipt_->text.addInOneLine(lines);
}

void TDBReceiptFilePlugin::closeReceipt(const CopiedCommand& command, Questions& questions) {
    constexpr double leastDiscount = 0.01;  // percent
    // Opens one now if no earlier command did, so that a closing seen alone still has a header.
    openReceipt(questions);
    // Taken out at once: if a later step throws, the next receipt does not continue this one.
    Copy copy = *std::exchange(receipt_, std::nullopt);
    TReceiptDBRec& document = copy.document;
    CopyText& text = copy.text;
    text.add(command.text);

    const auto told = std::exchange(total_, std::nullopt);
    // Lines that were not seen show here: items of 200.00 against a subtotal of 350.00 mark the
    // copy as incomplete.
    if (told && !copy.sum.fits(*told)) text.add("КОПИЯ НЕПОЛНАЯ");
    Currency total = told.value_or(keptMoney(command.allPayments, command.change));
    document.Summ = total;
    if (closesFiscally(command.code)) {
        // Rounding comes off only a total that the register told: 123.45 less 0.45 is stored as
        // 123.00. One worked out from the payments is left as it is.
        if (told && command.rounding.units > 0) {
            text.addInOneLine("ВСЕГО", sumText(total));
            text.addInOneLine("ОКРУГЛЕНИЕ", sumText(command.rounding));
            total.units -= command.rounding.units;
            document.Summ = total;
        }
        // A closing that names no tax system uses the register's own.
        document.TaxType = command.taxType != 0 ? command.taxType : register_.taxSystem;
    } else {
        if (told) text.addInOneLine(discountLines(command, leastDiscount, total));
        document.TaxType = register_.taxSystem;
    }
    // Comes after the rounding, so the payments are set against the reduced total.
    text.addInOneLine(
        paymentLines(total, command.allPayments, register_.paymentNames, command.change));

    // Zero when the answer did not name the document; endFiscal then asks the storage for its last
    // one.
    document.FDNumber = command.documentNumber;
    document.FiscalSign = command.fiscalSign;
    endFiscal(questions, copy, "СНО:" + taxSystemName(document.TaxType));
    text.add(register_.trailer);
    finish(copy, document.RecType);
}

void TDBReceiptFilePlugin::copyCash(const CopiedCommand& command, Questions& questions) {
    const bool comesIn = command.act == Act::CashIn;
    storeFreeText();
    // AsLast, because the cash document is already printed when this runs.
    Copy copy = beginWithHeader(questions, Numbered::AsLast);
    copy.text.add(comesIn ? "ВНЕСЕНИЕ" : "ВЫПЛАТА");
    copy.text.addInOneLine("", sumText(command.payments[0]));
    copy.text.add(register_.trailer);
    copy.document.Summ = command.payments[0];
    finish(copy, comesIn ? CashIncome : CashOutcome);
}

void TDBReceiptFilePlugin::copyShiftOpening(Questions& questions) {
    storeFreeText();
    questions.letPrinterFinish();  // until then the storage may not have the document
    // Forgotten before beginWithHeader, whose refresh of register_ fills the header.
    register_.ForgetRegistration();
    Copy copy = beginWithHeader(questions, Numbered::AsNext);
    copy.text.add("ОТКРЫТИЕ СМЕНЫ");
    // No command has told the document's number here, so endFiscal relies on the storage's last
    // document, hence the wait above.
    endFiscal(questions, copy);
    copy.text.add("СМЕНА ОТКРЫТА");
    finish(copy, ShiftOpening);
}

void TDBReceiptFilePlugin::copyReport(Questions& questions) {
    logger.Debug("PrintXReport");
    storeFreeText();
    Copy copy = beginWithHeader(questions, Numbered::AsLast);
    copy.text.add("СУТОЧНЫЙ ОТЧЕТ БЕЗ ГАШЕНИЯ");
    // Prints the figures that BeforeCommand read ahead of the report.
    report_.Print(copy.text, register_.paymentNames);
    copy.text.add(register_.trailer);
    finish(copy, ReportOnly);
}

// Text printed before it belongs to the report.
void TDBReceiptFilePlugin::copyShiftClosing(Questions& questions) {
    logger.Debug("PrintZReport");
    // As at the opening, endFiscal asks for the storage's last document, which has to be there by
    // then.
    questions.letPrinterFinish();
    Copy copy = beginWithHeader(questions, Numbered::AsLast);
    // Put in front of the header instead of being stored by itself, as the other documents do with
    // it.
    if (const auto text = std::exchange(freeText_, std::nullopt)) copy.text.begin(text->text);
    copy.text.add("ЗАКРЫТИЕ СМЕНЫ");
    // These figures date from before the closing.
    report_.Print(copy.text, register_.paymentNames);
    endFiscal(questions, copy);
    copy.text.add("СМЕНА ЗАКРЫТА");
    copy.text.add(register_.trailer);
    finish(copy, ShiftClosing);
}

}  // namespace talvex
