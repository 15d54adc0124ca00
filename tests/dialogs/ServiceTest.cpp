// The pages on which a person brings a register into service.

#include <QImage>
#include <QLabel>
#include <fstream>

#include "DeviceEnd.h"
#include "dialogs/WindowHost.h"
#include "dialogs/frame/Controls.h"
#include "emulator/till/Till.h"

using namespace talvex;
using emulator::zeros;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::IsSupersetOf;

namespace {

class Service : public WindowHost {
  protected:
    void openPage(std::string_view page) {
        open("Service");
        person.sees("Сервис");
        person.chooses("Сервис", page);
    }
    // Expects the file dialog to be open already. Enter confirms it, and the caller then waits for
    // the window that it wants next.
    void choosesFile(const std::filesystem::path& file) {
        person.pastes("Имя файла:", file.string());
        person.types("\n");
    }
    // Without the questions for the register's model and state.
    std::vector<std::string> orders() {
        // Taking the commands also empties the list, so each call gives what has come since the
        // last one.
        std::vector<std::string> commands = device.takeCommands();
        std::erase_if(commands, [](const std::string& command) {
            return command.starts_with("FC") || command.starts_with("F7") ||
                   command.starts_with("11") || command.starts_with("10");
        });
        return commands;
    }
    std::filesystem::path fileOf(std::size_t size) {
        const auto name = folder.path() / "file.bin";
        // The stream is a temporary that closes at the end of the statement, so the file is
        // complete when its name is returned. A later call overwrites the same file.
        std::ofstream(name) << std::string(size, '\xA5');
        return name;
    }

    emulator::Till till{device};
};

TEST_F(Service, SetsTheClock) {
    connectTo(device.listen());
    set("Password", 1);
    openPage("01. Инициализация ФР");
    person.enters("Пароль:", "30");
    person.clicks("03. Установить текущие дату и время");
    const auto commands = orders();
    // The commands are indexed next, so a wrong count must end the test here.
    ASSERT_EQ(commands.size(), 3u);
    // 22 sets the date and 23 confirms it. With its code replaced, the second must equal the
    // first, password and date included; the date itself is not fixed, which lets the test run on
    // any day.
    EXPECT_EQ("22" + commands[1].substr(2), commands[0]);
    // 1E is the password 30 typed on the page, not the 1 of the driver.
    EXPECT_THAT(commands, ElementsAre(testing::StartsWith("22 1E 00 00 00 "),
                                      testing::StartsWith("23 1E 00 00 00 "),
                                      testing::StartsWith("21 1E 00 00 00 ")));
    EXPECT_EQ(person.reads("Результат"), "Результат: 0, Ошибок нет ");
    EXPECT_THAT(person.reads("Состояние ФР:"), HasSubstr("Режим:\n  "));
    person.clicks("Закрыть");
    closed();
    EXPECT_EQ(property<int>("Password"), 1) << "the cashier goes on selling";
}

// A scanner types like a keyboard and ends with Enter, which would press a button that had the
// focus or were the default. Tried are the page as it opens, the password field and a button just
// used.
TEST_F(Service, DoesNothingForAScanner) {
    connectTo(device.listen());
    openPage("01. Инициализация ФР");
    EXPECT_FALSE(person.isOn("02. Установить макс. скорость")) << "on a network";
    // Drops the questions that opening the page has caused, so that the check below sees the
    // scanner's effect alone.
    device.takeCommands();
    person.types("4601234567890\n");
    person.clicks("Пароль:");
    person.types("4601234567890\n");
    EXPECT_THAT(device.takeCommands(), IsEmpty());

    person.clicks("01. Технологическое обнуление");
    EXPECT_EQ(device.executed("16"), 1);
    // The zeroing button has just been clicked; the Enter of the scanner must not press it a
    // second time, so the count stays at 1.
    person.types("4601234567890\n");
    EXPECT_EQ(device.executed("16"), 1);
}

// One way in which the register may react to an order for a new speed, with what the driver and
// the page must make of it.
struct Answering {
    const char* name;
    const char* answer;  // to the new speed
    emulator::Fault fault;
    int speed;  // the driver's afterwards
    const char* note;
};
// Found by GoogleTest through the namespace of the type; failures then show the name of the case
// instead of raw bytes.
void PrintTo(const Answering& answering, std::ostream* out) { *out << answering.name; }

class RegisterSpeed : public Service, public testing::WithParamInterface<Answering> {};

TEST_P(RegisterSpeed, IsTheOneAtWhichItAnswers) {
    device.setSpeed(19200);
    hideSystemPorts();
    nameDevice("COM2", device.openTerminal());
    run({Set("ConnectionType", 0), Set("ComNumber", 2), Set("BaudRate", 3), Set("Timeout", 300),
         Set("Password", 30), Set("CommandTimeout", 1000), Set("UseCommandTimeout", true)});
    // The last byte, 9C, must come back unchanged in the order 14 below, where just the speed
    // becomes 6.
    device.answer("15", "15 00 01 9C");
    device.answer("14", GetParam().answer);
    // None leaves the answer undisturbed, so misbehave is called for a real fault only.
    if (GetParam().fault != emulator::Fault::None) device.misbehave("14", GetParam().fault);
    openPage("01. Инициализация ФР");
    person.clicks("02. Установить макс. скорость");
    // The page also sends other orders while it looks for the speed, so a superset is enough.
    EXPECT_THAT(orders(), IsSupersetOf({"15 1E 00 00 00 00", "14 1E 00 00 00 00 06 9C"}));
    person.there([] {
        auto* note = QApplication::activeModalWidget()->findChild<QLabel*>("lblMaxSpeed");
        EXPECT_EQ(note->text().toStdString(), GetParam().note);
    });
    EXPECT_EQ(property<int>("BaudRate"), GetParam().speed);
    // Looking for the speed may need other waiting times, but the host must find its own again.
    EXPECT_EQ(property<int>("Timeout"), 300);
    EXPECT_EQ(call(&ITalvex::Beep), 0);
}

// After a lost answer the register has still taken the speed, so the driver must end at 6 as if it
// had heard it. After a refusal (33) it stays at 3, and the page notes nothing.
INSTANTIATE_TEST_SUITE_P(
    , RegisterSpeed,
    testing::Values(Answering{"Taken", "14 00", emulator::Fault::None, 6, "Уст. 115200"},
                    Answering{"AnswerLost", "14 00", emulator::Fault::LoseAnswer, 6, "Уст. 115200"},
                    Answering{"Refused", "14 33", emulator::Fault::None, 3, ""}),
    [](const auto& info) { return info.param.name; });

// Two dots: at the left above and at the right below.
TEST_F(Service, LoadsAPictureByItsColours) {
    const QRgb black = qRgb(0, 0, 0), white = qRgb(255, 255, 255);
    connectTo(device.listen());
    openPage("02. Загрузка изображения");
    EXPECT_FALSE(person.isOn("Записать в ФР"));
    const auto file = folder.path() / "picture.bmp";
    const auto save = [&](QImage picture) { picture.save(toQt(file.string())); };
    QImage colours(8, 2, QImage::Format_RGB888);
    colours.fill(white);
    colours.setPixel(0, 0, black);
    colours.setPixel(7, 1, black);
    // 0 is a picture in true colour. 1 and 2 have one bit for each dot, with black as index 0 and
    // as index 1, since format - 1 gives the index. The three must print alike, so the colour
    // table counts and not the bare bits.
    for (const int format : {0, 1, 2}) {
        if (format == 0) {
            save(colours);
        } else {
            const int blackIndex = format - 1;
            QImage bits(8, 2, QImage::Format_Mono);
            bits.setColorTable(blackIndex == 0 ? QList<QRgb>{black, white}
                                               : QList<QRgb>{white, black});
            // Fills with the other index, which is white in both tables, before the two black dots
            // are set.
            bits.fill(1 - blackIndex);
            bits.setPixel(0, 0, blackIndex);
            bits.setPixel(7, 1, blackIndex);
            save(bits);
        }
        person.clicks("Открыть файл");
        choosesFile(file);
        person.sees("Сервис");
        // Drops what earlier steps have sent, so that each format is judged by its own commands.
        device.takeCommands();
        person.clicks("Записать в ФР");
        person.clicks("Пробная печать");
        // After the password come the row, low byte first, and 40 bytes of dots. The leftmost dot
        // is the lowest bit: x = 0 gives 01 in row 0, and x = 7 gives 80 in row 1.
        EXPECT_THAT(orders(),
                    ElementsAre("C4 1E 00 00 00 00 00 01" + zeros(39),
                                "C4 1E 00 00 00 01 00 80" + zeros(39), "C1 1E 00 00 00 00 01"))
            << format;
    }
}

TEST_F(Service, PrintsAllLettersOfTheUserFont) {
    connectTo(device.listen());
    device.answer("2F", "2F 00 1E");
    // The host's own font and text, which the trial print has to put back when it is done.
    run({Set("FontType", 2), Set("StringForPrinting", "mine")});
    openPage("03. Загрузка шрифта");
    person.clicks("Пробная печать");
    const auto commands = orders();
    ASSERT_EQ(commands.size(), 17u) << testing::PrintToString(commands);
    EXPECT_EQ(
        commands[1],
        "2F 1E 00 00 00 03 09 30 78 31 30 20 10 11 12 13 14 15 16 17 18 19 1A 1B 1C 1D 1E 1F" +
            zeros(19));
    EXPECT_EQ(property<int>("FontType"), 2);
    EXPECT_EQ(property<std::string>("StringForPrinting"), "mine");
}

TEST_F(Service, WritesAWholeFileToTheCard) {
    connectTo(device.listen());
    device.answer("FF 4E", "FF 4E 00");
    openPage("04. Загрузка на SD карту");
    EXPECT_FALSE(person.isOn("Прервать"));
    device.takeCommands();
    person.clicks("Загрузить файл загрузчика на SD-карту...");
    // The file goes out in blocks of 128 bytes. 28673 is 224 * 128 + 1, so a 225th block must
    // carry the single byte left over.
    choosesFile(fileOf(28673));
    person.sees("Сервис");
    person.waitsFor([this] { return !person.isOn("Прервать"); });
    const auto commands = orders();
    ASSERT_EQ(commands.size(), 225u);
    EXPECT_THAT(commands.front(), testing::StartsWith("FF 4E 1E 00 00 00 00 00 00 A5 A5"));
    // Blocks are counted from 0, so the last is 224, sent as E0 00 with the low byte first.
    EXPECT_EQ(commands.back(), "FF 4E 1E 00 00 00 00 E0 00 A5");

    // Just outside both limits: one byte less than 224 full blocks, and one byte more than the 8
    // MiB that the next test loads.
    for (const std::size_t size : {28671, 0x800001}) {
        person.clicks("Загрузить файл загрузчика на SD-карту...");
        choosesFile(fileOf(size));
        person.sees("Talvex");
        EXPECT_EQ(person.readsMessage(), "Ошибка: Invalid file size");
    }
    // The size is checked before the first block, so nothing at all may have reached the register.
    EXPECT_THAT(orders(), IsEmpty());
}

TEST_F(Service, StopsAFileWhenTheWindowIsClosed) {
    connectTo(device.listen());
    device.answer("FF 4E", "FF 4E 00");
    openPage("04. Загрузка на SD карту");
    person.clicks("Загрузить файл прошивки на SD-карту...");
    choosesFile(fileOf(0x800000));
    person.sees("Сервис");
    // The button comes on when the loading runs; closing the window earlier would not test the
    // interruption.
    person.waitsFor([this] { return person.isOn("Прервать"); });
    person.there([] { QApplication::activeModalWidget()->close(); });
    person.sees("Talvex");
    EXPECT_EQ(person.readsMessage(), "Ошибка: Операция отменена");
    // The first attempt to close has only stopped the loading. The window is still there and has
    // to be closed again.
    person.clicks("Закрыть");
    closed();
    // 8 MiB in blocks of 128 bytes are 0x10000 orders; fewer show that the file was not sent to
    // its end.
    EXPECT_LT(device.executed("FF 4E"), 0x10000);
}

}  // namespace
