// From settings to a register that is ready for the first receipt.

#include "commands/Patience.h"
#include "foundation/DriverError.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "onec/device/CheckNumbers.h"
#include "onec/device/Device1C.h"

namespace talvex {

// The array has no name for the last pay type, so the register keeps its own.
void TDevice1C::Open(const TValuesArray& array) {
    // SetParams comes first because it clears FPayProgrammed, which lets Open2 compare the pay
    // names again. The serial number it copies from the array is replaced by the one Open2 reads,
    // and that one goes back into the array.
    SetParams(array.Read());
    Open2();
    array.WriteSerialNumber(FSerialNumber);
}

void TDevice1C::Open2() {
    Do(&ITalvex49::Disconnect);
    ApplyDeviceParams();
    SetUserPassword();
    const PortLock lock(*this);
    CheckStatus();
    ReadCapabilities(1);
    // ReadTaxNames reads only four names where this is true.
    FOldKKT = !HasModelParam(mpCapFN);
    ProgramPayNames();
    ReadSerialNumber();
    // The number is looked up by serial number, so ReadSerialNumber has to come before it.
    FNonFiscalCheckNumber = ReadCheckNumber(FSerialNumber);
}

void TDevice1C::Open3() {
    // For a receipt service this returns before anything is read, so the fields keep what they
    // had.
    if (IsElsewhere("Open")) return;
    ApplyDeviceParams();
    const PortLock lock(*this);
    FOldKKT = false;
    Do(&ITalvex49::Disconnect);
    SetAdminPassword();
    CheckStatus();
    // CheckStatus lets an open receipt pass, and here it is ended before the tables are read.
    EndDocument();
    ReadCapabilities(Params.CheckFontNumber);
    ReadTaxNames();
    ReadDepartments();
    ReadSerialNumber();
    FAddressSiteInspections = ReadTableStr(table::Storage, 1, 13);
    FSenderEmail = ReadTableStr(table::Storage, 1, 15);
    // The returned text is dropped; the call is made for FFFDVersion, which it fills.
    GetFFDVersion();
    FNonFiscalCheckNumber = ReadCheckNumber(FSerialNumber);
}

void TDevice1C::EndDocument() {
    constexpr int nonFiscal = 4;
    if (driver_.get(&ITalvex49::Get_ECRMode) == mode::ReceiptOpen) {
        if (driver_.get(&ITalvex49::Get_ECRMode8Status) == nonFiscal) {
            Do(&ITalvex49::CloseNonFiscalDocument);
        } else {
            Do(&ITalvex49::SysAdminCancelCheck);
        }
    }
    // Cleared even when the register had no receipt open, so the flag agrees with the register
    // again.
    FIsOpenedCheck = false;
}

void TDevice1C::DeviceTest(const TValuesArray& array, std::string& description) {
    SetParams(array.Read());
    Test(description);
    array.WriteSerialNumber(FSerialNumber);
}

void TDevice1C::DeviceTest2(std::string& description) {
    // This answer stays only for a receipt service; otherwise Test replaces it with the model and
    // the serial number.
    description = "OK";
    if (IsElsewhere("DeviceTest2")) return;
    SetAdminPassword();
    Test(description);
}

void TDevice1C::Test(std::string& description) {
    Do(&ITalvex49::Disconnect);
    ApplyDeviceParams();
    SetUserPassword();
    const PortLock lock(*this);
    CheckStatus();
    Do(&ITalvex49::GetDeviceMetrics);
    const std::string model = driver_.get(&ITalvex49::Get_UDescription);
    ReadSerialNumber();
    description = Format("%s № %s", trim(model), FSerialNumber);
    // ReadSerialNumber has left the user's password set. Nothing reads the font metrics
    // afterwards: the request only shows whether the register answers under the administrator's
    // password too.
    SetAdminPassword();
    driver_.set(&ITalvex49::Set_FontType, 1);
    Do(&ITalvex49::GetFontMetrics);
}

// After a restart of the register.
void TDevice1C::WaitForConnect() {
    const Patience patience(deviceWaits.connecting, std::chrono::milliseconds(20));
    int code = 0;
    // At least one attempt is made, each on a fresh connection. When the time is over, the code of
    // the last attempt goes to Check.
    do {
        driver_.always(&ITalvex49::Disconnect);
        code = driver_.always(&ITalvex49::Connect);
    } while (code != result::Success && patience.again());
    code == result::Success ? driver_.hope() : driver_.giveUp();
    Check(code);
}

bool TDevice1C::IsElsewhere(std::string_view operation) const {
    if (!Params.KgKKTEnabled && !Params.ODEnabled) return false;
    logger_.Debug("{} {}", Params.KgKKTEnabled ? "KgKKT" : "Orange data", operation);
    return true;
}

int TDevice1C::MeasureLine(int font) {
    SetAdminPassword();
    driver_.set(&ITalvex49::Set_FontType, font);
    // Font 0 gives way to font 1 before the metrics are asked for.
    if (driver_.get(&ITalvex49::Get_FontType) == 0) driver_.set(&ITalvex49::Set_FontType, 1);
    Do(&ITalvex49::GetFontMetrics);
    const int width = driver_.get(&ITalvex49::Get_CharWidth);
    // Whole characters only: a print width of 570 and a character width of 12 give 47. Without a
    // character width the answer is 0, which ReadCapabilities turns into 40.
    return width > 0 ? driver_.get(&ITalvex49::Get_PrintWidth) / width : 0;
}

void TDevice1C::ReadCapabilities(int font) {
    constexpr int usualLength = 40;
    const int length = MeasureLine(font);
    FLineLength = length < 1 ? usualLength : length;
    // SafeOpenCheck may have cleared this flag; reading it here lets the command be tried again.
    FCapOpenCheck = driver_.get(&ITalvex49::Get_CapOpenCheck);
}

void TDevice1C::ReadSerialNumber() {
    SetUserPassword();
    Do(&ITalvex49::GetECRStatus);
    FSerialNumber = driver_.get(&ITalvex49::Get_SerialNumber);
}

// Registers refuse new names while a shift is open, so they are written only when they differ, as
// far as the field can tell.
void TDevice1C::ProgramPayNames() {
    constexpr int payTypes = 5;
    // SetParams clears the flag, and it is set only after the whole loop, so an exception half way
    // leaves the names to be compared again next time.
    if (FPayProgrammed) return;
    SetAdminPassword();
    for (std::size_t i = 0; i < Params.Paynames.size(); ++i) {
        // Indexes 0 to 2 become rows 2 to 4.
        const int row = static_cast<int>(i) + 2;  // the first one is cash
        if (Params.Paynames[i].empty()) continue;
        const std::string present = ReadTableStr(payTypes, row, 1);
        // The size belongs to the field just read, so it has to be taken before another field is
        // chosen. With a size of 4, "Credit" is compared and written as "Cred"; compared in full,
        // it would differ at every opening.
        const auto size = static_cast<std::size_t>(driver_.get(&ITalvex49::Get_FieldSize));
        const std::string_view name = left(Params.Paynames[i], size);
        if (present != name) WriteTableStr(payTypes, row, 1, name);
    }
    FPayProgrammed = true;
}

}  // namespace talvex
