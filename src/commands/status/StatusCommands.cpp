// Queries of the register's state, and the small commands with which waiting for it works.

#include <talvex/talvex.h>

#include "commands/FiscalPrinter.h"
#include "commands/status/DeviceTexts.h"
#include "foundation/CodePage.h"
#include "foundation/DriverError.h"
#include "foundation/Vocabulary.h"

namespace talvex {

int TFiscalPrinter::GetShortECRStatus() { return Send(Cmd(0x10).Password()); }
int TFiscalPrinter::GetECRStatus() { return Send(Cmd(0x11).Password()); }
int TFiscalPrinter::GetDeviceMetrics() { return Send(Cmd(0xFC)); }
int TFiscalPrinter::GetECRPrinterStatus() { return Send(Cmd(0xF9).Password()); }
int TFiscalPrinter::GetIBMStatus() { return Send(Cmd(0xD0).Password()); }
int TFiscalPrinter::GetShortIBMStatus() { return Send(Cmd(0xD1).Password()); }

// An explicit setting of StatusCommand wins. Under any other value the capability decides: the
// short query goes out where GetCapGetShortECRStatus is true, the long one otherwise.
int TFiscalPrinter::GetStatus() {
    if (StatusCommand == STATUS_COMMAND_SHORT) return GetShortECRStatus();
    if (StatusCommand == STATUS_COMMAND_LONG) return GetECRStatus();
    return GetCapGetShortECRStatus() ? GetShortECRStatus() : GetECRStatus();
}

// Both numbers are given the bounds 0 and 99'999'999. As numbers they keep no leading zeros, so
// 00001234 and 1234 are the same password. The operator's password is not part of this command.
int TFiscalPrinter::SetSCPassword() {
    constexpr int eightDigits = 99'999'999;
    return Send(Cmd(0xF3).Long(SCPassword, 0, eightDigits).Long(NewSCPassword, 0, eightDigits));
}

int TFiscalPrinter::GetEKLZCode1Status() { return Send(Cmd(0xAD).Password()); }

// URL is converted to the ANSI code page first, because the command carries it as plain bytes,
// without a password in front.
int TFiscalPrinter::Ping() { return Send(Cmd(0xFEF2).Data(encode(URL, AnsiPage))); }

// Four zero bytes stand where other commands carry their password.
int TFiscalPrinter::ReadLoaderVersion() { return Send(Cmd(0xFEEC).Number(0, 4)); }

// The host's own way into frames without checksums. The driver itself goes there and back with the
// setting PlainTransferMode.
int TFiscalPrinter::PlainTransferEnable() { return Send(Cmd(0xFE05)); }
int TFiscalPrinter::PlainTransferDisable() { return Send(Cmd(0xFE06)); }

int TFiscalPrinter::ContinuePrint() { return Send(Cmd(0xB0).Password()); }

// This and the descriptions below only put values already held into words and send nothing. A
// caller who wants the present state has to query the register first.
std::string TFiscalPrinter::ECRModeDescription() const {
    return GetECRModeDescription(FullECRMode);
}

std::string TFiscalPrinter::ECRAdvancedModeDescription() const {
    return GetAdvancedModeDescription(ECRAdvancedMode);
}

std::string TFiscalPrinter::DeviceCodeDescription() const {
    return GetDeviceCodeDescription(DeviceCode);
}

std::string TFiscalPrinter::GetUCodePageText() const { return GetLanguageName(UCodePage); }

std::string TFiscalPrinter::GetPollDescription() const { return PollToDescription(Poll1, Poll2); }

}  // namespace talvex
