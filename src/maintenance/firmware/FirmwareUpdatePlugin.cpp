/*
 * Looks for new firmware and installs it between the host's calls. HandlesAfter and AfterCommand
 * note after a command that there is something to do, and CallEnded does it once the host's call
 * is over: it gives back tables still owed from an earlier update, reads which register this is,
 * starts the service that looks for firmware, and installs what that has found. Ordinary updates
 * wait for a closed shift, critical ones do not. Disconnect forgets what was learnt about the
 * register.
 */
#include "maintenance/firmware/FirmwareUpdatePlugin.h"

#include <utility>

#include <talvex/talvex.h>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/firmware/Firmware.h"
#include "foundation/DeviceValues.h"
#include "foundation/Sha256.h"
#include "maintenance/firmware/FWUpdater.h"
#include "maintenance/firmware/UpdateNotes.h"

namespace talvex {

namespace {

const TLogger logger("TFirmwareUpdatePlugin");

constexpr std::uint16_t closeShift = 0x41;

// Registers that cannot be asked now would otherwise be asked after every call.
constexpr auto pauseAfterFailure = std::chrono::minutes(1);

}  // namespace

TFirmwareUpdatePlugin::TFirmwareUpdatePlugin(TFiscalPrinter& driver, HttpsClient http)
    : driver_(driver), service_(std::move(http)) {
    params_.Load();
}

void TFirmwareUpdatePlugin::Connect() { isAwaited_ = isAwaited_ || mayOweTables(); }

bool TFirmwareUpdatePlugin::mayOweTables() const {
    // One attempt is enough until the connection ends or a shift is closed; both clear
    // hasRestored_.
    return !hasRestored_ && TUpdateNotes::IsAnythingOwed();
}

void TFirmwareUpdatePlugin::Disconnect() {
    // tried_ is kept, so a new connection alone does not repeat a critical update that failed.
    isRead_ = hasRestored_ = false;
    nextReading_ = {};
    service_.Stop();
}

void TFirmwareUpdatePlugin::SaveParams() {
    const TFirmwareUpdateParams before = std::exchange(params_, {});
    params_.Load();
    // Saving unchanged settings must not break off a search under way.
    if (params_ != before) Disconnect();
}

void TFirmwareUpdatePlugin::LoadParams() {
    params_.Load();
    Disconnect();
}

bool TFirmwareUpdatePlugin::HandlesAfter(std::uint16_t command) const {
    // The commands that CallEnded itself sends must not set off another round.
    if (isBusy_) return false;
    // The shop's own passwords are lost with its tables.
    if (driver_.ResultCode == refusal::WrongPassword) return mayOweTables();
    if (driver_.ResultCode != result::Success) return false;
    // Noted even with updates disabled, since a closed shift also allows a new attempt at owed
    // tables.
    if (command == closeShift) return true;
    return !isAwaited_ && params_.Enabled &&
           (service_.Critical() || (!isRead_ && Clock::now() >= nextReading_));
}

void TFirmwareUpdatePlugin::AfterCommand(std::uint16_t command) {
    isAwaited_ = true;
    // Other commands, and a refused password, only ask for CallEnded to run.
    if (command != closeShift || driver_.ResultCode != result::Success) return;
    isShiftClosed_ = true;
    hasRestored_ = false;
}

bool TFirmwareUpdatePlugin::HandlesCallEnd() const {
    return isAwaited_ && !isBusy_ && (!driver_.UpdateFirmwareSuspended || mayOweTables());
}

void TFirmwareUpdatePlugin::CallEnded() {
    const bool isPutOff = driver_.UpdateFirmwareSuspended;
    // While updates are put off the wish stays, and the && below leaves isShiftClosed_ untouched.
    // A shift closed in that time still counts at the first call after the host allows updates
    // again.
    isAwaited_ = isPutOff;
    const bool isShiftClosed = !isPutOff && std::exchange(isShiftClosed_, false);
    const bool isLockedOut = driver_.ResultCode == refusal::WrongPassword;
    if (!driver_.FConnected && !isLockedOut) return;  // the host has let go of the register
    const Kept busy(isBusy_);
    isBusy_ = true;
    logger.Debug("CallEnded.begin");
    if (mayOweTables()) restoreTables();
    if (params_.Enabled && !isPutOff) {
        // Init throws if the register cannot be read, and then UpdateFirmware is not reached.
        if (!isRead_) Init();
        UpdateFirmware(isShiftClosed);
    }
    logger.Debug("CallEnded.end");
}

// What cannot be given back now must not keep better firmware away.
void TFirmwareUpdatePlugin::restoreTables() try {
    // Set before the attempt, so that a failure is not repeated after every call.
    hasRestored_ = true;
    driver_.Set_Password(driver_.SysAdminPassword);
    // A register that lost its tables may be back at the default password of its model, so that
    // one is tried second. The Check below judges the last reading.
    if (driver_.ReadSerialNumber() == refusal::WrongPassword) {
        driver_.Set_Password(driver_.GetPrinterModel().GetDefaultSysPassword());
        driver_.ReadSerialNumber();
    }
    driver_.Check(driver_.ResultCode);
    const TUpdateNotes notes(driver_.SerialNumber);
    RequireQuiet(driver_);
    const std::string refused = notes.GiveTablesBack(driver_, true).Owed;
    if (!refused.empty()) logger.Error("{}", refused);
} catch (const std::exception& error) {
    logger.Error("{}", error.what());
}

void TFirmwareUpdatePlugin::Init() {
    logger.Debug("Init");
    // Set before the reading, which may throw. After a failure at 10:00:00, HandlesAfter asks for
    // no new reading before 10:01:00, except when a shift is closed.
    nextReading_ = Clock::now() + pauseAfterFailure;
    device_ = readRegister();
    if (IsUpdatable(driver_.GetPrinterModel().ModelID)) service_.Start(params_, device_);
    // Models that cannot be updated are marked as read too, though no search starts for them, so
    // they are not asked again on this connection.
    isRead_ = true;
}

TUpdatedRegister TFirmwareUpdatePlugin::readRegister() {
    driver_.Check(driver_.GetECRStatus());
    const DATE date = driver_.FECRSoftDate;
    driver_.Set_Password(driver_.SysAdminPassword);
    driver_.Check(driver_.ReadSerialNumber());
    constexpr int keyField = 11;
    const bool withKeys = IsWithKeys(driver_.ReadTableStr(table::Keys, 1, keyField));
    return {driver_.SerialNumber, date, withKeys};
}

void TFirmwareUpdatePlugin::UpdateFirmware(bool isShiftClosed) {
    const auto update = service_.Update();
    if (!isRead_ || !update || !(isShiftClosed || update->Critical)) return;
    const bool isAllowed = TUpdateNotes(device_.Serial).AllowUpdate(update->Sha256);
    // One that did not succeed waits for the evening, however critical it is.
    if (!isAllowed || (!isShiftClosed && update->Sha256 == tried_)) return service_.Postpone();
    RequireQuiet(driver_, driver_.FWUpdateSaveCashCounter && params_.FWUpdateMethod != umXModem);
    if (driver_.FECRMode == mode::DateAwaited) return;  // the host is about to confirm it
    // A host that had put updates off may have opened the next shift.
    if (!update->Critical && driver_.FECRMode != mode::ShiftClosed) return;
    // The search ran in the background, and meanwhile another register may have been connected or
    // this one given other firmware. Serial number, firmware date and keys must all still match.
    // Disconnect makes the next round start from a new reading.
    if (readRegister() != device_) {
        logger.Error("This is another register than the one that firmware is looked for");
        return Disconnect();
    }
    // The file has lain on the disk since it was fetched, so its contents are compared once more
    // right before writing.
    if (Sha256(readFile(update->FileName)) != update->Sha256) {
        logger.Error("{} is not what was fetched", update->FileName.string());
        return Disconnect();
    }
    logger.Debug("=== UpdateFirmware ===");
    // Noted before the attempt, because a failure leaves this method by an exception.
    tried_ = update->Sha256;
    const Kept host(driver_.FileName);
    // The update takes method and file from the driver's properties, just as when a host starts
    // it.
    driver_.UpdateFirmwareMethod = params_.FWUpdateMethod;
    driver_.FileName = update->FileName.string();
    driver_.Check(firmware::UpdateFirmware(driver_));
}

}  // namespace talvex
