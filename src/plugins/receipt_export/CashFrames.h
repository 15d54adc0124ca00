// What the frames of CashControl say, in both versions of its protocol: which event has which
// fields is data.
#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>
#include <variant>

#include <talvex/automation.h>

#include "foundation/Currency.h"
#include "plugins/Quantity.h"

namespace talvex {

struct TMoment {
    DATE date = 0;
};

// All that any frame can say. What the driver does not know of keeps its value from here.
struct TCashFieldsRec {
    std::string ModelID, RetailerName, CashRegisterID;
    TMoment ECRDateTime;
    int CashierID = 0;
    std::string CashierName;
    int CashierType = 1;
    int ErrorCode = 0;

    std::string DocumentType, DocumentNumber, DocumentID, FODocumentNumber, FiscalDeviceID;
    int ShiftNumber = 0, FiscalDocNumber = 0, CashRegisterMode = 1;
    std::string ExtraInfo;

    int GoodsPosID = -1;
    std::string BarCode, GoodsItem, GoodsName;
    Currency GoodsPrice;
    TQuantity GoodsQuant;
    Currency GoodsAmount, GoodsPosDiscount;

    int CurrencyCode = 810;
    Currency Amount, DiscountAmount;
    int PayType = 0;
    Currency Payment, Payback;
    Currency CashAmount;  // put in or taken out
    int InputKind = 0, CardType = 0, OperationType = 0;
    std::string CardNumber, CardHolderName, CardSystemName, ContragentName, CreditNumber;
    Currency Tax;
    std::string TaxDescription;

    int TextLength = 0;  // characters
    std::string Text;
    int FreeFieldLen = 0, Activity = 0;
    std::string FreeField, Action, Description, FormName;

    Currency SaleAmount, ReturnAmount, CashReinforcement, CashCollect;
    int DocsDrawUp = 0, IncludingBills = 0, SaleCount = 0, ReturnCount = 0;
    int CashReinforcementCnt = 0, CashCollectCnt = 0;
    Currency CashBoxAmount, AllSaleAmount, AllReturn;
};

// A field's type says how it is written: amounts with two decimals, quantities with three, moments
// as DDMMYYYYhhmmss.
struct Quoted {
    std::string TCashFieldsRec::*field;
};
struct AsAmount {  // a quantity with two decimals
    TQuantity TCashFieldsRec::*field;
};
struct Always {  // the same text in every frame
    std::string_view text;
};
struct EventID {};
using FrameField = std::variant<std::monostate, Always, EventID, std::string TCashFieldsRec::*,
                                Quoted, int TCashFieldsRec::*, Currency TCashFieldsRec::*,
                                TQuantity TCashFieldsRec::*, AsAmount, TMoment TCashFieldsRec::*>;

template <std::size_t count>
using FrameFields = std::array<FrameField, count>;  // up to the first that is nothing

using EventFields = FrameFields<20>;

struct CashEvent {
    int id;
    EventFields fields;  // behind them all events have the result code
    bool hasHeader = true;
};

struct CashFrames {
    FrameFields<11> header;
    std::span<const CashEvent> events;
    int idAt;  // the field with the event's number
};

extern const CashFrames TCashFrame_1_31, TCashFrame211;

// Raises an exception for an event that the version does not have.
std::string ParamsToFrame(const CashFrames& frames, int eventID, const TCashFieldsRec& params);

// The reverse. It also raises one for a frame that is damaged or cut short.
int FrameToParams(const CashFrames& frames, std::string_view frame, TCashFieldsRec& params);

}  // namespace talvex
