/*
 * Sells a whole receipt from one JSON description and answers in JSON. Render loads the
 * description and runs sell, which readies the shift, reads the register's identity, and then
 * either makes the receipt or takes over one that an earlier identical call has already closed.
 * While making it, the items sent are summed up and compared with the register's subtotal before
 * the closing. Data passes through the fields of the printer object, so each step fills them just
 * ahead of its command. A failure cancels the open receipt, and its code and text go into the
 * answer.
 */
#include "commands/declarative/DeclarativeCheck.h"

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/documents/DocumentOnce.h"
#include "commands/documents/Documents.h"
#include "commands/marking/Marking.h"
#include "commands/sales/ReceiptSum.h"
#include "commands/sales/Sales.h"
#include "commands/shifts/Shifts.h"
#include "commands/storage/Storage.h"
#include "commands/storage/Tags.h"
#include "fiscaldata/DeclarativeCheck.h"
#include "fiscaldata/FormatTLV.h"
#include "fiscaldata/TagValue.h"
#include "foundation/BinUtils.h"
#include "foundation/CodePage.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/PrinterError.h"
#include "foundation/Text.h"

namespace talvex::declarative {

namespace {

const TLogger logger("TDeclarativeCheck");

std::string callOf(const TFiscalPrinter& p) {
    return CallOf("RenderDeclarativeDocument", p.DeclarativeInput);
}

class TDeclarativeCheck : private DocumentRegister {
  public:
    TDeclarativeCheck(TFiscalPrinter& printer, const TCheckParamsRec& check)
        : p(printer), check_(check) {}

    // The receipt is closed when this returns, and still open or cancelled when it raises.
    void sell(TDeclarativeAnswer& answer) {
        prepare();
        readIdentity(answer);
        if (check_.print_document) enablePrint(*check_.print_document);
        DocumentOnce receipt(*this, p.KnownSerialNumber(), callOf(p),
                             {{fiscal::Receipt, fiscal::StrictForm}, check_.OperationType});
        // Asked twice because make can change the answer: a closing may have been carried out
        // although its reply was lost, and adopt then supplies what the reply would have told.
        if (!receipt.exists()) make(receipt);
        if (receipt.exists()) adopt(receipt.document());
        tellOfSale(answer);
    }

  private:
    void make(DocumentOnce& receipt) {
        p.CheckType = check_.OpenCheckType;
        p.Check(sales::OpenCheck(p));
        for (const TTLVTag& tag : check_.Tags) sendTag(tag);
        for (const TCheckItemRec& item : check_.items) registerItem(item);
        // Has to come before the closing, so that a document found later can be compared with this
        // total.
        receipt.expectTotal(checkSum());
        const CardPaysFor card(receipt.call());
        p.Check(receipt.make([&] { return close(); }));
    }

    // The sale stands, whatever cannot be learnt of it.
    void tellOfSale(TDeclarativeAnswer& answer) try {
        answer.document_number = static_cast<std::uint32_t>(p.DocumentNumber);
        answer.fp = storage::FiscalSignAsString(p);
        answer.change = p.Change;
        const bool isFound = documents::Find(p) == result::Success;
        // Find puts the document's own date and time into these fields. Without it the time noted
        // by prepare stands in. Days and a part of a day are added: 45000 and 0.5 give noon of day
        // 45000.
        answer.document_datetime = isFound ? p.FECRDate + p.FECRTime : openedAt_;
        if (storage::FNGetCurrentSessionParams(p) != result::Success) return;
        answer.session_number = p.SessionNumber;
        answer.check_number_in_session = p.ReceiptNumber;
    } catch (const std::exception& error) {
        logger.Error("{}", error.what());
    }

    void prepare() {
        p.Check(p.GetECRStatus());
        // Noted before a shift or receipt is opened, since later status requests overwrite the two
        // fields.
        openedAt_ = p.FECRDate + p.FECRTime;
        if (p.FECRMode == mode::ShiftClosed) {
            p.Check(shifts::OpenSession(p));
            p.letPrinterFinish();
        } else if (p.FECRMode == mode::ReceiptOpen) {
            // A receipt left open by someone else is cancelled, or the new items would join it.
            p.Check(sales::SysAdminCancelCheck(p));
        }
    }

    void readIdentity(TDeclarativeAnswer& answer) {
        const auto field = [this](int number) {
            return std::string(trim(p.ReadTableStr(table::Storage, 1, number)));
        };
        answer.serial_number = field(1);
        answer.inn = field(2);
        answer.rnm = field(3);
        answer.fs_serial_number = field(4);
        answer.ofd_inn = field(12);
        answer.tax_office_url = field(13);
    }

    // The register keeps the setting for later receipts.
    void enablePrint(bool value) {
        if (p.GetPrinterModel().GetCapVarnok()) {
            // Zero means printing in both tables; what turns it off is 1 here and 2 in the other.
            p.WriteTableInt(1, 1, 48, value ? 0 : 1);
        } else {
            p.WriteTableInt(table::Regional, 1, 7, value ? 0 : 2);
        }
    }

    void sendTag(const TTLVTag& tag) {
        constexpr int cashier = 1021;
        if (tag.TagID == cashier) {
            // Others listen for the cashier's name.
            p.TagNumber = cashier;
            p.TagType = static_cast<std::int32_t>(TTagType::ttString);
            p.TagValueStr = ValueTLV2ASCII(tag.Data);
            p.Check(storage::FNSendTag(p));
            return;
        }
        // Other tags go as the bytes they came in, with no need to know their type.
        p.TLVData = GetBinData(tag);
        p.Check(storage::FNSendTLV(p));
    }

    void registerItem(const TCheckItemRec& item) {
        // Such models take the tags ahead of the item they belong to, others after it. In the
        // wrong order they would not go with their item.
        const bool tagsComeFirst = p.GetPrinterModel().GetCapVarnok();
        if (tagsComeFirst) sendItemTags(item);
        // The sum that is compared later cannot show what was lost ahead of the first item.
        if (sum_.isEmpty() && !isOpen()) refuseAsClosed();
        p.CheckType = check_.OperationType;
        p.StringForPrinting = item.name;
        p.Price = item.price;
        p.Quantity = item.quantity;
        p.Tax1 = item.Tax;
        p.PaymentTypeSign = item.payment_method_type;
        p.PaymentItemSign = item.payment_attribute_type;
        // Without a sum the field keeps its old value but is disabled. A sum below one kopeck, 100
        // units, is stored and disabled as well: 0 or 99 is not sent as given, 100 is.
        const auto give = [](const std::optional<Currency>& sum, Currency& place, bool& enabled) {
            constexpr Currency kopeck = {100};
            if (sum) place = *sum;
            enabled = sum && *sum >= kopeck;
        };
        give(item.total, p.Summ1, p.Summ1Enabled);
        give(item.vat_total, p.TaxValue, p.TaxValueEnabled);
        p.MeasureUnit = 0;  // unit and part of a piece are among the tags
        p.DivisionalQuantity = false;
        p.Check(sales::FNOperation(p));
        // Added after the command has succeeded, so a refused item does not count. The quantity is
        // in millionths: 1.5 becomes 1500000.
        sum_.add(sales::sumAsSent(p, Round2(item.quantity * 1'000'000), p.Summ1Enabled));
        if (!tagsComeFirst) sendItemTags(item);
    }

    void sendItemTags(const TCheckItemRec& item) {
        for (const TTLVTag& tag : item.Tags) sendItemTag(tag);
        for (const Bytes& code : item.MarkingCodes) sendMarkingCode(code);
    }

    void sendItemTag(const TTLVTag& tag) {
        p.TLVData = GetBinData(tag);
        p.Check(storage::FNSendTLVOperation(p));
    }

    void sendMarkingCode(const Bytes& code) {
        constexpr std::size_t shortest = 8;
        constexpr int unrecognized = 1300;
        if (code.empty()) return;
        // Seven bytes go as the plain tag 1300, eight or more are bound as a marking code.
        if (code.size() < shortest)
            return sendItemTag(MakeTag(
                unrecognized, {.TagType = TTagType::ttString, .StrValue = decode(code, AnsiPage)}));
        p.BarCode = decode(code, AnsiPage);
        p.MCOSUSign = false;
        p.Check(marking::Bind(p));
    }

    bool isOpen() {
        // FECRMode holds the mode of the last status answer, so it is asked for afresh.
        p.Check(p.GetShortECRStatus());
        return p.FECRMode == mode::ReceiptOpen;
    }

    [[noreturn]] static void refuseAsClosed() {
        RaiseError(refusal::ReceiptClosed, GetErrorDescription(refusal::ReceiptClosed, true));
    }

    // The register may have lost the receipt with its power, and begun another one with the next
    // item. Gives what the closing makes of the sum; one that tells no subtotal is trusted.
    std::optional<Currency> checkSum() {
        const int code = sales::CheckSubTotal(p);
        // Negative codes and missing paper raise. Other refusals mean that the register tells no
        // subtotal, and the closing goes on without the comparison.
        if (code < result::Success || code == refusal::NoPaper) p.Check(code);
        if (code != result::Success) return std::nullopt;
        if (!sum_.fits(p.Summ1)) refuseAsClosed();
        // Rounding is in kopecks and a kopeck is 100 units, so 50 becomes 5000.
        return closingTotal(p.Summ1, 0, {check_.rounding * 100});
    }

    int close() {
        p.TaxType = check_.tax_system_type;
        p.StringForPrinting.clear();
        p.RoundingSumm = check_.rounding;
        p.Summ1 = check_.total_cash;
        p.Summ2 = check_.total_cashless;
        for (Currency* sum : {&p.Summ3, &p.Summ4, &p.Summ5, &p.Summ6, &p.Summ7, &p.Summ8, &p.Summ9,
                              &p.Summ10, &p.Summ11, &p.Summ12, &p.Summ13})
            *sum = {};
        p.Summ14 = check_.total_prepay;
        p.Summ15 = check_.total_postpay;
        p.Summ16 = check_.total_counter_grant;
        Currency* const taxes[] = {&p.TaxValue1, &p.TaxValue2, &p.TaxValue3,
                                   &p.TaxValue4, &p.TaxValue5, &p.TaxValue6};
        for (std::size_t i = 0; i < std::size(taxes); ++i) *taxes[i] = check_.vat_sums[i];
        return sales::FNCloseCheckEx(p);
    }

    std::optional<NumberedDocument> last(const ExpectedDocument&) override {
        return documents::Last(p);
    }
    StoredDocument read(std::uint32_t number) override { return documents::Read(p, number); }
    std::string lastFailure() override { return p.ResultCodeDescription; }
    bool hasReceiptOpen() override {
        // A subtotal that does not fit raises in checkSum and so counts as no open receipt of
        // ours; one that is not told counts as open.
        return p.guarded([&] { checkSum(); }) == result::Success;
    }

    // The receipt whose closing was carried out without an answer.
    void adopt(const StoredDocument& receipt) {
        p.GetECRStatus();  // ReceiptWatch tells those who follow receipts behind it
        p.DocumentNumber = static_cast<std::int32_t>(receipt.number);
        p.FiscalSign = static_cast<std::int32_t>(receipt.fiscalSign);
        // Change is all payments less the total: 100000 units paid for 95000 leave 5000.
        p.Change = {check_.total_cash.units + check_.total_cashless.units +
                    check_.total_prepay.units + check_.total_postpay.units +
                    check_.total_counter_grant.units - receipt.total.units};
        // The status request above may have failed, which must not make the sale look failed.
        p.ClearResult();
        if (p.Receipts().isUnknown())
            p.endReceipt(ReceiptEnd::Closed, result::Success, receipt.number);
    }

    TFiscalPrinter& p;
    const TCheckParamsRec& check_;
    ReceiptSum sum_;
    DATE openedAt_ = 0;
};

}  // namespace

int Render(TFiscalPrinter& p) {
    constexpr int otherFailure = -100;
    logger.Debug("TDeclarativeCheck.Render");
    logger.Debug("{}", p.DeclarativeInput);
    p.ClearResult();
    TDeclarativeAnswer answer;
    // The host's password and its wish for automatic opening come back however this ends.
    const Kept kept(p.FPassword, p.FPassw, p.AutoOpenSession);
    p.Set_Password(p.SysAdminPassword);
    p.AutoOpenSession = false;  // it is opened here, once, and not asked about ahead of each item
    try {
        const TCheckParamsRec params = LoadCheckParams(p.DeclarativeInput);
        TDeclarativeCheck(p, params).sell(answer);
        // They may print for long, and the program may not live to see it.
        const std::string serialNumber = p.KnownSerialNumber();
        p.Plugins().CallEnded();
        // Dropped after the plugins have finished. Had the program ended before, the same call
        // would find its receipt again and not sell twice.
        forget(serialNumber, callOf(p));
        p.ClearResult();
    } catch (const std::exception& error) {
        const auto* known = dynamic_cast<const EDriverError*>(&error);
        // Errors of the driver keep their code; others, such as a description that cannot be
        // parsed, give -100.
        answer.error_code = known ? known->ErrorCode() : otherFailure;
        answer.error_description = withPayment(error.what(), p.KnownSerialNumber(), callOf(p));
        logger.Error("TDeclarativeCheck.Render Error: {}", error.what());
        logger.Debug("Cancel check due error");
        sales::SysAdminCancelCheck(p);
        // Set after the cancelling, which leaves a result of its own and would hide the real
        // cause.
        p.setResult(answer.error_code, answer.error_description);
    }
    p.DeclarativeOutput = answer.ToJSON();
    logger.Debug("TDeclarativeCheck.Render Answer: {}", p.DeclarativeOutput);
    return p.ResultCode;
}

}  // namespace talvex::declarative
