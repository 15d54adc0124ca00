#include <fmt/format.h>

#include <fstream>
#include <map>

#include "Accounts.h"
#include "commands/PrinterFixture.h"
#include "commands/SettingsTable.h"
#include "foundation/AuthKey.h"
#include "foundation/BinUtils.h"
#include "foundation/Secrets.h"
#include "foundation/StorageRoot.h"
#include "platform/SettingsStore.h"

using namespace talvex;

namespace {

constexpr auto key = "SOFTWARE\\Veltaria\\Talvex\\Param";

class Settings : public PrinterFixture {};

TEST_F(Settings, AreTheSameAfterSavingAndLoading) {
    printer.LoadParams();
    EXPECT_EQ(printer.ConnectionParams().Timeout, 3000);
    // Each gets a value of its own, so that none can take another's.
    std::map<std::string_view, SettingsValue> values = {{"BaudRate", 7}, {"ProtocolType", 2}};
    int number = 100;
    for (const Setting& setting : driverSettings()) {
        if (setting.encrypted) continue;
        const SettingsValue usual = setting.get(printer);
        SettingsValue& value = values[setting.name];
        if (std::holds_alternative<std::string>(usual)) {
            value = (folder.path() / setting.name).string();
        } else if (value == SettingsValue()) {
            value = ++number;
        }
        setting.set(printer, value);
        if (setting.get(printer) == SettingsValue(1)) value = 1 - std::get<std::int32_t>(usual);
        setting.set(printer, value);
    }
    // Two that nobody reads, and one that the list of devices overrules.
    for (const char* unused : {"LogCommands", "LogMethods", "CurrentDevice"}) values[unused] = 0;
    printer.SbpPassword = "тайна";
    EXPECT_EQ(printer.SaveParams(), 0) << printer.ResultCodeDescription;

    TFiscalPrinter other;
    EXPECT_EQ(other.LoadParams(), 0) << other.ResultCodeDescription;
    for (const Setting& setting : driverSettings()) {
        if (setting.encrypted) continue;
        EXPECT_EQ(setting.get(other), values[setting.name]) << setting.name;
    }
    Logger().SetEnabled(false);
    EXPECT_EQ(other.SbpPassword, "тайна");
    const Bytes stored = readFile(userDataFolder() / "settings.json");
    EXPECT_EQ(charactersOf(stored).find("тайна"), std::string_view::npos);
}

TEST_F(Settings, OfTheLogAreThoseOfTheProcess) {
    for (const int isOn : {0, 1}) {  // as another program has stored it meanwhile
        changeSettings(SettingsRoot::User,
                       [&](SettingsKey& root) { root.make(key).values["LogOn"] = isOn; });
        TFiscalPrinter onlyOne;
        EXPECT_EQ(onlyOne.LoadParams(), 0) << onlyOne.ResultCodeDescription;
        EXPECT_EQ(Logger().Enabled(), isOn);
    }
    changeSettings(SettingsRoot::User, [](SettingsKey& root) { root.make(key).values.clear(); });
    printer.LoadParams();
    const Path log = folder.path() / "till.log";
    Logger().SetFileName(log);
    Logger().SetEnabled(true);
    TFiscalPrinter other;
    EXPECT_EQ(other.LoadParams(), 0) << other.ResultCodeDescription;
    EXPECT_TRUE(Logger().Enabled());
    EXPECT_EQ(Logger().FileName(), log);
    EXPECT_EQ(other.ReadParams(), 0);
    EXPECT_FALSE(Logger().Enabled());
}

TEST_F(Settings, OneBadValueCostsOnlyItself) {
    changeSettings(SettingsRoot::User, [](SettingsKey& root) {
        SettingsKey& values = root.make(key);
        values.values["ProtocolType"] = 5;
        values.values["Timeout"] = std::string("soon");
        values.values["TCPPort"] = 7000;
        values.values["MaxAnsCount"] = 0;
    });
    EXPECT_EQ(printer.LoadParams(), 0);
    EXPECT_EQ(printer.ConnectionParams().ProtocolType, 0);
    EXPECT_EQ(printer.ConnectionParams().Timeout, 3000);
    EXPECT_EQ(printer.ConnectionParams().TCPPort, 7000);
    EXPECT_EQ(printer.ConnectionParams().MaxAnsCount, 1);

    printer.ConnectionParams().BaudRate = 10;
    printer.ConnectionParams().TCPPort = 7001;
    EXPECT_EQ(printer.SaveParams(), -9);
    EXPECT_EQ(printer.ResultCodeDescription, "Неверное значение свойства BaudRate.");
    EXPECT_EQ(readSettings(SettingsRoot::User).find(key)->get<std::int32_t>("TCPPort"), 7001);
}

TEST_F(Settings, FailureToSaveIsAFailure) {
    std::filesystem::remove_all(userDataFolder());
    std::ofstream(folder.path() / "user") << "no folder";
    EXPECT_EQ(printer.SaveParams(), -8);
    EXPECT_THAT(printer.ResultCodeDescription, testing::StartsWith("Ошибка записи параметров: "));
}

TEST_F(Settings, DamagedOnesAreReportedAndKept) {
    const Path file = userDataFolder() / "settings.json";
    replaceFile(file, bytesOf("garbage{"));
    EXPECT_EQ(printer.LoadParams(), -8);
    EXPECT_THAT(printer.ResultCodeDescription, testing::HasSubstr(file.string()));
    EXPECT_EQ(printer.ConnectionParams().Timeout, 3000);
    printer.ConnectionType = 6;
    printer.ConnectionParams().IPAddress = "127.0.0.1";
    printer.ConnectionParams().TCPPort = 1;
    EXPECT_LT(printer.Connect(), 0);
    EXPECT_THAT(printer.ResultCodeDescription, testing::HasSubstr(file.string()))
        << "a host that only connects must learn it as well";

    EXPECT_EQ(printer.SaveParams(), 0);
    EXPECT_EQ(charactersOf(readFile(file.string() + ".damaged")), "garbage{");
    EXPECT_EQ(printer.LoadParams(), 0);
}

TEST_F(Settings, AFolderThatCannotBeWrittenIsNoHindrance) {
    const int port = printer.ConnectionParams().TCPPort;
    for (const char* place : {"/dev/null/talvex", "/proc/talvex"}) {
        setenv("TALVEX_USER_DATA", place, 1);
        TFiscalPrinter other;
        EXPECT_EQ(other.LoadParams(), 0) << other.ResultCodeDescription;
        EXPECT_EQ(other.ConnectionParams().Timeout, 3000);
        other.ConnectionType = 6;
        other.ConnectionParams().IPAddress = "127.0.0.1";
        other.ConnectionParams().TCPPort = port;
        EXPECT_EQ(other.Connect(), 0) << other.ResultCodeDescription;
        EXPECT_EQ(other.SaveParams(), -8);
    }
}

// Settings that root saves for the machine, whose folder belongs to the cashiers' group.
TEST_F(Settings, OfTheMachineServeTheAccountsOfTheirGroup) {
    if (!isRoot()) GTEST_SKIP() << "needs several accounts";
    constexpr gid_t cashiers = 5000, guests = 5001;
    std::filesystem::permissions(folder.path(), std::filesystem::perms(0755));
    ASSERT_EQ(chown(commonDataFolder().c_str(), 0, cashiers), 0);
    printer.LoadParams();
    printer.ConnectionType = 6;
    printer.ConnectionParams().IPAddress = "127.0.0.1";
    printer.ConnectionParams().TCPPort = device.listen();
    printer.SbpPassword = "тайна";
    printer.SetSaveSettingsType(0);
    ASSERT_EQ(printer.SaveParams(), 0) << printer.ResultCodeDescription;
    SaveAuthKey(Bytes(16, 0xA5));

    expectDone(startAs(5010, cashiers, [] {
        EXPECT_EQ(LoadStorageType(), 0);
        TFiscalPrinter till;
        EXPECT_EQ(till.LoadParams(), 0) << till.ResultCodeDescription;
        EXPECT_EQ(till.SbpPassword, "тайна");
        EXPECT_EQ(ReadAuthKey(), Bytes(16, 0xA5));
        EXPECT_EQ(till.Connect(), 0) << till.ResultCodeDescription;
        till.SetSaveSettingsType(0);
        EXPECT_EQ(till.SaveParams(), -8) << "the folder is root's";
    }));
    expectDone(startAs(5011, guests, [] {
        TFiscalPrinter till;
        EXPECT_EQ(till.LoadParams(), -8);
        EXPECT_THAT(till.ResultCodeDescription,
                    testing::HasSubstr((commonDataFolder() / "settings.json").string()));
        EXPECT_THROW(ReadAuthKey(), std::system_error);
    }));
    printer.SetSaveSettingsType(1);
}

TEST_F(Settings, SingleValuesCanBeReadAndWritten) {
    printer.LoadParams();
    printer.RegistryParamName = "Param\\ComNumber";
    printer.RegistryParamType = 1;
    printer.RegistryParamValue = "17";
    EXPECT_EQ(printer.WriteRegistryParam(), 0);
    EXPECT_EQ(printer.ConnectionParams().ComNumber, 17);
    printer.RegistryParamValue.clear();
    EXPECT_EQ(printer.ReadRegistryParam(), 0);
    EXPECT_EQ(printer.RegistryParamValue, "17");
    printer.RegistryParamName = "software\\Veltaria\\Talvex\\Param\\ComNumber";
    printer.RegistryParamValue = "18";
    EXPECT_EQ(printer.WriteRegistryParam(), 0);
    EXPECT_EQ(printer.ConnectionParams().ComNumber, 18);

    printer.RegistryParamName = "param\\brisvan_sbp_password";
    printer.RegistryParamType = 2;
    printer.RegistryParamValue = "secret";
    EXPECT_EQ(printer.WriteRegistryParam(), 0);
    EXPECT_EQ(printer.SbpPassword, "secret");
    const Bytes stored = readFile(userDataFolder() / "settings.json");
    EXPECT_EQ(charactersOf(stored).find("secret"), std::string_view::npos);
    EXPECT_EQ(printer.ReadRegistryParam(), 0);
    EXPECT_EQ(printer.RegistryParamValue, "secret");

    printer.RegistryParamName = "Param\\ComNumber";
    printer.RegistryParamType = 0;
    EXPECT_EQ(printer.WriteRegistryParam(), -9);
    EXPECT_THAT(printer.ResultCodeDescription, testing::HasSubstr("RegistryParamType"));
    printer.RegistryParamType = 1;
    printer.RegistryParamName = "ComNumber";
    EXPECT_EQ(printer.WriteRegistryParam(), -9);
    EXPECT_THAT(printer.ResultCodeDescription, testing::HasSubstr("RegistryParamName"));
    printer.RegistryParamName = "Param\\None";
    EXPECT_EQ(printer.ReadRegistryParam(), -8);
}

TEST_F(Settings, WhatTheyCannotBeIsRefusedAndNotWritten) {
    constexpr auto yes = "1", no = "0";
    const std::string key = "00112233445566778899AABBCCDDEEff";
    const struct {
        const char* name;
        int type;
        std::string value;
        int code;
        std::string stored;
    } cases[] = {
        {"PinpadOrvikPlugin\\Enabled", 3, "True", 0, yes},
        {"PinpadOrvikPlugin\\Enabled", 3, "FALSE", 0, no},
        {"PinpadOrvikPlugin\\Enabled", 3, "-1", 0, yes},
        {"PinpadOrvikPlugin\\Enabled", 3, "yes", -8, yes},
        {"PinpadOrvikPlugin\\Enabled", 3, "", -8, yes},
        {"PinpadOrvikPlugin\\Enabled", 3, "0", 0, no},
        {"PinpadOrvikPlugin\\Enabled", 3, "1", 0, yes},
        {"Param\\ComNumber", 1, "3", 0, "3"},
        {"Param\\ComNumber", 1, "many", -8, "3"},
        {"Param\\ComNumber", 2, "4", -9, "3"},
        {"Param\\ProtocolType", 1, "1", 0, "1"},
        {"Param\\ProtocolType", 1, "5", -8, "1"},
        {"Keys\\RoutineKey", 2, key, 0, key},
        {"keys\\routinekey", 2, key.substr(1), -8, key},
        {"Keys\\RoutineKey", 2, key + "x", -8, key},
        {"Keys\\RoutineKey", 1, "5", -8, key},
    };
    for (const auto& [name, type, value, code, stored] : cases) {
        SCOPED_TRACE(fmt::format("{} of type {}: '{}'", name, type, value));
        printer.RegistryParamName = name;
        printer.RegistryParamType = type;
        printer.RegistryParamValue = value;
        EXPECT_EQ(printer.WriteRegistryParam(), code) << printer.ResultCodeDescription;
        printer.RegistryParamType = 2;
        EXPECT_EQ(printer.ReadRegistryParam(), 0);
        EXPECT_EQ(printer.RegistryParamValue, stored);
    }
    EXPECT_EQ(StrToHex2(ReadStoredKey(StoredKey::RoutineKey)), "00112233445566778899AABBCCDDEEFF");
}

// A program chooses another register than the stored one, and writes something about the terminal.
TEST_F(Settings, WritingOneLeavesTheOthersAlone) {
    emulator::Register stored;
    const int chosen = printer.ConnectionParams().TCPPort;
    printer.ConnectionParams().TCPPort = stored.listen();
    EXPECT_EQ(printer.SaveParams(), 0) << printer.ResultCodeDescription;
    printer.ConnectionParams().TCPPort = chosen;
    Logger().SetEnabled(true);

    for (const char* name : {"PinpadOrvikPlugin\\TransactionTimeout", "Param\\FeedLineCount"}) {
        printer.RegistryParamName = name;
        printer.RegistryParamType = 1;
        printer.RegistryParamValue = "5";
        EXPECT_EQ(printer.WriteRegistryParam(), 0) << printer.ResultCodeDescription;
    }
    EXPECT_EQ(printer.FeedLineCount, 5);
    EXPECT_TRUE(Logger().Enabled());
    Logger().SetEnabled(false);
    EXPECT_EQ(printer.Connect(), 0);
    device.disconnectAll();
    EXPECT_EQ(printer.GetShortECRStatus(), 0);
    EXPECT_THAT(stored.takeCommands(), testing::IsEmpty());
}

}  // namespace
