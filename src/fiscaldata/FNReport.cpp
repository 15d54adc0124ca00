/*
 * Writes documents of a fiscal storage to a file, either as a binary container or as readable
 * text. Both ways go through forEachDocument, which parses each document into a tree with one
 * root, applies the filter of the parameters and hands the tree to a callback. The binary form is
 * collected in memory and written at once; the text is appended piece by piece.
 */
#include "fiscaldata/FNReport.h"

#include <array>

#include "fiscaldata/FormatTLV.h"
#include "fiscaldata/TagText.h"
#include "foundation/BinUtils.h"
#include "foundation/CodePage.h"
#include "foundation/Format.h"

namespace talvex {

namespace {

enum Tag : std::uint16_t {
    RegistrationReport = 1,
    OperatorConfirmation = 107,
    Moment = 1012,
    OperatorINN = 1017,
    OperatorSign = 1078,
    ProductCode = 1162,
};

TTLVTag confirmation(const TFNTicketRec& ticket, const TTLVTags& document) {
    TTLVTag tag{.TagID = OperatorConfirmation, .TagType = TTagType::ttSTLV};
    tag.Items = {
        {.TagID = Moment, .TagType = TTagType::ttUnixTime, .Data = UnixTime2ValueTLV(ticket.Date)},
        {.TagID = OperatorSign, .TagType = TTagType::ttByteArray, .Data = ticket.DocumentMac}};
    // The ticket supplies the date and the signature, while the INN is copied from the document,
    // if it has one.
    if (const TTLVTag* inn = FindTag(document, OperatorINN)) tag.Items.push_back(*inn);
    return tag;
}

TTLVTag parseDocument(const TFNDocumentRec& document) {
    TTLVTag root{.TagID = static_cast<std::uint16_t>(document.DocumentType),
                 .TagType = TTagType::ttSTLV,
                 .Items = ParseTLV(document.Data)};
    if (document.Ticket) root.Items.push_back(confirmation(*document.Ticket, root.Items));
    return root;
}

template <class Write>
void forEachDocument(const TFNDocuments& documents, const TSaveParams& params, Write write) {
    for (const TFNDocumentRec& document : documents) {
        const TTLVTags tags = {parseDocument(document)};
        // The root carries the document type as its number, so a document of type 1 passes the
        // filter even without a product code.
        if (!params.Only1162 || FindTag(tags, ProductCode) || FindTag(tags, RegistrationReport))
            write(tags);
    }
}

// Highest bit first, neither reflected nor inverted at the end.
std::uint32_t checkSum(ByteView data) {
    static constexpr auto table = [] {
        std::array<std::uint32_t, 256> values{};
        for (std::uint32_t byte = 0; byte < values.size(); ++byte) {
            std::uint32_t value = byte << 24;
            // Eight shifts for each byte value, with the polynomial applied whenever a set bit
            // leaves at the top.
            for (int bit = 0; bit < 8; ++bit) value = value << 1 ^ (value >> 31 ? 0x04C11DB7 : 0);
            values[byte] = value;
        }
        return values;
    }();
    std::uint32_t sum = 0xC704DD7B;
    for (const std::uint8_t byte : data) sum = table[sum >> 24 ^ byte] ^ sum << 8;
    return sum;
}

void append(Bytes& out, ByteView bytes) { out.insert(out.end(), bytes.begin(), bytes.end()); }
void appendNumber(Bytes& out, std::size_t number) { append(out, IntToBin(number, 4)); }

}  // namespace

void SaveFNReportBin(const TFNDocuments& documents, const TSaveParams& params) {
    Bytes offsets, data;
    forEachDocument(documents, params, [&](const TTLVTags& tags) {
        // Taken before the data grows, so it is where this document starts, counted from the start
        // of the data and not of the file: documents of 10 and 20 bytes get 0 and 10.
        appendNumber(offsets, data.size());
        append(data, GetBinData(tags));
    });
    Bytes file = {'C', 'R', 'P', 'T'};
    // An offset takes four bytes, so this is the number of documents.
    appendNumber(file, offsets.size() / 4);
    append(file, offsets);
    append(file, data);
    // Must stay last: the sum covers everything before it, signature included.
    appendNumber(file, checkSum(file));
    replaceFile(params.FileName, file);
}

void SaveFNReportText(const TFNDocuments& documents, const TSaveParams& params) {
    const std::string rule = std::string(57, '-') + "\r\n";
    const TTagTextOptions options = {.ShowTagNumbers = true, .Indent = 2};
    std::size_t count = 0;
    // The count stands at the head of the file, so a first pass with the same filter has to find
    // it before any text is written.
    forEachDocument(documents, params, [&](const TTLVTags&) { ++count; });
    const std::string head = Format("Количество документов: %d", count) + "\r\n";
    // Together the texts of a full storage would take a gigabyte.
    IncomingFile file(params.FileName);
    try {
        file.append(encode(rule + head + rule, AnsiPage));
        forEachDocument(documents, params, [&](const TTLVTags& tags) {
            file.append(encode(TagsToText(tags, options) + rule, AnsiPage));
        });
        file.keep();
    } catch (...) {
        // Taking an error code keeps remove from throwing, so the caller gets the original
        // exception.
        std::error_code error;
        std::filesystem::remove(file.unfinished(), error);
        throw;
    }
}

}  // namespace talvex
