#include <fmt/format.h>

#include "dialogs/frame/Page.h"

namespace talvex {

namespace {

struct CommandTimeout {
    int code, timeout, standard;
    std::string name;
};

// The driver's table, which reaches it again with "OK".
struct CommandTimeouts {
    std::vector<CommandTimeout> commands;

    void read(Driver& driver) {
        const int count = driver.Get<int>("CommandCount");
        ObjectCalls calls = {Keep("CommandIndex"), Keep("CommandTimeout")};
        for (int i = 0; i < count; ++i)
            for (const ObjectCall& call :
                 {Set("CommandIndex", i), Call("GetCommandParams"), Get("CommandCode"),
                  Get("CommandTimeout"), Get("CommandDefTimeout"), Get("CommandName")})
                calls.push_back(call);
        const ObjectAnswer answer = driver.Do(calls);
        commands.clear();
        for (int i = 0; i < count; ++i)
            commands.push_back({answer.value<int>(4 * i), answer.value<int>(4 * i + 1),
                                answer.value<int>(4 * i + 2),
                                answer.value<std::string>(4 * i + 3)});
    }

    void write(Driver& driver) const {
        ObjectCalls calls = {Keep("CommandIndex"), Keep("CommandTimeout")};
        for (std::size_t i = 0; i < commands.size(); ++i)
            for (const ObjectCall& call :
                 {Set("CommandIndex", static_cast<int>(i)),
                  Set("CommandTimeout", commands[i].timeout), Call("SetCommandParams")})
                calls.push_back(call);
        calls.push_back(Call("SaveCommandParams"));
        driver.Do(calls);
    }

    TableRows rows() const {
        TableRows rows;
        for (const CommandTimeout& it : commands)
            rows.push_back({fmt::format("{:02X}", it.code), std::to_string(it.standard),
                            std::to_string(it.timeout), it.name});
        return rows;
    }
};

}  // namespace

void TfmTimeouts(Page& page) {
    auto& timeouts = page.own<CommandTimeouts>();
    page.keepIn([&] { timeouts.read(page.driver()); }, [&] { timeouts.write(page.driver()); });

    Setting& list = page.add(Table{"ListView",
                                   "Таймауты выполнения команд:",
                                   {},
                                   {"Код", "По умолчанию", "Таймаут", "Имя"}})
                        .wide();
    Setting& timeout = page.add(NumberEdit{"edtTimeout", "Таймаут, мс.:", {}});
    const auto show = [&] { list.setRows(timeouts.rows()); };
    page.onLoad(show);
    list.onChange([&] {
        if (list.value()) timeout.show(Variant(LONG{timeouts.commands.at(list.number()).timeout}));
    });

    QWidget* const set = page.addButton("btnSetTimeout", "Установить", [&, show] {
        const int entered = timeout.number();
        if (list.value()) timeouts.commands.at(list.number()).timeout = entered;
        show();
    });
    QWidget* const setAll = page.addButton("btnSetAll", "Установить для всех", [&, show] {
        const int entered = timeout.number();
        for (CommandTimeout& command : timeouts.commands) command.timeout = entered;
        show();
    });
    QWidget* const setDefaults = page.addButton("btnSetDefaults", "По умолчанию", [&, show] {
        for (CommandTimeout& command : timeouts.commands) command.timeout = command.standard;
        show();
    });
    Setting& usage = page.add(RadioButtons{
        {{"rbUseForUnknown", "для неизвестных моделей", 0}, {"rbUseForAll", "для всех моделей", 1}},
        "TimeoutsUsing"});
    Setting& adjust = page.add(
        CheckBox{"chkAdjustRITimeout", "Менять значение межбайтового таймаута", "AdjustRITimeout"});
    page.arrange({{list.widget()},
                  {timeout.widget(), set},
                  {setAll, setDefaults},
                  {usage.widgets()[0]},
                  {usage.widgets()[1]},
                  {adjust.widget()}});
}

}  // namespace talvex
