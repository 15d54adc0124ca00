#include "commands/PrinterFixture.h"
#include "commands/service/Service.h"
#include "commands/shifts/Shifts.h"
#include "emulator/till/Till.h"
#include "platform/Date.h"

using namespace talvex;
using testing::ElementsAre;

namespace {

class DateAndTime : public PrinterFixture {};

TEST_F(DateAndTime, AreSetInTheirParts) {
    for (const char* code : {"21", "22", "23"}) device.answer(code, std::string(code) + " 00");
    service::Beep(printer);
    sent();
    printer.FECRDate = printer.FECRTime = toDate({2026, 3, 9, 14, 7, 5}).value();
    shifts::SetDate(printer);
    shifts::ConfirmDate(printer);
    shifts::SetTime(printer);
    EXPECT_THAT(sent(), ElementsAre("22 1E 00 00 00 09 03 1A", "23 1E 00 00 00 09 03 1A",
                                    "21 1E 00 00 00 0E 07 05"));
}

TEST_F(DateAndTime, ZoneOfTheComputerIsNeverGuessed) {
    emulator::Till till(device);
    printer.Set_Password(1);
    printer.TableNumber = 5;
    const struct {
        const char* zone;
        int chosen, result;
        const char* written;
    } cases[] = {
        {"AAA-3", 0, 0, "2"},    {"AAA-12", 0, 0, "11"}, {"AAA-3", 5, 0, "5"},
        {"UTC0", 0, -9, ""},     {"AAA-1", 0, -9, ""},   {"AAA5", 0, -9, ""},
        {"AAA-5:30", 0, -9, ""}, {"AAA-3", 12, -9, ""},
    };
    for (const auto& [zone, chosen, result, written] : cases) {
        SCOPED_TRACE(zone);
        setenv("TZ", zone, 1);
        tzset();
        till.set(17, 1, 63, "0");
        printer.FTimeZone = chosen;
        EXPECT_EQ(shifts::WriteTimeZone(printer), result) << printer.ResultCodeDescription;
        EXPECT_EQ(till.setting(17, 1, 63), *written ? written : "0");
        EXPECT_EQ(printer.FPassword, 1);
        EXPECT_EQ(printer.TableNumber, 5);
    }
    unsetenv("TZ");
    tzset();
}

}  // namespace
