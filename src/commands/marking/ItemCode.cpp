// The tag by which items were marked before codes were checked: the kind of marking, and what
// identifies the piece among its kind.

#include "commands/FiscalPrinter.h"
#include "commands/marking/CodeText.h"
#include "commands/marking/Marking.h"
#include "commands/storage/Tags.h"
#include "fiscaldata/TagValue.h"
#include "foundation/BinUtils.h"
#include "foundation/Text.h"

namespace talvex::marking {

namespace {

constexpr CodePage page = CodePage::Dos866;

// The values are those of the MarkingType property, and for kinds without a prefix of their own
// they are sent as the first two bytes.
enum Kind {
    Barcode = 0,
    Fur = 2,
    Tobacco = 3,
    Shoes = 5,
    AsciiMatrix = 5408,
    DataMatrix = 17485,
    Ean8 = 17672,
    Ean13 = 17677,
    Itf14 = 18702,
};

// IntToBin puts the lowest byte first and the tag wants the highest, so 17677, which is 0x450D,
// becomes 45 0D.
Bytes highestFirst(std::int64_t value, int size) {
    const Bytes bytes = IntToBin(value, size);
    return {bytes.rbegin(), bytes.rend()};
}

Bytes numberOf(const std::string& text, std::string_view property) {
    constexpr int size = 6;
    const auto number = textToInteger(text);
    // The shift leaves something only when the number needs more than 48 bits. A GTIN of 14 digits
    // fits.
    if (!number || *number < 0 || *number >> 8 * size) throw InvalidProperty(property);
    return highestFirst(*number, size);
}

Bytes joined(Bytes first, const Bytes& second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

// Leaves the property in the form in which the number is sent.
Bytes serialNumber(TFiscalPrinter& p) {
    constexpr std::size_t furLength = 20, tobaccoLength = 13, shoesLength = 24;
    if (p.SerialNumber.empty()) throw InvalidProperty("SerialNumber");
    // Called only for its check: a character without a byte is refused before the property is
    // changed.
    encodeExactly(p.SerialNumber, page, "SerialNumber");
    // Fur and tobacco numbers are filled with spaces, so a tobacco number of 7 characters gets 6
    // of them; shoe numbers are cut to 24 instead. The other kinds keep their length.
    if (p.MarkingType == Fur) p.SerialNumber = AddFinalSpaces(p.SerialNumber, furLength);
    if (p.MarkingType == Tobacco) p.SerialNumber = AddFinalSpaces(p.SerialNumber, tobaccoLength);
    if (p.MarkingType == Shoes) p.SerialNumber = std::string(left(p.SerialNumber, shoesLength));
    return encode(p.SerialNumber, page);
}

Bytes itemCode(TFiscalPrinter& p) {
    constexpr std::size_t barcodeLength = 30;
    // The kind is sent in two bytes, so a larger value has to be stopped before it is converted.
    if (p.MarkingType < 0 || p.MarkingType > 0xFFFF) throw InvalidProperty("MarkingType");
    const Bytes kind = highestFirst(p.MarkingType, 2);
    switch (p.MarkingType) {
        case Tobacco:
        case Shoes:
        case AsciiMatrix:
        case DataMatrix:
            // These four kinds share the prefix DM whatever their own number is, followed by six
            // bytes of GTIN and the serial number. Fur has RF and no GTIN.
            return joined(joined({'D', 'M'}, numberOf(p.GTIN, "GTIN")), serialNumber(p));
        case Fur:
            return joined({'R', 'F'}, serialNumber(p));
        case Barcode:
            // Only this kind is cut to 30 characters; an unlisted kind sends its barcode whole.
            return joined(kind, encodeExactly(left(p.BarCode, barcodeLength), page, "BarCode"));
        case Ean8:
        case Ean13:
        case Itf14:
            return joined(kind, numberOf(p.BarCode, "BarCode"));
        default:
            return joined(kind, encodeExactly(p.BarCode, page, "BarCode"));
    }
}

}  // namespace

int SendItemCode(TFiscalPrinter& p) {
    constexpr int itemCodeTag = 1162;
    const int code = p.guarded([&] {
        // itemCode runs before the assignment, so a refused property leaves TLVData as it was and
        // nothing is sent.
        p.TLVData = GetBinData(
            MakeTag(itemCodeTag, {.TagType = TTagType::ttByteArray, .BinValue = itemCode(p)}));
    });
    return code == result::Success ? storage::FNSendTLVOperation(p) : code;
}

}  // namespace talvex::marking
