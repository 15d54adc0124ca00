#include "commands/slip/Slip.h"

#include <algorithm>
#include <span>

#include "commands/FiscalPrinter.h"
#include "foundation/DriverError.h"

namespace talvex::slip {

namespace {

using P = TFiscalPrinter;

// Where and how the parts of a receipt are printed: properties of a byte each, in the order in
// which commands carry them.
using Place = std::uint8_t CopiedState::*;
using Layout = std::span<const Place>;

// Copies of the document
constexpr Place copies[] = {&P::CopyType,    &P::NumberOfCopies, &P::CopyOffset1, &P::CopyOffset2,
                            &P::CopyOffset3, &P::CopyOffset4,    &P::CopyOffset5};

// What stands above the items
constexpr Place header[] = {
    // Fonts
    &P::ClicheFont, &P::HeaderFont, &P::EKLZFont, &P::KPKFont,
    // Lines
    &P::ClicheStringNumber, &P::HeaderStringNumber, &P::EKLZStringNumber, &P::FMStringNumber,
    // Offsets
    &P::ClicheOffset, &P::HeaderOffset, &P::EKLZOffset, &P::KPKOffset, &P::FMOffset};

// An item
constexpr Place item[] = {
    // The whole of it
    &P::QuantityFormat, &P::StringQuantityInOperation,
    // Lines
    &P::TextStringNumber, &P::QuantityStringNumber, &P::SummStringNumber,
    &P::DepartmentStringNumber,
    // Fonts
    &P::TextFont, &P::QuantityFont, &P::MultiplicationFont, &P::PriceFont, &P::SummFont,
    &P::DepartmentFont,
    // Widths, in characters
    &P::TextSymbolNumber, &P::QuantitySymbolNumber, &P::PriceSymbolNumber, &P::SummSymbolNumber,
    &P::DepartmentSymbolNumber,
    // Offsets
    &P::TextOffset, &P::QuantityOffset, &P::SummOffset, &P::DepartmentOffset};

// A discount or surcharge
constexpr Place adjustment[] = {
    // The whole of it
    &P::StringQuantityInOperation,
    // Lines
    &P::TextStringNumber, &P::OperationNameStringNumber, &P::SummStringNumber,
    // Fonts
    &P::TextFont, &P::OperationNameFont, &P::SummFont,
    // Widths
    &P::TextSymbolNumber, &P::SummSymbolNumber,
    // Offsets
    &P::TextOffset, &P::OperationNameOffset, &P::SummOffset};

// Total, payments, change and taxes
constexpr Place closing[] = {
    // The whole of it
    &P::StringQuantityInOperation,
    // Lines
    &P::TotalStringNumber, &P::TextStringNumber, &P::Summ1StringNumber, &P::Summ2StringNumber,
    &P::Summ3StringNumber, &P::Summ4StringNumber, &P::ChangeStringNumber,
    &P::Tax1TurnOverStringNumber, &P::Tax2TurnOverStringNumber, &P::Tax3TurnOverStringNumber,
    &P::Tax4TurnOverStringNumber, &P::Tax1SumStringNumber, &P::Tax2SumStringNumber,
    &P::Tax3SumStringNumber, &P::Tax4SumStringNumber, &P::SubTotalStringNumber,
    &P::DiscountOnCheckStringNumber,
    // Fonts
    &P::TextFont, &P::TotalFont, &P::TotalSumFont, &P::Summ1NameFont, &P::Summ1Font,
    &P::Summ2NameFont, &P::Summ2Font, &P::Summ3NameFont, &P::Summ3Font, &P::Summ4NameFont,
    &P::Summ4Font, &P::ChangeFont, &P::ChangeSumFont, &P::Tax1NameFont, &P::Tax1TurnOverFont,
    &P::Tax1RateFont, &P::Tax1SumFont, &P::Tax2NameFont, &P::Tax2TurnOverFont, &P::Tax2RateFont,
    &P::Tax2SumFont, &P::Tax3NameFont, &P::Tax3TurnOverFont, &P::Tax3RateFont, &P::Tax3SumFont,
    &P::Tax4NameFont, &P::Tax4TurnOverFont, &P::Tax4RateFont, &P::Tax4SumFont, &P::SubTotalFont,
    &P::SubTotalSumFont, &P::DiscountOnCheckFont, &P::DiscountOnCheckSumFont,
    // Widths, in characters
    &P::TextSymbolNumber, &P::TotalSymbolNumber, &P::Summ1SymbolNumber, &P::Summ2SymbolNumber,
    &P::Summ3SymbolNumber, &P::Summ4SymbolNumber, &P::ChangeSymbolNumber, &P::Tax1NameSymbolNumber,
    &P::Tax1TurnOverSymbolNumber, &P::Tax1RateSymbolNumber, &P::Tax1SumSymbolNumber,
    &P::Tax2NameSymbolNumber, &P::Tax2TurnOverSymbolNumber, &P::Tax2RateSymbolNumber,
    &P::Tax2SumSymbolNumber, &P::Tax3NameSymbolNumber, &P::Tax3TurnOverSymbolNumber,
    &P::Tax3RateSymbolNumber, &P::Tax3SumSymbolNumber, &P::Tax4NameSymbolNumber,
    &P::Tax4TurnOverSymbolNumber, &P::Tax4RateSymbolNumber, &P::Tax4SumSymbolNumber,
    &P::SubTotalSymbolNumber, &P::DiscountOnCheckSymbolNumber, &P::DiscountOnCheckSumSymbolNumber,
    // Offsets
    &P::TextOffset, &P::TotalOffset, &P::TotalSumOffset, &P::Summ1NameOffset, &P::Summ1Offset,
    &P::Summ2NameOffset, &P::Summ2Offset, &P::Summ3NameOffset, &P::Summ3Offset, &P::Summ4NameOffset,
    &P::Summ4Offset, &P::ChangeOffset, &P::ChangeSumOffset, &P::Tax1NameOffset,
    &P::Tax1TurnOverOffset, &P::Tax1RateOffset, &P::Tax1SumOffset, &P::Tax2NameOffset,
    &P::Tax2TurnOverOffset, &P::Tax2RateOffset, &P::Tax2SumOffset, &P::Tax3NameOffset,
    &P::Tax3TurnOverOffset, &P::Tax3RateOffset, &P::Tax3SumOffset, &P::Tax4NameOffset,
    &P::Tax4TurnOverOffset, &P::Tax4RateOffset, &P::Tax4SumOffset, &P::SubTotalOffset,
    &P::SubTotalSumOffset, &P::DiscountOnCheckOffset, &P::DiscountOnCheckSumOffset};

Command& add(Command& command, const P& p, Layout layout) {
    for (const Place place : layout) command.Number(p.*place, 1);
    return command;
}

Command opening(P& p, std::uint16_t code) {
    Command command = p.Cmd(code).Password().Byte(p.CheckType);
    return add(command, p, copies);
}

int registerItem(P& p, std::uint16_t code, Layout layout) {
    Command command = p.Cmd(code).Password();
    add(command, p, layout).Byte(p.OperationBlockFirstString).Quantity().Price();
    return p.Send(command.Byte(p.Department).Taxes().PrintText());
}

int adjust(P& p, std::uint16_t code, Layout layout, bool isCharge) {
    Command command = p.Cmd(code).Password();
    add(command, p, layout).Number(isCharge, 1).Byte(p.OperationBlockFirstString);
    return p.Send(command.Money(p.Summ1).Taxes().PrintText());
}

int close(P& p, std::uint16_t code, Layout layout) {
    Command command = p.Cmd(code).Password();
    add(command, p, layout).Byte(p.OperationBlockFirstString).Summs(4);
    return p.Send(command.Percent(p.DiscountOnCheck).Taxes().PrintText());
}

Command sheet(P& p, std::uint16_t code) {
    const auto fits = [](std::int32_t size) { return size >= 0 && size <= 0xFFFF; };
    Command command = p.Cmd(code).Password();
    // Hosts know these from messages by other names than the properties have.
    if (!fits(p.SlipDocumentWidth)) command.Fail(InvalidProperty("SlipWidth"));
    if (!fits(p.SlipDocumentLength)) command.Fail(InvalidProperty("SlipLength"));
    return command.Word(p.SlipDocumentWidth).Word(p.SlipDocumentLength).Byte(p.PrintingAlignment);
}

bool hasInterval(const P& p) {
    return p.IntervalNumber >= 1 && p.IntervalNumber <= static_cast<int>(p.Intervals.size());
}

}  // namespace

int Configure(P& p) { return p.Send(sheet(p, 0x78).Data(p.Intervals)); }
int ConfigureEvenly(P& p) { return p.Send(sheet(p, 0x7E).Byte(p.SlipEqualStringIntervals)); }

int GetInterval(P& p) {
    if (!hasInterval(p)) return p.InvalidParam("IntervalNumber");
    p.IntervalValue = p.Intervals[p.IntervalNumber - 1];
    return p.ClearResult();
}

int SetInterval(P& p) {
    if (!hasInterval(p)) return p.InvalidParam("IntervalNumber");
    if (p.IntervalValue < 0 || p.IntervalValue > 0xFF) return p.InvalidParam("IntervalValue");
    p.Intervals[p.IntervalNumber - 1] = static_cast<std::uint8_t>(p.IntervalValue);
    return p.ClearResult();
}

Bytes AllIntervals(P& p) { return {p.Intervals.begin(), p.Intervals.end()}; }

void SetAllIntervals(P& p, const Bytes& value) {
    std::copy_n(value.begin(), std::min(value.size(), p.Intervals.size()), p.Intervals.begin());
}

int Open(P& p) {
    Command command = opening(p, 0x70);
    return p.Send(add(command, p, header));
}
int OpenStandard(P& p) { return p.Send(opening(p, 0x71)); }

int Register(P& p) { return registerItem(p, 0x72, item); }
int RegisterStandard(P& p) { return registerItem(p, 0x73, {}); }
int Discount(P& p) { return adjust(p, 0x74, adjustment, false); }
int DiscountStandard(P& p) { return adjust(p, 0x75, {}, false); }
int Charge(P& p) { return adjust(p, 0x74, adjustment, true); }
int ChargeStandard(P& p) { return adjust(p, 0x75, {}, true); }
int Close(P& p) { return close(p, 0x76, closing); }
int CloseStandard(P& p) { return close(p, 0x77, {}); }

int FillLine(P& p) {
    Command command = p.Cmd(0x7A).Password().Byte(p.StringNumber);
    const std::size_t room = Command::Longest - command.bytes().size();
    return p.Send(command.TextUpTo(p.StringForPrinting, room));
}
int ClearLine(P& p) { return p.Send(p.Cmd(0x7B).Password().Byte(p.StringNumber)); }

int Print(P& p) {
    const bool keepsText = !p.IsClearUnfiscalInfo;
    return p.Send(p.Cmd(0x7D).Password().Number(keepsText, 1).Byte(p.InfoType));
}
int Eject(P& p) { return p.Send(p.Cmd(0x2A).Password().Byte(p.EjectDirection)); }

}  // namespace talvex::slip
