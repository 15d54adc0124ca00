// The road of every command: what goes out in which order, and what the host is told.

#include <cstring>

#include "DeviceEnd.h"
#include "commands/PrinterFixture.h"
#include "commands/connection/Connection.h"
#include "commands/sales/Sales.h"
#include "commands/service/Service.h"
#include "commands/shifts/Shifts.h"
#include "foundation/CodePage.h"

using namespace talvex;
using emulator::Fault;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Sending : public PrinterFixture {};

TEST_F(Sending, LearnsTheModelOnceForEachConnection) {
    EXPECT_EQ(service::Beep(printer), 0);
    EXPECT_EQ(printer.ResultCodeDescription, "Ошибок нет");
    EXPECT_EQ(printer.GetECRInput(), "02 05 13 1E 00 00 00 08 ");
    EXPECT_EQ(printer.GetECROutput(), "02 | 03 | 13 | 00 | 1E | 0E");
    EXPECT_THAT(sent(), ElementsAre("FC", "F7 01", "13 1E 00 00 00"));
    EXPECT_EQ(service::Beep(printer), 0);
    EXPECT_THAT(sent(), ElementsAre("13 1E 00 00 00"));
    printer.Disconnect();
    EXPECT_EQ(service::Beep(printer), 0);
    EXPECT_THAT(sent(), ElementsAre("FC", "F7 01", "13 1E 00 00 00"));

    printer.Disconnect();
    device.setModel(250, 1, 12);
    EXPECT_EQ(service::Beep(printer), 0);
    EXPECT_THAT(sent(), ElementsAre("FC", "13 1E 00 00 00")) << "protocol 1.12 has no F7";
}

TEST_F(Sending, AsksAgainWhatTheRegisterCanDo) {
    // One that wants a proof with every document.
    device.answer("F7 01",
                  "F7 00 FF 01 01 0C 10 28 08 00 0C 18 01 0C 10 10 "
                  "00 1E 00 00 00 1E 00 00 00 00 11 FF 00 28");
    device.answer("FF 65", "FF 65 00 01 02 03 04 05 06 07 08 09 0A 0B 0C 0D 0E 0F 10");
    device.answer("FF 66", "FF 66 00");
    device.answer("41", "41 00 1E");
    printer.AuthKey = "000102030405060708090A0B0C0D0E0F";
    printer.ConnectionParams().SetMaxAnsCount(1);
    device.misbehave("F7", Fault::LoseAnswer);
    EXPECT_EQ(printer.Connect(), -1);
    EXPECT_EQ(printer.Connect(), 0) << printer.ResultCodeDescription;
    sent();
    EXPECT_EQ(shifts::PrintReportWithCleaning(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(sent(),
                testing::IsSupersetOf({testing::StartsWith("FF 66"), testing::StartsWith("41")}));

    device.answer("F7 01", "F7 37");
    printer.Disconnect();
    EXPECT_EQ(printer.Connect(), 0) << "it can't tell";
}

TEST_F(Sending, RepeatsOnlyQueriesAndAsksForTheRegistersOwnText) {
    service::Beep(printer);
    sent();
    device.answer("11", "11 37");
    device.answer("6B", "6B 00 CD E5 20 F3 EC E5 FE");
    EXPECT_EQ(printer.GetECRStatus(), 0x37);
    EXPECT_EQ(printer.ResultCodeDescription, "Не умею");
    EXPECT_THAT(sent(), ElementsAre("11 1E 00 00 00", "11 1E 00 00 00", "11 1E 00 00 00", "6B"));

    device.answer("13", "13 37");
    EXPECT_EQ(service::Beep(printer), 0x37);
    EXPECT_THAT(sent(), ElementsAre("13 1E 00 00 00", "6B"));

    device.answer("6B", "6B 00 00");
    device.answer("13", "13 4F");
    EXPECT_EQ(service::Beep(printer), 0x4F);
    EXPECT_EQ(printer.ResultCodeDescription, "Неверный пароль") << "the register has no text";

    device.answer("6B", "6B 37");
    const Path log = folder.path() / "till.log";
    Logger().SetFileName(log);
    Logger().SetEnabled(true);
    EXPECT_EQ(service::Beep(printer), 0x4F);
    Logger().SetEnabled(false);
    const std::string lines = decode(readFile(log), AnsiPage);
    EXPECT_THAT(lines, testing::HasSubstr("[ERROR] TFiscalPrinter (79, 4Fh)"));
    EXPECT_THAT(lines, testing::HasSubstr("[DEBUG] TFiscalPrinter (55, 37h)"));
    EXPECT_EQ(printer.ResultCodeDescription, "Неверный пароль") << "why the question failed";
    EXPECT_EQ(printer.GetECRInput(), "02 05 13 1E 00 00 00 08 ") << "of the command that failed";
    sent();

    device.answer("13", "13 50");
    EXPECT_EQ(service::Beep(printer), 0x50);
    EXPECT_THAT(sent(), ElementsAre("13 1E 00 00 00"));
}

TEST_F(Sending, TimeoutOfNothingIsNone) {
    printer.FCommandTimeout = 0;
    printer.Connect();
    device.misbehave("13", emulator::Fault::Late, 300);
    EXPECT_EQ(service::Beep(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(device.executed("13"), 1);
}

TEST_F(Sending, EachCommandHasItsOwnTime) {
    constexpr int anyModel = 1;
    const struct {
        int code, model, timeout;
        std::function<void()> choose = [] {};
    } cases[] = {
        {0x10, anyModel, 5'000},
        {0x13, anyModel, 30'000},
        {0xB6, anyModel, 150'000},
        {0xFF61, anyModel, 40'000},
        {0x13, 0, 4'321,
         [&] { printer.FCommandTimeout = 4'321, connection::SetAllCommandsParams(printer); }},
        {0x13, anyModel, 30'000},
        {0x13, anyModel, 4'321, [&] { printer.Catalogue().TimeoutsUsing = 1; }},
        {0x13, anyModel, 765,
         [&] { printer.UseCommandTimeout = true, printer.FCommandTimeout = 765; }},
    };
    printer.Connect();
    printer.UseCommandTimeout = false;
    printer.RequestErrorDescription = false;
    for (int number = 0; const auto& [code, model, timeout, choose] : cases) {
        choose();
        printer.FModel = model;
        const Path log = folder.path() / std::to_string(++number);
        Logger().SetFileName(log);
        Logger().SetEnabled(true);
        printer.Send(printer.Cmd(static_cast<std::uint16_t>(code)).Password());
        Logger().SetEnabled(false);
        EXPECT_THAT(decode(readFile(log), AnsiPage),
                    testing::HasSubstr(fmt::format("SetCmdTimeout: {}\r", timeout)))
            << number;
    }
}

TEST_F(Sending, ShortAnswerChangesNothing) {
    ASSERT_EQ(printer.GetShortECRStatus(), 0);
    device.answer("10", "10 00 05 00 00 0F");
    EXPECT_EQ(printer.GetShortECRStatus(), -7);
    EXPECT_EQ(printer.ResultCodeDescription, "Неверная длина ответа");
    EXPECT_EQ(printer.OperatorNumber, 30);
    EXPECT_EQ(printer.FECRMode, 4);
}

TEST_F(Sending, ReportsALostLinkAndRecovers) {
    EXPECT_EQ(printer.Connect(), 0);
    device.fallSilent(true);
    EXPECT_EQ(service::Beep(printer), -1);
    EXPECT_EQ(printer.ResultCodeDescription, "Нет связи");
    EXPECT_EQ(printer.Connect(), -1) << "a dead line counts as connected";
    device.fallSilent(false);
    EXPECT_EQ(printer.Connect(), 0);
    device.disconnectAll();
    EXPECT_EQ(service::Beep(printer), 0) << "a connection that the register ended is opened again";
}

// Programs often look whether they are connected before they say how.
TEST_F(Sending, ClosedPortFollowsTheSettings) {
    device.speak(emulator::Protocol::Second);
    printer.ConnectionType = 0;
    EXPECT_FALSE(printer.GetConnected());
    printer.ConnectionType = 6;
    EXPECT_FALSE(printer.GetConnected());
    printer.ConnectionParams().SetProtocolType(1);
    EXPECT_EQ(service::Beep(printer), 0) << printer.ResultCodeDescription;
}

TEST_F(Sending, SaleIsNeverAnsweredForAnother) {
    const std::string line = folder.path() / "register";
    nameDevice("COM5", line);
    device.speak(emulator::Protocol::Second);
    device.plugIn(line);
    device.answer("80", "80 00 1E");
    printer.ConnectionType = 0;
    printer.ConnectionParams().ComNumber = 5;
    printer.ConnectionParams().ProtocolType = 1;
    printer.Price = {10'000}, printer.Quantity = 1;
    EXPECT_EQ(sales::Sale(printer), 0) << printer.ResultCodeDescription;

    device.pullOut(line);
    device.takeNumber(device.lastNumber() + 1);  // at another computer
    device.plugIn(line);
    EXPECT_EQ(sales::Sale(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(device.executed("80"), 2);
}

TEST_F(Sending, SendsNothingWhenAValueDoesNotFit) {
    printer.ErrorCode = 256;
    EXPECT_EQ(printer.ReadErrorDescription(), -9);
    EXPECT_EQ(printer.ResultCodeDescription, "Неверное значение свойства ErrorCode.");
    EXPECT_THAT(sent(), IsEmpty());
}

TEST_F(Sending, MoneyFollowsTheRegistersUnits) {
    printer.Summ1 = {123'400};
    EXPECT_EQ(printer.ToMoneyUnits(printer.Summ1), 1234);
    device.answer("11",
                  "11 00 1E 31 30 26 02 01 02 17 01 05 00 C3 03 04 00 00 31 30 01 00 01 02 17 19 "
                  "0C 1A 0C 00 00 01 4E 61 BC 00 07 00 00 08 01 05 00 00 00 00 00 00");
    printer.Disconnect();
    EXPECT_EQ(printer.ToMoneyUnits(printer.Summ1), 12) << "without the flag it counts whole units";
    printer.PointPosition = true;
    EXPECT_EQ(printer.GetSummFactor(), 1) << "the host's property does not decide";
}

// One without a fiscal storage takes the place of a newer one, and nobody disconnects.
TEST_F(Sending, AnotherRegisterInTheOldOnesPlaceIsLearntAnew) {
    const std::string start = "11 00 1E 31 30 26 02 01 02 17 01 05 00 ";
    const std::string middle = " 03 04 00 00 31 30 01 00 01 02 17 19 0C 1A 0C 00 00 01 ";
    const std::string end = " BC 00 07 00 00 08 01 05 00 00 00 00 00 00";
    device.answer("F7 01",
                  "F7 00 FF 01 01 0C 10 28 00 00 0C 18 01 0C 10 10 "
                  "0E 1E 00 00 00 1E 00 00 00 00 11 FF 00 28");
    device.answer("11", start + "D3" + middle + "4E 61" + end + " 00 00");
    printer.GetECRStatus();
    EXPECT_EQ(printer.SerialNumber, "00000012345678") << "of fourteen digits";
    EXPECT_EQ(printer.ToMoneyUnits({123'400}), 1234);

    device.setModel(99, 1, 12);
    device.answer("11", start + "C3" + middle + "4F 61" + end);
    sent();
    EXPECT_EQ(printer.GetECRStatus(), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(printer.SerialNumber, "12345679");
    EXPECT_EQ(printer.ToMoneyUnits({123'400}), 12) << "it counts whole roubles";
    EXPECT_EQ(service::Beep(printer), 0);
    EXPECT_THAT(sent(), ElementsAre("11 1E 00 00 00", "FC", "11 1E 00 00 00", "13 1E 00 00 00"));
}

class RunningUpdate : public IFirmwareUpdate {
  public:
    bool IsRunning() const override { return true; }
    void Start(TFiscalPrinter&) override {}
    void Stop() override {}
    int Status() const override { return 1; }
    std::string StatusMessage() const override { return ""; }
};

TEST_F(Sending, WaitsForNoFirmwareUpdate) {
    printer.SetFirmwareUpdate(std::make_unique<RunningUpdate>());
    EXPECT_EQ(service::Beep(printer), -48);
    EXPECT_THROW(printer.Execute(printer.Cmd(0x13).Password()), EDriverError);
    EXPECT_THAT(sent(), IsEmpty());
}

TEST_F(Sending, DisconnectsWhenIdleAndKeepsTheResult) {
    printer.DisconnectOnIdle = true;
    printer.DisconnectOnIdleTimeout = 30;
    device.answer("13", "13 4F");
    printer.RequestErrorDescription = false;
    EXPECT_EQ(service::Beep(printer), 0x4F);
    while (true) {
        const std::lock_guard guard(printer.CallLock());
        if (!printer.FConnected) break;
    }
    EXPECT_EQ(printer.ResultCode, 0x4F);
    EXPECT_EQ(printer.ResultCodeDescription, "Неверный пароль");
    EXPECT_EQ(printer.GetECRInput(), "02 05 13 1E 00 00 00 08 ");
    sent();
    service::Beep(printer);
    EXPECT_THAT(sent(), ElementsAre("FC", "F7 01", "13 1E 00 00 00"));
}

}  // namespace
