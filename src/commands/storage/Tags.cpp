#include "commands/storage/Tags.h"

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/storage/BegunTag.h"
#include "fiscaldata/TagText.h"
#include "fiscaldata/TagValue.h"
#include "foundation/BinUtils.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"

namespace talvex::storage {

namespace {

using enum TTagType;

constexpr std::size_t longestTLV = 249;  // that a frame of the standard protocol carries
constexpr int standardProtocol = 0;

// From the dictionary.
const TTagInfo& describeTag(TFiscalPrinter& p) {
    const TTagInfo* info = FindTagInfo(p.TagNumber);
    if (!info) RaiseError(result::UnknownTag, GetRes(text::UnknownTag));
    p.TagDescription = talvex::TagDescription(*info, TTagTextOptions().TaxValue);
    p.TagValueLength = info->TagLen;
    return *info;
}

TTLVTag tagFromProperties(TFiscalPrinter& p) {
    const auto type = static_cast<TTagType>(p.TagType);
    if (type == ttStringNotFixed) throw InvalidProperty("TagType");
    if (p.FTagValueVLNIsBad && (type == ttVLN || type == ttBitMask))
        throw InvalidProperty("TagValueVLN");
    return MakeTag(p.TagNumber, {.TagType = type,
                                 .IntValue = p.TagValueInt,
                                 .StrValue = p.TagValueStr,
                                 .BinValue = p.TagValueBin,
                                 .DateTimeValue = p.TagValueDateTime,
                                 .FVLNValue = p.TagValueFVLN,
                                 .FVLNDValue = p.TagValueFVLND,
                                 .ValueLength = p.TagValueLength});
}

// The host's structure, which is complete now. It can be sent again until the next one begins.
Bytes takeSTLVTag(TFiscalPrinter& p) {
    if (p.HostTag().tree.Root().TagType != ttSTLV)
        RaiseError(result::OtherFailure, "Call FNBeginSTLVTag first");
    p.HostTag().isBegun = false;
    return GetBinData(p.HostTag().tree.Root());
}

int sendTag(TFiscalPrinter& p, int (*send)(TFiscalPrinter&)) {
    constexpr int cashier = 1021;
    if (const int code = GetTagAsTLV(p)) return code;
    const int code = send(p);
    if (code == result::Success && p.TagNumber == cashier)
        p.tellBridge([&](IBridgeEvents& bridge, const std::string& serial) {
            bridge.CashierNamed(serial, p.TagValueStr);
        });
    return code;
}

int sendText(TFiscalPrinter& p, int tag, const std::string& text, std::size_t most) {
    const int code = p.guarded([&] {
        const std::string value(left(text, most));
        p.TLVData = GetBinData(MakeTag(tag, {.TagType = ttString, .StrValue = value}));
    });
    return code == result::Success ? FNSendTLV(p) : code;
}

}  // namespace

int FNSendTLV(TFiscalPrinter& p) {
    p.FUsedTLVData = p.TLVData;
    if (p.TLVData.size() <= longestTLV || p.ConnectionParams().ProtocolType != standardProtocol)
        return p.whenPrinted(p.Cmd(0xFF0C).Password().Data(p.TLVData));
    return p.sendLoaded(p.TLVData, p.Cmd(0xFF64).Password());
}

int FNSendTLVOperation(TFiscalPrinter& p) {
    p.FUsedTLVData = p.TLVData;
    if (p.TLVData.size() > longestTLV && p.ConnectionParams().ProtocolType == standardProtocol)
        return p.setResult(result::TLVTooLong, GetRes(text::TLVTooLong));
    return p.whenPrinted(p.Cmd(0xFF4D).Password().Data(p.TLVData));
}

int FNSendTag(TFiscalPrinter& p) {
    // Registers of some formats compute the sums of taxes themselves and refuse them from outside.
    constexpr int taxSums = 1119;
    const int code = sendTag(p, &FNSendTLV);
    return p.TagNumber == taxSums && code == refusal::Parameters ? p.ClearResult() : code;
}

int FNSendTagOperation(TFiscalPrinter& p) { return sendTag(p, &FNSendTLVOperation); }

int GetTagAsTLV(TFiscalPrinter& p) {
    return p.guarded([&] {
        const auto type = static_cast<TTagType>(p.TagType);
        if (type == ttString && p.TagValueStr.empty()) {
            p.Log().Error("Tag value string is empty");
            throw InvalidProperty("TagValueStr");
        }
        describeTag(p);
        SetTLVData(p, type == ttSTLV ? takeSTLVTag(p) : GetBinData(tagFromProperties(p)));
    });
}

int FNGetTagDescription(TFiscalPrinter& p) {
    return p.guarded([&] { p.TagType = static_cast<std::int32_t>(describeTag(p).TagType); });
}

int FNBeginSTLVTag(TFiscalPrinter& p) {
    return p.guarded([&] {
        TTLVTag tag = MakeTag(p.TagNumber, {.TagType = ttSTLV});
        if (p.HostTag().isBegun) {
            p.TagID = p.HostTag().tree.AddTag(p.TagID, std::move(tag));
        } else {
            p.HostTag().tree.Begin(std::move(tag));
            p.TagID = 0;
        }
        p.HostTag().isBegun = true;
    });
}

int FNAddTag(TFiscalPrinter& p) {
    return p.guarded([&] {
        if (!p.HostTag().isBegun) RaiseError(result::OtherFailure, "Call FNBeginSTLVTag first");
        if (static_cast<TTagType>(p.TagType) == ttSTLV)
            RaiseError(result::OtherFailure, "Use FNBeginSTLVTag to add STLV");
        p.HostTag().tree.AddTag(p.TagID, tagFromProperties(p));
    });
}

int FNSendSTLVTag(TFiscalPrinter& p) {
    if (const int code = p.guarded([&] { p.TLVData = takeSTLVTag(p); })) return code;
    return FNSendTLV(p);
}

int FNSendSTLVTagOperation(TFiscalPrinter& p) {
    if (const int code = p.guarded([&] { p.TLVData = takeSTLVTag(p); })) return code;
    return FNSendTLVOperation(p);
}

// Beside the structure that the host may be building. The tag properties end up as if the host had
// added the two parts itself.
int FNSendUserAttribute(TFiscalPrinter& p) {
    constexpr int attribute = 1084, name = 1085, value = 1086;
    const int code = p.guarded([&] {
        TTLVTag tag = MakeTag(attribute, {.TagType = ttSTLV});
        tag.Items = {MakeTag(name, {.TagType = ttString, .StrValue = p.UserAttributeName}),
                     MakeTag(value, {.TagType = ttString, .StrValue = p.UserAttributeValue})};
        p.TLVData = GetBinData(tag);
        p.TagNumber = value;
        p.TagType = static_cast<std::int32_t>(ttString);
        p.TagValueStr = p.UserAttributeValue;
    });
    return code == result::Success ? FNSendTLV(p) : code;
}

int FNSendCustomerEmail(TFiscalPrinter& p) { return sendText(p, 1008, p.CustomerEmail, 64); }
int FNSendSenderEmail(TFiscalPrinter& p) { return sendText(p, 1117, p.EmailAddress, 64); }

int FNSendAutomatNumber(TFiscalPrinter& p, const std::string& number) {
    p.Log().Debug("Send TAG AutomatNumber {}", number);
    return sendText(p, 1036, number, 20);
}

int ReadPrintUserRequisite(TFiscalPrinter& p, std::int32_t& value) {
    value = 0;
    return p.guarded([&] {
        if (IsModelType2(p.GetPrinterModel().ModelID)) return;
        const Kept password(p.FPassw);
        p.FPassw = p.SysAdminPassword;
        value = static_cast<std::int32_t>(p.ReadTableInt(table::Regional, 1, 12));
    });
}

std::string GetTLVDataHex(TFiscalPrinter& p) { return StrToHex(p.TLVData); }
void SetTLVDataHex(TFiscalPrinter& p, const std::string& value) { SetTLVData(p, HexToStr(value)); }

// What the host puts there is meant for its next command, also when it is the same again.
void SetTLVData(TFiscalPrinter& p, const Bytes& value) {
    p.TLVData = value;
    p.FUsedTLVData.clear();
}

std::string GetTagValueBinHex(TFiscalPrinter& p) { return StrToHex(p.TagValueBin); }
void SetTagValueBinHex(TFiscalPrinter& p, const std::string& value) {
    Set_TagValueBin(p, HexToStr(value));
}

void Set_TagValueBin(TFiscalPrinter& p, const Bytes& value) {
    p.TagValueBin = value;
    p.FTagValueVLNIsBad = false;
}

// The host hears of a text that is no such number when it makes a tag of it: the value that stood
// here before would be a wrong sum.
void SetTagValueVLN(TFiscalPrinter& p, const std::string& value) {
    p.FTagValueVLN = value;
    const auto number = textToInteger(value);
    p.FTagValueVLNIsBad = !number || *number < 0;
    if (!number) {
        p.Log().Debug("Incorrect TagValueVLN value");
        return;
    }
    p.TagValueBin = IntToBin(*number, 8);
    p.Log().Debug("TagValueBin: {}", StrToHex(p.TagValueBin));
}

}  // namespace talvex::storage
