// The windows in which a person sees and changes the settings tables of a register.

#include <QComboBox>
#include <QTableWidget>
#include <QTest>

#include "dialogs/WindowHost.h"
#include "emulator/till/Till.h"
#include "foundation/StorageRoot.h"
#include "foundation/TextLines.h"

using namespace talvex;
using testing::Contains;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

// Drives the table windows as a person would, against an emulated register, and checks what
// reached it through till and device. The driver's call runs on a thread of its own for as long as
// its window is open, so the tests steer by what person sees. openTables() has to come before
// openTable() and loadTables(), which work from the list of tables. closed() joins the call, so
// the window must be gone by then or the test hangs.
class Tables : public WindowHost {
  protected:
    void openTables() {
        connectTo(device.listen());
        set("CommandRetryCount", 1);
        open(&ITalvex48::ShowTablesDlg);
        person.sees("Таблицы");
    }
    void openTable(std::string_view name) {
        person.chooses("Таблицы", name);
        person.clicks("Открыть...");
        person.sees(name);
    }
    static void presses(Qt::Key key) {
        // Sent to the window, not to a widget, so that Qt hands the key to whatever has the focus
        // there.
        Person::there(
            [key] { QTest::keyClick(QApplication::activeModalWidget()->windowHandle(), key); });
    }
    void loadTables() {
        person.clicks("Импорт/Экспорт");
        person.sees("Импорт/экспорт таблиц");
        person.clicks("Сбросить");
        person.there([] {
            auto* list = QApplication::activeModalWidget()->findChild<QTableWidget*>("ListView");
            // Tables count from 1 and rows from 0: table 17 is ticked in row 16.
            for (const int table : {4, 17}) list->item(table - 1, 0)->setCheckState(Qt::Checked);
        });
        // Nothing has been read yet, so there is nothing to save.
        EXPECT_FALSE(person.isOn("Сохранить"));
        person.clicks("Прочитать");
        person.sees("Импорт/экспорт таблиц");
    }

    emulator::Till till{device};
};

TEST_F(Tables, ChangeACell) {
    openTables();
    openTable("Тексты чека");
    person.chooses("Значения", "ДОБРО ПОЖАЛОВАТЬ!");
    person.types("Здравствуйте\n");
    EXPECT_EQ(till.setting(4, 12, 1), "Здравствуйте");

    person.types("раз");
    presses(Qt::Key_Down);  // leaving writes
    EXPECT_EQ(till.setting(4, 12, 1), "раз");

    // Refuses one write to table 4 with error 0x33; the next write gets through again.
    device.answer("1E 1E 00 00 00 04", "1E 33", 1);
    person.types("два");
    // Down had led from row 12 to row 13. If Up left the refused cell, the next text would land in
    // row 12.
    presses(Qt::Key_Up);
    EXPECT_EQ(person.readsMessage(), "Некорректные параметры в команде");
    EXPECT_THAT(person.readsList("Значения"), Not(Contains("два")));
    person.types("три\n");
    EXPECT_EQ(till.setting(4, 13, 1), "три") << "the refused cell was not left";

    presses(Qt::Key_Escape);
    person.sees("Таблицы");
    person.clicks("Закрыть");
    EXPECT_EQ(closed(), 0);
}

TEST_F(Tables, CloseOnlyWhenTheTypedValueIsWritten) {
    openTables();
    openTable("Формат данных");
    person.types("300");
    const auto close = [] { QApplication::activeModalWidget()->close(); };
    // 300 is out of range, so closing has to fail and leave the typed text in its cell.
    person.there(close);
    EXPECT_THAT(person.readsMessage(), HasSubstr("Допустимые значения 0..255"));
    EXPECT_THAT(person.readsList("Значения"), Contains(testing::EndsWith(" | 300")));
    // Takes back only the typed value; the table itself stays open, as the next line still reads
    // it.
    presses(Qt::Key_Escape);
    EXPECT_THAT(person.readsList("Значения"), Not(Contains(testing::EndsWith(" | 300"))));
    person.types("7");
    // No Enter after the 7: closing alone has to write it.
    person.there(close);
    person.sees("Таблицы");
    EXPECT_EQ(till.setting(17, 1, 1), "7");
}

TEST_F(Tables, OpenWhereTheyStoodIfThatScreenIsThere) {
    const auto placeOf = [this](std::string_view table) {
        openTable(table);
        QRect place;
        person.there([&] {
            const QWidget& window = *QApplication::activeModalWidget();
            place = {window.pos(), window.size()};
        });
        // The list must be in front again before the next openTable() chooses from it.
        presses(Qt::Key_Escape);
        person.sees("Таблицы");
        return place;
    };
    SaveTableWindowParams(4, {11, 22, 600, 400});
    // x = 5000 lies far beyond a screen 1024 wide, so this place must not be used.
    SaveTableWindowParams(5, {5000, 22, 600, 400});
    openTables();
    EXPECT_EQ(placeOf("Тексты чека"), QRect(11, 22, 600, 400));
    // Once more, because closing the window must not have shifted the stored place.
    EXPECT_EQ(placeOf("Тексты чека"), QRect(11, 22, 600, 400));
    EXPECT_LT(placeOf("Виды оплаты").x(), 1024);
}

TEST_F(Tables, AreNotResetByASlip) {
    openTables();
    person.clicks("Сброс настроек");
    // Enter at once takes the default answer, which must not be the one that resets.
    person.types("\n");
    person.sees("Таблицы");
    EXPECT_EQ(device.executed("24"), 0);
    person.clicks("Сброс настроек");
    person.clicks("OK");
    person.waitsFor([this] { return device.executed("24") == 1; });
}

TEST_F(Tables, AreSavedUnderTheNameThatWasAskedFor) {
    // The name is given without an ending, yet the file at risk is data.txt. The question about
    // overwriting must consider the name with the ending added, or "precious" would be lost
    // unasked.
    const Path name = folder.path() / "data", file = folder.path() / "data.txt";
    WriteTextLines(file, {{"precious"}});
    openTables();
    loadTables();
    const auto save = [&] {
        person.clicks("Сохранить");
        person.there([] {
            auto* kinds = QApplication::activeModalWidget()->findChild<QComboBox*>("fileTypeCombo");
            // End picks the last kind in the list, the one that adds .txt.
            QTest::keyClick(kinds, Qt::Key_End);
        });
        person.pastes("Имя файла:", name.string());
        person.types("\n");
    };
    save();
    person.sees("Talvex");
    person.clicks("Нет");
    person.sees("Сохранить как");
    person.clicks("Отмена");
    person.sees("Импорт/экспорт таблиц");
    // Neither "Нет" nor the cancelled dialog may have touched the file.
    EXPECT_EQ(ReadTextLines(file).lines.front(), "precious");
    save();
    person.sees("Talvex");
    person.clicks("Да");
    person.sees("Импорт/экспорт таблиц");
    EXPECT_EQ(ReadTextLines(file).lines.front(), "[4]");
    // Only tables 4 and 17 were ticked, so table 5 must be absent.
    EXPECT_THAT(ReadTextLines(file).lines, Not(Contains("[5]")));
}

TEST_F(Tables, TellWhatARegisterRefused) {
    openTables();
    loadTables();
    // Changed after loading, so the register and the window now differ and the report has to show
    // both texts, the register's first.
    till.set(4, 1, 1, "другой");
    device.answer("1E 1E 00 00 00 04", "1E 33", 1);
    person.clicks("Записать");
    person.sees("Внимание!");
    person.clicks("Показать отчет");
    person.sees("Отчет об ошибках");
    EXPECT_THAT(person.readsList("Отчет об ошибках"),
                Contains("4 | 1 | 1 | другой | СПАСИБО ЗА ПОКУПКУ! | "
                         "Некорректные параметры в команде (51)"));
    // One Escape for the report, one for the notice beneath it.
    presses(Qt::Key_Escape);
    presses(Qt::Key_Escape);
    // The single refusal is used up, so the same data now goes in.
    person.clicks("Записать");
    EXPECT_EQ(person.readsMessage(), "Данные в таблицы были успешно загружены");
    EXPECT_EQ(till.setting(4, 1, 1), "СПАСИБО ЗА ПОКУПКУ!");
}

TEST_F(Tables, AreNotShownWithoutARegister) {
    connectTo(device.listen());
    // No count is given here. openTables() would not do, as it waits for a window that must not
    // appear.
    device.answer("2D", "2D 33");
    open(&ITalvex48::ShowTablesDlg);
    person.sees("Talvex");
    person.types("\n");
    // The call returns 0 even though only a message was shown.
    EXPECT_EQ(closed(), 0);
}

}  // namespace
