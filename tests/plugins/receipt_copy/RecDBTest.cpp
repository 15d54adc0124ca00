#include <gmock/gmock.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include "TestFolder.h"
#include "foundation/DriverError.h"
#include "plugins/receipt_copy/CopyFiles.h"
#include "plugins/receipt_copy/CopyFixture.h"
#include "plugins/receipt_copy/RecDB.h"

using namespace talvex;
using namespace std::chrono_literals;

namespace {

constexpr DATE march5 = 45'356 + (14 * 60 + 7) / 1440.0;

class ReceiptDatabase : public testing::Test {
  protected:
    bool post(std::uint32_t number, int session = 5) {
        return database.PostReceipt({.FDNumber = number,
                                     .RecText = "ЧЕК\r\nЧай\r\n",
                                     .FiscalSign = 4'063'516'280,
                                     .RecDateTime = march5,
                                     .RecType = 1,
                                     .SessionNumber = session,
                                     .Summ = {1'005'000}},
                                    100ms);
    }

    TestFolder folder;
    const Path file = folder.path() / "copies.db";
    TRecDB database{file};
};

TEST_F(ReceiptDatabase, GivesBackWhatItKeeps) {
    ASSERT_TRUE(post(12));
    const auto found = database.FindReceipt(12);
    ASSERT_TRUE(found);
    EXPECT_EQ(found->RecText, "ЧЕК\r\nЧай\r\n");
    EXPECT_EQ(found->FiscalSign, 4'063'516'280);
    EXPECT_NEAR(found->RecDateTime, march5, 1e-7);
    EXPECT_EQ(found->Summ, Currency{1'005'000});
    EXPECT_FALSE(database.FindReceipt(13));
    EXPECT_EQ(query(file, "select recdatetime, tax1 is null, version from receipts, format"),
              "1709644020|1|1\n");
}

TEST_F(ReceiptDatabase, RoundsSumsToKopecks) {
    const std::pair<std::int64_t, const char*> cases[] = {
        {1'234'550, "12346\n"}, {1'234'450, "12344\n"}, {-1'234'550, "-12346\n"}};
    for (const auto& [units, kopecks] : cases) {
        ASSERT_TRUE(database.PostReceipt({.Summ = {units}}, 100ms));
        EXPECT_EQ(query(file, "select summ from receipts order by id desc limit 1"), kopecks);
    }
}

TEST_F(ReceiptDatabase, WalksThroughTheDocumentsThatWereThere) {
    for (std::uint32_t number = 1; number <= 4; ++number) post(number, number % 2 ? 4 : 5);
    database.StartSessionRequest(5);
    EXPECT_EQ(database.GetNextDocument()->FDNumber, 2);
    EXPECT_TRUE(post(5)) << "nobody is kept out between two calls";
    EXPECT_EQ(database.GetNextDocument()->FDNumber, 4);
    for (int call = 0; call < 2; ++call) EXPECT_FALSE(database.GetNextDocument());
    database.StartSessionRequest(6);
    EXPECT_FALSE(database.GetNextDocument());
}

TEST_F(ReceiptDatabase, LeavesFilesAsTheyAreThatItOnlyReads) {
    EXPECT_THROW(database.FindReceipt(1), std::runtime_error);
    EXPECT_FALSE(exists(file));
    query(file, "create table notes (text); insert into notes values ('ours')");
    EXPECT_THROW(database.FindReceipt(1), std::runtime_error);
    EXPECT_TRUE(post(1));
    EXPECT_EQ(query(file, "select text, fdnumber from notes, receipts"), "ours|1\n");
}

TEST_F(ReceiptDatabase, SaysWhenAnotherProgramKeepsItBusy) {
    post(1);
    FILE* program = popen(("sqlite3 '" + file.string() + "'").c_str(), "w");
    fputs("begin exclusive;\n.shell touch ", program);
    fputs((folder.path() / "locked\n").c_str(), program);
    fflush(program);
    while (!exists(folder.path() / "locked")) usleep(1000);
    EXPECT_FALSE(post(2));
    pclose(program);
    EXPECT_TRUE(post(2));
}

// What others leave in the folder of a shop's copies.
TEST_F(ReceiptDatabase, RunsNothingThatStandsInTheFile) {
    post(1);
    query(file,
          "create trigger t after insert on receipts begin insert into receipts (fdnumber) "
          "with recursive n(i) as (select 1 union all select i+1 from n) select i from n; end");
    EXPECT_TRUE(post(2));
    EXPECT_EQ(query(file, "select count(*) from receipts"), "2\n");
    query(file,
          "drop table receipts; create view receipts as with recursive n(i) as "
          "(select 1 union all select i+1 from n) select i fdnumber from n where i<0");
    EXPECT_THROW(database.FindReceipt(2), std::runtime_error);
}

TEST_F(ReceiptDatabase, PutsADamagedFileAside) {
    for (const char* damage : {"no database", "SQLite format 3"}) {
        ASSERT_TRUE(post(1));
        replaceFile(file, bytesOf(damage));
        EXPECT_TRUE(post(2)) << damage;
        EXPECT_EQ(query(file, "select fdnumber from receipts"), "2\n") << damage;
    }
    EXPECT_EQ(charactersOf(readFile(file.string() + ".damaged1")), "no database");
    EXPECT_TRUE(exists(Path(file.string() + ".damaged2")));
    query(file, "drop table receipts; create table receipts (mine)");
    EXPECT_TRUE(post(3));
    EXPECT_TRUE(database.FindReceipt(3));
}

TEST_F(ReceiptDatabase, TouchesNoOtherFile) {
    const Path other = folder.path() / "other.db";
    TRecDB(other).PostReceipt({}, 100ms);
    std::filesystem::create_symlink(other, file);
    EXPECT_THROW(post(1), std::runtime_error);
    EXPECT_EQ(query(other, "select count(*) from receipts"), "1\n");

    // A journal names a file that went with it, and goes with it.
    std::filesystem::remove(file);
    post(1);
    const auto number = [](std::uint32_t value) {
        return std::string{char(value >> 24), char(value >> 16), char(value >> 8), char(value)};
    };
    const std::string mark = "\xD9\xD5\x05\xF9\x20\xA1\x63\xD7", name = other.string();
    std::uint32_t sum = 0;
    for (const char c : name) sum += c;
    const auto pages = std::filesystem::file_size(file) / 4096;
    std::string journal = mark + number(0) + number(1) + number(pages) + number(512) + number(4096);
    journal.resize(512);
    journal += number(0x40000000 / 4096 + 1) + name + number(name.size()) + number(sum) + mark;
    replaceFile(file.string() + "-journal", bytesOf(journal));
    try {
        post(2);
    } catch (const std::runtime_error&) {
    }
    EXPECT_TRUE(exists(other));
    EXPECT_TRUE(post(3));
    EXPECT_TRUE(database.FindReceipt(1));

    ASSERT_EQ(mkfifo((file.string() + "-journal").c_str(), 0666), 0);
    EXPECT_THROW(post(4), std::runtime_error);
}

// Both start with no file; one is killed at some moment, again and again.
TEST_F(ReceiptDatabase, KeepsWhatItReportedWhoeverIsKilled) {
    int reports[2];
    ASSERT_EQ(pipe(reports), 0);
    const auto write = [&](std::uint32_t first) noexcept {
        const pid_t process = fork();
        if (process) return process;
        for (std::uint32_t number = first;; ++number)
            if (post(number) && ::write(reports[1], &number, sizeof number) < 0) _exit(1);
    };
    const pid_t steady = write(1'000'000);
    for (std::uint32_t round = 1; round <= 12; ++round) {
        const pid_t victim = write(round * 10'000);
        usleep(3000 * round);
        kill(victim, SIGKILL);
        waitpid(victim, nullptr, 0);
    }
    kill(steady, SIGKILL);
    waitpid(steady, nullptr, 0);
    close(reports[1]);

    int stored = 0;
    for (std::uint32_t number; read(reports[0], &number, sizeof number) == sizeof number; ++stored)
        EXPECT_TRUE(database.FindReceipt(number)) << number;
    close(reports[0]);
    EXPECT_GT(stored, 10);
    EXPECT_EQ(query(file, "pragma integrity_check"), "ok\n");
}

TEST(StorageFileName, StaysInItsFolder) {
    EXPECT_EQ(StorageFileName("123456789012"), "FS0000123456789012");
    for (const char* number : {"../../etc/passwd", "12/34", "12 34", "٣"})
        EXPECT_THROW(StorageFileName(number), EDriverError) << number;
}

}  // namespace
