// Settings files of sections with keys and values. Names are found whatever their letter case, the
// first of two alike counts, and what a program does not know stays as it is when it writes.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/Files.h"

namespace talvex {

class IniFile {
  public:
    struct Entry {
        std::string key;  // empty for a comment and whatever else is not a setting
        std::string value;

        std::string_view Text() const;  // the value without a pair of quotes around it
    };
    struct Section {
        std::string name;
        std::vector<Entry> entries;
    };

    static IniFile Load(const Path& file);  // a missing file is empty
    void Save(const Path& file, Access access = Access::OwnerOnly) const;

    const std::vector<Section>& Sections() const { return sections_; }
    std::optional<std::string> ReadString(std::string_view section, std::string_view key) const;
    // What is missing or no number gives the usual value.
    std::int32_t ReadInteger(std::string_view section, std::string_view key,
                             std::int32_t usual) const;
    bool ReadBool(std::string_view section, std::string_view key, bool usual) const {
        return ReadInteger(section, key, usual) != 0;
    }
    void WriteString(std::string_view section, std::string_view key, std::string_view value);
    void EraseSection(std::string_view section);

  private:
    std::vector<Section> sections_;  // the first has no name: what stands above all others
    bool isUtf8_ = false;
};

}  // namespace talvex
