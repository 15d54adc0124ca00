/*
 * Builds the journal and activation commands from the printer's properties, and turns the stored
 * time of the last control code into dates and texts. Send is driven by one table: it looks the
 * command code up, and the function in that row appends the fields that belong behind the
 * password. The LastCode functions send nothing; they read the FLastKPK fields, which the
 * journal's state answer 0xAD fills, so that state has to be asked for first.
 */
#include "commands/journal/Journal.h"

#include <algorithm>

#include "commands/FiscalPrinter.h"
#include "foundation/BinUtils.h"
#include "foundation/DriverError.h"
#include "foundation/ECRDate.h"
#include "foundation/Format.h"
#include "foundation/Text.h"

namespace talvex::journal {

namespace {

using Printer = TFiscalPrinter;

constexpr std::int64_t eightDigits = 99'999'999;

// The numbers by which tax offices know a register and its owner.
void addNumber(Command& command, const std::string& property, std::string_view name) {
    // Fourteen digits stay below 2 to the power of 48, so a number that passes the check fits the
    // six bytes.
    constexpr std::int64_t fourteenDigits = 99'999'999'999'999;
    constexpr std::size_t size = 6;
    const auto number = textToInteger(property);
    if (!number || *number < 0 || *number > fourteenDigits) throw InvalidProperty(name);
    command.Data(IntToBin(*number, size));
}

// Six decimal digits fill three bytes at two digits a byte, so 1234 goes out as 00 12 34.
void addPermit(Command& command, const Printer& p) {
    constexpr int most = 999'998;
    constexpr std::size_t size = 3;
    if (p.PermitActivizationCode < 0 || p.PermitActivizationCode > most)
        command.Fail(InvalidProperty("PermitActivizationCode"));
    command.Data(AddLeadingZerobytes(Int64ToBCDStr2(p.PermitActivizationCode), size));
}

// What stands behind the password. A report is printed by the first of its codes, and made ready
// for reading by the last.
constexpr struct {
    // Places that a row leaves out are 0, so 0 must not be passed to Send as a code: it would
    // match the shorter rows.
    int codes[3];
    void (*add)(Command& command, const Printer& p);
} fields[] = {
    {{0xA0, 0xB6},
     [](Command& c, const Printer& p) { c.Byte(p.ReportType).Byte(p.Department).SessionDates(); }},
    {{0xA1, 0xB7},
     [](Command& c, const Printer& p) {
         c.Byte(p.ReportType).Byte(p.Department).SessionNumbers();
     }},
    {{0xA2, 0xB8}, [](Command& c, const Printer& p) { c.Byte(p.ReportType).SessionDates(); }},
    {{0xA3, 0xB9}, [](Command& c, const Printer& p) { c.Byte(p.ReportType).SessionNumbers(); }},
    {{0xA4, 0xB4, 0xBA}, [](Command& c, const Printer& p) { c.Word(p.SessionNumber); }},
    {{0xA5, 0xB5}, [](Command& c, const Printer& p) { c.Long(p.KPKNumber, 0, eightDigits); }},
    {{0xBC}, [](Command& c, const Printer& p) { c.Byte(p.EKLZResultCode); }},
    {{0xCD}, [](Command& c, const Printer& p) { c.Byte(p.RegistrationNumber, 1); }},
    {{0xE9}, [](Command& c, const Printer& p) { c.Byte(p.CustomerCode); }},
    {{0xEB}, [](Command& c, const Printer& p) { addNumber(c, p.INN, "INN"); }},
    {{0xEC}, addPermit},
    {{0xED},
     [](Command& c, const Printer& p) { addNumber(c, p.INN, "INN"), addNumber(c, p.RNM, "RNM"); }},
};

}  // namespace

int Send(TFiscalPrinter& p, int code) try {
    // A code that stands in no row goes out with the password alone. 0xBA, for one, matches the
    // third place of its row and gets SessionNumber as a word.
    Command command = p.Cmd(static_cast<std::uint16_t>(code)).Password();
    for (const auto& [codes, add] : fields)
        if (std::ranges::find(codes, code) != std::end(codes)) add(command, p);
    return p.Send(command);
} catch (const EDriverError& error) {
    return p.HandleException(error);  // a number of register or owner that is none
}

DATE LastCodeDate(TFiscalPrinter& p) {
    return ECRDateTimeToDateTime({p.FLastKPKDay, p.FLastKPKMonth, p.FLastKPKYear, 0, 0, 0});
}
DATE LastCodeTime(TFiscalPrinter& p) {
    // The journal tells hours and minutes only, so the seconds are 0.
    const std::uint8_t time[] = {p.FLastKPKHour, p.FLastKPKMin, 0};
    return Str2Time(time, 0);
}
std::string LastCodeDateText(TFiscalPrinter& p) {
    // The year is kept as an offset from 2000: day 5, month 3 and year 24 give "05.03.2024". The
    // numbers are not checked, so an impossible date still shows as it was received.
    return Format("%.2d.%.2d.%.4d", p.FLastKPKDay, p.FLastKPKMonth, 2000 + p.FLastKPKYear);
}
std::string LastCodeTimeText(TFiscalPrinter& p) {
    return Format("%.2d:%.2d:00", p.FLastKPKHour, p.FLastKPKMin);
}

}  // namespace talvex::journal
