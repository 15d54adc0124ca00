// Tags: details of fiscal documents that the register's own commands have no field for. The host
// describes them by properties, one at a time or as a structure, and they go to the open document
// or to its last item.

#include <algorithm>
#include <mutex>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "fiscaldata/TagText.h"
#include "fiscaldata/TagTree.h"
#include "fiscaldata/TagValue.h"
#include "foundation/BinUtils.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

using enum TTagType;

constexpr std::size_t longestTLV = 249;  // that a frame of the standard protocol carries
constexpr int standardProtocol = 0;

}  // namespace

int TFiscalPrinter::FNSendTLV() {
    if (TLVData.size() <= longestTLV || GetProtocolType() != standardProtocol)
        return whenPrinted(Cmd(0xFF0C).Password().Data(TLVData));
    return sendLoaded(TLVData, Cmd(0xFF64).Password());
}

int TFiscalPrinter::sendLoaded(ByteView data, const Command& command) {
    // Nobody else may fill the register's buffer meanwhile.
    const std::lock_guard guard(sendLock_);
    constexpr int tlvBlocks = 1;
    if (const int code = LoadBarcodeData(tlvBlocks, data)) return code;
    return whenPrinted(command);
}

int TFiscalPrinter::FNSendTLVOperation() {
    if (TLVData.size() > longestTLV && GetProtocolType() == standardProtocol)
        return setResult(result::TLVTooLong, GetRes(text::TLVTooLong));
    return whenPrinted(Cmd(0xFF4D).Password().Data(TLVData));
}

int TFiscalPrinter::LoadBarcodeData(int blockType, ByteView data) {
    constexpr std::size_t blockSize = 64, mostBlocks = 256;
    if (data.size() > mostBlocks * blockSize)
        return setResult(result::TLVTooLong, GetRes(text::TLVTooLong));
    if (Logger().Enabled())
        logger_.Debug("Load data to buffer (BlockType = {}) : {}", blockType, StrToHex(data));
    for (int number = 0; !data.empty(); ++number) {
        const ByteView block = data.first(std::min(blockSize, data.size()));
        const int code =
            whenPrinted(Cmd(0xDD).Password().Number(blockType, 1).Number(number, 1).Data(block));
        if (code != result::Success) return code;
        data = data.subspan(block.size());
    }
    return result::Success;
}

int TFiscalPrinter::FNSendTag() {
    // Registers of some formats compute the sums of taxes themselves and refuse them from outside.
    constexpr int taxSums = 1119;
    const int code = sendTag(&TFiscalPrinter::FNSendTLV);
    return TagNumber == taxSums && code == refusal::Parameters ? ClearResult() : code;
}

int TFiscalPrinter::FNSendTagOperation() { return sendTag(&TFiscalPrinter::FNSendTLVOperation); }

int TFiscalPrinter::sendTag(int (TFiscalPrinter::*send)()) {
    constexpr int cashier = 1021;
    if (const int code = GetTagAsTLV()) return code;
    const int code = (this->*send)();
    if (code == result::Success && TagNumber == cashier)
        tellBridge([this](IBridgeEvents& bridge, const std::string& serial) {
            bridge.CashierNamed(serial, TagValueStr);
        });
    return code;
}

int TFiscalPrinter::GetTagAsTLV() {
    return guarded([this] {
        const auto type = static_cast<TTagType>(TagType);
        if (type == ttString && TagValueStr.empty()) {
            logger_.Error("Tag value string is empty");
            throw InvalidProperty("TagValueStr");
        }
        describeTag();
        TLVData = type == ttSTLV ? takeSTLVTag() : GetBinData(tagFromProperties());
    });
}

int TFiscalPrinter::FNGetTagDescription() {
    return guarded([this] { TagType = static_cast<std::int32_t>(describeTag().TagType); });
}

// From the dictionary.
const TTagInfo& TFiscalPrinter::describeTag() {
    const TTagInfo* info = FindTagInfo(TagNumber);
    if (!info) RaiseError(result::UnknownTag, GetRes(text::UnknownTag));
    TagDescription = talvex::TagDescription(*info, TTagTextOptions().TaxValue);
    TagValueLength = info->TagLen;
    return *info;
}

TTLVTag TFiscalPrinter::tagFromProperties() const {
    const auto type = static_cast<TTagType>(TagType);
    if (type == ttStringNotFixed) throw InvalidProperty("TagType");
    if (FTagValueVLNIsBad && (type == ttVLN || type == ttBitMask))
        throw InvalidProperty("TagValueVLN");
    return MakeTag(TagNumber, {.TagType = type,
                               .IntValue = TagValueInt,
                               .StrValue = TagValueStr,
                               .BinValue = TagValueBin,
                               .DateTimeValue = TagValueDateTime,
                               .FVLNValue = TagValueFVLN,
                               .FVLNDValue = TagValueFVLND,
                               .ValueLength = TagValueLength});
}

int TFiscalPrinter::FNBeginSTLVTag() {
    return guarded([this] {
        TTLVTag tag = MakeTag(TagNumber, {.TagType = ttSTLV});
        if (FSTLVStarted) {
            TagID = FSTLVTag->AddTag(TagID, std::move(tag));
        } else {
            FSTLVTag->Begin(std::move(tag));
            TagID = 0;
        }
        FSTLVStarted = true;
    });
}

int TFiscalPrinter::FNAddTag() {
    return guarded([this] {
        if (!FSTLVStarted) RaiseError(result::OtherFailure, "Call FNBeginSTLVTag first");
        if (static_cast<TTagType>(TagType) == ttSTLV)
            RaiseError(result::OtherFailure, "Use FNBeginSTLVTag to add STLV");
        FSTLVTag->AddTag(TagID, tagFromProperties());
    });
}

// The host's structure, which is complete now. It can be sent again until the next one begins.
Bytes TFiscalPrinter::takeSTLVTag() {
    if (FSTLVTag->Root().TagType != ttSTLV)
        RaiseError(result::OtherFailure, "Call FNBeginSTLVTag first");
    FSTLVStarted = false;
    return GetBinData(FSTLVTag->Root());
}

// The next receipt is another customer's. A finished structure stays, since nobody sends it by
// mistake.
void TFiscalPrinter::dropBegunTag() {
    if (std::exchange(FSTLVStarted, false)) *FSTLVTag = TTagTree();
}

int TFiscalPrinter::FNSendSTLVTag() {
    if (const int code = guarded([this] { TLVData = takeSTLVTag(); })) return code;
    return FNSendTLV();
}

int TFiscalPrinter::FNSendSTLVTagOperation() {
    if (const int code = guarded([this] { TLVData = takeSTLVTag(); })) return code;
    return FNSendTLVOperation();
}

// Beside the structure that the host may be building. The tag properties end up as if the host had
// added the two parts itself.
int TFiscalPrinter::FNSendUserAttribute() {
    constexpr int attribute = 1084, name = 1085, value = 1086;
    const int code = guarded([this] {
        TTLVTag tag = MakeTag(attribute, {.TagType = ttSTLV});
        tag.Items = {MakeTag(name, {.TagType = ttString, .StrValue = UserAttributeName}),
                     MakeTag(value, {.TagType = ttString, .StrValue = UserAttributeValue})};
        TLVData = GetBinData(tag);
        TagNumber = value;
        TagType = static_cast<std::int32_t>(ttString);
        TagValueStr = UserAttributeValue;
    });
    return code == result::Success ? FNSendTLV() : code;
}

int TFiscalPrinter::FNSendCustomerEmail() { return sendText(1008, CustomerEmail, 64); }
int TFiscalPrinter::FNSendSenderEmail() { return sendText(1117, EmailAddress, 64); }

int TFiscalPrinter::FNSendAutomatNumber(const std::string& number) {
    logger_.Debug("Send TAG AutomatNumber {}", number);
    return sendText(1036, number, 20);
}

int TFiscalPrinter::sendText(int tag, const std::string& text, std::size_t most) {
    const int code = guarded([&] {
        const std::string value(left(text, most));
        TLVData = GetBinData(MakeTag(tag, {.TagType = ttString, .StrValue = value}));
    });
    return code == result::Success ? FNSendTLV() : code;
}

// Whether the register prints the user's attribute; registers of the second family do not say.
int TFiscalPrinter::ReadPrintUserRequisite(std::int32_t& value) {
    value = 0;
    return guarded([&] {
        if (IsModelType2(GetPrinterModel().ModelID)) return;
        const Kept password(FPassw);
        FPassw = SysAdminPassword;
        value = static_cast<std::int32_t>(ReadTableInt(table::Regional, 1, 12));
    });
}

std::string TFiscalPrinter::GetTLVDataHex() const { return StrToHex(TLVData); }
void TFiscalPrinter::SetTLVDataHex(const std::string& value) { TLVData = HexToStr(value); }

std::string TFiscalPrinter::GetTagValueBinHex() const { return StrToHex(TagValueBin); }
void TFiscalPrinter::SetTagValueBinHex(const std::string& value) {
    Set_TagValueBin(HexToStr(value));
}

void TFiscalPrinter::Set_TagValueBin(const Bytes& value) {
    TagValueBin = value;
    FTagValueVLNIsBad = false;
}

// The host hears of a text that is no such number when it makes a tag of it: the value that stood
// here before would be a wrong sum.
void TFiscalPrinter::SetTagValueVLN(const std::string& value) {
    FTagValueVLN = value;
    const auto number = textToInteger(value);
    FTagValueVLNIsBad = !number || *number < 0;
    if (!number) {
        logger_.Debug("Incorrect TagValueVLN value");
        return;
    }
    TagValueBin = IntToBin(*number, 8);
    logger_.Debug("TagValueBin: {}", StrToHex(TagValueBin));
}

}  // namespace talvex
