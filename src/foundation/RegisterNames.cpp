#include "foundation/CodedText.h"
#include "foundation/Format.h"
#include "foundation/Texts.h"
#include "foundation/Vocabulary.h"

namespace talvex {

namespace {

// Most registers come in fours, one for each kind of operation.
constexpr std::string_view operations[] = {"продаж", "покупок", "возврата продаж",
                                           "возврата покупок"};
constexpr std::string_view surcharged[] = {"продажи", "покупок", "возврата продаж",
                                           "возврата покупок"};
constexpr std::string_view settlements[] = {"прихода", "расхода", "возврата прихода",
                                            "возврата расхода"};
constexpr std::string_view taxes[] = {"А", "Б", "В", "Г"};
constexpr std::string_view inReceipt = "в чеке", inShift = "в смене";
constexpr std::string_view unused = "Не используется";

constexpr CodedText cashNames[] = {
    {120, "Наличность в кассе на момент закрытия чека"},
    {241, "Накопление наличности в кассе"},
    {242, "Накопление внесений за смену"},
    {243, "Накопление выплат за смену"},
    {244, "Необнуляемая сумма до фискализации"},
    {245, "Сумма продаж в смене из ЭКЛЗ"},
    {246, "Сумма покупок в смене из ЭКЛЗ "},
    {247, "Сумма возвратов продаж в смене из ЭКЛЗ"},
    {248, "Сумма возвратов покупок в смене из ЭКЛЗ"},
    {249, "Сумма аннулированных продаж в смене"},
    {250, "Сумма аннулированных покупок в смене"},
    {251, "Сумма аннулированных возвратов продаж в смене"},
    {252, "Сумма аннулированных возвратов покупок в смене"},
    {255, "Накопления по аннулированиям в смене"},
};

constexpr CodedText operNames[] = {
    {152, "Сквозной номер документа"},
    {153, "Количество внесений денежных сумм за смену"},
    {154, "Количество выплат денежных сумм за смену"},
    {155, "Номер внесения денежных сумм"},
    {156, "Номер выплаты денежных сумм"},
    {157, "Количество отмененных документов за смену"},
    {158, "Номер сменного отчета без гашения"},
    {159, "Номер сменного отчета с гашением до фискализации"},
    {160, "Номер общего гашения"},
    {161, "Номер полного фискального отчета"},
    {162, "Номер сокращенного фискального отчета"},
    {163, "Номер тестового прогона"},
    {164, "Номер снятия показаний операционных регистров"},
    {165, "Номер отчетов по секциям"},
    {166, "Количество аннулирований"},
    {167, "Количество запусков теста самодиагностики"},
    {168, "Количество активизаций ЭКЛЗ"},
    {169, "Количество отчетов по итогам активизации ЭКЛЗ"},
    {170, "Количество отчетов по  номеру КПК  из ЭКЛЗ"},
    {171, "Количество отчетов по контрольной ленте из ЭКЛЗ"},
    {172, "Количество отчетов по  датам из ЭКЛЗ"},
    {173, "Количество отчетов по  сменам из ЭКЛЗ"},
    {174, "Количество отчетов по  итогам смен из ЭКЛЗ"},
    {175, "Количество отчетов по  датам в отделе из ЭКЛЗ"},
    {176, "Количество отчетов по  сменам в отделе из ЭКЛЗ"},
    {177, "Количество закрытий архивов ЭКЛЗ"},
    {178, "Номер отчета по налогам"},
    {179, "Количество аннулированных чеков продаж"},
    {180, "Количество аннулированных чеков покупок"},
    {181, "Количество аннулированных чеков возврата продаж"},
    {182, "Количество аннулированных чеков возврата покупок"},
    {183, "Количество нефискальных документов в день"},
    {184, "Количество нефискальных документов"},
    {185, "Сквозной номер документа"},
    {186, "Сквозной номер документа (старшее слово)"},
    {187, "Количество стационарных проверок ПО ФП"},
    {188, "Номер отчетов по кассирам"},
    {189, "Номер отчетов почасовых"},
    {190, "Номер отчетов по товарам"},
    {193, "Количество нефискальных документов за смену"},
    {194, "Количество нефискальных документов"},
    {195, "Номер первого платежного документа в суточном (сменном) отчёте"},
    {196, "Номер первого платежного документа в суточном (сменном) отчёте (старшее слово)"},
    {197, "Количество аннулирований за смену"},
    {198, "Количество аннулирований за смену (старшее слово)"},
    {255, "Накопления по аннулированиям в смене"},
};

// Of registers with a fiscal storage, in place of the above.
constexpr CodedText operNamesFN[] = {
    {184, "Количество отчетов в буфере отчетов"},
    {185, "Сквозной номер документа (младшее слово)"},
    {188, unused},
    {189, unused},
    {190, unused},
    {191, unused},
    {192, unused},
    {193, unused},
    {194, unused},
    {195, unused},
    {196, "Количество шагов мотора (младшее слово)"},
    {197, "Количество шагов мотора (старшее слово)"},
    {198, "Количество отрезов (младшее слово)"},
    {199, "Количество отрезов (старшее слово)"},
    {200, "Общее количество чеков коррекции прихода"},
    {201, "Общее количество чеков коррекции расхода"},
    {202, "Количество чеков коррекции прихода за смену"},
    {203, "Количество чеков коррекции расхода за смену"},
    {255, unused},
};
static_assert(ascending(cashNames) && ascending(operNames) && ascending(operNamesFN));

std::string translated(std::string_view part) { return GetRes(part); }
int translated(int number) { return number; }

// Pattern and parts are translated one by one: there are hundreds of such names.
std::string inWords(std::string_view pattern, const auto&... parts) {
    return Format(GetRes(pattern), translated(parts)...);
}

// One of the 120 totals that both a receipt and a shift have.
std::string periodTotal(int number, std::string_view period) {
    const std::string_view operation = operations[number % 4];
    if (number < 64)
        return inWords("Накопление %s в %s отдел %s", operation, number / 4 + 1, period);
    if (number < 68) return inWords("Накопление скидок с %s %s", operation, period);
    if (number < 72) return inWords("Накопление надбавок на %s %s", surcharged[number % 4], period);
    if (number < 76) return inWords("Накопление оплат %s наличными %s", operation, period);
    if (number < 88)
        return inWords("Накопление оплат %s видом оплаты %s %s", operation, (number - 76) / 4 + 2,
                       period);
    const bool turnover = number < 104;
    return inWords("%s по налогу %s с %s %s", turnover ? "Оборот" : "Накопления",
                   taxes[(number - (turnover ? 88 : 104)) / 4], operation, period);
}

// One of the 63 totals that the fiscal storage keeps, of its whole life or of a shift.
std::string storageTotal(int number, bool ofShift) {
    constexpr std::string_view kinds[] = {"приход", "возврат прихода", "расход", "возврат расхода"};
    constexpr std::string_view sums[] = {
        "Итоговая сумма расчета, указанного в чеке (БСО)",
        "Итоговая сумма по чекам (БСО) наличными",
        "Итоговая сумма по чекам (БСО) электронными",
        "Итоговая сумма по чеку (БСО) предоплатой (зачетом аванса)",
        "Итоговая сумма по чеку (БСО) постоплатой (в кредит)",
        "Итоговая сумма по чеку (БСО) встречным предоставлением",
        "Итоговая сумма НДС чека по ставке 20%",
        "Итоговая сумма НДС чека по ставке 10%",
        "Итоговая сумма расчета по чеку с НДС по ставке 0%",
        "Итоговая сумма расчета по чеку без НДС",
        "Итоговая сумма НДС чека по расч. ставке 20/120",
        "Итоговая сумма НДС чека по расч. ставке 10/110",
    };
    constexpr int perKind = 1 + std::size(sums), corrections = 2 + 4 * perKind;
    const std::string_view prefix = ofShift ? "Итоги смены ФН: " : "Итоги ФН: ";
    if (number == 0) return inWords("%s%s", prefix, ofShift ? "номер смены" : "кол-во смен");
    if (number == 1) return inWords("%sКол-во операций", prefix);
    if (number < corrections) {
        const std::string_view kind = kinds[(number - 2) / perKind];
        const int sum = (number - 2) % perKind;
        if (sum > 0) return inWords("%s%s (%s)", prefix, sums[sum - 1], kind);
        // One name is unlike the others, and translations know it so.
        if (ofShift && kind == kinds[3])
            return "Итоги смены ФН: Кол-во операций признака расчета возврат расхода";
        return inWords("%sКол-во операций с признаком расчета «%s»", prefix, kind);
    }
    if (number == corrections)
        return inWords("%sКол-во чеков коррекций со всеми признаками расчётов", prefix);
    const int rest = number - corrections - 1;
    return inWords("%s%s с признаком расчета «%s»", prefix,
                   rest % 2 ? "Итоговая сумма по чекам коррекции" : "Кол-во чеков коррекций",
                   kinds[rest / 2]);
}

// Receipts that the operator has not received yet.
std::string untransferredTotal(int number) {
    constexpr std::string_view kinds[] = {"Приход", "Возврат прихода", "Расход", "Возврат расхода"};
    if (number == 0)
        return "Непереданные чеки ФН: Кол-во непереданных чеков и чеков коррекции со всеми "
               "признаками расчётов";
    return inWords(
        "Непереданные чеки ФН: %s с признаком расчета «%s»",
        number % 2 ? "Кол-во чеков и чеков коррекции" : "Итоговая сумма по чекам и чекам коррекции",
        kinds[(number - 1) / 2]);
}

// Turnovers and taxes at rates that came later: receipt before shift, turnover before tax.
std::string taxTotal(int number, std::span<const std::string_view> rates) {
    const int perKind = 4 * static_cast<int>(rates.size());
    return inWords("%s по налогу %s с %s %s", number / perKind % 2 ? "Накопления" : "Оборот",
                   rates[number / 4 % rates.size()], settlements[number % 4],
                   number / perKind < 2 ? inReceipt : inShift);
}

std::string laterCashRegister(int number) {
    constexpr std::string_view rates[] = {"5%", "7%", "5/105", "7/107"};
    constexpr std::string_view newestRates[] = {"22%", "22/122"};
    const std::string_view operation = operations[number % 4];
    if (number < 4192) {
        const int payment = number - 4096;
        return inWords("Накопление оплат %s видом оплаты %s %s", operation, payment % 48 / 4 + 5,
                       payment < 48 ? inReceipt : inShift);
    }
    if (number < 4224)
        return inWords("%s по налогу %s с %s %s", number / 8 % 2 ? "Накопления" : "Оборот",
                       number / 4 % 2 ? "10/110" : "20/120", operation,
                       number < 4208 ? inReceipt : inShift);
    if (number < 4228) return inWords("Сумма чеков коррекции %s", settlements[number - 4224]);
    if (number < 4291) return storageTotal(number - 4228, false);
    if (number < 4354) return storageTotal(number - 4291, true);
    if (number < 4363) return untransferredTotal(number - 4354);
    if (number < 4427) {
        const int correction = number - 4363;
        return inWords("Накопление по чекам коррекции %s в смене по типу оплаты %s",
                       settlements[correction / 16], correction % 16 + 1);
    }
    return number < 4491 ? taxTotal(number - 4427, rates) : taxTotal(number - 4491, newestRates);
}

// "" for a number that has no name.
std::string cashRegister(int number, bool capFN) {
    if (capFN && ((number >= 244 && number <= 248) || (number >= 253 && number <= 255)))
        return std::string(unused);
    if (number >= 0 && number < 120) return periodTotal(number, inReceipt);
    if (number >= 121 && number < 241) return periodTotal(number - 121, inShift);
    if (number >= 4096 && number < 4523) return laterCashRegister(number);
    return std::string(findText(cashNames, number));
}

std::string operRegister(int number, bool capFN) {
    if (capFN)
        if (const std::string_view name = findText(operNamesFN, number); !name.empty())
            return std::string(name);
    if (number < 0 || number >= 152) return std::string(findText(operNames, number));
    const std::string_view operation = operations[number % 4];
    if (number < 64) return inWords("Количество %s в %s отдел в чеке", operation, number / 4 + 1);
    if (number < 68) return inWords("Количество скидок с %s в чеке", operation);
    if (number < 72) return inWords("Количество надбавок на %s в чеке", surcharged[number % 4]);
    if (number < 136)
        return inWords("Количество %s в %s отдел в смене", operation, (number - 72) / 4 + 1);
    if (number < 140) return inWords("Количество скидок с %s в смене", operation);
    if (number < 144) {
        constexpr std::string_view kinds[] = {"продажи", "покупки", "возвраты продаж",
                                              "возвраты покупок"};
        return inWords("Количество надбавок на %s в смене", kinds[number % 4]);
    }
    return number < 148 ? inWords("Количество чеков %s в смене", operation)
                        : inWords("Номер чека %s", operation);
}

std::string shown(const std::string& name) {
    return GetRes(name.empty() ? std::string_view("Описание недоступно") : name);
}

}  // namespace

std::string GetCashRegisterName(int number, bool capFN) {
    return shown(cashRegister(number, capFN));
}

std::string GetOperRegisterName(int number, bool capFN) {
    return shown(operRegister(number, capFN));
}

}  // namespace talvex
