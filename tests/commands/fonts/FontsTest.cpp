/*
 * Asks a register about its fonts, with canned replies set over an emulated till, and checks both
 * the results and the traffic. Newer registers are asked directly and the answer is remembered
 * until Disconnect, while older ones are judged by model and table settings. These questions are
 * side work for the driver, so the host's own properties and password must look untouched
 * afterwards, even when a question fails.
 */
#include "commands/PrinterFixture.h"
#include "commands/fonts/Fonts.h"
#include "commands/service/Service.h"
#include "emulator/till/Till.h"

using namespace talvex;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Fonts : public PrinterFixture {
  protected:
    Fonts() {
        // 29 is 1D in the commands, which tells the administrator's password from the usual 30, or
        // 1E.
        printer.SysAdminPassword = 29;
        service::Beep(printer);
        sent();
    }
    emulator::Till till{device};
};

TEST_F(Fonts, LineLengthIsLearntOnceAndLeavesTheHostsValuesAlone) {
    TLogicDevices& devices = printer.Devices();
    devices.AddLD();
    devices.SetActiveLD();
    devices.FLDNumber = 77;
    devices.FLDName = "being edited";
    printer.FontType = 2;
    // The bytes 80 01 make 0x0180 = 384, and 384 / 12 gives 32 characters.
    device.answer("26", "26 00 80 01 0C 18 04");  // 384 dots by 12
    EXPECT_EQ(fonts::GetCharLineLength(printer), 32);
    EXPECT_EQ(fonts::GetCharLineLength(printer), 32);
    // One command for two calls. It asks for font 1 although the host has FontType 2, and uses the
    // administrator's password.
    EXPECT_THAT(sent(), ElementsAre("26 1D 00 00 00 01"));
    EXPECT_EQ(printer.FontType, 2);
    EXPECT_EQ(printer.FPassw, 30);
    EXPECT_EQ(devices.FLDNumber, 77);
    // The learnt length must not leak into the device the host is editing, nor may that edit reach
    // the stored one.
    EXPECT_EQ(devices.FLDCharLineLength, 0);
    EXPECT_EQ(devices.ItemByNumber(1)->FLDName, "");
}

TEST_F(Fonts, LineLengthOfASilentRegisterIsAnError) {
    device.answer("26", "26 7E");
    EXPECT_THROW(fonts::GetCharLineLength(printer), EDriverError);
    // The password is put back although the call left by an exception.
    EXPECT_EQ(printer.FPassw, 30);
    // 11 dots hold no whole character of 12, so 40 is returned instead of zero.
    device.answer("26", "26 00 0B 00 0C 18 04");  // narrower than a character
    EXPECT_EQ(fonts::GetCharLineLength(printer), 40);
}

TEST_F(Fonts, DefaultFontIsASetting) {
    for (const auto& [setting, font] : {std::pair{"1F 00 02", 2}, {"1F 00 00", 1}}) {
        device.answer("1F 1D000000 08 0100 17", setting);
        EXPECT_EQ(fonts::ReadDefaultFont(printer), font);
        // Forgets the remembered font, so that the next setting is really read.
        printer.Disconnect();
    }
    device.answer("2E", "2E 5E");
    EXPECT_EQ(fonts::ReadDefaultFont(printer), 1) << "the register has no such setting";
    sent();
    // The fallback is remembered like a real answer: the second call sends nothing.
    EXPECT_EQ(fonts::ReadDefaultFont(printer), 1);
    EXPECT_THAT(sent(), IsEmpty());
}

// Registers of older protocols cannot be asked.
TEST_F(Fonts, OlderRegistersAreKnownByTheirModels) {
    // Settings are keyed by the field asked for in table 1, row 1. The two rows of one model
    // differ only in field 33, which turns the height from 11 to 28. A font the model lacks is
    // refused with -9.
    const struct {
        const char* metrics;
        int font;
        std::map<int, const char*> settings;  // by field
        int result, printWidth, width, height;
    } cases[] = {
        {"00 00 01 03 00", 2, {}, 0, 432, 24, 45},
        {"00 00 01 03 00", 3, {}, -9, 0, 0, 0},
        {"05 00 01 04 00", 5, {{9, "00"}}, 0, 380, 10, 19},
        {"00 00 01 04 09", 1, {{33, "01"}, {31, "08"}}, 0, 600, 12, 11},
        {"00 00 01 04 09", 1, {{33, "00"}, {31, "08"}}, 0, 600, 12, 28},
        {"00 00 01 04 05", 2, {{36, "05"}}, 0, 360, 18, 12},
        {"00 00 01 04 00", 1, {{31, "01"}}, 0, 432, 12, 12},
        {"00 00 01 04 03", 1, {}, 55, 0, 0, 0},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(std::string(row.metrics) + " font " + std::to_string(row.font));
        device.answer("FC", std::string("FC 00 ") + row.metrics + " 00 41");
        for (const auto& [field, value] : row.settings)
            device.answer(
                "1F 1E 00 00 00 01 01 00 " + emulator::toHex({static_cast<std::uint8_t>(field)}),
                std::string("1F 00 ") + value);
        // Without a new connection the model of the previous row would stay known. The zeroed
        // results show that a failing row writes nothing.
        printer.Disconnect();
        printer.FPrintWidth = printer.FCharWidth = printer.FCharHeight = 0;
        printer.FontType = row.font;
        printer.ValueOfFieldString = "host's";
        EXPECT_EQ(fonts::GetFontMetrics(printer), row.result) << printer.ResultCodeDescription;
        EXPECT_EQ(printer.FPrintWidth, row.printWidth);
        EXPECT_EQ(printer.FCharWidth, row.width);
        EXPECT_EQ(printer.FCharHeight, row.height);
        // Settings are read through the table commands, yet the host's field value has to remain.
        EXPECT_EQ(printer.ValueOfFieldString, "host's");
    }
    // No row may fall back on asking the register for its metrics.
    EXPECT_EQ(device.executed("26"), 0);
}

}  // namespace
