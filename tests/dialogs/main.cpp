// Windows live on the program's first thread, as everywhere; the tests, like people, are elsewhere.
//
// TALVEX_LOOK names what a desktop may be like: "dark", "large".

#include <gmock/gmock.h>

#include <QFont>
#include <QPalette>
#include <QTemporaryDir>
#include <fstream>
#include <thread>

#include "dialogs/Application.h"

namespace {

// The smallest screen that every window must fit.
std::string smallScreen(const QTemporaryDir& folder) {
    const std::string file = folder.filePath("screen.json").toStdString();
    std::ofstream(file) << R"({"screens": [{"name": "till", "x": 0, "y": 0, "width": 1024,
        "height": 768, "logicalDpi": 96, "logicalBaseDpi": 96, "dpr": 1}]})";
    return "offscreen:configfile=" + file;
}

void takeLook(const std::string& look) {
    if (look.find("dark") != std::string::npos) {
        QPalette palette(QColor(0x4d, 0x54, 0x5b), QColor(0x31, 0x36, 0x3b));
        palette.setColor(QPalette::Base, QColor(0x23, 0x26, 0x29));
        QApplication::setPalette(palette);
    }
    if (look.find("large") != std::string::npos) {
        QFont font = QApplication::font();
        font.setPointSizeF(font.pointSizeF() * 1.5);
        QApplication::setFont(font);
    }
}

}  // namespace

int main(int argc, char** argv) {
    testing::InitGoogleMock(&argc, argv);
    const QTemporaryDir folder;
    if (!getenv("QT_QPA_PLATFORM")) setenv("QT_QPA_PLATFORM", smallScreen(folder).c_str(), 1);
    talvex::Application application(argc, argv);
    if (const char* look = getenv("TALVEX_LOOK")) takeLook(look);
    int result = 0;
    std::thread tests([&] {
        result = RUN_ALL_TESTS();
        QMetaObject::invokeMethod(&application, &QCoreApplication::quit, Qt::QueuedConnection);
    });
    application.exec();
    tests.join();
    return result;
}
