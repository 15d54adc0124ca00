/*
 * Requests to the fiscal memory are built here from the properties of the printer passed in, with
 * each function chaining its fields in the order they are sent and returning the outcome. Most of
 * them are a single command; setting the serial number chooses between two by the model, and the
 * short report by dates checks its range first. Session dates are kept as separate day, month and
 * year bytes, and the accessors at the end convert them from and to DATE.
 */
#include "commands/memory/FiscalMemory.h"

#include <array>
#include <tuple>

#include "commands/FiscalPrinter.h"
#include "foundation/DriverError.h"
#include "foundation/ECRDate.h"
#include "foundation/Text.h"
#include "platform/Date.h"

namespace talvex::memory {

namespace {

// These are the greatest values allowed, not field sizes. The byte count next to each use has room
// for them as a binary number: five bytes reach about 1.1 trillion, enough for twelve digits.
constexpr std::int64_t eightDigits = 99'999'999, twelveDigits = 999'999'999'999,
                       fourteenDigits = 99'999'999'999'999;

using DateBytes = std::array<std::uint8_t, 3>;  // day, month, year since 2000

DATE dateOf(const DateBytes& bytes) { return Str2Date(bytes, 0); }

std::tuple<std::uint8_t, std::uint8_t, std::uint8_t> bytesOf(DATE value) {
    // A DATE that can't be converted doesn't fail here; the parts of a default DateTime are stored
    // instead.
    const DateTime date = fromDate(value).value_or(DateTime{});
    // The year is cut to one byte: 2024 gives 24, but 1999 gives -1, which is stored as 255.
    // GetShortReportInDatesRange relies on this to recognize early years.
    return {date.day, date.month, date.year - 2000};
}

}  // namespace

int Fiscalization(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0x65)
                      .Password()
                      .InspectorPassword()
                      .Digits(p.RNM, twelveDigits, 5)
                      .Digits(p.INN, twelveDigits, 6));
}

// Both numbers may have fourteen digits here. RNM grows to seven bytes, while INN stays at six,
// which reach about 281 trillion.
int FiscalizationWithLongRNM(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0x0D)
                      .Password()
                      .InspectorPassword()
                      .Digits(p.RNM, fourteenDigits, 7)
                      .Digits(p.INN, fourteenDigits, 6));
}

int GetFiscalizationParameters(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0x69).Password().Byte(p.RegistrationNumber));
}

int SetSerialNumber(TFiscalPrinter& p) {
    constexpr int length = 16;
    return p.guarded([&] {
        if (p.GetPrinterModel().GetCapFN()) {
            // The length is checked on the property as the host set it. After padding it would be
            // 16 even for an empty number. "123" goes out as thirteen zeros and 123.
            p.Check(p.Send(p.Cmd(0xFEF5)
                               .CheckLength(p.SerialNumber, 1, length)
                               .Text(AddLeadingZeros(p.SerialNumber, length), length)));
        } else {
            // Without a fiscal storage the number goes as a binary value of four bytes, so it is
            // limited to eight digits and must be numeric.
            p.Check(p.Send(p.Cmd(0x60).Password().Digits(p.SerialNumber, eightDigits, 4)));
        }
    });
}

int SetLongSerialNumber(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0x0E).Password().Digits(p.SerialNumber, fourteenDigits, 7));
}

int InitFM(TFiscalPrinter& p) { return p.Send(p.Cmd(0x61)); }
int GetFMRecordsSum(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0x62).Password().Byte(p.TypeOfSumOfEntriesFM));
}
int CheckFM(TFiscalPrinter& p) { return p.Send(p.Cmd(0x6A).Password().Byte(p.CheckingType, 0, 4)); }

int FiscalReportForDatesRange(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0x66).Password().Byte(p.ReportType).SessionDates());
}
int FiscalReportForSessionRange(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0x67).Password().Byte(p.ReportType).SessionNumbers());
}

int GetShortReportInSessionRange(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0xD2).Password().SessionNumbers(9999));
}

int GetShortReportInDatesRange(TFiscalPrinter& p) {
    // The command is built before the dates are checked, and a bad date is then recorded in it, so
    // the error comes back through Send like that of any other field.
    Command command = p.Cmd(0xD3).Password().SessionDates();
    // A year of the last century has gone round to the end of the byte.
    const auto isEarly = [](DATE date, int year) { return date == 0 || year >= 100; };
    // The two tests catch different things: 0 is a date that doesn't exist, such as day 31 of
    // month 2, while 100 or more is a year that didn't fit, such as 255 for 1999.
    if (isEarly(Get_FirstSessionDate(p), p.FFirstSessionYear))
        command.Fail(InvalidProperty("FirstSessionDate"));
    if (isEarly(Get_LastSessionDate(p), p.FLastSessionYear))
        command.Fail(InvalidProperty("LastSessionDate"));
    return p.Send(command);
}

DATE Get_FirstSessionDate(TFiscalPrinter& p) {
    return dateOf({p.FFirstSessionDay, p.FFirstSessionMonth, p.FFirstSessionYear});
}
DATE Get_LastSessionDate(TFiscalPrinter& p) {
    return dateOf({p.FLastSessionDay, p.FLastSessionMonth, p.FLastSessionYear});
}

void Set_FirstSessionDate(TFiscalPrinter& p, DATE value) {
    // The order in tie must match that of bytesOf: day, month, year.
    std::tie(p.FFirstSessionDay, p.FFirstSessionMonth, p.FFirstSessionYear) = bytesOf(value);
}
void Set_LastSessionDate(TFiscalPrinter& p, DATE value) {
    std::tie(p.FLastSessionDay, p.FLastSessionMonth, p.FLastSessionYear) = bytesOf(value);
}

}  // namespace talvex::memory
