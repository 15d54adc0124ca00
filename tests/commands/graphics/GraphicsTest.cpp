/*
 * Checks how graphics leave the driver, from single lines to whole picture files. The tests set
 * properties and abilities of the model, call a method and compare the bytes sent with hand-made
 * ones. A line is 40 bytes, or 320 dots, for most of the cases, and the model decides on bit
 * order, padding and how many lines share a command. Values and pictures that do not fit must be
 * refused with nothing sent.
 */
#include "commands/Kept.h"
#include "commands/PrinterFixture.h"
#include "commands/graphics/Graphics.h"
#include "commands/service/Service.h"
#include "emulator/till/Till.h"
#include "platform/Files.h"

using namespace talvex;
using emulator::zeros;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// Password 30 in four bytes, with the space that follows it in the text.
constexpr std::string_view password = "1E 00 00 00 ";

class Graphics : public PrinterFixture {
  protected:
    Graphics() {
        printer.SwapBytesMode = 3;  // as the model wants it
        service::Beep(printer);
        // Blanked after the first command, so that a test has just the abilities it sets itself.
        printer.KnownModel() = TPrinterModel();
        sent();
    }

    // What a method sends, without code and password.
    std::string fieldsOf(int (*method)(TFiscalPrinter&)) {
        EXPECT_EQ(method(printer), 0) << printer.ResultCodeDescription;
        const auto commands = sent();
        // Skips three characters of a one-byte code and twelve of the password, so the command
        // must carry at least one field. None or several commands give a text that equals no
        // expected one.
        return commands.size() == 1 ? commands[0].substr(3 + password.size()) : "not one command";
    }

    void picture(const std::string& hex) {
        // The Cyrillic name takes each picture through a path that is not ASCII.
        printer.FileName = (folder.path() / "Чек.bmp").string();
        replaceFile(printer.FileName, emulator::fromHex(hex));
    }

    emulator::Till till{device};
};

// 300 is 0x012C and 310 is 0x0136, so two-byte fields show as 2C 01 and 36 01, while the older
// commands carry just the low bytes 2C and 36.
TEST_F(Graphics, CommandsCarryTheirProperties) {
    printer.LineData = {1, 2};
    printer.LineNumber = 300;
    printer.FirstLineNumber = 300, printer.LastLineNumber = 310;
    printer.VertScale = 2, printer.HorizScale = 3;
    printer.LineLength = 1, printer.GraphBufferType = 1;
    EXPECT_EQ(fieldsOf(graphics::LoadLineData), "2C 01 02" + zeros(38)) << "the low byte of 300";
    EXPECT_EQ(fieldsOf(graphics::LoadLineDataEx), "2C 01 01 02" + zeros(38));
    EXPECT_EQ(fieldsOf(graphics::Draw), "2C 36");
    EXPECT_EQ(fieldsOf(graphics::DrawEx), "2C 01 36 01");
    EXPECT_EQ(fieldsOf(graphics::DrawScale), "2C 36 02 03");
    EXPECT_EQ(fieldsOf(graphics::PrintGraphics512), "2C 01 36 01 02 03 03");
    // LineNumber counts lines in this command: 3 lines of LineLength 1 need three bytes, so the
    // two of LineData are filled up with 00.
    printer.LineNumber = 3;
    EXPECT_EQ(fieldsOf(graphics::LoadGraphics512), "01 2C 01 03 00 01 01 02 00");
    // With this ability DrawEx gains a byte at its end, and PrintLine one between the line number
    // and the data.
    printer.KnownModel().SetCapPrintFlagsGraphics(true);
    EXPECT_EQ(fieldsOf(graphics::DrawEx), "2C 01 36 01 03");
    EXPECT_EQ(fieldsOf(graphics::PrintLine), "03 00 03 01 02" + zeros(38));
}

TEST_F(Graphics, ValuesThatDoNotFitAreNamedAndNotSent) {
    const struct {
        int (*method)(TFiscalPrinter&);
        std::int32_t& property;
        std::int32_t value;
        const char* name;
    } cases[] = {
        {graphics::Draw, printer.FirstLineNumber, 1521, "FirstLineNumber"},
        {graphics::DrawEx, printer.LastLineNumber, 65513, "LastLineNumber"},
        {graphics::DrawScale, printer.VertScale, 256, "VertScale"},
        {graphics::PrintGraphics512, printer.HorizScale, 7, "HorizScale"},
        {graphics::LoadGraphics512, printer.FirstLineNumber, 64999, "FirstLineNumber"},
        {graphics::LoadGraphics512, printer.GraphBufferType, 2, "GraphBufferType"},
        {graphics::LoadGraphics512, printer.LineLength, 65, "LineLength"},
        {graphics::LoadGraphics512, printer.LineNumber, -1, "LineNumber"},
        {graphics::LoadLineData, printer.LineNumber, 65536, "LineNumber"},
    };
    // Everything else is made valid, so that only the property of the row can be the cause. Kept
    // puts that property back before the next row.
    printer.VertScale = printer.HorizScale = printer.LineLength = 1;
    for (const auto& [method, property, value, name] : cases) {
        const Kept kept(property);
        property = value;
        EXPECT_EQ(method(printer), -9);
        EXPECT_EQ(printer.ResultCodeDescription,
                  std::string("Неверное значение свойства ") + name + ".");
    }
    EXPECT_THAT(sent(), IsEmpty());
    // The accepted numbers are not one range: 1521 was refused above, yet 65000 to 65512 pass, and
    // 65513 is again too high.
    printer.FirstLineNumber = 65000, printer.LastLineNumber = 65512;
    EXPECT_EQ(graphics::Draw(printer), 0);
}

// Swapping mirrors the bits within each byte: 01 is 00000001 and becomes 80, C0 is 11000000 and
// becomes 03. In the table mode 3 follows the model and mode 2 the host, while mode 0 swaps and
// mode 1 does not, against whatever both flags say.
TEST_F(Graphics, PrintedLineFitsTheModel) {
    const struct {
        int mode;
        bool byHost, byModel;
        int protocol, model, length;  // of 1.x; in bytes
        std::string data;
    } cases[] = {
        {3, false, false, 13, 0, 2, "01 C0" + zeros(38)},
        {3, false, true, 13, 0, 2, "80 03" + zeros(38)},
        {0, false, false, 13, 0, 2, "80 03" + zeros(38)},
        {1, true, true, 13, 0, 2, "01 C0" + zeros(38)},
        {2, true, false, 13, 0, 2, "80 03" + zeros(38)},
        {1, false, false, 12, 0, 2, "01 C0"},
        {1, false, false, 13, 0, 41, "01 C0" + zeros(38)},
        {1, false, false, 13, 19, 41, "01 C0" + zeros(70)},
    };
    for (const auto& row : cases) {
        printer.SwapBytesMode = row.mode;
        printer.LineSwapBytes = row.byHost;
        printer.KnownModel().SetSwapLineBytes(row.byModel);
        printer.KnownModel().ModelID = row.model;
        printer.UMinorProtocolVersion = static_cast<std::uint8_t>(row.protocol);
        printer.LineData = {0x01, 0xC0};
        printer.LineData.resize(row.length);
        EXPECT_EQ(fieldsOf(graphics::PrintLine), "00 00 " + row.data);
    }
}

TEST_F(Graphics, ManyLinesTakeAsFewCommandsAsTheModelAllows) {
    printer.LineData = Bytes(80, 0xFF);
    printer.LineNumber = 7;
    // 80 bytes are two lines, and a blank third one follows them. The host's LineNumber and
    // LineData must not move along with the lines.
    EXPECT_EQ(graphics::WideLoadLineData(printer), 0);
    const std::string start = "C4 " + std::string(password);
    EXPECT_THAT(sent(),
                ElementsAre(testing::StartsWith(start + "07 00 FF"),
                            testing::StartsWith(start + "08 00 FF"), start + "09 00" + zeros(40)));
    EXPECT_EQ(printer.LineNumber, 7);
    EXPECT_THAT(printer.LineData, SizeIs(80));

    printer.KnownModel().SetCapLoadBlockGraphics(true);
    printer.LineData = Bytes(400, 0xFF);
    // 400 bytes make 10 lines and the blank one, 11 in all. Code, password and line number take 7
    // bytes: of 255, 248 are left for 6 lines, so 2 commands; of 130, 123 are left for 3 lines, so
    // 4. An unknown length of 0 means a line per command, and a huge one gains nothing over 255.
    const struct {
        int longest;  // command of the model
        int commands;
    } cases[] = {{255, 2}, {130, 4}, {0, 11}, {100'000, 2}};
    for (const auto& [longest, commands] : cases) {
        printer.KnownModel().SetMaxCmdLength(longest);
        EXPECT_EQ(graphics::WideLoadLineData(printer), 0) << printer.ResultCodeDescription;
        EXPECT_THAT(sent(), SizeIs(commands)) << longest;
    }
}

TEST_F(Graphics, PictureBecomesLines) {
    // One bit a dot, 10 by 2, the lower line first; black are the first of the upper and the last
    // of the lower one.
    const std::string head =
        "424D 46000000 00000000 3E000000 28000000 0A000000 02000000 0100 0100 00000000 08000000"
        "00000000 00000000 02000000 00000000 FFFFFF00 00000000";
    picture(head + "00400000 80000000");
    EXPECT_EQ(graphics::LoadImage(printer), 0) << printer.ResultCodeDescription;
    const std::string start = "C4 " + std::string(password);
    // The row of 10 dots takes 2 bytes and is centred by whole bytes: 19 + 2 + 19 = 40. The first
    // dot is the lowest bit, so the upper line gives 01 00, and the tenth dot of the lower line
    // gives 00 02.
    const std::vector<std::string> lines = {
        start + "01 00" + zeros(19) + " 01 00" + zeros(19),
        start + "02 00" + zeros(19) + " 00 02" + zeros(19),
    };
    EXPECT_EQ(sent(), lines);
    EXPECT_EQ(printer.FirstLineNumber, 1);
    EXPECT_EQ(printer.LastLineNumber, 2);
    EXPECT_EQ(printer.LineNumber, 1);

    // Both lines now share one command under the number of the first, and without centring they
    // begin at the left edge.
    printer.KnownModel().SetCapLoadBlockGraphics(true);
    printer.CenterImage = false;
    EXPECT_EQ(graphics::LoadImage(printer), 0);
    EXPECT_THAT(sent(), ElementsAre(start + "01 00 01 00" + zeros(38) + " 00 02" + zeros(38)));

    // Black, but nobody would see it.
    picture(
        "474946383961 0100 0100 800000 000000 FFFFFF 21F90401000000002C 00000000 0100 0100 00"
        "02024401003B");
    // The only dot has the transparent colour, so it must come out white.
    EXPECT_EQ(graphics::LoadImage(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(sent(), ElementsAre(start + "01 00" + zeros(40)));
}

TEST_F(Graphics, PictureThatCannotBePrintedIsRefusedAtOnce) {
    // No dots follow: the size alone decides.
    const std::string middle =
        "0100 0100 00000000 00000000 00000000 00000000 02000000 00000000"
        "FFFFFF00 00000000";
    const std::string head = "424D 46000000 00000000 3E000000 28000000";
    // 41 01 is 321 dots, one more than the 40 bytes of a line hold.
    picture(head + "41010000 01000000" + middle + "00");
    EXPECT_EQ(graphics::LoadImage(printer), -9);
    EXPECT_EQ(printer.ResultCodeDescription, "Ширина картинки превышает допустимую");
    // B1 04 is a height of 1201.
    picture(head + "01000000 B1040000" + middle + "00");
    EXPECT_EQ(graphics::LoadImage(printer), -9);
    EXPECT_EQ(printer.ResultCodeDescription, "Высота картинки превышает допустимую");

    // A file that cannot be read as a picture gives -8, unlike the -9 for a wrong size.
    picture("D7CDC69A 0000 0000 0000 0100 0100 6000");  // a metafile
    EXPECT_EQ(graphics::LoadImage(printer), -8);
    EXPECT_NE(printer.ResultCodeDescription, "");
    printer.FileName = "/no/such/file.bmp";
    EXPECT_EQ(graphics::LoadImage(printer), -8);
    EXPECT_THAT(sent(), IsEmpty());
}

TEST_F(Graphics, LineDataCanBeWrittenAsNumbers) {
    // Pieces are decimal and reading stops at the first that is not, keeping what came before:
    // "0A" gives nothing, "10;zz;11" just 10. A number beyond a byte keeps its low part, 300 - 256
    // = 44, and a final semicolon adds no byte.
    const std::pair<const char*, Bytes> cases[] = {
        {"1;2;3", {1, 2, 3}}, {"1;2;3;", {1, 2, 3}}, {"300", {44}},
        {"0A;zz;0B", {}},     {"10;zz;11", {10}},    {"", {}},
    };
    for (const auto& [text, bytes] : cases) {
        graphics::Set_LineData2(printer, text);
        EXPECT_EQ(printer.LineData, bytes) << text;
    }
    printer.LineData = {1, 200, 0};
    EXPECT_EQ(graphics::Get_LineData2(printer), "1;200;0");
}

}  // namespace
