// Commands for whoever installs and repairs registers: test runs, dumps, resets, the modem, bytes
// sent as they are, files for the register's memory card.

#include <algorithm>

#include <talvex/talvex.h>

#include "commands/FiscalPrinter.h"
#include "foundation/BinUtils.h"
#include "foundation/CodePage.h"
#include "foundation/DriverError.h"
#include "platform/Files.h"

namespace talvex {

namespace {

constexpr std::size_t cardBlock = 128;
constexpr std::size_t mostCardBlocks = 0x10000;  // each has a number of 16 bits

// A file of this kind has at least this size; for a longer one the register needs an end mark.
std::size_t usualSize(int kind) {
    return kind == ftLoader ? 28'672 : kind == ftFirmware ? 491'520 : 0;
}

// Sums may be counted in other units from now on, also when the answer got lost.
int withNewMoneyUnits(TFiscalPrinter& printer, int code) {
    printer.Known().FSummFactor = 0;
    return code;
}

}  // namespace

int TFiscalPrinter::DampRequest() { return Send(Cmd(0x01).Password().Byte(DeviceCode)); }
int TFiscalPrinter::GetData() { return Send(Cmd(0x02).Password()); }
int TFiscalPrinter::InterruptDataStream() { return Send(Cmd(0x03).Password()); }
int TFiscalPrinter::Beep() { return Send(Cmd(0x13).Password()); }
int TFiscalPrinter::ResetSettings() { return withNewMoneyUnits(*this, Send(Cmd(0x16))); }
int TFiscalPrinter::Test() { return Send(Cmd(0x19).Password().Byte(RunningPeriod)); }
int TFiscalPrinter::InterruptTest() { return Send(Cmd(0x2B).Password()); }
int TFiscalPrinter::InitEEPROM() { return withNewMoneyUnits(*this, Send(Cmd(0xFF16))); }
int TFiscalPrinter::RebootKKT() { return withNewMoneyUnits(*this, Send(Cmd(0xFEF3).Number(0, 4))); }

int TFiscalPrinter::SetPointPosition() {
    return withNewMoneyUnits(*this, Send(Cmd(0x20).Password().Number(PointPosition, 1)));
}

int TFiscalPrinter::GetECRParams() {
    constexpr int modelParameters = 1, printBuffer = 16;
    if (OperationType != modelParameters && OperationType != printBuffer)
        return InvalidParam("OperationType");
    Command command = Cmd(0xF7).Byte(OperationType);
    if (OperationType == printBuffer) {
        command.Byte(RequestType);
        if (RequestType == 0 || RequestType == 3) command.Byte(LineNumber).Byte(ReadTimeout);
        if (RequestType == 0 || RequestType == 1) command.Data(LineData);
        if (RequestType == 2) command.Byte(FirstLineNumber).Byte(LastLineNumber);
    }
    return Send(command);
}

int TFiscalPrinter::ReadModemParameter() {
    return Send(Cmd(0x04).Password().Byte(ParameterNumber));
}

int TFiscalPrinter::WriteModemParameter() {
    return Send(Cmd(0x05)
                    .Password()
                    .Byte(ParameterNumber)
                    .CheckLength(ParameterValue, 0, 128)
                    .Data(encode(ParameterValue, AnsiPage)));
}

int TFiscalPrinter::ExchangeBytes() {
    const bool isHex = BinaryConversion == BINARY_CONVERSION_HEX;
    const Bytes bytes = isHex ? HexToStr(decode(TransferBytes, AnsiPage)) : TransferBytes;
    if (bytes.empty())
        return onDriver([](IPrinterDriver& driver) {
            driver.OpenPort();
            driver.Sync();
        });
    const int code = Send(Cmd(bytes[0]).Data(ByteView(bytes).subspan(1)));
    if (code == result::Success)
        TransferBytes = isHex ? encode(StrToHex(FRxData), AnsiPage) : FRxData;
    return code;
}

int TFiscalPrinter::LoadFileOnSDCard() try {
    const Bytes file = readFile(FileName);
    const bool needsEnd = usualSize(FileType) > 0 && file.size() > usualSize(FileType);
    const std::size_t blocks = (file.size() + cardBlock - 1) / cardBlock + needsEnd;
    if (file.size() < usualSize(FileType) || blocks > mostCardBlocks)
        RaiseError(result::OtherFailure, "Invalid file size");
    int code = ClearResult();
    const auto load = [&](ByteView block) {
        BlockData = decode(block, AnsiPage);
        code = LoadBlockOnSDCard();
        if (code == result::Success) ++BlockNumber;
        return code == result::Success;
    };
    BlockNumber = 0;
    for (ByteView left = file; !left.empty();) {
        const ByteView block = left.first(std::min(cardBlock, left.size()));
        if (!load(block)) return code;
        left = left.subspan(block.size());
    }
    if (needsEnd) load({});
    return code;
} catch (const std::exception& error) {
    return HandleException(error);
}

int TFiscalPrinter::LoadBlockOnSDCard() {
    const Bytes block = encode(BlockData, AnsiPage);
    return Send(Cmd(0xFF4E)
                    .Password()
                    .Byte(FileType)
                    .Word(BlockNumber)
                    .Data(ByteView(block).first(std::min(cardBlock, block.size()))));
}

}  // namespace talvex
