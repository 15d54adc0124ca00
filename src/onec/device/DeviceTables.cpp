// What the register keeps in its tables, and what is sent before a document for its tags.

#include <algorithm>

#include "foundation/DriverError.h"
#include "foundation/PrinterModel.h"
#include "onec/device/Device1C.h"
#include "onec/device/Tags1C.h"

namespace talvex {

void TDevice1C::ChooseField(int table, int row, int field) {
    // These properties only point the driver at a field, so they are set before each ReadTable,
    // WriteTable or GetFieldStruct. The table number may itself need a request to the driver,
    // which is made before the row and field are set.
    driver_.set(&ITalvex49::Set_TableNumber, CorrectTableNumber(table));
    driver_.set(&ITalvex49::Set_RowNumber, row);
    driver_.set(&ITalvex49::Set_FieldNumber, field);
}

int TDevice1C::CorrectTableNumber(int table) {
    // Three tables have a number that depends on the model, so the driver is asked for it at every
    // access. Other numbers pass unchanged.
    if (table == table::Storage) return NumberOf(ModelParam(mpFSTableNumber));
    if (table == table::Operator) return NumberOf(ModelParam(mpOFDTableNumber));
    if (table == table::Embedded) return NumberOf(ModelParam(mpEmbeddedTableNumber));
    return table;
}

std::string TDevice1C::ReadTableStr(int table, int row, int field) {
    ChooseField(table, row, field);
    Do(&ITalvex49::ReadTable);
    return driver_.get(&ITalvex49::Get_ValueOfFieldString);
}

int TDevice1C::ReadTableInt(int table, int row, int field) {
    ChooseField(table, row, field);
    Do(&ITalvex49::ReadTable);
    return driver_.get(&ITalvex49::Get_ValueOfFieldInteger);
}

void TDevice1C::WriteTableStr(int table, int row, int field, std::string_view value) {
    ChooseField(table, row, field);
    driver_.set(&ITalvex49::Set_ValueOfFieldString, value);
    Do(&ITalvex49::WriteTable);
}

void TDevice1C::WriteTableInt(int table, int row, int field, int value) {
    ChooseField(table, row, field);
    // The field's type decides which property WriteTable needs: for a text field 5 is passed as
    // "5", otherwise as a number.
    Do(&ITalvex49::GetFieldStruct);
    if (driver_.get(&ITalvex49::Get_FieldType)) {
        driver_.set(&ITalvex49::Set_ValueOfFieldString, std::to_string(value));
    } else {
        driver_.set(&ITalvex49::Set_ValueOfFieldInteger, value);
    }
    Do(&ITalvex49::WriteTable);
}

// Firmware from before 2025 has only the first six of them.
void TDevice1C::ReadTaxNames() {
    constexpr int taxes = 6, taxesOfOldRegisters = 4, taxesBefore2025 = 6;
    // On an old register the names after the fourth are left as they were.
    const int count = FOldKKT ? taxesOfOldRegisters : static_cast<int>(FTaxNames.size());
    for (int i = 0; i < count; ++i) try {
            FTaxNames[i] = ReadTableStr(taxes, i + 1, 2);
        } catch (const EDriverError& error) {
            // A refusal is taken as the end of the table only from the seventh name on and only
            // with a code that is not negative. Refused at i = 6, which is row 7, the first six
            // names stay and the rest become empty. A failure earlier, or with a negative code,
            // goes to the caller.
            if (i < taxesBefore2025 || error.ErrorCode() < 0) throw;
            // Names from an earlier reading must not remain behind the end of the table.
            std::fill(FTaxNames.begin() + i, FTaxNames.end(), "");
            return;
        }
}

void TDevice1C::ReadDepartments() {
    constexpr int departments = 7;
    // Rows count from 1, so index 0 is row 1. No refusal is caught here, unlike in ReadTaxNames.
    for (std::size_t i = 0; i < FDepartments.size(); ++i)
        FDepartments[i] = ReadTableStr(departments, static_cast<int>(i) + 1, 1);
}

std::string TDevice1C::GetFFDVersion() {
    constexpr int modelWithOwnField = 19;
    const int model = GetModelID();
    // The model decides which table and field hold the version. The raw number stays in
    // FFFDVersion, while the caller gets the text: 4 gives "1.2", and 2 or an unlisted number
    // gives "1.0.5".
    FFFDVersion = model == modelWithOwnField ? ReadTableInt(table::Service, 1, 4)
                  : IsModelType2(model)      ? ReadTableInt(table::Service, 1, 29)
                                             : ReadTableInt(table::Regional, 1, 17);
    logger_.Debug("FFFDVersion = {}", FFFDVersion);
    switch (FFFDVersion) {
        case 0:
        case 1:
            return "1.0";
        case 3:
            return "1.1";
        case 4:
            return "1.2";
        default:
            return "1.0.5";
    }
}

// The administrator, under whose password all documents are made, gets the cashier's name.
void TDevice1C::SetCashierPassword(std::string_view cashierName) {
    constexpr int administrator = 30;
    logger_.Debug("SetCashierName {}", cashierName);
    SetAdminPassword();
    // Without a name the table keeps the one written before, but the administrator's password is
    // already set for what follows.
    if (cashierName.empty()) return;
    WriteTableStr(table::Passwords, administrator, 2, cashierName);
    SetAdminPassword();
}

void TDevice1C::SetCashierVATIN(std::string_view inn) {
    SendStrTag(*this, TagOf::Document, 1203, inn, {});
}

void TDevice1C::SetSenderEmail(std::string_view email) { SendStrTag(*this, 1117, email); }

void TDevice1C::SetOperationOnline() {
    SetAdminPassword();
    // FNSendTag takes the tag from these properties, so number, type and value are all set before
    // it. The value goes through the integer property although the type is a byte.
    driver_.set(&ITalvex49::Set_TagNumber, 1125);
    driver_.set(&ITalvex49::Set_TagType, ttByte);
    driver_.set(&ITalvex49::Set_TagValueInt, 1);
    Do(&ITalvex49::FNSendTag);
}

Variant TDevice1C::ModelParam(int number) {
    // The value property answers for the number set last, so setting, reading and getting have to
    // stay together.
    driver_.set(&ITalvex49::Set_ModelParamNumber, number);
    Do(&ITalvex49::ReadModelParamValue);
    return driver_.get(&ITalvex49::Get_ModelParamValue);
}

int TDevice1C::NumberOf(Variant value) {
    // The argument is a copy, so converting it in place leaves the caller's value alone. The text
    // "14" becomes 14; what cannot be converted raises an exception that quotes it, rather than
    // pass for a table number.
    if (FAILED(VariantChangeType(&value, &value, VT_I4)))
        throw std::runtime_error("not a number: " + value.utf8());
    return value.lVal;
}

}  // namespace talvex
