// A person looks for a register and takes it over.

#include <QTableWidget>
#include <QTest>

#include "Announcements.h"
#include "DeviceEnd.h"
#include "dialogs/WindowHost.h"
#include "emulator/till/Till.h"
#include "foundation/Version.h"

using namespace talvex;
using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

class SerialSearch : public WindowHost {
  protected:
    // The register is on COM2 at 19200 baud, while the driver is set to port 7 and speed 1. So a
    // test can tell a result of the search from the settings that were there before.
    SerialSearch() {
        hideSystemPorts();
        device.setSpeed(19200);
        nameDevice("COM2", device.openTerminal());
        run({Set("ConnectionType", 0), Set("ComNumber", 7), Set("BaudRate", 1),
             Set("SearchTimeout", 100), Set("OFDExchangeSuspended", false)});
    }
    // Returns with the search finished, the register listed and the window still open, so that
    // each test can choose how to leave it.
    void search() {
        open("FindDevice");
        person.sees("Поиск оборудования");
        person.clicks("Начать");
        // The exchange is suspended while the search runs; both ways of closing the window must
        // set it free again.
        EXPECT_TRUE(property<bool>("OFDExchangeSuspended"));
        person.waitsFor([this] { return person.isOn("OK"); });
        EXPECT_THAT(person.readsList("Поиск оборудования"), Contains("COM2 | 19200 | Эмулятор"));
    }

    // Members are made before the body of the constructor runs, so these ports without a register
    // stand on either side of COM2 in the list.
    const Terminal first{"COM1"}, third{"COM3"};
    emulator::Till till{device};
};

TEST_F(SerialSearch, TakesTheFoundRegister) {
    search();
    person.clicks("OK");
    closed();
    EXPECT_EQ(property<int>("ComNumber"), 2);
    // 3 is the driver's code for 19200 baud.
    EXPECT_EQ(property<int>("BaudRate"), 3);
    EXPECT_FALSE(property<bool>("OFDExchangeSuspended"));
    EXPECT_EQ(call(&ITalvex::Beep), 0);
}

TEST_F(SerialSearch, ChangesNothingWhenCancelled) {
    search();
    person.clicks("Отмена");
    closed();
    EXPECT_EQ(property<int>("ComNumber"), 7);
    EXPECT_EQ(property<int>("BaudRate"), 1);
    EXPECT_FALSE(property<bool>("OFDExchangeSuspended"));
}

TEST_F(SerialSearch, LeavesOutUntickedPorts) {
    open("FindDevice");
    person.sees("Поиск оборудования");
    // Row 0 is "Все"; taking away its tick must take away those of the ports below it. The item is
    // touched in the thread of the windows.
    person.there([] {
        auto* list = QApplication::activeModalWidget()->findChild<QTableWidget*>("ListView");
        list->item(0, 0)->setCheckState(Qt::Unchecked);
    });
    person.clicks("Начать");
    person.waitsFor([this] { return person.isOn("Начать"); });
    EXPECT_THAT(person.readsList("Поиск оборудования"),
                testing::ElementsAre("Все |  | ", "COM1 |  | ", "COM2 |  | ", "COM3 |  | "));
    // COM2 does have a register, so an empty list proves that the port was not asked.
    EXPECT_THAT(device.takeCommands(), IsEmpty());
}

class NetworkSearch : public WindowHost {
  protected:
    const AnnouncementPort port;
};

TEST_F(NetworkSearch, TakesTheRegisterThatIsDoubleClicked) {
    const std::string properties = "Talvex v" + GetFileVersionInfoStr() + " (64-bit)";
    set("ConnectionType", 6);
    open(&ITalvex::ShowProperties);
    person.sees(properties);
    person.clicks("Поиск оборудования...");
    person.sees("Поиск оборудования (TCP)");
    EXPECT_FALSE(person.isOn("ОК"));
    // This register gives nothing but a link-local address; it is listed but cannot be taken.
    announce("::1", "XXX; SN 9; IPV6LL fe80::1; port 7778");
    announce("127.0.0.1", "XXX; SN 0123; IP 192.168.1.10; port 7778");
    const auto rows = [this] { return person.readsList("Поиск оборудования (TCP)"); };
    person.waitsFor([&] { return rows().size() == 2; });
    // The address in the row comes from the text of the announcement and not from its sender,
    // which was 127.0.0.1.
    EXPECT_THAT(rows(), Contains("0123 | 192.168.1.10 | 7778"));
    person.chooses("Поиск оборудования (TCP)", "9");
    EXPECT_FALSE(person.isOn("ОК")) << "nobody can connect to a link-local address alone";
    person.there([] {
        auto* list = QApplication::activeModalWidget()->findChild<QTableWidget*>("ListView");
        // The row is found by its number, since the order of the rows is not assumed. Its place is
        // measured within the viewport, so the clicks must go there too.
        const QPoint place =
            list->visualItemRect(list->findItems("0123", Qt::MatchExactly).front()).center();
        // A person's double click begins with a single one, which also moves the choice away from
        // the row that cannot be taken.
        QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, place);
        QTest::mouseDClick(list->viewport(), Qt::LeftButton, {}, place);
    });
    person.sees(properties);
    // The double click has closed the search; the page must have its fields filled before "ОК" can
    // store them.
    person.waitsFor([this] { return person.isOn("ОК"); });
    EXPECT_EQ(person.reads("Адрес:"), "192.168.1.10");
    EXPECT_EQ(person.reads("Порт TCP:"), "7778");
    person.clicks("ОК");
    EXPECT_EQ(closed(), 0);
    EXPECT_EQ(property<std::string>("IPAddress"), "192.168.1.10");
    EXPECT_EQ(property<int>("TCPPort"), 7778);
}

}  // namespace
