// What the fields of answer layouts are made of: {offset, width, number<&TFiscalPrinter::Tax1>}.
// A setter of the driver object may stand in place of a field.
#pragma once

#include <algorithm>
#include <functional>
#include <type_traits>

#include "commands/AnswerLayouts.h"
#include "commands/FiscalPrinter.h"
#include "foundation/BinUtils.h"
#include "foundation/CodePage.h"
#include "foundation/ECRDate.h"
#include "foundation/Text.h"

namespace talvex {

using Printer = TFiscalPrinter;

// The width of a field that takes whatever follows its offset, even nothing.
inline constexpr std::uint8_t rest = 0;

// An unsigned number as text of at least this many digits. Registers mark a number that was never
// programmed by setting all its bits: it has no text.
std::string numberText(ByteView bytes, int digits = 0);
std::string innText(const TFiscalPrinter& printer, ByteView bytes);

template <auto member, class Value>
void assign(TFiscalPrinter& printer, const Value& value) {
    if constexpr (std::is_member_object_pointer_v<decltype(member)>) {
        auto& field = printer.*member;
        using Field = std::remove_reference_t<decltype(field)>;
        if constexpr (std::is_same_v<Field, Bytes> && !std::is_same_v<Value, Bytes>) {
            field = encode(value, AnsiPage);
        } else {
            field = static_cast<Field>(value);
        }
    } else {
        std::invoke(member, printer, value);
    }
}

template <auto member>
void number(TFiscalPrinter& printer, ByteView bytes) {
    assign<member>(printer, numberOf(bytes));
}

template <auto member>
void money(TFiscalPrinter& printer, ByteView bytes) {
    assign<member>(printer, printer.FromMoneyUnits(bytes));
}

// Two decimal digits in each byte, the highest first.
template <auto member>
void bcd(TFiscalPrinter& printer, ByteView bytes) {
    assign<member>(printer, BCDStrToInt2(bytes));
}

template <auto member>
void decimalText(TFiscalPrinter& printer, ByteView bytes) {
    assign<member>(printer, std::to_string(numberOf(bytes)));
}

template <auto member>
void hexText(TFiscalPrinter& printer, ByteView bytes) {
    assign<member>(printer, StrToHex(bytes));
}

template <auto member>
void raw(TFiscalPrinter& printer, ByteView bytes) {
    assign<member>(printer, Bytes(bytes.begin(), bytes.end()));
}

// The host has not set these: a marking code is checked without them.
inline void answeredTags(TFiscalPrinter& printer, ByteView bytes) {
    printer.TLVData.assign(bytes.begin(), bytes.end());
    printer.FUsedTLVData = printer.TLVData;
}

// In the register's code page, up to a zero byte.
template <auto member>
void deviceText(TFiscalPrinter& printer, ByteView bytes) {
    assign<member>(printer, printer.DeviceToStr(bytes));
}

template <auto member>
void trimmedText(TFiscalPrinter& printer, ByteView bytes) {
    assign<member>(printer, std::string(trim(printer.DeviceToStr(bytes))));
}

// Of a last field that some registers send in part, and others with something behind it.
template <std::size_t most, void (*store)(TFiscalPrinter&, ByteView)>
void atMost(TFiscalPrinter& printer, ByteView bytes) {
    store(printer, bytes.first(std::min(most, bytes.size())));
}

// For what this answer leaves out and others of the same command tell.
template <auto member>
void empty(TFiscalPrinter& printer, ByteView) {
    auto& field = printer.*member;
    field = {};
}

// Day, month, year since 2000; the zero date for an impossible one.
template <auto member>
void date(TFiscalPrinter& printer, ByteView bytes) {
    assign<member>(printer, Str2Date(bytes, 0));
}

// Hour, minute, second.
template <auto member>
void time(TFiscalPrinter& printer, ByteView bytes) {
    assign<member>(printer, Str2Time(bytes, 0));
}

template <auto member>
void dateBCD(TFiscalPrinter& printer, ByteView bytes) {
    assign<member>(printer, Str2DateBCD(bytes, 0));
}

template <auto member>
void timeBCD(TFiscalPrinter& printer, ByteView bytes) {
    assign<member>(printer, Str2TimeBCD(bytes, 0));
}

// As the fiscal storage writes it: year since 2000, month, day. An impossible date is that of 1970,
// which hosts take as the mark of none.
template <auto member>
void storageDate(TFiscalPrinter& printer, ByteView bytes) {
    constexpr DATE none = 25569;
    const std::uint8_t dayFirst[] = {bytes[2], bytes[1], bytes[0]};
    const DATE read = Str2Date(dayFirst, 0);
    assign<member>(printer, read == 0 ? none : read);
}

// Hour and minute.
template <auto member>
void storageTime(TFiscalPrinter& printer, ByteView bytes) {
    const std::uint8_t withSeconds[] = {bytes[0], bytes[1], 0};
    assign<member>(printer, Str2Time(withSeconds, 0));
}

// Two characters: "1.5" for the bytes '1' and '5'.
template <auto member>
void version(TFiscalPrinter& printer, ByteView bytes) {
    assign<member>(printer,
                   std::string{static_cast<char>(bytes[0]), '.', static_cast<char>(bytes[1])});
}

}  // namespace talvex
