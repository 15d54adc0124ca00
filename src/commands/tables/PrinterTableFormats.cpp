#include "commands/tables/PrinterTableFormats.h"

#include <fmt/format.h>

#include <array>
#include <optional>
#include <set>

#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/IniFile.h"
#include "foundation/Log.h"
#include "foundation/Text.h"
#include "foundation/TextLines.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

void forgetCells(TPrinterTables& tables) {
    for (TPrinterTable& table : tables.Items) {
        table.Fields.Items.clear();
        table.Selected = false;
    }
}

void addCell(TPrinterTables& tables, TFieldRec description, std::string_view value) {
    TPrinterTable* table = tables.ItemByNumber(description.Table);
    if (!table) return;
    table->Selected = true;
    table->Fields.Add(std::move(description)).Value = value;
}

std::optional<std::int32_t> readNumber(std::string_view text) {
    const auto number = textToInteger(text);
    if (!number || *number != static_cast<std::int32_t>(*number)) return std::nullopt;
    return static_cast<std::int32_t>(*number);
}

bool isQuote(char character) { return character == '\'' || character == '"'; }

std::string_view withoutQuotes(std::string_view item) {
    const bool quoted = item.size() > 1 && isQuote(item.front()) && isQuote(item.back());
    return quoted ? item.substr(1, item.size() - 2) : item;
}

// The first comma outside of quotes, or the end of the text; nothing when a quote stays open.
std::optional<std::size_t> endOfItem(std::string_view text) {
    bool quoted = false;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (isQuote(text[i])) quoted = !quoted;
        if (text[i] == ',' && !quoted) return i;
    }
    return quoted ? std::nullopt : std::optional(text.size());
}

enum Item { Table, Row, Number, Size, Type, Least, Most, Name, Value, ItemCount };
using Items = std::array<std::string_view, ItemCount>;

// Name and value as this driver writes them: between apostrophes, and whatever quotes and commas
// they hold are left as they are.
bool takeOwnTexts(std::string_view rest, Items& items) {
    const std::size_t middle = rest.find("','", 1);
    if (!rest.starts_with('\'') || !rest.ends_with('\'')) return false;
    if (middle == rest.npos || middle + 4 > rest.size()) return false;
    items[Name] = rest.substr(1, middle - 1);
    items[Value] = rest.substr(middle + 3, rest.size() - middle - 4);
    return true;
}

// Nothing for a line that is no cell.
std::optional<Items> itemsOf(std::string_view line) {
    Items items;
    for (int i = Table; i < ItemCount; ++i) {
        if (i == Name && takeOwnTexts(line, items)) return items;
        const auto end = endOfItem(line);
        const bool isLast = end == line.size();
        if (!end || isLast != (i == Value)) return std::nullopt;
        items[i] = withoutQuotes(line.substr(0, *end));
        if (!isLast) line.remove_prefix(*end + 1);
    }
    return items;
}

std::optional<TFieldRec> descriptionIn(const Items& items) {
    std::array<std::int32_t, Least> numbers;
    for (int i = Table; i < Least; ++i) {
        const auto number = readNumber(items[i]);
        if (!number) return std::nullopt;
        numbers[i] = *number;
    }
    const auto least = textToInteger(items[Least]), most = textToInteger(items[Most]);
    if (!least || !most) return std::nullopt;
    return TFieldRec{numbers[Table], numbers[Row],  numbers[Number], std::string(items[Name]),
                     numbers[Size],  numbers[Type], *least,          *most};
}

constexpr std::string_view headerMark = "///", commentMark = "//";
constexpr std::string_view columns =
    "// Номер таблицы,Ряд,Поле,Размер поля,Тип поля,Мин. значение, Макс.значение, "
    "Название,Значение";

}  // namespace

std::string TCsvPrinterTableFormat::FilterString() const {
    return GetRes("Файлы таблиц (*.csv)|*.csv|");
}

void TCsvPrinterTableFormat::SaveToFile(const Path& file, const TPrinterTables& tables) const {
    TextLines text;
    for (const std::string& line : tables.Header) text.lines.push_back("/// " + line);
    for (const TPrinterTable& table : tables.Items) {
        if (!table.Selected) continue;
        text.lines.push_back(fmt::format("// Таблица {}, {}", table.Number, table.Name));
        text.lines.emplace_back(columns);
        for (const TField& field : table.Fields.Items)
            text.lines.push_back(fmt::format(
                "{},{},{},{},{},{},{},'{}','{}'", field.Table, field.Row, field.Number, field.Size,
                field.FieldType, field.MinValue, field.MaxValue, trim(field.Name), field.Value));
    }
    if (file.has_parent_path()) std::filesystem::create_directories(file.parent_path());
    WriteTextLines(file, text);
}

void TCsvPrinterTableFormat::LoadFromFile(const Path& file, TPrinterTables& tables) const {
    if (!std::filesystem::exists(file)) return;
    const TextLines text = ReadTextLines(file);
    forgetCells(tables);
    tables.Header.clear();
    tables.UnreadLine.clear();
    for (const std::string& whole : text.lines) {
        const std::string_view line = trim(whole);
        if (line.starts_with(headerMark))
            tables.Header.emplace_back(middle(line, headerMark.size() + 1));
        if (line.starts_with(commentMark)) continue;
        const auto items = itemsOf(line);
        if (auto description = items ? descriptionIn(*items) : std::nullopt) {
            addCell(tables, std::move(*description), (*items)[Value]);
        } else {
            const bool secret =
                readNumber(withoutQuotes(GetString(line, 0, ","))) == table::Passwords;
            const std::string_view shown = secret ? "***" : line;
            Logger().Write(LogLevel::Debug, fmt::format("error reading field from csv: {}", shown));
            if (tables.UnreadLine.empty()) tables.UnreadLine = shown;
        }
    }
}

std::string TIniPrinterTableFormat::FilterString() const {
    return GetRes("Файлы таблиц (*.txt)|*.txt|");
}

void TIniPrinterTableFormat::SaveToFile(const Path& file, const TPrinterTables& tables) const {
    if (!tables.HasSelected()) {
        std::filesystem::remove(file);
        return;
    }
    TextLines text;
    TextLines structure = {{"[Структура]"}};
    for (const TPrinterTable& table : tables.Items) {
        if (!table.Selected) continue;
        if (!table.Fields.Items.empty()) text.lines.push_back(fmt::format("[{}]", table.Number));
        structure.lines.push_back(fmt::format("{:04}={}", table.Number, table.Name));
        std::set<std::int32_t> described;  // rows share a field's description
        for (const TField& field : table.Fields.Items) {
            const std::string_view quote = field.IsString() ? "\"" : "";
            text.lines.push_back(fmt::format("{:04}.{:04}={}{}{}", field.Row, field.Number, quote,
                                             field.Value, quote));
            if (!described.insert(field.Number).second) continue;
            const std::string start =
                fmt::format("{:04}.{:04}=\"{}\"", field.Table, field.Number, field.Name);
            structure.lines.push_back(field.IsString()
                                          ? fmt::format("{}.1.{}", start, field.Size)
                                          : fmt::format("{}.0.{}.{}.{}", start, field.Size,
                                                        field.MinValue, field.MaxValue));
        }
    }
    text.lines.insert(text.lines.end(), structure.lines.begin(), structure.lines.end());
    WriteTextLines(file, text);
}

void TIniPrinterTableFormat::LoadFromFile(const Path& file, TPrinterTables& tables) const {
    if (!std::filesystem::exists(file)) return;
    const IniFile ini = IniFile::Load(file);
    forgetCells(tables);
    for (const IniFile::Section& section : ini.Sections()) {
        const auto table = readNumber(section.name);
        if (!table) continue;
        for (const IniFile::Entry& entry : section.entries) {
            const auto row = readNumber(left(entry.key, 4));
            const auto number = readNumber(middle(entry.key, 5, 4));
            if (row && number)
                addCell(tables, {.Table = *table, .Row = *row, .Number = *number}, entry.Text());
        }
    }
}

TPrinterTableFormats::TPrinterTableFormats() {
    formats_.push_back(std::make_unique<TCsvPrinterTableFormat>());
    formats_.push_back(std::make_unique<TIniPrinterTableFormat>());
}

const TPrinterTableFormat& TPrinterTableFormats::Item(int index) const {
    if (index < 0 || index >= Count())
        RaiseError(result::OtherFailure, GetRes("Неверный индекс формата файла"));
    return *formats_[index];
}

}  // namespace talvex
