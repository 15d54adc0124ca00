#include "dialogs/Application.h"

#include <QLibraryInfo>
#include <QMessageBox>
#include <QTranslator>

#include "dialogs/Windows.h"
#include "dialogs/frame/Controls.h"
#include "dialogs/frame/Driver.h"
#include "foundation/Language.h"
#include "foundation/Log.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

// What Qt has to say belongs into the driver's log, not among the output of the host.
void logMessage(QtMsgType type, const QMessageLogContext& /*context*/, const QString& text) {
    Logger().Write(type == QtDebugMsg ? LogLevel::Debug : LogLevel::Error, fromQt(text));
    if (type == QtFatalMsg) _exit(1);  // an abort would only leave a core file
}

int& prepared(int& argc) {
    qInstallMessageHandler(logMessage);
    return argc;
}

}  // namespace

Application::Application(int& argc, char** argv) : QApplication(prepared(argc), argv) {
    setApplicationName(toQt(text::Product));
    setQuitOnLastWindowClosed(false);
    auto* texts = new QTranslator(this);
    if (texts->load(GetLanguage() == "EN" ? "qtbase_en" : "qtbase_ru",
                    QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        installTranslator(texts);
}

void runWindow(std::string_view name, MessageSocket line) {
    Driver driver(std::move(line));
    try {
        showWindow(name, driver);
    } catch (const std::exception& error) {
        Logger().Write(LogLevel::Error, error.what());
        QMessageBox box(QMessageBox::Critical, translated(text::Product), toQt(error.what()));
        box.setTextFormat(Qt::PlainText);
        box.exec();
    }
}

}  // namespace talvex
