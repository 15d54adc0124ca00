// Receipts that 1C:Enterprise makes call by call, what the receipts of all standards are opened and
// closed with, and cash that is put into the drawer or taken out of it.
#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>

#include "fiscaldata/Positions1C.h"
#include "fiscaldata/Positions1C3.h"
#include "onec/device/Device1C.h"
#include "onec/device/FiscalDocument.h"
#include "onec/device/PrintGuard.h"

namespace talvex::receipts {

// The numbers are those of the document and the shift that are now in progress.
void OpenCheck(TDevice1C& device, bool IsFiscalCheck, bool IsReturnCheck, bool CancelOpenedCheck,
               int& CheckNumber, int& SessionNumber);

// By the rate of the tax in percent, or by the register's tax groups. A sum that differs from price
// times quantity becomes a discount or a charge.
void PrintFiscalString(TDevice1C& device, std::string_view Name, double Quantity, double Price,
                       double Amount, int Department, float Tax);
void PrintFiscalString2(TDevice1C& device, std::string_view Name, double Quantity, double Price,
                        double Amount, int Department, int Tax1, int Tax2, int Tax3, int Tax4);

// The discount is a percentage. Answers with a failure only when the receipt is still open.
void CloseCheck(TDevice1C& device, double Cash, double PayByCard, double PayByCredit,
                double PayType4, double DiscountOnCheck);

void CancelCheck(TDevice1C& device);

// A document that is only text. What was left open is cancelled.
void OpenText(TDevice1C& device, bool withHeader);
void CloseText(TDevice1C& device, bool withFooter);
// The same around `lines`. One that fails on the way is cancelled: left open, it would keep cash
// and reports from the register.
void MakeText(TDevice1C& device, bool withHeader, bool withFooter, FunctionRef<void()> lines);

// Receipts that 1C hands over whole. They are closed under the port lock of the caller, who has
// begun the document before he opened it:
//
//     FiscalDocument receipt(device, {{fiscal::Receipt, fiscal::StrictForm}}, "ProcessCheck", xml);
//     if (!receipt.Exists()) ...
void OpenCheckFN(TDevice1C& device, std::string_view CashierName, int RecType,
                 bool CancelOpenedCheck, int& CheckNumber, int& SessionNumber, bool Correction);
void CloseCheckFN(TDevice1C& device, const TPositions1C& positions, FiscalDocument& receipt);
void CloseCheckFN22(TDevice1C& device, const TPositions1C& positions, FiscalDocument& receipt);

// With the taxes' own sums, one for each of the register's tax groups; all zero where the register
// computes them.
void CloseCheckFN32(TDevice1C& device, const standard3::TPositions1C3& positions,
                    const std::array<Currency, 12>& taxes, FiscalDocument& receipt);

// A negative sum is taken out.
void CashInOutcome(TDevice1C& device, double Amount);
void CashInOutcome22(TDevice1C& device, std::string_view InputParameters, double Amount);
// The same by what a standard's own document says. The package is all that 1C handed over.
void MoveCash(TDevice1C& device, double Amount, std::string_view cashierName,
              std::string_view package, Paper paper = Paper::AsSet);

// The main object's sums, from the first one on.
void SetSums(const TMainObject& driver, std::span<const Currency> sums);

bool IsSessionOpened(TDevice1C& device);
void CheckReceiptClosed(TDevice1C& device);  // raises when one is open, whoever opened it
void CheckFiscal(const TDevice1C& device);   // raises unless a fiscal one was opened here

// The register may have lost the receipt, with its power or to another program, and have silently
// begun another one with the next line. So the lines are counted, and the last of these gives the
// register's subtotal, if it tells any. When that is another one, it raises, and the receipt is
// cancelled.
void AddLine(TDevice1C& device, Currency sum, HRESULT (ITalvex::*operation)(LONG*));
void CheckFirstLine(TDevice1C& device);  // right ahead of it: what was lost by then has no sum
std::optional<Currency> CheckOwnReceipt(TDevice1C& device);

}  // namespace talvex::receipts
