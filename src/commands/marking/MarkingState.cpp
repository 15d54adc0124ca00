/*
 * Gathers what the last command left in the printer's properties into a record of one code, passes
 * it to the bridge and remembers it in State. A checked code goes into one list and a sold one
 * into another; a sale without a check of its own borrows the findings of the latest check of the
 * same code. When the receipt closes, both lists are emptied and the sold codes go out with the
 * document number. reportCode reads the properties as they stand, so it has to run before another
 * command overwrites them.
 */
#include "commands/marking/MarkingState.h"

#include <fmt/format.h>

#include <algorithm>
#include <ranges>
#include <span>
#include <utility>

#include "commands/FiscalPrinter.h"
#include "commands/documents/Outcome.h"
#include "fiscaldata/FormatTLV.h"
#include "fiscaldata/TLVTag.h"
#include "platform/Numbers.h"

namespace talvex::marking {

namespace {

const TLogger logger("TFiscalPrinter");

// What cannot be read has nothing to say here.
TTLVTags readTags(ByteView data) try {
    return ParseTLV(data);
} catch (const std::exception& error) {
    logger.Error("{}", error.what());
    // With an empty list every FindTag that follows comes back null, so the report goes out with
    // default values instead of failing.
    return {};
}

// The shift binds tighter than the mask: for value 5 and bit 2, 5 >> 2 is 1, so the bit is set.
bool hasBit(std::int64_t value, int bit) { return value >> bit & 1; }

// `first` is the number that belongs to the first name. With first = 1 and three names, 2 gives
// the second name, while 0 and 4 give "Unknown".
std::string nameOf(std::int64_t value, int first, std::span<const std::string_view> names) {
    const bool known = value >= first && value < first + std::ssize(names);
    return std::string(known ? names[value - first] : "Unknown");
}

// The separator can't be seen in text, so it is spelled out. The result also serves as the key by
// which reportCode matches codes, so both sides of that comparison must have passed through here.
std::string readableCode(const std::string& code) {
    constexpr char groupSeparator = 0x1D;
    std::string text;
    for (const char c : code) c == groupSeparator ? text += "<0x1D>" : text += c;
    return text;
}

TimcParams paramsOf(const TFiscalPrinter& p, const TTLVTags& tags) {
    TimcParams params;
    params.itemEstimatedStatus = p.ItemStatus;
    params.ki = readableCode(p.BarCode);
    if (const TTLVTag* quantity = FindTag(tags, 1023)) {
        const std::string text = ValueTLV2FVLNstr(quantity->Data);
        logger.Debug("1023 tag value = {}", text);
        // A quantity that can't be read as a number counts as one piece.
        params.itemQuantity = textToNumber(text).value_or(1);
    }
    if (const TTLVTag* unit = FindTag(tags, 2108)) {
        params.itemUnits = static_cast<int>(ValueTLV2Int(unit->Data));
        logger.Debug("2108 tag value = {}", params.itemUnits);
    }
    const TTLVTag* numerator = FindTag(tags, 1293);
    const TTLVTag* denominator = FindTag(tags, 1294);
    // A fraction needs both halves: 1 and 2 give "1/2", while one tag alone leaves the default.
    if (numerator && denominator) {
        params.itemFractionalAmount =
            fmt::format("{}/{}", ValueTLV2Int(numerator->Data), ValueTLV2Int(denominator->Data));
        logger.Debug("1293 and 1294 tags values = {}", params.itemFractionalAmount);
    }
    return params;
}

TofflineValidation offlineOf(const TFiscalPrinter& p) {
    constexpr std::string_view reasons[] = {"typeIncorrect", "noKeys", "noGS1"};
    const int error = p.CheckItemLocalError;
    // The two flags are separate bits: 3 means checked with a good result, 1 means checked with a
    // bad one. Errors 1 to 3 pick a reason at index 0 to 2; anything else, 0 included, becomes
    // "other".
    return {
        .fmCheck = hasBit(p.CheckItemLocalResult, 0),
        .fmCheckErrorReason = error >= 1 && error <= 3 ? std::string(reasons[error - 1]) : "other",
        .fmCheckResult = hasBit(p.CheckItemLocalResult, 1)};
}

TonlineValidation onlineOf(const TFiscalPrinter& p) {
    constexpr std::string_view types[] = {"imcUnrecognized",   "imcShort",
                                          "imcFmVerifyCode88", "imcVerifyCode44",
                                          "imcFmVerifyCode44", "imcVerifyCode4"};
    constexpr std::string_view itemStatuses[] = {"itemEstimatedStatusCorrect",
                                                 "itemEstimatedStatusIncorrect", "itemSaleStopped"};
    constexpr std::string_view results[] = {"correct", "incorrect", "unrecognized"};

    TonlineValidation online;
    online.imcType = nameOf(p.MarkingType2, 0, types);
    // -1 stands for no status, but as a number it has all its bits set and would turn every flag
    // on. As 0 it turns them all off. A status of 15 sets the four lower flags and leaves
    // ecrStandAloneFlag off.
    const int status = std::max(p.KMServerCheckingStatus, 0);
    online.itemInfoCheckResult = {.ecrStandAloneFlag = hasBit(status, 4),
                                  .imcCheckFlag = hasBit(status, 0),
                                  .imcCheckResult = hasBit(status, 1),
                                  .imcEstimatedStatusCorrect = hasBit(status, 3),
                                  .imcStatusInfo = hasBit(status, 2)};
    // TLVData holds the server's answer by now. The tags sent with the code come separately, as
    // the argument of reportCode.
    const TTLVTags answer = readTags(p.TLVData);
    if (const TTLVTag* tag = FindTag(answer, 2109))
        online.markOperatorItemStatus = nameOf(ValueTLV2Int(tag->Data), 1, itemStatuses);
    if (const TTLVTag* tag = FindTag(answer, 2005)) {
        // Only bits 0 and 2 are used, so 5 sets both flags and 2 sets neither.
        const std::int64_t bits = ValueTLV2Int(tag->Data);
        online.markOperatorResponse = {.itemStatusCheck = hasBit(bits, 2),
                                       .responseStatus = hasBit(bits, 0)};
    }
    // These values count from 0, whereas those of tag 2109 above count from 1.
    if (const TTLVTag* tag = FindTag(answer, 2105))
        online.markOperatorResponseResult = nameOf(ValueTLV2Int(tag->Data), 0, results);
    return online;
}

// Those of a receipt that was cancelled or lost are in the shop again.
std::vector<TexKi>& soldNow(TFiscalPrinter& p) {
    State& state = p.Marking();
    // Both adding a sold code and closing a receipt go through here, so codes of a lost receipt
    // can't slip into the next one. The checked codes stay, since a check may still be used for a
    // later sale.
    if (p.Receipts().hasLostOne(state.unseenEnds)) state.sold.clear();
    return state.sold;
}

}  // namespace

void reportCode(TFiscalPrinter& p, CodeUse use, ByteView tags) {
    p.tellBridge([&](IBridgeEvents& bridge, const std::string& serial) {
        constexpr int notChecked = -1;
        // The lists are touched inside the callback, so they grow only when tellBridge runs it.
        std::vector<ReportedCode>& checked = p.Marking().checked;
        ReportedCode code;
        code.data.imcParams = paramsOf(p, readTags(tags));
        if (p.CheckItemLocalResult != notChecked) {
            code.data.imcParams.imcType = p.MarkingType2;
            code.data.offlineValidation = offlineOf(p);
            code.data.onlineValidation = onlineOf(p);
            code.status = p.KMServerCheckingStatus;
        } else {
            // Then the last check of this very code holds.
            const auto same = [&](const ReportedCode& other) {
                return other.data.imcParams.ki == code.data.imcParams.ki;
            };
            // The search runs from the newest, so a code checked twice gets its second result. If
            // none matches, the status stays -1 and the validations keep their defaults.
            const auto last = std::ranges::find_if(checked | std::views::reverse, same);
            if (last != checked.rend()) {
                code.data.imcParams.imcType = last->data.imcParams.imcType;
                code.data.offlineValidation = last->data.offlineValidation;
                code.data.onlineValidation = last->data.onlineValidation;
                code.status = last->status;
            }
        }
        if (use == CodeUse::Checked) {
            checked.push_back(code);
        } else {
            // Only the readable code and the status as text are kept for the receipt; the full
            // record goes to the bridge at once, below.
            soldNow(p).push_back({code.data.imcParams.ki, std::to_string(code.status)});
        }
        bridge.CodeSent(serial, code.data);
    });
}

void reportReceipt(TFiscalPrinter& p, std::uint32_t document) {
    p.Marking().checked.clear();
    // The list is emptied before the bridge is told, so a failing bridge can't carry these codes
    // into the next receipt. The checks were dropped above even if nothing was sold.
    const std::vector<TexKi> sold = std::exchange(soldNow(p), {});
    if (sold.empty()) return;
    p.tellBridge([&](IBridgeEvents& bridge, const std::string& serial) {
        // The last document is looked up only when the number is 0, and only when there are sold
        // codes to report.
        const std::uint32_t number = document ? document : documents::Last(p).number;
        bridge.ReceiptClosed(serial, static_cast<int>(number), sold);
    });
}

}  // namespace talvex::marking
