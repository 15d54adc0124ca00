#include "dialogs/property/TimeZones.h"

#include "foundation/Texts.h"
#include "foundation/TimeZones.h"

namespace talvex {

namespace {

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
    const std::string_view name = NameOfTimeZone(number);
    return name.empty() ? "" : GetRes(name);
}

int SystemTimeZone() { return GetSystemTimeZone().value_or(0); }

int GetKKTTimeZone(Driver& driver) {
    const auto answer = onZoneField(driver, {Call("ReadTable"), Get("ValueOfFieldInteger")});
    return answer.code == 0 ? answer.value<int>(0) : -1;
}

bool SetKKTTimeZone(Driver& driver, int number) {
    if (number < westernmostZone || number > easternmostZone) return false;
    return onZoneField(driver, {Set("ValueOfFieldInteger", number), Call("WriteTable")}).code == 0;
}

}  // namespace talvex
