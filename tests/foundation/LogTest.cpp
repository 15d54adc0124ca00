#include <gmock/gmock.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <sstream>
#include <thread>

#include "TestFolder.h"
#include "foundation/Log.h"
#include "foundation/LogFileName.h"
#include "foundation/LogValues.h"
#include "foundation/TextFile.h"

using namespace talvex;

namespace {

TEST(Log, WritesWholeLinesInTheAnsiPageAndHidesSecrets) {
    const TestFolder folder;
    const Path file = folder.path() / "logs" / "talvex.log";
    Logger().SetFileName(file);
    const TLogger logger("TTest");
    logger.Debug("before {}", 1);
    EXPECT_FALSE(std::filesystem::exists(file)) << "written while the log was off";

    Logger().SetEnabled(true);
    logger.Error("Чек {}", 12);
    logger.WriteTxData(Bytes{0x02, 0xAB, 0x1E, 0x08}, {false, false, true, true});
    Logger().SetEnabled(false);

    const Bytes written = readFile(file);
    EXPECT_THAT(std::string(charactersOf(written)),
                testing::MatchesRegex(
                    "\\[[0-9.]+ [0-9:.]+\\] \\[[0-9]+\\] \\[ERROR\\] TTest \xD7\xE5\xEA 12\r\n"
                    "\\[[0-9.]+ [0-9:.]+\\] \\[[0-9]+\\] \\[DEBUG\\] TTest -> 02 AB \\* \\*\r\n"));
}

TEST(Log, CutsLongDataIntoLines) {
    const TestFolder folder;
    const Path file = folder.path() / "talvex.log";
    Logger().SetFileName(file);
    Logger().SetEnabled(true);
    const TLogger logger("X");
    logger.WriteRxData({});
    logger.WriteTxData(Bytes(41, 0x1F));
    Logger().SetEnabled(false);

    std::istringstream written{std::string(charactersOf(readFile(file)))};
    std::vector<std::string> lines;
    for (std::string line; std::getline(written, line);)
        lines.push_back(line.substr(line.find("[DEBUG]")));
    std::string twenty;
    for (int i = 0; i < 20; ++i) twenty += " 1F";
    EXPECT_THAT(lines, testing::ElementsAre("[DEBUG] X <- \r", "[DEBUG] X ->" + twenty + "\r",
                                            "[DEBUG] X ->" + twenty + "\r", "[DEBUG] X -> 1F\r"));
}

// The log of one test, small enough to roll over after every third line.
class RollOver : public testing::Test {
  protected:
    RollOver() {
        Logger().SetFileName(log);
        Logger().SetMaxFileSize(1);
        Logger().SetMaxFileCount(3);
        Logger().SetEnabled(true);
    }
    ~RollOver() override {
        Logger().SetEnabled(false);
        Logger().SetMaxFileSize(0);
        Logger().SetMaxFileCount(0);
    }

    void fill(char mark) {
        for (int i = 0; i < 3; ++i) Logger().Write(LogLevel::Info, std::string(400'000, mark));
    }
    // The mark of what a log file holds; its first line ends with it.
    char markOf(const std::string& suffix) const {
        const Path file = log.string() + suffix;
        if (!std::filesystem::is_regular_file(file)) return '-';
        const Bytes data = readFile(file);
        return data.size() > 100 ? static_cast<char>(data[100]) : '?';
    }
    std::string marks() const {
        return {markOf(""), markOf(".1.log"), markOf(".2.log"), markOf(".3.log"), markOf(".4.log")};
    }

    const TestFolder folder;
    const Path log = folder.path() / "x.log";
};

TEST_F(RollOver, KeepsTheNewestFiles) {
    fill('a');
    EXPECT_EQ(marks(), "-a---");
    fill('b');
    fill('c');
    EXPECT_EQ(marks(), "-cba-");
    fill('d');
    Logger().Write(LogLevel::Info, std::string(100, 'e'));
    EXPECT_EQ(marks(), "edcb-");
    EXPECT_EQ(std::filesystem::status(log).permissions(), std::filesystem::perms(0600));
}

TEST_F(RollOver, LosesNothingWhereItCannotRename) {
    for (const char mark : {'a', 'b', 'c'}) fill(mark);
    const Path oldest = log.string() + ".3.log";
    std::filesystem::remove(oldest);
    std::filesystem::create_directories(oldest / "in the way");
    fill('d');
    fill('e');
    EXPECT_EQ(marks().substr(0, 3), "dcb");
}

TEST_F(RollOver, LeavesWhatAnotherProgramBegan) {
    Logger().Write(LogLevel::Info, std::string(400'000, 'a'));
    std::filesystem::rename(log, log.string() + ".1.log");
    AppendFile other;
    ASSERT_TRUE(other.open(log));
    other.append(Bytes(200, 'z'));
    fill('a');
    Logger().Write(LogLevel::Info, "next");
    EXPECT_EQ(marks(), "za---");
}

TEST(Log, ComesBackAfterSomebodyDeletedIt) {
    const TestFolder folder;
    const Path file = folder.path() / "logs" / "x.log";
    Logger().SetFileName(file);
    Logger().SetEnabled(true);
    Logger().Write(LogLevel::Info, "before");
    std::filesystem::remove_all(file.parent_path());
    Logger().Write(LogLevel::Info, "after");
    Logger().SetEnabled(false);
    EXPECT_THAT(std::string(charactersOf(readFile(file))), testing::EndsWith(" after\r\n"));
}

TEST(Log, OfAForkedChildWaitsForNoThreadOfItsParent) {
    const TestFolder folder;
    const Path file = folder.path() / "x.log";
    Logger().SetFileName(file);
    Logger().SetEnabled(true);
    const std::string longLine(10 << 20, 'x');
    std::jthread writer([&] { Logger().Write(LogLevel::Info, longLine); });
    while (!exists(file)) std::this_thread::yield();
    const pid_t child = fork();
    if (child == 0) {
        Logger().Write(LogLevel::Info, "child");
        _exit(0);
    }
    int status = -1;
    for (int i = 0; i < 1000 && waitpid(child, &status, WNOHANG) == 0; ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    kill(child, SIGKILL);
    EXPECT_EQ(status, 0);
    writer.join();
    Logger().SetEnabled(false);
}

TEST(Log, NeedsItsFoldersParent) {
    const TestFolder folder;
    Logger().SetFileName(folder.path() / "none" / "logs" / "x.log");
    Logger().SetEnabled(true);
    Logger().Write(LogLevel::Info, "lost");
    Logger().SetEnabled(false);
    EXPECT_FALSE(std::filesystem::exists(folder.path() / "none"));
}

TEST(Log, ShowsValues) {
    EXPECT_EQ(ParamsToStr(nullptr, 12, true, 1.5, Currency{125'000}, "", "Чай"),
              "(NULL, 12, True, 1.5, 12.5, '', 'Чай')");
    EXPECT_EQ(LogValue(Bytes{'A', '\n', 'B'}), "'A'#$0a'B'");
    EXPECT_EQ(StrToText("AB\r\n"), "'AB'#$0d#$0a");
}

TEST(Log, HasItsPlaceInTheDataFolder) {
    const TestFolder folder;
    const mode_t before = umask(0);
    EXPECT_EQ(GetDefaultLogFileName(), folder.path() / "common" / "Logs" / "Talvex.log");
    umask(before);
    EXPECT_EQ(std::filesystem::status(folder.path() / "common" / "Logs").permissions(),
              std::filesystem::perms(0700));
}

TEST(TextFile, GrowsAndChangesItsName) {
    const TestFolder folder;
    TTextFile file;
    file.Write("lost");
    file.SetFileName(folder.path() / "texts" / "a.txt");
    file.Write("Чек");
    file.Write("1");
    file.SetFileName(folder.path() / "texts" / "b.txt");
    file.Write("2");
    EXPECT_EQ(charactersOf(readFile(folder.path() / "texts" / "a.txt")), "\xD7\xE5\xEA\r\n1\r\n");
    EXPECT_EQ(charactersOf(readFile(folder.path() / "texts" / "b.txt")), "2\r\n");
}

}  // namespace
