// Barcodes on the paper, in four ways: drawn by the register from a number or a text, drawn by the
// driver as one repeated line or as a picture, and drawn by newer registers from data that is
// loaded into their buffer.
#pragma once

#include <string>

namespace talvex {

class TFiscalPrinter;

namespace barcodes {

int PrintBarCode(TFiscalPrinter& p);
int PrintBarcodeUsingPrinter(TFiscalPrinter& p);

// Drawn by the driver. PrintBarcodeText says whether what they hold is printed as text as well.
int PrintBarcodeLine(TFiscalPrinter& p);
int PrintBarcodeGraph(TFiscalPrinter& p);

int LoadBlockData(TFiscalPrinter& p);
int Print2DBarcode(TFiscalPrinter& p);
int LoadAndPrint2DBarcode(TFiscalPrinter& p);  // as a picture where the register cannot

std::string GetBarcodeTypes(TFiscalPrinter& p);
std::string GetBarcodeAlignments(TFiscalPrinter& p);
std::string GetBarcodeHex(TFiscalPrinter& p);
void SetBarcodeHex(TFiscalPrinter& p, const std::string& value);

}  // namespace barcodes
}  // namespace talvex
