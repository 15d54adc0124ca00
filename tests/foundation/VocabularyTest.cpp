/*
 * Checks the tables and small formulas that turn a printer's numbers into words, settings and
 * models. Each test runs a list of inputs with expected results through pure lookups, so the order
 * of the cases does not matter. The lists favour the first and last number of a range and the
 * numbers just outside it, where a shifted table would show. Texts are compared exactly, with
 * their double and trailing spaces.
 */
#include <gtest/gtest.h>

#include "foundation/PrinterError.h"
#include "foundation/Vocabulary.h"

using namespace talvex;

namespace {

TEST(Vocabulary, NamesModesAndStates) {
    // In a mode, 0x80 adds the note on a correction receipt: 0x88 is mode 8 with that note. If the
    // mode is unknown the whole number is printed, so 0x80 appears as 128. The second poll byte is
    // a delay in units of 100 ms after 0x1B, where 12 gives 1200, but a reason after 0x1C and a
    // banknote type after 0x81. An unknown error gets a text of its own, an unknown command an
    // empty one.
    const std::pair<std::string, std::string> cases[] = {
        {GetECRModeDescription(2), "Открытая смена; 24 часа не кончились"},
        {GetECRModeDescription(0x88), "Открытый документ: продажа. (Чек коррекции)"},
        {GetECRModeDescription(0), "Неизвестный режим: 0"},
        {GetECRModeDescription(0x80), "Неизвестный режим: 128. (Чек коррекции)"},
        {PollToDescription(0x14, 0), "Ожидание купюры"},
        {PollToDescription(0x1B, 12), "Устройство занято. Освобождение через: 1200 мс"},
        {PollToDescription(0x1C, 0x6C), "Купюра не принята. Причина: Ошибка длины"},
        {PollToDescription(0x1C, 0x6B), "Купюра не принята. Причина: Неизвестная причина"},
        {PollToDescription(0x47, 0x5F), "Ошибка датчика ёмкости"},
        {PollToDescription(0x47, 0), "Неизвестное значение Poll2"},
        {PollToDescription(0x81, 4), "Купюра принята в хранилище. Тип купюры: 4"},
        {PollToDescription(0x16, 0), "Неизвестное значение Poll1"},
        {GetErrorDescription(2, true), "Другое состояние ФН"},
        {GetErrorDescription(3, false), "Отсутствует ФП 2"},
        {GetErrorDescription(0xC0, true), "Контроль даты и времени (подтвердите дату и время)"},
        {GetErrorDescription(-1, true), "Неизвестный код ошибки"},
        {GetErrorDescription(0x0F, true), "Неизвестный код ошибки"},
        {GetCommandName(0x13), "Гудок"},
        {GetCommandName(0xFF75), "Запрос размера данных документа в ФН"},
        {GetCommandName(0x04), ""},
        {GetCommandName(0xFF44), ""},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(text, expected);
}

// One case for both register tests. capFN is part of the input because the same number can have
// another name with it: cash register 246 is a sum without it and not used with it.
struct Register {
    int number;
    bool capFN;
    std::string name;
};

// Two different answers: this one is for a number without a description, the next for one that is
// known to have no use.
const std::string unnamed = "Описание недоступно";
const std::string unused = "Не используется";

TEST(Vocabulary, NamesCashRegisters) {
    // Many ranges run through four operations for each department, tax or payment type. Department
    // 16 is the last, so its fourth operation is 15 * 4 + 3 = 63. The same order starts again at
    // 121 for the shift, and at 4363 for corrections by payment type, which therefore end at 4363
    // + 63 = 4426.
    const Register cases[] = {
        {0, false, "Накопление продаж в 1 отдел в чеке"},
        {63, false, "Накопление возврата покупок в 16 отдел в чеке"},
        {68, false, "Накопление надбавок на продажи в чеке"},
        {75, false, "Накопление оплат возврата покупок наличными в чеке"},
        {76, false, "Накопление оплат продаж видом оплаты 2 в чеке"},
        {120, false, "Наличность в кассе на момент закрытия чека"},
        {121, false, "Накопление продаж в 1 отдел в смене"},
        {121 + 103, true, "Оборот по налогу Г с возврата покупок в смене"},
        {121 + 104, true, "Накопления по налогу А с продаж в смене"},
        {241, true, "Накопление наличности в кассе"},
        {246, false, "Сумма покупок в смене из ЭКЛЗ "},
        {246, true, unused},
        {253, false, unnamed},
        {253, true, unused},
        {255, false, "Накопления по аннулированиям в смене"},
        {4143, true, "Накопление оплат возврата покупок видом оплаты 16 в чеке"},
        {4144, true, "Накопление оплат продаж видом оплаты 5 в смене"},
        {4196, true, "Оборот по налогу 10/110 с продаж в чеке"},
        {4223, true, "Накопления по налогу 10/110 с возврата покупок в смене"},
        {4227, true, "Сумма чеков коррекции возврата расхода"},
        {4228, true, "Итоги ФН: кол-во смен"},
        {4291, true, "Итоги смены ФН: номер смены"},
        {4243, true, "Итоги ФН: Кол-во операций с признаком расчета «возврат прихода»"},
        {4281, true, "Итоги ФН: Итоговая сумма НДС чека по расч. ставке 10/110 (возврат расхода)"},
        {4282, true, "Итоги ФН: Кол-во чеков коррекций со всеми признаками расчётов"},
        {4290, true,
         "Итоги ФН: Итоговая сумма по чекам коррекции с признаком расчета «возврат расхода»"},
        {4332, true, "Итоги смены ФН: Кол-во операций признака расчета возврат расхода"},
        {4362, true,
         "Непереданные чеки ФН: Итоговая сумма по чекам и чекам коррекции с признаком расчета "
         "«Возврат расхода»"},
        {4363, true, "Накопление по чекам коррекции прихода в смене по типу оплаты 1"},
        {4426, true, "Накопление по чекам коррекции возврата расхода в смене по типу оплаты 16"},
        {4427, true, "Оборот по налогу 5% с прихода в чеке"},
        {4490, true, "Накопления по налогу 7/107 с возврата расхода в смене"},
        {4499, true, "Накопления по налогу 22% с прихода в чеке"},
        {4522, true, "Накопления по налогу 22/122 с возврата расхода в смене"},
        {4523, true, unnamed},
        {-1, false, unnamed},
    };
    for (const Register& r : cases) EXPECT_EQ(GetCashRegisterName(r.number, r.capFN), r.name);

    // Counts the names over all 16-bit numbers, which catches a gap or an overlong range between
    // the cases above. A register that is not used would count as named, since only the other text
    // is left out.
    int named = 0;
    for (int i = 0; i < 0x10000; ++i) named += GetCashRegisterName(i, false) != unnamed;
    EXPECT_EQ(named, 681);
}

TEST(Vocabulary, NamesOperatingRegisters) {
    // Departments follow the same pattern from 72, so the last of 16 ends at 72 + 63 = 135.
    // Several numbers stand here twice, since capFN decides between a name and one of the two
    // stock texts.
    const Register cases[] = {
        {67, false, "Количество скидок с возврата покупок в чеке"},
        {72, false, "Количество продаж в 1 отдел в смене"},
        {135, false, "Количество возврата покупок в 16 отдел в смене"},
        {143, false, "Количество надбавок на возвраты покупок в смене"},
        {144, true, "Количество чеков продаж в смене"},
        {151, true, "Номер чека возврата покупок"},
        {170, true, "Количество отчетов по  номеру КПК  из ЭКЛЗ"},
        {184, false, "Количество нефискальных документов"},
        {184, true, "Количество отчетов в буфере отчетов"},
        {191, false, unnamed},
        {191, true, unused},
        {199, false, unnamed},
        {199, true, "Количество отрезов (старшее слово)"},
        {204, true, unnamed},
        {255, false, "Накопления по аннулированиям в смене"},
        {255, true, unused},
        {-1, true, unnamed},
    };
    for (const Register& r : cases) EXPECT_EQ(GetOperRegisterName(r.number, r.capFN), r.name);
}

TEST(Vocabulary, EncodesExchangeParameters) {
    // Up to 150 the byte is the time in ms. Then it counts steps of 150 ms, rounded to the
    // nearest: 1000 / 150 is about 7, and 149 + 7 = 156. Above 15,000 it counts steps of 15 s from
    // 248, so 105,000 gives 248 + 7 = 255. Outside the range the low byte is left: 105,001 is
    // 0x19A29 and gives 0x29.
    for (const auto& [timeout, byte] : {std::pair{150, 150},
                                        {151, 150},
                                        {1000, 156},
                                        {15'000, 249},
                                        {15'001, 249},
                                        {105'000, 255},
                                        {105'001, 0x29},
                                        {-1, 255}})
        EXPECT_EQ(TimeoutToByte(timeout), byte) << timeout;
    // The way back is exact only at the steps: 151 stands for 2 * 150 = 300 ms, and 250 for 2 *
    // 15,000 = 30,000 ms.
    for (const auto& [byte, timeout] :
         {std::pair{150, 150}, {151, 300}, {249, 15'000}, {250, 30'000}, {255, 105'000}})
        EXPECT_EQ(ByteToTimeout(byte), timeout) << byte;
    EXPECT_EQ(DecodeTCPPort(0x12), 4146);
    EXPECT_EQ(EncodeTCPPort(4146), 0x12);
    EXPECT_EQ(BaudRateToStr(9), "921600");
    // 9 is the last code with a rate; the next one gives an empty text, not an exception.
    EXPECT_EQ(BaudRateToStr(10), "");
}

TEST(Vocabulary, FindsTheModel) {
    struct Metrics {
        int model, type, subtype, major, minor, expected;
    };
    // 0 is the answer for an unknown device. For model 0 the version decides: 1.4 gives 2, but 1.3
    // and 2.4 both give 1, so a plain "at least 1.4" would be wrong. Type 5 is known only with
    // model 0, and another subtype is not known.
    const Metrics cases[] = {
        {0, 0, 0, 1, 3, 1},   {0, 0, 0, 1, 4, 2},    {0, 0, 0, 2, 4, 1},   {0, 5, 0, 1, 0, 16},
        {1, 5, 0, 1, 0, 0},   {0, 0, 1, 1, 0, 0},    {5, 0, 0, 1, 0, 7},   {11, 0, 0, 1, 0, 8},
        {13, 0, 0, 1, 0, 0},  {14, 0, 0, 1, 0, 11},  {19, 0, 0, 1, 0, 22}, {26, 0, 0, 1, 0, 28},
        {251, 0, 0, 1, 0, 0}, {252, 0, 0, 1, 0, 18}, {-1, 0, 0, 1, 0, 0},
    };
    for (const Metrics& m : cases)
        EXPECT_EQ(MetricsToModel(m.model, m.type, m.subtype, m.major, m.minor), m.expected);
    EXPECT_EQ(ModelToDataSize(22), 19);
    // The unknown model 0 still gets a size, so a caller need not treat it apart.
    EXPECT_EQ(ModelToDataSize(0), 40);
}

}  // namespace
