/*
 * Loads tags into the driver's properties and has them sent one after another. SendTags drops what
 * has no content, lets describe set up the rest and then calls the method for the document or the
 * operation. A structure is first built in the driver: describe begins it and addMembers fills it,
 * recursively where structures nest. The driver's tag properties are shared by all these steps, so
 * one tag has to be described and sent before the next is begun.
 */
#include "onec/device/Tags1C.h"

#include <algorithm>

#include "foundation/CodePage.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

// The usual text of an error. Whatever GetRes returns has to keep the one %d for the number.
std::string prefix(TagOf of, int tag) {
    return Format(GetRes(of == TagOf::Operation ? "Ошибка передачи тега %d в операции"
                                                : "Ошибка передачи тега %d"),
                  tag);
}

// The part that the simple kinds share; the caller then sets the value property that belongs to
// the type.
void prepare(TDevice1C& device, int tag, int type) {
    device.Driver().set(&ITalvex49::Set_TagNumber, tag);
    device.Driver().set(&ITalvex49::Set_TagType, type);
}

void send(TDevice1C& device, TagOf of, std::string_view prefix) {
    device.Do(of == TagOf::Operation ? &ITalvex49::FNSendTagOperation : &ITalvex49::FNSendTag,
              prefix);
}

// Joins lambdas into one visitor. An exact type wins over the generic lambda in hasContent.
template <class... Cases>
struct Overloaded : Cases... {
    using Cases::operator()...;
};

// A structure has content when a member at any depth has some. Bytes and sums count even when they
// are zero, so a zero is sent.
bool hasContent(const Tag1C& tag) {
    return std::visit(
        Overloaded{
            [](const std::string& text) { return !text.empty(); },
            [](const Bytes& data) { return !data.empty(); },
            [](const Tag1C::Members& members) { return std::ranges::any_of(members, hasContent); },
            [](Tag1C::Date date) { return date.value != 0; }, [](const auto&) { return true; }},
        tag.value);
}

// Declared ahead because describe and addMembers call each other.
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
                              // Units are hundredths of a kopeck and the division drops the rest:
                              // 12.345 roubles are 123450 units and go as 1234.
                              driver.set(&I::Set_TagValueVLN, std::to_string(sum.units / 100));
                              driver.set(&I::Set_TagValueLength, sizeOfSums);
                          },
                          [&](Tag1C::Date date) {
                              prepare(device, tag.number, ttUnixTime);
                              driver.set(&I::Set_TagValueDateTime, date.value);
                          },
                          [&](const Tag1C::Members& members) {
                              driver.set(&I::Set_TagNumber, tag.number);
                              // addMembers has to follow at once, as it reads the TagID that
                              // stands after this call.
                              device.Do(&I::FNBeginSTLVTag);
                              addMembers(device, members);
                          }},
               tag.value);
}

void addMembers(TDevice1C& device, const Tag1C::Members& members) {
    // Kept before the loop, because a nested structure puts its own id into the property. It is
    // set again after each member, so that the next one joins this structure and not the nested
    // one.
    const LONG structure = device.Driver().get(&ITalvex49::Get_TagID);
    for (const Tag1C& member : members) {
        if (!hasContent(member)) continue;
        describe(device, member);
        // A nested structure was already begun by describe and is not added a second time.
        if (!std::holds_alternative<Tag1C::Members>(member.value)) device.Do(&ITalvex49::FNAddTag);
        device.Driver().set(&ITalvex49::Set_TagID, structure);
    }
}

}  // namespace

void SendTags(TDevice1C& device, TagOf of, const Tag1C::Members& tags) {
    for (const Tag1C& tag : tags) {
        if (!hasContent(tag)) continue;
        describe(device, tag);
        // A tag's own text is followed directly by the number, so it has to bring its own space.
        const std::string failure = tag.failure.empty()
                                        ? prefix(of, tag.number)
                                        : GetRes(tag.failure) + std::to_string(tag.number);
        if (!std::holds_alternative<Tag1C::Members>(tag.value)) {
            send(device, of, failure);
        } else if (of == TagOf::Operation) {
            device.Do(&ITalvex49::FNSendSTLVTagOperation, failure);
        } else {
            device.Do(&ITalvex49::FNSendSTLVTag, failure);
        }
    }
}

// Rows may be empty here, as SendTags leaves those out.
Tag1C::Members AgentTags(const TAgentData& agent) {
    return {{1044, agent.PayingAgentOperation},         {1073, agent.PayingAgentPhone},
            {1074, agent.ReceivePaymentsOperatorPhone}, {1075, agent.MoneyTransferOperatorPhone},
            {1026, agent.MoneyTransferOperatorName},    {1005, agent.MoneyTransferOperatorAddress},
            {1016, agent.MoneyTransferOperatorVATIN}};
}

// Longer texts are cut, not refused. With both texts empty the structure has no content and is not
// sent.
Tag1C UserAttributeTag(const TUserAttribute& attribute) {
    constexpr std::size_t longestName = 64, longestValue = 255;
    return {1084, Tag1C::Members{{1085, std::string(left(attribute.Name, longestName))},
                                 {1086, std::string(left(attribute.Value, longestValue))}}};
}

// "5" gives 1 << 5 = 32. The mask keeps the shift within a byte, so "9" gives bit 1. A sign that
// is no number becomes an empty text, which SendTags drops.
Tag1C AgentTag(int number, const std::string& sign) {
    const auto bit = textToInteger(sign);
    if (!bit) return {number, std::string()};
    return {number, static_cast<std::uint8_t>(1 << (*bit & 7))};
}

void SendStrTag(TDevice1C& device, int tag, std::string_view value) {
    SendTags(device, TagOf::Document, {{tag, std::string(value)}});
}

// Goes past SendTags to use the caller's error text, and so checks for an empty value itself.
void SendStrTag(TDevice1C& device, TagOf of, int tag, std::string_view value,
                std::string_view prefix) {
    if (value.empty()) return;
    describe(device, {tag, std::string(value)});
    send(device, of, prefix);
}

// Only the low eight bits of the value go; a zero is sent too.
void SendByteTag(TDevice1C& device, TagOf of, int tag, int value) {
    SendTags(device, of, {{tag, static_cast<std::uint8_t>(value)}});
}

}  // namespace talvex
