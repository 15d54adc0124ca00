// Looks at every window and every page of it as a person would: nothing is cut off, nothing is
// without a name, all fits the screen. With TALVEX_PICTURES it leaves a picture of each in that
// folder; scripts/pictures does so for every look that a desktop can give them.

#include <QAbstractButton>
#include <QAbstractSpinBox>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>

#include "Announcements.h"
#include "DeviceEnd.h"
#include "dialogs/WindowHost.h"
#include "dialogs/Windows.h"
#include "dialogs/frame/Controls.h"
#include "emulator/till/Till.h"
#include "foundation/Language.h"
#include "foundation/Texts.h"
#include "foundation/Version.h"

using namespace talvex;

namespace {

constexpr QSize smallScreen(1024, 768);

// Measures the text in the widget's own font against the size it has now. Kinds of widget that are
// not named here can only fail by their height.
bool isCutOff(const QWidget& widget) {
    const QSize size = widget.size();
    // For text that wraps: at its present width it needs more height than it has.
    if (widget.hasHeightForWidth() && widget.heightForWidth(size.width()) > size.height())
        return true;
    if (const auto* label = qobject_cast<const QLabel*>(&widget)) {
        // A label may break its lines between words, so each word alone has to fit the width.
        for (const QString& word : label->text().split(QRegularExpression("\\s")))
            if (label->fontMetrics().horizontalAdvance(word) > size.width()) return true;
        return false;
    }
    if (const auto* box = qobject_cast<const QComboBox*>(&widget))
        return box->fontMetrics().horizontalAdvance(box->currentText()) + 20 > size.width();
    if (const auto* group = qobject_cast<const QGroupBox*>(&widget))
        return group->fontMetrics().horizontalAdvance(group->title()) > size.width();
    // The 8 is added to the text's width: a button 100 wide holds a text of up to 92.
    if (const auto* button = qobject_cast<const QPushButton*>(&widget))
        return button->fontMetrics().horizontalAdvance(button->text()) + 8 > size.width();
    const bool hasText =
        qobject_cast<const QCheckBox*>(&widget) || qobject_cast<const QRadioButton*>(&widget);
    return hasText && widget.minimumSizeHint().width() > size.width();
}

// Only controls that can take the focus need a name, for a person gets to them with the keyboard
// and has to hear what they are.
bool needsName(const QWidget& widget) {
    return widget.focusPolicy() != Qt::NoFocus &&
           (qobject_cast<const QLineEdit*>(&widget) || qobject_cast<const QComboBox*>(&widget) ||
            qobject_cast<const QAbstractSpinBox*>(&widget) ||
            qobject_cast<const QAbstractButton*>(&widget) ||
            qobject_cast<const QAbstractItemView*>(&widget));
}

// One Cyrillic letter is enough.
bool isRussian(const QString& text) {
    return std::any_of(text.begin(), text.end(),
                       [](QChar c) { return c.script() == QChar::Script_Cyrillic; });
}

// The name of a list does not contain its chosen item, so the item is added; otherwise a Russian
// one would go unnoticed in the English look. Labels give their own text.
std::string textOf(const QWidget& widget) {
    if (const auto* box = qobject_cast<const QComboBox*>(&widget))
        return nameOf(widget) + " " + fromQt(box->currentText());
    const auto* label = qobject_cast<const QLabel*>(&widget);
    return label ? fromQt(label->text()) : nameOf(widget);
}

// The helpers are static and touch widgets directly, so they have to run inside person.there().
class Pictures : public WindowHost {
  protected:
    // Some windows have a list of pages, the one for a register's connection has one page for each
    // type.
    static void lookAtPages(QWidget& window, const std::string& name) {
        // Both controls are found by object name and are null in a window without them, which
        // skips the loop.
        auto* types = window.findChild<QComboBox*>("cbConnectionType");
        for (int i = 0; types && i < types->count(); ++i) {
            types->setCurrentIndex(i);
            // Lets the new page be laid out first; without this, sizes from before the change
            // would be measured.
            QCoreApplication::processEvents();
            look(window, name + "-" + std::to_string(i));
        }
        auto* pages = window.findChild<QListWidget*>("ListBox");
        for (int i = 0; pages && i < pages->count(); ++i) {
            pages->setCurrentRow(i);
            QCoreApplication::processEvents();
            // The first two characters are the page's number: "01. Лог" of a window "X" becomes
            // "X-01".
            look(window, name + "-" + fromQt(pages->item(i)->text().left(2)));
        }
        if (!types && !pages) look(window, name);
    }

    static void look(QWidget& window, const std::string& name) {
        // The picture is optional, the checks below are made in either case. They do not stop at a
        // failure, so one run names all the faults of a window.
        if (const char* folder = getenv("TALVEX_PICTURES"))
            window.grab().save(toQt(std::string(folder) + "/" + name + ".png"));
        EXPECT_LE(window.width(), smallScreen.width()) << name;
        EXPECT_LE(window.height(), smallScreen.height()) << name;
        for (const QWidget* widget : window.findChildren<QWidget*>()) {
            // Qt's own parts of a control
            if (!widget->isVisible() || widget->objectName().startsWith("qt_")) continue;
            const std::string text = textOf(*widget);
            EXPECT_FALSE(isCutOff(*widget)) << name << ": " << text << " is cut off";
            EXPECT_FALSE(needsName(*widget) && nameOf(*widget).empty())
                << name << ": " << fromQt(widget->objectName()) << " has no name";
            // In the English look no Russian text may be left over.
            EXPECT_FALSE(GetLanguage() == "EN" && isRussian(toQt(text))) << name << ": " << text;
        }
    }
};

TEST_F(Pictures, ShowTheListOfPorts) {
    set("ConnectionType", 6);
    open("Properties");
    person.sees("Talvex v" + GetFileVersionInfoStr() + " (64-bit)");
    // GetRes() gives the text in the language in use, so the same steps work for each look.
    person.clicks(GetRes("Выбрать из списка..."));
    person.there([] { look(*QApplication::activeModalWidget(), "SelectTCPPort"); });
}

TEST_F(Pictures, ShowTheWindowsOfTables) {
    emulator::Till till(device);
    device.answer("1E 1E 00 00 00 11", "1E 33");
    connectTo(device.listen());
    // The name may be held by reference, as look() opens no window and so ends before there()
    // returns.
    const auto lookAt = [this](std::string_view name) {
        person.there([&] { look(*QApplication::activeModalWidget(), std::string(name)); });
    };
    open("Tables");
    person.sees(GetRes("Таблицы"));
    for (const auto& [name, picture] :
         {std::pair{"Налоги", "Table"}, {"Формат данных", "VTable"}}) {
        person.chooses(GetRes("Таблицы"), name);
        person.clicks(GetRes("Открыть..."));
        person.sees(name);
        lookAt(picture);
        // The list of tables has to be in front again before the next one can be chosen, hence the
        // wait after closing.
        person.there([] { QApplication::activeModalWidget()->close(); });
        person.sees(GetRes("Таблицы"));
    }
    person.clicks(GetRes("Импорт/Экспорт"));
    person.clicks(GetRes("Прочитать"));
    person.sees(GetRes("Импорт/экспорт таблиц"));
    lookAt("ImportExport");
    // Set after the reading and before the writing, which has to end in a warning here so that its
    // window and its report can be looked at.
    till.set(17, 1, 12, "7");
    person.clicks(GetRes("Записать"));
    person.sees(GetRes("Внимание!"));
    lookAt("WriteTableError");
    person.clicks(GetRes("Показать отчет"));
    lookAt("WriteTableReport");
}

TEST_F(Pictures, ShowTheSettingsOfTheSearch) {
    hideSystemPorts();
    open("FindDevice");
    person.sees(GetRes("Поиск оборудования"));
    person.clicks(GetRes("Настройка"));
    person.there([] { look(*QApplication::activeModalWidget(), "SearchSettings"); });
}

TEST_F(Pictures, ShowWholeAndNamedControls) {
    const AnnouncementPort port;
    hideSystemPorts();
    emulator::Till till(device);
    connectTo(device.listen());
    // Goes by the list of names itself, so a window added there is looked at without a change
    // here.
    for (const std::string_view name : windowNames()) {
        open(name);
        std::string title;
        // The titles are not known here, so sees() cannot be used; any window with a title will
        // do.
        while (title.empty())
            person.there([&] {
                if (const QWidget* window = QApplication::activeModalWidget())
                    title = fromQt(window->windowTitle());
            });
        person.there([&] { lookAtPages(*QApplication::activeModalWidget(), std::string(name)); });
        // Closes whatever is open, also a message on top of the window, before the next one is
        // opened.
        person.leaves();
        closed();
    }
}

}  // namespace
