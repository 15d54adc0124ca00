#include "commands/PrinterFixture.h"
#include "commands/service/Service.h"
#include "commands/shifts/Shifts.h"
#include "commands/storage/Tags.h"
#include "emulator/till/Till.h"
#include "platform/Machine.h"

using namespace talvex;
using testing::ElementsAre;
using testing::StartsWith;

namespace {

constexpr const char* openShift = "E0 1E 00 00 00";
constexpr const char* closeShift = "41 1E 00 00 00";

struct Bridge : IBridgeEvents {
    std::vector<std::string> events;
    bool fails = false;

    bool IsSubscribed(const std::string&) override { return true; }
    void CommandFailed(const std::string&, int, const std::string&) override {}
    void CodeSent(const std::string&, const TimcDataOnline&) override {}
    void ReceiptClosed(const std::string&, int, const std::vector<TexKi>&) override {}
    void ShiftOpened(const std::string& number) override { note("opened " + number); }
    void ShiftClosed(const std::string& number) override { note("closed " + number); }
    void CashierNamed(const std::string& number, const std::string& name) override {
        note(name + " at " + number);
    }
    void note(const std::string& event) {
        events.push_back(event);
        if (fails) throw std::runtime_error("no bridge");
    }
};

class Shifts : public PrinterFixture {
  protected:
    Shifts() {
        setDeviceClock(std::chrono::seconds(0));
        printer.SetBridgeEvents(&bridge);
        service::Beep(printer);
        sent();
    }

    // As this computer's, but for the difference.
    void setDeviceClock(std::chrono::seconds difference) {
        const DateTime now = localNow().time;
        const auto day = std::chrono::year(now.year) / now.month / now.day;
        till.setClock(std::chrono::sys_days(day) + std::chrono::hours(now.hour) +
                      std::chrono::minutes(now.minute) + std::chrono::seconds(now.second) +
                      difference);
    }

    int mode() {
        printer.GetShortECRStatus();
        return printer.FECRMode;
    }

    emulator::Till till{device};
    Bridge bridge;
};

TEST_F(Shifts, OpenAndClose) {
    EXPECT_EQ(shifts::OpenSession(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(mode(), 2);
    EXPECT_THAT(till.setting(25, 1, 1), StartsWith("talvex 5."));
    EXPECT_EQ(shifts::OpenSession(printer), 0x73) << "already open";
    EXPECT_EQ(shifts::PrintReportWithCleaning(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(mode(), 4);
}

TEST_F(Shifts, FirmwareThatWantsAPasswordGetsItForTheDriversNameOnly) {
    till.setVersion("T3", 7283);
    till.set(2, 29, 1, "777");
    printer.ServicePassword = 777;
    EXPECT_EQ(shifts::OpenSession(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(device.executed("1E 09 03 00 00 19"), 1);
    EXPECT_EQ(device.executed(openShift), 1);
}

TEST_F(Shifts, OpenBySettingWhenTheyAreClosed) {
    EXPECT_EQ(shifts::SafeOpenSession(printer), 0);
    EXPECT_THAT(sent(), ElementsAre());
    printer.AutoOpenSession = true;
    till.printingTakes(3);
    EXPECT_EQ(shifts::SafeOpenSession(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(printer.ECRAdvancedMode, 0) << "has printed";
    EXPECT_EQ(shifts::SafeOpenSession(printer), 0);
    EXPECT_EQ(device.executed("E0"), 1);

    shifts::PrintReportWithCleaning(printer);
    device.answer("E0", "E0 37");
    EXPECT_EQ(shifts::SafeOpenSession(printer), 0) << "the first receipt does it";
    EXPECT_EQ(printer.ResultCode, 0);
}

TEST_F(Shifts, HostKeepsItsPasswordWhateverHappens) {
    printer.Set_Password(1);
    printer.FAutoSetTimeZone = 1, printer.FTimeZone = 2;
    EXPECT_EQ(shifts::OpenSession(printer), 0);
    EXPECT_EQ(device.executed(openShift), 1);
    EXPECT_EQ(printer.FPassw, 1);
    EXPECT_EQ(printer.FPassword, 1);
    EXPECT_NE(shifts::OpenSession(printer), 0);
    EXPECT_EQ(printer.FPassw, 1);
}

TEST_F(Shifts, ClockIsSetBeforeTheShiftOpens) {
    using namespace std::chrono_literals;
    printer.CorrectDateTimeOnOpenSession = true;
    setDeviceClock(-25h);
    EXPECT_EQ(shifts::OpenSession(printer), -51);
    EXPECT_EQ(printer.ResultCodeDescription,
              "Дата и время в ПК и ККТ расходятся более, чем на сутки");
    EXPECT_EQ(device.executed("E0"), 0);
    setDeviceClock(-10min);
    EXPECT_EQ(shifts::OpenSession(printer), 0) << printer.ResultCodeDescription;
    printer.GetECRStatus();
    const double difference = *toDate(localNow().time) - printer.FECRDate - printer.FECRTime;
    EXPECT_LT(std::abs(difference), 60.0 / 86400);
}

TEST_F(Shifts, CorrectionOfTheClockThatWasCutOffIsFinished) {
    printer.AutoOpenSession = true;
    printer.CorrectDateTimeOnOpenSession = true;
    printer.FWUpdateFFDParams = 1;
    device.misbehave("23", emulator::Fault::Deaf);
    EXPECT_EQ(shifts::OpenSession(printer), -1);
    EXPECT_EQ(mode(), 6) << "a date that nobody has confirmed";
    EXPECT_EQ(shifts::SafeOpenSession(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(mode(), 2);
}

TEST_F(Shifts, ClosingStaysDoneWhenThePaperEnds) {
    shifts::OpenSession(printer);
    till.runOutOfPaper();
    EXPECT_EQ(shifts::PrintReportWithCleaning(printer), 0);
    EXPECT_EQ(printer.ResultCode, 0);
    EXPECT_EQ(printer.ResultCodeDescription, "Ошибок нет");
    EXPECT_EQ(mode(), 4);
}

TEST_F(Shifts, ControlTapeIsPrintedBeforeTheReportThatWaitsForIt) {
    printer.RequestErrorDescription = false;
    device.answer("41", "41 D0");
    EXPECT_EQ(shifts::PrintReportWithCleaning(printer), 208);
    EXPECT_EQ(device.executed("A6"), 0);
    printer.PrintJournalBeforeZReport = true;
    device.answer("A6", "A6 00");
    sent();
    EXPECT_EQ(shifts::PrintReportWithCleaning(printer), 208) << "asked once more, and no more";
    EXPECT_THAT(sent(),
                ElementsAre(closeShift, "10 1E 00 00 00", "11 1E 00 00 00", "A6 1E 00 00 00 01 00",
                            "10 1E 00 00 00", closeShift, "10 1E 00 00 00"));
}

TEST_F(Shifts, BridgeHearsOfEachShiftAndCashierOnce) {
    bridge.fails = true;
    shifts::OpenSession(printer);
    shifts::PrintReportWithCleaning(printer);
    EXPECT_THAT(bridge.events, ElementsAre()) << "knows no such register";
    TEcrInfo info;
    EXPECT_TRUE(printer.FillEcrInfo(info));
    EXPECT_EQ(shifts::OpenSession(printer), 0);
    EXPECT_NE(shifts::OpenSession(printer), 0);
    device.answer("FF 0C", "FF 0C 00");
    printer.TagNumber = 1021, printer.TagType = 7, printer.TagValueStr = "Анна";
    EXPECT_EQ(storage::FNSendTag(printer), 0);
    EXPECT_EQ(shifts::PrintReportWithCleaning(printer), 0);
    EXPECT_THAT(bridge.events, ElementsAre("opened " + info.ecrSerial, "Анна at " + info.ecrSerial,
                                           "closed " + info.ecrSerial));
}

}  // namespace
