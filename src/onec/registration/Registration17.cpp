/*
 * Writes a register's registration as 1C's XML and makes a registration from such XML. GetDataKKT
 * goes through ReadTableParameters to AddRegistration, OperationFN through ParseFiscalParameters
 * and DataOf to MakeReport. These helpers are public because standard 2.2 builds its own documents
 * on them, so a change here shows there too.
 */
#include "onec/registration/Registration17.h"

#include <stdexcept>

#include "foundation/DeviceValues.h"
#include "onec/documents/ReceiptXml.h"
#include "onec/documents/TaxSystems.h"
#include "onec/documents/Xml1C.h"
#include "onec/documents/XmlUtils.h"
#include "onec/registration/Registration1C.h"

namespace talvex::standard17 {

using namespace registration;

// Standard 2.2 passes needsReason as false, so its package may lack ReasonCode. A document without
// the root Parameters throws.
TFiscalParametersRec ParseFiscalParameters(const pugi::xml_document& document, bool needsReason) {
    constexpr int lastTaxSystem = 6, lastReason = 255;
    const pugi::xml_node parameters = document.child("Parameters");
    if (!parameters) throw std::runtime_error("Wrong XML parameters Table");
    TFiscalParametersRec rec;
    rec.INN = LoadString(parameters, "VATIN");
    rec.KKTNumber = LoadString(parameters, "KKTNumber");
    rec.Tax = static_cast<int>(
        LoadCodes("TaxVariant", LoadString(parameters, "TaxVariant"), lastTaxSystem));
    rec.AddressSettle = LoadString(parameters, "AddressSettle");
    rec.OFDOrganizationName = LoadString(parameters, "OFDOrganizationName");
    rec.OrganizationName = LoadString(parameters, "OrganizationName");
    rec.OFDVATIN = LoadString(parameters, "OFDVATIN");
    rec.AutomatNumber = LoadString(parameters, "AutomaticNumber", false);
    const std::pair<const char*, int> modes[] = {{"OfflineMode", work::Offline},
                                                 {"AutomaticMode", work::Automatic},
                                                 {"ServiceSign", work::Services},
                                                 {"DataEncryption", work::Encryption}};
    // A mode that is missing counts as off. OfflineMode and ServiceSign together give 2 + 8 = 10.
    // The bits StrictForms and OnlineOnly are added by standard 2.2.
    for (const auto& [name, bit] : modes)
        if (LoadBool(parameters, name, false)) rec.WorkMode |= bit;
    rec.ReasonCode = LoadInteger(parameters, "ReasonCode", needsReason);
    CheckRange("ReasonCode", rec.ReasonCode, 0, lastReason);
    return rec;
}

// The numbers are fields of the storage's table, the same that AddRegistration reads back. INN and
// KKTNumber stand apart, since MakeReport hands them to the driver as properties of the report.
Data DataOf(const TFiscalParametersRec& rec) {
    return {.fields = {{9, rec.AddressSettle},
                       {10, rec.OFDOrganizationName},
                       {12, rec.OFDVATIN},
                       {7, rec.OrganizationName}},
            .INN = rec.INN,
            .KKTNumber = rec.KKTNumber,
            .tax = rec.Tax,
            .workMode = rec.WorkMode,
            .automaticNumber = rec.AutomatNumber,
            .reasonCode = rec.ReasonCode};
}

// Texts come through storageText by field number, so the same code serves a register, whose table
// is read, and the cloud service, which has none to give. The attributes keep the order of the
// calls.
void AddRegistration(pugi::xml_node parameters, const TTableParametersRec& rec,
                     FunctionRef<std::string(int field)> storageText) {
    const State& state = rec.state;
    // A string_view need not end in a zero, which pugixml's assignment relies on, hence the string
    // in between. pugixml copies it.
    const auto add = [&](const char* name, std::string_view value) {
        parameters.append_attribute(name) = std::string(value).c_str();
    };
    const auto addField = [&](const char* name, int field) { add(name, storageText(field)); };
    const auto addMode = [&](const char* name, int bit) {
        add(name, Bool1C(state.workMode & bit));
    };
    addField("KKTNumber", 3);
    addField("KKTSerialNumber", 1);
    add("Fiscal", Bool1C(state.isFiscal));
    add("DocumentNumber", std::to_string(state.documentNumber));
    add("DateTime", rec.DateTime);
    addField("FNSerialNumber", 4);
    addField("OrganizationName", 7);
    addField("VATIN", 2);
    addField("AddressSettle", 9);
    add("TaxVariant", rec.TaxVariant);
    add("FFDVersionFN", rec.FFDVersion);
    add("FFDVersionKKT", rec.FFDVersion);
    add("AutomaticNumber", state.automaticNumber);
    addMode("OfflineMode", work::Offline);
    addMode("AutomaticMode", work::Automatic);
    addMode("ServiceSign", work::Services);
    // Standard 2.2 looks this attribute up by name and inserts two of its own after it.
    addMode("BSOSign", work::StrictForms);
    addField("OFDOrganizationName", 10);
    addField("OFDVATIN", 12);
}

TTableParametersRec ReadTableParameters(TDevice1C& device) {
    // ReadState comes first, as it sets the administrator's password ahead of the table read
    // below.
    TTableParametersRec rec{.state = ReadState(device)};
    rec.DateTime = rec.state.timeText();
    rec.FFDVersion = device.GetFFDVersion();
    rec.TaxVariant = GetTaxVariant(device.ReadTableInt(table::Storage, 1, 5));
    return rec;
}

void GetDataKKT(TDevice1C& device, std::string& TableParametersKKT) {
    const TTableParametersRec rec = ReadTableParameters(device);
    pugi::xml_document document;
    AddRegistration(document.append_child("Parameters"), rec,
                    [&](int field) { return device.ReadTableStr(table::Storage, 1, field); });
    TableParametersKKT = XmlText1C(document);
}

void OperationFN(TDevice1C& device, int OperationType, std::string_view /*CashierName*/,
                 std::string_view ParametersFiscal) {
    if (device.IsElsewhere("OperationFN")) return;
    device.SetAdminPassword();
    // Parsed ahead of the choice of operation, so a faulty package fails even for a type that
    // would do nothing.
    const TFiscalParametersRec rec = ParseFiscalParameters(ParseXml(ParametersFiscal));
    // This standard sends no tags with the closing, hence the empty step.
    if (OperationType == CloseStorage) return MakeLastReport(device, ParametersFiscal, [] {});
    if (OperationType != Register && OperationType != Change) return;
    MakeReport(device, OperationType, ParametersFiscal, DataOf(rec), [](FieldChanges&) {});
}

}  // namespace talvex::standard17
