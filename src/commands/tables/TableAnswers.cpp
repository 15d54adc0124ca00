// The answers about the register's settings tables.

#include <fmt/format.h>

#include <algorithm>

#include "commands/AnswerFields.h"
#include "foundation/BinUtils.h"
#include "foundation/DeviceValues.h"
#include "foundation/Text.h"

namespace talvex {

namespace {

constexpr std::size_t nameSize = 40;

std::string nameIn(Printer& printer, const Answer& answer) {
    return printer.Translate(
        std::string(trimRight(printer.DeviceToStr(answer.payload.first(nameSize)))));
}

// Table and field as the command names them, behind the password.
int tableOf(const Answer& answer) { return static_cast<int>(BinToInt(answer.command, 5, 1)); }
int fieldOf(const Answer& answer) { return static_cast<int>(BinToInt(answer.command, 6, 1)); }

std::size_t fieldValueLength(const Printer& printer, ByteView) {
    return printer.FieldType ? 0 : std::max(printer.FieldSize, 0);
}

// 0x1F: the value of a field, of which the properties tell the type and the size
void fieldValue(Printer& printer, const Answer& answer) {
    constexpr std::size_t longestVarnokText = 246;
    const bool varnok = printer.KnownModel().GetCapVarnok();
    const std::size_t size = std::max(printer.FieldSize, 0);
    const char* kind = "i";
    std::string logged;
    if (printer.FieldType) {
        const std::size_t most = varnok ? longestVarnokText : size;
        const ByteView text = answer.payload.first(std::min(most, answer.payload.size()));
        printer.ValueOfFieldString = printer.DeviceToStr(text);
        kind = "s";
        if (Logger().Enabled())
            logged = fmt::format("({}) {}", printer.ValueOfFieldString, StrToHex(text));
    } else {
        logged = printer.ValueOfFieldString = std::to_string(BinToInt(answer.payload, 0, size));
    }
    if (varnok || !Logger().Enabled()) return;
    if (tableOf(answer) == table::Passwords) logged = "***";
    Logger().Write(LogLevel::Debug, fmt::format("ValueOfFieldString.{} = {}", kind, logged));
}

// 0x2D: the table's name, and how many rows and fields it has
constexpr AnswerField tableStructure[] = {
    {40, 2, number<&Printer::RowNumber>},
    {42, 1, number<&Printer::FieldNumber>},
};

void tableName(Printer& printer, const Answer& answer) {
    printer.TableName = nameIn(printer, answer);
}

// 0x2E: name, type and size of a field, then the range of a number
std::size_t fieldStructureLength(const Printer&, ByteView data) {
    const std::size_t size = data[41], widest = 8, never = std::dynamic_extent;
    if (data[40] != 0) return 42;
    return size >= 1 && size <= widest ? 42 + 2 * size : never;
}

void fieldStructure(Printer& printer, const Answer& answer) {
    const ByteView data = answer.payload;
    TFieldStruct field = {.TableNumber = tableOf(answer), .FieldNumber = fieldOf(answer)};
    field.FieldType = data[40] != 0;
    field.FieldSize = data[41];
    if (!field.FieldType) {
        const std::size_t size = data[41];
        field.MinValue = numberOf(data.subspan(42, size));
        field.MaxValue = numberOf(data.subspan(42 + size, size));
    }
    field.FieldName = nameIn(printer, answer);
    printer.AddCachedFieldStruct(field);
    printer.ShowFieldStruct(field);
}

constexpr AnswerLayout layouts[] = {
    {.first = 0x1F, .lengthOf = fieldValueLength, .special = fieldValue},
    {.first = 0x2D, .least = 43, .fields = tableStructure, .special = tableName},
    {.first = 0x2E, .least = 42, .lengthOf = fieldStructureLength, .special = fieldStructure},
};

}  // namespace

std::span<const AnswerLayout> tableAnswers() { return layouts; }

}  // namespace talvex
