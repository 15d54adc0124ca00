/*
 * Gives the name of a numbered zone and finds the number that fits the computer's offset from UTC;
 * what lies outside the range becomes an empty name or no value.
 */
#include "foundation/TimeZones.h"

#include "platform/Machine.h"

namespace talvex {

std::string_view NameOfTimeZone(int number) {
    static constexpr std::string_view names[easternmostZone] = {
        "МСК-1 (Калининград)",
        "МСК (Москва, Санкт-Петербург, Ставрополь)",
        "МСК+1 (Астрахань, Самара, Саратов)",
        "МСК+2 (Екатеринбург, Тюмень, Пермь)",
        "МСК+3 (Омск)",
        "МСК+4 (Новосибирск, Красноярск, Томск)",
        "МСК+5 (Улан-Уде, Иркутск)",
        "МСК+6 (Якутск, Чита, Благовещенск)",
        "МСК+7 (Владивосток, Хабаровск, Биробиджан)",
        "МСК+8 (Магадан, Южно-Сахалинск)",
        "МСК+9 (Петропавловск-Камчатский, Анадырь)",
    };
    // The range is checked before the table is read; zone 1 is names[0].
    return number < westernmostZone || number > easternmostZone ? "" : names[number - 1];
}

std::optional<int> GetSystemTimeZone() {
    // UTC+3 is 180 minutes, so 180 / 60 - 1 gives 2, Moscow. An offset of 330 minutes leaves 30
    // over and has no zone.
    const int east = minutesEastOfUTC(), zone = east / 60 - 1;
    if (east % 60 != 0 || zone < westernmostZone || zone > easternmostZone) return std::nullopt;
    return zone;
}

}  // namespace talvex
