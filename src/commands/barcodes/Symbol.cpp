#include "commands/barcodes/Symbol.h"

#include <fmt/format.h>
#include <zint.h>

#include <algorithm>
#include <iterator>
#include <limits>
#include <memory>
#include <new>
#include <stdexcept>

namespace talvex {

namespace {

constexpr int none = 0;
constexpr int symbologies[] = {none,
                               none,
                               none,
                               BARCODE_QRCODE,
                               BARCODE_CODE128,
                               BARCODE_CODE39,
                               BARCODE_CODE93,
                               BARCODE_ITF14,
                               BARCODE_UPCA,
                               BARCODE_UPCE,
                               BARCODE_PDF417,
                               BARCODE_AZTEC,
                               BARCODE_C25INTER};
static_assert(std::size(symbologies) == bc20f5Interleaved + 1);

constexpr std::string_view names[] = {"Code128A", "Code128B", "Code128C", "QR code", "Code128 auto",
                                      "Code39",   "Code93",   "ITF14",    "UPCA",    "UPCE"};

}  // namespace

bool HasZintBarcodetype(std::uint8_t type) {
    return type < std::size(symbologies) && symbologies[type] != none;
}

Picture EncodeSymbol(TBarcodeType type, const std::string& data) {
    const std::unique_ptr<zint_symbol, void (*)(zint_symbol*)> symbol(ZBarcode_Create(),
                                                                      ZBarcode_Delete);
    if (!symbol) throw std::bad_alloc();
    symbol->symbology = symbologies[type];
    symbol->input_mode = UNICODE_MODE;
    // The library adds the check digit itself.
    constexpr std::size_t withoutCheckDigit = 13;
    const bool isChecked = type == bcITF14 && data.size() == withoutCheckDigit + 1;
    const std::size_t length = isChecked ? withoutCheckDigit : data.size();
    constexpr std::size_t most = std::numeric_limits<int>::max();
    const int failure =
        ZBarcode_Encode(symbol.get(), reinterpret_cast<const unsigned char*>(data.data()),
                        static_cast<int>(std::min(length, most)));
    if (failure >= ZINT_ERROR) throw std::runtime_error(symbol->errtxt);

    Picture picture(symbol->width, symbol->rows);
    for (int y = 0; y < symbol->rows; ++y)
        for (int x = 0; x < symbol->width; ++x)
            if (symbol->encoded_data[y][x / 8] >> x % 8 & 1) picture.Blacken(x, y);
    return picture;
}

std::string_view GetBarcodeName(TBarcodeType type) { return names[type]; }

std::string GetBarcodeTypes() { return fmt::format("{}", fmt::join(names, "\r\n")); }

}  // namespace talvex
