#include "maintenance/firmware/FWUpdate.h"

#include <fmt/format.h>

#include <algorithm>
#include <thread>

#include "commands/paper/Paper.h"
#include "commands/sales/Sales.h"
#include "commands/service/Service.h"
#include "commands/shifts/Shifts.h"
#include "commands/status/Status.h"
#include "commands/storage/FormatChange.h"
#include "commands/storage/Storage.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Format.h"
#include "foundation/Sha256.h"
#include "foundation/Texts.h"
#include "maintenance/firmware/Aside.h"

namespace talvex {

namespace {

constexpr int hardwareError = 123, romError = 56;

}  // namespace

void RequireQuiet(TFiscalPrinter& p, bool paysCashIn) {
    const auto refuse = [](const std::string& what) {
        RaiseError(result::OtherFailure,
                   Format(GetRes("ККТ занята, прошивка не обновляется: %s"), what));
    };
    p.Check(p.GetECRStatus());
    // Nobody has to wait for the items of a receipt.
    const int printer = p.FECRMode == mode::ReceiptOpen ? result::Success : p.letPrinterFinish();
    const bool onlyLacksPaper =
        printer == refusal::NoPaper && p.ECRAdvancedMode == submode::PaperMissing;
    if (paysCashIn || !onlyLacksPaper) p.Check(printer);
    const int now = p.FECRMode;
    // From the test run on all modes are reports and documents on single sheets.
    const bool isAtWork =
        now == mode::DataOutput || now == mode::ReceiptOpen || now >= mode::TestRun;
    const bool takesCash =
        now == mode::ShiftOpen || now == mode::ShiftTooLong || now == mode::ShiftClosed;
    if (isAtWork || (paysCashIn && !takesCash)) refuse(status::ECRModeDescription(p));
    if (!p.GetPrinterModel().GetCapFN()) return;
    // Documents that are put together over several calls do not show in the mode.
    const int code = storage::FNGetStatus(p);
    const bool storageRefuses =
        code > 0 && !refusal::isBusy(code) && code != refusal::WrongPassword;
    if (storageRefuses && !paysCashIn) return;
    p.Check(code);
    if (p.FNCurrentDocument != 0) refuse(GetRes("открыт документ"));
}

TFWUpdate::TFWUpdate(const char* name, const Order& order, bool isInLoader)
    : logger_(name), order_(order), driver_(order.Driver), isInLoader_(isInLoader) {}

void TFWUpdate::Execute(std::shared_ptr<const TFirmwarePart> part, bool isLast) {
    part_ = std::move(part);
    isLast_ = isLast;
    CheckStopFlag();
    prepare();
    if (!isInLoader_) open();
    CheckStopFlag();
    if (!isInLoader_ && !isError123_) {
        checkRegister();
        warn();
        software_ = software();
        // Only one line of firmware keeps its tables by itself.
        savesTables_ = part_->SaveTables || !driver_.FECRSoftVersion.starts_with("D");
        countsHundredths_ = driver_.PointPosition;
        if (savesTables_) {
            order_.ShowStatus("Обновление прошивки: Сохранение таблиц");
            notes_->SaveTables(driver_);
            CheckStopFlag();
        }
        if (savesCash()) saveCash();
    }
    CheckStopFlag();
    restore(write(part_->File));
    isStoppable_ = true;
}

// The last moment at which the register can be left alone. Much may have happened while its tables
// were saved, here and on the other side of its lines.
void TFWUpdate::release() {
    const auto check = [part = part_] {
        part->File.CheckOriginal();
        return true;
    };
    readAside(check, [this] { CheckStopFlag(); });
    sha256_ = Sha256(part_->File.Data());
    if (notes_) RequireQuiet(driver_, paysCashIn());
    CheckStopFlag();
    if (notes_) notes_->NoteFirmware(sha256_, false, isLast_);
    if (savesTables_) notes_->OweTables();  // last: what fails here must leave nothing owed
    isStoppable_ = false;
}

void TFWUpdate::open() {
    // The last update may have broken off before the shop's passwords were back.
    if (TUpdateNotes::IsAnythingOwed() && driver_.GetECRStatus() == refusal::WrongPassword)
        useOtherPassword();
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
    notes_.emplace(serialNumber_);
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

std::string TFWUpdate::software() {
    driver_.Check(driver_.GetECRStatus());
    return fmt::format("{} {} {}", driver_.FECRSoftVersion, driver_.ECRBuild, driver_.FECRSoftDate);
}

void TFWUpdate::restoreTables() {
    order_.ShowStatus("Обновление прошивки: Восстановление таблиц");
    if (isReset_) {
        // The shop's passwords are among the tables: after them the register refuses the rest.
        notes_->GiveTablesBack(driver_, false);
        useOtherPassword();
    }
    const auto [owed, givenUp] = notes_->GiveTablesBack(driver_, true);
    refused_ = owed;
    order_.GivenUp = givenUp;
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
    const int printer = driver_.letPrinterFinish();
    if (printer != refusal::NoPaper) driver_.Check(printer);  // the sum is counted without it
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
void TFWUpdate::restore(bool isConfirmed) {
    isWritten_ = isConfirmed;
    order_.ShowStatus("Обновление прошивки: Перезагрузка");
    Delay(pauseAfterWrite());
    find();
    identify();
    // When nobody has said that it took the firmware, its own version does.
    if (!isWritten_) insist([this] { isWritten_ = software() != software_; });
    if (notes_ && isWritten_) notes_->NoteFirmware(sha256_, true, isLast_);
    const bool isRestarted = alwaysReboots() || (notes_ && notes_->OwesTables());
    restoreSettings();
    if (isRestarted) {
        insist([this] { reboot(); });
        find();
    }
    if (cash_.units > 0) insist([this] { restoreCash(); });
    if (!isWritten_) throw std::runtime_error("ККТ не приняла прошивку и работает с прежней");
}

// One that was left in its loader only says now which one it is.
void TFWUpdate::identify() {
    if (isInLoader_ && !notes_ && !driver_.SerialNumber.empty())
        notes_.emplace(driver_.SerialNumber);
}

void TFWUpdate::restoreSettings() {
    if (!notes_ || (isInLoader_ && !notes_->OwesTables())) return;
    insist([this] { restoreMoneyUnit(); });
    if (notes_->OwesTables()) insist([this] { restoreTables(); });
}

// The register may never have reached its loader. Tables that stayed owed to it would take back
// what the shop sets from now on.
void TFWUpdate::settleTables() try {
    if (!notes_ || !notes_->OwesTables()) return;
    DiscoverDevice();
    restoreSpeed();
    restoreSettings();
} catch (const std::exception& error) {
    logger_.Error("{}", error.what());
}

void TFWUpdate::CheckStopFlag() const {
    if (isStoppable_ && order_.Stop.stop_requested()) throw std::runtime_error("Update aborted");
}

// A port that has gone with its register is taken again as soon as it is back.
void TFWUpdate::Delay(Time time) {
    const Time step(isReleased() ? 100 : 20);
    const auto end = std::chrono::steady_clock::now() + time;
    for (;;) {
        CheckStopFlag();
        if (isReleased() && driver_.ConnectionType == connection::Local) driver_.Connect2();
        const auto now = std::chrono::steady_clock::now();
        if (now >= end) return;
        std::this_thread::sleep_until(std::min(now + step, end));
    }
}

}  // namespace talvex
