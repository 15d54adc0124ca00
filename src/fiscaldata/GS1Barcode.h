// Marking codes as GS1 writes them: application identifiers, each with its value. Scanners give
// them with group separators, people write the identifiers in brackets: (01)04601234567890(21)ABC.
// Failures are std::runtime_error.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace talvex {

struct TGS1Barcode {
    std::string GTIN;    // which kind of goods
    std::string Serial;  // which piece of it
};

struct TGS1Token {
    std::string id;  // the application identifier: "01"
    std::string Data;
};

// What a code in brackets consists of. An identifier without a value is left out.
std::vector<TGS1Token> DecodeTokens(std::string_view code);

TGS1Barcode DecodeGS1(std::string_view code);       // in brackets
TGS1Barcode DecodeGS1_full(std::string_view code);  // either way; an empty code gives nothing

}  // namespace talvex
