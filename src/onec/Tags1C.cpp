/*
 * Passes tags to the register by setting properties of the main object and then running a command
 * that takes them from there. SendTags walks a list: hasContent drops what is empty, describe sets
 * number, type and value, and a send command follows, one of two pairs depending on whether the
 * tag is a structure and whether it belongs to the document or to the operation. Structures are
 * built by describe and addMembers calling each other, with TagID naming the structure that is
 * being filled. The single functions below do the same steps for callers that have no list.
 */
#include "onec/Tags1C.h"

#include <fmt/format.h>

#include <algorithm>

#include "foundation/CodePage.h"
#include "foundation/Text.h"

namespace talvex {

namespace {

constexpr std::string_view notSent = "Ошибка передачи тега {}{}", inOperation = " в операции";

// For tag 1044 of an operation this gives "Ошибка передачи тега 1044 в операции"; for the document
// the ending is left out.
std::string prefix(TagOf of, int tag) {
    return fmt::format(notSent, tag, of == TagOf::Operation ? inOperation : "");
}

// Number and type stay in the main object until they are set again, so this comes before the value
// and the command for each simple tag.
void prepare(TDevice1C& device, int tag, int type) {
    device.Driver().set(&ITalvex49::Set_TagNumber, tag);
    device.Driver().set(&ITalvex49::Set_TagType, type);
}

void send(TDevice1C& device, TagOf of, std::string_view prefix) {
    device.Do(of == TagOf::Operation ? &ITalvex49::FNSendTagOperation : &ITalvex49::FNSendTag,
              prefix);
}

void sendStructure(TDevice1C& device, TagOf of, std::string_view prefix) {
    device.Do(
        of == TagOf::Operation ? &ITalvex49::FNSendSTLVTagOperation : &ITalvex49::FNSendSTLVTag,
        prefix);
}

// Joins lambdas into one visitor for std::visit, which picks the overload by the type that the tag
// holds.
template <class... Cases>
struct Overloaded : Cases... {
    using Cases::operator()...;
};

// A structure has content when some member has, at any depth, so one of nothing but empty texts is
// dropped whole. A date of 0 counts as empty, but a byte or a sum of 0 does not: they fall to the
// last case and are sent.
bool hasContent(const Tag1C& tag) {
    return std::visit(Overloaded{[](const std::string& text) { return !text.empty(); },
                                 [](const Bytes& data) { return !data.empty(); },
                                 [](const Tag1C::Members& members) {
                                     return std::ranges::any_of(members, hasContent);
                                 },
                                 [](Tag1C::Date date) { return date.value != 0; },
                                 [](const auto&) { return true; }},
                      tag.value);
}

// Declared ahead because describe needs it for structures, and it needs describe for each member.
void addMembers(TDevice1C& device, const Tag1C::Members& members);

// As properties of the main object; members go into a structure there.
void describe(TDevice1C& device, const Tag1C& tag) {
    using I = ITalvex49;
    const TMainObject& driver = device.Driver();
    std::visit(Overloaded{[&](const std::string& text) {
                              prepare(device, tag.number, ttString);
                              driver.set(&I::Set_TagValueStr, text);
                          },
                          [&](const Bytes& data) {
                              prepare(device, tag.number, ttByteArray);
                              driver.set(&I::Set_TagValueBin, decode(data, AnsiPage));
                          },
                          [&](std::uint8_t byte) {
                              prepare(device, tag.number, ttByte);
                              driver.set(&I::Set_TagValueInt, byte);
                          },
                          [&](Currency sum) {
                              constexpr int sizeOfSums = 6;
                              prepare(device, tag.number, ttVLN);
                              // The sum goes out as a text of digits without a separator: 1234500
                              // units become "12345".
                              driver.set(&I::Set_TagValueVLN, std::to_string(sum.units / 100));
                              driver.set(&I::Set_TagValueLength, sizeOfSums);
                          },
                          [&](Tag1C::Date date) {
                              prepare(device, tag.number, ttUnixTime);
                              driver.set(&I::Set_TagValueDateTime, date.value);
                          },
                          [&](const Tag1C::Members& members) {
                              // This runs a command at once, unlike the other cases, which set
                              // properties and leave the command to the caller.
                              BeginSTLV(device, tag.number);
                              addMembers(device, members);
                          }},
               tag.value);
}

void addMembers(TDevice1C& device, const Tag1C::Members& members) {
    // Read right after BeginSTLV, while TagID still names the structure that was just begun.
    const LONG structure = device.Driver().get(&ITalvex49::Get_TagID);
    for (const Tag1C& member : members) {
        if (!hasContent(member)) continue;
        describe(device, member);
        // A nested structure was begun while TagID named this one, and its members were added
        // inside describe, so it gets no FNAddTag of its own.
        if (!std::holds_alternative<Tag1C::Members>(member.value)) device.Do(&ITalvex49::FNAddTag);
        // A nested member has moved TagID to its own structure. Without putting it back, the next
        // member would be added there instead of here.
        device.Driver().set(&ITalvex49::Set_TagID, structure);
    }
}

}  // namespace

void SendTags(TDevice1C& device, TagOf of, const Tag1C::Members& tags) {
    for (const Tag1C& tag : tags) {
        // Checked before describe, which would otherwise begin a structure that nothing goes into.
        if (!hasContent(tag)) continue;
        describe(device, tag);
        // A tag's own failure text gets the number right behind it, with no space between, so the
        // text has to bring its own. A refusal raises an exception out of the loop, and the tags
        // after it are not sent.
        const std::string failure = tag.failure.empty()
                                        ? prefix(of, tag.number)
                                        : std::string(tag.failure) + std::to_string(tag.number);
        if (std::holds_alternative<Tag1C::Members>(tag.value)) {
            sendStructure(device, of, failure);
        } else {
            send(device, of, failure);
        }
    }
}

// Empty fields are listed as well; hasContent drops them when the list is sent or put into a
// structure.
Tag1C::Members AgentTags(const TAgentData& agent) {
    return {{1044, agent.PayingAgentOperation},         {1073, agent.PayingAgentPhone},
            {1074, agent.ReceivePaymentsOperatorPhone}, {1075, agent.MoneyTransferOperatorPhone},
            {1026, agent.MoneyTransferOperatorName},    {1005, agent.MoneyTransferOperatorAddress},
            {1016, agent.MoneyTransferOperatorVATIN}};
}

// Longer texts are cut instead of being refused. With both texts empty the whole structure is
// dropped when it is sent.
Tag1C UserAttributeTag(const TUserAttribute& attribute) {
    constexpr std::size_t longestName = 64, longestValue = 255;
    return {1084, Tag1C::Members{{1085, std::string(left(attribute.Name, longestName))},
                                 {1086, std::string(left(attribute.Value, longestValue))}}};
}

// The sign is the number of a bit, and the tag holds the mask: "0" gives 1, "2" gives 4. The & 7
// keeps the shift within one byte. Text that is no number gives an empty text, which hasContent
// drops.
Tag1C AgentTag(int number, const std::string& sign) {
    const auto bit = textToInteger(sign);
    if (!bit) return {number, std::string()};
    return {number, static_cast<std::uint8_t>(1 << (*bit & 7))};
}

void SendStrTag(TDevice1C& device, TagOf of, int tag, std::string_view value,
                std::string_view prefix) {
    // Returns before any property is touched, so an empty value does not disturb a tag being
    // prepared.
    if (value.empty()) return;
    prepare(device, tag, ttString);
    device.Driver().set(&ITalvex49::Set_TagValueStr, value);
    send(device, of, prefix);
}

void SendStrTag(TDevice1C& device, int tag, std::string_view value) {
    SendStrTag(device, TagOf::Document, tag, value, prefix(TagOf::Document, tag));
}

void SendStrTagOperation(TDevice1C& device, int tag, std::string_view value) {
    SendStrTag(device, TagOf::Operation, tag, value, prefix(TagOf::Operation, tag));
}

// There is no empty value here: 0 is sent like any other, in contrast to the texts.
void SendByteTag(TDevice1C& device, TagOf of, int tag, int value) {
    prepare(device, tag, ttByte);
    device.Driver().set(&ITalvex49::Set_TagValueInt, value);
    send(device, of, prefix(of, tag));
}

void BeginSTLV(TDevice1C& device, int tag) {
    device.Driver().set(&ITalvex49::Set_TagNumber, tag);
    device.Do(&ITalvex49::FNBeginSTLVTag);
}

void AddStrTag(TDevice1C& device, int tag, std::string_view value) {
    if (value.empty()) return;
    prepare(device, tag, ttString);
    device.Driver().set(&ITalvex49::Set_TagValueStr, value);
    device.Do(&ITalvex49::FNAddTag);
}

// Sends the structure begun by BeginSTLV and filled by AddStrTag. The number serves the error text
// alone and is not set again.
void SendSTLV(TDevice1C& device, TagOf of, int tag) {
    sendStructure(device, of, prefix(of, tag));
}

}  // namespace talvex
