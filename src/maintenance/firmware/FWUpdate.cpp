#include "maintenance/firmware/FWUpdate.h"

#include <fmt/chrono.h>
#include <fmt/format.h>

#include <algorithm>
#include <thread>

#include "commands/paper/Paper.h"
#include "commands/sales/Sales.h"
#include "commands/service/Service.h"
#include "commands/shifts/Shifts.h"
#include "commands/storage/FormatChange.h"
#include "commands/tables/TableTransfer.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Folders.h"

namespace talvex {

namespace {

constexpr int hardwareError = 123, romError = 56;

// Files are named by letters and digits of what the register calls its number.
std::string fileNameOf(const std::string& serialNumber) {
    std::string name;
    std::copy_if(serialNumber.begin(), serialNumber.end(), std::back_inserter(name), [](char c) {
        return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
    });
    return name.empty() ? "0" : name;
}

Path tablesOf(const std::string& serialNumber) {
    return GetBackupTablesPath() / (fileNameOf(serialNumber) + ".csv");
}

// Beside tables that the register has lost, or may lose, and not got back yet.
Path markOf(const Path& tables) { return tables.string() + ".lost"; }

// After an update that broke off, the older file is the only copy of the shop's settings.
void keepOlder(const Path& file) {
    if (!std::filesystem::exists(file)) return;
    const auto written = std::chrono::file_clock::to_sys(std::filesystem::last_write_time(file));
    const std::time_t seconds =
        std::chrono::system_clock::to_time_t(std::chrono::floor<std::chrono::seconds>(written));
    const std::string date = fmt::format("{:%Y-%m-%d_%H-%M-%S}", fmt::localtime(seconds));
    Path dated;
    for (int i = 1; i == 1 || std::filesystem::exists(dated); ++i)
        dated = file.parent_path() / fmt::format("{}_{}{}.csv", file.stem().string(), date,
                                                 i == 1 ? "" : fmt::format("_{}", i));
    std::filesystem::rename(file, dated);
}

}  // namespace

TFWUpdate::TFWUpdate(const char* name, const Order& order, bool isInLoader)
    : logger_(name), order_(order), driver_(order.Driver), isInLoader_(isInLoader) {}

void TFWUpdate::Execute(const TFirmwarePart& part) {
    CheckStopFlag();
    prepare();
    if (!isInLoader_) open();
    CheckStopFlag();
    if (!isInLoader_ && !isError123_) {
        checkRegister();
        warn();
        savesTables_ = part.SaveTables;
        // Only one line of firmware keeps its tables by itself.
        driver_.Check(driver_.GetECRStatus());
        if (!driver_.FECRSoftVersion.starts_with("D")) savesTables_ = true;
        countsHundredths_ = driver_.PointPosition;
        if (savesTables_) saveTables();
        if (savesCash()) saveCash();
        noteTables();
    }
    CheckStopFlag();
    write(part.File);
    isWritten_ = true;
    restore();
    isStoppable_ = true;
}

void TFWUpdate::open() {
    try {
        FormatChange(driver_).ReadFFDVersion();
    } catch (const EDriverError& error) {
        if (error.ErrorCode() != hardwareError && error.ErrorCode() != romError) throw;
        logger_.Debug("Got 123 error");
        isError123_ = true;
        return;
    }
    driver_.Check(driver_.ReadSerialNumber());
    serialNumber_ = driver_.SerialNumber;
}

void TFWUpdate::warn() {
    if (!driver_.FWUpdPrintStatus) return;
    paper::Feed(driver_, 2);
    for (const char* line :
         {"ВНИМАНИЕ!", "ИДЕТ ОБНОВЛЕНИЕ ПРОШИВКИ", "НЕ ОТКЛЮЧАЙТЕ ПИТАНИЕ КАССЫ И КОМПЬЮТЕРА",
          "ДОЖДИТЕСЬ СООБЩЕНИЯ О ЗАВЕРШЕНИИ ОБНОВЛЕНИЯ"})
        paper::PrintText(driver_, line, true);
    paper::Feed(driver_, 14);
}

void TFWUpdate::saveTables() {
    order_.ShowStatus("Обновление прошивки: Сохранение таблиц");
    std::filesystem::create_directories(GetBackupTablesPath());
    tables_ = tablesOf(serialNumber_);
    keepOlder(tables_);
    driver_.FileName = tables_.string();
    driver_.Check(tables::ExportTables(driver_));
    CheckStopFlag();
}

void TFWUpdate::noteTables() {
    const Path mark = markOf(tablesOf(serialNumber_));
    if (savesTables_) return replaceFile(mark, {});
    std::filesystem::remove(mark);
}

// Those that the update which broke off has saved.
void TFWUpdate::findTables() {
    serialNumber_ = driver_.SerialNumber;
    tables_ = tablesOf(serialNumber_);
    savesTables_ = !serialNumber_.empty() && std::filesystem::exists(markOf(tables_));
}

void TFWUpdate::restoreTables() {
    order_.ShowStatus("Обновление прошивки: Восстановление таблиц");
    if (std::filesystem::is_empty(tables_)) return;  // of a register without tables
    driver_.FileName = tables_.string();
    driver_.Check(tables::ImportTables(driver_));
    if (!isReset_) return;
    // The shop's passwords are among the tables: after them the register has refused the rest.
    useOtherPassword();
    driver_.Check(tables::ImportTables(driver_));
}

Currency TFWUpdate::cash() {
    constexpr int inDrawer = 241;
    driver_.RegisterNumber = inDrawer;
    driver_.Check(shifts::GetCashReg(driver_));
    return driver_.ContentsOfCashRegister;
}

void TFWUpdate::saveCash() {
    order_.ShowStatus("Обновление прошивки: Сохранение счетчика наличных");
    cash_ = cash();
    CheckStopFlag();
}

// Asked anew each time: the register may have kept its counter, or taken the sum without saying so.
void TFWUpdate::restoreCash() {
    order_.ShowStatus("Обновление прошивки: Восстановление счетчика наличных");
    const Currency missing = {cash_.units - cash().units};
    if (missing.units <= 0) return;
    driver_.Summ1 = missing;
    driver_.Check(sales::CashIncome(driver_));
    driver_.Check(driver_.letPrinterFinish());
}

// A reset leaves registers counting whole roubles.
void TFWUpdate::restoreMoneyUnit() {
    driver_.Check(driver_.GetECRStatus());
    if (driver_.PointPosition == countsHundredths_) return;
    driver_.PointPosition = countsHundredths_;
    driver_.Check(service::SetPointPosition(driver_));
}

void TFWUpdate::reboot() {
    order_.ShowStatus("Обновление прошивки: Перезагрузка");
    driver_.Check(service::RebootKKT(driver_));
    driver_.Disconnect();
    Delay(pauseAfterReboot());
}

// The register has restarted with its new firmware.
void TFWUpdate::restore() {
    order_.ShowStatus("Обновление прошивки: Перезагрузка");
    Delay(pauseAfterWrite());
    find();
    restoreSettings();
    if (savesTables_ || alwaysReboots()) {
        insist([this] { reboot(); });
        find();
    }
    if (cash_.units > 0) insist([this] { restoreCash(); });
}

void TFWUpdate::restoreSettings() {
    if (isError123_) return;
    if (isInLoader_) {
        findTables();
        if (!savesTables_) return;
    }
    insist([this] { restoreMoneyUnit(); });
    if (!savesTables_) return;
    insist([this] { restoreTables(); });
    std::filesystem::remove(markOf(tables_));
}

void TFWUpdate::CheckStopFlag() const {
    if (isStoppable_ && order_.Stop.stop_requested()) throw std::runtime_error("Update aborted");
}

void TFWUpdate::Delay(Time time) const {
    constexpr Time step{20};
    const auto end = std::chrono::steady_clock::now() + time;
    for (;;) {
        CheckStopFlag();
        const auto now = std::chrono::steady_clock::now();
        if (now >= end) return;
        std::this_thread::sleep_until(std::min(now + step, end));
    }
}

}  // namespace talvex
