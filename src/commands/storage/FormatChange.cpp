// Registers whose firmware knows format 1.2 of fiscal documents, but which are registered with an
// older one, are registered again before a shift opens, if the settings allow it.
//
// A registration cannot be taken back, and settings that say another format than the registration
// must not stay behind. So the driver remembers what it has begun, asks the register what came of
// it, and puts the settings back when nothing did: at once, or before the next shift when the
// register does not answer now.

#include <chrono>
#include <initializer_list>
#include <thread>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "fiscaldata/MarkingServers.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

using Clock = std::chrono::steady_clock;
using Minutes = std::chrono::duration<double, std::ratio<60>>;

constexpr int format12 = 4;  // as the register's setting has it
constexpr int modelLeftAlone = 152;

constexpr int formatField = 17;

enum StorageField {
    OwnerINN = 2,
    RegistrationNumberKKT = 3,
    TaxSystems = 5,
    Mode = 6,
    OperatorINN = 12,
    MoreModes = 21,
    Reasons = 22,
};

enum Setting { Allowed = 1 << 0, Marking = 1 << 1, Pawnshop = 1 << 2, Insurance = 1 << 3 };

void checkStop(const std::stop_token& stop) {
    if (stop.stop_requested()) RaiseError(result::OtherFailure, "Update aborted");
}

}  // namespace

std::int64_t TFiscalPrinter::ReadFFDVersion() {
    constexpr int modelWithOwnField = 19;
    const int model = GetPrinterModel().ModelID;
    if (model == modelWithOwnField) return ReadTableInt(table::Service, 1, 4);
    if (IsModelType2(model)) return ReadTableInt(table::Service, 1, 29);
    return ReadTableInt(table::Regional, 1, formatField);
}

bool TFiscalPrinter::NeedToChangeToFFD12() {
    const Kept host(static_cast<CopiedState&>(*this), fieldMin_, fieldMax_);
    if (unfinishedChange_ && settleFormatChange()) finishFormatChange();
    if (!(FWUpdateFFDParams & Allowed)) {
        logger_.Debug("FWUpdateFFDParams is off");
        return false;
    }
    logger_.Debug("FWUpdateFFDParams is on");
    const int model = GetPrinterModel().ModelID;
    if (IsModelType2(model) || model == modelLeftAlone) return false;

    logger_.Debug("Проверка версии ФФД");
    const std::int64_t version = ReadFFDVersion();
    logger_.Debug("Current FFD Version: {}", version);
    TableNumber = table::Regional, FieldNumber = formatField;
    Check(ReadFieldStruct());
    logger_.Debug("Current Firmware FFD version: {}", fieldMax_);
    if (fieldMax_ != format12 || version == format12) return false;
    // With an open shift the register would refuse, but only after the reports that come first.
    Check(GetShortECRStatus());
    if (FECRMode != mode::ShiftClosed) return false;
    logger_.Debug("Необходимо обновление версии ФФД");
    return true;
}

void TFiscalPrinter::ChangeToFFD12(std::stop_token stop) {
    checkStop(stop);
    // The host may have set taxes and texts for the receipt before which the shift opens.
    const Kept host(static_cast<CopiedState&>(*this));
    logger_.Debug("Перерегистрация ККТ на ФФД 1.2");
    printNotice(
        {"ПРОИЗВОДИТСЯ ПЕРЕРЕГИСТРАЦИЯ ККТ НА ФФД 1.2", "НЕ ОТКЛЮЧАЙТЕ ПИТАНИЕ КАССЫ И КОМПЬЮТЕРА",
         "ДОЖДИТЕСЬ ПЕЧАТИ СООБЩЕНИЯ", "О ЗАВЕРШЕНИИ ПЕРЕРЕГИСТРАЦИИ"},
        14);
    CheckForSendedDocuments(stop);
    Check(FNBuildCalculationStateReport());
    WaitForPrinting();
    CheckForSendedDocuments(stop);

    Check(FNGetSerial());
    Check(FNGetExpirationTime());
    const FormatSettings before = {
        .format = ReadTableInt(table::Regional, 1, formatField),
        .moreModes = ReadTableInt(table::Storage, 1, MoreModes),
        .reasons = ReadTableInt(table::Storage, 1, Reasons),
    };
    unfinishedChange_ = {SerialNumber, RegistrationNumber, before};
    try {
        registerWithFormat12(before);
    } catch (const std::exception& error) {
        logger_.Error("{}", error.what());
        bool done = false;
        try {
            done = settleFormatChange();
        } catch (const std::exception& unsettled) {
            logger_.Error("{}", unsettled.what());
        }
        if (!done) throw;
    }
    finishFormatChange();
}

void TFiscalPrinter::registerWithFormat12(const FormatSettings& before) {
    constexpr std::int64_t newFormat = 1 << 21, otherData = 1 << 6;
    std::int64_t modes = before.moreModes;
    if (FWUpdateFFDParams & Marking) modes |= 1 << 4;
    if (FWUpdateFFDParams & Pawnshop) modes |= 1 << 5;
    if (FWUpdateFFDParams & Insurance) modes |= 1 << 6;
    writeFormat({format12, modes, newFormat | otherData});

    RegistrationReasonCode = 4;
    INN = trim(ReadTableStr(table::Storage, 1, OwnerINN));
    KKTRegistrationNumber = trim(ReadTableStr(table::Storage, 1, RegistrationNumberKKT));
    TaxType = static_cast<int>(ReadTableInt(table::Storage, 1, TaxSystems));
    WorkMode = static_cast<int>(ReadTableInt(table::Storage, 1, Mode));
    logger_.Debug("FNBuildReregistrationReport");
    Check(FNBuildReregistrationReport());
}

void TFiscalPrinter::writeFormat(const FormatSettings& settings) {
    WriteTableInt(table::Regional, 1, formatField, settings.format);
    WriteTableInt(table::Storage, 1, MoreModes, settings.moreModes);
    WriteTableInt(table::Storage, 1, Reasons, settings.reasons);
}

// True when the register has been registered again after all.
bool TFiscalPrinter::settleFormatChange() {
    WaitForPrinting();
    Check(FNGetSerial());
    Check(FNGetExpirationTime());
    const bool isSameStorage = SerialNumber == unfinishedChange_->storage;
    if (isSameStorage && RegistrationNumber != unfinishedChange_->registrations) return true;
    if (isSameStorage) writeFormat(unfinishedChange_->before);
    unfinishedChange_.reset();
    return false;
}

void TFiscalPrinter::finishFormatChange() {
    unfinishedChange_.reset();
    WaitForPrinting();
    const std::string inn = ReadTableStr(table::Storage, 1, OperatorINN);
    logger_.Debug("INN OFD: {}", inn);
    if (const MarkingServer server = GetServerKMParams(inn); !server.Host.empty()) {
        logger_.Debug("Запись настроек сервера КМ");
        WriteTableStr(table::Operator, 1, 5, server.Host);
        WriteTableInt(table::Operator, 1, 6, server.Port);
    }
    printNotice({"ПРОИЗВЕДЕНА АВТОМАТИЧЕСКАЯ ПЕРЕРЕГИСТРАЦИЯ", "НА ФФД 1.2"}, 12);
    endNotice();
}

// Without the send lock between the questions: what it waits for is the exchange with the operator,
// which needs the lock itself.
void TFiscalPrinter::CheckForSendedDocuments(const std::stop_token& stop) {
    logger_.Debug("Ожидание отправки сообщений");
    const auto start = Clock::now();
    for (;;) {
        checkStop(stop);
        Check(FNGetInfoExchangeStatus());
        if (MessageCount == 0) break;
        std::this_thread::sleep_for(std::chrono::milliseconds(500));
        if (Clock::now() - start <= Minutes(FWUpdateFFDWaitInterval)) continue;
        printNotice({"ВНИМАНИЕ!", "НЕВОЗМОЖНО ПРОИЗВЕСТИ ПЕРЕРЕГИСТРАЦИЮ НА ФФД 1.2",
                     "ИЗ-ЗА ОТСУТСТВИЯ СВЯЗИ С ОФД", "", "ВОССТАНОВИТЕ СВЯЗЬ",
                     "СЛЕДУЮЩАЯ ПОПЫТКА ПЕРЕРЕГИСТРАЦИИ", "БУДЕТ ПРОИЗВЕДЕНА ПРИ ОТКРЫТИИ СМЕНЫ"},
                    12);
        endNotice();
        RaiseError(result::OtherFailure, GetRes(text::DocumentsNotSent));
    }
    logger_.Debug("Все документы отправлены");
}

void TFiscalPrinter::printNotice(std::initializer_list<const char*> lines, int linesToFeed) {
    Feed(2);
    for (const char* line : lines) Check(PrintText(line, true));
    Feed(linesToFeed);
}

void TFiscalPrinter::endNotice() {
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    FinishDocument();
    WaitForPrinting();
}

}  // namespace talvex
