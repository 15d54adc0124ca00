// What texts of the register itself mean in another language. Each driver object has such a table,
// which learns: a text that is new is added as its own translation, for a translator to replace.
// The table is two files with a text a line, DevMessages.rus and DevMessages.eng, which all
// accounts share that may write in their folder; nothing is written while it does not exist. One
// thread at a time.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

#include "foundation/Folders.h"
#include "foundation/TextLines.h"

namespace talvex {

class TTranslation {
  public:
    explicit TTranslation(Path folder = GetModulePath() / "Languages")
        : folder_(std::move(folder)) {}

    void Load();  // failures are logged

    // Finds the text in any letter case and without the blanks around it. What is learnt is in the
    // files when this returns.
    std::string Translate(std::string_view text);

  private:
    const std::string* find(std::string_view source) const;
    void learn(const std::string& source);
    void add(const std::string& source);
    void readFiles();
    void writeFiles() const;

    Path folder_;
    TextLines sources_, translations_;  // as many lines each; an empty line translates nothing
    std::unordered_map<std::string, std::size_t> lines_;  // by the source in small letters
};

}  // namespace talvex
