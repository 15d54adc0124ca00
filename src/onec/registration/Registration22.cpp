/*
 * Extends the documents of standard 1.7 with the cashier, the agents and further signs. GetDataKKT
 * lets standard 1.7 write its attributes and then adds its own, from the register or from the
 * cloud service's settings. OperationFN parses the package, puts the additional fields behind
 * those of 1.7 and leaves the report to MakeReport, whose callback begins it and sends the tags.
 */
#include "onec/registration/Registration22.h"

#include "foundation/DeviceValues.h"
#include "onec/device/Tags1C.h"
#include "onec/documents/TaxSystems.h"
#include "onec/documents/Xml1C.h"
#include "onec/documents/XmlUtils.h"
#include "onec/receipts/Cloud1C.h"
#include "onec/registration/Registration17.h"
#include "platform/Date.h"
#include "platform/Machine.h"

namespace talvex::standard22 {

using namespace registration;

namespace {

// Derives from the record of 1.7, so that DataOf takes it as it is. What is added here has to be
// passed on separately.
struct TFiscalParametersRec22 : standard17::TFiscalParametersRec {
    std::string CashierName, CashierVATIN, PlaceSettle, FNSWebSite, SenderEmail;
    int Agent = 0;  // bits
    bool SaleExcisableGoods = false, SignOfGambling = false, SignOfLottery = false;
};

TFiscalParametersRec22 ParseFiscalParameters22(std::string_view xml) {
    constexpr int lastAgent = 6;
    const pugi::xml_document document = ParseXml(xml);
    // The parser of 1.7 fills the base and throws without the root Parameters, so the node looked
    // up below exists. With false, ReasonCode may be missing.
    TFiscalParametersRec22 rec{standard17::ParseFiscalParameters(document, false)};
    const pugi::xml_node parameters = document.child("Parameters");
    rec.CashierName = LoadString(parameters, "CashierName");
    rec.CashierVATIN = LoadString(parameters, "CashierVATIN");
    rec.PlaceSettle = LoadString(parameters, "PlaceSettle");
    rec.Agent = static_cast<int>(
        LoadCodes("SignOfAgent", LoadString(parameters, "SignOfAgent"), lastAgent));
    rec.FNSWebSite = LoadString(parameters, "FNSWebSite", false);
    rec.SenderEmail = LoadString(parameters, "SenderEmail", false);
    // 1C writes it so, and reads it as "BSOSign".
    if (LoadBool(parameters, "BSOSing", false)) rec.WorkMode |= work::StrictForms;
    if (LoadBool(parameters, "CalcOnlineSign", false)) rec.WorkMode |= work::OnlineOnly;
    rec.SaleExcisableGoods = LoadBool(parameters, "SaleExcisableGoods", false);
    rec.SignOfGambling = LoadBool(parameters, "SignOfGambling", false);
    rec.SignOfLottery = LoadBool(parameters, "SignOfLottery", false);
    return rec;
}

void WriteFiscalTags(TDevice1C& device, const TFiscalParametersRec22& rec) {
    const std::pair<int, bool> signs[] = {
        {1207, rec.SaleExcisableGoods}, {1193, rec.SignOfGambling}, {1126, rec.SignOfLottery}};
    // A sign that is not set sends no tag at all, rather than a zero.
    for (const auto& [tag, isSet] : signs)
        if (isSet) SendByteTag(device, TagOf::Document, tag, 1);
    device.SetCashierVATIN(rec.CashierVATIN);
    SendStrTag(device, 1117, rec.SenderEmail);
}

std::string TableParametersToXML(const standard17::TTableParametersRec& rec,
                                 std::string_view SignOfAgent,
                                 FunctionRef<std::string(int field)> storageText) {
    pugi::xml_document document;
    pugi::xml_node parameters = document.append_child("Parameters");
    standard17::AddRegistration(parameters, rec, storageText);
    const int modes = rec.state.workMode;
    // Both insertions use the same anchor, so the later one ends up nearer to it: BSOSign,
    // DataEncryption, CalcOnlineSign.
    const pugi::xml_attribute lastMode = parameters.attribute("BSOSign");
    // The comparison makes a bool, which pugixml writes as true or false. The bare bits would come
    // out as a number such as 32.
    parameters.insert_attribute_after("CalcOnlineSign", lastMode) = (modes & work::OnlineOnly) != 0;
    parameters.insert_attribute_after("DataEncryption", lastMode) = (modes & work::Encryption) != 0;
    // The same fields 13, 14 and 15 that OperationFN writes.
    const std::pair<const char*, int> more[] = {
        {"FNSWebSite", 13}, {"SenderEmail", 15}, {"PlaceSettle", 14}};
    for (const auto& [name, field] : more)
        parameters.append_attribute(name) = storageText(field).c_str();
    parameters.append_attribute("SignOfAgent") = std::string(SignOfAgent).c_str();
    return XmlText1C(document);
}

// The service does not tell more of its register.
std::string ReadTableParametersOD(const TDeviceParams17& params) {
    // The work mode stays 0, so every mode is reported as off. The document number is a fixed 1
    // and the time is the present one.
    const standard17::TTableParametersRec rec = {
        .state = {.isFiscal = true, .documentNumber = 1},
        .DateTime = DateTimeToXML(toDate(localNow().time).value_or(0)),
        .FFDVersion = "1.0.5",
        .TaxVariant = receipts::GetODTaxSystems(params)};
    return TableParametersToXML(rec, "0", [](int) { return std::string(); });
}

}  // namespace

void GetDataKKT(TDevice1C& device, std::string& TableParametersKKT) {
    if (device.IsElsewhere("GetDataKKT22")) {
        // With KgKKTEnabled the caller's text is left as it was, and the call still succeeds.
        if (!device.Params.KgKKTEnabled) TableParametersKKT = ReadTableParametersOD(device.Params);
        return;
    }
    const standard17::TTableParametersRec rec = standard17::ReadTableParameters(device);
    TableParametersKKT = TableParametersToXML(rec, ReadAgents(device), [&](int field) {
        return device.ReadTableStr(table::Storage, 1, field);
    });
}

void OperationFN(TDevice1C& device, int OperationType, std::string_view ParametersFiscal) {
    if (device.IsElsewhere("OperationFN22")) return;
    const TFiscalParametersRec22 rec = ParseFiscalParameters22(ParametersFiscal);
    // Set ahead of the choice of operation, so the closing and the reports both run with the
    // cashier's password.
    device.SetCashierPassword(rec.CashierName);
    if (OperationType == CloseStorage) {
        return MakeLastReport(device, ParametersFiscal, [&] {
            // The closing is begun first, so that the cashier's INN goes into it; MakeLastReport
            // then makes it.
            device.Do(&ITalvex49::FNBeginCloseFiscalMode);
            device.SetCashierVATIN(rec.CashierVATIN);
        });
    }
    if (OperationType != Register && OperationType != Change) return;
    Data data = standard17::DataOf(rec);
    data.fields.insert(data.fields.end(),
                       {{13, rec.FNSWebSite}, {14, rec.PlaceSettle}, {15, rec.SenderEmail}});
    // On the one model without the field, BeginReport sends the same bits as a tag instead.
    if (HasAgentField(device)) data.fields.emplace_back(agentField, rec.Agent);
    // MakeReport has written the fields when it calls this. The tags follow the beginning of the
    // report, since they belong to its document.
    MakeReport(device, OperationType, ParametersFiscal, data, [&](FieldChanges&) {
        BeginReport(device, OperationType, rec.Agent);
        WriteFiscalTags(device, rec);
    });
}

}  // namespace talvex::standard22
