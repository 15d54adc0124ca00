// The answers of money and operation registers, and of the commands around receipts and documents.

#include <algorithm>

#include "commands/AnswerFields.h"

namespace talvex {

namespace {

// Among the money registers these count shifts, receipts and the like.
constexpr std::uint64_t countingRegisters[] = {
    4228, 4229, 4230, 4243, 4256, 4269, 4282, 4283, 4285, 4287, 4289, 4291, 4292, 4293,
    4306, 4319, 4332, 4345, 4346, 4348, 4350, 4352, 4354, 4355, 4357, 4359, 4361,
};

constexpr AnswerField operatorOnly[] = {{0, 1, number<&Printer::OperatorNumber>}};

// Whatever the register's money units are.
Currency wholeNumber(ByteView bytes) {
    constexpr std::uint64_t unset = 0xFFFF'FFFF'FFFF;
    const std::uint64_t number = numberOf(bytes);
    return number == unset ? Currency{} : Currency{static_cast<std::int64_t>(number) * 10'000};
}

// 0x1A: money register
void cashRegister(Printer& printer, const Answer& answer) {
    constexpr std::size_t numberAt = 5;  // behind the password, in one byte or two
    const std::uint64_t number =
        numberOf(answer.command.subspan(std::min(numberAt, answer.command.size())));
    const bool counts =
        std::binary_search(std::begin(countingRegisters), std::end(countingRegisters), number);
    const ByteView contents = answer.payload.subspan(1, 6);
    printer.ContentsOfCashRegister =
        counts ? wholeNumber(contents) : printer.FromMoneyUnits(contents);
}

// 0x1B: operation register
constexpr AnswerField operationRegister[] = {
    {0, 1, number<&Printer::OperatorNumber>},
    {1, 2, number<&Printer::FContentsOfOperationRegister>},
};

// 0xFF1A: totals of one ware
constexpr AnswerField wareTotals[] = {
    {0, 1, number<&Printer::OperatorNumber>},
    {1, 6, money<&Printer::RegSaleRec>},
    {7, 6, money<&Printer::RegBuyRec>},
    {13, 6, money<&Printer::RegSaleReturnRec>},
    {19, 6, money<&Printer::RegBuyReturnRec>},
    {25, 6, money<&Printer::RegSaleSession>},
    {31, 6, money<&Printer::RegBuySession>},
    {37, 6, money<&Printer::RegSaleReturnSession>},
    {43, 6, money<&Printer::RegBuyReturnSession>},
};

constexpr AnswerField documentNumber[] = {
    {0, 1, number<&Printer::OperatorNumber>},
    {1, 2, number<&Printer::DocumentNumber>},
};

constexpr AnswerField receiptClosed[] = {
    {0, 1, number<&Printer::OperatorNumber>},
    {1, 5, money<&Printer::Change>},
};

constexpr AnswerField subtotal[] = {
    {0, 1, number<&Printer::OperatorNumber>},
    {1, 5, money<&Printer::Summ1>},
};

// 0x4B: a ware of the register's own list
constexpr AnswerField wareRecord[] = {
    {0, 1, number<&Printer::OperatorNumber>}, {1, 5, money<&Printer::Price>},
    {6, 1, number<&Printer::Department>},     {7, 1, number<&Printer::Tax1>},
    {8, 1, number<&Printer::Tax2>},           {9, 1, number<&Printer::Tax3>},
    {10, 1, number<&Printer::Tax4>},          {11, 54, deviceText<&Printer::StringForPrinting>},
};

// 0xCC: a closed receipt with its control code
constexpr AnswerField receiptWithCode[] = {
    {0, 1, number<&Printer::OperatorNumber>},
    {1, 5, money<&Printer::Change>},
    {6, rest, atMost<16, deviceText<&Printer::KPKStr>>},
};

// 0xD6: a line of the last receipt
constexpr AnswerField receiptLine[] = {
    {0, 1, number<&Printer::OperatorNumber>},
    {1, rest, raw<&Printer::LineData>},
};

constexpr AnswerField controlCode[] = {
    {0, 1, number<&Printer::OperatorNumber>},
    {1, 4, number<&Printer::KPKNumber>},
};

// 0xFF36, 0xFF4A, 0xFF77: a correction receipt
constexpr AnswerField correctionReceipt[] = {
    {0, 2, number<&Printer::ReceiptNumber>},
    {2, 4, number<&Printer::DocumentNumber>},
    {6, 4, number<&Printer::FiscalSign>},
};

// 0xFF45, 0xFF76, 0xFF78: a closed receipt
constexpr AnswerField closedReceipt[] = {
    {0, 5, money<&Printer::Change>},
    {5, 4, number<&Printer::DocumentNumber>},
    {9, 4, number<&Printer::FiscalSign>},
};

constexpr AnswerLayout layouts[] = {
    {.first = 0x18, .least = 3, .fields = documentNumber},
    {.first = 0x1A,
     .least = 7,
     .fields = operatorOnly,
     .special = cashRegister,
     .carriesSums = true},
    {.first = 0x1B, .least = 3, .fields = operationRegister},
    {.first = 0x4B, .least = 65, .fields = wareRecord, .carriesSums = true},
    {.first = 0x50, .last = 0x51, .least = 3, .fields = documentNumber},
    {.first = 0x57, .least = 6, .fields = receiptClosed, .carriesSums = true},
    {.first = 0x70, .last = 0x71, .least = 3, .fields = documentNumber},
    {.first = 0x76, .last = 0x77, .least = 6, .fields = receiptClosed, .carriesSums = true},
    {.first = 0x85, .least = 6, .fields = receiptClosed, .carriesSums = true},
    {.first = 0x89, .least = 6, .fields = subtotal, .carriesSums = true},
    {.first = 0x8E, .least = 6, .fields = receiptClosed, .carriesSums = true},
    {.first = 0xCC, .least = 7, .fields = receiptWithCode, .carriesSums = true},
    {.first = 0xD6, .least = 1, .fields = receiptLine},
    {.first = 0xD7, .least = 5, .fields = controlCode},
    {.first = 0xDA, .least = 5, .fields = controlCode},
    {.first = 0xFF1A, .least = 49, .fields = wareTotals, .carriesSums = true},
    {.first = 0xFF36, .least = 10, .fields = correctionReceipt},
    {.first = 0xFF45, .least = 13, .fields = closedReceipt, .carriesSums = true},
    {.first = 0xFF4A, .least = 10, .fields = correctionReceipt},
    {.first = 0xFF76, .least = 13, .fields = closedReceipt, .carriesSums = true},
    {.first = 0xFF77, .least = 10, .fields = correctionReceipt},
    {.first = 0xFF78, .least = 13, .fields = closedReceipt, .carriesSums = true},
};

}  // namespace

std::span<const AnswerLayout> salesAnswers() { return layouts; }

}  // namespace talvex
