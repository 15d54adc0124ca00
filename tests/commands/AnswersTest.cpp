// What the register's answers fill in. Commands and payloads are written out as bytes; most rows
// show a place where an answer is read in more than one way.

#include <fmt/format.h>

#include "commands/AnswerLayouts.h"
#include "commands/PrinterFixture.h"
#include "commands/service/Service.h"
#include "commands/storage/Storage.h"
#include "foundation/DriverError.h"
#include "platform/Date.h"
#include "platform/Files.h"

// The entry point of the fuzzer, called here as a plain function by SurviveDamage.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size);

using namespace talvex;
using emulator::fromHex;

namespace {

using Printer = TFiscalPrinter;

std::string sum(Currency value) { return CurrencyToStr(value); }
std::string day(double date) { return dateToText(date).value_or("?"); }

// One row: the command as sent, the answer's bytes after the command code, the properties to print
// and the text expected. The command is needed because the same payload can mean different things,
// depending on the parameters that were sent.
struct Case {
    std::string command;
    std::string payload;
    std::string (*shown)(const Printer& printer);
    std::string expected;
    // Prepares the printer before the answer is decoded. Rows that leave it out use a printer with
    // its default settings.
    void (*given)(Printer& printer) = [](Printer&) {};
};

void withSKNO(Printer& printer) { printer.KnownModel().SetCapSKNO(true); }

// The register number in the command decides the scale: 7B is 123, which becomes 123.00 for bytes
// 84 10 but 1.23 for 83 10. Six bytes of FF give 0.00.
std::string cashRegister(const Printer& p) { return sum(p.ContentsOfCashRegister); }
// The brackets make padding visible. FF09 and the long form of FF4C give the taxpayer's number
// without its trailing blanks, while the short form of FF4C and the document read by FF0A keep
// them. The second value of a pair, as in "mode 2/4", comes only with the long form of FF4C and is
// otherwise 0.
std::string registration(const Printer& p) {
    return fmt::format("[{}] {} {} mode {}/{} reason {}/{} operator [{}] document {} sign {}",
                       p.INN, p.KKTRegistrationNumber, p.TaxType, p.WorkMode, p.WorkModeEx,
                       p.RegistrationReasonCode, p.RegistrationReasonCodeEx, p.INNOFD,
                       p.DocumentNumber, p.FiscalSign);
}
// For a document type that is not known, such as 63 (99), only the type is filled in and the rest
// stays at zero. In the row before it, 3930000000 is 12345, lowest byte first, hence 123.45.
std::string document(const Printer& p) {
    return fmt::format("{} {} {} {} {}", p.DocumentType, day(p.FECRDate), p.DocumentNumber,
                       p.OperationType, sum(p.Summ1));
}
// The first four bytes of the payload land in FPassword, or in NewPasswordTI when the model has
// SKNO: the same 07000000 prints as "7 0" in one row and as "30 7" in the other. Numbers made of
// FF bytes print as nothing.
std::string fiscalization(const Printer& p) {
    return fmt::format("{} {} rnm [{}] inn [{}] {}", p.FPassword, p.NewPasswordTI, p.RNM, p.INN,
                       day(p.FECRDate));
}
// AD has three readings. Normally it gives a sum and numbers; with FCheckEJConnStatus set the same
// bytes fill none of these, so the text number prints as nothing between two blanks; with SKNO it
// is a status word and an error.
std::string journal(const Printer& p) {
    return fmt::format("{} {} {} {}", sum(p.FLastKPKDocumentResult), p.FEKLZNumber,
                       p.FLastKPKNumber, p.FEKLZFlags);
}

// 12 bytes of taxpayer's number and 20 of the registration number, as the storage pads them.
const std::string numbers = "37373037303833383933 2020 3030303130303230303330303430303520202020 ";
// Six groups of seven blanks. With the six bytes put before them in the FF74 row they make a field
// of 48, of which "ФН-1.2" is left.
const std::string blanks42 =
    "20202020202020 20202020202020 20202020202020 "
    "20202020202020 20202020202020 20202020202020";
const std::string moment = "18 02 1D 0B 1E ";  // 29 February 2024, 11:30

std::string line(const Printer& p) { return "[" + p.StringForPrinting + "]"; }
// In this format the printer's control bytes become words or signs. The next one writes them as
// "#1f" and the like, and a row that chooses no format keeps a trailing blank.
void asText(Printer& printer) { printer.PrintBufferFormat = 1; }
void withCodes(Printer& printer) { printer.PrintBufferFormat = 2; }

const Case cases[] = {
    // The printer's marks among the letters.
    {"C9 1E000000 0100", "08 41 0D0E0F C0 09 0C10 07 20 20", line, "[Графика: AФПАШтрихкод: -=]",
     asText},
    {"C9 1E000000 0100", "C0 1F 41 07", line, "[А#1f A#07]", withCodes},
    {"C9 1E000000 0100", "C0 20", line, "[А ]"},
    {"DB 1E000000 0101", "1E 01 AB", line, "[01 AB]", asText},
    {"DB 1E000000 0101", "1E 010203040506 80 FE FD 20", line, "[А==]", withCodes},
    {"DB 1E000000 0101", "1E 010203", line, "[]", withCodes},
    // Some money registers count in hundreds.
    {"1A 1E000000 8410", "1E 7B0000000000", cashRegister, "123.00"},
    {"1A 1E000000 8310", "1E 7B0000000000", cashRegister, "1.23"},
    {"1A 1E000000 84", "1E FFFFFFFFFFFF", cashRegister, "0.00"},
    {"85 1E000000", "1E 3930000000", [](const Printer& p) { return sum(p.Change); }, "123.45"},
    {"4B 1E000000", "1E 10270000 00 02 01000304 CCEEEBEEEAEE 00" + std::string(2 * 47, '5'),
     [](const Printer& p) {
         // The name ends at its zero byte. The 47 bytes of 55 behind it would show up as letters U
         // if the whole field were taken.
         return fmt::format("{} {} {} {} {}", sum(p.Price), p.Department, p.Tax1, p.Tax4,
                            p.StringForPrinting);
     },
     "100.00 2 1 4 Молоко"},
    {"CC 1E000000", "1E 6400000000 3132", [](const Printer& p) { return p.KPKStr; }, "12"},
    // No sum, rather than one that has run over.
    {"62 1E000000", "1E 00000000000000F0 010000000000 020000000000 030000000000",
     [](const Printer& p) { return sum(p.Summ1) + " " + sum(p.Summ4); }, "0.00 0.03"},

    // The inspector's password shows where the host looks for it.
    {"69 1E000000 01", "07000000 FFFFFFFFFF BC614E000000 0100 1D0218", fiscalization,
     "7 0 rnm [] inn [000005136828] 29.02.2024"},
    {"69 1E000000 01",
     "07000000 0100000000 FFFFFFFFFFFF 0100 1F0218 20204B5341202020202020202020202020202020",
     [](const Printer& p) {
         // Here 1F0218 is 31 February, which leaves the date at zero and prints as 00:00:00. The
         // 20 bytes after it lose their blanks on both sides, leaving "KSA".
         return fiscalization(p) + std::string(p.KSAInfo.begin(), p.KSAInfo.end());
     },
     "30 7 rnm [0000000001] inn [] 00:00:00KSA", withSKNO},

    {"AD 1E000000", "6400000000 18 02 1D 0B 1E 05000000 0700000000 09", journal, "1.00 7 5 9"},
    {"AD 1E000000", "6400000000 18 02 1D 0B 1E 05000000 0700000000 09", journal, "0.00  0 0",
     [](Printer& p) { p.FCheckEJConnStatus = true; }},
    {"AD 1E000000", "0201 03",
     [](const Printer& p) { return fmt::format("{:X} {}", p.SKNOStatus, p.SKNOError); }, "102 3",
     withSKNO},
    {"AE 1E000000", "0201 640000000000 C80000000000 2C0100000000 900100000000",
     [](const Printer& p) {
         // The session is 0201 with the low byte first, so 0x0102 or 258. Each sum takes six
         // bytes: 2C01 is 300, or 3.00.
         return fmt::format("{} {} {} {} {}", p.SessionNumber, sum(p.Summ1), sum(p.Summ2),
                            sum(p.Summ3), sum(p.Summ4));
     },
     "258 1.00 2.00 3.00 4.00"},
    {"EB 1E000000",
     "290224 113005 202020303031323334353637 007707083893 000000000000 0100 0000001234 00000056 "
     "000078 09 0A",
     [](const Printer& p) {
         // The digits in this answer are read as they are written in hex: 290224 is the 29th of
         // February 2024, where other rows have 1D0218 for that day. The last byte is an ordinary
         // number again, 0A being 10. The serial number loses its leading blanks but keeps its
         // zeros.
         return fmt::format("{} {} [{}] {} {} {} {} {}", day(p.FECRDate), day(p.FECRTime),
                            p.SerialNumber, p.INN, p.MFPNumber, p.KPKNumber, p.KPKValue,
                            p.PrepareActivizationRemainCount);
     },
     "29.02.2024 11:30:05 [001234567] 007707083893 1234 56 78 10"},

    // An impossible date spoils nothing else.
    {"FF01 1E000000", "03 00 00 01 00 170D01 0B1E 39393939303738393030303035343231 2A000000",
     [](const Printer& p) {
         // 170D01 would be month 13. The date falls back to 01.01.1970, while the time, serial
         // number and document number behind it are still read.
         return fmt::format("{} {} {} {}", day(p.FECRDate), day(p.FECRTime), p.SerialNumber,
                            p.DocumentNumber);
     },
     "01.01.1970 11:30:00 9999078900005421 42"},
    {"FF09 1E000000", moment + numbers + "01 02 03 2A000000 D2040000", registration,
     "[7707083893] 0001002003004005     1 mode 2/0 reason 3/0 operator [] document 42 sign 1234"},
    {"FF4C 1E000000", moment + numbers + "01 02 2A000000 D2040000", registration,
     "[7707083893  ] 0001002003004005     1 mode 2/0 reason 0/0 operator [] document 42 sign 1234"},
    {"FF4C 1E000000",
     moment + numbers + "01 02 04 37373039333634333436 2020 05000000 2A000000 D2040000",
     registration,
     "[7707083893] 0001002003004005     1 mode 2/4 reason 0/5 operator [7709364346] document 42 "
     "sign 1234"},

    {"FF0A 1E000000 2A000000", "1F 01" + moment + "2A000000 D2040000 02 3930000000", document,
     "31 29.02.2024 42 2 123.45"},
    {"FF0A 1E000000 2A000000", "63 01 0102", document, "99 00:00:00 0 0 0.00"},
    {"FF0A 1E000000 2A000000", "15 00" + moment + "2A000000 D2040000 07000000 180D01",
     [](const Printer& p) {
         // 07000000 is the count and 180D01 the second date, again with month 13. The document's
         // own date must not suffer from it.
         return fmt::format("{} {} {}", day(p.FECRDate), p.DocumentCount, day(p.Date2));
     },
     "29.02.2024 7 01.01.1970"},
    {"FF0A 1E000000 2A000000", "0B 00" + moment + "2A000000 D2040000" + numbers + "01 02 03",
     registration,
     "[7707083893  ] 0001002003004005     1 mode 2/0 reason 3/0 operator [] document 42 sign 1234"},

    {"FF38 1E000000", "2A000000 785634F2 07000000 18021D",
     [](const Printer& p) {
         // 785634F2 is 0xF2345678, with the top bit set. Without the cast a signed 32-bit value
         // would print as -231451016.
         return fmt::format("{} {} {} {}", p.DocumentNumber,
                            static_cast<std::uint32_t>(p.FiscalSign), p.DocumentCount,
                            day(p.FECRDate));
     },
     "42 4063516280 7 29.02.2024"},
    {"FF39 1E000000", "01 02 0301 2A000000 18021D 0B1E",
     [](const Printer& p) {
         // The count is 0301, low byte first: 0x0103 or 259. Unequal bytes are used so that a
         // wrong order would show.
         return fmt::format("{} {} {} {} {} {}", p.InfoExchangeStatus, p.MessageState,
                            p.MessageCount, p.DocumentNumber, day(p.FECRDate), day(p.FECRTime));
     },
     "1 2 259 42 29.02.2024 11:30:00"},
    {"FF40 1E000000", "01 0201 0403",
     [](const Printer& p) {
         // Two 16-bit numbers side by side: 0201 is 258 and 0403 is 772.
         return fmt::format("{} {} {}", p.FNSessionState, p.SessionNumber, p.ReceiptNumber);
     },
     "1 258 772"},
    {"FF63 1E000000", "10270000 E8030000",
     [](const Printer& p) {
         // The last field may be absent. It then reads -1, which can't be taken for a real 0
         // percent; the next row has the byte, 21, for 33.
         return fmt::format("{} {} {}", p.FN5YearResource, p.FN30DayResource,
                            p.FNMarkingFillPercentage);
     },
     "10000 1000 -1"},
    {"FF63 1E000000", "10270000 E8030000 21",
     [](const Printer& p) { return std::to_string(p.FNMarkingFillPercentage); }, "33"},
    {"FF74 1E000000", "948D2D312E32" + blanks42,
     [](const Printer& p) { return p.FNImplementation; }, "ФН-1.2"},
    {"FF75 1E000000", "01020000 03040000",
     [](const Printer& p) { return fmt::format("{} {}", p.DocumentSize, p.NotificationSize); },
     "513 1027"},

    {"FEEC 00000000", "39300000", [](const Printer& p) { return p.LoaderVersion; }, "12345"},
    {"02 1E000000", "03 0100" + std::string(2 * 40, 'A'),
     [](const Printer& p) { return fmt::format("{} {}", p.DataBlock.size(), p.DeviceCode); },
     "32 3"},
    {"10 1E000000", "1E D303 04 00 01 FF D8 00 00 02 00 00 00",
     [](const Printer& p) {
         // The byte FF is shown as 5 and D8 (216) as 24. The count lies in two places, its low
         // byte 01 before the voltages and its high byte 02 after them, together 0x0201 or 513.
         return fmt::format("{} {} {}", p.FBatteryVoltage, p.FPowerSourceVoltage,
                            p.QuantityOfOperations);
     },
     "5 24 513"},
    // The long number is one number in two places.
    {"11 1E000000",
     "1E 3130 2602 010217 01 0500 D303 04 00 00 3130 0100 010217 190C1A 0C0000 01 01000000 BC00 "
     "0700 00 08 010587830700 0200",
     [](const Printer& p) { return p.SerialNumber; }, "00008589934593",
     [](Printer& p) {
         // The low four bytes are 01000000 and the high two, at the very end, 0200: 2 * 4294967296
         // + 1 = 8589934593, padded with zeros to the 14 digits set below.
         p.UMajorProtocolVersion = 2;
         p.KnownModel().SetLongSerialDigitCount(14);
     }},
    {"11 1E000000",
     "1E 3130 2602 010217 01 0500 D303 04 00 00 3130 0100 010217 190C1A 0C0000 01 4E61BC00 BC00 "
     "0700 00 08 010587830700 FFFF",
     [](const Printer& p) { return p.SerialNumber; }, "0012345678",
     [](Printer& p) {
         // FFFF at the end means that there is no high part, so only 4E61BC00 counts: 12345678,
         // padded to 10 digits.
         p.UMajorProtocolVersion = 2;
         p.KnownModel().SetLongSerialDigitCount(10);
     }},
};

TEST(Answers, FillTheProperties) {
    const TestFolder folder;
    for (const Case& c : cases) {
        SCOPED_TRACE(c.command + ": " + c.payload);
        // A new printer for each row, so that no property is left over from the row before.
        TFiscalPrinter printer;
        // Money in the answers is in hundredths.
        printer.Known().FSummFactor = 100;
        c.given(printer);
        // An answer that is refused fails its own row, and the rows after it still run.
        try {
            decodeAnswer(printer, {fromHex(c.command), fromHex(c.payload)});
            EXPECT_EQ(c.shown(printer), c.expected);
        } catch (const EDriverError& error) {
            ADD_FAILURE() << error.what();
        }
    }
}

// Expects no particular values, only that decoding shortened or altered answers neither crashes
// nor lets an exception out. It reuses the rows above, so a new row is covered here as well.
TEST(Answers, SurviveDamage) {
    const TestFolder folder;
    for (const Case& c : cases)
        for (const std::uint8_t model : {0, 1, 2, 4, 8, 15}) {
            const Bytes command = fromHex(c.command), payload = fromHex(c.payload);
            // The layout that the entry point takes: a model byte, the length of the command, the
            // command, then the payload.
            Bytes input = {model, static_cast<std::uint8_t>(command.size())};
            input.insert(input.end(), command.begin(), command.end());
            input.insert(input.end(), payload.begin(), payload.end());
            // Cuts the payload at every length from nothing to whole. The command stays complete,
            // hence the start at 2 + command.size(). With a command of 6 bytes and a payload of 8,
            // that makes sizes 8 to 16, nine inputs.
            for (std::size_t size = 2 + command.size(); size <= input.size(); ++size)
                LLVMFuzzerTestOneInput(input.data(), size);
            // Replaces one payload byte at a time, with the others left intact, so the 8 bytes of
            // that example give 32 inputs for each model.
            for (std::size_t place = 2 + command.size(); place < input.size(); ++place)
                for (const std::uint8_t byte : {0x00, 0x03, 0x7F, 0xFF}) {
                    Bytes damaged = input;
                    damaged[place] = byte;
                    LLVMFuzzerTestOneInput(damaged.data(), damaged.size());
                }
        }
}

TEST(Answers, StatusBitsAreNamedInTheLog) {
    const TestFolder folder;
    TFiscalPrinter printer;
    const std::filesystem::path file = folder.path() / "status.log";
    Logger().SetFileName(file);
    // On only around the one answer, so that the file holds nothing else, and off again before it
    // is read.
    Logger().SetEnabled(true);
    decodeAnswer(printer, {fromHex("D0 1E000000"),
                           fromHex("1E 1D0218 0B1E05 0700 2A000000 01000200 03000400 1D0218 081E00 "
                                   "102700000000 21 00 00 00 00 00 00 00 0A")});
    Logger().SetEnabled(false);
    const Bytes log = readFile(file);
    const std::string_view text = charactersOf(log);
    // "[+]" stands for a bit that is set and "[ ]" for one that is clear. 21 has bits 0 and 5 set,
    // 0A has bits 1 and 3.
    for (const char* line :
         {"IBM Open session Date: 29.02.24", "IBM cash total 100.00", "IBM Status byte 1 = 21",
          " [+] Command complete", " [ ] Left home position", " [+] Ribbon cover open",
          "IBM Flags = 0A", " [ ] Activated", " [+] Session opened"})
        EXPECT_NE(text.find(line), text.npos) << line;
}

class AnswersOfRegister : public PrinterFixture {};

TEST_F(AnswersOfRegister, TotalsLeaveTheHostsOtherSumsAlone) {
    std::string totals = "FE 00";
    // Sixteen totals of eight bytes, low byte first, where the n-th is n hundredths. Currency
    // counts in ten-thousandths, so the fourth is Currency{400}.
    for (int i = 1; i <= 16; ++i) totals += fmt::format(" {:02X}00000000000000", i);
    device.answer("FE F4", totals);
    printer.Summ5 = {50'000};
    // This call fills the first sums only: Summ5 must keep the host's 5.00 although the answer has
    // a fifth total.
    EXPECT_EQ(storage::FNGetNonClearableSumm(printer), 0);
    EXPECT_EQ(printer.Summ4, Currency{400});
    EXPECT_EQ(printer.Summ5, Currency{50'000});

    printer.CheckType = 0;
    EXPECT_EQ(storage::FNGetNonClearableSummEx(printer), 0);
    EXPECT_EQ(printer.Summ16, Currency{1'600});
    printer.CheckType = 6;
    // Refused because of the value of CheckType before anything is sent, so the count below stays
    // at two.
    EXPECT_EQ(storage::FNGetNonClearableSummEx(printer), -9);
    EXPECT_EQ(device.executed("FE F4"), 2);
}

TEST_F(AnswersOfRegister, StorageNumberDoesNotLookLikeAnotherRegister) {
    device.answer("FF 01",
                  "FF 01 00 03 00 00 01 00 18021D 0B1E 39393939303738393030303035343231 2A000000");
    printer.GetECRStatus();
    // Puts the storage's number into SerialNumber, the property that also holds the register's.
    // The status asked for next must not conclude from it that the device has changed.
    EXPECT_EQ(storage::FNGetStatus(printer), 0);
    printer.GetECRStatus();
    // Drops what was sent so far. If the driver had begun to identify the register anew, more than
    // the beep would be in the list below.
    sent();
    service::Beep(printer);
    EXPECT_THAT(sent(), testing::ElementsAre("13 1E 00 00 00"));
}

TEST_F(AnswersOfRegister, PasswordInAnAnswerIsNotUsedForCommands) {
    service::Beep(printer);
    decodeAnswer(printer, {fromHex("69 1E000000 01"),
                           fromHex("07000000 0100000000 BC614E000000 0100 1D0218")});
    // The property shows the 7 from the answer, but the beep below still goes out with 1E, the 30
    // used before.
    EXPECT_EQ(printer.FPassword, 7);
    sent();
    service::Beep(printer);
    EXPECT_THAT(sent(), testing::ElementsAre("13 1E 00 00 00"));
}

}  // namespace
