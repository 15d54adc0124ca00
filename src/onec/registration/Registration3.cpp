/*
 * Converts between one flat record and three forms of a registration: 1C's XML, the fields of the
 * storage's table and the bits of its work modes. Constant tables name the members for each form,
 * and the same table serves both directions, so a new member mostly needs a new row. GetDataKKT
 * fills the record from the register or from the cloud service's settings and writes it as XML.
 * OperationFN reads the XML into the record, checks it and hands it to MakeReport or
 * MakeLastReport.
 */
#include "onec/registration/Registration3.h"

#include <stdexcept>

#include "foundation/DeviceValues.h"
#include "foundation/PrinterModel.h"
#include "foundation/Text.h"
#include "onec/device/Tags1C.h"
#include "onec/documents/TaxSystems.h"
#include "onec/documents/XmlFields.h"
#include "onec/receipts/Cloud1C.h"
#include "onec/registration/Registration1C.h"
#include "platform/Machine.h"

namespace talvex::standard3 {

namespace {

using Rec = TTableParametersRec;

// Six bits, 0 to 5, so 63.
constexpr int allTaxSystems = 0x3F;
constexpr LONG newerFormat = 34;

// Serves both the answer to 1C and the reading of its package, so renaming an attribute changes
// both.
constexpr XmlField<Rec> always[] = {
    {"KKTNumber", &Rec::KKTNumber},
    {"KKTSerialNumber", &Rec::KKTSerialNumber},
    {"FirmwareVersion", &Rec::FirmwareVersion},
    {"Fiscal", &Rec::Fiscal},
    {"FFDVersionFN", &Rec::FFDVersionFN},
    {"FFDVersionKKT", &Rec::FFDVersionKKT},
    {"FNSerialNumber", &Rec::FNSerialNumber},
    {"DocumentNumber", &Rec::DocumentNumber},
    {"DateTime", TimeField{&Rec::DateTime}},
    {"CompanyName", &Rec::CompanyName},
    {"INN", &Rec::INN},
    {"SaleAddress", &Rec::SaleAddress},
    {"SaleLocation", &Rec::SaleLocation},
    {"TaxationSystems", &Rec::TaxationSystems},
    {"IsOffline", &Rec::IsOffline},
    {"IsEncrypted", &Rec::IsEncrypted},
    {"IsService", &Rec::IsService},
    {"IsExcisable", &Rec::IsExcisable},
    {"IsGambling", &Rec::IsGambling},
    {"IsLottery", &Rec::IsLottery},
    {"AgentTypes", &Rec::AgentTypes},
    {"BSOSing", &Rec::BSOSing},
    {"IsOnlineOnly", &Rec::IsOnlineOnly},
    {"IsAutomaticPrinter", &Rec::IsAutomaticPrinter},
    {"IsAutomatic", &Rec::IsAutomatic},
    {"AutomaticNumber", &Rec::AutomaticNumber},
    {"OFDCompany", &Rec::OFDCompany},
    {"OFDCompanyINN", &Rec::OFDCompanyINN},
    {"FNSURL", &Rec::FNSURL},
    {"SenderEmail", &Rec::SenderEmail},
};

// Written from format version 34 on, but looked for in 1C's package at any version.
constexpr XmlField<Rec> sinceNewerFormat[] = {
    {"IsOnline", &Rec::IsOnline},
    {"IsMarking", &Rec::IsMarking},
    {"IsPawnshop", &Rec::IsPawnshop},
    {"IsAssurance", &Rec::IsAssurance},
    {"IsVendingMachine", &Rec::IsVendingMachine},
    {"IsCateringServices", &Rec::IsCateringServices},
    {"IsWholesaleTrade", &Rec::IsWholesaleTrade},
    {"SupportFNPiot", &Rec::TSPIoTPresent},
};

// Read from the package and left out of the answer.
constexpr XmlField<Rec> onlyFrom1C[] = {
    {"CashierName", &Rec::CashierName},
    {"CashierINN", &Rec::CashierINN},
    {"RegistrationReasonCode", &Rec::RegistrationReasonCode},
    {"RegistrationLabelCodes", &Rec::RegistrationLabelCodes},
};

// Fields of the storage's table, in the order in which they are written.
struct StorageText {
    int field;
    std::string Rec::*text;
};
// Read for the answer but not written by Register, unlike the fields of the user below.
constexpr StorageText ofRegister[] = {
    {1, &Rec::KKTSerialNumber}, {2, &Rec::INN}, {3, &Rec::KKTNumber}, {4, &Rec::FNSerialNumber}};
constexpr StorageText ofUser[] = {{9, &Rec::SaleAddress},    {10, &Rec::OFDCompany},
                                  {12, &Rec::OFDCompanyINN}, {7, &Rec::CompanyName},
                                  {13, &Rec::FNSURL},        {14, &Rec::SaleLocation},
                                  {15, &Rec::SenderEmail}};
constexpr int workModeExField = 21, labelsField = 22;

// Pairs the number of a bit, not its mask, with the flag that it stands for.
struct ModeBit {
    int bit;
    bool Rec::*flag;
};
// Bit 5 has two flags, IsOnlineOnly and IsOnline. Reading it sets both, and either of them sets it
// when writing.
constexpr ModeBit workMode[] = {{0, &Rec::IsEncrypted},     {1, &Rec::IsOffline},
                                {2, &Rec::IsAutomatic},     {3, &Rec::IsService},
                                {4, &Rec::BSOSing},         {5, &Rec::IsOnlineOnly},
                                {5, &Rec::IsOnline},        {6, &Rec::IsCateringServices},
                                {7, &Rec::IsWholesaleTrade}};
// The second set of bits, kept in field 21. It is no part of the work mode that the driver gets
// with the report.
constexpr ModeBit workModeEx[] = {{0, &Rec::IsExcisable}, {1, &Rec::IsGambling},
                                  {2, &Rec::IsLottery},   {3, &Rec::IsAutomaticPrinter},
                                  {4, &Rec::IsMarking},   {5, &Rec::IsPawnshop},
                                  {6, &Rec::IsAssurance}, {7, &Rec::IsVendingMachine}};

// Each listed flag is overwritten, also with false. Work mode 34 is 32 + 2 and sets IsOffline,
// IsOnlineOnly and IsOnline, and clears the others.
template <std::size_t count>
void setFlags(Rec& rec, const ModeBit (&modes)[count], int bits) {
    for (const auto& [bit, flag] : modes) rec.*flag = bits >> bit & 1;
}

// The reverse of setFlags: IsAutomatic and IsService give 4 + 8 = 12. The bits are joined by OR,
// so the two flags of bit 5 give 32 together and not 64.
template <std::size_t count>
int bitsOf(const Rec& rec, const ModeBit (&modes)[count]) {
    int bits = 0;
    for (const auto& [bit, flag] : modes) bits |= rec.*flag << bit;
    return bits;
}

Rec ReadTableParameters(TDevice1C& device) {
    const TMainObject& driver = device.Driver();
    // ReadState also sets the administrator's password, so it comes ahead of the table reads
    // below.
    const registration::State state = registration::ReadState(device);
    Rec rec;
    rec.Fiscal = state.isFiscal;
    rec.AutomaticNumber = state.automaticNumber;
    // Without a registration this is "0", and the time below is noTime.
    rec.DocumentNumber = std::to_string(state.documentNumber);
    rec.DateTime = state.time.value_or(noTime);
    // Asks for the status from which the next line takes the firmware's date; that date serves as
    // the firmware's version.
    device.Do(&ITalvex49::GetECRStatus);
    rec.FirmwareVersion = dateToText(driver.get(&ITalvex49::Get_ECRSoftDate)).value_or("");
    // Where IsASPDModel holds, all six tax systems are reported, whatever the state says.
    rec.TaxationSystems = GetTaxVariant(IsASPDModel(device) ? allTaxSystems : state.taxSystems);
    for (const auto& [field, text] : ofRegister)
        rec.*text = device.ReadTableStr(table::Storage, 1, field);
    for (const auto& [field, text] : ofUser)
        rec.*text = device.ReadTableStr(table::Storage, 1, field);
    // Empty on the model that has no field for agents.
    rec.AgentTypes = registration::ReadAgents(device);
    setFlags(rec, workMode, state.workMode);
    setFlags(rec, workModeEx, device.ReadTableInt(table::Storage, 1, workModeExField));
    // The one version that the device knows goes under both names.
    rec.FFDVersionFN = rec.FFDVersionKKT = device.GetFFDVersion();
    rec.TSPIoTPresent = true;
    return rec;
}

// Of the cloud service's register, as the settings describe it.
Rec ReadTableParametersOD(const TDeviceParams17& p) {
    Rec rec;
    rec.KKTNumber = p.ODKKTRNM;
    rec.KKTSerialNumber = p.ODKKTSerialNumber;
    rec.FNSerialNumber = p.ODKKTFNSerialNumber;
    // Leaves the number empty, where a register without a registration would report "0".
    rec.DocumentNumber.clear();
    // The settings hold no time of a registration, so the present time stands in, or noTime if it
    // cannot be converted.
    rec.DateTime = toDate(localNow().time).value_or(noTime);
    rec.INN = p.ODINN;
    rec.SaleAddress = p.ODSaleAddress;
    rec.SaleLocation = p.ODSaleLocation;
    rec.AutomaticNumber = p.ODAutomaticNumber;
    rec.FFDVersionFN = rec.FFDVersionKKT = receipts::GetODFFDVersion(p);
    rec.TaxationSystems = receipts::GetODTaxSystems(p);
    rec.IsOffline = p.ODIsOffline;
    rec.IsEncrypted = p.ODIsEncrypted;
    rec.IsService = p.ODIsService;
    rec.IsExcisable = p.ODIsExcisable;
    rec.IsGambling = p.ODIsGambling;
    rec.IsLottery = p.ODIsLottery;
    rec.BSOSing = p.ODBSOSing;
    rec.IsOnlineOnly = p.ODIsOnline;
    rec.IsAutomaticPrinter = p.ODIsAutomaticPrinter;
    rec.IsAutomatic = p.ODIsAutomatic;
    return rec;
}

std::string TableParametersToXML(const Rec& rec, int formatVersion) {
    pugi::xml_document document;
    const pugi::xml_node parameters = document.append_child("Parameters");
    SaveFields(parameters, always, rec);
    // A format version of 33 leaves out the eight newer attributes, 34 has them.
    if (formatVersion >= newerFormat) SaveFields(parameters, sinceNewerFormat, rec);
    return XmlText1C(document);
}

Rec XMLToTableParameters(std::string_view xml) {
    const pugi::xml_document document = ParseXml(xml);
    // The package has the root ParametersFiscal, while the answer is written under Parameters.
    // Without that root nothing is read and the call fails.
    const pugi::xml_node parameters = document.child("ParametersFiscal");
    if (!parameters) throw std::runtime_error("Wrong XML parameters Table");
    Rec rec;
    LoadFields(parameters, always, rec);
    LoadFields(parameters, sinceNewerFormat, rec);
    LoadFields(parameters, onlyFrom1C, rec);
    return rec;
}

// A registration cannot be taken back, so what the register would refuse or 1C cannot mean is
// refused ahead of the first change.
void Register(TDevice1C& device, int OperationType, std::string_view ParametersFiscal,
              const Rec& rec) {
    // The highest codes that the lists may have. They become bits of an int, so label codes up to
    // 31 use all 32 of them.
    constexpr int lastTaxSystem = 6, lastAgent = 6, lastLabel = 31, lastReason = 255;
    constexpr std::size_t longestINN = 12;
    const std::string_view inn = trim(rec.INN);
    // Digits only, 1 to 12 of them: 13 digits or "12A" are refused, and so is a text of nothing
    // but blanks.
    if (inn.empty() || inn.size() > longestINN || inn.find_first_not_of("0123456789") != inn.npos)
        RefuseParameter("INN");
    if (rec.RegistrationReasonCode < 0 || rec.RegistrationReasonCode > lastReason)
        RefuseParameter("RegistrationReasonCode");
    const auto codes = [](const char* attribute, const std::string& text, int last) {
        return static_cast<int>(LoadCodes(attribute, text, last));
    };
    registration::Data data = {
        .INN = rec.INN,
        .KKTNumber = rec.KKTNumber,
        .tax = codes("TaxationSystems", rec.TaxationSystems, lastTaxSystem),
        .workMode = bitsOf(rec, workMode),
        .automaticNumber = rec.AutomaticNumber,
        .reasonCode = rec.RegistrationReasonCode,
    };
    // Agents and labels are decoded here, although they are used later, so that a wrong code is
    // refused while the register is still untouched.
    const int agents = codes("AgentTypes", rec.AgentTypes, lastAgent);
    const int labels = codes("RegistrationLabelCodes", rec.RegistrationLabelCodes, lastLabel);
    for (const auto& [field, text] : ofUser) data.fields.emplace_back(field, rec.*text);
    // Without the field the agents are not lost: BeginReport gets them too and sends them as a
    // tag.
    if (registration::HasAgentField(device))
        data.fields.emplace_back(registration::agentField, agents);

    device.SetCashierPassword(rec.CashierName);
    // Runs inside MakeReport, after the fields in data are written. What it writes through fields
    // is kept or taken back together with those.
    const auto begin = [&](FieldChanges& fields) {
        registration::BeginReport(device, OperationType, agents);
        // Models of type 2 do not get fields 21 and 22. For the others, excisable goods and a
        // lottery give 1 + 4 = 5 in field 21.
        if (!IsModelType2(device.GetModelID())) {
            fields.Write(table::Storage, 1, workModeExField, bitsOf(rec, workModeEx));
            fields.Write(table::Storage, 1, labelsField, labels);
        }
        // These two go as tags, so they come after BeginReport. The e-mail is also written to
        // field 15 as one of the user's texts.
        device.SetCashierVATIN(rec.CashierINN);
        SendStrTag(device, 1117, rec.SenderEmail);
    };
    registration::MakeReport(device, OperationType, ParametersFiscal, data, begin);
}

}  // namespace

void GetDataKKT(TDevice1C& device, std::string& TableParametersKKT) {
    const TDeviceParams17& params = device.Params;
    const bool isElsewhere = device.IsElsewhere("GetDataKKT32");
    // Leaves the caller's text as it was.
    if (isElsewhere && params.KgKKTEnabled) return;
    // Only the chosen side is evaluated, so a register that is elsewhere is not asked for its
    // tables.
    TableParametersKKT = TableParametersToXML(
        isElsewhere ? ReadTableParametersOD(params) : ReadTableParameters(device),
        params.FormatVersion);
    device.Logger().Debug("{}", TableParametersKKT);
}

void OperationFN(TDevice1C& device, int OperationType, std::string_view ParametersFiscal) {
    if (device.IsElsewhere("OperationFN32")) return;
    device.Logger().Debug("OperationFN {}", ParametersFiscal);
    // Parsed for every type, so a package without its root fails even when the operation would do
    // nothing.
    const Rec rec = XMLToTableParameters(ParametersFiscal);
    if (OperationType == registration::Register || OperationType == registration::Change)
        return Register(device, OperationType, ParametersFiscal, rec);
    // Register sets this password itself, after its checks. A type that is none of the three ends
    // after this line and succeeds.
    device.SetCashierPassword(rec.CashierName);
    if (OperationType != registration::CloseStorage) return;
    registration::MakeLastReport(device, ParametersFiscal, [&] {
        // Begun first, so that the cashier's INN goes into the closing document, which
        // MakeLastReport then makes.
        device.Do(&ITalvex49::FNBeginCloseFiscalMode);
        device.SetCashierVATIN(rec.CashierINN);
    });
}

}  // namespace talvex::standard3
