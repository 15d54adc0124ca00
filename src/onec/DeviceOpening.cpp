// From settings to a register that is ready for the first receipt.

#include "foundation/Format.h"
#include "foundation/Text.h"
#include "onec/CheckNumbers.h"
#include "onec/Device1C.h"

namespace talvex {

void TDevice1C::Open(const TValuesArray& array) {
    SetParams(array.Read());
    Do(&ITalvex49::Disconnect);
    ApplyDeviceParams();
    SetUserPassword();
    const PortLock lock(*this);
    CheckStatus();
    ReadCapabilities(1);
    FOldKKT = !HasModelParam(mpCapFN);
    ProgramPayNames();
    ReadSerialNumber();
    FNonFiscalCheckNumber = ReadCheckNumber(FSerialNumber);
    array.WriteSerialNumber(FSerialNumber);
}

void TDevice1C::DeviceTest(const TValuesArray& array, std::string& description) {
    description = "OK";
    SetParams(array.Read());
    Do(&ITalvex49::Disconnect);
    ApplyDeviceParams();
    SetUserPassword();
    const PortLock lock(*this);
    CheckStatus();
    Do(&ITalvex49::GetDeviceMetrics);
    description = Format("%s №", trim(driver_.get(&ITalvex49::Get_UDescription)));
    ReadSerialNumber();
    description += " " + FSerialNumber;
    array.WriteSerialNumber(FSerialNumber);
    SetAdminPassword();
    driver_.set(&ITalvex49::Set_FontType, 1);
    Do(&ITalvex49::GetFontMetrics);
}

void TDevice1C::ReadCapabilities(int font) {
    constexpr int usualLength = 40;
    SetAdminPassword();
    driver_.set(&ITalvex49::Set_FontType, font);
    if (driver_.get(&ITalvex49::Get_FontType) == 0) driver_.set(&ITalvex49::Set_FontType, 1);
    Do(&ITalvex49::GetFontMetrics);
    const int width = driver_.get(&ITalvex49::Get_CharWidth);
    const int length = width > 0 ? driver_.get(&ITalvex49::Get_PrintWidth) / width : 0;
    FLineLength = length < 1 ? usualLength : length;
    FCapOpenCheck = driver_.get(&ITalvex49::Get_CapOpenCheck);
    FCapGetShortECRStatus = driver_.get(&ITalvex49::Get_CapGetShortECRStatus);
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
    if (FPayProgrammed) return;
    SetAdminPassword();
    for (std::size_t i = 0; i < Params.Paynames.size(); ++i) {
        if (Params.Paynames[i].empty()) continue;
        driver_.set(&ITalvex49::Set_TableNumber, payTypes);
        driver_.set(&ITalvex49::Set_RowNumber, static_cast<int>(i) + 2);  // row 1 is cash
        driver_.set(&ITalvex49::Set_FieldNumber, 1);
        Do(&ITalvex49::ReadTable);
        const std::string_view name = left(
            Params.Paynames[i], static_cast<std::size_t>(driver_.get(&ITalvex49::Get_FieldSize)));
        if (driver_.get(&ITalvex49::Get_ValueOfFieldString) == name) continue;
        driver_.set(&ITalvex49::Set_ValueOfFieldString, name);
        Do(&ITalvex49::WriteTable);
    }
    FPayProgrammed = true;
}

Variant TDevice1C::ModelParam(int number) {
    driver_.set(&ITalvex49::Set_ModelParamNumber, number);
    Do(&ITalvex49::ReadModelParamValue);
    return driver_.get(&ITalvex49::Get_ModelParamValue);
}

bool TDevice1C::HasModelParam(int number) {
    Variant value = ModelParam(number);
    return SUCCEEDED(VariantChangeType(&value, &value, VT_BOOL)) && value.boolVal != 0;
}

}  // namespace talvex
