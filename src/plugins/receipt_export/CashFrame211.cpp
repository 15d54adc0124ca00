// The frames of CashControl 2.11. The driver sends only some of them.

#include "plugins/receipt_export/CashFrames.h"

namespace talvex {

namespace {

using R = TCashFieldsRec;

// Shared by 2000, 2001, 2016 and 2017. A change to such a list changes each event that uses it.
constexpr EventFields document = {&R::DocumentType,   &R::DocumentID,  &R::FODocumentNumber,
                                  &R::FiscalDeviceID, &R::ShiftNumber, &R::ExtraInfo};
// For five events on goods. Unlike 2002 it has neither GoodsPrice nor InputKind, so GoodsQuant is
// the eighth field here and the ninth there.
constexpr EventFields item = {&R::DocumentType, &R::DocumentID,       &R::FODocumentNumber,
                              &R::GoodsPosID,   &R::BarCode,          &R::GoodsItem,
                              &R::GoodsName,    &R::GoodsQuant,       &R::GoodsAmount,
                              &R::CurrencyCode, &R::Amount,           &R::CardType,
                              &R::CardNumber,   &R::GoodsPosDiscount, &R::DiscountAmount};
// For 2018 and 2022. 2015 is written out in the table because it goes without CurrencyCode.
constexpr EventFields total = {&R::DocumentType, &R::DocumentID, &R::FODocumentNumber,
                               &R::CurrencyCode, &R::Amount,     &R::DiscountAmount};
// The fields of total, with the card's type and number put in before DiscountAmount, which stays
// last.
constexpr EventFields discount = {&R::DocumentType, &R::DocumentID,    &R::FODocumentNumber,
                                  &R::CurrencyCode, &R::Amount,        &R::CardType,
                                  &R::CardNumber,   &R::DiscountAmount};
// The tax on one item, for 2032 and 2036. It has the price that item lacks, and GoodsQuant passes
// through AsAmount only here, so the same value may look different in the two lists.
constexpr EventFields itemTax = {&R::DocumentType, &R::DocumentID, &R::FODocumentNumber,
                                 &R::GoodsPosID,   &R::BarCode,    &R::GoodsItem,
                                 &R::GoodsName,    &R::GoodsPrice, AsAmount{&R::GoodsQuant},
                                 &R::GoodsAmount,  &R::Tax,        &R::TaxDescription,
                                 &R::CurrencyCode, &R::Amount};
// The tax on the whole document, for 2033 and 2037: itemTax without the fields for goods.
constexpr EventFields documentTax = {&R::DocumentType, &R::DocumentID,     &R::FODocumentNumber,
                                     &R::Tax,          &R::TaxDescription, &R::CurrencyCode,
                                     &R::Amount};
// For 3001 and 3002, which differ in their event number alone.
constexpr EventFields cash = {&R::DocumentType,   &R::DocumentID,      &R::FODocumentNumber,
                              &R::FiscalDeviceID, &R::FiscalDocNumber, &R::CashRegisterMode,
                              &R::CurrencyCode,   &R::CashAmount};

// Events with the same layout share a list from above, and the others spell theirs out. As in
// 1.31, order is all that tells the fields apart, but DocumentID and FODocumentNumber stand where
// that version has DocumentNumber, and no field is wrapped in Quoted. 2026 is the exception among
// the document events: ShiftNumber comes before DocumentID. 2025 ends in a bare Always{}, which
// keeps a fifth place. 9001 gives its whole frame, marked false, and leaves out the three cashier
// fields of the header.
constexpr CashEvent events[] = {
    {1001, {}},
    {1003, {}},
    {1005, {&R::FiscalDeviceID}},
    {1006, {&R::ShiftNumber}},
    {1007, {&R::ShiftNumber}},
    {2000, document},
    {2001, document},
    {2002,
     {&R::DocumentType, &R::DocumentID, &R::FODocumentNumber, &R::GoodsPosID, &R::BarCode,
      &R::GoodsItem, &R::GoodsName, &R::GoodsPrice, &R::GoodsQuant, &R::GoodsAmount,
      &R::CurrencyCode, &R::Amount, &R::InputKind, &R::CardType, &R::CardNumber,
      &R::GoodsPosDiscount, &R::DiscountAmount}},
    {2003, item},
    {2006, item},
    {2009, item},
    {2012, item},
    {2015,
     {&R::DocumentType, &R::DocumentID, &R::FODocumentNumber, &R::Amount, &R::DiscountAmount}},
    {2016, document},
    {2017, document},
    {2018, total},
    {2022, total},
    {2024,
     {&R::DocumentType, &R::DocumentID, &R::FODocumentNumber, &R::CurrencyCode, &R::Amount,
      &R::DiscountAmount, &R::PayType, &R::CardType, &R::CardNumber, &R::CardSystemName,
      &R::OperationType, &R::ContragentName, &R::CreditNumber, &R::Payment}},
    {2025,
     {&R::DocumentType, &R::DocumentID, &R::FODocumentNumber, &R::CashRegisterMode, Always{}}},
    {2026,
     {&R::DocumentType, &R::ShiftNumber, &R::DocumentID, &R::FODocumentNumber, &R::FiscalDeviceID,
      &R::FiscalDocNumber, &R::CashRegisterMode}},
    {2027, discount},
    {2031,
     {&R::DocumentType, &R::DocumentID, &R::FODocumentNumber, &R::CurrencyCode, &R::Amount,
      &R::DiscountAmount, &R::Payback}},
    {2032, itemTax},
    {2033, documentTax},
    {2034, item},
    {2035, discount},
    {2036, itemTax},
    {2037, documentTax},
    {3000, {&R::DocumentType, &R::DocumentID, &R::FODocumentNumber, &R::FiscalDeviceID}},
    {3001, cash},
    {3002, cash},
    {4040,
     {&R::DocumentType,    &R::DocumentID,        &R::FODocumentNumber, &R::FiscalDeviceID,
      &R::FiscalDocNumber, &R::CashRegisterMode,  &R::CurrencyCode,     &R::SaleAmount,
      &R::ReturnAmount,    &R::CashReinforcement, &R::CashCollect,      &R::DocsDrawUp,
      &R::IncludingBills,  &R::SaleCount,         &R::ReturnCount,      &R::CashReinforcementCnt,
      &R::CashCollectCnt,  &R::CashBoxAmount,     &R::AllSaleAmount,    &R::AllReturn}},
    {5000,
     {&R::DocumentType, &R::DocumentID, &R::FODocumentNumber, &R::InputKind, &R::CardType,
      &R::CardNumber, &R::CardHolderName, &R::CardSystemName, &R::OperationType}},
    {7000, {&R::Activity}},
    {9000, {&R::FreeFieldLen, &R::FreeField}},
    {9001,
     {Always{"#CREP"}, Always{"211"}, EventID{}, Always{"\"KELMOR\""}, &R::ModelID,
      &R::RetailerName, &R::CashRegisterID, &R::ECRDateTime, &R::Text},
     false},
    {9002, {&R::Action, &R::Description, &R::FormName}},
};

}  // namespace

// The constant "211" behind "#CREP" moves EventID to the third place, so idAt is 2 where 1.31 has
// 1. The beginning that 9001 lists for itself has EventID in the same place, and the two must stay
// alike up to there. constinit has the table ready before any code runs, so no other static object
// can find it unfilled.
constinit const CashFrames TCashFrame211 = {
    .header = {Always{"#CREP"}, Always{"211"}, EventID{}, Always{"\"KELMOR\""}, &R::ModelID,
               &R::RetailerName, &R::CashRegisterID, &R::ECRDateTime, &R::CashierID,
               &R::CashierName, &R::CashierType},
    .events = events,
    .idAt = 2,
};

}  // namespace talvex
