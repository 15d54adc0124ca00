/*
 * Gives the Russian texts for numbers that fiscal documents use as codes. Document and calculation
 * types are searched in tables through nameOf, which adds the number itself to the text for an
 * unknown one. Tax systems and reasons are sets of bits, joined into a list from the lowest bit
 * up. Format versions are picked by position.
 */
#include "fiscaldata/TagNames.h"

#include <algorithm>
#include <span>
#include <string_view>

namespace talvex {

namespace {

struct Name {
    std::int64_t number;
    std::string_view text;
};

constexpr Name documentTypes[] = {
    {1, "ОТЧЕТ О РЕГИСТРАЦИИ"},
    {2, "ОТЧЕТ ОБ ОТКРЫТИИ СМЕНЫ"},
    {3, "КАССОВЫЙ ЧЕК"},
    {4, "БЛАНК СТРОГОЙ ОТЧЕТНОСТИ"},
    {5, "ОТЧЕТ О ЗАКРЫТИИ СМЕНЫ"},
    {6, "ОТЧЕТ О ЗАКРЫТИИ ФН"},
    {7, "ПОДТВЕРЖДЕНИЕ ОПЕРАТОРА"},
    {11, "ОТЧЕТ ОБ ИЗМЕНЕНИИ ПАРАМЕТРОВ РЕГИСТРАЦИИ"},
    {21, "ОТЧЕТ О ТЕКУЩЕМ СОСТОЯНИИ РАСЧЕТОВ"},
    {31, "КАССОВЫЙ ЧЕК КОРРЕКЦИИ"},
    {41, "БЛАНК СТРОГОЙ ОТЧЕТНОСТИ КОРРЕКЦИИ"},
};

constexpr Name calculationTypes[] = {
    {1, "Приход"},
    {2, "Возврат прихода"},
    {3, "Расход"},
    {4, "Возврат расхода"},
};

constexpr std::string_view formatVersions[] = {"1.0", "1.05", "1.1", "1.2"};  // from 1 on

// The position is the number of the bit, so the order must stay: 5 has bits 0 and 2 and gives
// "ОБЩ.+УДМР".
constexpr std::string_view taxSystems[] = {"ОБЩ.", "УД", "УДМР", "ЕНВД", "ЕСН", "ПСН"};

std::string nameOf(std::int64_t number, std::span<const Name> names, std::string_view unknown) {
    const auto found = std::ranges::find(names, number, &Name::number);
    if (found == names.end()) return std::string(unknown) + std::to_string(number);
    return std::string(found->text);
}

void append(std::string& list, std::string_view separator, std::string_view item) {
    if (!list.empty()) list += separator;
    list += item;
}

}  // namespace

std::string TLVDocTypeToStr(std::int64_t type) {
    return nameOf(type, documentTypes, "Неизвестный тип документа: ");
}

std::string CalcTypeToStr(std::int64_t type) {
    return nameOf(type, calculationTypes, "Неизв. тип: ");
}

std::string TaxSystemToStr(std::int64_t systems) {
    if (systems == 0) return "Нет";
    std::string list;
    // Bits beyond the table are passed over, so a value that has no others gives an empty text.
    for (std::size_t bit = 0; bit < std::size(taxSystems); ++bit)
        if (systems >> bit & 1) append(list, "+", taxSystems[bit]);
    return list;
}

std::string ReasonCodeToStr(std::int64_t reasons) {
    std::string list;
    // Reasons are counted from 1, bits from 0: the value 5 gives "1,3". Only the low 32 bits are
    // looked at.
    for (int bit = 0; bit < 32; ++bit)
        if (reasons >> bit & 1) append(list, ",", std::to_string(bit + 1));
    return list.empty() ? "0" : list;
}

std::string FFDVerToStr(std::int64_t version) {
    // Keeps the index below inside the array: 2 gives "1.05", while 0 and 5 come back as plain
    // numbers.
    if (version < 1 || version > std::ssize(formatVersions)) return std::to_string(version);
    return std::string(formatVersions[version - 1]);
}

}  // namespace talvex
