#include "dialogs/property/TimeZones.h"

#include <array>

#include "foundation/Texts.h"
#include "foundation/Vocabulary.h"
#include "platform/Machine.h"

namespace talvex {

namespace {

constexpr std::array<std::string_view, timeZones> names = {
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

// Calls on the field that holds the zone.
ObjectAnswer onZoneField(Driver& driver, const ObjectCalls& last) {
    constexpr int modelWithOtherTables = 152;
    driver.Call("GetDeviceMetrics");  // tells the model
    const auto known = driver.Run({Get("UModel"), Get("SysAdminPassword")});
    const bool isOther = known.value<int>(0) == modelWithOtherTables;
    ObjectCalls calls = {Keep("Password"),
                         Keep("TableNumber"),
                         Keep("RowNumber"),
                         Keep("FieldNumber"),
                         Keep("ValueOfFieldInteger"),
                         Keep("ValueOfFieldString"),
                         Set("Password", known.value<int>(1)),
                         Set("TableNumber", isOther ? 18 : 17),
                         Set("RowNumber", 1),
                         Set("FieldNumber", isOther ? 25 : 63)};
    calls.insert(calls.end(), last.begin(), last.end());
    return driver.Run(calls);
}

}  // namespace

std::string TimeZoneName(int number) {
    return number >= 1 && number <= timeZones ? GetRes(names[number - 1]) : "";
}

int SystemTimeZone() { return TimeZoneNumber(minutesEastOfUTC()); }

int GetKKTTimeZone(Driver& driver) {
    const auto answer = onZoneField(driver, {Call("ReadTable"), Get("ValueOfFieldInteger")});
    return answer.code == 0 ? answer.value<int>(0) : -1;
}

bool SetKKTTimeZone(Driver& driver, int number) {
    if (number < 1 || number > timeZones) return false;
    return onZoneField(driver, {Set("ValueOfFieldInteger", number), Call("WriteTable")}).code == 0;
}

}  // namespace talvex
