/*
 * Looks texts up in two parallel lists of lines, through an index from the source in small letters
 * to its line number. A text that is not found is learnt: the files are read again under a named
 * lock, the text is appended to both lists and the files are written. When that cannot be done, it
 * is learnt in memory only. The index holds positions, so the lists and the index must change
 * together.
 */
#include "foundation/Translation.h"

#include <algorithm>
#include <mutex>

#include "foundation/CodePage.h"
#include "foundation/Log.h"
#include "foundation/Text.h"
#include "platform/NamedLock.h"

namespace talvex {

namespace {

// Any other text would not come back from its line as it was.
bool fitsALine(std::string_view text) {
    return !text.empty() && text.find_first_of("\r\n") == std::string_view::npos &&
           decode(encode(text, AnsiPage), AnsiPage) == text;
}

}  // namespace

void TTranslation::Load() try { readFiles(); } catch (const std::exception& error) {
    Logger().Write(LogLevel::Error, fmt::format("TTranslation.Load {}", error.what()));
}

std::string TTranslation::Translate(std::string_view text) {
    const std::string source(trim(text));
    if (!fitsALine(source)) return std::string(text);
    if (!find(source)) learn(source);
    // Looked up again after learning, which may replace or enlarge the lists and so leave an
    // earlier pointer dangling.
    const std::string* translation = find(source);
    return translation->empty() ? source : *translation;
}

const std::string* TTranslation::find(std::string_view source) const {
    const auto found = lines_.find(toLower(source));
    return found == lines_.end() ? nullptr : &translations_.lines[found->second];
}

void TTranslation::learn(const std::string& source) {
    std::error_code error;
    if (std::filesystem::is_directory(folder_, error)) try {
            // Read anew, so that nothing is lost of what others learnt or translated meanwhile.
            NamedLock lock = NamedLock::besideFile(folder_ / "DevMessages");
            const std::lock_guard guard(lock);
            // Replaces the whole table, so texts that were learnt in memory only are dropped here
            // and learnt again when they are next asked for.
            readFiles();
            if (find(source)) return;
            add(source);
            writeFiles();
            return;
        } catch (const std::exception& error) {
            Logger().Write(LogLevel::Error, fmt::format("TTranslation.Save {}", error.what()));
        }
    // Reached without the folder or after a failure. If only the writing failed, the text is in
    // the table already and must not get a second line.
    if (!find(source)) add(source);
}

void TTranslation::add(const std::string& source) {
    // The size before the two push_backs is the number of the new line, so this comes first.
    lines_.emplace(toLower(source), sources_.lines.size());
    sources_.lines.push_back(source);
    translations_.lines.push_back(source);
}

void TTranslation::readFiles() {
    TextLines sources = ReadTextLines(folder_ / "DevMessages.rus");
    TextLines translations = ReadTextLines(folder_ / "DevMessages.eng");
    const std::size_t count = std::max(sources.lines.size(), translations.lines.size());
    // The shorter list is filled up with empty lines: with 3 sources and 2 translations the third
    // source translates to itself.
    sources.lines.resize(count);
    translations.lines.resize(count);
    // Both files have been read by now, so a failure in reading leaves the old table whole.
    sources_ = std::move(sources);
    translations_ = std::move(translations);
    lines_.clear();
    // emplace keeps the first of several lines that differ only in case or outer blanks.
    for (std::size_t i = 0; i < count; ++i) lines_.emplace(toLower(trim(sources_.lines[i])), i);
}

void TTranslation::writeFiles() const {
    WriteTextLines(folder_ / "DevMessages.rus", sources_, Access::Everyone);
    WriteTextLines(folder_ / "DevMessages.eng", translations_, Access::Everyone);
}

}  // namespace talvex
