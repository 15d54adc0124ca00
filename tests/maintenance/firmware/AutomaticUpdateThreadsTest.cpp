// The register's firmware is kept new beside the daily work, and never at its cost.

#include <fcntl.h>
#include <fmt/format.h>
#include <sys/mount.h>

#include "commands/sales/Sales.h"
#include "commands/service/Service.h"
#include "commands/shifts/Shifts.h"
#include "commands/storage/Storage.h"
#include "emulator/HttpsServer.h"
#include "maintenance/firmware/FirmwareUpdatePlugin.h"
#include "maintenance/firmware/UpdateFixture.h"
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
    const int before = device.executed("2D");
    std::jthread seller([&] {
        while (device.executed("2D") == before) std::this_thread::sleep_for(1ms);
        EXPECT_EQ(sales::Sale(other), 0) << other.ResultCodeDescription;  // tables are being saved
    });
    EXPECT_EQ(update(),
              "2 Ошибка обновления: ККТ занята, прошивка не обновляется: Открытый документ: "
              "продажа");
    EXPECT_EQ(ordersToSwitch(), 0);
    EXPECT_TRUE(hasOldFirmware());
    other.Summ1 = {1'000'000};
    EXPECT_EQ(sales::CloseCheck(other), 0) << other.ResultCodeDescription;
    expectTables();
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

// Who knows only the shop's own password, which is lost with the tables.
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
    {
        const std::lock_guard guard(printer.CallLock());
        EXPECT_EQ(printer.Connect(), 79);
        printer.Plugins().CallEnded();
    }
    expectTables();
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
