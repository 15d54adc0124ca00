/*
 * Encodes a barcode's data, widens each module to BarWidth dots and shifts the result right as the
 * alignment asks. CreateBarcode packs one line of bits, while Draw2DBarcode fills a picture with
 * all rows. Both compute the width in 64 bits and let place refuse it before they narrow it to int
 * and allocate.
 */
#include "commands/barcodes/BarcodeRender.h"

#include <fmt/format.h>

#include <algorithm>
#include <stdexcept>

#include "commands/barcodes/Symbol.h"
#include "commands/graphics/Graphics.h"
#include "foundation/DriverError.h"
#include "foundation/Log.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

void refuseWiderThan(std::int64_t most, std::int64_t width) {
    if (width > most) RaiseError(result::InvalidProperty, GetRes(text::BarcodeTooWide));
}

}  // namespace

// The dots in front of a barcode of this width.
int TBarcodeRender::place(std::int64_t width) const {
    if (Logger().Enabled())
        Logger().Write(LogLevel::Debug,
                       fmt::format("Ширина печати: {}, Ширина ШК: {}", PrintWidth, width));
    // Must precede the cast: afterwards width fits an int and left can't be negative. With 384
    // dots and a width of 200, left is 184 and the middle starts at 92.
    refuseWiderThan(PrintWidth, width);
    const int left = PrintWidth - static_cast<int>(width);
    switch (BarcodeAlignment) {
        case 0:
            return left / 2;
        case 1:
            return 0;
        case 2:
            return left;
        default:
            throw std::runtime_error(GetRes(text::UnknownAlignment));
    }
}

TBarcodeRender::Line TBarcodeRender::CreateBarcode() const {
    const auto type = static_cast<TBarcodeType>(BarcodeType);
    const bool isOwn = type <= bcCode128C;
    // Only row 0 is drawn below, so these types with several rows are refused.
    const bool hasRows = type == bcQRCode || type == bcPDF417 || type == bcAZTEC;
    if (hasRows || (!isOwn && !HasZintBarcodetype(type)))
        RaiseError(result::InvalidProperty, GetRes(text::UnknownBarcodeType));
    const Picture symbol = isOwn ? EncodeCode128(type, Data) : EncodeSymbol(type, Data);
    if (BarWidth < 0) throw std::runtime_error(GetRes(text::InvalidBarWidth));

    // With a bar width of 0 the line is blank.
    const std::int64_t modules = symbol.Width() + (isOwn ? 0 : 1);  // one is white
    const int start = place(modules * BarWidth);
    const int width = static_cast<int>(modules) * BarWidth;
    // Rounded up to whole bytes: 92 + 200 dots take 37.
    Bytes dots((start + width + 7) / 8);
    // With a BarWidth of 0 the loop never runs, so nothing divides by it.
    for (int x = 0; x < symbol.Width() * BarWidth; ++x)
        if (symbol.IsBlack(x / BarWidth, 0)) dots[(start + x) / 8] |= 0x80 >> (start + x) % 8;
    return {std::move(dots), width};
}

TBarcodeRender::Image TBarcodeRender::Draw2DBarcode(std::int32_t height, int lineWidth) const {
    if (!HasZintBarcodetype(BarcodeType)) throw InvalidProperty("BarcodeType");
    if (BarWidth < 1) throw std::runtime_error(GetRes(text::InvalidBarWidth));
    const auto type = static_cast<TBarcodeType>(BarcodeType);
    const Picture symbol = EncodeSymbol(type, Data);

    const std::int64_t width = std::int64_t{symbol.Width()} * BarWidth;
    std::int64_t lines = std::int64_t{symbol.Height()} * BarWidth;
    const bool isSquare = type == bcQRCode || type == bcAZTEC;
    // Whole steps keep all rows equally high: 20 lines and a height of 50 give 40.
    if (!isSquare && height > lines) lines *= height / lines;
    const int aligned = place(width);
    refuseWiderThan(lineWidth, width);
    graphics::CheckHeight(lines);

    const int barcodeWidth = static_cast<int>(width);
    // place aligns within PrintWidth, which may exceed lineWidth; the barcode then moves left to
    // fit.
    const int start = std::min(aligned, lineWidth - barcodeWidth);
    const int linesInRow = static_cast<int>(lines) / symbol.Height();
    Picture picture(start + barcodeWidth, static_cast<int>(lines));
    for (int y = 0; y < picture.Height(); ++y)
        for (int x = 0; x < barcodeWidth; ++x)
            if (symbol.IsBlack(x / BarWidth, y / linesInRow)) picture.Blacken(start + x, y);
    return {std::move(picture), barcodeWidth};
}

}  // namespace talvex
