#include "plugins/receipt_export/CashParams.h"

#include <algorithm>
#include <ranges>

#include "dialogs/frame/Page.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

constexpr int mostLines = 100;
constexpr int posControl = 1;

// The file as the page edits it, one set at a time.
struct CashSettings {
    TCashParams params;
    std::vector<ListItem> protocols;

    TCashParam& shown() { return params.Items.at(params.ItemIndex); }
    bool has(int index) const {
        return index >= 0 && index < static_cast<int>(params.Items.size());
    }

    void read(Driver& driver) {
        params.Read();
        if (!has(params.ItemIndex)) params.ItemIndex = 0;
        protocols.clear();
        const auto names = driver.Get<std::string>("CashControlProtocols");
        for (const auto name : std::views::split(names, std::string_view("\r\n")))
            protocols.push_back({{name.begin(), name.end()}, static_cast<int>(protocols.size())});
    }

    void write(Driver& driver) const {
        params.Save();
        driver.Do({Call("LoadCashControlParams")});
    }

    Place mode() {
        return {[this] { return Variant(static_cast<LONG>(params.Mode)); },
                [this](const Variant& value) {
                    params.Mode = static_cast<TCashControlMode>(valueAs<int>(value));
                }};
    }
};

Variant withinLines(int least, int number) {
    return Variant(LONG{std::clamp(number, least, mostLines)});
}

}  // namespace

void TfmCashParams(Page& page) {
    auto& settings = page.own<CashSettings>();
    page.keepIn([&] { settings.read(page.driver()); }, [&] { settings.write(page.driver()); });

    Setting& enabled = page.add(
        CheckBox{"chbCashControl", "Использовать систему CashControl", settings.params.Enabled});
    Setting& mode = page.add(RadioButtons{
        {{"rbCommonParams", "Использовать общие параметры для всех COM портов", 0},
         {"rbPortParams", "Использовать различные параметры для каждого COM порта", 1}},
        settings.mode()});
    Setting& sets = page.add(Table{"ListBox", "COM порт:", {}}).wide();

    Setting& netProtocol =
        page.add(DropDownList{"cbNetProtocol", "Сетевой протокол:", {}, {"UDP", "TCP"}});
    Setting& port = page.add(AddressEdit{"edtPort", "Порт:", {}});
    Setting& host = page.add(AddressEdit{"edtHost", "IP адрес:", {}});
    Setting& password = page.add(
        NumberEdit{.name = "edtPassword", .caption = "Пароль ФР:", .place = {}, .isSecret = true});
    Setting& protocol = page.add(DropDownList{"cbCashProtocol", "Протокол:", {}, {}});

    Setting& headerLines = page.add(
        NumberEdit{"edtHeaderLineCount", "Количество строк в заголовке чека:", {}, 0, mostLines});
    Setting& hasName =
        page.add(CheckBox{"chbUseTextAsWareName", "Использовать текст как название товара", {}});
    Setting& nameLine = page.add(
        NumberEdit{"edtWareNameLineNumber", "Номер строки названия товара:", {}, 1, mostLines});
    Setting& separator =
        page.add(TextEdit{"edtPosControlReceiptSeparator", "Разделитель чеков:", {}}).wide();
    QWidget* const description =
        page.addNote("lblDescription",
                     "Разделитель чеков передается в начале каждого чека.\n"
                     "Пустой разделитель не передается.");
    QWidget* const parts = page.addParts(
        {page.addGroup("TfmCashControlParams", "",
                       {{headerLines.widget()}, {hasName.widget()}, {nameLine.widget()}}),
         page.addGroup("TfmPosControlParams", "", {{separator.widget()}, {description}})});
    protocol.onChange([&protocol, parts] {
        Page::showPart(parts, protocol.value() && protocol.number() == posControl ? 1 : 0);
    });
    QWidget* const group = page.addGroup("gsParams", "Параметры",
                                         {{netProtocol.widget()},
                                          {port.widget()},
                                          {host.widget()},
                                          {password.widget()},
                                          {protocol.widget()},
                                          {parts}});
    page.arrange(
        {{enabled.widget()}, {mode.widgets()[0]}, {mode.widgets()[1]}, {sets.widget()}, {group}});

    const auto showSet = [&] {
        const TCashParam& set = settings.shown();
        netProtocol.show(Variant(static_cast<LONG>(set.NetProtocol)));
        port.show(Variant(set.Port));
        host.show(Variant(set.Host));
        password.show(Variant(LONG{set.Password}));
        protocol.show(Variant(static_cast<LONG>(set.CashProtocol)));
        headerLines.show(withinLines(0, set.HeaderLineCount));
        hasName.show(Variant(set.UseTextAsWareName));
        nameLine.show(withinLines(1, set.WareNameLineNumber));
        separator.show(Variant(set.PosControlReceiptSeparator));
    };
    page.onCheck([&] {
        TCashParam& set = settings.shown();
        try {
            set.Password = password.number();
        } catch (const WrongInput&) {
            throw WrongInput(password, GetRes("Неверное значение пароля"));
        }
        set.NetProtocol = static_cast<TNetProtocol>(netProtocol.number());
        set.Port = port.text();
        set.Host = host.text();
        if (protocol.value()) set.CashProtocol = protocol.number();
        set.HeaderLineCount = headerLines.number();
        set.UseTextAsWareName = hasName.isTicked();
        set.WareNameLineNumber = nameLine.number();
        set.PosControlReceiptSeparator = separator.text();
    });
    // What was typed belongs to the set that was shown.
    sets.onChange([&, showSet] {
        if (!sets.value() || sets.number() == settings.params.ItemIndex) return;
        try {
            page.check();
        } catch (const WrongInput&) {
            sets.show(Variant(LONG{settings.params.ItemIndex}));
            throw;
        }
        settings.params.ItemIndex = sets.number();
        showSet();
    });

    const auto showAll = [&, showSet] {
        protocol.setItems(settings.protocols);
        TableRows rows;
        for (const TCashParam& set : settings.params.Items) rows.push_back({GetRes(set.Caption)});
        sets.show(Variant(LONG{settings.params.ItemIndex}));
        sets.setRows(rows);
        showSet();
    };
    page.onLoad(showAll);
    page.onDefaults([&, showAll] {
        settings.params.SetDefaults();
        enabled.show(Variant(settings.params.Enabled));
        mode.show(settings.mode().read());
        showAll();
    });
}

}  // namespace talvex
