/*
 * Moves a register to the newer document format by registering it again. NeedToChangeToFFD12 first
 * clears up a change that was cut off, then decides whether a new one is due. ChangeToFFD12 waits
 * until all documents are sent, notes the old settings under the storage's number, writes the new
 * ones and registers. Afterwards, or after a failure, settle compares the number of registrations
 * with the noted one to learn what happened, and finish completes the work. Results of the storage
 * commands travel through the properties of printer_, so each must be read before another command
 * replaces it.
 */
#include "commands/storage/FormatChange.h"

#include <fmt/format.h>

#include <chrono>
#include <thread>
#include <vector>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/paper/Paper.h"
#include "commands/storage/OperatorExchange.h"
#include "commands/storage/Storage.h"
#include "fiscaldata/MarkingServers.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/StorageRoot.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

using Clock = std::chrono::steady_clock;
using Minutes = std::chrono::duration<double, std::ratio<60>>;

constexpr int format12 = 4;  // as the register's setting has it
constexpr int modelLeftAlone = 152;

constexpr int formatField = 17;

// Field numbers in row 1 of table::Storage.
enum StorageField {
    OwnerINN = 2,
    RegistrationNumberKKT = 3,
    TaxSystems = 5,
    Mode = 6,
    OperatorINN = 12,
    MoreModes = 21,
    Reasons = 22,
};

// Bits of FWUpdateFFDParams. A value of 5, for example, allows the change and adds the pawnshop
// mode, but not marking.
enum Choice { Allowed = 1 << 0, Marking = 1 << 1, Pawnshop = 1 << 2, Insurance = 1 << 3 };

// An account that may not change the machine's settings has its own.
std::vector<SettingsRoot> settingsRoots() {
    // The driver's usual root comes first. Where that is already the user's, it is the only one.
    std::vector<SettingsRoot> roots = {GetRegRootKey(GetStorageType())};
    if (roots[0] != SettingsRoot::User) roots.push_back(SettingsRoot::User);
    return roots;
}
std::string notesKey() { return fmt::format("{}\\FormatChange", settingsKey); }

void checkStop(const std::stop_token& stop) {
    if (stop.stop_requested()) RaiseError(result::OtherFailure, "Update aborted");
}

}  // namespace

// The field that holds the format depends on the model: there are two places in table::Service,
// and table::Regional serves for the rest.
std::int64_t FormatChange::ReadFFDVersion() {
    constexpr int modelWithOwnField = 19;
    const int model = printer_.GetPrinterModel().ModelID;
    if (model == modelWithOwnField) return printer_.ReadTableInt(table::Service, 1, 4);
    if (IsModelType2(model)) return printer_.ReadTableInt(table::Service, 1, 29);
    return printer_.ReadTableInt(table::Regional, 1, formatField);
}

bool FormatChange::NeedToChangeToFFD12() {
    const Kept host(static_cast<CopiedState&>(printer_));
    // This comes before every check, so a change that was begun is ended even if the setting has
    // been switched off since.
    endBegun();
    if (!(printer_.FWUpdateFFDParams & Allowed)) {
        logger_.Debug("FWUpdateFFDParams is off");
        return false;
    }
    logger_.Debug("FWUpdateFFDParams is on");
    const int model = printer_.GetPrinterModel().ModelID;
    if (IsModelType2(model) || model == modelLeftAlone) return false;

    logger_.Debug("Проверка версии ФФД");
    const std::int64_t version = ReadFFDVersion();
    logger_.Debug("Current FFD Version: {}", version);
    // The largest value the register accepts in this field shows what its firmware knows. With a
    // maximum of 4 and a current 2 the change is due; with a maximum of 2, or a current 4, it is
    // not.
    const std::uint64_t newest = printer_.describeField(table::Regional, formatField).MaxValue;
    logger_.Debug("Current Firmware FFD version: {}", newest);
    if (newest != format12 || version == format12) return false;
    // With an open shift the register would refuse, but only after the reports that come first.
    printer_.Check(printer_.GetShortECRStatus());
    if (printer_.FECRMode != mode::ShiftClosed) return false;
    logger_.Debug("Необходимо обновление версии ФФД");
    return true;
}

// What a register refuses once it may refuse each time, and then no shift would ever open again.
void FormatChange::endBegun() try {
    // When settle returns false there is nothing to finish: the old settings are back, or the note
    // belongs to another storage.
    if (const auto change = findBegun(); change && settle(*change)) finish(*change);
} catch (const EDriverError& error) {
    // Negative codes are not refusals by the register, so they go on to the caller.
    if (error.ErrorCode() < 0) throw;
    logger_.Error("{}", error.what());
}

// A stop is heeded only up to the end of the second wait for the documents. From the note onwards
// the change runs through, whatever the token says.
void FormatChange::ChangeToFFD12(const std::stop_token& stop) {
    checkStop(stop);
    // The host may have set taxes and texts for the receipt before which the shift opens.
    const Kept host(static_cast<CopiedState&>(printer_));
    logger_.Debug("Перерегистрация ККТ на ФФД 1.2");
    printNotice(
        {"ПРОИЗВОДИТСЯ ПЕРЕРЕГИСТРАЦИЯ ККТ НА ФФД 1.2", "НЕ ОТКЛЮЧАЙТЕ ПИТАНИЕ КАССЫ И КОМПЬЮТЕРА",
         "ДОЖДИТЕСЬ ПЕЧАТИ СООБЩЕНИЯ", "О ЗАВЕРШЕНИИ ПЕРЕРЕГИСТРАЦИИ"},
        14);
    // The wait is made twice, because the report built in between has to reach the operator as
    // well before the registration.
    CheckForSendedDocuments(stop);
    printer_.Check(storage::FNBuildCalculationStateReport(printer_));
    printer_.letPrinterFinish();
    CheckForSendedDocuments(stop);

    // These two calls supply the SerialNumber and RegistrationNumber that go into the note.
    printer_.Check(storage::FNGetSerial(printer_));
    printer_.Check(storage::FNGetExpirationTime(printer_));
    const Begun change = {
        .storage = printer_.SerialNumber,
        .registrations = printer_.RegistrationNumber,
        .before = {.format = printer_.ReadTableInt(table::Regional, 1, formatField),
                   .moreModes = printer_.ReadTableInt(table::Storage, 1, MoreModes),
                   .reasons = printer_.ReadTableInt(table::Storage, 1, Reasons)},
    };
    // The note must precede the first write to the tables. Without it, a power failure would leave
    // new settings and no record of the old ones.
    note(change);
    try {
        registerWithFormat12(change.before);
    } catch (const std::exception& error) {
        logger_.Error("{}", error.what());
        bool done = false;
        try {
            // An error does not prove that the registration failed, since only its answer may have
            // been lost. So the register is asked before giving up.
            done = settle(change);
        } catch (const std::exception& unsettled) {
            logger_.Error("{}", unsettled.what());
        }
        // The first error is raised here, not the one from settle, whose handler has already
        // ended. If settle itself failed, the note remains for the next opening of a shift.
        if (!done) throw;
    }
    finish(change);
}

void FormatChange::registerWithFormat12(const RegisterSettings& before) {
    constexpr std::int64_t newFormat = 1 << 21, otherData = 1 << 6;
    std::int64_t modes = before.moreModes;
    // Modes are only added. With moreModes 1 and the parameters 3, which are Allowed and Marking,
    // the result is 1 | 16 = 17. A mode the register already has stays on even if its bit is
    // missing in the parameters.
    if (printer_.FWUpdateFFDParams & Marking) modes |= 1 << 4;
    if (printer_.FWUpdateFFDParams & Pawnshop) modes |= 1 << 5;
    if (printer_.FWUpdateFFDParams & Insurance) modes |= 1 << 6;
    // The reasons written here are 2097152 + 64 = 2097216.
    writeFormat({format12, modes, newFormat | otherData});

    printer_.RegistrationReasonCode = 4;
    // The report takes its data from these properties, so they are filled from the register's own
    // tables. What the host may have set there must not get into the registration.
    printer_.INN = trim(printer_.ReadTableStr(table::Storage, 1, OwnerINN));
    printer_.KKTRegistrationNumber =
        trim(printer_.ReadTableStr(table::Storage, 1, RegistrationNumberKKT));
    printer_.TaxType = static_cast<int>(printer_.ReadTableInt(table::Storage, 1, TaxSystems));
    printer_.WorkMode = static_cast<int>(printer_.ReadTableInt(table::Storage, 1, Mode));
    logger_.Debug("FNBuildReregistrationReport");
    printer_.Check(storage::FNBuildReregistrationReport(printer_));
}

// Serves both to set the new format and to put the old one back. The three writes are separate, so
// a failure between them leaves a mixture, which the note allows to be undone.
void FormatChange::writeFormat(const RegisterSettings& settings) {
    printer_.WriteTableInt(table::Regional, 1, formatField, settings.format);
    printer_.WriteTableInt(table::Storage, 1, MoreModes, settings.moreModes);
    printer_.WriteTableInt(table::Storage, 1, Reasons, settings.reasons);
}

// True when the register has been registered again after all.
bool FormatChange::settle(const Begun& change) {
    printer_.letPrinterFinish();
    printer_.Check(storage::FNGetSerial(printer_));
    printer_.Check(storage::FNGetExpirationTime(printer_));
    // Another storage is in the register now. Its settings are left alone, and the note is kept
    // for the storage it belongs to.
    if (printer_.SerialNumber != change.storage) return false;
    // With 1 noted and 2 reported, the registration took place. The note stays until finish has
    // done its part.
    if (printer_.RegistrationNumber != change.registrations) return true;
    writeFormat(change.before);
    // Only after the old settings are back: if a write fails, the note survives and the next
    // attempt repeats it.
    forget(change);
    return false;
}

void FormatChange::finish(const Begun& change) {
    printer_.letPrinterFinish();
    const std::string inn = printer_.ReadTableStr(table::Storage, 1, OperatorINN);
    logger_.Debug("INN OFD: {}", inn);
    // For an operator without a known marking server the host is empty, and the register keeps the
    // address it has.
    if (const MarkingServer server = GetServerKMParams(inn); !server.Host.empty()) {
        logger_.Debug("Запись настроек сервера КМ");
        printer_.WriteTableStr(table::Operator, 1, 5, server.Host);
        printer_.WriteTableInt(table::Operator, 1, 6, server.Port);
    }
    // The server's address is written by now, so an interruption before this point repeats that
    // step. The notice comes afterwards, and a failure while printing it does not make the change
    // count as unfinished.
    forget(change);
    printNotice({"ПРОИЗВЕДЕНА АВТОМАТИЧЕСКАЯ ПЕРЕРЕГИСТРАЦИЯ", "НА ФФД 1.2"}, 12);
    endNotice();
}

// Of the storage that the register has now: a program may serve several registers.
std::optional<FormatChange::Begun> FormatChange::findBegun() {
    // The notes in memory come first. Inserting does not replace a key that is present, so they
    // win over stored ones, and the first root wins over the user's.
    SettingsKey notes = notes_;
    for (const SettingsRoot root : settingsRoots()) try {
            const SettingsKey settings = readSettings(root);
            if (const SettingsKey* stored = settings.find(notesKey()))
                notes.keys.insert(stored->keys.begin(), stored->keys.end());
        } catch (const std::exception& error) {
            logger_.Error("{}", error.what());
        }
    // Without notes the register is not asked at all, which is the usual case.
    if (notes.keys.empty()) return std::nullopt;
    printer_.Check(storage::FNGetSerial(printer_));
    const SettingsKey* found = notes.find(printer_.SerialNumber);
    if (!found) return std::nullopt;
    const auto registrations = found->get<std::int32_t>("Registrations");
    const auto format = found->get<std::int32_t>("Format");
    const auto moreModes = found->get<std::int32_t>("MoreModes");
    const auto reasons = found->get<std::int32_t>("Reasons");
    // A note that lacks a value cannot restore the settings and is treated as none.
    if (!registrations || !format || !moreModes || !reasons) return std::nullopt;
    // The reasons are stored as 32 signed bits. Going through the unsigned type keeps a set top
    // bit from making the number negative: a stored -2147483648 becomes 2147483648 again.
    return Begun{printer_.SerialNumber,
                 *registrations,
                 {*format, *moreModes, static_cast<std::uint32_t>(*reasons)}};
}

void FormatChange::note(const Begun& change) {
    changeNotes([&](SettingsKey& notes) {
        notes.make(change.storage).values = {
            {"Registrations", change.registrations},
            {"Format", static_cast<std::int32_t>(change.before.format)},
            {"MoreModes", static_cast<std::int32_t>(change.before.moreModes)},
            {"Reasons", static_cast<std::int32_t>(change.before.reasons)},
        };
    });
}

void FormatChange::forget(const Begun& change) {
    changeNotes([&](SettingsKey& notes) { notes.remove(change.storage); });
}

// The copy in memory changes first, so this object knows of the change even if no root can be
// written. Each root is tried by itself, and a failure is logged without stopping the change.
void FormatChange::changeNotes(const std::function<void(SettingsKey&)>& change) {
    change(notes_);
    for (const SettingsRoot root : settingsRoots()) try {
            changeSettings(root, [&](SettingsKey& settings) { change(settings.make(notesKey())); });
        } catch (const std::exception& error) {
            logger_.Error("{}{}", GetRes(text::WriteParamsFailed), error.what());
        }
}

// Where the driver carries the documents to the operator, it does so here.
void FormatChange::CheckForSendedDocuments(const std::stop_token& stop) {
    logger_.Debug("Ожидание отправки сообщений");
    const auto start = Clock::now();
    for (;;) {
        checkStop(stop);
        printer_.Check(storage::FNGetInfoExchangeStatus(printer_));
        if (printer_.MessageCount == 0) break;
        printer_.Exchange().deliverNow();
        std::this_thread::sleep_for(std::chrono::milliseconds(500));
        // The time is checked after a delivery, so at least one is tried even with an interval of
        // 0. The interval counts in minutes, on a clock that does not jump when the system time is
        // set.
        if (Clock::now() - start <= Minutes(printer_.FWUpdateFFDWaitInterval)) continue;
        printNotice({"ВНИМАНИЕ!", "НЕВОЗМОЖНО ПРОИЗВЕСТИ ПЕРЕРЕГИСТРАЦИЮ НА ФФД 1.2",
                     "ИЗ-ЗА ОТСУТСТВИЯ СВЯЗИ С ОФД", "", "ВОССТАНОВИТЕ СВЯЗЬ",
                     "СЛЕДУЮЩАЯ ПОПЫТКА ПЕРЕРЕГИСТРАЦИИ", "БУДЕТ ПРОИЗВЕДЕНА ПРИ ОТКРЫТИИ СМЕНЫ"},
                    12);
        endNotice();
        // Nothing has been noted or written to the tables yet, so the register simply stays with
        // its old format.
        RaiseError(result::OtherFailure, GetRes(text::DocumentsNotSent));
    }
    logger_.Debug("Все документы отправлены");
}

// What comes next would be refused while the paper is still being fed.
void FormatChange::printNotice(std::initializer_list<const char*> lines, int linesToFeed) {
    paper::Feed(printer_, 2);
    for (const char* line : lines) printer_.Check(paper::PrintText(printer_, line, true));
    paper::Feed(printer_, linesToFeed);
    printer_.letPrinterFinish();
}

// Kept apart from printNotice because the first notice of a change is followed by reports, and
// only the closing ones end the document.
void FormatChange::endNotice() {
    paper::FinishDocument(printer_);
    printer_.letPrinterFinish();
}

}  // namespace talvex
