/*
 * Reads a settings file into sections of entries, lets callers look up and change them in memory,
 * and writes them back in the same order. Changes reach the disk only through Save. Lines that are
 * no settings travel along as entries with an empty key, which findNamed passes over.
 */
#include "foundation/IniFile.h"

#include <algorithm>

#include "foundation/Text.h"
#include "foundation/TextLines.h"
#include "platform/SettingsStore.h"

namespace talvex {

namespace {

bool sameName(std::string_view a, std::string_view b) {
    constexpr IgnoringCase less;
    // Equal means that neither name sorts before the other.
    return !less(a, b) && !less(b, a);
}

IniFile::Entry entryOf(std::string_view line) {
    const auto sign = line.find('=');
    const std::string_view key = trim(line.substr(0, sign));
    // The whole line is kept untrimmed as the value, and Save writes it back as it was. A setting
    // loses the spaces around its key and value: "Lang = EN" is saved as "Lang=EN".
    if (key.empty() || key.starts_with(';') || sign == std::string_view::npos)
        return {{}, std::string(line)};
    return {std::string(key), std::string(trim(line.substr(sign + 1)))};
}

// Works on sections and on their entries, which name themselves by the given member.
template <class Items, class Member>
auto findNamed(Items& items, Member member, std::string_view name) {
    return std::find_if(items.begin(), items.end(), [&](const auto& item) {
        return !(item.*member).empty() && sameName(item.*member, name);
    });
}

}  // namespace

std::string_view IniFile::Entry::Text() const {
    // A lone quote is both first and last character, so a pair needs a size above 1.
    const bool quoted = value.size() > 1 && value.front() == value.back() &&
                        (value.front() == '"' || value.front() == '\'');
    return quoted ? std::string_view(value).substr(1, value.size() - 2) : value;
}

IniFile IniFile::Load(const Path& file) {
    const TextLines text = ReadTextLines(file);
    IniFile result;
    result.isUtf8_ = text.isUtf8;
    for (const auto& line : text.lines) {
        const std::string_view content = trim(line);
        if (content.starts_with('[') && content.ends_with(']')) {
            result.sections_.push_back({std::string(content.substr(1, content.size() - 2)), {}});
            continue;
        }
        // Lines above the first header need a section to go into; Save writes no header for it.
        if (result.sections_.empty()) result.sections_.emplace_back();
        result.sections_.back().entries.push_back(entryOf(line));
    }
    return result;
}

void IniFile::Save(const Path& file, Access access) const {
    TextLines text = {{}, isUtf8_};
    for (const auto& [name, entries] : sections_) {
        if (!name.empty()) text.lines.push_back("[" + name + "]");
        for (const auto& [key, value] : entries)
            text.lines.push_back(key.empty() ? value : key + "=" + value);
    }
    WriteTextLines(file, text, access);
}

std::optional<std::string> IniFile::ReadString(std::string_view section,
                                               std::string_view key) const {
    const auto found = findNamed(sections_, &Section::name, section);
    if (found == sections_.end()) return std::nullopt;
    const auto entry = findNamed(found->entries, &Entry::key, key);
    if (entry == found->entries.end()) return std::nullopt;
    return std::string(entry->Text());
}

std::int32_t IniFile::ReadInteger(std::string_view section, std::string_view key,
                                  std::int32_t usual) const {
    const auto value = textToInteger(ReadString(section, key).value_or(""));
    const auto result = static_cast<std::int32_t>(value.value_or(usual));
    // A number too wide for 32 bits is changed by the cast and no longer equals the result, so the
    // usual value is returned. A missing value compares unequal as well.
    return value == result ? result : usual;
}

void IniFile::WriteString(std::string_view section, std::string_view key, std::string_view value) {
    auto found = findNamed(sections_, &Section::name, section);
    // insert invalidates the old iterator, so the one it returns must be used from here on. The
    // new section goes last.
    if (found == sections_.end())
        found = sections_.insert(found, Section{std::string(section), {}});
    const auto entry = findNamed(found->entries, &Entry::key, key);
    if (entry != found->entries.end()) {
        // Quotes that stood around the old value are not put back.
        entry->value = value;
    } else {
        found->entries.push_back({std::string(key), std::string(value)});
    }
}

void IniFile::EraseSection(std::string_view section) {
    const auto found = findNamed(sections_, &Section::name, section);
    // Removes just the first section of that name; a later one alike would then be found.
    if (found != sections_.end()) sections_.erase(found);
}

}  // namespace talvex
