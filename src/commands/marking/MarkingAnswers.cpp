/*
 * Tables here tell how the answers to the marking, scanner and encryption commands are taken
 * apart: a row names the command code, the payload it needs at least, and the fields that go into
 * properties of Printer. Where offsets alone don't do, a row points to a function for the length,
 * for a further layout behind the first, or for the answer as a whole. The same checkedCode fields
 * serve a separate check and the check inside the answer for a sold code. The -1 values written
 * here mean "nothing known" and are relied on when codes are reported to the bridge.
 */
#include "commands/AnswerFields.h"
#include "foundation/Base64.h"

namespace talvex {

namespace {

// Behind its length: what the marking server said. It may have said nothing, or only why not.
void serverPart(Printer& printer, ByteView bytes) {
    constexpr std::uint8_t done = 0, doneWithoutData = 32;
    // The first byte counts those behind it, so 03 00 0F AA gives a part of 00 0F AA: error code
    // 0, status 15, and AA as the tags.
    const ByteView part = bytes.subspan(1, bytes[0]);
    printer.KMServerErrorCode = part.empty() ? -1 : part[0];
    // A status counts only behind 0 or 32. With another first byte, the second one is not taken
    // for a status, and the property becomes -1 rather than keeping that of an earlier code.
    const bool hasStatus = part.size() > 1 && (part[0] == done || part[0] == doneWithoutData);
    printer.KMServerCheckingStatus = hasStatus ? part[1] : -1;
    // Tags are taken only behind 0. Otherwise answeredTags gets an empty view, even if bytes
    // follow the status.
    answeredTags(printer, part.size() > 2 && part[0] == done ? part.subspan(2) : ByteView());
}

// 0xFF61: a checked code
constexpr AnswerField checkedCode[] = {
    {0, 1, number<&Printer::CheckItemLocalResult>},
    {1, 1, number<&Printer::CheckItemLocalError>},
    {2, 1, number<&Printer::MarkingType2>},
    {3, rest, serverPart},
};

// Result, error, type and the length byte make 4, and the server's part follows: a length byte of
// 5 means 9 bytes in all. Reading payload[3] needs the least of 4 set in the layouts.
std::size_t lengthOfCheck(const Printer&, ByteView payload) { return 4u + payload[3]; }

// 0xFF67: a sold code, with the register's own check of it where it makes one
void markingType(Printer& printer, ByteView bytes) {
    // The high byte comes first: 01 02 gives 258.
    printer.MarkingType = bytes[0] << 8 | bytes[1];
    printer.Log().Debug("MarkingType = {}", printer.MarkingType);
}

constexpr AnswerField soldCode[] = {
    {0, 2, markingType},
    {2, 1, number<&Printer::MarkingTypeEx>},
};

// reportCode compares with this same -1 to see that the sale brought no check of its own, and then
// looks for an earlier one.
void notChecked(Printer& printer, const Answer&) { printer.CheckItemLocalResult = -1; }

const AnswerLayout* checkOfSoldCode(const Printer&, const Answer& answer) {
    static constexpr AnswerLayout none = {.special = notChecked};
    // The check starts behind the three bytes of soldCode. Both layouts are static because the
    // caller gets a pointer to them.
    static constexpr AnswerLayout check = {
        .start = 3, .least = 4, .lengthOf = lengthOfCheck, .fields = checkedCode};
    return answer.payload.size() > 3 ? &check : &none;
}

// 0xFF68: what the marking server has not got yet
constexpr AnswerField serverExchange[] = {
    {0, 1, number<&Printer::MessageState>},   {1, 2, number<&Printer::MessageCount>},
    {3, 4, number<&Printer::MessageNumber>},  {7, 3, storageDate<&Printer::FECRDate>},
    {10, 2, storageTime<&Printer::FECRTime>}, {12, 1, number<&Printer::FreeMemorySize>},
};

// 0xFF69: an accepted or declined code
constexpr AnswerField decision[] = {{0, 1, number<&Printer::KMServerCheckingStatus>}};

// 0xFF70
constexpr AnswerField workStatus[] = {
    {0, 1, number<&Printer::MCCheckStatus>},      {1, 1, number<&Printer::MCNotificationStatus>},
    {2, 1, number<&Printer::MCCommandFlags>},     {3, 1, number<&Printer::MCCheckResultSavedCount>},
    {4, 1, number<&Printer::MCRealizationCount>}, {5, 1, number<&Printer::MCStorageSize>},
    {6, 2, number<&Printer::MessageCount>},
};

// 0xFF71: the notifications of sold codes, and the first of them
constexpr AnswerField notifications[] = {
    {0, 2, number<&Printer::NotificationCount>},
    {2, 4, number<&Printer::NotificationNumber>},
    {6, 2, number<&Printer::NotificationSize>},
};

// 0xFF72: a piece of one
constexpr AnswerField notificationBlock[] = {
    {0, 4, number<&Printer::NotificationNumber>},
    {4, 2, number<&Printer::NotificationSize>},
    {6, 2, number<&Printer::DataOffset>},
};

std::size_t lengthOfBlock(const Printer&, ByteView payload) {
    // Number, size, offset and the two-byte data length take 10 bytes, so a data length of 100
    // makes 110.
    return 10 + numberOf(payload.subspan(8, 2));
}

void blockData(Printer& printer, const Answer& answer) {
    // The 10 header bytes come off again, which leaves just the counted data. It replaces the
    // former block, so a host that collects a notification must keep each piece before reading the
    // next.
    const ByteView data = answer.payload.subspan(10, lengthOfBlock(printer, answer.payload) - 10);
    printer.DataBlock.assign(data.begin(), data.end());
}

// The kind of key, as in the request, and the data.
std::string transformed(const Printer& printer, const Answer& answer) {
    constexpr std::size_t kindAt = 6;
    printer.Log().Debug("Length data = {}", answer.payload.size());
    // The kind is taken from the request, as the answer doesn't repeat it. A command too short to
    // have that byte counts as kind 0.
    const int kind = answer.command.size() > kindAt ? answer.command[kindAt] : 0;
    // Kind 1 and the bytes of "abc" give "1YWJj", the form in which the host also hands data over.
    return std::to_string(kind) + EncodeBase64(answer.payload);
}

void encrypted(Printer& printer, const Answer& answer) {
    printer.FEncryptedData = transformed(printer, answer);
    printer.Log().WriteData("<- FF F0 00", answer.payload);
}

void decrypted(Printer& printer, const Answer& answer) {
    // Only the length of this data reaches the log, through transformed, while encrypted writes
    // the payload as well.
    printer.FDecryptedData = transformed(printer, answer);
}

constexpr AnswerField scannerStatus[] = {{0, rest, hexText<&Printer::MCScannerStatusHex>}};

constexpr AnswerField scannerKey[] = {
    {0, 1, number<&Printer::BarcodeDataLength>},
    {0, rest, empty<&Printer::BarcodeStartBlockNumber>},
};

// The least length covers the bytes that the length functions read: 4 for payload[3] in
// lengthOfCheck, and 10 for bytes 8 and 9 in lengthOfBlock.
constexpr AnswerLayout layouts[] = {
    {.first = 0xFE0B, .least = 49, .fields = scannerStatus},
    {.first = 0xFE0C, .least = 1, .fields = scannerKey},
    {.first = 0xFF61, .least = 4, .lengthOf = lengthOfCheck, .fields = checkedCode},
    {.first = 0xFF67, .least = 3, .more = checkOfSoldCode, .fields = soldCode},
    {.first = 0xFF68, .least = 13, .fields = serverExchange},
    {.first = 0xFF69, .fields = decision},
    {.first = 0xFF70, .least = 8, .fields = workStatus},
    {.first = 0xFF71, .least = 8, .fields = notifications},
    {.first = 0xFF72,
     .least = 10,
     .lengthOf = lengthOfBlock,
     .fields = notificationBlock,
     .special = blockData},
    {.first = 0xFFF0, .special = encrypted},
    {.first = 0xFFF1, .special = decrypted},
};

}  // namespace

std::span<const AnswerLayout> markingAnswers() { return layouts; }

}  // namespace talvex
