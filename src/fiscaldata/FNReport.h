// The archive of a fiscal storage: documents as the register gave them out, in their order, and the
// files that are made of them. A storage may hold hundreds of thousands, so only their bytes are
// kept, and a document's tags live as long as it is being written.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include <talvex/automation.h>

#include "fiscaldata/TLVTag.h"
#include "platform/Files.h"

namespace talvex {

struct TFNTicketRec {  // by which the operator confirms a document
    DATE Date = 0;
    Bytes DocumentMac;
};

struct TFNDocumentRec {
    std::int32_t DocumentType = 0;  // which is also the number of the tag that holds it
    Bytes Data;
    std::optional<TFNTicketRec> Ticket;
};

using TFNDocuments = std::vector<TFNDocumentRec>;

struct TSaveParams {
    Path FileName;
    bool Only1162 = false;  // only registrations, and documents with marked goods
};

// Both fail, and write nothing, when a document is damaged or too long for its tag.
void SaveFNReportBin(const TFNDocuments& documents, const TSaveParams& params);
void SaveFNReportText(const TFNDocuments& documents, const TSaveParams& params);

}  // namespace talvex
