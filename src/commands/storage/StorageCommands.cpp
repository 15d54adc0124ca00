// The fiscal storage's state, and the documents of its own life: registrations, settlements, its
// end.

#include "commands/FiscalPrinter.h"
#include "commands/storage/DocumentReader.h"
#include "commands/storage/FormatChange.h"
#include "foundation/DriverError.h"
#include "foundation/Text.h"

namespace talvex {

int TFiscalPrinter::FNGetStatus() { return Send(Cmd(0xFF01).Password()); }
int TFiscalPrinter::FNGetSerial() { return Send(Cmd(0xFF02).Password()); }
int TFiscalPrinter::FNGetExpirationTime() { return Send(Cmd(0xFF03).Password()); }
int TFiscalPrinter::FNGetVersion() { return Send(Cmd(0xFF04).Password()); }
int TFiscalPrinter::FNGetImplementation() { return Send(Cmd(0xFF74).Password()); }
int TFiscalPrinter::FNGetFreeMemoryResource() { return Send(Cmd(0xFF63).Password()); }
int TFiscalPrinter::FNGetDocumentSize() { return Send(Cmd(0xFF75).Password()); }
int TFiscalPrinter::FNGetCurrentSessionParams() { return Send(Cmd(0xFF40).Password()); }
int TFiscalPrinter::FNGetInfoExchangeStatus() { return Send(Cmd(0xFF39).Password()); }
int TFiscalPrinter::FNGetOSUSupportStatus() { return Send(Cmd(0xFE0F).Number(2, 4)); }
int TFiscalPrinter::FNGetNonClearableSumm() { return Send(Cmd(0xFEF4).Number(0, 4)); }

// For receipts of type 0 the request is that of FNGetNonClearableSumm, which must leave the other
// sums alone: they may belong to the receipt that the host is about to close.
int TFiscalPrinter::FNGetNonClearableSummEx() {
    constexpr int withFourSums = 5;  // the last of the types
    asksForAllTotals_ = CheckType != withFourSums;
    const int code = Send(Cmd(0xFEF4).Byte(CheckType, 0, withFourSums).Number(0, 3));
    asksForAllTotals_ = false;
    return code;
}

int TFiscalPrinter::FNResetState() { return Send(Cmd(0xFF07).Password().Byte(RequestType)); }
int TFiscalPrinter::FNCancelDocument() {
    return endReceipt(ReceiptEnd::Cancelled, whenPrinted(Cmd(0xFF08).Password()));
}
int TFiscalPrinter::FNCountersSync() { return Send(Cmd(0xFF62).Password()); }

int TFiscalPrinter::ReadRNMTj() { return Send(Cmd(0x0F).Password()); }
int TFiscalPrinter::WriteRNMTj() { return Send(Cmd(0x0E).Password().Text(RNM, 16)); }

int TFiscalPrinter::FNBeginRegistrationReport() {
    return whenPrinted(Cmd(0xFF05).Password().Byte(ReportTypeInt));
}
int TFiscalPrinter::FNBuildRegistrationReport() { return SendAuth(registrationReport(0xFF06)); }
int TFiscalPrinter::FNBuildReregistrationReport() {
    return SendAuth(registrationReport(0xFF34).Byte(RegistrationReasonCode));
}

// A registration stands for ever, so a taxpayer's number that is too long is refused, not cut.
Command TFiscalPrinter::registrationReport(std::uint16_t code) {
    constexpr std::size_t innSize = 12, registrationNumberSize = 20;
    const std::string_view inn = trim(INN);
    const bool isNumber = !inn.empty() && inn.find_first_not_of("0123456789") == inn.npos;
    Command command = Cmd(code).Password();
    if (!isNumber || inn.size() > innSize) command.Fail(InvalidProperty("INN"));
    return command.PaddedText(inn, innSize)
        .PaddedText(KKTRegistrationNumber, registrationNumberSize)
        .Byte(TaxType)
        .Byte(WorkMode);
}

int TFiscalPrinter::FNGetFiscalizationResult() { return Send(Cmd(0xFF09).Password()); }
int TFiscalPrinter::FNGetFiscalizationResultByNumber() {
    return Send(Cmd(0xFF4C).Password().Byte(RegistrationNumber));
}

int TFiscalPrinter::FNBeginCalculationStateReport() { return whenPrinted(Cmd(0xFF37).Password()); }
int TFiscalPrinter::FNBuildCalculationStateReport() { return whenPrinted(Cmd(0xFF38).Password()); }
int TFiscalPrinter::FNBeginCloseFiscalMode() { return whenPrinted(Cmd(0xFF3D).Password()); }
int TFiscalPrinter::FNCloseFiscalMode() { return SendAuth(Cmd(0xFF3E).Password()); }

// What OpenSession may have to register first is refused once the opening has begun.
int TFiscalPrinter::FNBeginOpenSession() {
    return guarded([this] {
        formatChange_->EnsureFFD12();
        Check(whenPrinted(Cmd(0xFF41).Password()));
    });
}

int TFiscalPrinter::FNBeginCloseSession() { return whenPrinted(Cmd(0xFF42).Password()); }

int TFiscalPrinter::FNInterruptFiscalDocumentReading() {
    return guarded([this] { DocumentReader(*this).readAway(); });
}

std::string TFiscalPrinter::GetFiscalSignAsString() const {
    return std::to_string(static_cast<std::uint32_t>(FiscalSign));
}

}  // namespace talvex
