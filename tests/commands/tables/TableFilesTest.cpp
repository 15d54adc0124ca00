#include "commands/PrinterFixture.h"
#include "commands/SmallTables.h"
#include "commands/tables/PrinterTableFormats.h"
#include "commands/tables/TableTransfer.h"
#include "foundation/CodePage.h"
#include "foundation/Log.h"
#include "platform/Files.h"

using namespace talvex;
using testing::HasSubstr;
using testing::Not;

namespace {

std::string bytesIn(const std::string& text) {
    return std::string(charactersOf(encode(text, AnsiPage)));
}
std::string contentOf(const Path& file) { return std::string(charactersOf(readFile(file))); }
void writeFile(const Path& file, std::string_view content) { replaceFile(file, bytesOf(content)); }

TPrinterTables twoTables() {
    TPrinterTables tables;
    tables.Add({"Первая", 1, 2, 2});
    tables.Add({"Вторая", 2, 1, 1});
    return tables;
}

class TableTransfer : public PrinterFixture {
  protected:
    TableTransfer() {
        tables.tables = {
            {bytesIn("ТЕКСТЫ"), 3, {{"TEXT", true, 20, 0, 0}, {"WIDE", false, 8, 0, ~0ull}}},
            {"PASSWORDS", 30, {{"PASSWORD", false, 4, 1, 99999999}}},
        };
        for (int row = 1; row <= 30; ++row) tables.values[{2, row, 1}] = {static_cast<char>(row)};
        tables.serve(device);
        printer.FileName = file("a.csv");
    }
    Path file(const std::string& name) const { return folder.path() / name; }

    SmallTables tables;
};

TEST_F(TableTransfer, TablesReachAnotherRegisterByEitherFormat) {
    tables.values[{1, 1, 1}] = bytesIn("ООО \"Рога\"; 'К'");
    tables.values[{1, 2, 1}] = " a','b,\"";
    tables.values[{1, 3, 1}] = "'";
    tables.values[{1, 3, 2}] = std::string(8, '\xFE');
    ASSERT_EQ(talvex::tables::ExportTables(printer), 0) << printer.ResultCodeDescription;
    const auto original = tables.values;
    const std::string exported = contentOf(file("a.csv"));
    EXPECT_THAT(exported, HasSubstr(bytesIn("// Таблица 1, Тексты\r\n")));
    EXPECT_THAT(exported, HasSubstr(bytesIn("1,1,1,20,1,0,0,'Text','ООО \"Рога\"; 'К''\r\n")));

    TPrinterTables copy = twoTables();
    TCsvPrinterTableFormat().LoadFromFile(file("a.csv"), copy);
    TIniPrinterTableFormat().SaveToFile(file("a.txt"), copy);
    EXPECT_THAT(contentOf(file("a.txt")),
                HasSubstr(bytesIn("0001.0001=\"ООО \"Рога\"; 'К'\"\r\n")));

    tables.values.clear();
    EXPECT_EQ(talvex::tables::ImportTables(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(tables.values, original);

    tables.values.clear();
    TIniPrinterTableFormat().LoadFromFile(file("a.txt"), copy);
    for (const TPrinterTable& table : copy.Items)
        EXPECT_EQ(talvex::tables::WriteFields(printer, table), 0);
    printer.FileName = file("b.csv");
    EXPECT_EQ(talvex::tables::ExportTables(printer), 0);
    EXPECT_EQ(contentOf(file("b.csv")), exported);
}

TEST_F(TableTransfer, RefusedValueCostsOnlyItselfAndALostLinkAllTheRest) {
    tables.values[{1, 1, 1}] = tables.values[{1, 2, 1}] = tables.values[{1, 3, 1}] = "new";
    ASSERT_EQ(talvex::tables::ExportTables(printer), 0);
    tables.values.clear();
    device.answer("1E 1E 00 00 00 01 01 00 01", "1E C7");
    EXPECT_EQ(talvex::tables::ImportTables(printer), 0xC7) << "not while the shift is open";
    EXPECT_THAT(printer.ResultCodeDescription, HasSubstr("Таблица 1, ряд 1, поле 1"));
    EXPECT_STREQ((tables.values[{1, 1, 1}].c_str()), "");
    EXPECT_STREQ((tables.values[{1, 2, 1}].c_str()), "new");
    device.answer("1E 1E 00 00 00 01 01 00 01", "1E 7A");
    EXPECT_EQ(talvex::tables::ImportTables(printer), 0) << "it can never be written";
    EXPECT_EQ(printer.ResultCodeDescription, "Ошибок нет");

    tables.values.clear();
    device.misbehave("1E", emulator::Fault::Cut, 0, 2);
    EXPECT_EQ(talvex::tables::ImportTables(printer), -1);
    EXPECT_STREQ((tables.values[{1, 3, 1}].c_str()), "");
}

TEST_F(TableTransfer, FailureIsReportedAndLeavesNoFile) {
    EXPECT_EQ(talvex::tables::ImportTables(printer), -40);
    device.answer("1F 1E 00 00 00 02 1E 00", "1F 4F");
    EXPECT_EQ(talvex::tables::ExportTables(printer), 0x4F);
    device.answer("2D 1E 00 00 00 02", "2D 50");
    EXPECT_EQ(talvex::tables::ExportTables(printer), 0x50);
    EXPECT_FALSE(std::filesystem::exists(file("a.csv")));
}

TEST_F(TableTransfer, FileWithoutFieldsIsNoSettings) {
    const std::pair<const char*, const char*> cases[] = {
        {"", ""},
        {"%PDF-1.7", "%PDF-1.7"},
        {"// x\n1;1;1;5;1;0;0;'A';'b'", "1;1;1;5;1;0;0;'A';'b'"}};
    for (const auto& [content, line] : cases) {
        writeFile(file("a.csv"), content);
        EXPECT_EQ(talvex::tables::ImportTables(printer), -8) << content;
        EXPECT_EQ(printer.ResultCodeDescription,
                  "В файле нет полей таблиц ККТ. " + std::string(line));
    }
    writeFile(file("a.csv"), "1,1,1,5,1,0,0,'Имя','Чай'");
    TPrinterTables tables = twoTables();
    TCsvPrinterTableFormat().LoadFromFile(file("a.csv"), tables);
    EXPECT_EQ(tables.Items[0].Fields.Items.at(0).Value, "Чай") << "UTF-8 without its mark";
}

TEST_F(TableTransfer, CsvLinesThatAreNoCellCostOnlyThemselves) {
    Logger().SetFileName(file("log"));
    Logger().SetEnabled(true);
    writeFile(file("a.csv"),
              "\xEF\xBB\xBF/// Talvex\n// comment\n1,1,1,5,1,0,0,'A,B',\"x, y\"\n\n1,2,3\n"
              "2,1,1,4,0,0,9,'P','12345\n7,1,1,5,1,0,0,'A','b'\n1,2,1,5,1,0,0,'Имя','Տ'\n"
              "1,3,1,5,1,0,0,'A'");
    TPrinterTables tables = twoTables();
    TCsvPrinterTableFormat().LoadFromFile(file("a.csv"), tables);
    Logger().SetEnabled(false);
    EXPECT_EQ(tables.Header, std::vector<std::string>{"Talvex"});
    EXPECT_FALSE(tables.ItemByNumber(2)->Selected);
    auto& cells = tables.ItemByNumber(1)->Fields;
    ASSERT_EQ(cells.Items.size(), 2u);
    EXPECT_EQ(cells.Find(1, 1)->Name, "A,B");
    EXPECT_EQ(cells.Find(1, 1)->Value, "x, y");
    EXPECT_THAT(contentOf(file("log")), HasSubstr("error reading field from csv: 1,2,3\r\n"));
    EXPECT_THAT(contentOf(file("log")), Not(HasSubstr("12345"))) << "a password";

    TCsvPrinterTableFormat().SaveToFile(file("new/b.csv"), tables);
    TCsvPrinterTableFormat().LoadFromFile(file("new/b.csv"), tables);
    EXPECT_EQ(tables.ItemByNumber(1)->Fields.Find(1, 2)->Value, "Տ") << "no letter of page 1251";
}

TEST_F(TableTransfer, IniFileHoldsValuesAndNeedsATable) {
    TPrinterTables tables = twoTables();
    tables.Items[0].Fields.Add({1, 12, 3, "Число", 2, 0, 0, 65535}).Value = "7";
    tables.Items[1].Selected = false;
    const TIniPrinterTableFormat format;
    format.SaveToFile(file("a.txt"), tables);
    EXPECT_EQ(contentOf(file("a.txt")),
              bytesIn("[1]\r\n0012.0003=7\r\n[Структура]\r\n0001=Первая\r\n"
                      "0001.0003=\"Число\".0.2.0.65535\r\n"));
    tables.Items[0].Selected = false;
    format.SaveToFile(file("a.txt"), tables);
    EXPECT_FALSE(std::filesystem::exists(file("a.txt")));
    format.LoadFromFile(file("a.txt"), tables);
    EXPECT_EQ(tables.Items[0].Fields.Items.size(), 1u) << "a missing file changes nothing";
}

TEST(PrinterTables, CheckNumbersAndNotTexts) {
    TPrinterTable table({"", 1, 1, 2});
    TField& number = table.Fields.Add({1, 1, 1, "Скорость", 1, 0, -1, 10});
    number.Value = "99";
    const auto failure = [&](std::string_view value) -> std::string {
        try {
            table.SetFieldValue(number, value);
            return {};
        } catch (const EDriverError& error) {
            return error.what();
        }
    };
    EXPECT_EQ(failure("99"), "") << "unchanged";
    EXPECT_EQ(failure("11"),
              "Неверное значение поля \"Скорость\" (11).\r\nДопустимые значения -1..10.");
    EXPECT_EQ(failure("1a"),
              "Неверное значение поля \"Скорость\"\r\n\"1a\" не является целым числом");
    EXPECT_EQ(failure("-1"), "");
    EXPECT_EQ(number.Value, "-1");
    EXPECT_EQ(number.FieldTypeText() + number.Range() + number.MaxLen(),
              "Тип: числоДиапазон:-1..10Размер, байт: 1");
}

}  // namespace
