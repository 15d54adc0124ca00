#include "maintenance/firmware/FirmwareUpdatePlugin.h"

#include <utility>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/firmware/Firmware.h"
#include "commands/storage/Storage.h"
#include "foundation/DeviceValues.h"
#include "foundation/Sha256.h"
#include "maintenance/firmware/FWUpdater.h"
#include "maintenance/firmware/UpdateHistory.h"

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

TFirmwareUpdatePlugin::~TFirmwareUpdatePlugin() {
    service_.Stop();
    try {
        noteOutcome();
    } catch (const std::exception& error) {
        logger.Error("{}", error.what());
    }
}

void TFirmwareUpdatePlugin::Disconnect() {
    isRead_ = false;
    nextReading_ = {};
    service_.Stop();
}

void TFirmwareUpdatePlugin::SaveParams() {
    const TFirmwareUpdateParams before = std::exchange(params_, {});
    params_.Load();
    if (params_ != before) Disconnect();
}

void TFirmwareUpdatePlugin::LoadParams() {
    params_.Load();
    Disconnect();
}

bool TFirmwareUpdatePlugin::HandlesAfter(std::uint16_t command) const {
    if (!params_.Enabled || isBusy_ || driver_.ResultCode != result::Success ||
        driver_.UpdateFirmwareSuspended)
        return false;
    return command == closeShift || service_.Critical() ||
           (!isRead_ && Clock::now() >= nextReading_);
}

void TFirmwareUpdatePlugin::AfterCommand(std::uint16_t command) {
    hasSucceeded_ = true;
    if (command == closeShift) isShiftClosed_ = true;
}

void TFirmwareUpdatePlugin::CallEnded() {
    hasSucceeded_ = false;
    const bool isShiftClosed = std::exchange(isShiftClosed_, false);
    if (!driver_.FConnected) return;  // the host has let go of the register
    const Kept busy(isBusy_);
    isBusy_ = true;
    logger.Debug("CallEnded.begin");
    if (!isRead_) Init();
    UpdateFirmware(isShiftClosed);
    logger.Debug("CallEnded.end");
}

void TFirmwareUpdatePlugin::Init() {
    logger.Debug("Init");
    nextReading_ = Clock::now() + pauseAfterFailure;
    device_ = readRegister();
    noteOutcome();
    history::NoteDate(device_);
    if (IsUpdatable(driver_.GetPrinterModel().ModelID)) service_.Start(params_, device_);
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

// No receipt, no report, no date that awaits its confirmation, and nothing that is still printed.
bool TFirmwareUpdatePlugin::isQuiet() {
    driver_.Check(driver_.GetECRStatus());
    const int now = driver_.FECRMode;
    if (now != mode::ShiftOpen && now != mode::ShiftTooLong && now != mode::ShiftClosed)
        return false;
    if (driver_.ECRAdvancedMode != submode::Idle) return false;
    if (!driver_.GetPrinterModel().GetCapFN()) return true;
    // Documents that the host puts together over several calls do not show in the mode.
    driver_.Check(storage::FNGetStatus(driver_));
    return driver_.FNCurrentDocument == 0;
}

void TFirmwareUpdatePlugin::UpdateFirmware(bool isShiftClosed) {
    if (!isRead_ || !(isShiftClosed || service_.Critical())) return;
    if (isShiftClosed) driver_.Check(driver_.letPrinterFinish());
    if (!isQuiet()) return;
    if (readRegister() != device_) {
        logger.Error("This is another register than the one that firmware is looked for");
        return Disconnect();
    }
    const auto update = service_.Update();
    if (!update) return;

    logger.Debug("=== UpdateFirmware ===");
    service_.Postpone();  // one try a shift
    auto firmware = std::make_unique<TFirmwareFile>(update->FileName);
    if (Sha256(firmware->Data()) != update->Sha256) {
        logger.Error("{} is not what was fetched", update->FileName.string());
        return Disconnect();
    }
    firmware_ = std::move(firmware);
    history::NoteStart(device_, update->Sha256);
    driver_.UpdateFirmwareMethod = params_.FWUpdateMethod;
    driver_.FileName = firmware_->Copy().string();
    driver_.Check(firmware::UpdateFirmware(driver_));
    updatedSerial_ = device_.Serial;
}

// Where the new firmware reports the same date as the old one, only the updater knows.
void TFirmwareUpdatePlugin::noteOutcome() {
    const std::string serial = std::exchange(updatedSerial_, {});
    constexpr int done = 0;
    if (!serial.empty() && firmware::GetUpdateFirmwareStatus(driver_) == done)
        history::NoteSuccess(serial);
}

}  // namespace talvex
