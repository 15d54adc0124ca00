// The fiscal memory of older registers: fiscalization, its records and the reports from them.

#include <array>
#include <tuple>

#include "commands/FiscalPrinter.h"
#include "foundation/DriverError.h"
#include "foundation/ECRDate.h"
#include "foundation/Text.h"
#include "platform/Date.h"

namespace talvex {

namespace {

// The limits are counted in decimal digits, but the fields are binary: 99,999,999 fits four bytes,
// which reach 4,294,967,295.
constexpr std::int64_t eightDigits = 99'999'999, twelveDigits = 999'999'999'999,
                       fourteenDigits = 99'999'999'999'999;

using DateBytes = std::array<std::uint8_t, 3>;  // day, month, year since 2000

DATE dateOf(const DateBytes& bytes) { return Str2Date(bytes, 0); }

// Turns a DATE into the three bytes that the requests send, in the order of DateBytes.
std::tuple<std::uint8_t, std::uint8_t, std::uint8_t> bytesOf(DATE value) {
    const DateTime date = fromDate(value).value_or(DateTime{});
    // Only 2000 to 2255 fit the byte. 1980 gives -20, which is stored as 236 and looks like a year
    // far ahead.
    return {date.day, date.month, date.year - 2000};
}

}  // namespace

int TFiscalPrinter::Fiscalization() {
    return Send(Cmd(0x65)
                    .Password()
                    .InspectorPassword()
                    .Digits(RNM, twelveDigits, 5)
                    .Digits(INN, twelveDigits, 6));
}

// The fields and their order are those of Fiscalization; only the limits and the width of RNM
// differ, seven bytes instead of five.
int TFiscalPrinter::FiscalizationWithLongRNM() {
    return Send(Cmd(0x0D)
                    .Password()
                    .InspectorPassword()
                    .Digits(RNM, fourteenDigits, 7)
                    .Digits(INN, fourteenDigits, 6));
}

// RegistrationNumber selects the registration to read. The answer replaces RNM and INN, which
// Fiscalization sends, so they must be set again before fiscalizing with other values.
int TFiscalPrinter::GetFiscalizationParameters() {
    return Send(Cmd(0x69).Password().Byte(RegistrationNumber));
}

int TFiscalPrinter::SetSerialNumber() {
    constexpr int length = 16;
    return guarded([this] {
        if (GetPrinterModel().GetCapFN()) {
            // This command takes the number as text and carries no password. CheckLength looks at
            // the unpadded number, so an empty one is refused instead of going out as sixteen
            // zeros.
            Check(Send(Cmd(0xFEF5)
                           .CheckLength(SerialNumber, 1, length)
                           .Text(AddLeadingZeros(SerialNumber, length), length)));
        } else {
            // A number of nine digits or more exceeds the limit here; SetLongSerialNumber takes up
            // to fourteen.
            Check(Send(Cmd(0x60).Password().Digits(SerialNumber, eightDigits, 4)));
        }
    });
}

int TFiscalPrinter::SetLongSerialNumber() {
    return Send(Cmd(0x0E).Password().Digits(SerialNumber, fourteenDigits, 7));
}

// Of the two numbers, the answer fields fill only RNM, with the whole payload as text.
int TFiscalPrinter::GetLongSerialNumberAndLongRNM() { return Send(Cmd(0x0F).Password()); }

// The one request here besides 0xFEF5 that is sent without a password.
int TFiscalPrinter::InitFM() { return Send(Cmd(0x61)); }
int TFiscalPrinter::GetFMRecordsSum() {
    return Send(Cmd(0x62).Password().Byte(TypeOfSumOfEntriesFM));
}
int TFiscalPrinter::GetLastFMRecordDate() { return Send(Cmd(0x63).Password()); }
// The answer fills the first and last session, dates and numbers alike, so a range report sent
// next covers that range unless the host changes it.
int TFiscalPrinter::GetRangeDatesAndSessions() { return Send(Cmd(0x64).Password()); }
int TFiscalPrinter::CheckFM() { return Send(Cmd(0x6A).Password().Byte(CheckingType, 0, 4)); }

int TFiscalPrinter::FiscalReportForDatesRange() {
    return Send(Cmd(0x66).Password().Byte(ReportType).SessionDates());
}
int TFiscalPrinter::FiscalReportForSessionRange() {
    return Send(Cmd(0x67).Password().Byte(ReportType).SessionNumbers());
}
int TFiscalPrinter::InterruptFullReport() { return Send(Cmd(0x68).Password()); }

int TFiscalPrinter::GetShortReportInSessionRange() {
    // 9999 is passed as the limit for the shift numbers; FiscalReportForSessionRange leaves it at
    // the default.
    return Send(Cmd(0xD2).Password().SessionNumbers(9999));
}

int TFiscalPrinter::GetShortReportInDatesRange() {
    // The range is sent from the day, month and year bytes, and the checks below read the same
    // ones.
    Command command = Cmd(0xD3).Password().SessionDates();
    // A year of the last century has gone round to the end of the byte.
    const auto isEarly = [](DATE date, int year) { return date == 0 || year >= 100; };
    // Looking at the year is needed besides the date, because 236 for 1980 may still make a date.
    // Years up to 99, that is 2099, pass.
    if (isEarly(Get_FirstSessionDate(), FFirstSessionYear))
        command.Fail(InvalidProperty("FirstSessionDate"));
    // The last date is tested on its own, so the error names the property at fault.
    if (isEarly(Get_LastSessionDate(), FLastSessionYear))
        command.Fail(InvalidProperty("LastSessionDate"));
    return Send(command);
}

// The date is put together on each call, so it also shows what an answer wrote into the three
// bytes, not only what the host set.
DATE TFiscalPrinter::Get_FirstSessionDate() const {
    return dateOf({FFirstSessionDay, FFirstSessionMonth, FFirstSessionYear});
}
DATE TFiscalPrinter::Get_LastSessionDate() const {
    return dateOf({FLastSessionDay, FLastSessionMonth, FLastSessionYear});
}

void TFiscalPrinter::Set_FirstSessionDate(DATE value) {
    // The three bytes are replaced together, so no part of an earlier date stays behind.
    std::tie(FFirstSessionDay, FFirstSessionMonth, FFirstSessionYear) = bytesOf(value);
}
void TFiscalPrinter::Set_LastSessionDate(DATE value) {
    std::tie(FLastSessionDay, FLastSessionMonth, FLastSessionYear) = bytesOf(value);
}

}  // namespace talvex
