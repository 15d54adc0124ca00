// What stands under the name of a fetched firmware is complete, and made for the register.

#include <gmock/gmock.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <thread>

#include "TestFolder.h"
#include "maintenance/firmware/FirmwareStore.h"
#include "maintenance/firmware/UpdateNotes.h"

using namespace talvex;
using namespace std::chrono_literals;

namespace {

class FetchedFirmware : public testing::Test {
  protected:
    // What lies there afterwards.
    std::string fetch(const std::string& content, const TFirmwareOrigin& origin) {
        FetchFirmware(file, origin, {}, [&](IncomingFile& to) { to.append(bytesOf(content)); });
        return std::string(charactersOf(readFile(file)));
    }

    TestFolder folder;
    const Path file = folder.path() / "Firmware" / "20210314" / "upd_app.bin";
};

TEST_F(FetchedFirmware, IsUsedAgainOnlyForTheSameRegisterAndSource) {
    EXPECT_EQ(fetch("first", {"server", "1"}), "first");
    EXPECT_EQ(fetch("again", {"server", "1"}), "first");
    EXPECT_EQ(fetch("second", {"server", "2"}), "second");
    EXPECT_EQ(fetch("third", {"quom", "2"}), "third");
    replaceFile(file, bytesOf("thi"));
    EXPECT_EQ(fetch("fourth", {"quom", "2"}), "fourth");
}

TEST_F(FetchedFirmware, PutThereByHandIsUsedAsItIs) {
    createFolder(file.parent_path(), Access::OwnerOnly);
    replaceFile(file, bytesOf("by hand"));
    EXPECT_EQ(fetch("fetched", {"server", "1"}), "by hand");
}

TEST_F(FetchedFirmware, BrokenOffLeavesWhatWasThere) {
    fetch("whole", {"server", "1"});
    const auto breakOff = [](IncomingFile& to) {
        to.append(bytesOf("ha"));
        throw std::runtime_error("cut");
    };
    EXPECT_THROW(FetchFirmware(file, {"server", "2"}, {}, breakOff), std::runtime_error);
    EXPECT_EQ(charactersOf(readFile(file)), "whole");
}

// Two programs fetch for two registers, and are killed at any moment.
TEST_F(FetchedFirmware, IsCompleteWheneverProgramsEnd) {
    constexpr std::size_t pieces = 20;
    for (int round = 0; round < 40; ++round) {
        pid_t programs[2];
        for (const char mark : {'a', 'b'}) {
            pid_t& program = programs[mark - 'a'];
            program = fork();
            if (program > 0) continue;
            for (;;)
                FetchFirmware(file, {"server", std::string(1, mark)}, {}, [&](IncomingFile& to) {
                    for (std::size_t i = 0; i < pieces; ++i) to.append(Bytes(1000, mark));
                });
        }
        std::this_thread::sleep_for(5ms + 1ms * (round % 10));
        for (const pid_t program : programs) {
            kill(program, SIGKILL);
            waitpid(program, nullptr, 0);
        }
        const Bytes found = readFileIfAny(file).value_or(Bytes(pieces * 1000, 'a'));
        ASSERT_EQ(found, Bytes(pieces * 1000, found[0]));
        const std::string own(pieces * 1000, 'c');
        ASSERT_EQ(fetch(own, {"server", "c"}), own) << "and is not taken for one put by hand";
    }
}

TEST_F(FetchedFirmware, IsFetchedAgainTheNextDay) {
    fetch("broken", {"server", "1"});
    std::filesystem::last_write_time(file, std::chrono::file_clock::now() - 25h);
    EXPECT_EQ(fetch("mended", {"server", "1"}), "mended");
}

TEST(UpdateNotes, AllowOneUpdateADayAndNoFileTwice) {
    const TestFolder folder;
    const Path notes = folder.path() / "user" / "Updates" / "12.firmware";
    const auto isAllowed = [](const std::string& serial, const std::string& file) {
        return TUpdateNotes(serial).AllowUpdate(file);
    };
    const auto nextDay = [&] {
        std::string text(charactersOf(readFile(notes)));
        for (std::size_t at; (at = text.find('.')) != text.npos;) text[at] = '-';
        replaceFile(notes, bytesOf(text));
    };
    EXPECT_TRUE(isAllowed("0012", "a"));
    TUpdateNotes("0012").NoteFirmware("a", false);
    EXPECT_FALSE(isAllowed("12", "b")) << "new firmware tells the number without zeros";
    EXPECT_TRUE(isAllowed("13", "a"));
    nextDay();
    EXPECT_TRUE(isAllowed("12", "a")) << "it did not succeed";
    TUpdateNotes("12").NoteFirmware("a", true);
    TUpdateNotes("12").NoteFirmware("b", true);
    nextDay();
    EXPECT_FALSE(isAllowed("12", "a") || isAllowed("12", "b"));
    EXPECT_TRUE(isAllowed("12", "c"));

    std::filesystem::remove(notes);
    std::filesystem::create_symlink(notes, notes);
    EXPECT_TRUE(isAllowed("12", "a"));
    TUpdateNotes("12").NoteFirmware("a", true);
    EXPECT_FALSE(isAllowed("12", "a"));
}

}  // namespace
