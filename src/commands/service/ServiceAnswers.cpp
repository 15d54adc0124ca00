// The answers of service commands, and of the register's dump of its memory.

#include "commands/AnswerFields.h"

namespace talvex {

namespace {

// 0x01: how many blocks the dump has
constexpr AnswerField dumpSize[] = {{0, 2, number<&Printer::DataBlockNumber>}};

// 0x02: one block of it
constexpr AnswerField dumpBlock[] = {
    {0, 1, number<&Printer::DeviceCode>},
    {1, 2, number<&Printer::DataBlockNumber>},
};

void dumpData(Printer& printer, const Answer& answer) {
    constexpr int deviceWithLongBlocks = 134;
    const std::size_t most = answer.payload[0] == deviceWithLongBlocks ? 248 : 32;
    const ByteView block = answer.payload.subspan(3, std::min(most, answer.payload.size() - 3));
    printer.DataBlock.assign(block.begin(), block.end());
    printer.BlockDataHex = StrToHex(block);
}

constexpr AnswerField fontHash[] = {{0, rest, hexText<&Printer::FontHashHex>}};

constexpr AnswerField loaderVersion[] = {{0, 4, decimalText<&Printer::LoaderVersion>}};

constexpr AnswerField ping[] = {
    {0, 1, number<&Printer::PingResult>},
    {1, 4, number<&Printer::PingTime>},
};

// 0xFFF2: the host's data, answered with other data
constexpr AnswerField longData[] = {{0, rest, raw<&Printer::FLongData>}};

// 0x04: a parameter of the modem
void modemParameter(Printer& printer, const Answer& answer) {
    printer.ParameterValue = decode(answer.payload.subspan(1), AnsiPage);
}

constexpr AnswerField operatorNumber[] = {{0, 1, number<&Printer::OperatorNumber>}};

constexpr AnswerLayout layouts[] = {
    {.first = 0x01, .least = 2, .fields = dumpSize},
    {.first = 0x02, .least = 4, .fields = dumpBlock, .special = dumpData},
    {.first = 0x04, .least = 1, .fields = operatorNumber, .special = modemParameter},
    {.first = 0x05, .least = 1, .fields = operatorNumber},
    {.first = 0xFE09, .least = 32, .fields = fontHash},
    {.first = 0xFEEC, .least = 4, .fields = loaderVersion},
    {.first = 0xFEF2, .least = 5, .fields = ping},
    {.first = 0xFFF2, .fields = longData},
};

}  // namespace

std::span<const AnswerLayout> serviceAnswers() { return layouts; }

}  // namespace talvex
