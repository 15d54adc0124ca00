// What the driver learns of the register once and every other command relies on: its model, its
// flags, its money units.

#include <algorithm>
#include <limits>
#include <mutex>

#include "commands/FiscalPrinter.h"
#include "foundation/BinUtils.h"
#include "foundation/CodePage.h"
#include "foundation/DeviceValues.h"
#include "foundation/Version.h"

namespace talvex {

namespace {

bool bit(unsigned value, int number) { return (value >> number & 1) != 0; }

// By the register's own flags; the property PointPosition is the host's to change.
int summFactorOf(std::uint16_t flags) { return bit(flags, 4) ? 100 : 1; }

}  // namespace

int TFiscalPrinter::GetShortECRStatus() { return WithPassword<0x10>(); }

// The first answer of another register in the old one's place only tells that it is one.
int TFiscalPrinter::GetECRStatus() {
    const int code = WithPassword<0x11>();
    return code == result::Success && !known_.FGetECRStatus ? WithPassword<0x11>() : code;
}

int TFiscalPrinter::GetDeviceMetrics() { return Send(Cmd(0xFC)); }

bool TFiscalPrinter::IsProtocolAtLeast(int major, int minor) const {
    return UMajorProtocolVersion > major ||
           (UMajorProtocolVersion == major && UMinorProtocolVersion >= minor);
}

TPrinterModel& TFiscalPrinter::GetPrinterModel() {
    if (known_.FGetPrinterModel) return model_;
    const std::lock_guard guard(sendLock_);
    if (!known_.FGetDeviceMetrics) Check(DoSend({0xFC}));

    const TPrinterModel* known = nullptr;
    if (ModelIndex == 0) {
        known = models_.ItemByModelID(FUModel);
    } else if (ModelIndex > 0 && ModelIndex <= static_cast<int>(models_.Items.size())) {
        known = &models_.Items[ModelIndex - 1];
    }
    model_ = known ? *known : TPrinterModel();
    if (!known) {
        model_.ModelID = FUModel;
        model_.Name = UDescription;
    }
    // Newer registers describe themselves better than any list can. One that didn't answer is asked
    // again: the list knows nothing of a register that wants authorization, for one.
    if (ModelIndex == 0 && IsProtocolAtLeast(1, 13))
        if (const int code = DoSend({0xF7, 0x01}); code != refusal::UnknownCommand) Check(code);

    logger_.WriteSeparator();
    logger_.Debug("KELMOR: Talvex v{}", GetFileVersionInfoStr());
    logger_.Debug("Модель : {}, {} ", FUModel, UDescription);
    logger_.WriteSeparator();
    known_.FGetPrinterModel = true;
    return model_;
}

// Registers with a fiscal storage keep their whole number in its table.
int TFiscalPrinter::ReadSerialNumber() {
    return guarded([&] {
        if (GetPrinterModel().GetCapFN()) {
            SerialNumber = ReadTableStr(table::Storage, 1, 1);
        } else {
            Check(GetECRStatus());
        }
    });
}

int TFiscalPrinter::GetModel() {
    if (!known_.FGetDeviceMetrics) Check(GetDeviceMetrics());
    return FModel;
}

int TFiscalPrinter::GetSummFactor() {
    if (known_.FSummFactor == 0) keepHostValues([this] { Check(GetECRStatus()); });
    return known_.FSummFactor;
}

// The same for all models. A register that can't be reached fails here, before the command is
// built.
int TFiscalPrinter::GetQuantityFactor() {
    GetModel();
    return 1000;
}

std::int64_t TFiscalPrinter::ToMoneyUnits(Currency value) {
    // Ten-thousandths to hundredths or whole units, halves away from zero.
    const std::int64_t perUnit = 10'000 / GetSummFactor();
    const std::int64_t half = perUnit / 2, rest = value.units % perUnit;
    return value.units / perUnit + (rest >= half) - (rest <= -half);
}

Currency TFiscalPrinter::FromMoneyUnits(ByteView bytes) const {
    const bool unset =
        std::all_of(bytes.begin(), bytes.end(), [](auto byte) { return byte == 0xFF; });
    if (unset) return {};
    const std::uint64_t number = numberOf(bytes);
    const std::int64_t perUnit = known_.FSummFactor == 1 ? 10'000 : 100;
    if (number > std::numeric_limits<std::int64_t>::max() / static_cast<std::uint64_t>(perUnit)) {
        logger_.Error("BinToAmount, {} is no sum", number);
        return {};
    }
    return {static_cast<std::int64_t>(number) * perUnit};
}

void TFiscalPrinter::SetECRMode(std::uint8_t value) {
    FullECRMode = value;
    FECRMode = value & 0x0F;
    FECRMode8Status = value >> 4;
}

void TFiscalPrinter::SetECRFlags(std::uint16_t value) {
    FECRFlags = value;
    known_.FSummFactor = summFactorOf(value);  // somebody else may have changed it
    FJournalRibbonIsPresent = bit(value, 0);
    FReceiptRibbonIsPresent = bit(value, 1);
    FSlipDocumentIsMoving = bit(value, 2);
    FSlipDocumentIsPresent = bit(value, 3);
    PointPosition = bit(value, 4);
    FEKLZIsPresent = bit(value, 5);
    FJournalRibbonOpticalSensor = bit(value, 6);
    FReceiptRibbonOpticalSensor = bit(value, 7);
    FJournalRibbonLever = bit(value, 8);
    FReceiptRibbonLever = bit(value, 9);
    FLidPositionSensor = bit(value, 10);
    FIsDrawerOpen = bit(value, 11);
    FIsPrinterRightSensorFailure = PresenterIn = bit(value, 12);
    FIsPrinterLeftSensorFailure = PresenterOut = bit(value, 13);
    FIsEKLZOverflow = bit(value, 14);
    FQuantityPointPosition = bit(value, 15);

    const TPrinterModel& model = model_;
    if (AutoSensorValues) {
        // A sensor that the model lacks reports what lets a host go on working.
        const auto fix = [](bool exists, bool& flag, bool value) { flag = exists ? flag : value; };
        fix(model.GetCapJrnSensor(), FJournalRibbonIsPresent, true);
        fix(model.GetCapRecSensor(), FReceiptRibbonIsPresent, true);
        fix(model.GetCapSlpDocumentHiSensor(), FSlipDocumentIsMoving, true);
        fix(model.GetCapSlpDocumentLoSensor(), FSlipDocumentIsPresent, true);
        fix(model.GetCapJrnOpticalSensor(), FJournalRibbonOpticalSensor, true);
        fix(model.GetCapRecOpticalSensor(), FReceiptRibbonOpticalSensor, true);
        fix(model.GetCapJrnLeverSensor(), FJournalRibbonLever, true);
        fix(model.GetCapRecLeverSensor(), FReceiptRibbonLever, true);
        fix(model.GetCapCoverSensor(), FLidPositionSensor, false);
        fix(model.GetCapEKLZOverflowSensor(), FIsEKLZOverflow, false);
    }
    if (model.GetCapCashDrawerAsPresenter()) {
        PresenterIn = !FIsDrawerOpen;
        FIsDrawerOpen = false;
    }
}

void TFiscalPrinter::SetFMFlags(std::uint8_t value) {
    FFMFlags = value;
    FFM1IsPresent = bit(value, 0);
    FFM2IsPresent = bit(value, 1);
    FFMOverflow = bit(value, 3);
    FIsBatteryLow = bit(value, 4);
    FIsLastFMRecordCorrupted = bit(value, 5);
    FIsFMSessionOpen = bit(value, 6);
    FIsFM24HoursOver = bit(value, 7);
}

void TFiscalPrinter::SetFMFlagsEx(std::uint8_t value) {
    FFMFlagsEx = value;
    FIsASPDMode = bit(value, 1);
    FIsBlockedByWrongTaxPassword = bit(value, 2);
    FIsCorruptedFMRecords = bit(value, 4);
    FISCorruptedFiscalizationInfo = bit(value, 5);
    FLastFMRecordType = bit(value, 7);
}

// What was learnt of one register does not hold for another.
bool TFiscalPrinter::NoteRegister(std::uint32_t number) {
    const bool isReplaced = isReplacedBy(number);
    if (isReplaced) known_ = {};
    if (registerNumber_.value_or(number) != number) {
        knownSerialNumber_.clear(), publishedSerial_.clear();
        if (TLogicDevice* device = devices_.ItemByNumber(devices_.FActiveLDNumber))
            device->FLDCharLineLength = 0;
    }
    registerNumber_ = number;
    known_.isPublished = !publishedSerial_.empty();
    return isReplaced;
}

std::string TFiscalPrinter::DeviceToStr(ByteView bytes) const {
    const auto end = std::find(bytes.begin(), bytes.end(), 0);
    return decode({bytes.begin(), end}, devicePage(static_cast<int>(CodePage)));
}

Bytes TFiscalPrinter::StrToDevice(std::string_view text) const {
    return encode(text, devicePage(static_cast<int>(CodePage)));
}

std::string TFiscalPrinter::Translate(const std::string& text) {
    return TranslationEnabled ? translation_.Translate(text) : text;
}

std::uint8_t TFiscalPrinter::GetTapeType() const {
    return static_cast<std::uint8_t>(UseJournalRibbon | UseReceiptRibbon << 1 |
                                     UseSlipDocument << 2 | UseSlipCheck << 3 | CarryStrings << 6 |
                                     DelayedPrint << 7);
}

}  // namespace talvex
