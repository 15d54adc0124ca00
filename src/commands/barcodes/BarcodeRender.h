// Draws barcodes as dots for the printer: linear ones as one line that is printed again and again,
// all but the three sets of Code 128 as a picture. Every size comes from the host, so it is checked
// before memory is taken.
#pragma once

#include <cstdint>
#include <string>

#include "platform/Bytes.h"
#include "platform/Picture.h"

namespace talvex {

struct TBarcodeRender {
    std::string Data;
    std::uint8_t BarcodeType = 0;
    std::int32_t BarWidth = 2;           // of the narrowest bar, in dots
    std::uint32_t BarcodeAlignment = 0;  // in the middle, 1 on the left, 2 on the right
    std::int32_t PrintWidth = 0;         // dots to align it in

    struct Line {
        Bytes dots;  // the first one is the highest bit
        int barcodeWidth;
    };
    Line CreateBarcode() const;

    // It reaches from the left edge of the paper to the end of the barcode, which stays within the
    // first `lineWidth` dots. A barcode of bars grows in whole steps up to `height`, if that is
    // more.
    struct Image {
        Picture picture;
        int barcodeWidth;
    };
    Image Draw2DBarcode(std::int32_t height, int lineWidth) const;

  private:
    int place(std::int64_t width) const;
};

}  // namespace talvex
