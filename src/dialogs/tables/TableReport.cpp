#include "dialogs/tables/TableReport.h"

#include <algorithm>
#include <array>

#include "foundation/Text.h"
#include "foundation/TextLines.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

using Cells = std::array<std::string, 6>;

Cells cellsOf(const TTableReportItem& item) {
    return {std::to_string(item.TableNumber),
            std::to_string(item.RowNumber),
            std::to_string(item.FieldNumber),
            item.CurrentValue,
            item.NewValue,
            item.ErrorText};
}

std::string lineOf(const Cells& cells, const std::array<std::size_t, 6>& widths) {
    std::string line = "|";
    for (std::size_t i = 0; i < cells.size(); ++i) line += padRight(cells[i], widths[i]) + "|";
    return line;
}

}  // namespace

void TTableReport::SaveToFile(const Path& file) const {
    constexpr std::size_t firstText = 3;  // a number longer than its title shifts its line
    const Cells titles = {GetRes("Таблица "),        GetRes("Ряд "),
                          GetRes("Поле "),           GetRes("Текущее значение "),
                          GetRes("Новое значение "), GetRes("Ошибка ")};
    std::array<std::size_t, 6> widths;
    for (std::size_t i = 0; i < widths.size(); ++i) {
        widths[i] = lengthOf(titles[i]);
        if (i < firstText) continue;
        for (const TTableReportItem& item : Items)
            widths[i] = std::max(widths[i], lengthOf(cellsOf(item)[i]));
    }
    const std::string head = lineOf(titles, widths), rule(lengthOf(head), '-');
    TextLines text = {{rule, head, rule}};
    for (const TTableReportItem& item : Items) text.lines.push_back(lineOf(cellsOf(item), widths));
    text.lines.push_back(rule);
    WriteTextLines(file, text);
}

}  // namespace talvex
