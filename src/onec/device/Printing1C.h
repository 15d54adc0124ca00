// What 1C:Enterprise prints besides receipts: texts, barcodes, the logo and reports; and what it
// asks of the register as a machine: paper, the cash drawer, a shift, bytes of its own.
#pragma once

#include <string>
#include <string_view>

#include "onec/device/Device1C.h"

namespace talvex::printing {

// Into the document that the caller has opened, under its port lock. Lines end at line breaks and
// are cut to the width of the paper; without `wrap` the rest of a long one is dropped. A text that
// begins with "&discount;" or "&charge;" is no text but that operation: sum, four tax groups, name.
void PrintText(TDevice1C& device, std::string_view text, bool wrap);
void PrintText2(TDevice1C& device, std::string_view text, bool wrap);       // a text in any case
void PrintNonFiscalString(TDevice1C& device, std::string_view TextString);  // wraps
void PrintStringWithWrap(TDevice1C& device, std::string_view line);

// "EAN13" and "QR"; for another type the paper says that it could not be printed.
void PrintBarCode(TDevice1C& device, std::string_view BarcodeType, std::string_view BarCode);

void PrintLogo(TDevice1C& device);  // that was loaded before
void LoadLogo(TDevice1C& device, const TValuesArray& ValuesArray, std::string_view LogoFileName,
              bool CenterLogo, int& LogoSize, std::string& AdditionalDescription);

void PrintXReport(TDevice1C& device);
void PrintZReport(TDevice1C& device);  // closes the shift

void OpenSession(TDevice1C& device);
void OpenShift(TDevice1C& device);  // only when no receipt is open

void CheckPrintingStatus(TDevice1C& device);  // raises when paper is wanted
void ContinuePrinting(TDevice1C& device);
int GetLineLength(TDevice1C& device);  // characters; 0 when the register does not tell

void OpenCashDrawer(TDevice1C& device, int CashDrawerID);

// One command of the register and its answer, as the main object takes and gives bytes.
void DeviceControl(TDevice1C& device, std::string_view TxData, std::string& RxData);

void DeviceControlHEX(TDevice1C& device, std::string_view TxData, std::string& RxData);

}  // namespace talvex::printing
