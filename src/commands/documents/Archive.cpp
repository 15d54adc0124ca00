/*
 * Fills a list of documents in memory and hands it to one of two writers. Begin empties the list
 * and puts the registration report in front, ReadItem appends the document that DocumentNumber
 * names, and Save writes what has gathered since. The list and the flag for tickets last between
 * calls, so a new series starts with Begin. Failures reach the host as result codes.
 */
#include "commands/documents/Archive.h"

#include "commands/FiscalPrinter.h"
#include "commands/documents/Documents.h"
#include "commands/storage/DocumentReader.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Texts.h"

namespace talvex::documents {

int Archive::Begin() {
    documents_.clear();
    readsTickets_ = true;
    return printer_.guarded([this] {
        constexpr int registration = 1;
        DocumentReader reader(printer_);
        // Must come before the request below, which takes RegistrationNumber from the printer.
        reader.ask(printer_.Cmd(0xFF03).Password());  // RegistrationNumber is that of the last one
        const Bytes data = reader.read(wholeRegistrationRequest(printer_));
        documents_.push_back({.DocumentType = registration, .Data = data});
    });
}

int Archive::ReadItem() try {
    printer_.ClearResult();
    DocumentReader reader(printer_);
    TFNDocumentRec document;
    try {
        document.Data = reader.read(documentRequest(printer_));
    } catch (const EDriverError& error) {
        // Hosts count up and meet numbers without a document.
        if (reader.wasRefused() && error.ErrorCode() == refusal::NoDocument) return result::Success;
        throw;
    }
    // An empty answer is no failure either, but adds nothing to the list.
    if (document.Data.empty()) return result::Success;
    document.DocumentType = printer_.DocumentType;
    // The first refusal turns the flag off until the next Begin: if document 8 has no ticket, 9
    // and later are added without asking for theirs.
    if (readsTickets_ && (readsTickets_ = readTicket()))
        document.Ticket = {printer_.FECRDate + printer_.FECRTime, printer_.FiscalSignOFD};
    // Whoever reads on from document 1 has the first registration already.
    const bool isRegistrationAgain = documents_.size() == 1 && documents_[0].Data == document.Data;
    if (!isRegistrationAgain) documents_.push_back(std::move(document));
    return result::Success;
} catch (const std::exception& error) {
    return printer_.HandleException(error);
}

// False when the operator has not confirmed the document, nor then those that come after it.
bool Archive::readTicket() try {
    DocumentReader(printer_).ask(ticketRequest(printer_));
    return true;
} catch (const EDriverError& error) {
    // These do not count as a refusal of the ticket. Rethrown, they leave readsTickets_ as it was
    // and the document out of the list, so the host can read the same number again.
    if (error.ErrorCode() < 0 || error.ErrorCode() == refusal::StillPrinting) throw;
    return false;
}

int Archive::Save() {
    return printer_.guarded([this] {
        if (documents_.empty()) RaiseError(result::OtherFailure, GetRes(text::DocumentNotFound));
        const TSaveParams params = {.FileName = printer_.FileName,
                                    .Only1162 = printer_.MarkingOnly};
        switch (printer_.FNArchiveType) {
            case 0:
                return SaveFNReportBin(documents_, params);
            case 1:
                return SaveFNReportText(documents_, params);
            default:
                throw InvalidProperty("FNArchiveType");
        }
    });
}

int BeginReadArchive(TFiscalPrinter& p) { return p.Archive().Begin(); }
int ReadArchiveItem(TFiscalPrinter& p) { return p.Archive().ReadItem(); }
int SaveArchive(TFiscalPrinter& p) { return p.Archive().Save(); }

}  // namespace talvex::documents
