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
constexpr AnswerField scannerStatus[] = {{0, rest, hexText<&Printer::MCScannerStatusHex>}};

constexpr AnswerField scannerKey[] = {
    {0, 1, number<&Printer::BarcodeDataLength>},
    {0, rest, empty<&Printer::BarcodeStartBlockNumber>},
};

constexpr AnswerField updateServiceSupport[] = {{0, 1, number<&Printer::FNOSUSupportStatus>}};
constexpr AnswerField loaderVersion[] = {{0, 4, decimalText<&Printer::LoaderVersion>}};

constexpr AnswerField ping[] = {
    {0, 1, number<&Printer::PingResult>},
    {1, 4, number<&Printer::PingTime>},
};

// 0xFEF4: totals since the register was made
constexpr AnswerField totals[] = {
    {0, 8, money<&Printer::Summ1>},
    {8, 8, money<&Printer::Summ2>},
    {16, 8, money<&Printer::Summ3>},
    {24, 8, money<&Printer::Summ4>},
};

constexpr AnswerField totalsByPayment[] = {
    {32, 8, money<&Printer::Summ5>},   {40, 8, money<&Printer::Summ6>},
    {48, 8, money<&Printer::Summ7>},   {56, 8, money<&Printer::Summ8>},
    {64, 8, money<&Printer::Summ9>},   {72, 8, money<&Printer::Summ10>},
    {80, 8, money<&Printer::Summ11>},  {88, 8, money<&Printer::Summ12>},
    {96, 8, money<&Printer::Summ13>},  {104, 8, money<&Printer::Summ14>},
    {112, 8, money<&Printer::Summ15>}, {120, 8, money<&Printer::Summ16>},
};

const AnswerLayout* moreTotals(const Printer& printer, const Answer&) {
    static constexpr AnswerLayout layout = {.least = 128, .fields = totalsByPayment};
    return printer.AsksForAllTotals ? &layout : nullptr;
}

// 0xFFF2: the host's data, answered with other data
constexpr AnswerField longData[] = {{0, rest, raw<&Printer::FLongData>}};

constexpr AnswerLayout layouts[] = {
    {.first = 0x01, .least = 2, .fields = dumpSize},
    {.first = 0x02, .least = 4, .fields = dumpBlock, .special = dumpData},
    {.first = 0xFE09, .least = 32, .fields = fontHash},
    {.first = 0xFE0B, .least = 49, .fields = scannerStatus},
    {.first = 0xFE0C, .least = 1, .fields = scannerKey},
    {.first = 0xFE0F, .least = 1, .fields = updateServiceSupport},
    {.first = 0xFEEC, .least = 4, .fields = loaderVersion},
    {.first = 0xFEF2, .least = 5, .fields = ping},
    {.first = 0xFEF4, .least = 32, .more = moreTotals, .fields = totals, .carriesSums = true},
    {.first = 0xFFF2, .fields = longData},
};

}  // namespace

std::span<const AnswerLayout> serviceAnswers() { return layouts; }

}  // namespace talvex
