#include "commands/storage/Storage.h"

#include "commands/FiscalPrinter.h"
#include "commands/storage/DocumentReader.h"
#include "commands/storage/FormatChange.h"
#include "foundation/DriverError.h"
#include "foundation/Text.h"

namespace talvex::storage {

namespace {

// A registration stands for ever, so a taxpayer's number that is too long is refused, not cut.
Command registrationReport(TFiscalPrinter& p, std::uint16_t code) {
    constexpr std::size_t innSize = 12, registrationNumberSize = 20;
    const std::string_view inn = trim(p.INN);
    const bool isNumber = !inn.empty() && inn.find_first_not_of("0123456789") == inn.npos;
    Command command = p.Cmd(code).Password();
    if (!isNumber || inn.size() > innSize) command.Fail(InvalidProperty("INN"));
    return command.PaddedText(inn, innSize)
        .PaddedText(p.KKTRegistrationNumber, registrationNumberSize)
        .Byte(p.TaxType)
        .Byte(p.WorkMode);
}

}  // namespace

int FNGetStatus(TFiscalPrinter& p) { return p.WithPassword<0xFF01>(); }
int FNGetVersion(TFiscalPrinter& p) { return p.WithPassword<0xFF04>(); }
int FNGetFreeMemoryResource(TFiscalPrinter& p) { return p.WithPassword<0xFF63>(); }
int FNGetCurrentSessionParams(TFiscalPrinter& p) { return p.WithPassword<0xFF40>(); }
int FNGetFiscalizationResult(TFiscalPrinter& p) { return p.WithPassword<0xFF09>(); }
int FNGetSerial(TFiscalPrinter& p) { return p.WithPassword<0xFF02>(); }
int FNGetExpirationTime(TFiscalPrinter& p) { return p.WithPassword<0xFF03>(); }
int FNGetInfoExchangeStatus(TFiscalPrinter& p) { return p.WithPassword<0xFF39>(); }
int FNGetOSUSupportStatus(TFiscalPrinter& p) { return p.Send(p.Cmd(0xFE0F).Number(2, 4)); }
int FNGetNonClearableSumm(TFiscalPrinter& p) { return p.Send(p.Cmd(0xFEF4).Number(0, 4)); }

// For receipts of type 0 the request is that of FNGetNonClearableSumm, which must leave the other
// sums alone: they may belong to the receipt that the host is about to close.
int FNGetNonClearableSummEx(TFiscalPrinter& p) {
    constexpr int withFourSums = 5;  // the last of the types
    p.AsksForAllTotals = p.CheckType != withFourSums;
    const int code = p.Send(p.Cmd(0xFEF4).Byte(p.CheckType, 0, withFourSums).Number(0, 3));
    p.AsksForAllTotals = false;
    return code;
}

int FNResetState(TFiscalPrinter& p) { return p.Send(p.Cmd(0xFF07).Password().Byte(p.RequestType)); }
int FNCancelDocument(TFiscalPrinter& p) {
    return p.endReceipt(ReceiptEnd::Cancelled, p.PrintWithPassword<0xFF08>());
}

int WriteRNMTj(TFiscalPrinter& p) { return p.Send(p.Cmd(0x0E).Password().Text(p.RNM, 16)); }

int FNBeginRegistrationReport(TFiscalPrinter& p) {
    return p.whenPrinted(p.Cmd(0xFF05).Password().Byte(p.ReportTypeInt));
}
int FNBuildRegistrationReport(TFiscalPrinter& p) {
    return p.SendAuth(registrationReport(p, 0xFF06));
}
int FNBuildReregistrationReport(TFiscalPrinter& p) {
    return p.SendAuth(registrationReport(p, 0xFF34).Byte(p.RegistrationReasonCode));
}

int FNGetFiscalizationResultByNumber(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0xFF4C).Password().Byte(p.RegistrationNumber));
}

int FNBuildCalculationStateReport(TFiscalPrinter& p) { return p.PrintWithPassword<0xFF38>(); }
int FNCloseFiscalMode(TFiscalPrinter& p) { return p.SendAuth(p.Cmd(0xFF3E).Password()); }

// What OpenSession may have to register first is refused once the opening has begun.
int FNBeginOpenSession(TFiscalPrinter& p) {
    return p.guarded([&] {
        p.ChangeOfFormat().EnsureFFD12();
        p.Check(p.PrintWithPassword<0xFF41>());
    });
}

int FNInterruptFiscalDocumentReading(TFiscalPrinter& p) {
    return p.guarded([&] { DocumentReader(p).readAway(); });
}

std::string FiscalSignAsString(TFiscalPrinter& p) {
    return std::to_string(static_cast<std::uint32_t>(p.FiscalSign));
}

}  // namespace talvex::storage
