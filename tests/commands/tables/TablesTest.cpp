#include "commands/PrinterFixture.h"
#include "commands/SmallTables.h"
#include "commands/service/Service.h"
#include "foundation/Log.h"

using namespace talvex;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

class TableFields : public PrinterFixture {
  protected:
    TableFields() {
        tables.tables = {
            {"\xD2\xC8\xCF \xCA\xC0\xD1\xD1\xDB",
             2,
             {{"BYTE", false, 1, 0, 255},
              {"LONG", false, 4, 0, 2147483647},
              {"INN", false, 6, 0, 999999999999},
              {"TEXT", true, 5, 0, 0},
              {"ADDRESS", false, 4, 0, 4294967295}}},
            {"PASSWORDS", 30, {{"PASSWORD", false, 4, 1, 99999999}, {"NAME", true, 21, 0, 0}}},
        };
        tables.serve(device);
        service::Beep(printer);
        sent();
    }

    void choose(int table, int row, int field) {
        printer.TableNumber = table, printer.RowNumber = row, printer.FieldNumber = field;
    }
    int write(const std::string& value) {
        printer.ValueOfFieldString = value;
        return printer.WriteTable();
    }

    SmallTables tables;
};

TEST_F(TableFields, StructureIsAskedOnceForEachConnection) {
    tables.values[{1, 2, 2}] = "\x39\x30";
    choose(1, 1, 2);
    EXPECT_EQ(printer.ReadTable(), 0) << printer.ResultCodeDescription;
    choose(1, 2, 2);
    EXPECT_EQ(printer.ReadTable(), 0);
    EXPECT_THAT(sent(), ElementsAre("2E 1E 00 00 00 01 02", "1F 1E 00 00 00 01 01 00 02",
                                    "1F 1E 00 00 00 01 02 00 02"));
    EXPECT_EQ(printer.ValueOfFieldString, "12345");
    EXPECT_EQ(printer.Get_ValueOfFieldInteger(), 12345);
    EXPECT_EQ(printer.MAXValueOfField, 2147483647);

    printer.Disconnect();
    printer.ReadTable();
    EXPECT_THAT(sent(),
                ElementsAre("FC", "F7 01", "2E 1E 00 00 00 01 02", "1F 1E 00 00 00 01 02 00 02"));
}

TEST_F(TableFields, ValuesAreCheckedAndEncodedByTheFieldsStructure) {
    const struct {
        int field;
        const char* value;
        const char* bytes;  // sent; none for a refusal
    } cases[] = {
        {1, "255", "FF"},
        {1, "300", nullptr},
        {1, "0x1F", "1F"},
        {1, "12ab", "0C"},
        {2, "-1", nullptr},
        {3, "500000000000", "00 88 52 6A 74 00"},
        {3, "1000000000000", nullptr},
        {3, "99999999999999999999999", nullptr},
        {4, "Касса", "CA E0 F1 F1 E0"},
        {4, "Кассир", "CA E0 F1 F1 E8"},
        {4, "A;", "41 3B 00 00 00"},
        {5, "-1", "FF FF FF FF"},  // all that a host's 32-bit property can say
    };
    for (const auto& [field, value, bytes] : cases) {
        choose(1, 1, field);
        printer.ReadFieldStruct();
        sent();
        EXPECT_EQ(write(value), bytes ? 0 : -9) << value;
        const std::string command = "1E 1E 00 00 00 01 01 00 0" + std::to_string(field) + " ";
        using Sent = std::vector<std::string>;
        EXPECT_EQ(sent(), bytes ? Sent{command + bytes} : Sent{}) << value;
    }
    choose(1, 1, 1);
    write("300");
    EXPECT_EQ(printer.ResultCodeDescription,
              "Неверное значение поля (300).\r\nДопустимые значения 0..255.");
    choose(1, 65536, 1);
    EXPECT_EQ(write("1"), -9);
    EXPECT_EQ(printer.ResultCodeDescription, "Неверное значение свойства RowNumber.");
}

TEST_F(TableFields, HostMayDescribeTheFieldItself) {
    choose(1, 1, 1);
    EXPECT_EQ(printer.ReadTable2(), -9) << "of no size";
    printer.FieldSize = 1, printer.MAXValueOfField = 10;
    printer.ValueOfFieldString = "11";
    EXPECT_EQ(printer.WriteTable2(), -9);
    printer.ValueOfFieldString = "10";
    EXPECT_EQ(printer.WriteTable2(), 0);
    EXPECT_EQ(printer.ReadTable2(), 0);
    EXPECT_EQ(printer.ValueOfFieldString, "10");
    EXPECT_EQ(device.executed("2E"), 0);
}

TEST_F(TableFields, DriversOwnAccessLeavesTheHostsPropertiesAlone) {
    choose(7, 8, 9);
    printer.ValueOfFieldString = "host";
    printer.WriteTableStr(1, 1, 4, "текст");
    EXPECT_EQ(printer.ReadTableStr(1, 1, 4), "текст");
    printer.WriteTableInt(1, 1, 3, 500'000'000'000);
    EXPECT_EQ(printer.ReadTableInt(1, 1, 3), 500'000'000'000);
    printer.WriteTableInt(1, 1, 4, 42);
    EXPECT_EQ(printer.ReadTableStr(1, 1, 4), "42");
    EXPECT_THROW(printer.WriteTableInt(1, 1, 1, 300), EDriverError);
    EXPECT_THROW(printer.ReadTableStr(3, 1, 1), EDriverError);
    EXPECT_EQ(printer.ResultCode, 0x5D);
    EXPECT_EQ(printer.TableNumber, 7);
    EXPECT_EQ(printer.ValueOfFieldString, "host");
    EXPECT_EQ(printer.FieldName, "");
}

TEST_F(TableFields, TableOfTheFiscalStorageDependsOnTheModel) {
    device.answer("F7 01",
                  "F7 00 FF 01 01 0C 10 28 00 00 0C 18 01 0C 10 10 "
                  "00 1E 00 00 00 1E 00 00 00 00 11 FF 00 28 40 58 02 01");
    printer.Disconnect();
    printer.WriteTableStr(18, 1, 4, "here");
    EXPECT_EQ(printer.ReadTableStr(1, 1, 4), "here");
}

TEST_F(TableFields, NewPasswordIsUsedAtOnceAndNeverLogged) {
    const auto log = folder.path() / "log";
    Logger().SetFileName(log);
    Logger().SetEnabled(true);
    tables.values[{2, 30, 1}] = "\x1E";
    choose(2, 30, 1);
    EXPECT_EQ(write("305419896"), -9);
    EXPECT_EQ(write("11259375"), 0);  // AB CD EF
    EXPECT_EQ(service::Beep(printer), 0);
    EXPECT_EQ(printer.SysAdminPassword, 11259375) << "with which the driver does its own work";
    EXPECT_EQ(printer.ReadTable(), 0);
    EXPECT_EQ(printer.Get_ValueOfFieldInteger(), 11259375);
    Logger().SetEnabled(false);
    EXPECT_EQ(device.executed("13 EF CD AB 00"), 1);
    const Bytes bytes = readFile(log);
    EXPECT_THAT(std::string(charactersOf(bytes)), HasSubstr("1E * * * * 02 1E 00 01 * * * * *"));
    for (const char* secret : {"CD AB", "11259375", "305419896", " 1E 00 00 00"})
        EXPECT_THAT(std::string(charactersOf(bytes)), Not(HasSubstr(secret)));
}

}  // namespace
