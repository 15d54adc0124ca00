// Marked goods: the fiscal storage checks the code of a piece, the host accepts or declines what it
// found, and the code is bound to the item sold. Besides that the storage's notifications of sold
// codes, and its encryption for the marking-code device service.
#pragma once

namespace talvex {

class TFiscalPrinter;

namespace marking {

// BarCode, with the tags of TLVData, which then holds the marking server's answer. The second makes
// the tags itself, of the quantity.
int Check(TFiscalPrinter& p);
int CheckQuantity(TFiscalPrinter& p);
int Accept(TFiscalPrinter& p);
int Decline(TFiscalPrinter& p);
int ClearBuffer(TFiscalPrinter& p);

// BarCode belongs to the last item. The second sends it through the register's buffer.
int Bind(TFiscalPrinter& p);
int BindLoaded(TFiscalPrinter& p);
int SendItemCode(TFiscalPrinter& p);  // the older tag, made of MarkingType
int SellMedicine(TFiscalPrinter& p);  // an item, the attribute of its sale and its code

int ConfirmNotificationRead(TFiscalPrinter& p);
int CheckAtServer(TFiscalPrinter& p);  // without the register, which nobody does

int GetScannerStatus(TFiscalPrinter& p);
int AgreeScannerKey(TFiscalPrinter& p);
int ShowScannerStatus(TFiscalPrinter& p);  // to the cashier

// Data is Base64 behind a digit: 1 or another one for the two kinds of keys.
int Encrypt(TFiscalPrinter& p);
int Decrypt(TFiscalPrinter& p);

}  // namespace marking
}  // namespace talvex
