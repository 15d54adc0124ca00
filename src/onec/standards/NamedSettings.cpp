#include "onec/standards/NamedSettings.h"

#include <fmt/format.h>

#include <stdexcept>
#include <variant>

#include "foundation/Text.h"

namespace talvex {

namespace {

// Switches that programs write as texts. All but "True" means off, in some standards also "1".
struct Flag {
    bool* place;
    bool alsoOne = true;
};

struct NamedSetting {
    std::string_view name;
    unsigned standards;
    std::variant<int*, float*, bool*, std::string*, Flag> place;
};

constexpr unsigned all = Standard11 | Standard17 | Standard22 | Standard30;
constexpr unsigned before30 = Standard11 | Standard17 | Standard22;
constexpr unsigned since22 = Standard22 | Standard30;

std::vector<NamedSetting> SettingsOf(TDeviceState& state) {
    TDeviceParams17& p = state.Params;
    return {
        {"ConnectionType", all, &p.ConnectionType},
        {"ProtocolType", all, &p.ProtocolType},
        {"Port", all, &p.Port},
        {"Baudrate", all, &p.Baudrate},
        {"Timeout", all, &p.Timeout},
        {"IPAddress", all, &p.IPAddress},
        {"ComputerName", all, &p.ComputerName},
        {"TCPPort", all, &p.TCPPort},
        {"AdminPassword", all, &p.AdminPassword},
        {"EnableLog", before30, Flag{&p.LogEnabled}},
        {"EnableLog", Standard30, &p.LogEnabled},
        {"LogFileName", all, &p.LogFileName},
        {"CloseSession", Standard11 | Standard17, Flag{&p.CloseSession, false}},
        {"CloseSession", Standard22, Flag{&p.CloseSession}},
        {"PayName1", before30, &p.Paynames[0]},
        {"PayName2", before30, &p.Paynames[1]},
        {"PayName3", before30, &p.Paynames[2]},
        {"Tax1", Standard11, &state.FTax[0]},
        {"Tax2", Standard11, &state.FTax[1]},
        {"Tax3", Standard11, &state.FTax[2]},
        {"Tax4", Standard11, &state.FTax[3]},
        {"BarcodeFirstLine", Standard11, &p.BarcodeFirstLine},
        {"QRCodeHeight", Standard11, &p.QRCodeHeight},
        {"QRCodeDotWidth", Standard17 | since22, &p.QRCodeDotWidth},
        {"TimeZone", Standard17 | Standard30, &p.TimeZone},

        {"EnablePaymentSignPrint", since22, Flag{&p.EnablePaymentSignPrint}},
        {"ItemNameLength", since22, &p.ItemNameLength},
        {"CheckFontNumber", since22, &p.CheckFontNumber},
        {"ODEnabled", since22, Flag{&p.ODEnabled}},
        {"ODServerURL", since22, &p.ODServerURL},
        {"ODINN", since22, &p.ODINN},
        {"ODGroup", since22, &p.ODGroup},
        {"ODCertFileName", since22, &p.ODCertFileName},
        {"ODKeyFileName", since22, &p.ODKeyFileName},
        {"ODSignKeyFileName", since22, &p.ODSignKeyFileName},
        {"ODKeyName", since22, &p.ODKeyName},
        {"ODRetryCount", since22, &p.ODRetryCount},
        {"ODRetryTimeout", since22, &p.ODRetryTimeout},
        {"ODTaxOSN", since22, &p.ODTaxOSN},
        {"ODTaxUSND", since22, &p.ODTaxUSND},
        {"ODTaxUSNDMR", since22, &p.ODTaxUSNDMR},
        {"ODTaxENVD", since22, &p.ODTaxENVD},
        {"ODTaxESN", since22, &p.ODTaxESN},
        {"ODTaxPSN", since22, &p.ODTaxPSN},

        {"EnableNonFiscalHeader", Standard30, &p.EnableNonFiscalHeader},
        {"EnableNonFiscalFooter", Standard30, &p.EnableNonFiscalFooter},
        {"DisablePrintReports", Standard30, &p.DisablePrintReports},
        {"CheckClock", Standard30, &p.CheckClock},
        {"UseRepeatDocument", Standard30, &p.UseRepeatDocument},
        {"KgKKTEnabled", Standard30, &p.KgKKTEnabled},
        {"KgKKTUrl", Standard30, &p.KgKKTUrl},
        {"ODFFDVersion", Standard30, &p.ODFFDVersion},
        {"ODKKTRetailDelivery", Standard30, &p.ODKKTRetailDelivery},
        {"ODKKTSerialNumber", Standard30, &p.ODKKTSerialNumber},
        {"ODKKTRNM", Standard30, &p.ODKKTRNM},
        {"ODKKTFNSerialNumber", Standard30, &p.ODKKTFNSerialNumber},
        {"ODAutomaticNumber", Standard30, &p.ODAutomaticNumber},
        {"ODSaleAddress", Standard30, &p.ODSaleAddress},
        {"ODSaleLocation", Standard30, &p.ODSaleLocation},
        {"ODIsOffline", Standard30, &p.ODIsOffline},
        {"ODIsEncrypted", Standard30, &p.ODIsEncrypted},
        {"ODIsService", Standard30, &p.ODIsService},
        {"ODIsExcisable", Standard30, &p.ODIsExcisable},
        {"ODIsGambling", Standard30, &p.ODIsGambling},
        {"ODIsLottery", Standard30, &p.ODIsLottery},
        {"ODBSOSing", Standard30, &p.ODBSOSing},
        {"ODIsOnline", Standard30, &p.ODIsOnline},
        {"ODIsAutomaticPrinter", Standard30, &p.ODIsAutomaticPrinter},
        {"ODIsAutomatic", Standard30, &p.ODIsAutomatic},
        {"ODIsMarking", Standard30, &p.ODIsMarking},
        {"ODIsPawnshop", Standard30, &p.ODIsPawnshop},
        {"ODIsAssurance", Standard30, &p.ODIsAssurance},
    };
}

// What the host gives, as the type of the place.
class Given {
  public:
    Given(std::string_view name, const VARIANT& value) : name_(name), value_(value) {}

    void storeTo(int* place) const { *place = converted(VT_I4).lVal; }
    void storeTo(float* place) const { *place = converted(VT_R4).fltVal; }
    void storeTo(bool* place) const { *place = converted(VT_BOOL).boolVal != 0; }
    void storeTo(std::string* place) const { *place = converted(VT_BSTR).utf8(); }
    void storeTo(const Flag& flag) const {
        const std::string text = converted(VT_BSTR).utf8();
        *flag.place = compareIgnoringCase(text, "True") == 0 || (flag.alsoOne && text == "1");
    }

  private:
    Variant converted(VARTYPE type) const {
        Variant out;
        if (FAILED(VariantChangeType(&out, &value_, type)))
            throw std::runtime_error(fmt::format("{}: the value does not fit", name_));
        return out;
    }

    std::string_view name_;
    const VARIANT& value_;
};

}  // namespace

void SetParam(TDeviceState& settings, Standard1C standard, std::string_view name,
              const VARIANT& value) {
    for (const NamedSetting& setting : SettingsOf(settings))
        if (setting.name == name && (setting.standards & standard))
            std::visit([&](const auto& place) { Given(name, value).storeTo(place); },
                       setting.place);
}

}  // namespace talvex
