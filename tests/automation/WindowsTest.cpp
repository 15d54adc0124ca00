// Members that open a window, with a stand-in for the program that has the windows.

#include <thread>

#include "automation/Host.h"
#include "automation/ObjectCalls.h"
#include "automation/VXTalvex.h"

using namespace talvex;

namespace {

// Fixture that is also the window program: it sets itself as driverWindows, so each window the
// driver opens arrives at Show(), which notes it and looks at the object from a second thread.
class Windows : public Host, public IDriverWindows {
  protected:
    Windows() {
        driverWindows = this;
        // Of the test program's own copy of the driver, which the stand-in belongs to.
        createObject<TVXTalvex>(IID_ITalvex49, driver.receiveVoid());
    }
    // Clears the global pointer, which would otherwise point at a destroyed fixture when the next
    // test begins.
    ~Windows() override { driverWindows = nullptr; }

    void Show(DriverWindow window, ITalvex49& object, FairLock& /*callLock*/) override {
        shown.push_back(window);
        // The window's calls come from another process, so on a thread of their own.
        std::jthread([&] {
            // The values are stored in the fixture's members, and join() makes sure they are
            // written before Show() returns and a test reads them.
            object.Get_OFDExchangeSuspended(&suspended);
            object.Get_Connected(&connected);
        }).join();
        // Thrown only after the thread has ended. The driver has to turn it into result -8 with
        // this text.
        if (fails) throw std::runtime_error("the window program has ended");
    }

    std::vector<DriverWindow> shown;
    VARIANT_BOOL suspended = VARIANT_FALSE, connected = VARIANT_FALSE;
    bool fails = false;
};

TEST_F(Windows, WorkWithTheObjectWhileTheyStand) {
    connectTo(device.listen());
    call(&ITalvex::Beep);
    EXPECT_EQ(call(&ITalvex::ShowProperties), 0);
    // Properties finds the exchange suspended and the link still open. Tables, below, finds the
    // opposite of both.
    EXPECT_EQ(suspended, VARIANT_TRUE);
    EXPECT_EQ(connected, VARIANT_TRUE);
    EXPECT_EQ(call(&ITalvex45::ShowTablesDlg), 0);
    EXPECT_EQ(suspended, VARIANT_FALSE);
    EXPECT_EQ(connected, VARIANT_FALSE) << "the window connects by itself";
    EXPECT_EQ(call(&ITalvex11::AboutBox), 0);
    EXPECT_EQ(call(&ITalvex48::ShowAdditionalParams), 0);
    EXPECT_EQ(shown, (std::vector{DriverWindow::Properties, DriverWindow::Tables,
                                  DriverWindow::About, DriverWindow::AdditionalParams}));

    fails = true;
    EXPECT_EQ(call(&ITalvex::ShowProperties), -8);
    EXPECT_EQ(resultText(), "the window program has ended");
    // A window that failed must not leave the exchange suspended.
    driver->Get_OFDExchangeSuspended(&suspended);
    EXPECT_EQ(suspended, VARIANT_FALSE);
}

TEST_F(Windows, TakeNoStepBehindARefusedOne) {
    connectTo(device.listen());
    // The beep is refused with 4F, so OpenDrawer (28) after it must not be sent.
    device.answer("13", "13 4F");
    device.answer("28", "28 00 1E");
    driver->Set_DrawerNumber(7);
    const ObjectAnswer answer =
        perform({Keep("DrawerNumber"), Set("DrawerNumber", 1), Call("Beep"), Call("OpenDrawer")},
                *driver.get());
    EXPECT_EQ(answer.code, 0x4F);
    EXPECT_EQ(answer.text, "Неверный пароль");
    EXPECT_EQ(device.executed("28"), 0);
    // Set() made it 1, but Keep() brings back the 7 even though the list broke off.
    EXPECT_EQ(driver.get(&ITalvex::Get_DrawerNumber), 7);
}

}  // namespace
