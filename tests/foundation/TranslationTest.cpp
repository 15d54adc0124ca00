/*
 * Checks both ways of translating: a fixed catalogue in gettext's binary format, and a table that
 * learns new texts and keeps them in a pair of files matched line by line. The catalogue tests
 * build their input in memory with compiled(), then read it whole, cut short or with bytes
 * flipped. The LearnedTexts tests share a fixture with a Languages folder, and compare what
 * Translate returns with what then stands in the files, also when other tables or processes write
 * to them.
 */
#include <fmt/format.h>
#include <gmock/gmock.h>

#include <fstream>

#include "Accounts.h"
#include "TestFolder.h"
#include "foundation/Catalogue.h"
#include "foundation/Language.h"
#include "foundation/Texts.h"
#include "foundation/Translation.h"

using namespace talvex;

namespace {

using Texts = std::vector<std::pair<std::string, std::string>>;

// A compiled catalogue as gettext lays it out: header, two tables, texts.
Bytes compiled(const Texts& texts) {
    Bytes file;
    // Numbers are stored in four bytes, lowest byte first.
    const auto put = [&file](std::size_t number) {
        for (int i = 0; i < 4; ++i) file.push_back(static_cast<std::uint8_t>(number >> (8 * i)));
    };
    const std::size_t count = texts.size();
    // Seven numbers of four bytes make the header of 28 bytes, so the source table starts at 28
    // and the translation table follows after 8 bytes for each text. The last two zeros say that
    // there is no hash table.
    for (const std::size_t number :
         {std::size_t{0x950412DE}, std::size_t{0}, count, std::size_t{28}, 28 + 8 * count,
          std::size_t{0}, std::size_t{0}})
        put(number);
    std::string all;
    const auto describe = [&](const std::string& text) {
        put(text.size());
        // The texts follow the header and both tables. With four texts they start at 28 + 64 = 92;
        // the empty first one takes only its zero byte, so the second lies at 93. The length
        // leaves out the zero byte.
        put(28 + 16 * count + all.size());
        all += text + '\0';
    };
    for (const auto& [source, translation] : texts) describe(source);
    for (const auto& [source, translation] : texts) describe(translation);
    file.insert(file.end(), all.begin(), all.end());
    return file;
}

const Texts someTexts = {
    {"", "Content-Type: text/plain; charset=UTF-8\n"},
    {"Нет связи", "No connection"},
    {"Неверное значение свойства %s.", "Invalid value of property %d."},
    {"Нет в каталоге", ""},
};

TEST(Catalogue, TranslatesWhatItHasAndFits) {
    const Catalogue catalogue(compiled(someTexts));
    EXPECT_EQ(catalogue.translate("Нет связи"), "No connection");
    // All of these come back as they are: the empty source holds the catalogue's header, "Нет" is
    // only the start of an entry, the next has an empty translation, and the last has %d where the
    // source has %s.
    for (const std::string_view source :
         {"", "Нет", "Нет в каталоге", "Неверное значение свойства %s."})
        EXPECT_EQ(catalogue.translate(source), source);
}

TEST(Catalogue, RefusesADamagedFile) {
    const Bytes whole = compiled(someTexts);
    // Stops two bytes short of the whole. The last text is empty, so without the final zero byte
    // alone every text would still lie within the file.
    for (std::size_t size = 0; size + 1 < whole.size(); ++size)
        EXPECT_THROW(Catalogue(Bytes(whole.begin(), whole.begin() + size)), std::runtime_error);
    // A flipped byte may leave a catalogue that can be read, so either outcome will do, but no
    // exception other than runtime_error and no crash.
    for (std::size_t i = 0; i < whole.size(); ++i) {
        Bytes damaged = whole;
        damaged[i] ^= 0xFF;
        try {
            Catalogue(std::move(damaged)).translate("Нет связи");
        } catch (const std::runtime_error&) {
        }
    }
}

// A process chooses its language once, so this takes one of its own.
TEST(CatalogueDeathTest, GetResSpeaksTheChosenLanguage) {
    // In this style the child runs the test program afresh, so no earlier test has chosen its
    // language.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const TestFolder folder;
    const Path locale = GetModulePath() / "locale";
    std::filesystem::create_directories(locale / "en" / "LC_MESSAGES");
    replaceFile(locale / "en" / "LC_MESSAGES" / "Talvex.mo", compiled(someTexts));
    // The child reports through its exit code. It removes its folder by hand because _exit runs no
    // destructors.
    EXPECT_EXIT(
        {
            SetLanguage("EN");
            bool translated = GetRes("Нет связи") == "No connection";
            SetCustomTranslationLanguage("RU");  // as programs may wish later
            translated = translated && GetRes("Нет связи") == "Нет связи";
            std::filesystem::remove_all(folder.path());
            _exit(translated ? 0 : 1);
        },
        testing::ExitedWithCode(0), "");
}

// The members depend on their order: languages is made from folder, and table from languages. The
// constructor's body runs after them, so the table is made while its directory does not exist yet.
class LearnedTexts : public testing::Test {
  protected:
    LearnedTexts() { std::filesystem::create_directory(languages); }

    void write(const char* name, std::string_view text) { std::ofstream(languages / name) << text; }
    std::string read(const char* name) {
        const Bytes data = readFile(languages / name);
        return std::string(charactersOf(data));
    }

    const TestFolder folder;
    const Path languages = folder.path() / "Languages";
    TTranslation table{languages};
};

TEST_F(LearnedTexts, NewOnesAreWrittenOnce) {
    EXPECT_EQ(table.Translate("Касса  "), "Касса");
    EXPECT_EQ(table.Translate("КАССА"), "Касса");
    // A new text goes into both files, standing as its own translation until someone replaces it.
    EXPECT_EQ(read("DevMessages.rus"), "\xCA\xE0\xF1\xF1\xE0\r\n");
    EXPECT_EQ(read("DevMessages.eng"), "\xCA\xE0\xF1\xF1\xE0\r\n");

    // None of these is learned: a line break would upset the pairing by lines, ₸ has no code in
    // windows-1251, and blank texts say nothing. They come back unchanged, even the two spaces.
    for (const std::string text : {"two\r\nlines", "no such letter: ₸", "", "  "}) {
        EXPECT_EQ(table.Translate(text), text);
        EXPECT_EQ(read("DevMessages.rus"), "\xCA\xE0\xF1\xF1\xE0\r\n");
    }
}

TEST_F(LearnedTexts, KeepWhatTranslatorsAndOthersWrote) {
    TTranslation other(languages);
    table.Translate("one");
    other.Translate("two");
    write("DevMessages.eng", "\xEF\xBB\xBFОдин\nДва ₸\n");
    EXPECT_EQ(table.Translate("three"), "three");
    // This table never met "two" itself; it took it from the files while it added "three".
    EXPECT_EQ(table.Translate("two"), "Два ₸");
    EXPECT_EQ(read("DevMessages.rus"), "one\r\ntwo\r\nthree\r\n");
    // The translator's byte order mark and UTF-8 are kept, so ₸ survives, while the line ends
    // become CR LF.
    EXPECT_EQ(read("DevMessages.eng"), "\xEF\xBB\xBFОдин\r\nДва ₸\r\nthree\r\n");
    other.Load();
    EXPECT_EQ(other.Translate("ONE"), "Один");
}

TEST_F(LearnedTexts, PairsNeverShiftWhenAFileIsShorter) {
    write("DevMessages.rus", "a\r\nb\r\nc\r\n");
    write("DevMessages.eng", "A\r\n");
    table.Load();
    EXPECT_EQ(table.Translate("c"), "c") << "no translation yet";
    EXPECT_EQ(table.Translate("d"), "d");
    EXPECT_EQ(read("DevMessages.rus"), "a\r\nb\r\nc\r\nd\r\n");
    // Two empty lines fill the gap, so that d is the fourth line in both files.
    EXPECT_EQ(read("DevMessages.eng"), "A\r\n\r\n\r\nd\r\n");
}

TEST_F(LearnedTexts, OfSeveralAccountsAreKept) {
    if (!isRoot()) GTEST_SKIP() << "needs several accounts";
    // Other accounts must be able to pass through the outer folder and to create files in the
    // inner one.
    std::filesystem::permissions(folder.path(), std::filesystem::perms(0755));
    std::filesystem::permissions(languages, std::filesystem::perms(0777));
    constexpr int accounts = 3, texts = 20;
    std::vector<pid_t> processes;
    for (int account = 0; account < accounts; ++account)
        processes.push_back(startAs(5000 + account, 5000 + account, [&] {
            for (int i = 0; i < texts; ++i) table.Translate(fmt::format("{}.{}", account, i));
        }));
    for (const pid_t process : processes) expectDone(process);
    // The texts "0.0" to "2.19" all differ, so 60 lines mean that no process overwrote what
    // another had added.
    EXPECT_EQ(ReadTextLines(languages / "DevMessages.rus").lines.size(), accounts * texts);
}

TEST_F(LearnedTexts, StayInMemoryWithoutTheFolder) {
    std::filesystem::remove(languages);
    EXPECT_EQ(table.Translate(" text"), "text");
    EXPECT_FALSE(std::filesystem::exists(languages));
}

}  // namespace
