/*
 * Shows the about box: a drawn picture, a title, version lines, contacts and the ProgID. ShowAbout
 * gathers the version lines from the driver and passes them to ShowAboutBox, which also serves
 * callers with lines of their own. The dialog is filled entirely in its constructor, where the
 * contacts are read from the machine's settings, and contacts without a text get no row.
 */
#include "dialogs/property/About.h"

#include <QDesktopServices>
#include <QFormLayout>
#include <QListWidget>
#include <QPainter>
#include <QUrl>

#include "dialogs/frame/Window.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "foundation/StorageRoot.h"
#include "foundation/Texts.h"
#include "foundation/Version.h"

namespace talvex {

namespace {

// A receipt
QPixmap productPicture(const QWidget& widget) {
    QPixmap picture = clearPicture(widget, {64, 80});
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(QColor(0x60, 0x60, 0x60), 1.5));
    painter.setBrush(Qt::white);
    QPolygonF paper({{6, 2}, {58, 2}, {58, 74}});
    // The torn lower edge, from right to left: each point takes the height the last one did not
    // have. From (58, 74) it goes to (51, 68), (44, 74) and so on to (9, 68), and the closing
    // point is (6, 74).
    for (int x = 51; x > 6; x -= 7) paper << QPointF(x, paper.back().y() == 74 ? 68 : 74);
    painter.drawPolygon(paper << QPointF(6, 74));
    // Five lines of print, 9 apart from y = 14 to y = 50. Their right ends are 34, 39, 44, 34 and,
    // for the last, 50.
    for (int line = 0; line < 5; ++line)
        painter.drawLine(14, 14 + 9 * line, line == 4 ? 50 : 34 + 5 * (line % 3), 14 + 9 * line);
    return picture;
}

// Gives the name only if the system can resolve it to a class, that is, if it is registered on
// this machine. Otherwise the row in the dialog has an empty value.
std::string progID() {
    constexpr std::string_view name = "Addin.VXTalvex";
    CLSID id;
    return SUCCEEDED(CLSIDFromProgID(toUtf16(name).c_str(), &id)) ? std::string(name) : "";
}

// How to reach whoever serves this driver; the settings of the machine say it.
SettingsKey maker() try {
    const SettingsKey settings = readSettings(SettingsRoot::Machine);
    const SettingsKey* key = settings.find(std::string(settingsKey) + "\\About");
    // Without an About key the result is an empty one, whose values are all missing. It is
    // returned by value, as the settings read here end with the function.
    return key ? *key : SettingsKey();
} catch (const std::exception& error) {
    // Unreadable settings cost only the contact rows: the reason goes to the log and the window
    // still opens.
    Logger().Write(LogLevel::Error, error.what());
    return {};
}

class TfmAbout final : public Window {
  public:
    TfmAbout(Driver& driver, QWidget* owner, std::string_view caption,
             const std::vector<std::string>& lines);

  private:
    void addLink(QFormLayout& rows, std::string_view caption, const char* name,
                 const std::string& text, const QString& scheme);
};

TfmAbout::TfmAbout(Driver& driver, QWidget* owner, std::string_view caption,
                   const std::vector<std::string>& lines)
    : Window(driver, "О программе", owner) {
    QLabel* const title = newLabel(caption);
    title->setObjectName("NameLabel");
    title->setAlignment(Qt::AlignCenter);
    // Sized from the font in use, so that the title grows with it: 10 points become 18.
    QFont font = title->font();
    font.setPointSizeF(font.pointSizeF() * 1.8);
    font.setBold(true);
    title->setFont(font);
    auto* picture = new QLabel;
    picture->setObjectName("Image1");
    picture->setPixmap(productPicture(*this));

    auto* versions = new QListWidget;
    versions->setObjectName("lbVersion");
    versions->setAccessibleName(windowTitle());
    versions->setFrameShape(QFrame::NoFrame);
    // The list serves as plain text. Without a focus policy, orderTabs() also leaves it out of the
    // Tab order.
    versions->setSelectionMode(QAbstractItemView::NoSelection);
    versions->setFocusPolicy(Qt::NoFocus);
    versions->viewport()->setAutoFillBackground(false);
    for (const std::string& line : lines) versions->addItem(toQt(line));
    // Measured only now, because the size hints come from the rows. Two rows of 18 pixels give a
    // height of 2 * 18 + 8 = 44, so nothing has to scroll.
    versions->setMinimumWidth(versions->sizeHintForColumn(0) + 8);
    versions->setFixedHeight(versions->sizeHintForRow(0) * versions->count() + 8);

    const SettingsKey settings = maker();
    const auto text = [&](const char* name) {
        // A missing value counts as an empty text, which the rows below take as a reason to stay
        // away.
        return settings.get<std::string>(name).value_or(std::string());
    };
    auto* rows = new QFormLayout;
    QLabel* const firm = newLabel("Veltaria");
    firm->setObjectName("lblFirmName");
    rows->addRow(firm);
    if (const std::string address = text("Address"); !address.empty()) {
        QLabel* const label = newLabel(address);
        label->setObjectName("Label1");
        rows->addRow(label);
    }
    addLink(*rows, "Наш Web-сайт:", "lblURL", text("WebSite"), "https://");
    addLink(*rows, "Тех. поддержка:", "lblSupportMail", text("SupportMail"), "mailto:");
    QLabel* const id = newLabel(progID());
    id->setObjectName("lblProgId");
    rows->addRow(newLabel("ProgID:"), id);

    Button* const ok = newButton("btnOK", "OK", [this] { accept(); });
    ok->setDefault(true);
    // The grid belongs to the window, so what is added to it, the nested form included, gets the
    // window as its parent, which deletes it in the end.
    auto* grid = new QGridLayout(this);
    grid->addWidget(title, 0, 0, 1, 2);
    grid->addWidget(picture, 1, 0, 2, 1, Qt::AlignTop);
    grid->addWidget(versions, 1, 1);
    grid->addLayout(rows, 2, 1);
    grid->addWidget(ok, 3, 0, 1, 2, Qt::AlignRight);
}

void TfmAbout::addLink(QFormLayout& rows, std::string_view caption, const char* name,
                       const std::string& text, const QString& scheme) {
    // Leaves before the button is made, since without a row nothing would own it.
    if (text.empty()) return;
    // The lambda copies both texts: it runs at a click, long after the caller's temporaries are
    // gone. The scheme is put in front, so the stored text has to come without one.
    Button* const link = newButton(
        name, text, [text, scheme] { QDesktopServices::openUrl(QUrl(scheme + toQt(text))); });
    link->setFlat(true);
    rows.addRow(newLabel(caption), link);
}

}  // namespace

void ShowAboutBox(Driver& driver, QWidget* owner, std::string_view caption,
                  const std::vector<std::string>& lines) {
    TfmAbout(driver, owner, caption, lines).run();
}

void ShowAbout(Driver& driver, QWidget* owner) {
    auto server = driver.Get<std::string>("ServerVersion");
    // An empty version is replaced by a text that says so, or the line would end after its colon.
    if (server.empty()) server = GetRes(text::Unavailable);
    ShowAboutBox(driver, owner, text::Product,
                 {Format(GetRes("Версия драйвера: %s"), GetFileVersionInfoStr()),
                  Format(GetRes("Версия сервера: %s"), server)});
}

}  // namespace talvex
