// The register's clock: setting it, the time zone it stands in, and its time as text.

#include <fmt/format.h>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Vocabulary.h"
#include "platform/Date.h"
#include "platform/Machine.h"

namespace talvex {

int TFiscalPrinter::SetDate() { return Send(Cmd(0x22).Password().Date(FECRDate)); }
int TFiscalPrinter::ConfirmDate() { return Send(Cmd(0x23).Password().Date(FECRDate)); }

int TFiscalPrinter::SetTime() {
    const DateTime time = fromDate(FECRTime).value_or(DateTime{});
    return Send(
        Cmd(0x21).Password().Number(time.hour, 1).Number(time.minute, 1).Number(time.second, 1));
}

int TFiscalPrinter::WriteTimeZone() try {
    constexpr int easternmost = 11, modelWithOtherTables = 152;
    const int zone = FTimeZone ? FTimeZone : TimeZoneNumber(minutesEastOfUTC());
    if (zone < 1 || zone > easternmost) return InvalidParam("TimeZone");
    GetPrinterModel();
    const bool isOther = FUModel == modelWithOtherTables;
    const Kept password(FPassword, FPassw);
    Set_Password(SysAdminPassword);
    WriteTableInt(isOther ? table::Storage : table::Regional, 1, isOther ? 25 : 63, zone);
    return ClearResult();
} catch (const std::exception& error) {
    return HandleException(error);
}

std::string TFiscalPrinter::Get_TimeStr() const {
    const DateTime time = fromDate(FECRTime).value_or(DateTime{});
    return fmt::format("{:02}:{:02}:{:02}", time.hour, time.minute, time.second);
}

void TFiscalPrinter::Set_TimeStr(const std::string& value) {
    const auto time = textToDate(value);
    if (!time || *time < 0 || *time >= 1) throw InvalidProperty("TimeStr");
    FECRTime = *time;
}

}  // namespace talvex
