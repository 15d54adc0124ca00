/*
 * Gathers printed lines and passes them to the sender together with the document they follow.
 * AfterCommand drives this: a closing or a shift act records in expected_ what the register should
 * have made, the first text then makes readDocument ask for it, and the start of the next document
 * calls sendText. The order matters, because expect clears document_ and so has to come after the
 * old text has gone out. Text for which no document could be confirmed is dropped with a log
 * entry.
 */
#include "plugins/ofd_slip/OFDYaSlipPlugin.h"

#include <utility>

#include "commands/documents/Documents.h"
#include "commands/sales/Acts.h"
#include "commands/sales/Closing.h"
#include "commands/storage/Storage.h"
#include "foundation/PluginSettings.h"
#include "foundation/Text.h"
#include "plugins/Questions.h"
#include "plugins/ReceiptText.h"

namespace talvex {

namespace {

const TLogger logger("TOFDYaSlipPlugin");

constexpr std::size_t storageDigits = 16;

// What is neither a shift opening nor a closing counts as a correction, so the caller has to leave
// out reports and cash movements first.
int typeOf(Act act) {
    return act == Act::OpenShift    ? fiscal::ShiftOpening
           : act == Act::CloseShift ? fiscal::ShiftClosing
                                    : fiscal::Correction;
}

constexpr std::string_view plugin = "OFDYASLIPPlugin";

// Names each value to the visitor, with the field that holds it.
template <class Params, class Visitor>
void visitValues(Params& params, Visitor visit) {
    visit("Enabled", params.Enabled);
    visit("Host", params.Host);
    visit("Port", params.Port);
    visit("Timeout", params.Timeout);
}

}  // namespace

// The defaults are put back first, so that nothing from an earlier load survives where a setting
// leaves its field alone.
void TOFDYaSlipPluginParams::Load() {
    *this = {};
    const PluginSettings settings(plugin);
    visitValues(*this, [&](const char* name, auto& field) { settings.read(name, field); });
}

void TOFDYaSlipPluginParams::Save() const {
    PluginSettings settings;
    visitValues(*this, [&](const char* name, const auto& field) { settings.write(name, field); });
    settings.save(plugin);
}

// What passes while it is off is not seen, so afterwards the last document is another.
void TOFDYaSlipPlugin::LoadParams() {
    params_.Load();
    if (!params_.Enabled || params_.Host.empty()) forget();
}

// Reprinting only pauses the plugin: unlike switching it off in the settings, it leaves the
// gathered text and the document as they are.
bool TOFDYaSlipPlugin::isActive() const {
    return params_.Enabled && !params_.Host.empty() && !driver_.isReprinting;
}

bool TOFDYaSlipPlugin::HandlesAfter(std::uint16_t command) const {
    const Act act = actOf(command);
    // A receipt can be noticed through any successful command, not just one that opens it: if the
    // driver has one open and isReceiptOpen_ is still false, the command is handled.
    return isActive() && driver_.ResultCode == result::Success &&
           (act == Act::PrintLine || (driver_.Receipts().isOpen() && !isReceiptOpen_) ||
            needsNoReceipt(act) || closesReceipt(command) || cancelsReceipt(command));
}

void TOFDYaSlipPlugin::AfterCommand(std::uint16_t command) {
    const Act act = actOf(command);
    const bool ends = closesReceipt(command) || cancelsReceipt(command);
    // This comes before openReceipt, which would otherwise send the gathered text with a document
    // that is no longer certain.
    if (driver_.Receipts().hasLostOne(unseenEnds_)) forget();
    // Also one whose first item had no answer.
    if (ends || driver_.Receipts().isOpen()) openReceipt();
    if (act == Act::PrintLine) {
        text_.append(driver_.StringForPrinting).append("\r\n");
        return readDocument();
    }
    if (cancelsReceipt(command)) {
        // Lines printed inside a cancelled receipt belong to no document, so they go without the
        // log entry that dropText would write.
        isReceiptOpen_ = false;
        text_.clear();
    } else if (closesReceipt(command)) {
        // The flag has to fall before expectReceipt, because readDocument does nothing while it is
        // set, and lines printed inside the receipt are looked up right there.
        isReceiptOpen_ = false;
        expectReceipt(command);
    } else if (needsNoReceipt(act) && act != Act::OpenReceipt) {
        // Earlier text leaves before expect resets the document it belongs to. Reports and cash
        // movements set no new expectation, so document_ stays as it was after them.
        sendText();
        const bool isFiscal = act != Act::Report && act != Act::CashIn && act != Act::CashOut;
        if (isFiscal) expect({{typeOf(act)}});
    }
}

void TOFDYaSlipPlugin::openReceipt() {
    // Only the change from closed to open sends text. A closing command for a receipt that was not
    // noticed before also passes here, so the previous document's slip still leaves before the new
    // expectation is set.
    if (std::exchange(isReceiptOpen_, true)) return;
    sendText();
}

// number_ can stay, since it is read only while expected_ is set, and expect sets both.
void TOFDYaSlipPlugin::forget() {
    dropText();
    document_.reset();
    expected_.reset();
    isReceiptOpen_ = false;
}

void TOFDYaSlipPlugin::dropText() {
    if (!text_.empty()) logger.Error("A slip of an unknown document is dropped");
    text_.clear();
}

// Its answer may have named the document; of others the sum is known.
void TOFDYaSlipPlugin::expectReceipt(std::uint16_t command) {
    const bool isNamed = closesFiscally(command);
    ExpectedDocument receipt{{fiscal::Receipt, fiscal::StrictForm, fiscal::Correction}};
    // With a number other than 0, lastDocument compares that number alone, so the total matters
    // only without one.
    if (!isNamed) receipt.total = keptMoney(paymentsOf(driver_, command), driver_.Change);
    expect(std::move(receipt), isNamed ? static_cast<std::uint32_t>(driver_.DocumentNumber) : 0);
}

// The cashier waits for each question, and mostly no slip follows.
void TOFDYaSlipPlugin::expect(ExpectedDocument document, std::uint32_t number) {
    document_.reset();
    expected_ = std::move(document);
    number_ = number;
    // Text that is already here was printed inside the receipt just closed. Without this it would
    // wait for another line, and be dropped if the next receipt came first.
    if (!text_.empty()) readDocument();
}

void TOFDYaSlipPlugin::readDocument() {
    if (!expected_ || isReceiptOpen_) return;
    Questions questions(driver_);
    document_ = lastDocument(questions);
    // Cleared after lastDocument, which still reads it, and also on failure, so that the register
    // is asked once for each document and not again with every line.
    expected_.reset();
    if (!document_) logger.Error("The register does not tell the document");
}

// All of it or nothing.
std::optional<TFiscalDocument> TOFDYaSlipPlugin::lastDocument(Questions& questions) {
    TFiscalDocument document;
    if (!questions.ask(&TFiscalPrinter::GetECRStatus)) return std::nullopt;
    document.SessionNumber = questions.shift();
    const auto format = questions.formatVersion();
    if (!format || !questions.ask(&storage::FNGetStatus)) return std::nullopt;
    document.FFD = *format;
    document.Number = driver_.DocumentNumber;
    // Set to 0 so that a value left from an earlier command can't pass for an answer to Find.
    driver_.FiscalSign = 0;
    if (!questions.ask(&documents::Find) || driver_.FiscalSign == 0) return std::nullopt;
    // Another program may have made one since.
    const StoredDocument last{
        .type = driver_.DocumentType, .operation = driver_.OperationType, .total = driver_.Summ1};
    // If the closing named document 57, only 57 is accepted, and 58 gives nothing. Without a
    // number, type, operation and total have to match what was expected.
    if (number_ != 0 ? document.Number != static_cast<int>(number_)
                     : !documents::IsExpected(*expected_, last))
        return std::nullopt;
    // A DATE counts days, with the time as a fraction: 45000 and 0.5 make noon of day 45000.
    document.Date = driver_.FECRDate + driver_.FECRTime;
    if (!questions.ask(&storage::FNGetSerial)) return std::nullopt;
    document.FNNumber = AddLeadingZeros(driver_.SerialNumber, storageDigits);
    if (!questions.ask(&storage::FNGetFiscalizationResult)) return std::nullopt;
    document.RNM = trim(driver_.KKTRegistrationNumber);
    document.INN = driver_.INN;
    if (document.RNM.empty() || document.INN.empty()) return std::nullopt;
    return document;
}

// The destructor calls this too, and an exception leaving it there would end the program, so
// errors are only logged.
void TOFDYaSlipPlugin::sendText() try {
    if (text_.empty()) return;
    if (!document_) return dropText();
    logger.Debug("SendDoc {}", document_->Number);
    // The exchange empties text_ in the same step, so no line is sent twice. document_ is copied
    // and stays for text that may still follow.
    sender_.Add({*document_, std::exchange(text_, {})},
                {params_.Host, params_.Port, std::chrono::milliseconds(params_.Timeout)});
} catch (const std::exception& error) {
    logger.Error("{}", error.what());
}

}  // namespace talvex
