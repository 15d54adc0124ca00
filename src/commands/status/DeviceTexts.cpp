#include "commands/status/DeviceTexts.h"

#include <span>
#include <string_view>

#include "foundation/Format.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

// The texts of the numbers from `first` on; any other number gives `unknown` with the number in it.
std::string lookUp(int number, int first, std::span<const std::string_view> texts,
                   std::string_view unknown) {
    const std::int64_t index = std::int64_t{number} - first;
    if (index >= 0 && index < static_cast<std::int64_t>(texts.size())) return GetRes(texts[index]);
    return Format(GetRes(unknown), number);
}

}  // namespace

std::string GetAdvancedModeDescription(int mode) {
    static constexpr std::string_view texts[] = {
        "Бумага присутствует",
        "Пассивное отсутствие бумаги",
        "Активное отсутствие бумаги",
        "После активного отсутствия бумаги",
        "Фаза печати операции полных фискальных отчетов",
        "Фаза печати операции",
    };
    return lookUp(mode, 0, texts, "Неизвестный подрежим устройства (%d)");
}

std::string GetDeviceCodeDescription(int code) {
    static constexpr std::string_view texts[] = {
        "Накопитель ФП1",     "Накопитель ФП2",        "Часы", "VNRAM", "Процессор ФП",
        "Память программ ФР", "Оперативная память ФР",
    };
    return lookUp(code, 1, texts, "Неизвестный код устройства (%d)");
}

std::string GetLanguageName(int language) {
    static constexpr std::string_view texts[] = {
        "Русская",    "Английская", "Эстонская",  "Казахская",   "Белорусская", "Армянская",
        "Грузинская", "Украинская", "Киргизская", "Туркменская", "Молдавская",
    };
    return lookUp(language, 0, texts, "Неизвестная");
}

}  // namespace talvex
