// The register's clock: setting it, the time zone it stands in, and its time as text.

#include <fmt/format.h>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/shifts/Shifts.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/TimeZones.h"
#include "platform/Date.h"

namespace talvex::shifts {

int SetDate(TFiscalPrinter& p) { return p.whenPrinted(p.Cmd(0x22).Password().Date(p.FECRDate)); }
int ConfirmDate(TFiscalPrinter& p) {
    return p.whenPrinted(p.Cmd(0x23).Password().Date(p.FECRDate));
}

int SetTime(TFiscalPrinter& p) {
    const DateTime time = fromDate(p.FECRTime).value_or(DateTime{});
    return p.whenPrinted(
        p.Cmd(0x21).Password().Number(time.hour, 1).Number(time.minute, 1).Number(time.second, 1));
}

int WriteTimeZone(TFiscalPrinter& p) try {
    constexpr int modelWithOtherTables = 152;
    const int zone = p.FTimeZone ? p.FTimeZone : GetSystemTimeZone().value_or(0);
    if (zone < westernmostZone || zone > easternmostZone) return p.InvalidParam("TimeZone");
    p.GetPrinterModel();
    const bool isOther = p.FUModel == modelWithOtherTables;
    const Kept password(p.FPassword, p.FPassw);
    p.Set_Password(p.SysAdminPassword);
    p.WriteTableInt(isOther ? table::Storage : table::Regional, 1, isOther ? 25 : 63, zone);
    return p.ClearResult();
} catch (const std::exception& error) {
    return p.HandleException(error);
}

std::string Get_TimeStr(TFiscalPrinter& p) {
    const DateTime time = fromDate(p.FECRTime).value_or(DateTime{});
    return fmt::format("{:02}:{:02}:{:02}", time.hour, time.minute, time.second);
}

void Set_TimeStr(TFiscalPrinter& p, const std::string& value) {
    const auto time = textToDate(value);
    if (!time || *time < 0 || *time >= 1) throw InvalidProperty("TimeStr");
    p.FECRTime = *time;
}

}  // namespace talvex::shifts
