#include <fstream>

#include "commands/PrinterFixture.h"
#include "platform/SettingsStore.h"

using namespace talvex;

namespace {

constexpr auto key = "SOFTWARE\\Veltaria\\Talvex\\Param";

class Settings : public PrinterFixture {};

TEST_F(Settings, AreTheSameAfterSavingAndLoading) {
    printer.LoadParams();
    EXPECT_EQ(printer.ConnectionParams().Timeout, 3000);
    printer.ConnectionParams().Timeout = 1234;
    printer.OFDServer = "ofd.example";
    printer.WrapStrings = false;
    printer.SbpPassword = "тайна";
    EXPECT_EQ(printer.SaveParams(), 0);

    TFiscalPrinter other;
    EXPECT_EQ(other.LoadParams(), 0);
    EXPECT_EQ(other.ConnectionParams().Timeout, 1234);
    EXPECT_EQ(other.OFDServer, "ofd.example");
    EXPECT_FALSE(other.WrapStrings);
    EXPECT_EQ(other.SbpPassword, "тайна");
    const Bytes stored = readFile(userDataFolder() / "settings.json");
    EXPECT_EQ(charactersOf(stored).find("тайна"), std::string_view::npos);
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

    printer.RegistryParamValue = "many";
    EXPECT_EQ(printer.WriteRegistryParam(), -8);
    printer.RegistryParamName = "Param\\None";
    EXPECT_EQ(printer.ReadRegistryParam(), -8);
}

}  // namespace
