// What the fields of answer layouts are made of: {offset, width, number<&TFiscalPrinter::Tax1>}.
// A setter of the driver object may stand in place of a field.
#pragma once

#include <functional>
#include <type_traits>

#include "commands/Answer.h"
#include "commands/FiscalPrinter.h"
#include "foundation/ECRDate.h"

namespace talvex {

template <auto member, class Value>
void assign(TFiscalPrinter& printer, const Value& value) {
    if constexpr (std::is_member_object_pointer_v<decltype(member)>) {
        auto& field = printer.*member;
        field = static_cast<std::remove_reference_t<decltype(field)>>(value);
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

// Two characters: "1.5" for the bytes '1' and '5'.
template <auto member>
void version(TFiscalPrinter& printer, ByteView bytes) {
    assign<member>(printer,
                   std::string{static_cast<char>(bytes[0]), '.', static_cast<char>(bytes[1])});
}

}  // namespace talvex
