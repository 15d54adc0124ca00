#include "maintenance/firmware/QuomAnswer.h"

#include <algorithm>
#include <stdexcept>

#include "foundation/BinUtils.h"
#include "foundation/CodedText.h"
#include "foundation/Log.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

const TLogger logger("TQuomTLVParser");

struct TQuomTag {
    int Tag;
    bool IsContainer;  // its value is a sequence of tags
    std::string_view Description;
};

constexpr TQuomTag tags[] = {
    {8101, true, "Запрос обновления ПО ККМ"}, {7000, false, "Дата, время"},
    {8219, false, "Номер версии ПО"},         {8220, false, "Номер запрашиваемой части"},
    {8103, true, "Обновление ПО ККМ"},        {8225, false, "Номер документа Сервера"},
    {8221, false, "Количество частей"},       {8222, false, "файл данных"},
    {8213, false, "Код ответа сервера"},      {8215, false, "Флаги ответа сервера"},
    {8200, false, "Номер документа ККМ"},     {8400, true, "Номер документа ККМ"},
};

constexpr CodedText errors[] = {
    {0, "Сообщение принято"},
    {11, "Сообщение принято, запрашиваемая информация отсутствует"},
    {21, "Сообщение не принято, неисправимая ошибка"},
    {22, "Сообщение не принято, сервер перегружен, попробуйте позже"},
    {23, "Сообщение не принято, неверное СRC"},
    {24, "Сообщение не принято, кассе не разрешено работать с выбранным Сервером"},
    {41, "Принят запрос на начальную регистрацию. Неизвестный МЕРОН"},
    {42, "Принят запрос на начальную регистрацию. Не удалось расшифровать пакет МЕРОН"},
    {43, "Принят запрос на начальную регистрацию. Подпись пакета МЕРОН недействительна.."},
    {44, "Принят запрос на начальную регистрацию. Пакет МЕРОН поврежден.."},
};
static_assert(ascending(errors));

void store(int tag, ByteView value, TQuomAnswerRec& answer) {
    constexpr DATE year1970 = 25'569;
    constexpr DATE secondsPerDay = 86'400;
    const std::int64_t number = BinToInt(value, 0, value.size());
    switch (tag) {
        case 8213:
            answer.ErrorCode = number;
            break;
        case 8215:
            answer.FlagsServer = number;
            break;
        case 8200:
            answer.KKMDocNumber = number;
            break;
        case 8219:
            if (value.size() == 4) answer.FirmwareVersion = year1970 + number / secondsPerDay;
            break;
        case 8220:
            answer.PartNumber = number;
            break;
        case 8221:
            answer.PartCount = number;
            break;
        case 8222:
            answer.FirmwareData.assign(value.begin(), value.end());
            break;
        default:
            break;
    }
}

// What is behind the last tag is the cipher's padding. Nothing sensible is nested deeper.
void parse(ByteView data, TQuomAnswerRec& answer, int depth = 0) {
    constexpr std::size_t head = 4;
    constexpr int deepest = 8;
    while (data.size() >= head) {
        const auto tag = static_cast<int>(BinToInt(data, 0, 2));
        const auto length = static_cast<std::size_t>(BinToInt(data, 2, 2));
        data = data.subspan(head);
        if (length > data.size()) return;
        const ByteView value = data.first(length);
        data = data.subspan(length);
        const auto known = std::ranges::find(tags, tag, &TQuomTag::Tag);
        if (known == std::end(tags)) continue;
        logger.Debug("{} {}: {} bytes", tag, known->Description, length);
        if (!known->IsContainer) {
            store(tag, value, answer);
        } else if (depth < deepest) {
            parse(value, answer, depth + 1);
        }
    }
}

}  // namespace

TQuomAnswerRec ParseQuomTLV(ByteView data) {
    if (data.size() < 4) throw std::runtime_error("TLV length error");
    TQuomAnswerRec answer;
    parse(data, answer);
    return answer;
}

std::string QuomErrorToStr(std::int64_t code) {
    const std::string_view text = findText(errors, static_cast<int>(code));
    return GetRes(text.empty() ? "Неизвестная ошибка" : text);
}

}  // namespace talvex
