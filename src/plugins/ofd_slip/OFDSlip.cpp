/*
 * Builds the binary message for one slip: fixed leading bytes, the storage number as padded text,
 * a two-byte length, four more fixed bytes and the document as nested tags. EncodeSlip has the
 * document encoded twice, first without text to measure the other fields and then with the text
 * cut to what is left. Nothing is kept between calls.
 */
#include "plugins/ofd_slip/OFDSlip.h"

#include "fiscaldata/TagValue.h"
#include "foundation/BinUtils.h"
#include "foundation/CodePage.h"
#include "foundation/Text.h"

namespace talvex {

namespace {

constexpr std::size_t storageDigits = 16;

TTLVTag whole(int tag, std::int32_t value, TTagType type = TTagType::ttUInt32) {
    return MakeTag(tag, {.TagType = type, .IntValue = value});
}
TTLVTag moment(int tag, DATE value) {
    return MakeTag(tag, {.TagType = TTagType::ttUnixTime, .DateTimeValue = value});
}
TTLVTag text(int tag, std::string_view value, TTagType type = TTagType::ttString) {
    return MakeTag(tag, {.TagType = type, .StrValue = std::string(value)});
}

Bytes encodeDocument(const TOFDSlipItem& item, std::size_t mostCharacters) {
    constexpr int slip = 1000;
    const TFiscalDocument& document = item.Document;
    return GetBinData(TTLVTag{
        .TagID = slip,
        .TagType = TTagType::ttSTLV,
        .Items = {
            whole(16102, document.Number),
            moment(16103, document.Date),
            whole(16105, 0),   // the document behind the slip, of which nobody knows yet; the
            moment(16106, 0),  // operator has always received this moment
            text(16104, left(item.Text, mostCharacters)),
            text(1041, document.FNNumber),
            whole(1209, document.FFD, TTagType::ttByte),
            text(1018, document.INN, TTagType::ttStringNotFixed),
            whole(1040, document.Number),
            moment(1012, document.Date),
            whole(1038, document.SessionNumber),
            text(1037, document.RNM),
        }});
}

}  // namespace

Bytes EncodeSlip(const TOFDSlipItem& item) {
    constexpr std::size_t longest = 0xFFFF;
    // The two-byte length below can't count beyond 65535. If the document takes 200 bytes without
    // its text, 65335 remain, and that is used as the number of characters.
    const std::size_t room = longest - encodeDocument(item, 0).size();
    const Bytes document = encodeDocument(item, room);

    Bytes message = {0x2A, 0x08, 0x41, 0x0A, 0x90, 0x90, 0x01, 0x05};
    const auto append = [&](const Bytes& bytes) {
        message.insert(message.end(), bytes.begin(), bytes.end());
    };
    // Spaces bring a shorter number to 16 characters, so the length behind it starts at offset 24.
    append(encode(AddFinalSpaces(item.Document.FNNumber, storageDigits), AnsiPage));
    append(IntToBin(static_cast<std::int64_t>(document.size()), 2));
    append({0x04, 0x00, 0x00, 0x00});  // flags, and a check field that is not used
    append(document);
    return message;
}

}  // namespace talvex
