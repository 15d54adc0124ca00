#include "maintenance/firmware/UpdateNotes.h"

#include <fmt/chrono.h>
#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <functional>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/tables/PrinterTableFormats.h"
#include "commands/tables/TableTransfer.h"
#include "foundation/DeviceValues.h"
#include "foundation/Folders.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "foundation/StorageRoot.h"
#include "foundation/Texts.h"
#include "maintenance/firmware/FirmwareStore.h"
#include "platform/Date.h"
#include "platform/Machine.h"

namespace talvex {

namespace {

const TLogger logger("TUpdateNotes");

constexpr const char *owedTables = ".owed", *written = " written", *notLast = " not last";

// Files are named by letters and digits of what the register calls its number.
std::string fileNameOf(const std::string& serialNumber) {
    std::string name;
    std::copy_if(serialNumber.begin(), serialNumber.end(), std::back_inserter(name), [](char c) {
        return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
    });
    return name.empty() ? "0" : name;
}

Path notesFolder() {
    const Path folder = settingsFolder() / updateNotes;
    createFolder(folder, salesAccess());
    // Only root can provide the machine's.
    return isWritable(folder) ? folder : userDataFolder();
}

// New firmware may tell the number without the zeros in front.
Path noteOf(const std::string& serialNumber, const char* extension) {
    const std::string name = fileNameOf(serialNumber);
    const std::size_t zeros = std::min(name.find_first_not_of('0'), name.size() - 1);
    return notesFolder() / (name.substr(zeros) + extension);
}

// One that cannot be read costs no more than writing a firmware once again.
std::string textOf(const Path& file) try {
    return std::string(charactersOf(readFileIfAny(file).value_or(Bytes())));
} catch (const std::system_error& error) {
    logger.Error("{}", error.what());
    return {};
}

std::string today() { return ShortDate(toDate(localNow().time).value_or(0)); }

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

// "17.1.17, 6.1.1": table, row and field, as people find them in the tables dialog.
std::string namesOf(const TPrinterTables& tables) {
    constexpr std::size_t most = 100;
    std::string names;
    for (const TPrinterTable& table : tables.Items)
        for (const TField& field : table.Fields.Items) {
            if (names.size() > most) return names + "...";
            names += fmt::format("{}{}.{}.{}", names.empty() ? "" : ", ", field.Table, field.Row,
                                 field.Number);
        }
    return names;
}

bool isShiftClosed(TFiscalPrinter& p) {
    return p.GetECRStatus() == result::Success && p.FECRMode == mode::ShiftClosed;
}

// With the shift closed these are about the value itself. All others may pass: a busy printer,
// paper, a password, lost memory.
bool isRefusedForGood(const TField& field) {
    constexpr int notForThisModel = 0x36, wrongLength = 0x7E, lockedInThisMode = 0xC7;
    const int code = field.Refusal;
    return code == refusal::Parameters || code == refusal::NoSuchTable || code == notForThisModel ||
           code == wrongLength || code == lockedInThisMode;
}

TPrinterTables without(TPrinterTables tables, const std::function<bool(const TField&)>& isLeftOut) {
    for (TPrinterTable& table : tables.Items) {
        std::erase_if(table.Fields.Items, isLeftOut);
        table.Selected = !table.Fields.Items.empty();
    }
    return tables;
}

}  // namespace

TUpdateNotes::TUpdateNotes(const std::string& serialNumber)
    : saved_(GetBackupTablesPath() / (fileNameOf(serialNumber) + ".csv")),
      owed_(noteOf(serialNumber, owedTables)),
      firmware_(noteOf(serialNumber, ".firmware")),
      lock_(NamedLock::besideFile(owed_)) {
    if (!lock_.lockFor(std::chrono::seconds(1)))
        throw std::runtime_error("Другая программа не заканчивает обновление прошивки");
    guard_ = std::unique_lock(lock_, std::adopt_lock);
}

void TUpdateNotes::SaveTables(TFiscalPrinter& p) const {
    TPrinterTables tables;
    p.Check(tables::ReadTables(p, tables));
    if (OwesTables()) {
        TPrinterTables owed = tables;
        TCsvPrinterTableFormat().LoadFromFile(owed_, owed);
        for (const TPrinterTable& table : owed.Items)
            for (const TField& field : table.Fields.Items)
                if (TField* own =
                        tables.ItemByNumber(table.Number)->Fields.Find(field.Number, field.Row))
                    own->Value = field.Value;
    }
    std::filesystem::create_directories(saved_.parent_path());
    keepOlder(saved_);
    TCsvPrinterTableFormat().SaveToFile(saved_, tables);
}

void TUpdateNotes::owe(const Path& tables) const {
    replaceFile(owed_, readFile(tables), salesAccess());
}

bool TUpdateNotes::OwesTables() const {
    std::error_code error;
    return std::filesystem::is_regular_file(owed_, error);
}

bool TUpdateNotes::IsAnythingOwed() {
    std::error_code error;
    return std::ranges::any_of(
        std::filesystem::directory_iterator(notesFolder(), error),
        [](const auto& file) { return file.path().extension() == owedTables; });
}

TUpdateNotes::Refusals TUpdateNotes::GiveTablesBack(TFiscalPrinter& p, bool mayGiveUp) const {
    if (!OwesTables()) return {};
    TPrinterTables owed = writeOwed(p);
    Refusals refusals;
    if (mayGiveUp && owed.HasSelected() && !isInsidePackage() && isShiftClosed(p)) {
        p.Known().fields.clear();  // another program may have replaced the firmware that told them
        owed = writeOwed(p);       // the last pass: a value may have needed one that came behind it
        const TPrinterTables lost = without(owed, std::not_fn(isRefusedForGood));
        if (lost.HasSelected() && isShiftClosed(p)) {
            owed = without(owed, isRefusedForGood);
            oweOnly(owed);
            refusals.GivenUp =
                Format(GetRes("Прошивка ККТ не принимает настройки %s, они не восстановлены"),
                       namesOf(lost));
            logger.Error("{}", refusals.GivenUp);
        }
    }
    if (owed.HasSelected())
        refusals.Owed =
            Format(GetRes("ККТ не приняла настройки %s. Они будут записаны после закрытия смены"),
                   namesOf(owed));
    return refusals;
}

TPrinterTables TUpdateNotes::writeOwed(TFiscalPrinter& p) const {
    TPrinterTables refused;
    if (!std::filesystem::is_empty(owed_)) {  // as of a register without tables
        const Kept host(p.FileName);
        p.FileName = owed_.string();
        p.Check(tables::RestoreTables(p, refused));
    }
    oweOnly(refused);
    return refused;
}

void TUpdateNotes::oweOnly(const TPrinterTables& tables) const {
    if (!tables.HasSelected()) return void(std::filesystem::remove(owed_));
    TCsvPrinterTableFormat().SaveToFile(owed_, tables);
    owe(owed_);
}

void TUpdateNotes::NoteFirmware(const std::string& sha256, bool isWritten, bool isLast) const {
    const std::string line = fmt::format("{} {}{}{}\n", today(), sha256, isWritten ? written : "",
                                         isLast ? "" : notLast);
    replaceFile(firmware_, bytesOf(textOf(firmware_) + line), salesAccess());
}

// Also when the package has broken off: the firmware that it leads to may take what this one
// doesn't.
bool TUpdateNotes::isInsidePackage() const {
    const std::string known = textOf(firmware_);
    const std::size_t part = known.rfind(notLast);
    return part != known.npos && known.find(std::string(written) + "\n", part) == known.npos;
}

bool TUpdateNotes::AllowUpdate(const std::string& sha256) const {
    const std::string known = textOf(firmware_);
    return known.find(today()) == known.npos && known.find(sha256 + written) == known.npos;
}

}  // namespace talvex
