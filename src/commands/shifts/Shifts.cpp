#include "commands/shifts/Shifts.h"

#include <fmt/format.h>

#include <cmath>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/status/Status.h"
#include "commands/storage/FormatChange.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/PrinterModel.h"
#include "foundation/Texts.h"
#include "foundation/Version.h"
#include "platform/Machine.h"

namespace talvex::shifts {

namespace {

std::string universalTime() {
    constexpr double minutesOfDay = 24 * 60;
    const DATE date = toDate(localNow().time).value_or(0) - minutesEastOfUTC() / minutesOfDay;
    const DateTime time = fromDate(date).value_or(DateTime{});
    return fmt::format("{:04}-{:02}-{:02}T{:02}:{:02}:{:02}", time.year, time.month, time.day,
                       time.hour, time.minute, time.second);
}

void correctClock(TFiscalPrinter& p) {
    constexpr double secondsOfDay = 24 * 60 * 60;
    p.Log().Debug("Correct Date and time on OpenSession");
    p.Check(p.GetECRStatus());
    const DATE computer = toDate(localNow().time).value_or(0);
    const DATE device = p.FECRDate + p.FECRTime;
    p.Log().Debug("Current PC time: {}", dateToText(computer).value_or(""));
    p.Log().Debug("Current ECR time: {}", dateToText(device).value_or(""));
    if (std::abs(std::round((computer - device) * secondsOfDay)) >= secondsOfDay)
        RaiseError(result::ClocksDiffer, GetRes(text::ClocksDiffer));
    p.Log().Debug("Correcting Date and time on OpenSession");
    p.FECRDate = std::floor(computer);
    p.FECRTime = computer - p.FECRDate;
    p.Check(SetDate(p));
    p.Check(ConfirmDate(p));
    p.Check(SetTime(p));
}

// A correction that was cut off has left a date that nobody confirmed, and until then the register
// does nothing else.
void finishClockCorrection(TFiscalPrinter& p) {
    p.Check(status::GetStatus(p));
    if (p.FECRMode != mode::DateAwaited || !p.CorrectDateTimeOnOpenSession) return;
    correctClock(p);
    p.Check(status::GetStatus(p));
}

// Registers without such a table refuse it, which does no harm.
void writeDriverVersion(TFiscalPrinter& p) {
    p.Check(p.GetECRStatus());
    const Kept password(p.FPassword, p.FPassw);
    if (p.needsServicePassword()) p.Set_Password(p.ServicePassword);
    p.writeCell(table::Driver, 1, 1,
                fmt::format("talvex {} {}", GetFileVersionInfoStr(), universalTime()));
}

// What the register has done stays done, even if the paper ends while it prints.
void waitKeepingResult(TFiscalPrinter& p) {
    const Kept outcome(p.ResultCode, p.ResultCodeDescription);
    p.letPrinterFinish();
}

int closeShift(TFiscalPrinter& p) {
    const int code = p.SendAuth(p.Cmd(0x41).Password());
    waitKeepingResult(p);
    return code;
}

void tellOfShift(TFiscalPrinter& p, void (IBridgeEvents::*event)(const std::string&)) {
    p.Known().info.read.reset();
    p.tellBridge(
        [&](IBridgeEvents& bridge, const std::string& serial) { (bridge.*event)(serial); });
}

}  // namespace

int OpenSession(TFiscalPrinter& p) {
    const Kept password(p.FPassword, p.FPassw);
    const int code = p.guarded([&] {
        if (p.CorrectDateTimeOnOpenSession) finishClockCorrection(p);
        if (p.FAutoSetTimeZone != 0) {
            p.Log().Debug("Auto set time zone.");
            p.Log().Debug("Write table result = {}", WriteTimeZone(p));
            p.Set_Password(p.SysAdminPassword);  // in whose name the shift opens then
        }
        p.ChangeOfFormat().EnsureFFD12();
        if (!IsModelType2(p.GetPrinterModel().ModelID)) writeDriverVersion(p);
        if (p.CorrectDateTimeOnOpenSession) correctClock(p);
        p.Check(p.SendAuth(p.Cmd(0xE0).Password()));
    });
    if (code == result::Success) tellOfShift(p, &IBridgeEvents::ShiftOpened);
    return code;
}

int SafeOpenSession(TFiscalPrinter& p) {
    if (!p.AutoOpenSession) return result::Success;
    if (const int code = p.guarded([&] { finishClockCorrection(p); })) return code;
    if (p.FECRMode != mode::ShiftClosed) return result::Success;
    p.Log().Debug("Автоматическое открытие смены по настройке");
    const Kept serial(p.SerialNumber);  // of the item that is being sold, for its code
    int code = OpenSession(p);
    // Such a register opens the shift with its first receipt.
    if (code == refusal::UnknownCommand) code = p.ClearResult();
    if (code == result::Success) waitKeepingResult(p);
    return code;
}

int PrintReportWithCleaning(TFiscalPrinter& p) {
    int code = closeShift(p);
    if (code == refusal::JournalNotPrinted && p.PrintJournalBeforeZReport) {
        if ((code = p.GetECRStatus())) return code;
        ++p.SessionNumber;  // the status tells the last closed one
        if ((code = EKLZJournalOnSessionNumber(p))) return code;
        if ((code = p.letPrinterFinish())) return code;
        code = closeShift(p);
    }
    if (code == result::Success) tellOfShift(p, &IBridgeEvents::ShiftClosed);
    return code;
}

int EKLZJournalOnSessionNumber(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0xA6).Password().Word(p.SessionNumber));
}

int JournalOperation(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0xDF).Password().Byte(p.OperationType, 0, 1));
}

}  // namespace talvex::shifts
