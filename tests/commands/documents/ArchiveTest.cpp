// Archive files: whole documents, byte for byte, whatever the link does meanwhile.

#include "commands/PrinterFixture.h"
#include "commands/documents/Archive.h"
#include "commands/sales/Sales.h"
#include "emulator/till/Till.h"
#include "foundation/CodePage.h"

using namespace talvex;
using emulator::Fault;

namespace {

// Begin starts an archive with the registration, ReadItem adds one document and Save writes what
// has been gathered to FileName.
class Archives : public PrinterFixture {
  protected:
    Archives() {
        printer.FCommandTimeout = 5000;  // a busy machine is no silent register
        printer.ConnectionParams().Timeout = 2000;
        printer.RequestErrorDescription = false;
        printer.FileName = (folder.path() / "archive").string();
    }

    // Type 0 gives the binary file and type 1 the readable text. Saving asks the register for
    // nothing, so one archive can be saved several times.
    Bytes saved(int type) {
        printer.FNArchiveType = type;
        EXPECT_EQ(printer.Archive().Save(), 0) << printer.ResultCodeDescription;
        return readFile(printer.FileName);
    }

    int readItem(int number) {
        printer.DocumentNumber = number;
        return printer.Archive().ReadItem();
    }
};

// Begin has not been called, so there is nothing to save, and the file from before must survive.
TEST_F(Archives, EmptyOneReplacesNoFile) {
    replaceFile(printer.FileName, bytesOf("a good archive"));
    EXPECT_NE(printer.Archive().Save(), 0);
    EXPECT_EQ(charactersOf(readFile(printer.FileName)), "a good archive");
}

TEST_F(Archives, HoldRegistrationDocumentsAndConfirmations) {
    // Pieces of documents, handed out from the front. An empty one ends the registration, whose
    // length the answer to FF 0E does not tell. The receipt's five bytes come in two pieces. The
    // list must not run out, as front() needs an element.
    std::vector<std::string> blocks = {"B904010002", "", "1E0401", "0001", ""};
    device.use([&](const emulator::Bytes& command) -> std::optional<emulator::Bytes> {
        if (command[0] != 0xFF || command[1] != 0x3B) return std::nullopt;
        const std::string block = blocks.front();
        blocks.erase(blocks.begin());
        return emulator::fromHex("FF3B00" + block);
    });
    device.answer("FF 03", "FF 03 00 1A 01 01 0B 01");
    device.answer("FF 0E", "FF 0E 00");
    // Document 12 is of type 3 and has 5 bytes.
    device.answer("FF 3A", "FF 3A 00 03 00 05 00");
    // The operator's confirmation: 2024-03-05 14:08, eighteen bytes of sign and the number 12 of
    // the document it belongs to.
    device.answer("FF 3C",
                  "FF 3C 00 18 03 05 0E 08 01 02 03 04 05 06 07 08 09 0A 0B 0C 0D 0E 0F "
                  "10 11 12 0C 00 00 00");
    ASSERT_EQ(printer.Archive().Begin(), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(sent(), testing::Contains("FF 0E 1E 00 00 00 01 FF FF"));
    ASSERT_EQ(readItem(12), 0);

    // The 02 after the first four bytes counts the documents. Each has its type, its length and
    // its content. The receipt's length is 27, or 39, and not 5, because the confirmation is put
    // in behind it as tag 6B (107): 4 bytes of header and 30 of content. All numbers have the
    // lowest byte first.
    EXPECT_EQ(emulator::toHex(saved(0)),
              emulator::toHex(emulator::fromHex(
                  "43525054 02000000 00000000 09000000 01000500B904010002 03002700 1E04010001 "
                  "6B001E00 F40304004027E765 36041200 0102030405060708090A0B0C0D0E0F101112 "
                  "979554EB")));
    const std::string rule = "---------------------------------------------------------\r\n";
    EXPECT_EQ(
        decode(saved(1), AnsiPage),
        rule + "Количество документов: 2\r\n" + rule +
            "1,Отчет о регистрации:\r\n"
            "  1209,ВЕРСИЯ ФФД:2 (1.05)\r\n" +
            rule +
            "3,Кассовый чек:\r\n"
            "  1054,ПРИЗН. РАСЧЕТА:1 (Приход)\r\n"
            "  107,Подтверждение оператора:\r\n"
            "    1012,ДАТА, ВРЕМЯ:05.03.2024 14:08:00\r\n"
            "    1078,ФП ОПЕРАТОРА:01 02 03 04 05 06 07 08 09 0A 0B 0C 0D 0E 0F 10 11 12\r\n" +
            rule);

    printer.MarkingOnly = true;
    // In the hex text a byte takes three characters, so position 12 is byte 4, the count of
    // documents. The registration remains.
    EXPECT_EQ(emulator::toHex(saved(0)).substr(12, 5), "01 00") << "no marked goods in the receipt";
    printer.FNArchiveType = 2;
    EXPECT_EQ(printer.Archive().Save(), -9);
    EXPECT_EQ(printer.ResultCodeDescription, "Неверное значение свойства FNArchiveType.");
}

TEST_F(Archives, ThatCannotBeShownLeaveTheFileAsItWas) {
    device.answer("FF 03", "FF 03 00 1A 01 01 0B 01");
    device.answer("FF 0E", "FF 0E 00");
    // Handed out from the back, so the piece with content comes first and the empty one ends the
    // registration.
    std::vector<std::string> blocks = {"", "FF03010005"};  // a quantity that breaks off
    device.use([&](const emulator::Bytes& command) -> std::optional<emulator::Bytes> {
        if (command[0] != 0xFF || command[1] != 0x3B) return std::nullopt;
        const std::string block = blocks.back();
        blocks.pop_back();
        return emulator::fromHex("FF3B00" + block);
    });
    ASSERT_EQ(printer.Archive().Begin(), 0) << printer.ResultCodeDescription;
    replaceFile(printer.FileName, bytesOf("a good archive"));
    printer.FNArchiveType = 1;
    // The fault comes to light only when the text is made. The old file must still be whole then,
    // and no temporary one may stay beside it.
    EXPECT_EQ(printer.Archive().Save(), -8);
    EXPECT_EQ(charactersOf(readFile(printer.FileName)), "a good archive");
    EXPECT_FALSE(std::filesystem::exists(printer.FileName + ".tmp"));
}

// Reads from a till with a real ledger of four documents. The two sales made here are numbers 3
// and 4; the shift opens by itself before the first.
class ArchivesOfTill : public Archives {
  protected:
    ArchivesOfTill() {
        till.putOutPieces(64);
        printer.AutoOpenSession = true;
        for (const char* name : {"Чай", "Сахар"}) {
            // The price is in kopecks, and the same sum is paid below, so each receipt closes
            // without change.
            printer.CheckType = 1, printer.Quantity = 1, printer.Price = {10'000};
            printer.StringForPrinting = name;
            EXPECT_EQ(sales::FNOperation(printer), 0);
            printer.Summ1 = {10'000};
            EXPECT_EQ(sales::FNCloseCheckEx(printer), 0) << printer.ResultCodeDescription;
        }
        till.sendDocuments();
    }

    // Begin drops what was gathered before, so repeated calls give archives that can be compared
    // byte by byte.
    Bytes readAll() {
        EXPECT_EQ(printer.Archive().Begin(), 0) << printer.ResultCodeDescription;
        for (int number = 1; number <= 4; ++number)
            EXPECT_EQ(readItem(number), 0) << printer.ResultCodeDescription;
        return saved(0);
    }

    emulator::Till till{device};
};

TEST_F(ArchivesOfTill, AreTheSameWhicheverAnswerWasLost) {
    const Bytes archive = readAll();
    // Byte 4 is the count. Begin has already put in the registration, and reading document 1 must
    // not add it again.
    EXPECT_EQ(archive[4], 4) << "the registration stands in it once";
    // Makes sure that the documents come in enough pieces for the losses around the fifteenth to
    // strike in the middle of one.
    ASSERT_GT(device.executed("FF 3B"), 15);
    till.putOutPieces(64, true);
    EXPECT_EQ(readAll(), archive);
    for (const auto& [command, occurrence] : {std::pair("FF 03", 1),
                                              {"FF 0E", 1},
                                              {"FF 3A", 3},
                                              {"FF 3B", 15},
                                              {"FF 3B", 16},
                                              {"FF 3B", 17},
                                              {"FF 3B", 18},
                                              {"FF 3B", 19},
                                              {"FF 3B", 20},
                                              {"FF 3C", 3}}) {
        // Cuts off the answer to the given occurrence of the command. A piece asked for again must
        // be neither missing nor doubled in the archive.
        device.misbehave(command, Fault::Cut, 0, occurrence);
        EXPECT_EQ(readAll(), archive) << command << " " << occurrence;
    }
    till.stayBusyToTheEnd();
    EXPECT_EQ(readAll(), archive) << "with all confirmations";
}

TEST_F(ArchivesOfTill, HoldNoHalfDocument) {
    ASSERT_EQ(printer.Archive().Begin(), 0);
    ASSERT_EQ(readItem(3), 0);
    // A number beyond the last document is no failure: the call returns 0, and ResultCode 8 tells
    // that nothing was there.
    EXPECT_EQ(readItem(99), 0);
    EXPECT_EQ(printer.ResultCode, 8);
    device.answer("FF 3A", "FF 3A 50", 1);
    EXPECT_EQ(readItem(4), 0x50) << "there, but not to be had while the register prints";
    device.answer("FF 3C", "FF 3C 50", 1);
    EXPECT_EQ(readItem(4), 0x50) << "nor its confirmation";
    device.answer("FF 3C", "FF 3C 00 01 02");
    EXPECT_EQ(readItem(4), -7) << "a confirmation that breaks off";
    device.answer("FF 3C", "FF 3C 08");
    device.answer("FF 3B", "FF 3B 10");
    EXPECT_EQ(readItem(4), 0x10);
    // Losing three answers in a row and then silence lets no repetition succeed. The short
    // timeouts keep the wait brief.
    for (int i = 1; i <= 3; ++i) device.misbehave("FF 3B", Fault::Cut, 0, i);
    device.fallSilent(true);
    printer.FCommandTimeout = 100, printer.ConnectionParams().Timeout = 50;
    EXPECT_EQ(readItem(4), -1);
    // The registration and document 3. None of the failed attempts at document 4 has left a trace.
    EXPECT_EQ(saved(0)[4], 2);
}

TEST_F(ArchivesOfTill, AskForNoConfirmationBehindOneThatIsMissing) {
    ASSERT_EQ(printer.Archive().Begin(), 0);
    // 08 says that there is no confirmation. Once document 3 has none, document 4 is not asked
    // about.
    device.answer("FF 3C", "FF 3C 08");
    EXPECT_EQ(readItem(3) + readItem(4), 0);
    EXPECT_EQ(device.executed("FF 3C"), 1);
    // The registration and both receipts: a document without a confirmation still belongs in the
    // archive.
    EXPECT_EQ(saved(0)[4], 3);
}

}  // namespace
