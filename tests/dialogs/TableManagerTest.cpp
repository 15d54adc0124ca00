// Settings tables on their way between a register and files.

#include "automation/Host.h"
#include "automation/ObjectCalls.h"
#include "dialogs/tables/TableManager.h"
#include "emulator/till/Till.h"
#include "foundation/DriverError.h"
#include "foundation/TextLines.h"

using namespace talvex;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// Answers all questions alike, and asks to stop after so many steps.
struct Watcher : ITableProgress {
    bool answer = true;
    // Counted within one run, as Start sets done back to 0. The -1 never matches, so by default
    // nobody asks to stop.
    int stopAfter = -1;
    std::vector<std::string> questions;
    int steps = 0, done = 0;
    bool isShown = false;

    void Start(std::string_view, int count) override { steps = count, done = 0, isShown = true; }
    void Step() override { ++done; }
    void Stop() override { isShown = false; }
    // Gives one request at exactly the chosen step and then forgets it. The test for equality
    // means that it has to be asked after every step, or the moment is missed.
    bool TakeStopRequest() override {
        if (!isShown || done != stopAfter) return false;
        stopAfter = -1;
        return true;
    }
    bool Ask(const std::string& question) override {
        questions.push_back(question);
        return answer;
    }
};

class TableManager : public Host {
  protected:
    TableManager() { connectTo(device.listen()); }
    // The server is a jthread whose destructor joins it, and its lambda takes no stop token.
    // Closing this end of the socket is what lets serveObject return.
    ~TableManager() override { line.reset(); }

    Path save(const char* name) {
        const Path file = folder.path() / name;
        manager.SaveToFile(file, 0);
        return file;
    }
    // Comment lines carry the date, the model and the number, which differ between two registers;
    // without them the files can be compared.
    static std::vector<std::string> dataOf(const Path& file) {
        auto lines = ReadTextLines(file).lines;
        std::erase_if(lines, [](const std::string& line) { return line.starts_with("//"); });
        return lines;
    }
    // Returns nothing because ASSERT_TRUE needs a void function. The definitions must be read
    // first, since they fill the list in which the wanted tables are then selected.
    void readTables(const std::vector<int>& numbers) {
        ASSERT_TRUE(manager.ReadTableDefs(watcher));
        for (TPrinterTable& table : manager.Tables.Items)
            table.Selected = std::count(numbers.begin(), numbers.end(), table.Number) > 0;
        ASSERT_TRUE(manager.ReadSelected(watcher));
    }
    // Takes the row before the field, while Find wants the field first. What is found is
    // dereferenced unchecked, so the cell must exist in the tables that were read.
    TField& cell(int table, int row, int field) {
        return *manager.Tables.ItemByNumber(table)->Fields.Find(field, row);
    }

    emulator::Till till{device};
    FairLock callLock;
    // The manager reaches the driver through a socket pair and not directly. The order of these
    // members counts: the thread starts as soon as it is made and uses callLock and ends.first,
    // line takes over ends.second, and the manager refers to line.
    std::pair<MessageSocket, MessageSocket> ends = MessageSocket::pair();
    std::jthread server{[this] {
        bool begun = false;
        serveObject(ends.first, *driver.get(), callLock, begun);
    }};
    std::optional<Driver> line{std::in_place, std::move(ends.second)};
    TTableManager manager{*line};
    Watcher watcher;
};

TEST_F(TableManager, CopiesAllTablesIntoAnotherRegister) {
    // The leading space, the comma and the quotation marks are what a text file could easily lose
    // on the way.
    till.set(4, 3, 1, " Скидка 5%, \"только\" сегодня");
    till.set(16, 1, 24, "7778");
    ASSERT_TRUE(manager.ReadTableDefs(watcher));
    ASSERT_TRUE(manager.ReadSelected(watcher));
    EXPECT_EQ(manager.Tables.Items.size(), 25u);
    EXPECT_EQ(manager.Tables.Items[0].Name, "Режим кассы");
    // The number of steps announced at the start must be the number really taken.
    EXPECT_EQ(watcher.done, watcher.steps);
    EXPECT_EQ(manager.FileName, "Эмулятор_№" + driver.get(&ITalvex48::Get_SerialNumber));
    EXPECT_THAT(manager.Tables.Header,
                ElementsAre(testing::StartsWith("Talvex: "), HasSubstr("Модель: Эмулятор; №"),
                            HasSubstr("Версия ПО: "), HasSubstr("Текущая дата: ")));
    const Path first = save("first.csv");

    emulator::Register otherDevice;
    emulator::Till other(otherDevice);
    // Without this the driver would stay connected to the first register, and the new port would
    // not count.
    call(&ITalvex::Disconnect);
    driver->Set_TCPPort(otherDevice.listen());
    manager.LoadFromFile(first, 0);
    ASSERT_TRUE(manager.WriteSelected(watcher));
    EXPECT_THAT(manager.TableReport.Items, IsEmpty());
    // Two orders, one for each cell that was set at the beginning; the other cells are already
    // equal in both registers.
    EXPECT_EQ(otherDevice.executed("1E"), 2) << "only what differs";
    // Read from the second register again, so that the comparison does not rest on the values just
    // loaded from the file.
    ASSERT_TRUE(manager.ReadSelected(watcher));
    EXPECT_EQ(dataOf(save("second.csv")), dataOf(first));
    EXPECT_THAT(watcher.questions, IsEmpty());
}

TEST_F(TableManager, KeepsOnlyWholeTablesWhenStopped) {
    ASSERT_TRUE(manager.ReadTableDefs(watcher));
    // Table 1 has 50 cells and table 2 has 60, so the request comes when both are complete and the
    // third is not.
    watcher.stopAfter = 50 + 60;  // cells of tables 1 and 2
    EXPECT_FALSE(manager.ReadSelected(watcher));
    EXPECT_THAT(watcher.questions, ElementsAre("Прервать выполнение ?"));
    EXPECT_FALSE(watcher.isShown);
    // Tables that were not read in full lose their selection, which keeps them out of the saved
    // file.
    EXPECT_EQ(manager.Tables.GetSelectedCount(), 2);
    const auto lines = ReadTextLines(save("part.csv")).lines;
    EXPECT_EQ(std::count_if(lines.begin(), lines.end(),
                            [](const auto& line) { return line.starts_with("// Таблица"); }),
              2);
    // One line of data for each of the 50 + 60 cells.
    EXPECT_EQ(dataOf(folder.path() / "part.csv").size(), 110u);
}

TEST_F(TableManager, AsksForTheSameTableAgain) {
    // The last argument makes the refusal happen once. Error 33 is 51 in decimal, as the question
    // shows, and a second request for table 5 succeeds.
    device.answer("2D 1E 00 00 00 05", "2D 33", 1);
    EXPECT_TRUE(manager.ReadTableDefs(watcher));
    EXPECT_EQ(manager.Tables.Items.size(), 25u);
    EXPECT_THAT(watcher.questions, ElementsAre("Ошибка: (51) Некорректные параметры в команде\r\n"
                                               "Продолжить выполнение ?"));
    device.answer("2D 1E 00 00 00 05", "2D 33", 1);
    watcher.answer = false;
    EXPECT_FALSE(manager.ReadTableDefs(watcher));
    // Tables 1 to 4 were read before the refusal, and they are kept when the person does not go
    // on.
    EXPECT_EQ(manager.Tables.Items.size(), 4u);
}

// The register has been written, but the driver does not hear of it.
TEST_F(TableManager, WritesAfterALostAnswer) {
    // Short limits make the driver give up on a lost answer soon, so that the question comes
    // without a long wait.
    driver->Set_Timeout(200);
    driver->Set_CommandRetryCount(1);
    readTables({4});
    cell(4, 2, 1).Value = "раз";
    cell(4, 3, 1).Value = "два";
    // In row 2 the answer to the write is lost, in row 3 the answer to a read; that makes one
    // question for each.
    device.misbehave("1E 1E 00 00 00 04 02", emulator::Fault::Cut);
    device.misbehave("1F 1E 00 00 00 04 03", emulator::Fault::Cut);
    ASSERT_TRUE(manager.WriteSelected(watcher));
    EXPECT_EQ(watcher.questions.size(), 2u);
    EXPECT_EQ(till.setting(4, 2, 1), "раз");
    EXPECT_EQ(till.setting(4, 3, 1), "два");
    // One write for each cell. After the lost answer the value is read first and found in place,
    // so it is not written again.
    EXPECT_EQ(device.executed("1E"), 2);
    EXPECT_THAT(manager.TableReport.Items, IsEmpty());
}

TEST_F(TableManager, ReportsWhatARegisterRefuses) {
    std::string name;
    for (int i = 0; i < 40; ++i) name += " 41";
    // Describes field 12 as two bytes wide. So 300 passes the driver's own check and it is the
    // register that refuses it.
    device.answer("2E 1E 00 00 00 11 0C", "2E 00" + name + " 00 02 00 00 FF FF");
    device.answer("1F 1E 00 00 00 11 01 00 0C", "1F 00 00 00");
    device.answer("1E 1E 00 00 00 11 01 00 0C", "1E 33");
    readTables({17});
    cell(17, 1, 12).Value = "300";
    cell(17, 1, 13).Value = "5";
    ASSERT_TRUE(manager.WriteSelected(watcher));
    // A refusal ends up in the report and does not keep the next field from being written.
    EXPECT_EQ(till.setting(17, 1, 13), "5");
    const Path file = folder.path() / "report.txt";
    manager.TableReport.SaveToFile(file);
    EXPECT_THAT(ReadTextLines(file).lines, ElementsAreArray({
                                               "---------------------------------------------------"
                                               "------------------------------------------",
                                               "|Таблица |Ряд |Поле |Текущее значение |Новое "
                                               "значение |Ошибка                               |",
                                               "---------------------------------------------------"
                                               "------------------------------------------",
                                               "|17      |1   |12   |0                |300         "
                                               "   |Некорректные параметры в команде (51)|",
                                               "---------------------------------------------------"
                                               "------------------------------------------",
                                           }));
    // The report may be read and written by its owner alone.
    EXPECT_EQ(std::filesystem::status(file).permissions(), std::filesystem::perms(0600));

    // What does not fit never leaves the driver, and is no reason to stop.
    cell(17, 1, 12).Value = "0";
    // Field 12 now holds the 0 that the register reports, so it needs no write. Field 13 is one
    // byte wide, and the driver itself turns 300 away.
    cell(17, 1, 13).Value = "300";
    ASSERT_TRUE(manager.WriteSelected(watcher));
    // One entry and not two: each WriteSelected begins the report anew.
    ASSERT_EQ(manager.TableReport.Items.size(), 1u);
    EXPECT_EQ(manager.TableReport.Items[0].ErrorText,
              "Неверное значение поля (300). Допустимые значения 0..255. (-9)");
    // The list of questions is not cleared in between, so this speaks for both writes.
    EXPECT_THAT(watcher.questions, IsEmpty());
}

TEST_F(TableManager, ShowsWhatTheRegisterMadeOfAValue) {
    readTables({2, 4});
    TField& header = cell(4, 12, 1);
    // WriteField puts back into the cell what the register holds afterwards: the spaces in front
    // stay, those at the end are gone.
    manager.WriteField(header, "   СПАСИБО  ");
    EXPECT_EQ(header.Value, "   СПАСИБО") << "which stands in the middle";
    TField& name = cell(2, 1, 2);
    manager.WriteField(name, "Анна ☺");
    // The register's character set has no such sign, so the cell must show the question mark that
    // will be printed.
    EXPECT_EQ(name.Value, "Анна ?");
    EXPECT_THROW(manager.WriteField(cell(2, 1, 1), "abc"), EDriverError);
    // A text that is no number throws before the cell is touched, so the old value stays.
    EXPECT_EQ(cell(2, 1, 1).Value, "1");
}

}  // namespace
