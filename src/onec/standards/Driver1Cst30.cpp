/*
 * Serves the 3.x standards, where 1C exchanges descriptions and settings as XML. EquipmentTest and
 * ConnectEquipment first pass the settings document through FillParameters and then go on as the
 * ordinary test or opening does, unless the settings have failed. FormatVersion decides which
 * revision and name the driver reports, and it is copied into each device as that is opened, so it
 * has to be set before then. Calls that have no counterpart here fail with a last error that says
 * so.
 */
#include "onec/standards/Driver1Cst30.h"

#include <fmt/format.h>

#include "foundation/DriverError.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"
#include "foundation/TimeZones.h"
#include "foundation/Xml.h"
#include "onec/documents/Xml1C.h"
#include "onec/standards/Description1C.h"
#include "platform/Machine.h"

namespace talvex {

namespace {

// The first FormatVersion answered as the newer interface: 33 still gives revision 3002 and "3.2",
// 34 gives 4007 and "4.7".
constexpr LONG newerFormat = 34;

// The values offered for the TimeZone setting. The special choices occupy -2, -1 and 0, so the
// values stay distinct only as long as westernmostZone is above 0.
std::vector<Choice1C> TimeZones() {
    const auto own = GetSystemTimeZone();
    // When the computer's zone is not a known one, its offset is shown instead. Dividing by 60.0
    // keeps parts of an hour: 330 minutes give "UTC+5.5".
    const std::string computers =
        own ? std::string(NameOfTimeZone(*own)) : fmt::format("UTC{:+}", minutesEastOfUTC() / 60.0);
    std::vector<Choice1C> choices = {
        {"-2", "Использовать часовую зону ККТ"},
        {"-1", "Использовать переданное из 1С значение"},
        {"0", "Использовать часовую зону ОС: " + computers},
    };
    for (int zone = westernmostZone; zone <= easternmostZone; ++zone)
        choices.push_back(
            {std::to_string(zone), fmt::format("{} - {}", zone, NameOfTimeZone(zone))});
    return choices;
}

// As a program finds the driver that makes an object of its own.
struct Installation {
    // This text is reported as the version when the main object cannot be created.
    std::string version = "Драйвер не установлен", logPath;
    bool isFound = false, isLogEnabled = false;
};

// Creates a main object of its own instead of using the one in devices_, as the question is
// whether that can be done at all. Fields are filled one after another, so a failure midway keeps
// what was found before it: if reading the log path throws, version and isFound stand and logPath
// is empty.
Installation FindInstallation(const TLogger& logger) {
    Installation found;
    try {
        const TMainObject object;
        found.version = object.get(&ITalvex49::Get_DriverVersion);
        found.isFound = true;
        const std::string file = object.get(&ITalvex49::Get_ComLogFile);
        // Keeps the folder with its closing separator, of either kind: "C:/logs/a.log" gives
        // "C:/logs/". Without a separator, npos + 1 wraps round to 0 and the result is empty.
        found.logPath = file.substr(0, file.find_last_of("/\\") + 1);
        found.isLogEnabled = object.get(&ITalvex49::Get_LogOn);
    } catch (const std::exception& error) {
        logger.Error("{}", error.what());
    }
    return found;
}

}  // namespace

// The log is always on: it is what support asks for first.
TDriver1Cst30::TDriver1Cst30()
    : TSettingsDriver1C("TDriver1Cst30", Standard30, ReportActions),
      logFile_(devices_.Driver().get(&ITalvex49::Get_ComLogFile)) {
    devices_.BPOVersion = 32;
    devices_.Driver().set(&ITalvex49::Set_LogOn, true);
}

int TDriver1Cst30::GetInterfaceRevision() const {
    return FormatVersion < newerFormat ? 3002 : 4007;
}

// Succeeds even when no main object can be created: 1C learns of that from MainDriverInstalled,
// and the remaining attributes are still there.
bool TDriver1Cst30::GetDescription(std::string& DriverDescription) {
    const Installation installation = FindInstallation(logger_);
    const std::string name =
        fmt::format("Veltaria / Kelmor: Talvex с передачей данных в ОФД {} (Win32)",
                    FormatVersion < newerFormat ? "3.2" : "4.7");
    // The values are owned strings because some are temporaries that must last until the loop
    // below has written them. The attributes appear in the document in this order.
    const std::pair<const char*, std::string> attributes[] = {
        {"Name", name},
        {"Description", name},
        {"EquipmentType", "ККТ"},
        {"IntegrationComponent", "true"},
        {"MainDriverInstalled", std::string(Bool1C(installation.isFound))},
        {"DriverVersion", installation.version},
        {"IntegrationComponentVersion", installation.version},
        {"DownloadURL", description::GetDownloadURL()},
        {"LogPath", installation.logPath},
        {"LogIsEnabled", std::string(Bool1C(installation.isLogEnabled))},
    };
    pugi::xml_document document;
    pugi::xml_node root = document.append_child("DriverDescription");
    for (const auto& [attribute, value] : attributes)
        root.append_attribute(attribute) = value.c_str();
    DriverDescription = XmlText(document);
    return true;
}

bool TDriver1Cst30::SetApplicationInformation(const std::string& ApplicationSettings) {
    // Logged and not kept. The text is passed as an argument because braces in it would otherwise
    // be read as placeholders.
    logger_.Info("{}", ApplicationSettings);
    return true;
}

bool TDriver1Cst30::DeviceTest(std::string& Description, std::string& DemoModeIsActivated) {
    ClearError();
    return TSettingsDriver1C::DeviceTest(Description, DemoModeIsActivated);
}

// This hides the base member, which is not virtual: a call through a TDriver1C reference would not
// clear the last error.
bool TDriver1Cst30::OpenCashDrawer(const std::string& DeviceID) {
    ClearError();
    return TSettingsDriver1C::OpenCashDrawer(DeviceID);
}

bool TDriver1Cst30::GetLineLength(const std::string& DeviceID, int& LineLength) {
    ClearError();
    return TSettingsDriver1C::GetLineLength(DeviceID, LineLength);
}

bool TDriver1Cst30::EquipmentParameters(const std::string& EquipmentType,
                                        std::string& TableParameters) {
    logger_.Debug("EquipmentParameters. EquipmentType = {}", EquipmentType);
    // The two spellings look alike but consist of different characters, so both are compared. For
    // any other type the answer is false and GetParameters is not called.
    constexpr const char *latin = "KKT", *cyrillic = "ККТ";
    return (EquipmentType == latin || EquipmentType == cyrillic) && GetParameters(TableParameters);
}

bool TDriver1Cst30::EquipmentTest(const std::string& /*EquipmentType*/,
                                  const std::string& ConnectionParameters, std::string& Description,
                                  std::string& DemoModeIsActivated) {
    // The test is not started if the settings document cannot be read. The equipment type plays no
    // part.
    return FillParameters(ConnectionParameters) && DeviceTest(Description, DemoModeIsActivated);
}

bool TDriver1Cst30::ConnectEquipment(std::string& DeviceID, const std::string& EquipmentType,
                                     const std::string& ConnectionParameters) {
    logger_.Debug("ConnectEquipment. EquipmentType {}", EquipmentType);
    return FillParameters(ConnectionParameters) && Open(DeviceID);
}

// Each value is logged by SetParameter, which knows the secrets among them. One that does not fit
// keeps no other from being set.
bool TDriver1Cst30::FillParameters(const std::string& document) {
    // No document is no error: the settings stay as they were, and the caller goes on with them.
    if (trim(document).empty()) return true;
    return Guard([&] {
        // The nodes in the loop are only handles into this document, so it has to outlive them.
        // The names of the root and its children are not checked, only the attributes count: Name
        // "TCPPort" with Value "7778" sets TCPPort from the text 7778. A missing attribute reads
        // as empty text.
        const pugi::xml_document parameters = ParseXml(document);
        for (const pugi::xml_node parameter : parameters.document_element().children())
            SetParameter(parameter.attribute("Name").value(),
                         Variant(parameter.attribute("Value").value()));
    });
}

bool TDriver1Cst30::EquipmentAutoSetup(std::string& /*EquipmentType*/,
                                       const std::string& /*ConnectionParametersIn*/,
                                       std::string& /*ConnectionParametersOut*/,
                                       bool /*ShowAutoSetupWindow*/, int /*Timeout*/) {
    return NotSupported();
}

bool TDriver1Cst30::GetLocalizationPattern(std::string& /*LocalizationPattern*/) {
    return NotSupported();
}

bool TDriver1Cst30::SetLocalization(const std::string& /*LanguageCode*/,
                                    const std::string& /*LocalizationPattern*/) {
    return NotSupported();
}

bool TDriver1Cst30::NotSupported() {
    // Raised inside Guard rather than answered with a bare false, so that GetLastError has a code
    // and a text to give.
    return Guard([] { RaiseError(result::NotSupported, GetRes(text::NotSupported)); });
}

void TDriver1Cst30::OpenDevice(TDevice1C& device) {
    // The device sees only its own Params, so the version is handed over before Open3 starts.
    device.Params.FormatVersion = FormatVersion;
    device.Open3();
}

// Unlike 1.7, there is no page for payment names. TimeZone is the one entry here with a list of
// choices, and that list is built anew on each call, so it names the zone the computer is in at
// the time. The default address comes from the settings store. EnableLog starts as True, in line
// with the constructor, which turns the log on.
std::vector<SettingsPage1C> TDriver1Cst30::Settings() {
    return {
        ConnectionPage({.Timeout = 10000,
                        .TCPPort = 7778,
                        .IPAddress = description::GetDefaultIPAddress(),
                        .ProtocolType = 2}),
        Page1C("Параметры устройства",
               {
                   {"AdminPassword", "Пароль администратора", "Number", DefaultAdminPassword},
                   {"QRCodeDotWidth", "Толщина точки QR Code (3-8)", "Number", "5"},
                   {"CheckClock", "Синхронизировать часы ККТ перед открытием смены", "Boolean",
                    "False"},
                   {"TimeZone", "Часовая зона", "Number", "2", TimeZones()},
                   {"LogFileName", "Лог файл", "String", logFile_},
                   {"EnableLog", "Вести лог", "Boolean", "True"},
               }),
        Page1C("Формат чека",
               {
                   {"DisablePrintReports",
                    "Не печатать фискальные отчеты и чеки внесения/выемки на бумаге", "Boolean",
                    "False"},
                   {"EnablePaymentSignPrint", "Печатать признак и способ расчета (ФФД 1.05)",
                    "Boolean", "True"},
                   {"ItemNameLength",
                    "Кол-во используемых символов наименования товара (0 - использовать целиком)",
                    "Number", "0"},
                   {"CheckFontNumber", "Номер шрифта тела чека", "Number", "1"},
                   {"EnableNonFiscalHeader", "Печатать заголовок нефиск. документа", "Boolean",
                    "True"},
                   {"EnableNonFiscalFooter", "Печатать окончание нефиск. документа", "Boolean",
                    "True"},
                   {"UseRepeatDocument",
                    "Для печати копии последнего документа использовать команду повтора документа",
                    "Boolean", "False"},
               }),
    };
}

}  // namespace talvex
