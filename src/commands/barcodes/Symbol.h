// Encodes what a barcode says as its bars or squares: a dot for each module, without white around.
// Failures are exceptions whose text the host will read.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/Picture.h"

namespace talvex {

enum TBarcodeType : std::uint8_t {
    bcCode128A,
    bcCode128B,
    bcCode128C,
    bcQRCode,
    bcCode128Auto,
    bcCode39,
    bcCode93,
    bcITF14,
    bcUPCA,
    bcUPCE,
    bcPDF417,
    bcAZTEC,
    bc20f5Interleaved,
};

// Whether EncodeSymbol, which relies on the zint library, knows this type.
bool HasZintBarcodetype(std::uint8_t type);
Picture EncodeSymbol(TBarcodeType type, const std::string& data);

// Code 128 with one of its sets of characters from the first to the last, for hosts that name it.
Picture EncodeCode128(TBarcodeType type, const std::string& data);

// Of the first ten types; the list has a line for each.
std::string_view GetBarcodeName(TBarcodeType type);
std::string GetBarcodeTypes();

}  // namespace talvex
