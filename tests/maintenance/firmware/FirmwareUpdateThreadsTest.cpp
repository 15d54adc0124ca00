// Whole updates, against a register that can be written both ways. Over USB the real dfu-util does
// it, on a bus of the test's own.

#include <fstream>

#include "commands/service/Service.h"
#include "commands/shifts/Shifts.h"
#include "commands/storage/Storage.h"
#include "foundation/DeviceValues.h"
#include "foundation/Folders.h"
#include "maintenance/firmware/UpdateFixture.h"
#include "platform/MachineLock.h"
#include "platform/Programs.h"

using namespace talvex;
using namespace std::chrono_literals;
using emulator::Fault;
using emulator::Form;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

using FirmwareUpdateThreads = UpdateFixture;

TEST_F(FirmwareUpdateThreads, OverUsbGivesTheRegisterBackAsItWas) {
    shifts::OpenSession(printer);
    till.setMoney(241, 150'050);
    printer.FWUpdateSaveCashCounter = true;
    memory.addScanner("1-3");
    memory.whenNew([&] {
        till.set(4, 1, 1, "");
        till.setMoney(241, 100'000);
    });
    ASSERT_EQ(start(), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(firmware::GetUpdateFirmwareStatus(printer), 1);
    EXPECT_EQ(service::Beep(printer), -48);
    printer.UpdateFirmwareMethod = Serial;
    EXPECT_EQ(start(), -48);

    EXPECT_EQ(finish(), success);
    EXPECT_EQ(memory.image(), newFirmware);
    EXPECT_TRUE(memory.written("1-3").empty());
    EXPECT_EQ(till.setting(4, 1, 1), "Чай у дома");
    EXPECT_EQ(till.money(241), 150'050);
    EXPECT_EQ(device.executed("50 1E 00 00 00 82 C3 00 00 00"), 1);
    EXPECT_THAT(till.tape(),
                AllOf(HasSubstr("НЕ ОТКЛЮЧАЙТЕ ПИТАНИЕ"), HasSubstr("ТЕКУЩАЯ ВЕРСИЯ: 01.02.2023")));
    EXPECT_EQ(service::Beep(printer), 0) << printer.ResultCodeDescription;
    EXPECT_TRUE(printer.PluginsEnabled);
    EXPECT_FALSE(printer.OFDExchangeSuspended);
}

struct UsbCase {
    const char* name;
    const char* habit;
    int number;
    const char* outcome;
    bool isWritten;
};

class FirmwareUsbThreads : public FirmwareUpdateThreads,
                           public testing::WithParamInterface<UsbCase> {};

TEST_P(FirmwareUsbThreads, StatusSaysWhatTheRegisterHas) {
    const UsbCase& usb = GetParam();
    memory.usb(usb.habit, usb.number);
    EXPECT_THAT(update(), StartsWith(usb.outcome));
    EXPECT_EQ(memory.image() == newFirmware, usb.isWritten);
}

INSTANTIATE_TEST_SUITE_P(
    , FirmwareUsbThreads,
    testing::Values(
        UsbCase{"Refused", "refuses", 7, "2 Ошибка обновления: DFU util error: 0", false},
        UsbCase{"RestartsAtOnce", "vanishes", 1, success, true},
        UsbCase{"BreaksOffTwice", "breaks", 2, success, true},
        UsbCase{"BreaksOffAlways", "breaks", 3, "2 Ошибка обновления: DFU util error: 74", false},
        UsbCase{"Hangs", "hangs", 1, "2 Ошибка обновления: DFU util error: 137", false}),
    [](const auto& info) { return std::string(info.param.name); });

TEST_F(FirmwareUpdateThreads, WritesIntoNoDeviceButTheRegister) {
    memory.addScanner("1-3");
    memory.unplugUsb();
    EXPECT_THAT(update(), StartsWith("2 Ошибка обновления: DFU util error: 74 "));
    EXPECT_TRUE(memory.written("1-3").empty());
}

TEST_F(FirmwareUpdateThreads, GivesUpWhenAnotherProgramNeverEndsItsOwn) {
    MachineLock other(std::nullopt, "FirmwareUpdate");
    ASSERT_TRUE(other.tryLock());
    updater->Pauses.OtherUpdate = 200ms;
    EXPECT_EQ(update(), "2 Ошибка обновления: Другая программа не заканчивает обновление прошивки");
    EXPECT_EQ(ordersToSwitch(), 0);
    EXPECT_EQ(service::Beep(printer), 0) << printer.ResultCodeDescription;
}

TEST_F(FirmwareUpdateThreads, RefusesFilesThatCannotBeWhole) {
    std::filesystem::remove(file);
    EXPECT_EQ(start(), -40);
    writeFile({});
    EXPECT_EQ(start(), -8);
    EXPECT_EQ(printer.ResultCodeDescription, "Файл прошивки поврежден");

    writeFile(newFirmware);
    ASSERT_EQ(runProgram({"dfu-suffix", "-a", file.string()}).exitCode, 0);
    Bytes withSuffix = readFile(file);
    ASSERT_EQ(withSuffix.size(), newFirmware.size() + 16);
    EXPECT_EQ(update(), success);
    withSuffix[100] ^= 1;
    writeFile(withSuffix);
    EXPECT_EQ(start(), -8);
}

TEST_F(FirmwareUpdateThreads, NothingIsWrittenWhenTheTablesCannotBeSaved) {
    device.answer("1F 1E 00 00 00 04", "1F 4F");
    EXPECT_EQ(update(), "2 Ошибка обновления: 79, Неверный пароль");
    EXPECT_EQ(ordersToSwitch(), 0);
}

TEST_F(FirmwareUpdateThreads, FileThatGrowsMeanwhileIsNeverWritten) {
    for (const Method method : {Usb, Serial}) {
        writeFile(newFirmware);
        connectBy(method);
        device.onPiece([&, isGrown = false](const std::string& piece) mutable {
            if (!std::exchange(isGrown, piece.starts_with("H 02 06 2D")))
                return;  // the tables are being saved
            std::ofstream(file, std::ios::app) << "more";
        });
        EXPECT_EQ(update(), "2 Ошибка обновления: Файл прошивки поврежден");
        EXPECT_EQ(ordersToSwitch(), 0);
        EXPECT_EQ(device.executed("FE 04"), 0) << "the SD card is formatted";
    }
}

TEST_F(FirmwareUpdateThreads, StorageThatFailsDuringTheFormatCostsNoCash) {
    printer.FWUpdateSaveCashCounter = true;
    till.setMoney(241, 150'050);
    printer.FCommandTimeout = 3000;
    device.misbehave("FE 04", Fault::Late, 1000);
    ASSERT_EQ(start(), 0) << printer.ResultCodeDescription;
    while (updater->IsRunning() && device.executed("FE 04") == 0) std::this_thread::sleep_for(1ms);
    device.answer("FF 01", "FF 01 03");
    EXPECT_THAT(finish(), StartsWith("2 Ошибка обновления: 3, "));
    EXPECT_EQ(ordersToSwitch(), 0);
}

struct StateCase {
    const char* name;
    int mode, submode;
    const char* storage;  // its answer to the question for its state
    bool isUpdated;
};

class FirmwareStateThreads : public FirmwareUpdateThreads,
                             public testing::WithParamInterface<StateCase> {
  protected:
    FirmwareStateThreads() {
        showState(GetParam().mode, GetParam().submode);
        if (GetParam().storage) device.answer("FF 01", GetParam().storage);
    }
};

TEST_P(FirmwareStateThreads, OnlyWorkUnderWayPutsItOff) {
    const bool isUpdated = GetParam().isUpdated;
    printer.FWUpdateSaveCashCounter = true;
    till.setMoney(241, 150'050);
    start();
    finish();
    EXPECT_EQ(ordersToSwitch(), 0) << "the cash could not be paid in again";

    till.setMoney(241, 0);
    EXPECT_EQ(start() == 0 && finish() == success, isUpdated) << finish();
    EXPECT_EQ(memory.image() == newFirmware, isUpdated);
    EXPECT_EQ(device.executed("FE 04"), isUpdated);
}

INSTANTIATE_TEST_SUITE_P(
    , FirmwareStateThreads,
    testing::Values(StateCase{"NoPaper", mode::ShiftClosed, submode::PaperMissing, nullptr, true},
                    StateCase{"StorageRefuses", mode::ShiftClosed, 0, "FF 01 03", true},
                    StateCase{"AwaitsDate", mode::DateAwaited, 0, nullptr, true},
                    StateCase{"MayBeReset", 9, 0, nullptr, true},
                    StateCase{"PrintLostPaper", mode::ShiftOpen, submode::PaperRanOut, nullptr},
                    StateCase{"ReportLacksPaper", mode::FullReport, submode::PaperMissing, nullptr},
                    StateCase{"Dump", mode::DataOutput, 0, nullptr},
                    StateCase{"TestRun", mode::TestRun, 0, nullptr},
                    StateCase{"StorageNotAsked", mode::ShiftOpen, 0, "FF 01 50"}),
    [](const auto& info) { return std::string(info.param.name); });

// A description names the files, and the folder is spelled so.
TEST_F(FirmwareUpdateThreads, WritesSeveralFilesInOneRun) {
    const Path parts = folder.path() / "comlex", description = folder.path() / "all.cpx";
    std::filesystem::create_directory(parts);
    replaceFile(parts / "loader.bin", Bytes(200, 1));
    replaceFile(parts / "app.bin", newFirmware);
    const auto describe = [&](const std::string& last) {
        replaceFile(description, bytesOf("[main]\nfilescount=2\n[file1]\nname=loader.bin\n"
                                         "[file2]\nsavetables=1\nname=" +
                                         last));
        printer.FileName = description.string();
    };
    for (const char* bad : {"../upd_app.bin", "all.cpx", ""}) {
        describe(bad);
        EXPECT_EQ(start(), -8) << bad;
    }
    replaceFile(parts / "large.bin", {});
    std::filesystem::resize_file(parts / "large.bin", 33 << 20);
    replaceFile(description, bytesOf("[main]\nfilescount=2\n[file1]\nname=large.bin\n"
                                     "[file2]\nname=large.bin\n"));
    EXPECT_EQ(start(), -8) << "more than a register holds";
    describe("missing.bin");
    EXPECT_EQ(start(), -40);
    EXPECT_EQ(ordersToSwitch(), 0);

    std::vector<std::size_t> written;
    memory.whenNew([&] { written.push_back(memory.image().size()); });
    describe("app.bin");
    EXPECT_EQ(update(), success);
    EXPECT_THAT(written, ElementsAre(200, newFirmware.size()));
}

TEST_F(FirmwareUpdateThreads, KeepsEveryCopyOfTheTables) {
    std::filesystem::create_directories(GetBackupTablesPath());
    const Path copy = GetBackupTablesPath() / "0000000012345678.csv";
    replaceFile(copy, bytesOf("from an update that broke off"), Access::Everyone);
    EXPECT_EQ(update(), success);
    std::vector<std::string> kept;
    for (const auto& entry : std::filesystem::directory_iterator(GetBackupTablesPath())) {
        if (entry.path() != copy) kept.emplace_back(charactersOf(readFile(entry.path())));
    }
    EXPECT_THAT(kept, ElementsAre("from an update that broke off"));
    EXPECT_EQ(std::filesystem::status(copy).permissions(), std::filesystem::perms(0600));
}

class LeftInLoaderThreads : public FirmwareUpdateThreads {
  protected:
    LeftInLoaderThreads() {
        connectBy(Serial);
        printer.FWUpdateSearchTimeout = 300;
        memory.whenNew([&] { till.set(4, 1, 1, ""); });
        EXPECT_EQ(start(), 0) << printer.ResultCodeDescription;
        while (memory.isWhole()) std::this_thread::sleep_for(1ms);
        device.pullOut(port);
        EXPECT_THAT(finish(), StartsWith("2 "));
        device.plugIn(port);
        ++newFirmware[0];
        writeFile(newFirmware);
    }
};

TEST_F(LeftInLoaderThreads, IsWrittenAndGetsItsTablesBack) {
    EXPECT_EQ(update(), success);
    EXPECT_EQ(memory.image(), newFirmware);
    EXPECT_EQ(till.setting(4, 1, 1), "Чай у дома");
    EXPECT_EQ(service::Beep(printer), 0) << printer.ResultCodeDescription;
}

TEST_F(LeftInLoaderThreads, GetsNoTablesOfAnother) {
    memory.whenNew([&] { till.set(18, 1, 1, "0000000087654321"); });
    EXPECT_EQ(update(), success);
    EXPECT_EQ(device.executed("1E"), 0);
}

class FirmwareFormatThreads : public FirmwareUpdateThreads {
  protected:
    FirmwareFormatThreads() {
        till.set(17, 1, 17, "2");
        till.set(18, 1, 21, "0");
        printer.FWUpdateFFDParams = 1;
        printer.FWUpdateFFDWaitInterval = 1;
    }
};

TEST_F(FirmwareFormatThreads, IsChangedOnceTheOperatorHasEverything) {
    till.keepSending();
    EXPECT_EQ(update(), success);
    EXPECT_EQ(till.setting(17, 1, 17), "4");
    EXPECT_EQ(till.documents().back().form, Form::Reregistration);
}

TEST_F(FirmwareFormatThreads, StaysWhenTheWaitIsStopped) {
    storage::FNBuildCalculationStateReport(printer);  // nobody sends it
    ASSERT_EQ(start(), 0);
    while (device.executed("FF 39") < 2) std::this_thread::sleep_for(5ms);
    firmware::CancelFirmwareUpdate(printer);
    EXPECT_EQ(finish(), "2 Ошибка обновления: Update aborted (новая прошивка записана)");
    EXPECT_EQ(till.setting(17, 1, 17), "2");
}

class FirmwareMethodsThreads : public FirmwareUpdateThreads,
                               public testing::WithParamInterface<Method> {};

TEST_P(FirmwareMethodsThreads, BringRegistersBackThatHaveLostTheirMemory) {
    connectBy(Serial);
    printer.UpdateFirmwareMethod = GetParam();
    till.set(2, 30, 1, "777");  // the shop's own password
    printer.SysAdminPassword = 777;
    printer.Set_Password(777);
    memory.whenNew([&] { till.loseMemory(120); });
    EXPECT_EQ(update(), success);
    EXPECT_EQ(memory.image(), newFirmware);
    EXPECT_EQ(till.setting(4, 1, 1), "Чай у дома");
    EXPECT_EQ(printer.GetECRStatus(), 0) << printer.ResultCodeDescription;
    EXPECT_TRUE(printer.PointPosition) << "sums have kopecks";

    std::vector<std::string> clock;
    for (const std::string& command : sent())
        if (command.starts_with("16") || command.starts_with("2")) clock.push_back(command);
    const auto reset = std::find(clock.begin(), clock.end(), "16");
    ASSERT_GE(clock.end() - reset, 5);
    EXPECT_THAT(reset[1], StartsWith("22 09 03 00 00")) << "refused";
    EXPECT_EQ(reset[2].substr(15), reset[3].substr(15)) << "one date";
    EXPECT_THAT(reset[3], StartsWith("23 1E 00 00 00"));
    EXPECT_THAT(reset[4], StartsWith("21 1E 00 00 00"));
}

TEST_P(FirmwareMethodsThreads, GiveTheHostItsSpeedBack) {
    connectBy(Serial);
    printer.UpdateFirmwareMethod = GetParam();
    printer.FWUpdateSaveTables = false;
    memory.whenNew([&] { device.setSpeed(4800); });
    EXPECT_EQ(update(), success);
    EXPECT_EQ(service::Beep(printer), 0) << printer.ResultCodeDescription;
}

// What can happen at each step of an update, one after another in the same shop.
class FirmwareAccidentsThreads : public FirmwareMethodsThreads {
  protected:
    FirmwareAccidentsThreads() {
        connectBy(Serial);
        printer.UpdateFirmwareMethod = GetParam();
        printer.FWUpdateSearchTimeout = 300;
        till.set(1, 1, 1, "7");
    }

    void run(const std::string& accident) {
        SCOPED_TRACE(accident);
        const Bytes before = memory.image();
        till.set(4, 1, 1, "Чай у дома");
        ++newFirmware[0];
        writeFile(newFirmware);
        const int code = start();
        const std::string outcome = finish();
        const bool saysNew = code == 0 && (outcome == success ||
                                           outcome.find("новая прошивка") != std::string::npos);
        SCOPED_TRACE(outcome);
        ASSERT_TRUE(memory.isWhole());
        EXPECT_EQ(memory.image(), saysNew ? newFirmware : before);
        printer.Disconnect();
        EXPECT_EQ(service::Beep(printer), 0) << printer.ResultCodeDescription;
        EXPECT_EQ(till.setting(1, 1, 1) + till.setting(4, 1, 1), "7Чай у дома");
    }
};

TEST_P(FirmwareAccidentsThreads, LostCommandsAndAnswers) {
    memory.whenNew([&] { till.set(4, 1, 1, ""); });
    constexpr std::pair<const char*, Fault> accidents[] = {
        {"F7", Fault::Deaf},          {"1F", Fault::LoseAnswer}, {"2D", Fault::Damage},
        {"14", Fault::Deaf},          {"14", Fault::LoseAnswer}, {"FE ED", Fault::Deaf},
        {"FE ED", Fault::LoseAnswer}, {"FE F3", Fault::Deaf},    {"FE F3", Fault::LoseAnswer},
        {"1E", Fault::Deaf},          {"1E", Fault::LoseAnswer},
    };
    for (const auto& [command, fault] : accidents) {
        device.misbehave(command, fault);
        run(std::string(command) + (fault == Fault::Deaf ? " lost" : " unanswered"));
    }
}

TEST_P(FirmwareAccidentsThreads, StopsAtAnyTime) {
    memory.whenNew([&] { till.set(4, 1, 1, ""); });
    for (const char* command :
         {"F7", "11", "2F", "2D", "14", "FE 04", "FE ED", "FE F3", "1E", "29"}) {
        const int before = device.executed(command);
        std::jthread stopper([&](const std::stop_token& stop) {
            while (!stop.stop_requested() && device.executed(command) == before)
                std::this_thread::sleep_for(1ms);
            const std::lock_guard call(printer.CallLock());
            updater->Stop();
        });
        run(std::string("stopped at ") + command);
    }
}

INSTANTIATE_TEST_SUITE_P(, FirmwareAccidentsThreads, testing::Values(Usb, Serial),
                         [](const auto& info) { return info.param == Usb ? "Usb" : "Serial"; });

INSTANTIATE_TEST_SUITE_P(, FirmwareMethodsThreads, testing::Values(Usb, Serial),
                         [](const auto& info) { return info.param == Usb ? "Usb" : "Serial"; });

}  // namespace
