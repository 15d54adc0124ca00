// Firmware updates as a shop's program asks for them, and what needs automation objects of its own:
// the search for a register on other ports.

#include "automation/Host.h"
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
    nameDevice("COM4", other.openTerminal());
    other.answer("1F", "1F 00 31 31");
    const std::string newPort = folder.path() / "new port";
    nameDevice("COM5", newPort);
    connectBy(Serial);
    printer.UpdateFirmwareMethod = Usb;
    memory.whenNew([&] {
        device.pullOut(port);
        device.setSpeed(4800);
        device.plugIn(newPort);
    });
    EXPECT_EQ(update(), success);
    EXPECT_EQ(till.setting(4, 1, 1), "Чай у дома");
    EXPECT_EQ(other.executed("1E"), 0);
    printer.ConnectionParams().ComNumber = 5;
    EXPECT_EQ(printer.Beep(), 0) << "with the speed as before";
}

class FirmwareHostThreads : public Host {
  protected:
    FirmwareHostThreads() {
        setenv("LD_LIBRARY_PATH", TALVEX_TEST_LIBUSB, 1);
        connectTo(device.listen());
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
    EXPECT_EQ(call(&ITalvex48::UpdateFirmware), 0) << resultText();
    while (number(&ITalvex48::Get_UpdateFirmwareStatus) == 1) std::this_thread::sleep_for(5ms);
    EXPECT_EQ(number(&ITalvex48::Get_UpdateFirmwareStatus), 0);
    EXPECT_EQ(text(&ITalvex48::Get_UpdateFirmwareStatusMessage), "Обновление прошло успешно");
    EXPECT_EQ(memory.image(), newFirmware);
    driver->Set_LogOn(VARIANT_FALSE);
    EXPECT_THAT(std::string(charactersOf(readFile(log))), Not(HasSubstr("UpdateFirmwareStatus")));
}

TEST_F(FirmwareHostThreads, MayLeaveAtAnyTime) {
    till.set(4, 1, 1, "Чай у дома");
    memory.whenNew([&] { till.set(4, 1, 1, ""); });
    EXPECT_EQ(call(&ITalvex48::UpdateFirmware), 0) << resultText();
    while (device.executed("FE ED") == 0) std::this_thread::sleep_for(1ms);
    driver = {};
    EXPECT_EQ(memory.image(), newFirmware);
    EXPECT_EQ(till.setting(4, 1, 1), "Чай у дома");
}

}  // namespace
