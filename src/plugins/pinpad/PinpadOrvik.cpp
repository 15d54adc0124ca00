/*
 * Carries out card payments and refunds by writing and reading the terminal's numbered registers,
 * with SendCommand as the one way to the line. Transaction waits until the terminal is idle, notes
 * the last RRN, sets the sum, calls starts and then writes Type, which sets the operation going;
 * after a second wait readOutcome collects the result. When that end was not seen, OutcomeSince
 * works it out later from the RRN and the sum. The kind of exception carries meaning: ENotCharged
 * rules out that money moved, while other failures after the start leave it open.
 */
#include "plugins/pinpad/PinpadOrvik.h"

#include <fmt/format.h>

#include <system_error>

#include "commands/Patience.h"
#include "foundation/BinUtils.h"
#include "foundation/CodePage.h"
#include "foundation/CodedText.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

using namespace std::chrono_literals;

const TLogger logger("TPinpadOrvik");

constexpr int port = 10100;
constexpr std::chrono::milliseconds connectTimeout = 20s, readTimeout = 20s, pollPause = 100ms;
constexpr std::size_t numberSize = 6;  // of sums and RRNs, two digits a byte

enum Register : std::uint16_t {
    ModelName = 1,
    ProtocolVersion = 2,
    Type = 3,
    Sum = 4,
    CurrencyCode = 5,
    Status = 7,
    FinishCode = 8,
    RRN = 9,
    Slip = 10,
};

constexpr std::uint8_t roubles[] = {0x06, 0x43};

constexpr CodedText errors[] = {
    {0x1000, "Ошибка пинпада - отмена пользователем"},
    {0x1001, "Ошибка пинпада - таймаут"},
    {0x1002, "Ошибка пинпада - ошибка обработки карты"},
    {0x1003, "Ошибка пинпада - Ошибка связи с хостом"},
    {0x3001, "Ошибка хоста - Неверные данные"},
    {0x3002, "Ошибка хоста - Ошибка авторизации"},
    {0x3003, "Ошибка хоста - ошибка разбора запроса"},
    {0x3004, "Ошибка хоста - ошибка от банка"},
    {0x3005, "Ошибка хоста - дубликат транзакции"},
    {0x3006, "Ошибка хоста - неверная сумма"},
    {0x3007, "Ошибка хоста - неверный номер терминала"},
    {0x3008, "Ошибка хоста - неизвестный номер ридера"},
    {0x3009, "Ошибка хоста - неизвестный номер ридера"},
    {0x300A, "Ошибка хоста - неверный код валюты"},
    {0x300B, "Ошибка хоста - метод не поддерживается"},
    {0x300C, "Ошибка хоста - ошибка данных ридера"},
};
// A new code has to go in at its sorted place, or this doesn't compile.
static_assert(ascending(errors));

std::string PinpadErrorToDescription(std::int64_t code) {
    const std::string_view text = findText(errors, static_cast<int>(code));
    return text.empty() ? Format(GetRes("Ошибка пинпада - Неизвестная ошибка, %.4x"), code)
                        : GetRes(text);
}

// The code appears in decimal here, so 0x1001 is logged as 4097, while the text for an unknown
// code shows it in hexadecimal.
std::string errorText(std::int64_t code) {
    return fmt::format("Pinpad error: {}, {}", code, PinpadErrorToDescription(code));
}

// 12345 becomes 00 00 00 01 23 45. Six bytes hold twelve digits, so 999999999999 is the largest
// value; a larger or negative one is refused.
Bytes digitPairs(std::int64_t value) {
    const Bytes pairs = Int64ToBCDStr2(value);
    if (value < 0 || pairs.size() > numberSize)
        RaiseError(result::OtherFailure, GetRes("Pinpad: Сумма слишком велика"));
    return AddLeadingZerobytes(pairs, numberSize);
}

}  // namespace

EPinpadRefusal::EPinpadRefusal(std::int64_t code)
    : EDriverError(result::OtherFailure, errorText(code)) {}

// A failure of the line closes it, for it may stand in the middle of an answer.
Bytes TPinpadOrvik::SendCommand(ByteView request) try {
    if (!stream_.isOpen()) {
        logger.Debug("Connect {}", host_);
        stream_ = ByteStream(connectTcp(host_, port, AddressFamily::Any, connectTimeout));
    }
    // The length counts the request without itself: the three bytes of ReadRegister go out as
    // five.
    Bytes frame = IntToBin(std::ssize(request), 2);
    frame.insert(frame.end(), request.begin(), request.end());
    logger.WriteTxData(frame);
    stream_.write(frame, readTimeout);

    // One deadline covers the whole answer. If the length took 15 seconds to come, the rest has 5,
    // so a slow terminal can't get the full time for each part.
    const auto deadline = std::chrono::steady_clock::now() + readTimeout;
    const auto read = [&](std::size_t count) {
        const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(
            deadline - std::chrono::steady_clock::now());
        Bytes data(count);
        if (stream_.readAll(data, std::max(left, 0ms)) < count)
            throw std::system_error(std::make_error_code(std::errc::timed_out));
        logger.WriteRxData(data);
        return data;
    };
    const std::int64_t length = BinToInt(read(2), 0, 2);
    // The length includes the two bytes of the error code: 8 means the code and six bytes of data.
    // Less than 2 would make the size of the last read negative.
    if (length < 2) throw std::system_error(std::make_error_code(std::errc::bad_message));
    const std::int64_t error = BinToInt(read(2), 0, 2);
    // Read before the code is looked at, so that a refusal leaves nothing on the line that the
    // next command would take for its own answer. The connection stays open then.
    Bytes data = read(length - 2);
    if (error != 0) throw EPinpadRefusal(error);
    return data;
} catch (const std::system_error& error) {
    stream_.close();
    // The register's own link is well, so this must not look like its loss.
    RaiseError(result::OtherFailure, fmt::format("Pinpad: {}", error.what()));
}

void TPinpadOrvik::SetRegister(std::uint16_t number, ByteView value) {
    logger.Debug("SetRegister {:04X}h, {}", number, StrToHex(value));
    Bytes request = {0xF1, static_cast<std::uint8_t>(number), 0};
    request.insert(request.end(), value.begin(), value.end());
    SendCommand(request);
}

Bytes TPinpadOrvik::ReadRegister(std::uint16_t number) {
    logger.Debug("ReadRegister {:04X}h", number);
    return SendCommand(Bytes{0xF0, static_cast<std::uint8_t>(number), 0});
}

std::string TPinpadOrvik::ReadModelName() { return decode(ReadRegister(ModelName), AnsiPage); }

std::string TPinpadOrvik::ReadProtocolVersion() {
    std::string digits = std::to_string(readNumber(ProtocolVersion));
    // 12 becomes "1.2"; a single digit stays as it is.
    if (digits.size() > 1) digits = {digits[0], '.', digits[1]};
    return digits;
}

std::int64_t TPinpadOrvik::readNumber(std::uint16_t number) {
    const Bytes data = ReadRegister(number);
    // Eight bytes are sixteen digits, which still fit into 64 bits. An empty answer is an error
    // here, unlike in readIfTold.
    if (data.empty() || data.size() > 8)
        RaiseError(result::OtherFailure, GetRes("Pinpad: Неверная длина ответа"));
    return BCDStrToInt2(data);
}

// A terminal that has done nothing yet may refuse to tell, or tell nothing.
std::int64_t TPinpadOrvik::readIfTold(std::uint16_t number) try {
    const Bytes data = ReadRegister(number);
    return data.size() > numberSize ? 0 : BCDStrToInt2(data);
} catch (const EPinpadRefusal&) {
    // Only a refusal counts as 0. A broken line still goes up as an exception, so it can't pass
    // for a terminal without an RRN.
    return 0;
}

std::string TPinpadOrvik::ReadSlip() {
    std::string slip;
    char last = 0;
    for (const char c : decode(ReadRegister(Slip), AnsiPage)) {
        // Ends lines with CR LF whether the terminal sends CR or CR LF: the LF of a pair is
        // skipped, as one has just been added after its CR. A lone LF is kept unchanged.
        if (c != '\n' || last != '\r') slip += c;
        if (c == '\r') slip += '\n';
        last = c;
    }
    return slip;
}

void TPinpadOrvik::waitUntilIdle(std::string_view failure) {
    const Patience patience(answerTimeout_, pollPause);
    for (;;) {
        const Bytes status = ReadRegister(Status);
        if (status.empty())
            RaiseError(result::OtherFailure, GetRes("Pinpad: Неверная длина ответа"));
        // Any other status means busy. The status is read before patience is asked, so an idle
        // terminal passes at once.
        if (status[0] == 0) return;
        if (!patience.again()) RaiseError(result::OtherFailure, GetRes(failure));
    }
}

TPinpadOutcome TPinpadOrvik::readOutcome() {
    // Read with readNumber and not readIfTold, because a terminal that refuses to tell must not
    // look like one that reports success.
    if (const std::int64_t code = readNumber(FinishCode)) throw ENotCharged(errorText(code));
    TPinpadOutcome outcome;
    outcome.rrn = readIfTold(RRN);
    try {
        outcome.slip = ReadSlip();
    } catch (const EPinpadRefusal& error) {
        logger.Error("{}", error.what());  // the money has moved, with or without a slip
    }
    logger.Debug("Slip: {}", outcome.slip);
    return outcome;
}

TPinpadOutcome TPinpadOrvik::Transaction(OperationType type, std::int64_t kopecks,
                                         FunctionRef<void(std::int64_t lastRRN)> starts) {
    // Converted first, so that a sum that is too large fails before the terminal is touched.
    const Bytes sum = digitPairs(kopecks);
    waitUntilIdle("Pinpad: Выполняется предыдущая операция");
    // Has to come before the RRN register is overwritten for a refund, or the number to compare
    // with later would be lost.
    const std::int64_t last = readIfTold(RRN);
    SetRegister(CurrencyCode, roubles);
    SetRegister(Sum, sum);
    if (type != Payment) SetRegister(RRN, digitPairs(0));
    // All preparation is done by now, so a failure up to here, including one thrown by starts,
    // leaves the operation unstarted.
    starts(last);
    try {
        SetRegister(Type, Bytes{type});
    } catch (const EPinpadRefusal& error) {
        // A refused request started nothing. A broken line is not caught here, because the request
        // may have arrived all the same.
        throw ENotCharged(error.what());
    }
    waitUntilIdle("Pinpad: Истекло время ожидания завершения операции");
    return readOutcome();
}

std::optional<TPinpadOutcome> TPinpadOrvik::OutcomeSince(std::int64_t lastRRN,
                                                         std::int64_t kopecks) try {
    waitUntilIdle("Pinpad: Выполняется предыдущая операция");
    const std::int64_t rrn = readIfTold(RRN), sum = readIfTold(Sum);
    // One that had no RRN before has none after a restart either, but no longer knows the sum.
    if (rrn == lastRRN && (rrn != 0 || sum != 0)) return std::nullopt;
    // Say the RRN was 5 and the sum 10000. RRN 5 again means nothing happened since; RRN 6 with
    // 10000 is read as this operation; RRN 6 with 2500 belongs to another one, so the empty
    // outcome with RRN 0 says that it can't be told.
    if (sum != 0 && sum != kopecks) return TPinpadOutcome();
    if (rrn != 0) return readOutcome();
    // One that was reset or replaced knows of no failure, either.
    return readIfTold(FinishCode) != 0 ? std::nullopt : std::optional(TPinpadOutcome());
} catch (const ENotCharged&) {
    // readOutcome found a finish code other than 0: the operation ended without a charge, which
    // for the caller is the same as none.
    return std::nullopt;
}

}  // namespace talvex
