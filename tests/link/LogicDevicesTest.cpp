// Logical devices against a settings store of their own, which other processes change as well.

#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include "TestFolder.h"
#include "foundation/DriverError.h"
#include "link/LogicDevices.h"

using namespace talvex;
using testing::ElementsAre;

namespace {

constexpr SettingsRoot user = SettingsRoot::User;

class LogicDevices : public testing::Test {
  protected:
    static SettingsKey& storeIn(SettingsKey& root) {
        return root.make("SOFTWARE\\Veltaria\\Talvex\\Logical Devices");
    }

    static void add(TLogicDevices& devices, const std::string& name) {
        devices.FLDName = name;
        devices.AddLD();
    }

    static std::vector<std::string> namesIn(const TLogicDevices& devices) {
        std::vector<std::string> names;
        for (int i = 0; i < devices.Count(); ++i) names.push_back(devices.Items(i).FLDName);
        return names;
    }

    static std::vector<std::string> storedNames() {
        TLogicDevices devices;
        devices.Load(user);
        return namesIn(devices);
    }

    // Three devices A, B and C, numbered 1 to 3.
    static void storeThree() {
        TLogicDevices devices;
        for (const char* name : {"A", "B", "C"}) add(devices, name);
        devices.Save(user);
    }

    template <class Action>
    static std::string failure(Action action) {
        try {
            action();
        } catch (const EDriverError& error) {
            EXPECT_EQ(error.ErrorCode(), -9);
            return error.what();
        }
        return "";
    }

    const TestFolder folder;
    TLogicDevices devices;
};

TEST_F(LogicDevices, AnEmptyStoreGivesOneUsualDevice) {
    devices.Load(user);
    EXPECT_EQ(devices.Count(), 1);
    EXPECT_EQ(devices.FLDIndex, 0);
    EXPECT_EQ(devices.FLDNumber, 1);
    EXPECT_EQ(devices.FActiveLDNumber, 1);
    EXPECT_EQ(devices.FLDName, "Устройство №1");
    EXPECT_EQ(devices.FLDTCPPort, 1002);
    EXPECT_EQ(devices.FLDTimeout, 300);
    EXPECT_EQ(devices.FLDEscapeIP, "127.0.0.1");
}

TEST_F(LogicDevices, EveryStoredValueComesBack) {
    devices.FLDName = "Касса у входа";
    devices.FLDTCPPort = 100000;
    devices.FLDEscapeIP = "10.0.0.9";
    devices.FLDTimeout = 1500;
    devices.FLDBaudRate = 6;
    devices.FLDIPAddress = "192.168.1.10";
    devices.FLDComNumber = 12;
    devices.FLDEscapePort = 1;
    devices.FLDComputerName = "till-2";
    devices.FLDUseIPAddress = true;
    devices.FLDEscapeTimeout = 2;
    devices.FLDConnectionType = 6;
    devices.FLDSysAdminPassword = 987654;
    devices.FLDProtocolType = 1;
    devices.AddLD();
    devices.Save(user);

    TLogicDevices read;
    read.Load(user);
    EXPECT_EQ(read.FLDName, "Касса у входа");
    EXPECT_EQ(read.FLDTCPPort, 100000);
    EXPECT_EQ(read.FLDEscapeIP, "10.0.0.9");
    EXPECT_EQ(read.FLDTimeout, 1500);
    EXPECT_EQ(read.FLDBaudRate, 6);
    EXPECT_EQ(read.FLDIPAddress, "192.168.1.10");
    EXPECT_EQ(read.FLDComNumber, 12);
    EXPECT_EQ(read.FLDEscapePort, 1);
    EXPECT_EQ(read.FLDComputerName, "till-2");
    EXPECT_TRUE(read.FLDUseIPAddress);
    EXPECT_EQ(read.FLDEscapeTimeout, 2);
    EXPECT_EQ(read.FLDConnectionType, 6);
    EXPECT_EQ(read.FLDSysAdminPassword, 987654);
    EXPECT_EQ(read.FLDProtocolType, 1);
}

TEST_F(LogicDevices, LoadingSettlesNumbersAndSkipsWrongValues) {
    changeSettings(user, [](SettingsKey& root) {
        SettingsKey& store = storeIn(root);
        const auto write = [&](const char* key, SettingsValue number, const char* name) {
            store.make(key).values = {{"Number", std::move(number)}, {"Name", std::string(name)}};
        };
        write("0", 4, "four");
        write("1", 4, "four again");
        write("2", 0, "zero");
        write("3", std::string("5"), "text");
        write("x", 3, "three");
        store.make("2").values["TCPPort"] = std::string("7000");
        store.make("2").values["Timeout"] = 77;
        store.values["Number"] = 9;  // names no device
    });
    devices.Load(user);
    // Each takes the smallest number that is free when it is read, unless its own will do.
    EXPECT_THAT(namesIn(devices), ElementsAre("four again", "zero", "text", "four", "three"));
    for (int i = 0; i < devices.Count(); ++i) EXPECT_EQ(devices.Items(i).FLDNumber, i + 1);
    EXPECT_EQ(devices.Items(1).FLDTCPPort, 1002);
    EXPECT_EQ(devices.Items(1).FLDTimeout, 77);
    EXPECT_EQ(devices.FActiveLDNumber, 1);
}

TEST_F(LogicDevices, TheHostWorksThroughTheCursor) {
    for (const char* name : {"A", "B", "C"}) add(devices, name);
    devices.FLDNumber = 2;
    devices.SetActiveLD();
    devices.GetParamLD();
    EXPECT_EQ(devices.FLDName, "B");
    EXPECT_EQ(devices.FLDIndex, 1);
    devices.FLDName = "B2";
    devices.SetParamLD();
    devices.FLDIndex = 0;
    devices.EnumLD();
    EXPECT_EQ(devices.FLDNumber, 1);
    devices.GetActiveLD();
    EXPECT_EQ(devices.FLDNumber, 2);
    EXPECT_EQ(devices.FLDName, "A") << "only the cursor moves";

    devices.DeleteLD();
    EXPECT_EQ(devices.FActiveLDNumber, 0);
    EXPECT_THAT(namesIn(devices), ElementsAre("A", "C"));
    EXPECT_EQ(failure([&] { devices.GetActiveLD(); }),
              "Неверное значение свойства ActiveLDNumber.");
    EXPECT_EQ(failure([&] { devices.DeleteLD(); }), "Неверное значение свойства LDNumber.");
    devices.FLDIndex = 2;
    EXPECT_EQ(failure([&] { devices.EnumLD(); }), "Неверное значение свойства LDIndex.");
    add(devices, "new");
    EXPECT_THAT(namesIn(devices), ElementsAre("A", "new", "C"));
    EXPECT_EQ(devices.FLDIndex, 1);

    for (const int number : {3, 2, 1}) {
        devices.FLDNumber = number;
        devices.DeleteLD();
    }
    EXPECT_EQ(devices.FLDIndex, -1);
    EXPECT_EQ(devices.FLDName, "A");
}

TEST_F(LogicDevices, RefusesValuesOutOfRange) {
    const struct {
        std::int32_t TLogicDeviceParams::*field;
        int value;
        const char* name;
    } cases[] = {
        {&TLogicDeviceParams::FLDBaudRate, 10, "LDBaudRate"},
        {&TLogicDeviceParams::FLDBaudRate, -1, "LDBaudRate"},
        {&TLogicDeviceParams::FLDComNumber, 0, "LDComNumber"},
        {&TLogicDeviceParams::FLDComNumber, 257, "LDComNumber"},
        {&TLogicDeviceParams::FLDConnectionType, 8, "LDConnectionType"},
        {&TLogicDeviceParams::FLDTCPPort, -1, "LDTCPPort"},
    };
    for (const auto& [field, value, name] : cases) {
        TLogicDevices list;
        list.*field = value;
        EXPECT_EQ(failure([&] { list.AddLD(); }),
                  std::string("Неверное значение свойства ") + name + ".");
        EXPECT_EQ(list.Count(), 0);
    }
    for (int i = 0; i < 256; ++i) devices.AddLD();
    const std::string tooMany = "Количество логических устройств не может быть больше 256.";
    EXPECT_EQ(failure([&] { devices.AddLD(); }), tooMany);
    EXPECT_EQ(failure([&] { devices.SetParamLD(); }), tooMany);
}

TEST_F(LogicDevices, DeletingOneNeverDeletesAnother) {
    storeThree();
    devices.Load(user);
    devices.DeleteLD();  // C, the current one
    devices.FLDNumber = 1;
    devices.DeleteLD();
    EXPECT_THAT(storedNames(), ElementsAre("B"));
    devices.Save(user);
    add(devices, "D");
    devices.Save(user);
    devices.FLDNumber = 2;
    devices.DeleteLD();
    EXPECT_THAT(storedNames(), ElementsAre("D"));
}

TEST_F(LogicDevices, DeletingFindsADeviceThatAnotherProcessHasMoved) {
    storeThree();
    devices.Load(user);
    TLogicDevices other;
    other.Load(user);
    other.FLDNumber = 1;
    other.DeleteLD();
    other.Save(user);  // B and C move one key down
    devices.FLDNumber = 2;
    devices.DeleteLD();
    EXPECT_THAT(storedNames(), ElementsAre("C"));
    devices.FLDNumber = 1;
    devices.DeleteLD();  // no longer stored
    EXPECT_THAT(storedNames(), ElementsAre("C"));
}

TEST_F(LogicDevices, SavingKeepsWhatOthersHaveMadeOfTheList) {
    storeThree();
    devices.Load(user);
    TLogicDevices other;
    other.Load(user);
    other.FLDNumber = 1;
    other.GetParamLD();
    other.FLDName = "A2";
    other.FLDTCPPort = 7001;
    other.SetParamLD();
    add(other, "D");
    other.Save(user);

    devices.FLDNumber = 2;
    devices.GetParamLD();
    devices.FLDTCPPort = 7002;
    devices.SetParamLD();
    add(devices, "E");
    EXPECT_EQ(devices.FLDNumber, 4);
    devices.Save(user);
    EXPECT_EQ(devices.FLDNumber, 5) << "4 is D";
    devices.Save(user);
    EXPECT_THAT(storedNames(), ElementsAre("A2", "B", "C", "D", "E"));
    other.Load(user);
    EXPECT_EQ(other.Items(0).FLDTCPPort, 7001);
    EXPECT_EQ(other.Items(1).FLDTCPPort, 7002);
    EXPECT_EQ(other.FActiveLDNumber, 5);
}

TEST_F(LogicDevices, TwoProcessesAtOnceLoseAndReviveNothing) {
    constexpr int rounds = 30;
    {
        TLogicDevices first;
        add(first, "first");
        first.Save(user);
    }
    for (const std::string process : {"p", "q"}) {
        if (fork()) continue;
        for (int i = 0; i < rounds; ++i) {
            TLogicDevices list;
            list.Load(user);
            add(list, process + std::to_string(i));
            list.Save(user);
            // Every second one is deleted again, from whatever place it has by now.
            if (i % 2) list.DeleteLD();
        }
        _exit(0);
    }
    while (wait(nullptr) > 0) {
    }
    std::vector<std::string> expected = {"first"};
    for (int i = 0; i < rounds; i += 2)
        for (const char* process : {"p", "q"}) expected.push_back(process + std::to_string(i));
    EXPECT_THAT(storedNames(), testing::UnorderedElementsAreArray(expected));
}

}  // namespace
