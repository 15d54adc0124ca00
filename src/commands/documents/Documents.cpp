/*
 * Asks the fiscal storage for its documents and turns the answers into text, printed lines or the
 * code for buyers. Requests take their parameters from the printer's properties and the answers
 * are left there too, so the order of calls counts: GetAsString and ReadFiscalBarcode build on
 * what Find has filled in, and Print works from the text that GetAsString leaves. A step that
 * gives a code other than 0 ends the function, and that code goes to the caller.
 */
#include "commands/documents/Documents.h"

#include <string>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/paper/Paper.h"
#include "commands/storage/DocumentReader.h"
#include "commands/storage/Storage.h"
#include "fiscaldata/TagNames.h"
#include "fiscaldata/TagText.h"
#include "foundation/BinUtils.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Format.h"
#include "platform/Date.h"

namespace talvex::documents {

namespace {

constexpr std::string_view lineEnd = "\r\n";

Command registrationRequest(TFiscalPrinter& p) {
    return p.Cmd(0xFF0E).Password().Byte(p.RegistrationNumber).Word(p.TagNumber);
}

// The register refuses it while the last lines are still being printed.
int finish(TFiscalPrinter& p) {
    if (const int code = p.letPrinterFinish()) return code;
    p.FinishDocumentMode = 0;
    return paper::FinishDocument(p);
}

// The rate of the time when the document was made, for the names of its sums.
std::string taxValueOn(DATE day) {
    constexpr DATE newRate = 43466;  // 1 January 2019
    // The first day counts as new: 43465 gives 18, 43466 gives 20.
    return day >= newRate ? "20" : "18";
}

}  // namespace

Command documentRequest(TFiscalPrinter& p) {
    return p.Cmd(0xFF3A).Password().Long(p.DocumentNumber);
}

Command ticketRequest(TFiscalPrinter& p) { return p.Cmd(0xFF3C).Password().Long(p.DocumentNumber); }

Command wholeRegistrationRequest(TFiscalPrinter& p) {
    // Stays set, since the handler of the answer looks at TagNumber to tell the whole report from
    // a single tag.
    p.TagNumber = wholeRegistration;
    return registrationRequest(p);
}

// How the register counts money must be known before, and the answer that tells it has a document
// number of its own.
int Find(TFiscalPrinter& p) try {
    // Built first, while DocumentNumber is still the host's; below, Kept puts the number back for
    // the caller.
    const Command command = p.Cmd(0xFF0A).Password().Long(p.DocumentNumber);
    if (!command.failure()) {
        const Kept number(p.DocumentNumber);
        p.GetSummFactor();
    }
    return p.Send(command);
} catch (const std::exception& error) {
    return p.HandleException(error);
}

int Request(TFiscalPrinter& p) { return p.Send(documentRequest(p)); }
int RequestRegistration(TFiscalPrinter& p) { return p.Send(registrationRequest(p)); }

int GetAsString(TFiscalPrinter& p) {
    p.StringForPrinting.clear();
    // Comes first for the date as well, from which the rate is chosen.
    if (const int code = Find(p)) return code;
    TTagTextOptions options;
    options.ShowTagNumbers = p.ShowTagNumber;
    options.TaxValue = taxValueOn(p.FECRDate);
    p.Log().Debug("TAX value = {}", options.TaxValue);
    return p.guarded([&] {
        const bool wantsRegistration = p.RequestDocumentType != 0;
        const Bytes document = DocumentReader(p).read(
            wantsRegistration ? wholeRegistrationRequest(p) : documentRequest(p));
        // Only a document is headed by its type; the text of a registration begins with its tags
        // at once.
        if (!wantsRegistration)
            p.StringForPrinting = TLVDocTypeToStr(p.DocumentType).append(lineEnd);
        p.StringForPrinting += TagsToText(ParseTLV(document), options);
    });
}

int Print(TFiscalPrinter& p) {
    if (const int code = GetAsString(p)) return code;
    // Lines are printed with false and the end with true; the host's own value returns on every
    // way out.
    const Kept delayed(p.DelayedPrint);
    const std::string text = p.StringForPrinting;  // whose lines all have an end
    if (const int code = p.letPrinterFinish()) return code;
    // Empty lines are printed too: A, two line ends, B and a line end give A, an empty line and B.
    // Text behind the last line end would be left out.
    for (std::size_t start = 0, end; (end = text.find(lineEnd, start)) != text.npos;) {
        p.DelayedPrint = false;
        if (const int code = paper::PrintText(p, text.substr(start, end - start), true))
            return code;
        start = end + lineEnd.size();
    }
    p.DelayedPrint = true;
    return finish(p);
}

int ReadFiscalBarcode(TFiscalPrinter& p) {
    constexpr int receipt = 3;
    {
        // The block ends before Find, which needs the host's number again.
        const Kept number(p.DocumentNumber);
        if (const int code = storage::FNGetStatus(p)) return code;
    }
    // Copied at once, before Find sends further commands through the same printer object.
    const std::string storage = p.SerialNumber;
    if (const int code = Find(p)) return code;
    if (p.DocumentType != receipt)
        return p.InvalidParam(Format("DocumentType (%d)", p.DocumentType));
    p.BarCode =
        MakeFiscalQR(storage, std::to_string(p.DocumentNumber), storage::FiscalSignAsString(p),
                     p.OperationType, p.Summ1, p.FECRDate + p.FECRTime);
    return result::Success;
}

std::string MakeFiscalQR(std::string_view storage, std::string_view document,
                         std::string_view fiscalSign, int operationType, Currency sum,
                         DATE moment) {
    const DateTime t = fromDate(moment).value_or(DateTime());
    // On 5 March 2024 at 14:07 a sum of 100.5 begins as t=20240305T1407&s=100.50; seconds are left
    // out.
    return Format("t=%.4d%.2d%.2dT%.2d%.2d&s=%.2f&fn=%s&i=%s&fp=%s&n=%d", t.year, t.month, t.day,
                  t.hour, t.minute, sum, storage, document, fiscalSign, operationType);
}

int GetOFDTicket(TFiscalPrinter& p) { return p.Send(ticketRequest(p)); }

int PrintOperatorConfirm(TFiscalPrinter& p) try {
    const std::string operatorINN = p.ReadTableStr(table::Storage, 1, 12);
    const std::string storage = p.ReadTableStr(table::Storage, 1, 4);
    // Asked for before the first line is printed, so a document without a confirmation leaves no
    // paper behind. The answer fills the sign, number and date used below.
    if (const int code = GetOFDTicket(p)) return code;
    const std::string lines[] = {
        "ПОДТВЕРЖДЕНИЕ",
        "ИНН ОФД: " + operatorINN,
        "ФПО: " + StrToHex(p.FiscalSignOFD),
        "ФН: " + storage,
        Format("ФД: %d", p.DocumentNumber),
        "ДАТА: " + dateToText(p.FECRDate + p.FECRTime).value_or(""),
    };
    if (const int code = p.letPrinterFinish()) return code;
    for (const std::string& line : lines)
        if (const int code = paper::PrintText(p, line, true)) return code;
    return finish(p);
} catch (const std::exception& error) {
    return p.HandleException(error);
}

}  // namespace talvex::documents
