/*
 * Turns a path into the list of firmware parts to be written. A plain file becomes one part; a
 * description is read as an ini file, and each of its sections file1, file2 and so on names one
 * more. Every part is read into memory, checked for size and against its own checksum if it has
 * one, and then copied into a temporary folder. Later CheckOriginal can compare the source with
 * what was read.
 */
#include "maintenance/firmware/FirmwareFile.h"

#include <fmt/format.h>

#include "foundation/BinUtils.h"
#include "foundation/DriverError.h"
#include "foundation/IniFile.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"
#include "maintenance/firmware/FirmwareStore.h"
#include "platform/Programs.h"

namespace talvex {

namespace {

constexpr int mostFiles = 100;

[[noreturn]] void refuse() { RaiseError(result::OtherFailure, GetRes(text::BadFirmware)); }

// CRC-32 from all ones, lowest bit first, without the usual inversion at the end.
std::uint32_t crc32(ByteView data) {
    std::uint32_t crc = 0xFFFF'FFFF;
    for (const std::uint8_t byte : data) {
        crc ^= byte;
        for (int bit = 0; bit < 8; ++bit) crc = crc >> 1 ^ (crc & 1 ? 0xEDB8'8320 : 0);
    }
    return crc;
}

// Files for DFU may end in a suffix with a checksum over all that comes before it.
bool contradictsItself(ByteView data) {
    // In a file of 1016 bytes the mark is looked for at 1008 to 1010 and the checksum at 1012 to
    // 1015, and the CRC runs over the first 1012 bytes. A file that is too short or has no mark
    // has nothing to contradict and passes.
    constexpr std::size_t suffix = 16, mark = 8, checksum = 4;
    if (data.size() < suffix || charactersOf(data.last(mark).first(3)) != "UFD") return false;
    return BinToInt(data, data.size() - checksum, checksum) !=
           crc32(data.first(data.size() - checksum));
}

Bytes readWhole(const Path& file) {
    std::error_code error;
    if (!std::filesystem::exists(file, error))
        RaiseError(result::FileNotFound, GetRes(text::FileNotFound));
    // The size is asked before reading, so that a huge file is not loaded only to be refused.
    if (!std::filesystem::is_regular_file(file) ||
        std::filesystem::file_size(file) > LargestFirmware)
        refuse();
    return readFile(file);
}

bool isDescription(const Path& file) {
    // Matches any extension with these letters in it, such as ".CPX" or ".cpx2".
    return toLower(file.extension().string()).find("cpx") != std::string::npos;
}

// A description names files, not places: it may come from anywhere.
Path placeOf(const std::string& name, const Path& description) {
    const bool isPlain = !name.empty() && name != "." && name != ".." &&
                         name.find_first_of("/\\") == std::string::npos;
    // A description may not name another one, which also rules out endless nesting.
    if (!isPlain || isDescription(name)) refuse();
    constexpr const char* folder = "comlex";
    const Path besideProgram = hostProgram().parent_path() / folder / name;
    // The folder beside the program wins over the one beside the description. The second path is
    // returned unchecked, and readWhole reports it if nothing is there.
    if (std::filesystem::exists(besideProgram)) return besideProgram;
    return description.parent_path() / folder / name;
}

}  // namespace

TFirmwareFile::TFirmwareFile(const Path& original)
    : original_(original), data_(readWhole(original)) {
    // The size is checked again because the file may have grown between the question and the
    // reading.
    if (data_.empty() || data_.size() > LargestFirmware || contradictsItself(data_)) refuse();
    // Copy() goes through folder_, so the folder has to exist before the data is written.
    folder_ = std::make_unique<TemporaryFolder>();
    replaceFile(Copy(), data_);
}

void TFirmwareFile::CheckOriginal() const {
    if (readWhole(original_) != data_) refuse();
}

std::vector<TFirmwarePart> ReadFirmware(const Path& file, bool saveTables) {
    std::vector<TFirmwarePart> parts;
    if (!isDescription(file)) {
        // The caller's saveTables counts only for a single file. In a description each section has
        // its own savetables, which is false if absent.
        parts.push_back({TFirmwareFile(file), saveTables});
        return parts;
    }
    if (!std::filesystem::exists(file))
        RaiseError(result::FileNotFound, GetRes(text::FileNotFound));
    const IniFile description = IniFile::Load(file);
    // Without the key the count is 0 and the list stays empty.
    const int count = description.ReadInteger("main", "filescount", 0);
    if (count > mostFiles) refuse();
    std::size_t size = 0;
    for (int i = 1; i <= count; ++i) {
        const std::string section = fmt::format("file{}", i);
        const std::string name = description.ReadString(section, "name").value_or("");
        parts.push_back({TFirmwareFile(placeOf(name, file)),
                         description.ReadBool(section, "savetables", false)});
        size += parts.back().File.Data().size();
        // The limit for one file holds for the sum as well: 40 and 30 MiB pass singly, but 70 MiB
        // together exceed 64.
        if (size > LargestFirmware) refuse();
    }
    return parts;
}

}  // namespace talvex
