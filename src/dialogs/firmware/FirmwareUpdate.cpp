#include <QWidget>

#include "commands/firmware/FirmwareUpdateParams.h"
#include "dialogs/firmware/ManualUpdate.h"
#include "dialogs/frame/Choosing.h"
#include "dialogs/frame/Page.h"
#include "foundation/Folders.h"
#include "foundation/StorageRoot.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

constexpr int mostTime = 32000;

// A property in milliseconds that people see and type as whole seconds.
Place seconds(Page& page, const char* property) {
    return {[&page, property] { return Variant(LONG{page.driver().Get<int>(property) / 1000}); },
            [&page, property](const Variant& seconds) {
                page.driver().Set(property, valueAs<int>(seconds) * 1000);
            }};
}

struct FirmwareSettings {
    TFirmwareUpdateParams params;
    int formatParams = 0;  // bits

    void read(Driver& driver) {
        readSettings(GetRegRootKey(GetStorageType()));  // throws what Load would only log
        params.Load();
        formatParams = driver.Get<int>("FWUpdateFFDParams");
    }
    void write(Driver& driver) const {
        if (!params.Save()) throw std::runtime_error(GetRes(text::WriteParamsFailed));
        constexpr int known = 0b1111;
        driver.Do({Set("FWUpdateFFDParams", formatParams & known), Call("PluginsUpdateSettings")});
    }
    Place formatBit(int bit) {
        return {[this, bit] { return Variant((formatParams >> bit & 1) != 0); },
                [this, bit](const Variant& value) {
                    formatParams = (formatParams & ~(1 << bit)) | valueAs<bool>(value) << bit;
                }};
    }
};

void addDelays(Page& page) {
    const auto add = [&](const char* name, std::string_view caption, const char* property,
                         int standard) {
        page.add(NumberEdit{.name = name,
                            .caption = caption,
                            .place = seconds(page, property),
                            .least = 1,
                            .most = mostTime,
                            .standard = standard,
                            .unit = "сек."});
    };
    add("edtFWUpdDelayBeforeWrite", "Задержка перед записью прошивки:", "FWUpdDelayBeforeWrite", 3);
    add("edtFWUpdWriteTimeout", "Таймаут записи прошики:", "FWUpdWriteTimeout", 20);
    add("edtFWUpdDelayBeforeSearch", "Задержка перед поиском:", "FWUpdDelayBeforeSearch", 30);
    add("edtFWUpdDelayAfterReboot", "Задержка после перезагрузки:", "FWUpdDelayAfterReboot", 10);
}

void addFormatChange(Page& page, FirmwareSettings& settings) {
    const auto add = [&](const char* name, std::string_view caption, int bit, bool standard) {
        return std::vector{
            page.add(CheckBox{name, caption, settings.formatBit(bit), standard}).widget()};
    };
    Page::Rows rows = {
        add("chkFFDChangeEnabled",
            "Автоматич. перерегистрировать ККТ на ФФД 1.2 при установке соотв. прошивки", 0, false),
        add("chkMarking", "Уст. признак \"маркированные товары\" (ФФД 1.2)", 1, true),
        add("chkPawnShop", "Уст. признак \"ломбардная деятельность\" (ФФД 1.2)", 2, false),
        add("chkAssurance", "Уст. признак \"страховая деятельность\" (ФФД 1.2)", 3, false)};
    rows.push_back({page.add(NumberEdit{.name = "edtFFDWaitInterval",
                                        .caption = "Ожидать отправки сообщений в ОФД: ",
                                        .place = "FWUpdateFFDWaitInterval",
                                        .least = 1,
                                        .most = mostTime,
                                        .standard = 3,
                                        .unit = "минут"})
                        .widget()});
    page.addGroup("gbFFD", "", rows);
}

// Fields of the sources, of which the chosen one's are seen. What is typed into the others stays.
struct SourceFields {
    Setting *url, *folder, *address, *port;
    QWidget* parts;

    TFirmwareUpdateParams typed(int source) const {
        TFirmwareUpdateParams params;
        params.FWUpdateSource = source;
        params.ServerUrl = url->text();
        params.LocalPath = folder->text();
        params.LocalQuomServerAddress = address->text();
        if (source == updatesource::LocalQuom) params.LocalQuomServerPort = port->number();
        return params;
    }
};

SourceFields addSources(Page& page, TFirmwareUpdateParams& params) {
    const TFirmwareUpdateParams usual;
    Setting& url = page.add(AddressEdit{"edtServerUrl", "URL сервера обновлений:", params.ServerUrl,
                                        usual.ServerUrl})
                       .wide();
    QWidget* const quom = page.addNote(
        "lblQuom", "Рекомендуемый интервал для обновления с сервера Quom - не менее 15 мин.");
    Setting& folder =
        page.add(TextEdit{"edtFolder", "Путь к папке с прошивками", params.LocalPath}).wide();
    QWidget* const choose = addFolderButton(page, "btnOpenFolder", folder);
    QWidget* const hint = page.addNote(
        "Memo1",
        "Папка с прошивками должна содержать папки с именем в виде даты прошивки в "
        "формате \"yyyymmdd\", например \"20181024\". Внутри должны лежать файлы прошивки "
        "\"upd_app.bin\" и/или \"upd_app_for_old_frs.bin\". Флаг критического обновления - наличие "
        "файла \"critical.ini.\"\nАктуальной считается прошивка, имеющая наиболее позднюю дату.");
    Setting& address = page.add(AddressEdit{
        "edtLocalQuomAddress", "Адрес сервера:", params.LocalQuomServerAddress, "127.0.0.1"});
    Setting& port = page.add(NumberEdit{.name = "edtLocalQuomPort",
                                        .caption = "Порт сервера:",
                                        .place = params.LocalQuomServerPort,
                                        .most = 65535,
                                        .standard = usual.LocalQuomServerPort});
    page.onDefaults([&folder] { folder.show(Variant(TFirmwareUpdateParams().LocalPath)); });
    QWidget* const parts = page.addParts(
        {page.addGroup("TfmUpdateParamsServer", "", {{url.widget()}}),
         page.addGroup("TfmUpdateParamsQuom", "", {{quom}}),
         page.addGroup("TfmUpdateParamsLocalFolder", "", {{folder.widget(), choose}, {hint}}),
         page.addGroup("TfmUpdateParamsLocalQuom", "", {{address.widget()}, {port.widget()}})});
    return {&url, &folder, &address, &port, parts};
}

void openSavedTables() {
    const Path folder = GetBackupTablesPath();
    if (!std::filesystem::exists(folder)) throw std::runtime_error(GetRes("Папка еще не создана"));
    showFolder(folder.string());
}

}  // namespace

void TfmFirmwareUpdate(Page& page) {
    auto& settings = page.own<FirmwareSettings>();
    auto& manual = page.own<ManualUpdate>();
    page.keepIn(
        [&] {
            settings.read(page.driver());
            manual.find();
        },
        [&] { settings.write(page.driver()); });
    page.onLoad([&] { manual.forget(); });
    const TFirmwareUpdateParams usual;

    page.add(CheckBox{"chkEnabled", "Автоматически обновлять прошивку", settings.params.Enabled,
                      usual.Enabled});
    page.add(NumberEdit{.name = "edtPollInterval",
                        .caption = "Проверять обновления каждые",
                        .place = settings.params.PollInterval,
                        .least = 1,
                        .most = mostTime,
                        .standard = usual.PollInterval,
                        .unit = "× 30 сек."});
    Setting& method =
        page.add(DropDownList{"cbUpdateMethod",
                              "Способ обновления прошивки:",
                              settings.params.FWUpdateMethod,
                              {"DFU (подключение через USB)", "XMODEM (подключение черезр RS-232)"},
                              usual.FWUpdateMethod});
    Setting& source = page.add(DropDownList{
        "cbUpdateSource",
        "Источник прошивки:",
        settings.params.FWUpdateSource,
        {"Сервер обновления", "Сервер Quom Kelmor", "Локальная папка", "Локальный Quom (VARDO)"},
        usual.FWUpdateSource});
    const SourceFields fields = addSources(page, settings.params);
    manual.addTo(page, method, [&source, fields] { return fields.typed(source.number()); });
    for (Setting* field : {&source, fields.url, fields.folder, fields.address, fields.port})
        field->onChange([&manual] { manual.forget(); });
    source.onChange([&source, &manual, fields] {
        Page::showPart(fields.parts, source.number());
        manual.allow(source.number() != updatesource::Quom);
    });

    addDelays(page);
    page.add(CheckBox{"chkSaveCashCounter", "Сохранять значение счетчика наличности в кассе",
                      "FWUpdateSaveCashCounter", false});
    addFormatChange(page, settings);
    page.add(
        CheckBox{"chkFWUpdPrintStatus", "Печатать статус обновления", "FWUpdPrintStatus", true});
    page.addButton("btnOpenTables", "Открыть папку с сохр. таблицами...", openSavedTables);
    page.addNote(
        "lblInfo",
        "- Автоматическое обновление прошивки происходит непосредственно после команды "
        "закрытия смены.\n- В случае наличия критического обновления обновление будет "
        "произведено после подачи любой команды.\n\n- Во время обновления категорически не "
        "рекомендуется отключать питание ККТ и закрывать приложение.");
}

}  // namespace talvex
