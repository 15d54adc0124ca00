/*
 * Reads the state of a registration and makes the reports that create, change or close it. Both
 * kinds of report run in a FiscalDocument, which is first asked whether the package already has
 * its document; if so, nothing is done again. MakeReport also ties the changes of table fields to
 * the outcome of the report. BeginReport is for the callback that a standard passes to MakeReport.
 */
#include "onec/registration/Registration1C.h"

#include "foundation/DeviceValues.h"
#include "onec/device/FiscalDocument.h"
#include "onec/device/Tags1C.h"
#include "onec/documents/TaxSystems.h"
#include "platform/Date.h"

namespace talvex::registration {

namespace {

// Registers refuse it when they are not made for such devices.
std::string readAutomaticNumber(TDevice1C& device) try {
    return device.ReadTableStr(table::Embedded, 1, 1);
} catch (const std::exception& error) {
    // The caller gets an empty text, so only the log tells a failure from a number that is not
    // there.
    device.Logger().Error("The number of the automatic device: {}", error.what());
    return {};
}

void writeFields(FieldChanges& changes, const Data& data) {
    for (const Field& field : data.fields)
        std::visit(
            [&](const auto& value) { changes.Write(table::Storage, 1, field.number, value); },
            field.value);
    // Without the automatic bit the number is not written, just as ReadState does not read it.
    if (data.workMode & work::Automatic) changes.Write(table::Embedded, 1, 1, data.automaticNumber);
}

}  // namespace

std::string State::timeText() const { return time ? dateToText(*time).value_or("") : ""; }

State ReadState(TDevice1C& device) {
    constexpr int fiscalMode = 1 << 1;
    constexpr int notRegistered = 1;
    const TMainObject& driver = device.Driver();
    device.SetAdminPassword();
    device.Do(&ITalvex49::FNGetStatus);
    State state;
    // A life state of 3 has bit 1 set and gives true, while 1 gives false.
    state.isFiscal = driver.get(&ITalvex49::Get_FNLifeState) & fiscalMode;
    state.workMode = device.ReadTableInt(table::Storage, 1, 6);
    if (state.workMode & work::Automatic) state.automaticNumber = readAutomaticNumber(device);

    // run hands the code back instead of throwing, because three codes just mean that there is no
    // registration to tell of. The state then goes back with document number 0 and no time.
    const int code = driver.run(&ITalvex49::FNGetFiscalizationResult);
    if (code == notRegistered || code == refusal::OtherStorageState || code == refusal::NoDocument)
        return state;
    device.Check(code);
    state.documentNumber = static_cast<std::uint32_t>(driver.get(&ITalvex49::Get_DocumentNumber));
    // A DATE counts days and keeps the time as a fraction: 45356 + 0.5 is noon of 05.03.2024.
    state.time = driver.get(&ITalvex49::Get_Date) + driver.get(&ITalvex49::Get_Time);
    state.taxSystems = driver.get(&ITalvex49::Get_TaxType);
    return state;
}

void MakeReport(TDevice1C& device, int operation, std::string_view package, const Data& data,
                FunctionRef<void(FieldChanges& fields)> begin) {
    const TMainObject& driver = device.Driver();
    const bool isFirst = operation == Register;
    FiscalDocument report(device, {{isFirst ? fiscal::Registration : fiscal::Reregistration}},
                          isFirst ? "Register" : "ChangeRegistration", package);
    if (report.Exists()) return;
    // Declared outside the try block, so that the handler can still decide whether the new values
    // stay.
    FieldChanges changes(device, FieldChanges::Kind::Lasting);
    try {
        report.MakeOrCancel([&] {
            // The fields are written ahead of the report, then begin runs, and the properties are
            // set right before the command that uses them.
            writeFields(changes, data);
            begin(changes);
            driver.set(&ITalvex49::Set_INN, data.INN);
            driver.set(&ITalvex49::Set_KKTRegistrationNumber, data.KKTNumber);
            driver.set(&ITalvex49::Set_TaxType, data.tax);
            driver.set(&ITalvex49::Set_WorkMode, data.workMode);
            if (!isFirst) driver.set(&ITalvex49::Set_RegistrationReasonCode, data.reasonCode);
            report.Make(isFirst ? &ITalvex49::FNBuildRegistrationReport
                                : &ITalvex49::FNBuildReregistrationReport);
        });
    } catch (...) {
        // The report may be there, and these values with it.
        if (report.IsUnsettled()) changes.Keep();
        throw;
    }
    // Kept before the wait, so that a failure in printing does not take back the fields of a
    // report that is made.
    changes.Keep();
    device.WaitForPrinting();
}

bool HasAgentField(TDevice1C& device) {
    constexpr int modelWithTag = 16;
    return device.GetModelID() != modelWithTag;
}

std::string ReadAgents(TDevice1C& device) {
    return HasAgentField(device) ? EncodeCodes(device.ReadTableInt(table::Storage, 1, agentField))
                                 : "";
}

void BeginReport(TDevice1C& device, int operation, int agents) {
    constexpr int firstReport = 0, changeReport = 2;
    device.Driver().set(&ITalvex49::Set_ReportTypeInt,
                        operation == Register ? firstReport : changeReport);
    device.Do(&ITalvex49::FNBeginRegistrationReport);
    // This model has no field for agents, so they go as a tag of the report begun above.
    if (!HasAgentField(device)) SendByteTag(device, TagOf::Document, 1057, agents);
}

void MakeLastReport(TDevice1C& device, std::string_view package, FunctionRef<void()> begin) {
    FiscalDocument report(device, {{fiscal::StorageClosing}}, "CloseStorage", package);
    if (report.Exists()) return;
    // begin runs inside, so a failure in it is handled like one in the closing itself.
    report.MakeOrCancel([&] {
        begin();
        report.Make(&ITalvex49::FNCloseFiscalMode);
    });
    device.WaitForPrinting();
}

}  // namespace talvex::registration
