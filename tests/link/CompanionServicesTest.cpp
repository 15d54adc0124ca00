// The services beside the driver, under a service manager of the test's own.

#include <gmock/gmock.h>

#include <fstream>

#include "Systemctl.h"
#include "TestFolder.h"
#include "emulator/Register.h"
#include "link/AdapterInfo.h"
#include "link/PPPDriver.h"
#include "link/PPPServiceSettings.h"
#include "link/ServerParams.h"
#include "link/ServiceManager.h"

using namespace talvex;
using testing::ElementsAre;

namespace {

std::string failure(const std::function<void()>& action) {
    try {
        action();
    } catch (const std::exception& error) {
        return error.what();
    }
    return "";
}

class CompanionServices : public testing::Test {
  protected:
    void write(const char* file, const std::string& text) const { systemctl.write(file, text); }

    const TestFolder folder;
    const Systemctl systemctl{folder.path()};
};

TEST_F(CompanionServices, AreStartedStoppedAndQueried) {
    EXPECT_FALSE(ServiceInstalled("Ombrith"));
    EXPECT_EQ(ServiceGetStatus("Ombrith"), ServiceState::Stopped);
    EXPECT_EQ(GetServiceExecutablePath("Ombrith"), "");
    EXPECT_FALSE(ServiceStart("Ombrith"));

    write("state", "inactive");
    EXPECT_TRUE(ServiceInstalled("Ombrith"));
    EXPECT_TRUE(ServiceStart("Ombrith"));
    EXPECT_TRUE(ServiceRunning("Ombrith"));
    EXPECT_TRUE(ServiceStop("Ombrith"));
    EXPECT_FALSE(ServiceRunning("Ombrith"));
    EXPECT_EQ(charactersOf(readFile(folder.path() / "orders")),
              "start -- Ombrith.service\nenable -- Ombrith.service\nstop -- Ombrith.service\n");
    write("refusal", "Access denied\n");
    EXPECT_EQ(failure([] { ServiceStart("Ombrith"); }), "Access denied");

    setenv("PATH", "/nowhere", 1);
    EXPECT_FALSE(ServiceInstalled("Ombrith"));
}

TEST_F(CompanionServices, ACommandTravelsThroughThePPPService) {
    emulator::Register device;
    TConnectionParams params;
    params.ComNumber = 5;
    params.Timeout = 100;
    TPPPDriver driver(params);
    const auto open = [&] { driver.OpenPort(); };
    EXPECT_EQ(failure(open), "Служба Ombrith не установлена");
    write("state", "inactive");
    EXPECT_EQ(failure(open), "Служба Ombrith не запущена");
    write("state", "active");
    EXPECT_EQ(failure(open), "Порт COM5 отсутствует в конфигурации Ombrith");

    TPPPServiceSettings settings;
    settings.AddAuto(5, device.listen(), 7778);
    settings.SaveToFile(folder.path() / "my service" / "Ombrith.ini");
    // The switch to plain transfer belongs to a connection, so each one starts with it.
    params.PlainTransferMode = 1;
    for (int connection = 0; connection < 2; ++connection) {
        device.clearTranscript();
        TCommandRec command;
        command.Code = 0x13;
        command.Command = {0x13, 0x1E, 0, 0, 0};
        command.Timeout = 300;
        driver.OpenPort();
        driver.Send(command);
        EXPECT_EQ(command.Answer, (Bytes{0x13, 0x00, 0x1E}));
        EXPECT_NE(device.transcript().find("H 02 06 FE 05"), std::string::npos);
        device.disconnectAll();
    }
    EXPECT_EQ(params.IPAddress, "127.0.0.1");
    EXPECT_EQ(params.TCPPort, settings.Devices[0].TCPPort);
}

TEST(PPPServiceSettings, ComeBackAsTheyWereSaved) {
    const TestFolder folder;
    const Path file = folder.path() / "Ombrith.ini";
    TPPPServiceSettings settings;
    settings.Log = true;
    settings.LogFile = "Журнал.log";
    settings.AddSafe({12, 7000, 7778, 1080, "10.0.0.1", "10.0.0.2", "10.0.0.3"});
    settings.AddAuto(3, 7000, 7778);
    settings.SaveToFile(file);
    TPPPServiceSettings read;
    read.ReadFromFile(file);
    EXPECT_TRUE(read.Log);
    EXPECT_EQ(read.LogFile, "Журнал.log");
    EXPECT_FALSE(read.AddFirewallRule);
    EXPECT_EQ(read.Devices, settings.Devices);
    EXPECT_EQ(read.GetTCPPortByComNumber(3), 7001);
    EXPECT_EQ(read.GetTCPPortByComNumber(4), -1);

    read.ReadFromFile(folder.path() / "missing");
    EXPECT_EQ(read.LogFile, "Ombrith.log");
    EXPECT_TRUE(read.AddFirewallRule);
    EXPECT_TRUE(read.Devices.empty());
}

TEST(PPPServiceSettings, LeaveOutWhatIsIncompleteOrClashes) {
    const TestFolder folder;
    const Path file = folder.path() / "Ombrith.ini";
    const std::string rest = "TCPPortKKT=7778\nSocksPort=1080\n";
    std::ofstream(file) << "[COM3]\nTCPPort=7000\nIP=a\nIPKKT=b\nDNS=d\n"
                        << rest << "[COM4]\nTCPPort=7000\nIP=e\nIPKKT=f\nDNS=d\n"
                        << rest << "[COM5]\nTCPPort=7001\nIP=b\nIPKKT=g\nDNS=d\n"
                        << rest << "[COM6]\nTCPPort=7002\nIP=h\nIPKKT=h\nDNS=d\n"
                        << rest << "[COM7]\nTCPPort=7003\nIP=i\nIPKKT=j\n"
                        << rest << "[COMX]\nTCPPort=7004\nIP=k\nIPKKT=l\nDNS=d\n"
                        << rest << "[COM8]\nTCPPort=x\nIP=m\nIPKKT=n\nDNS=\n"
                        << rest;
    TPPPServiceSettings settings;
    settings.ReadFromFile(file);
    ASSERT_EQ(settings.Devices.size(), 2u);
    EXPECT_EQ(settings.Devices[0].ComNumber, 3);
    EXPECT_EQ(settings.Devices[1], (TPPPDevice{8, 7777, 7778, 1080, "m", "n", ""}));
}

TEST(PPPServiceSettings, AutomaticEntriesTakeWhatIsFree) {
    TPPPServiceSettings settings;
    settings.AddSafe({1, 7000, 7778, 1080, "10.0.0.1", "192.168.1.2", ""});
    settings.AddAuto(2, 7000, 7778);
    EXPECT_EQ(settings.Devices[1].TCPPort, 7001);
    EXPECT_EQ(settings.Devices[1].IP, "192.168.1.3");
    EXPECT_EQ(settings.Devices[1].IPKKT, "192.168.1.4");

    EXPECT_EQ(failure([&] { settings.AddAuto(2, 7000, 7778); }),
              "Устройство с таким номером COM порта уже добавлено");
    const std::string portTaken = "Устройство с таким номером TCP порта уже добавлено";
    settings.AddAuto(3, 65535, 7778);
    EXPECT_EQ(failure([&] { settings.AddAuto(4, 65535, 7778); }), portTaken);
    EXPECT_EQ(failure([&] { settings.AddAuto(4, 65536, 7778); }), portTaken);

    int comNumber = 10;
    while (failure([&] { settings.AddAuto(comNumber, 8000, 7778); }).empty()) ++comNumber;
    EXPECT_EQ(settings.Devices.back().IPKKT, "192.168.1.254");
    EXPECT_EQ(failure([&] { settings.AddAuto(comNumber, 9000, 7778); }),
              "Адреса IP и KKT IP не должны совпадать");
}

TEST(PPPServiceSettings, ADeviceAsTheServiceTakesIt) {
    const TPPPDevice device = {5, 7000, 7778, 1080, "10.0.0.1", "10.0.0.2", "10.0.0.3"};
    EXPECT_EQ(
        charactersOf(device.ToJsonString()),
        R"({"handle_signals":false,"resender":{"host":"localhost","port":7000,)"
        R"("remote_port":7778,"socks_port":1080},"transport":{"type":"serial","path":"COM5"},)"
        R"("ppp":{"our_ip":"10.0.0.2","peer_ip":"10.0.0.1","peer_dns":"10.0.0.3"}})");
}

TEST(ServerParams, ChangeOnlyTheirSection) {
    const TestFolder folder;
    const Path file = folder.path() / "Dastrel.ini";
    TServerParamsRec params;
    params.Read(file);
    EXPECT_EQ(params.Port, 1080);
    EXPECT_EQ(params.LogFileName, "Log.txt");
    std::ofstream(file) << "[settings]\nServerPort=5\nLog=1\nOld=1\n[other]\nkey=value\n";
    params.Read(file);
    EXPECT_EQ(params.Port, 5);
    EXPECT_TRUE(params.Log);
    params.LogEx = true;
    params.Save(file);
    const std::string text(charactersOf(readFile(file)));
    EXPECT_THAT(text, testing::HasSubstr("[other]\r\nkey=value"));
    EXPECT_THAT(text, testing::HasSubstr(
                          "[settings]\r\nServerPort=5\r\nLog=1\r\nLogEx=1\r\nLogFile=Log.txt"));
}

TEST(AdapterInfo, FindsTheRegisterOnAUsbCable) {
    const TAdapters adapters({
        {.name = "lo", .address = "127.0.0.1"},
        {.name = "eth0", .driver = "e1000", .address = "10.0.0.1", .hasHardwareAddress = true},
        {.name = "usb0",
         .driver = "rndis_host",
         .address = "192.168.137.1",
         .mask = "255.255.255.0",
         .hasHardwareAddress = true},
    });
    ASSERT_EQ(adapters.size(), 2u);
    EXPECT_EQ(adapters.FindNdisIndex(), 1);
    EXPECT_EQ(adapters[1].Ip, "192.168.137.1");
    EXPECT_EQ(TAdapters().FindNdisIndex(), -1);
}

}  // namespace
