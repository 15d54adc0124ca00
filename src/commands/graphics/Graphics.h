// Pictures on the paper. The register keeps lines of dots, eight to a byte, that the host loads and
// then prints by their numbers; newer ones have two larger buffers beside them, with up to 512 dots
// a line. A single line can also be printed at once.
#pragma once

#include <string>

#include "platform/Picture.h"

namespace talvex {

class TFiscalPrinter;

namespace graphics {

inline constexpr int StoredWidth = 320, StoredWidth512 = 512;  // dots of a line in the register

// Loading lines. WideLoadLineData takes as many as LineData holds.
int LoadLineData(TFiscalPrinter& p);
int LoadLineDataEx(TFiscalPrinter& p);
int WideLoadLineData(TFiscalPrinter& p);
int LoadGraphics512(TFiscalPrinter& p);
int LoadImage(TFiscalPrinter& p);  // the picture file FileName

// Printing them
int Draw(TFiscalPrinter& p);
int DrawEx(TFiscalPrinter& p);
int DrawScale(TFiscalPrinter& p);
int PrintGraphics512(TFiscalPrinter& p);
int PrintLine(TFiscalPrinter& p);  // LineData, without loading it

// For pictures that the driver has drawn or read: raises what is too high for the register, and
// loads one that is no wider than a stored line, from the line FirstLineNumber on.
void CheckHeight(std::int64_t lines);
int LoadBlockGraphics(TFiscalPrinter& p, const Picture& picture);
int LoadBlockGraphics512(TFiscalPrinter& p, const Picture& picture);

// LineData as numbers: "1;200;0" and "01 C8 00".
std::string Get_LineData2(TFiscalPrinter& p);
void Set_LineData2(TFiscalPrinter& p, const std::string& value);
std::string GetLineDataHex(TFiscalPrinter& p);
void SetLineDataHex(TFiscalPrinter& p, const std::string& value);

}  // namespace graphics
}  // namespace talvex
