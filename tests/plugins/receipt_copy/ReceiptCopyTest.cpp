// What is kept of the documents that a till prints, and that keeping it goes unnoticed.

#include "commands/PrinterFixture.h"
#include "commands/paper/Paper.h"
#include "commands/sales/Sales.h"
#include "commands/service/Service.h"
#include "commands/shifts/Shifts.h"
#include "emulator/till/Till.h"
#include "foundation/CodePage.h"
#include "foundation/StorageRoot.h"
#include "platform/Machine.h"
#include "plugins/receipt_copy/CopyFixture.h"
#include "plugins/receipt_copy/DBReceiptFilePlugin.h"

using namespace talvex;
using testing::AllOf;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

constexpr const char* storage = "9999078900001234";

class ReceiptCopy : public PrinterFixture {
  protected:
    ReceiptCopy() {
        using namespace std::chrono;
        till.setClock(sys_days(2024y / March / 5) + 14h + 7min);
        till.set(2, 1, 2, "Иванова");
        till.set(17, 1, 17, "2");  // format 1.05
        device.answer("FF 02", "FF 02 00 39 39 39 39 30 37 38 39 30 30 30 30 31 32 33 34");
        printer.SysAdminPassword = 30;
        printer.Set_Password(1);
        printer.Department = printer.Tax1 = 1;
        printer.Quantity = 2;
        printer.Price = {502'500};
        enable({{"EnabledDB", 1}, {"AutoPrintWidth", 0}, {"CustomPrintWidth", 36}});
        shifts::OpenSession(printer);
        query("delete from receipts");
    }

    void enable(std::map<std::string, SettingsValue, IgnoringCase> settings) {
        changeSettings(SettingsRoot::User, [&](SettingsKey& root) {
            root.make("SOFTWARE\\Veltaria\\Talvex\\DBPlugin").values = std::move(settings);
        });
        if (!plugin) {
            auto added = std::make_unique<TDBReceiptFilePlugin>(printer);
            plugin = added.get();
            printer.Plugins().Add(std::move(added));
        }
        plugin->LoadParams();
    }

    void sell(const std::string& name = "Чай") {
        printer.StringForPrinting = name;
        ASSERT_EQ(sales::Sale(printer), 0) << printer.ResultCodeDescription;
    }
    int close(std::int64_t roubles = 200) {
        printer.StringForPrinting.clear();
        printer.Summ1 = {roubles * 10'000};
        return sales::CloseCheck(printer);
    }
    void print(const std::string& text) {
        printer.StringForPrinting = text;
        ASSERT_EQ(paper::PrintOneString(printer), 0);
    }

    std::string query(const std::string& sql) const { return ::query(file(), sql); }
    Path file() const {
        return folder.path() / "user" / "Documents" / "DB" / ("FS" + std::string(storage) + ".db");
    }
    std::string lastText() const {
        std::string text = query("select rectext from receipts order by id desc limit 1");
        std::erase(text, '\r');
        return text;
    }

    emulator::Till till{device};
    TDBReceiptFilePlugin* plugin = nullptr;
};

TEST_F(ReceiptCopy, ShowsTheReceipt) {
    device.answer("FF 01",
                  "FF 01 00 03 00 00 01 00 18 03 05 0E 07 39 39 39 39 30 37 38 39 30 30 "
                  "30 30 31 32 33 34 0C 00 00 00");
    device.answer("FF 0A 1E 00 00 00 0C",
                  "FF 0A 00 03 00 18 03 05 0E 07 0C 00 00 00 78 56 34 F2 01 42 27 00 00 00");
    till.set(18, 1, 5, "1");
    plugin->Disconnect();  // it was registered anew
    sell();
    ASSERT_EQ(close(), 0);
    EXPECT_THAT(lastText(), AllOf(StartsWith("ДОБРО ПОЖАЛОВАТЬ!\nРН ККТ:"),
                                  HasSubstr("\nИванова                        #0002\n"),
                                  HasSubstr("КАССОВЫЙ ЧЕК/ПРИХОД\n"
                                            "Чай\n"
                                            "                       2.000 X 50.25\n"
                                            "01                         =100.50_А\n"
                                            "ИТОГ                         =100.50\n"
                                            "НАЛИЧНЫМИ                    =200.00\n"
                                            "СДАЧА                         =99.50\n"
                                            "СНО:ОСН          ФД:12 ФП:4063516280\n"
                                            "СПАСИБО ЗА ПОКУПКУ!\n")));
    EXPECT_EQ(query("select fdnumber,fiscalsign,recdatetime,rectype,session,summ,taxtype,"
                    "recinsession,operator from receipts"),
              "12|4063516280|1709644020|1|1|10050|1|1|Иванова\n");
}

TEST_F(ReceiptCopy, GoesUnnoticed) {
    printer.DocumentNumber = 77;
    printer.SerialNumber = "mine";
    sell();
    EXPECT_EQ(printer.DocumentNumber, 77);
    ASSERT_EQ(close(), 0);
    EXPECT_EQ(printer.Change, Currency{995'000});
    EXPECT_EQ(printer.Summ1, Currency{2'000'000});
    EXPECT_EQ(printer.DocumentNumber, 77);
    EXPECT_EQ(printer.SerialNumber, "mine");

    printer.Disconnect();
    printer.Connect();
    sent();
    service::Beep(printer);
    EXPECT_THAT(sent(), ElementsAre("13 01 00 00 00"));
    enable({});
    printer.Disconnect();
    printer.Connect();
    sent();
    sell();
    EXPECT_EQ(close(), 0);
    for (const std::string& command : sent())
        EXPECT_FALSE(command.starts_with("1F") || command.starts_with("89")) << command;
}

TEST_F(ReceiptCopy, NeverStopsTheTill) {
    for (const char* question : {"1F", "1A", "1B", "89", "FF 01", "FF 40"})
        device.answer(question, std::string(question) + " 33");
    sell();
    EXPECT_EQ(close(), 0);
    EXPECT_THAT(lastText(), AllOf(HasSubstr("\nИТОГ                         =100.50\n"),
                                  HasSubstr("ФД:0 ФП:0")));
    EXPECT_EQ(shifts::PrintReportWithCleaning(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(lastText(), HasSubstr("СМЕНА ЗАКРЫТА"));
    EXPECT_EQ(query("select rectype, session from receipts"), "1|1\n6|1\n");
}

TEST_F(ReceiptCopy, HasItsSignThoughAnAnswerIsLost) {
    for (const int mode : {0, 1}) {
        printer.ConnectionParams().PlainTransferMode = mode;
        printer.Disconnect();
        sell();
        device.misbehave("FF 0A", emulator::Fault::Cut, 1);
        EXPECT_EQ(close(), 0) << printer.ResultCodeDescription;
        const auto sign = std::to_string(till.documents().back().sign) + "\n";
        EXPECT_EQ(query("select fiscalsign from receipts order by id desc limit 1"), sign) << mode;
    }
}

// A report has about a hundred questions.
TEST_F(ReceiptCopy, AsksNoMoreAfterALostLink) {
    const auto failing = [this] {
        const auto start = std::chrono::steady_clock::now();
        EXPECT_EQ(shifts::PrintReportWithCleaning(printer), -1);
        return std::chrono::steady_clock::now() - start;
    };
    printer.ConnectionTimeout = 0;
    device.fallSilent(true);
    const auto withCopies = failing();
    printer.PluginsEnabled = false;
    EXPECT_LT(withCopies, 4 * failing());
}

TEST_F(ReceiptCopy, OfEveryClosing) {
    till.set(18, 1, 5, "1");
    plugin->Disconnect();
    struct Case {
        const char* name;
        CommandCall close;
    };
    for (const auto& [name, close] :
         {Case{"8E", &sales::CloseCheckEx}, Case{"FF45", &sales::FNCloseCheckEx},
          Case{"FF76", &sales::FNCloseCheckEx3}, Case{"FF78", &sales::FNCloseCheckEx4}}) {
        printer.RoundingSumm = name[0] == 'F' ? 50 : 0;
        printer.TaxType = 0;  // the register's own
        sell(name);
        printer.StringForPrinting.clear();
        printer.Summ1 = {};
        printer.Summ5 = {1'005'000 - printer.RoundingSumm * 100};
        ASSERT_EQ(close(printer), 0) << name << printer.ResultCodeDescription;
        printer.Summ5 = {};
        const auto document = till.documents().back();
        EXPECT_THAT(lastText(),
                    AllOf(HasSubstr("ПРИХОД\n" + std::string(name) + "\n"), HasSubstr("СНО:ОСН"),
                          HasSubstr(fmt::format("ФД:{} ФП:{}\n", document.number, document.sign))));
        EXPECT_EQ(query("select summ from receipts order by id desc limit 1"),
                  name[0] == 'F' ? "10000\n" : "10050\n");
    }
    EXPECT_THAT(lastText(), HasSubstr("ВСЕГО                        =100.50\n"
                                      "ОКРУГЛЕНИЕ                     =0.50\n"
                                      "ИТОГ                         =100.00\n"));
}

TEST_F(ReceiptCopy, IsOfTheReceiptsOwnKind) {
    till.setMoney(241, 1'000'000);  // for returns and purchases
    const auto operation = [](int type) {
        return [type](TFiscalPrinter& p) {
            p.CheckType = type;
            return sales::FNOperation(p);
        };
    };
    const struct {
        const char* title;
        int type;
        CommandCall item, fiscalItem;
    } kinds[] = {{"ЧЕК/ПРИХОД\n", 1, &sales::Sale, operation(1)},
                 {"ЧЕК/РАСХОД\n", 2, &sales::Buy, operation(3)},
                 {"ЧЕК/ВОЗВРАТ ПРИХОДА\n", 3, &sales::ReturnSale, operation(2)},
                 {"ЧЕК/ВОЗВРАТ РАСХОДА\n", 4, &sales::ReturnBuy, operation(4)}};
    for (const auto& [title, type, item, fiscalItem] : kinds)
        for (const CommandCall& sell : {item, fiscalItem}) {
            printer.StringForPrinting = "Чай";
            ASSERT_EQ(sell(printer), 0) << title << printer.ResultCodeDescription;
            ASSERT_EQ(close(), 0) << title << printer.ResultCodeDescription;
            EXPECT_THAT(lastText(), HasSubstr(title));
            EXPECT_EQ(query("select rectype from receipts order by id desc limit 1"),
                      std::to_string(type) + "\n");
        }
}

TEST_F(ReceiptCopy, ShowsWhatChangesTheSum) {
    sell();
    sell("Кофе");
    printer.StringForPrinting = "Кофе";
    sales::Storno(printer);
    printer.StringForPrinting = "";
    printer.Summ1 = {5'000};
    sales::Discount(printer);
    printer.DiscountOnCheck = -5;
    ASSERT_EQ(close(), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(lastText(), HasSubstr("Кофе\n"
                                      "СТОРНО                 2.000 X 50.25\n"
                                      "01                           =100.50\n"
                                      "СКИДКА                         =0.50\n"
                                      "ВСЕГО                        =100.00\n"
                                      "НАДБАВКА 5.00 %              =5.00_А\n"
                                      "ИТОГ                         =105.00\n"));
    EXPECT_EQ(query("select summ from receipts"), "10000\n") << "without the receipt's own part";
}

TEST_F(ReceiptCopy, CountsADiscountAsTheRegisterDoes) {
    printer.Quantity = 1;
    printer.Price = {12'345'600};
    sell();
    printer.DiscountOnCheck = 3.336;  // of which the register gets two decimals
    ASSERT_EQ(close(2000), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(lastText(), HasSubstr("ИТОГ                        =1193.33\n"
                                      "НАЛИЧНЫМИ                   =2000.00\n"
                                      "СДАЧА                        =806.67\n"));
}

TEST_F(ReceiptCopy, ShowsPartsOfPieces) {
    till.set(17, 1, 17, "4");
    plugin->Disconnect();
    printer.CheckType = 1;
    printer.DivisionalQuantity = true;
    printer.Numerator = "1", printer.Denominator = "3";
    printer.Quantity = 1;
    printer.StringForPrinting = "Таблетки";
    ASSERT_EQ(sales::FNOperation(printer), 0) << printer.ResultCodeDescription;
    printer.StringForPrinting = "//Не для копии";
    printer.DivisionalQuantity = false;
    ASSERT_EQ(sales::FNOperation(printer), 0);
    ASSERT_EQ(close(), 0);
    EXPECT_THAT(lastText(), AllOf(HasSubstr("Таблетки, шт. (ДРОБЬ 1/3)\n"
                                            "                       1.000 X 50.25\n"
                                            "01                          =50.25_А\nИТОГ"),
                                  Not(HasSubstr("//"))));
}

TEST_F(ReceiptCopy, HoldsNothingOfOtherDocuments) {
    sell("Отменено");
    sales::CancelCheck(printer);
    sell("Без ответа");
    device.misbehave("85", emulator::Fault::Cut, 2);
    EXPECT_LT(close(), 0);
    sell();
    ASSERT_EQ(close(), 0);
    EXPECT_THAT(lastText(), AllOf(HasSubstr("ПРИХОД\nЧай\n"), Not(HasSubstr("Без ответа")),
                                  Not(HasSubstr("Отменено"))));
    EXPECT_EQ(query("select rectext like '%Без ответа%' from receipts"), "1\n0\n");

    sell("Кофе");
    device.misbehave("85", emulator::Fault::Deaf);
    device.misbehave("85", emulator::Fault::Deaf, 0, 2);
    if (close() < 0) close();
    EXPECT_THAT(lastText(), HasSubstr("ПРИХОД\nКофе\n")) << "closed the second time";
    EXPECT_EQ(query("select count(*) from receipts"), "3\n");

    device.behave();
    sell("Отменено");
    device.misbehave("88", emulator::Fault::Cut, 2);
    EXPECT_LT(sales::CancelCheck(printer), 0);
    sell("Сыр");
    close();
    EXPECT_THAT(lastText(), AllOf(HasSubstr("ПРИХОД\nСыр\n"), Not(HasSubstr("НЕПОЛНАЯ"))));
    sell("Чай");
    device.misbehave("80", emulator::Fault::Cut, 2);
    EXPECT_LT(sales::Sale(printer), 0);
    ASSERT_EQ(close(300), 0);
    EXPECT_THAT(lastText(), HasSubstr("КОПИЯ НЕПОЛНАЯ")) << "it lacks what the customer has paid";
}

TEST_F(ReceiptCopy, KeepsFreeTextWithItsMoment) {
    print("Скидки!");
    till.passTime(std::chrono::minutes(10));
    print("Всем!");
    printer.Summ1 = {1'000'000};
    ASSERT_EQ(sales::CashIncome(printer), 0);
    EXPECT_EQ(query("select rectype,recdatetime,fdnumber,summ,rectext from receipts limit 1"),
              "14|1709644020|0|0|Скидки!\r\nВсем!\r\n\n");
    EXPECT_THAT(lastText(), HasSubstr("ВНЕСЕНИЕ\n                             =100.00\n"));
    EXPECT_EQ(query("select rectype,recdatetime,fdnumber,summ from receipts where id=2"),
              "12|1709644620|0|10000\n");
}

TEST_F(ReceiptCopy, KeepsFreeTextThatNeverEnds) {
    constexpr int lines = 1200;  // of 58 bytes
    for (int i = 0; i < lines; ++i) print("Скидки! Скидки! Скидки! Скидки! ");
    EXPECT_EQ(query("select rectype from receipts"), "14\n");
}

TEST_F(ReceiptCopy, ShowsTheShiftAsItWasBeforeItsReport) {
    sell();
    ASSERT_EQ(close(), 0);
    ASSERT_EQ(printer.PrintWithPassword<0x40>(), 0);
    EXPECT_THAT(lastText(), AllOf(HasSubstr("СУТОЧНЫЙ ОТЧЕТ БЕЗ ГАШЕНИЯ\nЧЕКОВ ПРИХОДА"),
                                  HasSubstr("0001                         =100.50\n"
                                            " НАЛИЧНЫМИ                   =100.50\n"
                                            " КАРТОЙ                        =0.00\n")));
    print("До завтра");
    ASSERT_EQ(shifts::PrintReportWithCleaning(printer), 0);
    const std::string text = lastText();
    EXPECT_THAT(text, AllOf(StartsWith("До завтра\nДОБРО"),
                            HasSubstr("ВЫРУЧКА                      =100.50\n"
                                      "НЕОБНУЛ. СУММЫ НА НАЧ СМЕНЫ\n"
                                      " ПРИХОДА                       =0.00\n"),
                            HasSubstr("НЕОБНУЛ. СУММЫ\n"
                                      " ПРИХОДА                     =100.50\n"),
                            HasSubstr("СМЕНА ЗАКРЫТА\nСПАСИБО")));
    EXPECT_EQ(query("select rectype, session, fdnumber from receipts where rectype<>1"),
              fmt::format("11|1|0\n6|1|{}\n", till.documents().back().number));
    ASSERT_EQ(shifts::OpenSession(printer), 0);
    EXPECT_EQ(query("select rectype, session, fdnumber from receipts order by id desc limit 1"),
              fmt::format("5|2|{}\n", till.documents().back().number));
}

TEST_F(ReceiptCopy, GoesIntoADailyFile) {
    const Path texts = folder.path() / "texts" / "of" / "today";
    enable({{"EnabledTxt", 1}, {"FilePathTxt", texts.string()}, {"CustomPrintWidth", "wide"}});
    print("Привет");
    printer.Summ1 = {10'000};
    ASSERT_EQ(sales::CashIncome(printer), 0);
    const DateTime today = localNow().time;
    const std::string name =
        fmt::format("FS{}_{:04}{:02}{:02}_0001.txt", storage, today.year, today.month, today.day);
    const std::string text = decode(readFile(texts / name), AnsiPage);
    EXPECT_THAT(text, AllOf(StartsWith("Привет\r\n\r\n\r\n\r\nДОБРО"),
                            EndsWith("ПОКУПКУ!\r\n\r\n\r\n\r\n")));
}

TEST_F(ReceiptCopy, IsWrittenLaterWhereTheDatabaseIsBusy) {
    const auto sellSome = [this] {
        const auto start = std::chrono::steady_clock::now();
        for (const char* name : {"Чай", "Кофе", "Сыр", "Хлеб", "Лук"}) {
            sell(name);
            EXPECT_EQ(close(), 0);
        }
        return std::chrono::steady_clock::now() - start;
    };
    const auto usual = sellSome();
    query("delete from receipts");
    FILE* program = popen(("sqlite3 '" + file().string() + "'").c_str(), "w");
    fprintf(program, "begin exclusive;\n.shell touch %s/locked\n", folder.path().c_str());
    fflush(program);
    while (!exists(folder.path() / "locked")) std::this_thread::yield();
    EXPECT_LT(sellSome(), usual + std::chrono::seconds(1)) << "only the first sale waits";
    pclose(program);
    std::this_thread::sleep_for(std::chrono::milliseconds(1100));
    printer.Plugins().CallEnded();
    EXPECT_EQ(query("select instr(rectext, 'Чай')>0, instr(rectext, 'Лук')>0 from receipts"),
              "1|0\n0|0\n0|0\n0|0\n0|1\n");
}

}  // namespace
