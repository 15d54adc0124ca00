// Firmware updates as a shop's program asks for them, and what needs automation objects of its own:
// the search for a register on other ports.

#include "automation/Host.h"
#include "commands/service/Service.h"
#include "emulator/HttpsServer.h"
#include "maintenance/firmware/UpdateFixture.h"

using namespace talvex;
using namespace std::chrono_literals;
using testing::HasSubstr;
using testing::Not;

namespace {

class FirmwareSearchThreads : public UpdateFixture {
  protected:
    FirmwareSearchThreads() { callLibrary("DllRegisterServer"); }
};

TEST_F(FirmwareSearchThreads, FindsTheRegisterOnAnotherPort) {
    emulator::Register other;
    // Another register answers on COM4, so finding just any register is not enough: the search has
    // to go on to the right one.
    nameDevice("COM4", other.openTerminal());
    other.answer("1F", "1F 00 31 31");
    // The name COM5 exists from the start, but its device appears only when the register is
    // plugged in there.
    const std::string newPort = folder.path() / "new port";
    nameDevice("COM5", newPort);
    connectBy(Serial);
    printer.UpdateFirmwareMethod = Usb;
    // Once the new firmware is in, the register leaves its port and comes back on another one at
    // another speed, so the old connection cannot find it.
    memory.whenNew([&] {
        device.pullOut(port);
        device.setSpeed(4800);
        device.plugIn(newPort);
    });
    EXPECT_EQ(update(), success);
    EXPECT_EQ(till.setting(4, 1, 1), "Чай у дома");
    // The stranger must not be sent this command while the search passes it.
    EXPECT_EQ(other.executed("1E"), 0);
    printer.ConnectionParams().ComNumber = 5;
    EXPECT_EQ(service::Beep(printer), 0) << "with the speed as before";
}

class FirmwareHostThreads : public Host {
  protected:
    FirmwareHostThreads() {
        // The loader reads this variable when a process starts, so it acts on programs started
        // from here and not on this one.
        setenv("LD_LIBRARY_PATH", TALVEX_TEST_LIBUSB, 1);
        connectTo(device.listen());
        // Small delays, so that the tests do not wait as long as a real register would need.
        driver->Set_FWUpdDelayBeforeWrite(50);
        driver->Set_FWUpdDelayBeforeSearch(50);
        driver->Set_FWUpdDelayAfterReboot(50);
        const std::string file = folder.path() / "upd_app.bin";
        replaceFile(file, newFirmware);
        driver->Set_FileName(String(file).get());
    }

    emulator::Till till{device};
    emulator::Firmware memory{device};
    const Bytes newFirmware = Bytes(3000, 0x5A);
};

TEST_F(FirmwareHostThreads, AsksHowFarItIs) {
    const Path log = folder.path() / "log.txt";
    driver->Set_ComLogFile(String(log.string()).get());
    driver->Set_LogOn(VARIANT_TRUE);
    // Zero only says that the update has begun. It runs on its own, with status 1 until it ends
    // and 0 after success.
    EXPECT_EQ(call(&ITalvex48::UpdateFirmware), 0) << resultText();
    while (driver.get(&ITalvex48::Get_UpdateFirmwareStatus) == 1) std::this_thread::sleep_for(5ms);
    EXPECT_EQ(driver.get(&ITalvex48::Get_UpdateFirmwareStatus), 0);
    EXPECT_EQ(driver.get(&ITalvex48::Get_UpdateFirmwareStatusMessage), "Обновление прошло успешно");
    EXPECT_EQ(memory.image(), newFirmware);
    // The log is switched off before it is read. The loop above asks for the status every 5 ms,
    // and those questions must not fill it.
    driver->Set_LogOn(VARIANT_FALSE);
    EXPECT_THAT(std::string(charactersOf(readFile(log))), Not(HasSubstr("UpdateFirmwareStatus")));
}

TEST_F(FirmwareHostThreads, MayLeaveAtAnyTime) {
    till.set(4, 1, 1, "Чай у дома");
    // The new firmware comes up with the setting empty, so finding the text again at the end shows
    // that the driver has put it back.
    memory.whenNew([&] { till.set(4, 1, 1, ""); });
    EXPECT_EQ(call(&ITalvex48::UpdateFirmware), 0) << resultText();
    while (device.executed("FE ED") == 0) std::this_thread::sleep_for(1ms);
    // Gives up the object in the middle of the update. Nothing waits after this line, so the
    // release itself must last until the firmware and the settings are in place.
    driver = {};
    EXPECT_EQ(memory.image(), newFirmware);
    EXPECT_EQ(till.setting(4, 1, 1), "Чай у дома");
}

// The thread that lasts as long as its program would be a leak to the thread sanitizer.
class FirmwareUntilTheEnd : public FirmwareHostThreads {};

// Global, because std::atexit takes a plain function, which cannot capture anything.
std::function<bool()> hasAll;

TEST_F(FirmwareUntilTheEnd, WaitsForTheRegister) {
    // Runs in the child process of the death test, which reports its verdict only by its exit
    // code.
    const auto leave = [this] {
        till.set(4, 1, 1, "Чай у дома");
        memory.whenNew([&] { till.set(4, 1, 1, ""); });
        const Path temporary = folder.path() / "temporary";
        std::filesystem::create_directory(temporary);
        // A directory of its own, so that temporary files left behind by the update can be
        // noticed.
        setenv("TMPDIR", temporary.c_str(), 1);
        // `temporary` is copied, since the check runs at exit. The fixture is still there then,
        // because std::exit does not unwind the stack.
        hasAll = [this, temporary] {
            return memory.image() == newFirmware && till.setting(4, 1, 1) == "Чай у дома" &&
                   std::filesystem::is_empty(temporary);
        };
        // Handlers run in reverse order, so those registered during the update come before this
        // one. _exit then replaces the 2 below with the verdict: 0 if all is in place, 1 if not.
        std::atexit([] { _exit(hasAll() ? 0 : 1); });
        call(&ITalvex48::UpdateFirmware);
        while (device.executed("FE ED") == 0) std::this_thread::sleep_for(1ms);
        std::exit(2);
    };
    // This style starts the test program anew for the child. A mere fork would take only the
    // calling thread along, and the emulator's threads would be missing.
    testing::GTEST_FLAG(death_test_style) = "threadsafe";
    EXPECT_EXIT(leave(), testing::ExitedWithCode(0), "");
}

// The shop has only said that it wants this, and where from.
TEST_F(FirmwareHostThreads, ComesByItselfInTheEvening) {
    till.set(4, 1, 1, "Чай у дома");
    till.set(23, 1, 11, "1234");  // keys
    memory.whenNew([&] {
        till.set(4, 1, 1, "");
        // The date changes with the firmware, so that the server can tell the old one from the new
        // and does not offer the update again.
        till.setFirmwareDate("0E 03 17");
    });
    // Filled in after the server has started, because its address is not known before. The handler
    // holds a reference and sees the later value.
    std::string url;
    emulator::HttpsServer server({}, [&](const emulator::HttpRequest& request) -> std::string {
        if (request.target == "/new") return "200 OK\n\n" + std::string(3000, '\1');
        if (request.body != R"({"build_date": "01.02.2023"})")
            return "200 OK\n\n{\"update_available\": false}";
        return "200 OK\n\n{\"update_available\": true, \"description\": \"\", \"version\": 71, "
               "\"critical\": false, \"url_old_frs\": \"\", \"url\": \"" +
               url + "new\"}";
    });
    url = server.url();
    driver->Set_FWUpdateServerURL(String(url).get());
    driver->Set_FWUpdatePollInterval(1);
    driver->Set_FWUpdateEnabled(VARIANT_TRUE);
    EXPECT_EQ(driver.get(&ITalvex49::Get_FWUpdateServerURL), url);
    EXPECT_EQ(driver.get(&ITalvex49::Get_FWUpdatePollInterval), 1);

    const auto sell = [&] {
        driver->Set_Quantity(1);
        // One rouble in ten-thousandths, paid exactly.
        driver->Set_Price({10'000});
        driver->Set_Summ1({10'000});
        EXPECT_EQ(call(&ITalvex::Sale), 0) << resultText();
        EXPECT_EQ(call(&ITalvex::CloseCheck), 0) << resultText();
    };
    const auto isUpdating = [&] { return driver.get(&ITalvex48::Get_UpdateFirmwareStatus) == 1; };
    // The first day may be over before the file has come.
    for (int day = 0; !isUpdating() && day < 100; ++day) {
        // Each round is a full day with a sale and the closing of the shift. A hundred days are
        // the limit, so an update that never comes fails the checks below and does not hang the
        // test.
        sell();
        EXPECT_EQ(call(&ITalvex::PrintReportWithCleaning), 0) << resultText();
    }
    while (isUpdating()) std::this_thread::sleep_for(5ms);
    EXPECT_EQ(driver.get(&ITalvex49::Get_UpdateFirmwareStatusMessage), "Обновление прошло успешно");
    EXPECT_EQ(memory.image(), Bytes(3000, 1));
    EXPECT_EQ(till.setting(4, 1, 1), "Чай у дома");
    // The till must be able to sell again after the update.
    sell();
}

}  // namespace
