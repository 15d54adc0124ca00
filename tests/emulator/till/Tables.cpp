/*
 * Describes the settings tables and keeps their values. Only values that were written are stored,
 * as the bytes of the wire; everything else is worked out from the constants here whenever it is
 * read. Reading checks table, field and row, and the other ways to a value go through it, so they
 * share its refusals. Writing checks size and range as well, but whether a field may be edited is
 * left to the caller.
 */
#include "emulator/till/Tables.h"

#include <algorithm>

#include "emulator/till/Letters.h"

namespace emulator {

namespace {

// Number, name, rows and fields. The last two are the limits that reading and writing check
// against, so a row or field added below must lie within them.
constexpr Table tables[] = {
    {1, "РЕЖИМ КАССЫ", 1, 50},
    {2, "КАССИРЫ", Tables::operators, 2},
    {3, "ПЕРЕВОД ЧАСОВ", 1, 1},
    {4, "ТЕКСТЫ ЧЕКА", 14, 1},
    {5, "ВИДЫ ОПЛАТЫ", 16, 1},
    {6, "НАЛОГИ", 12, 2},
    {7, "ОТДЕЛЫ", 16, 1},
    {8, "ШРИФТЫ", 1, 23},
    {9, "ФОРМАТ ЧЕКА", 1, 1},
    {10, "СЛУЖЕБНАЯ", 1, 29},
    {11, "ЯЩИК", 1, 1},
    {12, "ССЫЛКИ", 1, 1},
    {13, "ТАЙМЕРЫ", 1, 1},
    {14, "КАРТА ПАМЯТИ", 1, 1},
    {15, "ТРАНЗАКЦИИ", 1, 1},
    {16, "СЕТЬ", 1, 24},
    {17, "ФОРМАТ ДАННЫХ", 1, 63},
    {18, "НАКОПИТЕЛЬ", 1, 25},
    {19, "ОПЕРАТОР ДАННЫХ", 1, 6},
    {20, "ОБМЕН", 1, 1},
    {21, "КАНАЛ PPP", 1, 1},
    {22, "БЕСПРОВОДНАЯ СЕТЬ", 1, 1},
    {23, "КЛЮЧИ", 1, 11},
    {24, "АВТОМАТ", 1, 6},
    {25, "ДРАЙВЕР", 1, 1},
};

// The size is in bytes as sent, and shorter texts are filled up to it. Texts have no range, hence
// the two zeros.
constexpr Field word(int table, int number, const char* name, int size, const char* value = "",
                     Editing editing = Editing::Always) {
    return {table, number, name, true, size, 0, 0, value, editing};
}

// The range is checked by Tables::write() only. An empty starting value stands for zero.
constexpr Field whole(int table, int number, const char* name, int size, std::uint64_t highest,
                      const char* value, Editing editing = Editing::Always,
                      std::uint64_t lowest = 0) {
    return {table, number, name, false, size, lowest, highest, value, editing};
}

// Short names for the list below: the first can be changed only between shifts, the second not by
// the host at all.
constexpr auto closed = Editing::ShiftClosed;
constexpr auto never = Editing::Never;

// The fields that somebody uses. All others are numbers of one byte.
constexpr Field fields[] = {
    whole(2, 1, "ПАРОЛЬ", 4, 99999999, ""),
    word(2, 2, "ИМЯ", 64),
    word(4, 1, "СТРОКА", 40),
    word(5, 1, "НАИМЕНОВАНИЕ", 24),
    whole(6, 1, "СТАВКА", 2, 9999, "", closed),
    word(6, 2, "НАИМЕНОВАНИЕ", 32, "", closed),
    word(7, 1, "НАИМЕНОВАНИЕ", 40),
    whole(8, 23, "ШРИФТ ПО УМОЛЧАНИЮ", 1, 7, "1", Editing::Always, 1),
    whole(16, 24, "ПОРТ", 2, 65535, "0"),
    whole(17, 7, "ДОКУМЕНТЫ БЕЗ ПЕЧАТИ", 1, 2, "0"),
    whole(17, 17, "ВЕРСИЯ ФОРМАТА", 1, 4, "4", closed),
    word(18, 1, "ЗАВОДСКОЙ НОМЕР", 20, "0000000012345678", never),
    word(18, 2, "ИНН", 12, "", never),
    word(18, 3, "РЕГИСТРАЦИОННЫЙ НОМЕР", 20, "", never),
    word(18, 4, "НОМЕР НАКОПИТЕЛЯ", 16, "", never),
    whole(18, 5, "СИСТЕМЫ НАЛОГООБЛОЖЕНИЯ", 1, 255, "0", never),
    whole(18, 6, "РЕЖИМ РАБОТЫ", 1, 255, "0", never),
    word(18, 7, "ПОЛЬЗОВАТЕЛЬ", 128),
    word(18, 9, "АДРЕС РАСЧЕТОВ", 128),
    word(18, 10, "ОПЕРАТОР ДАННЫХ", 64),
    word(18, 12, "ИНН ОПЕРАТОРА ДАННЫХ", 12),
    word(18, 13, "САЙТ НАЛОГОВОЙ СЛУЖБЫ", 64),
    word(18, 14, "МЕСТО РАСЧЕТОВ", 128),
    word(18, 15, "ПОЧТА ОТПРАВИТЕЛЯ", 64),
    whole(18, 22, "ПРИЧИНЫ ПЕРЕРЕГИСТРАЦИИ", 4, 0xFFFFFFFF, "0"),
    word(19, 1, "СЕРВЕР", 64),
    whole(19, 2, "ПОРТ", 2, 65535, "0"),
    word(19, 5, "СЕРВЕР КОДОВ МАРКИРОВКИ", 64),
    whole(19, 6, "ПОРТ КОДОВ МАРКИРОВКИ", 2, 65535, "0"),
    word(23, 11, "НОМЕР ККТ", 20, "-", never),
    word(24, 1, "НОМЕР АВТОМАТА", 20),
    word(25, 1, "ДРАЙВЕР", 64),
};

// The starting value of a single row, which goes before the one that the field gives to all its
// rows.
struct Start {
    int table, row, field;
    const char* value;
};

// Where rows differ from the start.
constexpr Start starts[] = {
    {4, 1, 1, "СПАСИБО ЗА ПОКУПКУ!"},
    {4, 12, 1, "ДОБРО ПОЖАЛОВАТЬ!"},
    {5, 1, 1, "НАЛИЧНЫМИ"},
    {5, 2, 1, "КАРТОЙ"},
    {5, 14, 1, "АВАНСОМ"},
    {5, 15, 1, "В КРЕДИТ"},
    {5, 16, 1, "ИНАЯ ОПЛАТА"},
    // In hundredths of a percent.
    {6, 1, 1, "2000"},
    {6, 1, 2, "НДС 20%"},
    {6, 2, 1, "1000"},
    {6, 2, 2, "НДС 10%"},
    {6, 3, 1, "0"},
    {6, 3, 2, "НДС 0%"},
    {6, 4, 1, "0"},
    {6, 4, 2, "БЕЗ НДС"},
    {6, 5, 1, "2000"},
    {6, 5, 2, "НДС 20/120"},
    {6, 6, 1, "1000"},
    {6, 6, 2, "НДС 10/110"},
    {6, 7, 1, "500"},
    {6, 7, 2, "НДС 5%"},
    {6, 8, 1, "700"},
    {6, 8, 2, "НДС 7%"},
    {6, 9, 1, "500"},
    {6, 9, 2, "НДС 5/105"},
    {6, 10, 1, "700"},
    {6, 10, 2, "НДС 7/107"},
    {6, 11, 1, "2200"},
    {6, 11, 2, "НДС 22%"},
    {6, 12, 1, "2200"},
    {6, 12, 2, "НДС 22/122"},
};

std::string startingText(const Field& field, int row) {
    // The operators' rows are computed: each starts with its own row number as the password, so
    // row 3 has the password 3, and the rows from the administrator on share one name.
    if (field.table == Tables::cashiers) {
        if (field.number == 1) return std::to_string(row);
        return row < Tables::administrator ? "Кассир " + std::to_string(row) : "Администратор";
    }
    for (const Start& start : starts)
        if (start.table == field.table && start.row == row && start.field == field.number)
            return start.value;
    // No row of its own was found, so the field's common value applies.
    return field.value;
}

Bytes wireForm(const Field& field, const std::string& value) {
    Bytes bytes;
    if (field.isText) {
        bytes = bytesOf(value, Letters::Till);
        // Fills a short text with zeros and cuts a long one, so the result has exactly the field's
        // size.
        bytes.resize(static_cast<std::size_t>(field.size));
    } else {
        // std::stoull throws on an empty text, so that case is turned into zero beforehand.
        append(bytes, value.empty() ? 0 : std::stoull(value), field.size);
    }
    return bytes;
}

}  // namespace

const Table& Tables::table(int number) {
    const auto found = std::ranges::find(tables, number, &Table::number);
    if (found == std::end(tables)) throw Refusal::NoSuchTable;
    return *found;
}

Field Tables::field(int table, int number) {
    // Looking up the table comes first in effect: an unknown table is refused as such, and only
    // then is a field beyond its limit refused.
    if (number < 1 || number > Tables::table(table).fields) throw Refusal::Parameters;
    for (const Field& field : fields)
        if (field.table == table && field.number == number) return field;
    // Made up on the spot for a field that is not listed, which is why fields are returned by
    // value and not by reference.
    return whole(table, number, "НАСТРОЙКА", 1, 255, "0");
}

Bytes Tables::read(int table, int row, int number) const {
    const Field described = field(table, number);
    if (row < 1 || row > Tables::table(table).rows) throw Refusal::Parameters;
    // The key is table, row and field, in the order that reset() relies on. A missing entry means
    // that the value was never written or has been reset.
    const auto value = values_.find({table, row, number});
    return value == values_.end() ? wireForm(described, startingText(described, row))
                                  : value->second;
}

void Tables::write(int table, int row, int number, const Bytes& value) {
    // Called for its refusals alone; field() further down would not notice a row that does not
    // exist.
    read(table, row, number);  // it must exist
    const Field described = field(table, number);
    if (value.size() != static_cast<std::size_t>(described.size)) throw Refusal::Parameters;
    // Both ends of the range are allowed. Field 23 of table 8 takes 1 to 7, so 0 and 8 are
    // refused.
    if (!described.isText &&
        (numberIn(value) < described.lowest || numberIn(value) > described.highest))
        throw Refusal::Parameters;
    values_[{table, row, number}] = value;
}

std::string Tables::text(int table, int row, int number) const {
    // A number comes back as decimal digits, so a rate stored as the two bytes of 2000 gives
    // "2000".
    const Bytes value = read(table, row, number);
    return field(table, number).isText ? textOf(value, Letters::Till)
                                       : std::to_string(numberIn(value));
}

std::uint64_t Tables::number(int table, int row, int number) const {
    return numberIn(read(table, row, number));
}

void Tables::reset() {
    // Dropping an entry brings its starting value back, passwords included. Fields that the host
    // may never edit keep what was set in them.
    std::erase_if(values_, [](const auto& entry) {
        return field(entry.first[0], entry.first[2]).editing != Editing::Never;
    });
}

void Tables::set(int table, int row, int number, const std::string& value) {
    // Takes the way of write(), so a number out of range is refused here too. The editing rule is
    // not asked, which lets the till itself fill fields that are closed to the host.
    write(table, row, number, wireForm(field(table, number), value));
}

// Searches from the last row down to 1. If row 2 is given the password 5 while row 5 still has its
// own, the answer is 5. The value compared is the current one, whether written or starting.
int Tables::operatorWith(std::uint64_t password) const {
    // Of two with the same password the one with more rights answers.
    for (int row = operators; row > 0; --row)
        if (number(cashiers, row, 1) == password) return row;
    throw Refusal::WrongPassword;
}

}  // namespace emulator
