// Opening and closing the shift, with what has to be in order before.

#include <fmt/format.h>

#include <cmath>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/storage/FormatChange.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/PrinterModel.h"
#include "foundation/Texts.h"
#include "foundation/Version.h"
#include "platform/Machine.h"

namespace talvex {

namespace {

std::string universalTime() {
    constexpr double minutesOfDay = 24 * 60;
    const DATE date = toDate(localNow().time).value_or(0) - minutesEastOfUTC() / minutesOfDay;
    const DateTime time = fromDate(date).value_or(DateTime{});
    return fmt::format("{:04}-{:02}-{:02}T{:02}:{:02}:{:02}", time.year, time.month, time.day,
                       time.hour, time.minute, time.second);
}

}  // namespace

int TFiscalPrinter::OpenSession() {
    const Kept password(FPassword, FPassw);
    const int code = guarded([this] {
        if (CorrectDateTimeOnOpenSession) finishClockCorrection();
        if (FAutoSetTimeZone != 0) {
            logger_.Debug("Auto set time zone.");
            logger_.Debug("Write table result = {}", WriteTimeZone());
            Set_Password(SysAdminPassword);  // in whose name the shift opens then
        }
        formatChange_->EnsureFFD12();
        if (!IsModelType2(GetPrinterModel().ModelID)) writeDriverVersion();
        if (CorrectDateTimeOnOpenSession) correctClock();
        Check(SendAuth(Cmd(0xE0).Password()));
    });
    if (code == result::Success) tellOfShift(&IBridgeEvents::ShiftOpened);
    return code;
}

// For what needs an open shift, when the host leaves it to the driver to open one.
int TFiscalPrinter::SafeOpenSession() {
    if (!AutoOpenSession) return result::Success;
    if (const int code = guarded([this] { finishClockCorrection(); })) return code;
    if (FECRMode != mode::ShiftClosed) return result::Success;
    logger_.Debug("Автоматическое открытие смены по настройке");
    int code = OpenSession();
    // Such a register opens the shift with its first receipt.
    if (code == refusal::UnknownCommand) code = ClearResult();
    if (code == result::Success) waitKeepingResult();
    return code;
}

int TFiscalPrinter::PrintReportWithCleaning() {
    int code = closeShift();
    if (code == refusal::JournalNotPrinted && PrintJournalBeforeZReport) {
        if ((code = GetECRStatus())) return code;
        ++SessionNumber;  // the status tells the last closed one
        if ((code = EKLZJournalOnSessionNumber())) return code;
        if ((code = letPrinterFinish())) return code;
        code = closeShift();
    }
    if (code == result::Success) tellOfShift(&IBridgeEvents::ShiftClosed);
    return code;
}

int TFiscalPrinter::EKLZJournalOnSessionNumber() {
    return Send(Cmd(0xA6).Password().Word(SessionNumber));
}

int TFiscalPrinter::closeShift() {
    const int code = SendAuth(Cmd(0x41).Password());
    waitKeepingResult();
    return code;
}

// What the register has done stays done, even if the paper ends while it prints.
void TFiscalPrinter::waitKeepingResult() {
    const Kept outcome(ResultCode, ResultCodeDescription);
    letPrinterFinish();
}

// Registers without such a table refuse it, which does no harm.
void TFiscalPrinter::writeDriverVersion() {
    Check(GetECRStatus());
    const Kept password(FPassword, FPassw);
    if (needsServicePassword()) Set_Password(ServicePassword);
    writeCell(table::Driver, 1, 1,
              fmt::format("talvex {} {}", GetFileVersionInfoStr(), universalTime()));
}

// A correction that was cut off has left a date that nobody confirmed, and until then the register
// does nothing else.
void TFiscalPrinter::finishClockCorrection() {
    Check(GetShortECRStatus());
    if (FECRMode != mode::DateAwaited || !CorrectDateTimeOnOpenSession) return;
    correctClock();
    Check(GetShortECRStatus());
}

void TFiscalPrinter::correctClock() {
    constexpr double secondsOfDay = 24 * 60 * 60;
    logger_.Debug("Correct Date and time on OpenSession");
    Check(GetECRStatus());
    const DATE computer = toDate(localNow().time).value_or(0);
    const DATE device = FECRDate + FECRTime;
    logger_.Debug("Current PC time: {}", dateToText(computer).value_or(""));
    logger_.Debug("Current ECR time: {}", dateToText(device).value_or(""));
    if (std::abs(std::round((computer - device) * secondsOfDay)) >= secondsOfDay)
        RaiseError(result::ClocksDiffer, GetRes(text::ClocksDiffer));
    logger_.Debug("Correcting Date and time on OpenSession");
    FECRDate = std::floor(computer);
    FECRTime = computer - FECRDate;
    Check(SetDate());
    Check(ConfirmDate());
    Check(SetTime());
}

void TFiscalPrinter::tellOfShift(void (IBridgeEvents::*event)(const std::string&)) {
    known_.info.read.reset();
    tellBridge([&](IBridgeEvents& bridge, const std::string& serial) { (bridge.*event)(serial); });
}

void TFiscalPrinter::tellBridge(
    FunctionRef<void(IBridgeEvents&, const std::string& serialNumber)> event) {
    // Nobody can have subscribed to a register that the bridge has not yet asked about.
    if (!bridgeEvents_ || !known_.isPublished) return;
    try {
        if (bridgeEvents_->IsSubscribed(publishedSerial_)) event(*bridgeEvents_, publishedSerial_);
    } catch (const std::exception& error) {
        logger_.Error("{}", error.what());
    }
}

}  // namespace talvex
