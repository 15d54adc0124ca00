#include <stdio.h>

#include "commands/PrinterFixture.h"
#include "commands/barcodes/Barcodes.h"
#include "commands/barcodes/Symbol.h"
#include "commands/service/Service.h"
#include "emulator/till/Till.h"
#include "platform/Files.h"

using namespace talvex;
using emulator::zeros;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

namespace {

class Barcodes : public PrinterFixture {
  protected:
    Barcodes() {
        printer.SysAdminPassword = 30;
        printer.SwapBytesMode = 3;  // as the model wants it
        service::Beep(printer);
        printer.KnownModel() = TPrinterModel();
        sent();
    }

    // What a reader that knows nothing of the driver finds on the paper: 'QRCode "123"'.
    std::string read() {
        const Path file = folder.path() / "tape.pgm";
        replaceFile(file, bytesOf(till.picture()));
        till.clearTape();
        FILE* reader = popen(("ZXingReader -1 " + file.string()).c_str(), "r");
        std::string found;
        for (int c; (c = fgetc(reader)) != EOF;) found += static_cast<char>(c);
        pclose(reader);
        return found.substr(std::min(found.size(), file.string().size() + 1));
    }

    emulator::Till till{device};
};

TEST_F(Barcodes, LineIsPrintedWithTheDotsOfItsCode) {
    printer.BarcodeType = bcCode128B;
    printer.BarCode = "A";
    printer.LineNumber = 50;
    EXPECT_EQ(barcodes::PrintBarcodeLine(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(sent(), ElementsAre("26 1E 00 00 00 01",
                                    "C5 1E 00 00 00 32 00" + zeros(14) +
                                        " 3C C3 00 CC 0F 03 03 3C 0F 03 F3 3C" + zeros(14)));
    EXPECT_THAT(read(), StartsWith("Code128 \"A\""));
}

TEST_F(Barcodes, LinesCanBeScanned) {
    const struct {
        int type;
        const char* data;
        const char* read;
    } cases[] = {
        {bcCode128A, "TALVEX_5\x1F", "Code128 \"TALVEX_5<US>\""},
        {bcCode128C, "1234567", "Code128 \"01234567\""},
        {bcITF14, "12345678901231", "ITF \"12345678901231\""},
    };
    printer.LineNumber = 60;
    for (const auto& [type, data, expected] : cases) {
        printer.BarcodeType = static_cast<std::uint8_t>(type);
        printer.BarCode = data;
        EXPECT_EQ(barcodes::PrintBarcodeLine(printer), 0) << printer.ResultCodeDescription;
        EXPECT_THAT(read(), StartsWith(expected));
    }
    // The other half of the registers wants the dots the other way round.
    till.printLowestBitFirst();
    printer.KnownModel().SetSwapLineBytes(true);
    printer.BarcodeType = bcCode128B;
    printer.BarCode = "Talvex ~";
    EXPECT_EQ(barcodes::PrintBarcodeLine(printer), 0);
    EXPECT_THAT(read(), StartsWith("Code128 \"Talvex ~\""));
}

TEST_F(Barcodes, PicturesCanBeScanned) {
    const struct {
        TBarcodeType type;
        const char* data;
        const char* read;
    } cases[] = {
        {bcCode128Auto, "Talvex 123456", "Code128 \"Talvex 123456\""},
        {bcCode39, "TALVEX", "Code39 \"TALVEX\""},
        {bcCode93, "Talvex", "Code93 \"Talvex\""},
        {bcITF14, "1234567890123", "ITF \"12345678901231\""},
        {bcUPCA, "12345678901", "UPC-A \"123456789012\""},
        {bcUPCE, "123456", "UPC-E \"01234565\""},
        {bcPDF417, "Talvex", "PDF417 \"Talvex\""},
        {bcAZTEC, "Talvex", "Aztec \"Talvex\""},
        {bc20f5Interleaved, "123456", "ITF \"123456\""},
        {bcQRCode, "Чек", "QRCode \"<U+0427><U+0435><U+043A>\""},
    };
    for (const bool isLarge : {false, true}) {
        printer.KnownModel().SetCapGraphics512(isLarge);
        printer.KnownModel().SetMaxLineWidth512(48);
        // Half of the models can load several lines at once.
        printer.KnownModel().SetCapLoadBlockGraphics(true);
        for (const auto& [type, data, expected] : cases) {
            printer.BarcodeType = type;
            printer.BarCode = data;
            printer.LineNumber = 60;
            printer.FirstLineNumber = 1;
            EXPECT_EQ(barcodes::PrintBarcodeGraph(printer), 0) << printer.ResultCodeDescription;
            EXPECT_THAT(read(), StartsWith(expected)) << isLarge;
        }
    }
}

TEST_F(Barcodes, RegisterThatDrawsNoneGetsAPicture) {
    printer.BarCode = "123";
    printer.BarWidth = 4;
    EXPECT_EQ(barcodes::LoadAndPrint2DBarcode(printer), 0) << printer.ResultCodeDescription;
    const auto commands = sent();
    ASSERT_EQ(commands.size(), 86u);
    EXPECT_EQ(commands.front(), "26 1E 00 00 00 01");
    EXPECT_THAT(std::vector(commands.begin() + 1, commands.end() - 1),
                Each(StartsWith("C4 1E 00 00 00")));
    EXPECT_EQ(commands.back(), "C3 1E 00 00 00 01 00 54 00");
    EXPECT_THAT(read(), StartsWith("QRCode \"123\""));

    // The right edge of the paper lies behind the end of the register's lines.
    printer.BarWidth = 8;
    printer.BarcodeAlignment = 2;
    EXPECT_EQ(barcodes::LoadAndPrint2DBarcode(printer), 0);
    EXPECT_THAT(read(), StartsWith("QRCode \"123\""));
}

TEST_F(Barcodes, RegisterDrawsWhatItWasGiven) {
    printer.KnownModel().SetCap2DBarcode(true);
    printer.BarcodeType = bcQRCode;
    printer.BarCode = "123";
    printer.BarcodeParameter3 = 5;
    device.answer("DE", "DE 50", 2);
    EXPECT_EQ(barcodes::LoadAndPrint2DBarcode(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(device.executed("DD 1E000000 00 00 313233"), 1);
    EXPECT_EQ(device.executed("DE 1E000000 03 0300 00 0000050000 01"), 3);
    EXPECT_EQ(till.tape(), "[123]\n");

    // A blocked printer ends it; a letter that the register does not know would print another code.
    sent();
    device.answer("DE", "DE 6B");
    EXPECT_EQ(barcodes::LoadAndPrint2DBarcode(printer), 0x6B);
    sent();
    for (const char* impossible : {"", "a\xE2\x82\xBF"}) {
        printer.BarCode = impossible;
        EXPECT_EQ(barcodes::LoadAndPrint2DBarcode(printer), -9);
    }
    EXPECT_THAT(sent(), IsEmpty());
}

TEST_F(Barcodes, CommandsCarryTheirProperties) {
    printer.BarCode = "1234567890123";
    printer.LineNumber = 60, printer.HRIPosition = 2, printer.FontType = 1;
    printer.BarcodeType = 4;
    EXPECT_EQ(barcodes::PrintBarCode(printer), 0);
    EXPECT_EQ(barcodes::PrintBarcodeUsingPrinter(printer), 0);
    printer.BlockType = 0, printer.BlockNumber = 2, printer.BlockDataHex = "41 42";
    EXPECT_EQ(barcodes::LoadBlockData(printer), 0);
    printer.BlockType = 250;
    EXPECT_EQ(barcodes::LoadBlockData(printer), 0);
    printer.BarcodeDataLength = 2, printer.BarcodeStartBlockNumber = 0;
    printer.BarcodeParameter1 = 1, printer.BarcodeParameter5 = 5;
    printer.BarcodeAlignment = 2, printer.DelayedPrint = true;
    EXPECT_EQ(barcodes::Print2DBarcode(printer), 0);
    EXPECT_THAT(sent(),
                ElementsAre("C2 1E 00 00 00 14 1A 99 BE 1C",
                            "CB 1E 00 00 00 3C 02 02 01 04 31 32 33 34 35 36 37 38 39 30 31 32 33",
                            "DD 1E 00 00 00 00 02 41 42", "DD 1E 00 00 00 FA 02 34 31 20 34 32",
                            "DE 1E 00 00 00 44 02 00 00 01 00 00 00 05 02"));
    EXPECT_EQ(barcodes::GetBarcodeHex(printer), "31 32 33 34 35 36 37 38 39 30 31 32 33");
    barcodes::SetBarcodeHex(printer, "D0 31");
    EXPECT_EQ(printer.BarCode, "Р1");
}

TEST_F(Barcodes, TextStandsWhereTheHostWantsIt) {
    printer.WrapStrings = false;
    printer.BarCode = "1234567890123";
    printer.BarcodeType = bcCode128Auto;
    printer.PrintBarcodeText = 3;
    till.printingTakes(2);
    EXPECT_EQ(barcodes::PrintBarcodeGraph(printer), 0) << printer.ResultCodeDescription;
    const std::string text = std::string(9, ' ') + "1234567890123\n";
    EXPECT_EQ(till.tape(), text + "[2]\n" + text);
    till.clearTape();
    printer.WaitForPrinting();

    printer.BarcodeAlignment = 1;
    printer.PrintBarcodeText = 2;
    printer.LineNumber = 40;
    EXPECT_EQ(barcodes::PrintBarcodeLine(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(till.tape(), std::string(3, ' ') + "1234567890123\n[40]\n") << "above 248 dots";
}

TEST_F(Barcodes, WhatWouldBeCutOrDamagedIsRefused) {
    const auto line = barcodes::PrintBarcodeLine, graph = barcodes::PrintBarcodeGraph;
    const struct {
        int (*method)(TFiscalPrinter&);
        int type;
        std::string data;
        int barWidth, alignment, height;
        int result;
        const char* text;
    } cases[] = {
        {line, bcCode128B, "A", 7, 0, 1, -9, "Ширина штрихкода превышает ширину печати"},
        {line, bcCode128B, "A", 2'000'000'000, 0, 1, -9, "Ширина штрихкода превышает"},
        {line, bcCode128B, "A", -1, 0, 1, -8, "Недопустимое значение ширины штрихкода"},
        {line, bcCode128B, "A", 2, 3, 1, -8, "Неизвестный тип выравнивания"},
        {line, bcCode128B, "Ж", 2, 0, 1, -8, "'Ж' - неверный символ для штрихкода Code128B"},
        {line, bcCode128A, "a", 2, 0, 1, -8, "'a' - неверный символ для штрихкода Code128A"},
        {line, bcCode128C, "1a", 2, 0, 1, -8, "'1a' - неверный символ для штрихкода Code128C"},
        {line, bcQRCode, "A", 2, 0, 1, -9, "Неверный тип штрихкода"},
        {line, 13, "A", 2, 0, 1, -9, "Неверный тип штрихкода"},
        {line, bcUPCA, "A", 2, 0, 1, -8, "Error"},
        {graph, bcCode128A, "A", 2, 0, 1, -9, "BarcodeType"},
        {graph, bcUPCA, "A", 2, 0, 1, -8, "Error"},
        {graph, bcQRCode, "", 2, 0, 1, -9, "Barcode"},
        {graph, bcQRCode, "A", 16, 0, 1, -9, "Ширина штрихкода превышает ширину печати"},
        {graph, bcQRCode, "A", 0, 0, 1, -8, "Недопустимое значение ширины штрихкода"},
        {graph, bcQRCode, "A", 2, -1, 1, -8, "Неизвестный тип выравнивания"},
        {graph, bcCode39, "A", 2, 0, 2'000'000'000, -9, "Высота картинки превышает допустимую"},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.text);
        printer.BarcodeType = static_cast<std::uint8_t>(row.type);
        printer.BarCode = row.data;
        printer.BarWidth = row.barWidth;
        printer.BarcodeAlignment = static_cast<std::uint32_t>(row.alignment);
        printer.LineNumber = row.height;
        EXPECT_EQ(row.method(printer), row.result);
        EXPECT_THAT(printer.ResultCodeDescription, HasSubstr(row.text));
    }
    printer.BarCode = "A1";
    EXPECT_EQ(barcodes::PrintBarCode(printer), -9);
    EXPECT_THAT(sent(), Each(StartsWith("26 ")));
}

}  // namespace
