// The marking-code scanner answers on a pseudo-terminal, from a thread of its own.

#include "commands/PrinterFixture.h"
#include "commands/marking/Marking.h"
#include "plugins/Scanner.h"
#include "plugins/marking_scanner/MarkingScanner.h"

using namespace talvex;
using testing::HasSubstr;

namespace {

// Plays the scanner on pseudo-terminals and checks what the driver makes of its answers:
// properties on success, a code and a text on failure. A frame is 02, a length, that many bytes
// and a check byte, the XOR of all after the 02. In 02 02 9E 08 94, for example, 02 ^ 9E ^ 08 is
// 94.
constexpr auto askForDevice = Scanner::askForDevice, ironScanPlus = Scanner::ironScanPlus;

class MarkingScannerThreads : public PrinterFixture {
  protected:
    MarkingScannerThreads() {
        // The search must find nothing until a test sets up a scanner, so ports of the machine may
        // not take part.
        hideSystemPorts();
        scanner::Install(printer);
        printer.MCScannerComNumber = 3;
    }
};

TEST_F(MarkingScannerThreads, TellsWhatItIs) {
    Scanner device("COM3");
    device.answer(askForDevice, ironScanPlus);
    ASSERT_EQ(scanner::ReadDeviceStatus(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(printer.MCScannerFirmwareVersion, 258);
    EXPECT_EQ(printer.MCScannerHardwareVersion, 3);
    EXPECT_EQ(printer.MCScannerDeviceType, 201);
}

TEST_F(MarkingScannerThreads, RefusesInItsOwnWords) {
    // The first two are sound frames that carry an error code. Then come a wrong first byte, a
    // check byte of 00 where 9C fits, and a frame without a code. The last one is sound and
    // reports success, but has six bytes where a full answer has seven.
    const std::pair<const char*, const char*> answers[] = {
        {"02 02 9E 08 94",
         "VMC Scanner Error: Error: 0x08, Команда не поддерживается  данным устройством"},
        {"02 02 9E 07 9B", "VMC Scanner Error: Error: 0x07, Неизвестная ошибка"},
        {"15", "VMC Scanner Error: Connect error: NO STX"},
        {"02 02 9E 00 00", "VMC Scanner Error: CRC error"},
        {"02 01 9E 9F", "VMC Scanner Error: answer length error"},
        {"02 06 9E 00 02 01 03 00 98", "VMC Scanner: wrong answer length"},
    };
    Scanner device("COM3");
    for (const auto& [answer, text] : answers) {
        device.answer(askForDevice, answer);
        EXPECT_EQ(scanner::ReadDeviceStatus(printer), -50);
        EXPECT_EQ(printer.ResultCodeDescription, text);
    }
    // None of the refused answers may leave a device type behind.
    EXPECT_EQ(printer.MCScannerDeviceType, 0);
}

TEST_F(MarkingScannerThreads, GivesItsKeyAndShowsAStatus) {
    Scanner device("COM3");
    device.answer(Scanner::askForKey, Scanner::key);
    ASSERT_EQ(scanner::ReadKey(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(printer.MCScannerKeyHex, "01 02 03 04 05 06 07 08 09 0A 0B 0C 0D 0E 0F 10");

    printer.MCScannerStatusHex = "11 22";
    // The status 11 22 travels behind AA 01, so the length is 4.
    device.answer("02 04 AA 01 11 22 9C", "02 02 AA 00 A8");
    EXPECT_EQ(marking::ShowScannerStatus(printer), 0) << printer.ResultCodeDescription;

    // 254 bytes of status and the two before them make 256, one more than the length can tell.
    printer.MCScannerStatusHex = std::string(2 * 254, '1');
    EXPECT_EQ(marking::ShowScannerStatus(printer), -9);  // its length has one byte
    EXPECT_THAT(printer.ResultCodeDescription, HasSubstr("MCScannerStatusHex"));
}

TEST_F(MarkingScannerThreads, IsFoundOnTheLowestPort) {
    EXPECT_EQ(scanner::SearchDevice(printer), -1);
    EXPECT_EQ(printer.ResultCodeDescription, "Нет связи");
    // A search in vain leaves the port as it was.
    EXPECT_EQ(printer.MCScannerComNumber, 3);

    // COM4 answers with an error code and is passed over. COM7 answers before COM5, yet the lower
    // number must win. Its type is 0x63, so the device name shows as well whose answer was taken.
    Scanner busy("COM4"), slow("COM5"), quick("COM7");
    busy.answer(askForDevice, "02 02 9E 02 9E");
    slow.answer(askForDevice, ironScanPlus, std::chrono::milliseconds(100));
    quick.answer(askForDevice, "02 07 9E 00 00 00 00 00 63 FA");
    ASSERT_EQ(scanner::SearchDevice(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(printer.MCScannerComNumber, 5);
    EXPECT_EQ(printer.MCScannerDeviceName, "ironscan_plus");
}

}  // namespace
