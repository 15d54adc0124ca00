// The frames of CashControl 1.31.

#include "plugins/receipt_export/CashFrames.h"

namespace talvex {

namespace {

using R = TCashFieldsRec;

// Each entry has an event's number and the fields that follow the header. Fields have no names in
// the frame, so their order is their meaning: a bare Always{} holds a place that has no value
// here, and removing one would shift all behind it. So 2006 has fifteen places like 2002, with the
// ninth, GoodsAmount, left out. 9001 lists its own beginning, without the cashier, and is marked
// false.
constexpr CashEvent events[] = {
    {1001, {}},
    {1003, {}},
    {2000, {&R::DocumentType, &R::DocumentNumber, Always{}}},
    {2001, {&R::DocumentType, &R::DocumentNumber, Quoted{&R::Text}}},
    {2002,
     {&R::DocumentType, &R::DocumentNumber, &R::GoodsPosID, &R::BarCode, &R::GoodsItem,
      Quoted{&R::GoodsName}, &R::GoodsPrice, &R::GoodsQuant, &R::GoodsAmount, &R::Amount, Always{},
      Always{}, Always{}, Always{}, &R::DiscountAmount}},
    {2006,
     {&R::DocumentType, &R::DocumentNumber, &R::GoodsPosID, &R::BarCode, &R::GoodsItem,
      Quoted{&R::GoodsName}, &R::GoodsPrice, &R::GoodsQuant, Always{}, &R::Amount, Always{},
      Always{}, Always{}, Always{}, &R::DiscountAmount}},
    {2015, {&R::DocumentType, &R::DocumentNumber, &R::Amount, &R::DiscountAmount}},
    {2018, {&R::DocumentType, &R::DocumentNumber, &R::Amount, &R::DiscountAmount}},
    {2022,
     {&R::DocumentType, &R::DocumentNumber, &R::CashRegisterMode, &R::Amount, &R::DiscountAmount,
      Always{}, Always{}, Always{}}},
    {2024,
     {&R::DocumentType, &R::DocumentNumber, &R::Amount, &R::DiscountAmount, &R::PayType, Always{},
      &R::CardNumber, &R::Payment, &R::Payback}},
    {2025, {&R::DocumentType, &R::DocumentNumber, &R::CashRegisterMode, Always{}, Always{}}},
    {2027,
     {&R::DocumentType, &R::DocumentNumber, &R::Amount, Always{}, Always{}, &R::DiscountAmount}},
    {3000, {&R::DocumentType, &R::DocumentNumber}},
    {3001, {&R::DocumentType, &R::DocumentNumber, &R::CashRegisterMode, &R::CashAmount}},
    {3002, {&R::DocumentType, &R::DocumentNumber, &R::CashRegisterMode, &R::CashAmount}},
    {9001,
     {Always{"#CREP"}, EventID{}, Always{"\"KELMOR\""}, &R::ModelID, Always{}, &R::CashRegisterID,
      &R::ECRDateTime, &R::TextLength, &R::Text},
     false},
};

}  // namespace

// idAt is the place of EventID counted from zero, right behind "#CREP". It must fit both this
// header and the beginning that 9001 lists for itself, so a field put in front of EventID has to
// go into both and move idAt.
constinit const CashFrames TCashFrame_1_31 = {
    .header = {Always{"#CREP"}, EventID{}, Always{"\"KELMOR\""}, &R::ModelID, &R::RetailerName,
               &R::CashRegisterID, &R::ECRDateTime, &R::CashierID, Quoted{&R::CashierName},
               &R::CashierType},
    .events = events,
    .idAt = 1,
};

}  // namespace talvex
