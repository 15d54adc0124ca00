// What a shop's program does with registers: reaching them by every road, several at once, and
// leaving without a word.

#include <thread>

#include "DeviceEnd.h"
#include "automation/Host.h"
#include "commands/tables/TableWriter.h"
#include "emulator/till/Till.h"

using namespace talvex;

namespace {

class Connection : public Host {
  protected:
    // Connects by whatever settings are in force and leaves the object disconnected, so that the
    // next road starts afresh.
    void expectConnected() {
        EXPECT_EQ(call(&ITalvex::Connect), 0) << resultText();
        EXPECT_EQ(driver.get(&ITalvex::Get_UDescription), "Эмулятор");
        EXPECT_EQ(driver.get(&ITalvex::Get_ECRModeDescription), "Закрытая смена");
        EXPECT_EQ(call(&ITalvex::Disconnect), 0);
    }
};

TEST_F(Connection, ReachesARegisterByEveryRoad) {
    const int port = device.listen();
    connectTo(port);
    expectConnected();

    // The port map must have the name before the driver opens it. The same emulated register now
    // listens on the network and on a pseudo-terminal.
    nameDevice("COM5", device.openTerminal());
    driver->Set_ConnectionType(0);
    driver->Set_ComNumber(5);
    expectConnected();

    driver->Set_LDName(String("Касса у входа").get());
    driver->Set_LDConnectionType(6);
    driver->Set_LDUseIPAddress(VARIANT_TRUE);
    driver->Set_LDIPAddress(String("127.0.0.1").get());
    driver->Set_LDTCPPort(port);
    driver->Set_LDComNumber(1);
    driver->Set_LDTimeout(2000);
    // The LD values above describe an entry of a list. AddLD has to store it before SetActiveLD
    // can choose it.
    EXPECT_EQ(call(&ITalvex::AddLD), 0) << resultText();
    EXPECT_EQ(call(&ITalvex::SetActiveLD), 0);
    expectConnected();
    // One was added and there are two, so the list was not empty at the start.
    EXPECT_EQ(driver.get(&ITalvex::Get_LDCount), 2);

    VARIANT_BOOL connected = VARIANT_FALSE;
    // Setting the property makes the connection itself. It gives no result code, so success is
    // seen by reading the property back.
    driver->Set_Connected(VARIANT_TRUE);
    driver->Get_Connected(&connected);
    EXPECT_EQ(connected, VARIANT_TRUE);
}

TEST_F(Connection, EndsWhenIdleFromTheMomentTheHostWantsIt) {
    EXPECT_EQ(driver.get(&ITalvex::Get_FMFlags), 1) << "as long as no register says otherwise";
    connectTo(device.listen());
    EXPECT_EQ(call(&ITalvex::Connect), 0) << resultText();
    // Set only after Connect, so both must act on the connection that is already open and not wait
    // for the next one.
    driver->Set_DisconnectOnIdleTimeout(20);
    driver->Set_DisconnectOnIdle(VARIANT_TRUE);
    VARIANT_BOOL connected = VARIANT_TRUE;
    // Looks every 100 ms, for 5 seconds at most, and stops as soon as the connection is gone.
    for (int i = 0; i < 50 && connected; ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        driver->Get_Connected(&connected);
    }
    EXPECT_EQ(connected, VARIANT_FALSE);
}

TEST_F(Connection, SettingsTablesHaveAnInterfaceOfTheirOwn) {
    emulator::Till till(device);
    connectTo(device.listen());
    Ptr<ITableWriter> tables;
    // Another interface of the same object: what is read through it appears in the driver's
    // properties.
    ASSERT_EQ(driver->QueryInterface(IID_ITableWriter, tables.receiveVoid()), S_OK);
    tables->Set_TableNumber(4);
    tables->Set_RowNumber(12);
    tables->Set_FieldNumber(1);
    LONG result = -1;
    EXPECT_EQ(tables->ReadTable(&result), S_OK);
    EXPECT_EQ(result, 0);
    EXPECT_EQ(driver.get(&ITalvex::Get_ValueOfFieldString), "ДОБРО ПОЖАЛОВАТЬ!");
    tables->Set_ValueOfFieldString(String("Чай у дома").get());
    EXPECT_EQ(tables->WriteTable(&result), S_OK);
    EXPECT_EQ(result, 0) << resultText();
    // Asks the emulated till itself, since the driver's property would show the new text even if
    // nothing had been sent.
    EXPECT_EQ(till.setting(4, 12, 1), "Чай у дома");

    tables->Set_TableNumber(200);
    // The call itself succeeds although the table is refused. The failure is in the result, which
    // must equal the driver's ResultCode.
    EXPECT_EQ(tables->GetTableStruct(&result), S_OK);
    EXPECT_EQ(driver.get(&ITalvex::Get_ResultCode), result);
    EXPECT_GT(result, 0);
}

TEST_F(Connection, ObjectsInOneProcessLiveApart) {
    emulator::Register second;
    connectTo(device.listen());
    // The fixture's helpers work on driver, so the first object steps aside and the second takes
    // its place to be connected.
    auto first = std::exchange(driver, createDriver());
    connectTo(second.listen());
    // Only the second register answers with error 0x37. The first object's success must not
    // overwrite that code in the second.
    second.answer("13", "13 37");
    EXPECT_EQ(call(&ITalvex::Beep), 0x37);
    LONG result = -1;
    first->Beep(&result);
    EXPECT_EQ(result, 0);
    EXPECT_EQ(driver.get(&ITalvex::Get_ResultCode), 0x37);
    EXPECT_EQ(device.executed("13"), 1);

    first = {};
    // The library has to stay loaded while one object is left and may go after the last is
    // released.
    EXPECT_EQ(callLibrary("DllCanUnloadNow"), S_FALSE);
    driver = {};
    EXPECT_EQ(callLibrary("DllCanUnloadNow"), S_OK);
}

TEST_F(Connection, SettingsOutliveTheProgram) {
    connectTo(4321);
    driver->Set_LDName(String("Вторая").get());
    driver->Set_LDComNumber(3);
    EXPECT_EQ(call(&ITalvex::AddLD), 0);
    EXPECT_EQ(call(&ITalvex7::SaveParams), 0);
    // Changed after saving, so the 4321 read below can only come from the store.
    driver->Set_TCPPort(1);

    // The new object is made before the old one is released, so for a moment both exist.
    driver = createDriver();
    EXPECT_EQ(driver.get(&ITalvex::Get_ResultCode), 0);
    EXPECT_EQ(driver.get(&ITalvex7::Get_TCPPort), 4321);
    // Entries count from 0: index 1 is the one added above, after the entry that was there at the
    // start.
    driver->Set_LDIndex(1);
    EXPECT_EQ(call(&ITalvex::EnumLD), 0);
    EXPECT_EQ(driver.get(&ITalvex::Get_LDName), "Вторая");

    // The saved port is also read by its path in the store, so the names in that path are visible
    // to hosts.
    driver->Set_RegistryParamName(String("Param\\TCPPort").get());
    driver->Set_RegistryParamType(1);
    EXPECT_EQ(call(&ITalvex49::ReadRegistryParam), 0);
    EXPECT_EQ(driver.get(&ITalvex49::Get_RegistryParamValue), "4321");
}

TEST_F(Connection, DamagedSettingsLeaveAUsableObject) {
    driver->Set_TCPPort(4321);
    call(&ITalvex7::SaveParams);
    // Cuts every file in the data folder to half its length, so whatever was saved there ends in
    // the middle.
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder.path()))
        if (entry.is_regular_file()) std::filesystem::resize_file(entry, entry.file_size() / 2);
    // Registration runs over the damaged files as well. Its result is not checked; what counts is
    // that a new object still works.
    callLibrary("DllRegisterServer");
    driver = createDriver();
    connectTo(device.listen());
    EXPECT_EQ(call(&ITalvex::Beep), 0) << resultText();
}

TEST_F(Connection, HostMayExitWithACommandUnderWay) {
    const auto leave = [this] {
        emulator::Register silent;
        // The answer comes after 2000 ms and the driver waits up to 5000, so the command is still
        // under way when the process exits.
        silent.misbehave("13", emulator::Fault::Late, 2000);
        connectTo(silent.listen());
        driver->Set_UseCommandTimeout(VARIANT_TRUE);
        driver->Set_CommandTimeout(5000);
        // Takes a bare pointer, which holds no reference, and is detached, so nothing waits for
        // the command to end. The loop after it makes sure that the command has reached the
        // register.
        std::thread([object = driver.get()] {
            LONG result = 0;
            object->Beep(&result);
        }).detach();
        while (silent.executed("13") == 0) std::this_thread::yield();
        std::filesystem::remove_all(folder.path());  // nothing destroys the fixture
        // Unlike a return, this destroys static objects but not the local register or the driver,
        // while the other thread is still inside Beep.
        std::exit(0);
    };
    // This style starts the test program anew for the child instead of going on in a fork, which
    // would have only one of the parent's threads.
    testing::GTEST_FLAG(death_test_style) = "threadsafe";
    // The exit code is the whole check, as the empty pattern accepts whatever is printed.
    EXPECT_EXIT(leave(), testing::ExitedWithCode(0), "");
}

}  // namespace
