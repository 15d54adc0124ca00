// Reading and writing the register's settings, which lie in numbered tables of rows and fields.

#include <charconv>
#include <limits>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

// The number that a text begins with, decimal or hexadecimal, 0 for none. Nothing when it is too
// long for 64 bits.
std::optional<std::int64_t> leadingNumber(std::string_view text) {
    // from_chars takes neither a base prefix nor, for an unsigned type, a minus sign, so both are
    // cut off by hand, the sign first: `-0x10` gives -16. What follows the digits is ignored: `12
    // abc` gives 12.
    text = trim(text);
    const bool negative = text.starts_with('-');
    if (negative || text.starts_with('+')) text.remove_prefix(1);
    int base = 10;
    for (const std::string_view prefix : {"0x", "0X", "$", "x", "X"}) {
        if (!text.starts_with(prefix)) continue;
        text.remove_prefix(prefix.size());
        base = 16;
        break;
    }
    std::uint64_t number = 0;
    const auto parsed = std::from_chars(text.data(), text.data() + text.size(), number, base);
    constexpr std::uint64_t most = std::numeric_limits<std::int64_t>::max();
    // A decimal has to fit a signed number: `negative` adds 1 to the bound, so 9223372036854775808
    // passes only with a minus. Hexadecimal may use all 64 bits, and 0xFFFFFFFFFFFFFFFF comes out
    // as -1.
    if (parsed.ec == std::errc::result_out_of_range || (base == 10 && number > most + negative))
        return std::nullopt;
    // Negated while unsigned, because the smallest signed number has no positive counterpart.
    return static_cast<std::int64_t>(negative ? 0 - number : number);
}

// The number as the register will read the field. Hosts and files know signed numbers of 32 and 64
// bits, so the upper half of a field of that size comes as a negative one.
std::optional<std::uint64_t> fieldNumber(std::int64_t value, int size) {
    // In a field of four bytes -1 becomes 4294967295. Apart from sizes 4 and 8, a negative number
    // is refused.
    if (value < 0 && size == 4 && value >= std::numeric_limits<std::int32_t>::min())
        return static_cast<std::uint32_t>(value);
    if (value < 0 && size != 8) return std::nullopt;
    const auto number = static_cast<std::uint64_t>(value);
    // Two bytes take 65535, while 65536 >> 16 leaves 1 and is refused. Size 8 is left out because
    // a shift by 64 bits is undefined.
    if (size < 8 && number >> 8 * size != 0) return std::nullopt;
    return number;
}

// The properties show 32 bits of a range. What the host has not changed stands for the whole value.
std::uint64_t limitOf(std::int32_t property, std::uint64_t known) {
    // A known limit of 4294967295 shows as -1 in the property, and while it still reads -1 the
    // full value counts. If the host sets it to 100, the limit is 100.
    return property == static_cast<std::int32_t>(known) ? known
                                                        : static_cast<std::uint32_t>(property);
}

}  // namespace

int TFiscalPrinter::GetTableStruct() { return Send(Cmd(0x2D).Password().Byte(TableNumber)); }

int TFiscalPrinter::GetFieldStruct() {
    return Send(Cmd(0x2E).Password().Byte(TableNumber).Byte(FieldNumber));
}

// A description already in the cache costs no exchange with the register. The result is cleared
// first, so that a hit does not leave the code of an earlier command standing.
int TFiscalPrinter::ReadFieldStruct() {
    ClearResult();
    const TFieldStruct* field = FindCachedField(TableNumber, FieldNumber);
    if (!field) return GetFieldStruct();
    logger_.Debug(
        "ReadFieldStruct. Cached struct found T={}, F={}, N={}, S={}, Min={}, Max={}, T={}",
        field->TableNumber, field->FieldNumber, field->FieldName, field->FieldSize, field->MinValue,
        field->MaxValue, BoolToStr(field->FieldType));
    ShowFieldStruct(*field);
    return result::Success;
}

// Null when the field has not been described yet. The pointer leads into known_.fields itself, so
// it must not be kept across a call that may erase the entry, as WriteTableInt does.
const TFieldStruct* TFiscalPrinter::FindCachedField(int table, int field) const {
    const auto found = known_.fields.find({table, field});
    return found == known_.fields.end() ? nullptr : &found->second;
}

void TFiscalPrinter::AddCachedFieldStruct(const TFieldStruct& field) {
    logger_.Debug("Struct Cached: {}, {} {}, min= {}, max={}, size={}, type={}", field.TableNumber,
                  field.FieldNumber, field.FieldName, field.MinValue, field.MaxValue,
                  field.FieldSize, BoolToStr(field.FieldType));
    known_.fields.insert_or_assign({field.TableNumber, field.FieldNumber}, field);
}

// The whole limits and their 32-bit views have to be set together: limitOf takes any difference
// between the two for a change made by the host.
void TFiscalPrinter::ShowFieldStruct(const TFieldStruct& field) {
    FieldName = field.FieldName;
    FieldType = field.FieldType;
    FieldSize = field.FieldSize;
    fieldMin_ = field.MinValue;
    fieldMax_ = field.MaxValue;
    MINValueOfField = static_cast<std::int32_t>(fieldMin_);
    MAXValueOfField = static_cast<std::int32_t>(fieldMax_);
}

int TFiscalPrinter::ReadTable() {
    if (const int code = ReadFieldStruct()) return code;
    logger_.Debug("ReadTable T={}, R={}, F={}", TableNumber, RowNumber, FieldNumber);
    return ReadTable2();
}

int TFiscalPrinter::ReadTable2() {
    Command command = Cmd(0x1F).Password();
    command.Byte(TableNumber).Word(RowNumber).Byte(FieldNumber);
    // Only a number needs a valid size for reading; a text field is asked for whatever FieldSize
    // says.
    if (!FieldType && !hasFieldSize()) command.Fail(InvalidProperty("FieldSize"));
    return Send(command);
}

// Saves the question for the field's description by declaring the field a number of one byte.
// FieldSize and FieldType stay that way afterwards, and the table number goes out as given,
// without CorrectTableNumber.
int TFiscalPrinter::ReadTableByte(int table, int row, int field) {
    FieldSize = 1;
    FieldType = false;
    return Send(Cmd(0x1F).Password().Number(table, 1).Number(row, 2).Number(field, 1));
}

// The description comes first because WriteTable2 encodes the value by FieldType, FieldSize and
// the limits. A cached one replaces what the host has put into these properties; to write with its
// own, the host has to call WriteTable2.
int TFiscalPrinter::WriteTable() {
    if (const int code = ReadFieldStruct()) return code;
    // The properties do not log the value: a host may choose the table of passwords after it.
    logger_.Debug("WriteTable T={}, R={}, F={}, V={}", TableNumber, RowNumber, FieldNumber,
                  TableNumber == table::Passwords ? "***" : ValueOfFieldString);
    return WriteTable2();
}

int TFiscalPrinter::WriteTable2() {
    Command command = Cmd(0x1E).Password();
    command.Byte(TableNumber).Word(RowNumber).Byte(FieldNumber);
    addFieldValue(command);
    const int code = Send(command);
    // From now on the register expects the administrator's new password, also of the driver itself.
    const bool isPassword = TableNumber == table::Passwords && RowNumber == 30 && FieldNumber == 1;
    // After a failed write the old password has to stay in use, as the register still expects it.
    if (code == result::Success && isPassword) {
        SysAdminPassword = static_cast<std::int32_t>(GetValueOfFieldInteger64());
        Set_Password(SysAdminPassword);
    }
    return code;
}

bool TFiscalPrinter::hasFieldSize() const {
    return FieldSize >= 1 && FieldSize <= (FieldType ? 255 : 8);
}

// Text goes out as it is, in FieldSize bytes. A number is parsed, brought into the unsigned form
// of the field and only then compared with the limits, so -1 in four bytes passes only if the
// upper limit reaches 4294967295.
void TFiscalPrinter::addFieldValue(Command& command) const {
    if (!hasFieldSize()) {
        command.Fail(InvalidProperty("FieldSize"));
        return;
    }
    if (FieldType) {
        command.Text(ValueOfFieldString, FieldSize);
        return;
    }
    const std::uint64_t least = limitOf(MINValueOfField, fieldMin_);
    const std::uint64_t most = limitOf(MAXValueOfField, fieldMax_);
    const auto value = leadingNumber(ValueOfFieldString);
    const auto number = value ? fieldNumber(*value, FieldSize) : std::nullopt;
    if (number && *number >= least && *number <= most) {
        command.Number(static_cast<std::int64_t>(*number), FieldSize);
        return;
    }
    const std::string shown = TableNumber == table::Passwords ? "***"
                              : value                         ? std::to_string(*value)
                                                              : ValueOfFieldString;
    command.Fail(
        {result::InvalidProperty,
         Format("%s (%s).\r\n%s %s..%s.", GetRes(text::InvalidFieldValue), shown,
                GetRes(text::AllowedValues), std::to_string(least), std::to_string(most))});
}

std::int64_t TFiscalPrinter::GetValueOfFieldInteger64() const {
    return leadingNumber(ValueOfFieldString).value_or(0);
}

// Keeps the low 32 bits: `4294967295` reads as -1, which fieldNumber turns back into 4294967295
// when it is written to a field of four bytes.
std::int32_t TFiscalPrinter::Get_ValueOfFieldInteger() const {
    return static_cast<std::int32_t>(GetValueOfFieldInteger64());
}

void TFiscalPrinter::Set_ValueOfFieldInteger(std::int32_t value) {
    ValueOfFieldString = std::to_string(value);
}

int TFiscalPrinter::CorrectTableNumber(int table) {
    if (table == table::Storage) return GetPrinterModel().GetFSTableNumber();
    if (table == table::Operator) return GetPrinterModel().GetOFDTableNumber();
    return table;
}

// Covers what ReadTable and WriteTable overwrite when the driver uses them for itself. fieldMin_
// and fieldMax_ belong in the list with their 32-bit views, or limitOf would compare values of two
// different fields. As the return type is deduced, the definition has to stand before its callers.
auto TFiscalPrinter::keepTableProperties() {
    return Kept(TableNumber, RowNumber, FieldNumber, ValueOfFieldString, FieldName, FieldType,
                FieldSize, MINValueOfField, MAXValueOfField, fieldMin_, fieldMax_);
}

std::string TFiscalPrinter::ReadTableStr(int table, int row, int field) {
    const auto kept = keepTableProperties();
    TableNumber = CorrectTableNumber(table), RowNumber = row, FieldNumber = field;
    Check(ReadTable());
    return ValueOfFieldString;
}

std::int64_t TFiscalPrinter::ReadTableInt(int table, int row, int field) {
    return leadingNumber(ReadTableStr(table, row, field)).value_or(0);
}

// No row is needed, since descriptions are filed by table and field alone. The dereference counts
// on a successful ReadFieldStruct having left the entry in the cache. The caller gets a copy,
// which outlasts the entry.
TFieldStruct TFiscalPrinter::describeField(int table, int field) {
    const auto kept = keepTableProperties();
    TableNumber = CorrectTableNumber(table), FieldNumber = field;
    Check(ReadFieldStruct());
    return *FindCachedField(TableNumber, FieldNumber);
}

void TFiscalPrinter::WriteTableStr(int table, int row, int field, const std::string& value) {
    Check(writeCell(CorrectTableNumber(table), row, field, value));
}

int TFiscalPrinter::writeCell(int table, int row, int field, const std::string& value) {
    const auto kept = keepTableProperties();
    TableNumber = table, RowNumber = row, FieldNumber = field;
    ValueOfFieldString = value;
    return WriteTable();
}

// The register decides what becomes of a number, so it is asked for the field's type each time.
void TFiscalPrinter::WriteTableInt(int table, int row, int field, std::int64_t value) {
    // The entry is filed under the corrected number, so that is the one to erase. WriteTable then
    // misses the cache and has to ask.
    known_.fields.erase({CorrectTableNumber(table), field});
    WriteTableStr(table, row, field, std::to_string(value));
}

}  // namespace talvex
