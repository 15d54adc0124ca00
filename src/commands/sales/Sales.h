// Receipts: opening, items, discounts and surcharges, closing and cancelling; the drawer, and the
// register's own list of wares.
#pragma once

#include <cstdint>
#include <string>

#include "foundation/Currency.h"
#include "foundation/Format.h"

namespace talvex {

class TFiscalPrinter;

namespace sales {

int OpenCheck(TFiscalPrinter& p);
int Sale(TFiscalPrinter& p);
int Sale2(TFiscalPrinter& p);  // without opening a shift
int Buy(TFiscalPrinter& p);
int ReturnSale(TFiscalPrinter& p);
int ReturnBuy(TFiscalPrinter& p);
int Storno(TFiscalPrinter& p);

// What the register adds up for the item in the properties, in its own money units: Price times the
// quantity that was sent, or Summ1.
Currency sumAsSent(TFiscalPrinter& p, std::int64_t millionths, bool hasOwnSum);

int ExcisableOperation(TFiscalPrinter& p);
int Discount(TFiscalPrinter& p);
int Charge(TFiscalPrinter& p);
int StornoDiscount(TFiscalPrinter& p);
int StornoCharge(TFiscalPrinter& p);
int CheckSubTotal(TFiscalPrinter& p);
int CloseCheck(TFiscalPrinter& p);
int CloseCheckEx(TFiscalPrinter& p);
int CloseCheckWithKPK(TFiscalPrinter& p);
int CloseCheckBel(TFiscalPrinter& p);
int CancelCheck(TFiscalPrinter& p);
int SysAdminCancelCheck(TFiscalPrinter& p);
int Annulment(TFiscalPrinter& p);
int AnnulmentRB(TFiscalPrinter& p);

int CashIncome(TFiscalPrinter& p);
int CashOutcome(TFiscalPrinter& p);
int OpenDrawer(TFiscalPrinter& p);

int UpdateWare(TFiscalPrinter& p);
int ReadWare(TFiscalPrinter& p);
int RemoveWare(TFiscalPrinter& p);

// Items that are sold as one piece at the price of all: registers round each quantity times price
// in their own way, and the shop wants the sum that it has computed. Quantity and price become part
// of the item's text.
int SaleEx(TFiscalPrinter& p);
int BuyEx(TFiscalPrinter& p);
int ReturnSaleEx(TFiscalPrinter& p);
int ReturnBuyEx(TFiscalPrinter& p);
int StornoEx(TFiscalPrinter& p);

// The same by the commands of the fiscal storage, whose documents go to the tax office. Whatever
// can be refused is refused before a shift opens or a byte goes out.
int FNOperation(TFiscalPrinter& p);
int FNDiscountOperation(TFiscalPrinter& p);
int FNDiscountTaxOperation(TFiscalPrinter& p);
int FNDiscountChargeRN(TFiscalPrinter& p);
int FNCloseCheckEx(TFiscalPrinter& p);
int FNCloseCheckEx3(TFiscalPrinter& p);
int FNCloseCheckEx4(TFiscalPrinter& p);
int FNCloseCheckMdlp(TFiscalPrinter& p);
int FNOpenCheckCorrection(TFiscalPrinter& p);
int FNBeginCorrectionReceipt(TFiscalPrinter& p);
int FNBuildCorrectionReceipt(TFiscalPrinter& p);
int FNBuildCorrectionReceipt2(TFiscalPrinter& p);
int FNBuildCorrectionReceipt3(TFiscalPrinter& p);
int FNBuildCorrectionReceipt4(TFiscalPrinter& p);

// Texts of which the register computes a message code
int MasterPayAddTextBlock(TFiscalPrinter& p);
int MasterPayCreateMac(TFiscalPrinter& p);

// One of the sums, without zeros behind it.
template <auto sum>
std::string SumAsString(TFiscalPrinter& p) {
    return Format("%s", p.*sum);
}

}  // namespace sales
}  // namespace talvex
