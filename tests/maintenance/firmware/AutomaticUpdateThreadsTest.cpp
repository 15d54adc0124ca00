// The register's firmware is kept new beside the daily work, and never at its cost.

#include <fcntl.h>
#include <fmt/format.h>
#include <sys/mount.h>
#include <sys/socket.h>
#include <sys/wait.h>

#include "commands/sales/Sales.h"
#include "commands/service/Service.h"
#include "commands/shifts/Shifts.h"
#include "commands/storage/Storage.h"
#include "emulator/HttpsServer.h"
#include "foundation/DeviceValues.h"
#include "foundation/StorageRoot.h"
#include "maintenance/firmware/FirmwareUpdatePlugin.h"
#include "maintenance/firmware/UpdateFixture.h"
#include "maintenance/firmware/UpdateNotes.h"
#include "platform/SerialLine.h"

using namespace talvex;
using namespace std::chrono_literals;

namespace {

class AutomaticUpdateThreads : public UpdateFixture {
  protected:
    AutomaticUpdateThreads() {
        params = {.Enabled = true,
                  .PollInterval = 0,
                  .LocalPath = folder.path() / "new",
                  .FWUpdateSource = updatesource::LocalFolder};
        printer.FWUpdPrintStatus = false;
        till.set(23, 1, 11, "1234");  // keys
        memory.whenNew([&] { till.setFirmwareDate("0E 03 17"); });
    }

    void begin() {
        params.Save();
        auto own = std::make_unique<TFirmwareUpdatePlugin>(printer);
        plugin = own.get();
        plugin->Service().PollUnit = 5ms;
        printer.Plugins().Add(std::move(own));
        call([&] { return printer.GetShortECRStatus(); });
    }

    // Its folder is a day newer than what the register will say of it.
    void offer(bool isCritical = false, const char* name = "upd_app.bin") {
        const Path place = folder.path() / "new" / "20230315";
        createFolder(place, Access::OwnerOnly);
        if (isCritical) replaceFile(place / "critical.ini", {});
        replaceFile(place / name, newFirmware);
    }
    void awaitOffer() {
        while (!plugin->Service().Update()) std::this_thread::sleep_for(1ms);
    }

    // As a member of the automation object does it.
    void call(const std::function<int()>& work) {
        const std::lock_guard guard(printer.CallLock());
        EXPECT_EQ(work(), 0) << printer.ResultCodeDescription;
        const std::string text = printer.ResultCodeDescription;
        printer.Plugins().CallEnded();
        EXPECT_EQ(printer.ResultCodeDescription, text);
    }
    void sellItem() {
        printer.Price = {10'000};
        printer.Quantity = 1;
        call([&] { return sales::Sale(printer); });
    }
    void closeReceipt() {
        printer.Summ1 = {1'000'000};
        call([&] { return sales::CloseCheck(printer); });
    }
    // And whether an update has begun then.
    bool closeShift() {
        call([&] { return shifts::PrintReportWithCleaning(printer); });
        const bool begins = updater->IsRunning();
        finish();
        return begins;
    }
    void openShift() {
        call([&] { return shifts::OpenSession(printer); });
    }

    TFirmwareUpdateParams params;
    TFirmwareUpdatePlugin* plugin = nullptr;
};

TEST_F(AutomaticUpdateThreads, WaitsForTheEndOfTheShiftAndHappensOnce) {
    offer();
    begin();
    awaitOffer();
    openShift();
    sellItem();
    closeReceipt();
    EXPECT_FALSE(updater->IsRunning());
    till.printingTakes(3);
    EXPECT_TRUE(closeShift());
    till.printingTakes(0);
    EXPECT_EQ(finish(), success);
    EXPECT_EQ(memory.image(), newFirmware);

    openShift();
    std::this_thread::sleep_for(50ms);
    EXPECT_FALSE(closeShift()) << "the folder's date is still newer";
}

TEST_F(AutomaticUpdateThreads, WaitsForTheHostThatHasPutItOff) {
    const auto resume = [&] {
        call([&] { return printer.UpdateFirmwareSuspended = false, 0; });
        return updater->IsRunning();
    };
    offer();
    begin();
    awaitOffer();
    openShift();
    printer.UpdateFirmwareSuspended = true;
    EXPECT_FALSE(closeShift());
    openShift();
    EXPECT_FALSE(resume()) << "the shop has opened again";
    printer.UpdateFirmwareSuspended = true;
    EXPECT_FALSE(closeShift());
    EXPECT_TRUE(resume());
    EXPECT_EQ(finish(), success);
    EXPECT_EQ(memory.image(), newFirmware);
}

TEST_F(AutomaticUpdateThreads, CriticalOneWaitsForTheReceipt) {
    begin();
    openShift();
    sellItem();
    offer(true);
    awaitOffer();
    sellItem();
    EXPECT_FALSE(updater->IsRunning());
    closeReceipt();
    EXPECT_TRUE(updater->IsRunning());
    EXPECT_EQ(finish(), success);
    EXPECT_EQ(memory.image(), newFirmware);
}

// Which the register's mode does not show.
TEST_F(AutomaticUpdateThreads, CriticalOneWaitsForADocumentOfSeveralCalls) {
    begin();
    openShift();
    call([&] { return sales::FNBeginCorrectionReceipt(printer); });
    offer(true);
    awaitOffer();
    call([&] { return service::Beep(printer); });
    EXPECT_FALSE(updater->IsRunning());
    call([&] { return storage::FNCancelDocument(printer); });
    EXPECT_TRUE(updater->IsRunning());
    EXPECT_EQ(finish(), success);
}

TEST_F(AutomaticUpdateThreads, CriticalOneWaitsUntilTheDateIsConfirmed) {
    begin();
    offer(true);
    awaitOffer();
    printer.FECRDate = 45'000;
    call([&] { return shifts::SetDate(printer); });
    EXPECT_FALSE(updater->IsRunning());
    call([&] { return shifts::ConfirmDate(printer); });
    EXPECT_TRUE(updater->IsRunning());
    EXPECT_EQ(finish(), success);
}

TEST_F(AutomaticUpdateThreads, CriticalOneWaitsForPaperOnlyToPayTheCashIn) {
    printer.FWUpdateSaveCashCounter = true;
    showState(mode::ShiftClosed, submode::PaperMissing);
    begin();
    offer(true);
    awaitOffer();
    call([&] { return service::Beep(printer); });
    EXPECT_FALSE(updater->IsRunning());
    printer.FWUpdateSaveCashCounter = false;
    call([&] { return service::Beep(printer); });
    EXPECT_TRUE(updater->IsRunning());
    EXPECT_EQ(finish(), success);
}

TEST_F(AutomaticUpdateThreads, FailedOneIsTriedAgainInTheEvening) {
    offer(true);
    begin();
    awaitOffer();
    call([&] { return service::Beep(printer); });
    firmware::CancelFirmwareUpdate(printer);
    EXPECT_EQ(finish(), "2 Ошибка обновления: Update aborted");
    openShift();
    awaitOffer();
    sellItem();
    closeReceipt();
    EXPECT_FALSE(updater->IsRunning());
    EXPECT_TRUE(closeShift());
    EXPECT_EQ(memory.image(), newFirmware);
}

TEST_F(AutomaticUpdateThreads, AnotherRegisterGetsItsOwnFirmware) {
    offer();
    begin();
    awaitOffer();
    openShift();
    till.set(23, 1, 11, " - ");
    EXPECT_FALSE(closeShift());
    ++newFirmware[0];
    offer(false, "upd_app_for_old_frs.bin");
    openShift();
    awaitOffer();
    EXPECT_TRUE(closeShift());
    EXPECT_EQ(memory.image(), newFirmware);
}

// Two programs may disagree for ever about what is newest, and a server may stamp each copy.
TEST_F(AutomaticUpdateThreads, OneADayIsEnough) {
    offer(true);
    begin();
    awaitOffer();
    call([&] { return service::Beep(printer); });
    EXPECT_EQ(finish(), success);
    for (int i = 0; i < 3; ++i) {
        ++newFirmware[0];
        offer(true);
        call([&] { return service::Beep(printer); });
        std::this_thread::sleep_for(100ms);
        call([&] { return service::Beep(printer); });
        EXPECT_FALSE(updater->IsRunning());
    }
    openShift();
    EXPECT_FALSE(closeShift());
}

TEST_F(AutomaticUpdateThreads, HalfAFileIsNeverWritten) {
    const Bytes whole = newFirmware;
    params.PollInterval = 1'000'000;
    offer();
    begin();
    awaitOffer();
    newFirmware.resize(100);
    offer();
    openShift();
    EXPECT_TRUE(closeShift()) << "of what was found";
    EXPECT_EQ(memory.image(), whole);
}

// A network folder whose server has gone: every look at it waits for ever.
class DeadFolder {
  public:
    explicit DeadFolder(const Path& path)
        : path_(path), server_(open("/dev/fuse", O_RDWR | O_CLOEXEC)) {
        std::filesystem::create_directories(path);
        const std::string options =
            fmt::format("fd={},rootmode=40000,user_id=0,group_id=0", server_.get());
        isThere_ = mount("dead", path.c_str(), "fuse", 0, options.c_str()) == 0;
    }
    ~DeadFolder() {
        if (isThere_) umount2(path_.c_str(), MNT_DETACH);
    }
    bool isThere() const { return isThere_; }

  private:
    Path path_;
    Descriptor server_;  // nobody reads what it is asked
    bool isThere_ = false;
};

TEST_F(AutomaticUpdateThreads, DeadFolderHoldsNobodyUp) {
    const DeadFolder dead(params.LocalPath);
    if (!dead.isThere()) GTEST_SKIP() << "only root can mount";
    begin();
    std::this_thread::sleep_for(50ms);
    const auto start = std::chrono::steady_clock::now();
    openShift();
    sellItem();
    closeReceipt();
    closeShift();
    firmware::SetFWUpdateEnabled(printer, false);
    plugin->Disconnect();
    EXPECT_LT(std::chrono::steady_clock::now() - start, 2s);
}

// Whatever the source, a server that accepts and stays silent holds nobody up.
TEST_F(AutomaticUpdateThreads, SilentServersHoldNobodyUp) {
    int port = 0;
    const Descriptor silent(emulator::listenLocally(port));
    changeSettings(SettingsRoot::User, [&](SettingsKey& root) {
        auto& keys = root.make("SOFTWARE\\Veltaria\\Talvex\\Keys").values;
        keys["UpdateServiceKey"] = keys["UpdateServiceVector"] = Bytes(16, 1);
    });
    params.ServerUrl = "http://127.0.0.1:" + std::to_string(port) + "/";
    params.LocalQuomServerPort = port;
    begin();
    for (const int source : {updatesource::Server, updatesource::LocalQuom}) {
        params.FWUpdateSource = source;
        params.Save();
        plugin->LoadParams();
        openShift();
        std::this_thread::sleep_for(100ms);
        const auto start = std::chrono::steady_clock::now();
        closeShift();
        plugin->Disconnect();
        EXPECT_LT(std::chrono::steady_clock::now() - start, 1s);
    }
}

// The threads that last as long as their program would be leaks to the thread sanitizer.
class SearchUntilTheEnd : public AutomaticUpdateThreads {};

std::function<bool()> isOver;

// OpenSSL is taken down by an exit handler, which is older than the driver's like this one.
TEST_F(SearchUntilTheEnd, IsOverBeforeTheLibrariesGo) {
    const auto leave = [this] {
        int port = 0;
        const Descriptor silent(emulator::listenLocally(port));
        params.FWUpdateSource = updatesource::Server;
        params.ServerUrl = "http://127.0.0.1:" + std::to_string(port) + "/";
        std::atexit([] { _exit(isOver() ? 0 : 1); });
        const auto leaveWhileAsking = [&](const std::function<void()>& first) {
            TUpdateService service;
            service.Start(params, {});
            const int asked = accept(silent.get(), nullptr, nullptr);
            char heard[1000];
            recv(asked, heard, sizeof heard, 0);
            first();
            isOver = [&, start = std::chrono::steady_clock::now()] {
                ssize_t count = 1;
                while (count > 0) count = recv(asked, heard, sizeof heard, MSG_DONTWAIT);
                return count == 0 && std::chrono::steady_clock::now() - start < 500ms;
            };
            std::exit(2);
        };
        leaveWhileAsking([&] {
            std::this_thread::sleep_for(100ms);  // until it only waits
            const int child = fork();
            if (child == 0) alarm(10), leaveWhileAsking([] {});
            int status = -1;
            if (waitpid(child, &status, 0) != child || status != 0) _exit(3);
        });
    };
    testing::GTEST_FLAG(death_test_style) = "threadsafe";
    EXPECT_EXIT(leave(), testing::ExitedWithCode(0), "");
}

// Updates by hand, in a shop that sells from two places. Whatever happens, the register has one
// whole firmware, the text says which, and its tables are back at the latest when the shift was
// closed.
class ShopThreads : public AutomaticUpdateThreads, public testing::WithParamInterface<Method> {
  protected:
    ShopThreads() {
        connectBy(Serial);
        printer.UpdateFirmwareMethod = GetParam();
        updater->Pauses.XModemByte = 200ms;
        printer.FWUpdateSearchTimeout = 300;
        params.Enabled = false;
        for (const auto& [table, value] : settings) till.set(table, 1, 1, value);
        // As it leaves the factory.
        memory.whenNew([this] {
            till.setFirmwareDate("0E 03 17");
            for (const auto& [table, value] : settings) till.set(table, 1, 1, "0");
        });
        begin();
    }

    void expectTables() {
        for (const auto& [table, value] : settings) EXPECT_EQ(till.setting(table, 1, 1), value);
    }
    bool hasOldFirmware() const { return memory.isWhole() && memory.image() == Bytes{0x0D}; }

    // The rates of the taxes cannot be written while the shift is open.
    static inline const std::map<int, std::string> settings = {
        {1, "7"}, {4, "Чай у дома"}, {6, "500"}};
};

TEST_P(ShopThreads, IsNotUpdatedInsideAReceipt) {
    openShift();
    sellItem();
    EXPECT_EQ(start(), -8);
    EXPECT_EQ(printer.ResultCodeDescription,
              "ККТ занята, прошивка не обновляется: Открытый документ: продажа");
    closeReceipt();

    TFiscalPrinter other;
    other.ConnectionType = 6;
    other.ConnectionParams() = printer.ConnectionParams();
    other.Set_Password(1);
    other.Price = {10'000};
    other.Quantity = 1;
    std::vector moments = {"2D"};                       // the tables are being saved
    if (GetParam() == Usb) moments.push_back("FE 04");  // the SD card is being formatted
    printer.FCommandTimeout = 3000;
    device.misbehave("FE 04", emulator::Fault::Late, 1000);
    for (const char* moment : moments) {
        SCOPED_TRACE(moment);
        const int before = device.executed(moment);
        std::jthread seller([&] {
            while (device.executed(moment) == before) std::this_thread::sleep_for(1ms);
            EXPECT_EQ(sales::Sale(other), 0) << other.ResultCodeDescription;
        });
        EXPECT_EQ(update(),
                  "2 Ошибка обновления: ККТ занята, прошивка не обновляется: Открытый документ: "
                  "продажа");
        seller.join();
        EXPECT_EQ(ordersToSwitch(), 0);
        EXPECT_TRUE(hasOldFirmware());
        EXPECT_FALSE(TUpdateNotes::IsAnythingOwed());
        other.Summ1 = {1'000'000};
        EXPECT_EQ(sales::CloseCheck(other), 0) << other.ResultCodeDescription;
        expectTables();
    }
}

TEST_P(ShopThreads, GetsWhatItRefusesWhenTheShiftIsClosed) {
    openShift();
    for (int i = 0; i < 2;
         ++i) {  // the second one must not take the factory's rates for the shop's
        EXPECT_EQ(update(),
                  "2 Ошибка обновления: ККТ не приняла настройки 6.1.1. Они будут записаны после "
                  "закрытия смены (новая прошивка записана)");
        EXPECT_EQ(memory.image(), newFirmware);
        EXPECT_EQ(till.setting(4, 1, 1), "Чай у дома");
        EXPECT_EQ(till.setting(6, 1, 1), "0");
    }
    call([&] { return shifts::PrintReportWithCleaning(printer); });
    expectTables();
}

TEST_P(ShopThreads, GivesUpWhatIsRefusedForGood) {
    constexpr const char *write = "1E 1E 00 00 00 01 01 00 01", *describe = "2E 1E 00 00 00 01 01";
    for (const auto& [command, answer] :
         {std::pair(write, "1E 33"), {write, "1E 7E"}, {describe, "2E 5D"}}) {
        SCOPED_TRACE(answer);
        till.set(1, 1, 1, "7");
        memory.whenNew([&] {
            for (const auto& [table, value] : settings) till.set(table, 1, 1, "0");
            device.answer(command, answer);
        });
        EXPECT_EQ(update(),
                  std::string(success) +
                      ". Прошивка ККТ не принимает настройки 1.1.1, они не восстановлены");
        EXPECT_EQ(till.setting(4, 1, 1), "Чай у дома");
        device.answer(command, answer, 0);
        till.set(1, 1, 1, "8");
        memory.whenNew([&] { till.set(1, 1, 1, "0"); });
        EXPECT_EQ(update(), success);
        EXPECT_EQ(till.setting(1, 1, 1), "8") << "what the shop has chosen instead";
    }
}

TEST_P(ShopThreads, GivesNothingUpBeforeTheShiftIsClosed) {
    openShift();
    device.answer("1E 1E 00 00 00 01", "1E 33");
    EXPECT_THAT(update(), testing::HasSubstr("ККТ не приняла настройки 1.1.1, 6.1.1. Они будут"));
    // As a host knows the field that has not been told of the update.
    printer.AddCachedFieldStruct(
        {.TableNumber = 6, .FieldNumber = 1, .FieldSize = 4, .MaxValue = 9999});
    device.answer("1F 1E 00 00 00 06 01 00 01", "1F 00 00 00 00 00", 1);
    closeShift();
    EXPECT_EQ(till.setting(6, 1, 1), "500");
    EXPECT_FALSE(TUpdateNotes::IsAnythingOwed());
}

TEST_P(ShopThreads, GivesNothingUpThatMayBeTakenLater) {
    for (const char* passing : {"1E 50", "1E 6B", "1E 72", "1E 4F", "1E 74"}) {
        device.answer("1E 1E 00 00 00 01", passing);
        EXPECT_THAT(update(), testing::HasSubstr("ККТ не приняла настройки 1.1.1. Они будут"))
            << passing;
    }
    // A value may need another one that comes behind it.
    device.answer("1E 1E 00 00 00 01", "1E 33", printer.ConnectionParams().CommandRetryCount);
    EXPECT_EQ(update(), success);
    expectTables();
}

TEST_P(ShopThreads, GivesNothingUpBetweenTheFilesOfAPackage) {
    const Path parts = folder.path() / "comlex", description = folder.path() / "all.cpx";
    std::filesystem::create_directory(parts);
    replaceFile(parts / "between.bin", Bytes(200, 1));
    replaceFile(parts / "app.bin", newFirmware);
    replaceFile(description, bytesOf("[main]\nfilescount=2\n[file1]\nname=between.bin\n"
                                     "[file2]\nname=app.bin\n"));
    printer.FileName = description.string();
    memory.whenNew([&] {
        for (const auto& [table, value] : settings) till.set(table, 1, 1, "0");
        device.answer("1E", "1E 33");
        device.answer("1F 1E 00 00 00 07", "1F 50");  // the package breaks off
    });
    EXPECT_THAT(update(), testing::StartsWith("2 "));
    openShift();
    closeShift();

    device.answer("1F 1E 00 00 00 07", "", 0);
    memory.whenNew([&] {
        if (memory.image() != newFirmware) return;
        device.answer("1E", "", 0);
        device.answer("1E 1E 00 00 00 01", "1E 33");
    });
    EXPECT_THAT(update(), testing::EndsWith(" настройки 1.1.1, они не восстановлены"));
    EXPECT_EQ(till.setting(4, 1, 1), "Чай у дома");
}

TEST_P(ShopThreads, KeepsWhatItSetsBehindAFailedUpdate) {
    const auto expectNothingTakenBack = [&](const std::string& text) {
        EXPECT_THAT(update(), testing::StartsWith("2 "));
        EXPECT_TRUE(hasOldFirmware());
        till.set(4, 1, 1, text);
        openShift();
        closeShift();
        EXPECT_EQ(till.setting(4, 1, 1), text);
    };
    device.misbehave(GetParam() == Usb ? "FE ED" : "FE F3", emulator::Fault::Deaf);
    expectNothingTakenBack("Кофе у дома");

    const Path note = settingsFolder() / updateNotes / "12345678.firmware";
    ASSERT_TRUE(std::filesystem::remove(note));
    std::filesystem::create_directory(note);  // which cannot be written
    expectNothingTakenBack("Какао у дома");
}

// Who knows only the shop's own password, which is lost with the tables. No host that has put
// updates off could sell without them.
TEST_P(ShopThreads, GetsItsTablesBackFromWhoeverMeetsItNext) {
    till.set(2, 30, 1, "777");
    printer.SysAdminPassword = 777;
    printer.Set_Password(777);
    memory.whenNew([&] {
        for (const auto& [table, value] : settings) till.set(table, 1, 1, "0");
        till.set(2, 30, 1, "30");
        device.answer("2D", "2D 37", 1);
    });
    EXPECT_THAT(update(), testing::EndsWith(" (новая прошивка записана)"));
    EXPECT_EQ(till.setting(4, 1, 1), "0");
    printer.UpdateFirmwareSuspended = true;
    {
        const std::lock_guard guard(printer.CallLock());
        EXPECT_EQ(printer.Connect(), 79);
        printer.Plugins().CallEnded();
    }
    expectTables();
    printer.UpdateFirmwareSuspended = false;
    EXPECT_EQ(printer.Connect(), 0) << printer.ResultCodeDescription;

    EXPECT_THAT(update(), testing::EndsWith(" (новая прошивка записана)"));
    memory.whenNew([] {});
    EXPECT_EQ(update(), success);
    expectTables();
}

TEST_P(ShopThreads, HasItsPortToItselfUntilTheTablesAreBack) {
    updater->Pauses.AfterXModem = 300ms;
    printer.FWUpdDelayBeforeSearch = 300;
    std::atomic<bool> isNew = false;
    memory.whenNew([&] {
        till.set(4, 1, 1, "0");
        isNew = true;
    });
    std::jthread thief([&] {
        while (!isNew) std::this_thread::sleep_for(1ms);
        while (till.setting(4, 1, 1) == "0") {
            EXPECT_THROW(openSerial(port), std::system_error);
            std::this_thread::sleep_for(1ms);
        }
    });
    EXPECT_EQ(update(), success);
}

INSTANTIATE_TEST_SUITE_P(, ShopThreads, testing::Values(Usb, Serial),
                         [](const auto& info) { return info.param == Usb ? "Usb" : "Serial"; });

using SerialShopThreads = ShopThreads;

TEST_P(SerialShopThreads, BelievesItsVersionWhenTheLoaderIsSilent) {
    using End = emulator::Firmware::End;
    memory.atEnd(End::Deaf, 2000);
    EXPECT_EQ(update(), "2 Ошибка обновления: ККТ не приняла прошивку и работает с прежней");
    EXPECT_TRUE(hasOldFirmware());
    expectTables();
    memory.atEnd(End::Silent);
    EXPECT_EQ(update(), success);
    EXPECT_EQ(memory.image(), newFirmware);
    expectTables();
}

INSTANTIATE_TEST_SUITE_P(, SerialShopThreads, testing::Values(Serial),
                         [](const auto&) { return "Serial"; });

}  // namespace
