#include "commands/service/Service.h"

#include <algorithm>

#include <talvex/talvex.h>

#include "commands/FiscalPrinter.h"
#include "foundation/BinUtils.h"
#include "foundation/CodePage.h"
#include "foundation/DriverError.h"
#include "platform/Files.h"

namespace talvex::service {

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

int SetSCPassword(TFiscalPrinter& p) {
    constexpr int eightDigits = 99'999'999;
    return p.Send(
        p.Cmd(0xF3).Long(p.SCPassword, 0, eightDigits).Long(p.NewSCPassword, 0, eightDigits));
}

int Ping(TFiscalPrinter& p) { return p.Send(p.Cmd(0xFEF2).Data(encode(p.URL, AnsiPage))); }
int ReadLoaderVersion(TFiscalPrinter& p) { return p.Send(p.Cmd(0xFEEC).Number(0, 4)); }
int PlainTransferEnable(TFiscalPrinter& p) { return p.Send(p.Cmd(0xFE05)); }
int PlainTransferDisable(TFiscalPrinter& p) { return p.Send(p.Cmd(0xFE06)); }

int DampRequest(TFiscalPrinter& p) { return p.Send(p.Cmd(0x01).Password().Byte(p.DeviceCode)); }
int Beep(TFiscalPrinter& p) { return p.WithPassword<0x13>(); }
int ResetSettings(TFiscalPrinter& p) { return withNewMoneyUnits(p, p.Send(p.Cmd(0x16))); }
int Test(TFiscalPrinter& p) { return p.Send(p.Cmd(0x19).Password().Byte(p.RunningPeriod)); }
int InterruptTest(TFiscalPrinter& p) { return p.WithPassword<0x2B>(); }
int InitEEPROM(TFiscalPrinter& p) { return withNewMoneyUnits(p, p.Send(p.Cmd(0xFF16))); }
int RebootKKT(TFiscalPrinter& p) {
    return withNewMoneyUnits(p, p.Send(p.Cmd(0xFEF3).Number(0, 4)));
}

int SetPointPosition(TFiscalPrinter& p) {
    return withNewMoneyUnits(p, p.Send(p.Cmd(0x20).Password().Number(p.PointPosition, 1)));
}

int GetECRParams(TFiscalPrinter& p) {
    constexpr int modelParameters = 1, printBuffer = 16;
    if (p.OperationType != modelParameters && p.OperationType != printBuffer)
        return p.InvalidParam("OperationType");
    Command command = p.Cmd(0xF7).Byte(p.OperationType);
    if (p.OperationType == printBuffer) {
        command.Byte(p.RequestType);
        if (p.RequestType == 0 || p.RequestType == 3)
            command.Byte(p.LineNumber).Byte(p.ReadTimeout);
        if (p.RequestType == 0 || p.RequestType == 1) command.Data(p.LineData);
        if (p.RequestType == 2) command.Byte(p.FirstLineNumber).Byte(p.LastLineNumber);
    }
    return p.Send(command);
}

int ReadModemParameter(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0x04).Password().Byte(p.ParameterNumber));
}

int WriteModemParameter(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0x05)
                      .Password()
                      .Byte(p.ParameterNumber)
                      .CheckLength(p.ParameterValue, 0, 128)
                      .Data(encode(p.ParameterValue, AnsiPage)));
}

int ExchangeBytes(TFiscalPrinter& p) {
    const bool isHex = p.BinaryConversion == BINARY_CONVERSION_HEX;
    const Bytes bytes = isHex ? HexToStr(decode(p.TransferBytes, AnsiPage)) : p.TransferBytes;
    if (bytes.empty())
        return p.onDriver([](IPrinterDriver& driver) {
            driver.OpenPort();
            driver.Sync();
        });
    const int code = p.Send(p.Cmd(bytes[0]).Data(ByteView(bytes).subspan(1)));
    if (code == result::Success)
        p.TransferBytes = isHex ? encode(StrToHex(p.FRxData), AnsiPage) : p.FRxData;
    return code;
}

int LoadFileOnSDCard(TFiscalPrinter& p) try {
    const Bytes file = readFile(p.FileName);
    const bool needsEnd = usualSize(p.FileType) > 0 && file.size() > usualSize(p.FileType);
    const std::size_t blocks = (file.size() + cardBlock - 1) / cardBlock + needsEnd;
    if (file.size() < usualSize(p.FileType) || blocks > mostCardBlocks)
        RaiseError(result::OtherFailure, "Invalid file size");
    int code = p.ClearResult();
    const auto load = [&](ByteView block) {
        p.BlockData = decode(block, AnsiPage);
        code = LoadBlockOnSDCard(p);
        if (code == result::Success) ++p.BlockNumber;
        return code == result::Success;
    };
    p.BlockNumber = 0;
    for (ByteView left = file; !left.empty();) {
        const ByteView block = left.first(std::min(cardBlock, left.size()));
        if (!load(block)) return code;
        left = left.subspan(block.size());
    }
    if (needsEnd) load({});
    return code;
} catch (const std::exception& error) {
    return p.HandleException(error);
}

int LoadBlockOnSDCard(TFiscalPrinter& p) {
    const Bytes block = encode(p.BlockData, AnsiPage);
    return p.Send(p.Cmd(0xFF4E)
                      .Password()
                      .Byte(p.FileType)
                      .Word(p.BlockNumber)
                      .Data(ByteView(block).first(std::min(cardBlock, block.size()))));
}

}  // namespace talvex::service
