/*
 * Holds the list of known command codes, each with a name, a working time-out and a default one.
 * The constructor fills it from the code ranges, and later calls change only the working time-outs
 * and TimeoutsUsing. Saving and loading share the section and key names, so a saved file reads
 * back into the same entries.
 */
#include "commands/CommandCatalogue.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <string_view>

#include "foundation/IniFile.h"
#include "foundation/Vocabulary.h"

namespace talvex {

namespace {

// Both ends belong to the range: 0x01 to 0x03 makes three commands.
struct CodeRange {
    int first;
    int last;
};

// The order is what the host browses by index.
constexpr CodeRange knownCodes[] = {
    {0x01, 0x03},     {0x0D, 0x2F},     {0x40, 0x43},     {0x50, 0x51},     {0x57, 0x57},
    {0x60, 0x6A},     {0x70, 0x7E},     {0x80, 0x8D},     {0x90, 0x9B},     {0x9E, 0xBC},
    {0xC0, 0xC4},     {0xD0, 0xD0},     {0xE0, 0xE0},     {0xD1, 0xD1},     {0xF0, 0xF1},
    {0xF7, 0xF7},     {0xFC, 0xFC},     {0xFE, 0xFE},     {0xFD, 0xFD},     {0xFF01, 0xFF0D},
    {0xFF30, 0xFF43}, {0xFF45, 0xFF4E}, {0xFF50, 0xFF52}, {0xFF60, 0xFF69}, {0xFF70, 0xFF75},
};

constexpr std::string_view timeoutKey = "Timeout", paramsSection = "Params", usageKey = "Usage";

// Upper-case hexadecimal of at least two digits: 1 gives "01", 0xFF01 gives "FF01". Another format
// would no longer find the sections of files already saved.
std::string sectionOf(int code) { return fmt::format("{:02X}", code); }

int readInteger(const IniFile& file, std::string_view section, std::string_view key,
                int otherwise) {
    const auto text = file.ReadString(section, key);
    int value = otherwise;
    // `from_chars` leaves `value` alone when the text does not begin with a number or the number
    // is too large, so `otherwise` stands. "250 ms" reads as 250.
    if (text) std::from_chars(text->data(), text->data() + text->size(), value);
    return value;
}

}  // namespace

TPrinterCommands::TPrinterCommands() {
    for (const CodeRange& range : knownCodes)
        for (int code = range.first; code <= range.last; ++code) {
            const int timeout = GetCommandTimeout(code);
            commands_.push_back({code, GetCommandName(code), timeout, timeout});
        }
}

TPrinterCommand* TPrinterCommands::GetItem(int index) {
    // No method adds or removes entries after the constructor, so the pointer stays good while the
    // catalogue lives.
    return index >= 0 && index < GetCount() ? &commands_[index] : nullptr;
}

const TPrinterCommand* TPrinterCommands::ItemByCode(int code) const {
    // Searched one by one, since the list is not sorted: 0xD1 comes after 0xE0.
    const auto found = std::find_if(commands_.begin(), commands_.end(),
                                    [code](const TPrinterCommand& c) { return c.Code == code; });
    return found == commands_.end() ? nullptr : &*found;
}

void TPrinterCommands::SetTimeout(int milliseconds) {
    for (TPrinterCommand& command : commands_) command.Timeout = milliseconds;
}

void TPrinterCommands::SetDefTimeout() {
    for (TPrinterCommand& command : commands_) command.Timeout = command.DefTimeout;
}

void TPrinterCommands::LoadFromFile(const Path& name) {
    if (!std::filesystem::exists(name)) return;
    const IniFile file = IniFile::Load(name);
    // A command without a readable time-out in the file goes back to its default, not to the value
    // it had before loading.
    for (TPrinterCommand& command : commands_)
        command.Timeout =
            readInteger(file, sectionOf(command.Code), timeoutKey, command.DefTimeout);
    TimeoutsUsing = readInteger(file, paramsSection, usageKey, 0);
}

void TPrinterCommands::SaveToFile(const Path& name) const {
    IniFile file;
    for (const TPrinterCommand& command : commands_) {
        const std::string section = sectionOf(command.Code);
        // For people who open the file; loading ignores it.
        file.WriteString(section, "Name", command.Name);
        file.WriteString(section, timeoutKey, std::to_string(command.Timeout));
    }
    file.WriteString(paramsSection, usageKey, std::to_string(TimeoutsUsing));
    file.Save(name, Access::Everyone);  // whoever runs the till
}

}  // namespace talvex
