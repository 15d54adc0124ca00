// Tags that go with a document or with the line that was just registered.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "fiscaldata/Positions1C.h"
#include "foundation/Currency.h"
#include "onec/device/Device1C.h"
#include "platform/Bytes.h"

namespace talvex {

enum class TagOf { Document, Operation };

// What a document or a line has to say besides its commands: a row for each tag, in the order in
// which they go.
//
//     SendTags(device, TagOf::Operation,
//              {{1230, line.Country},
//               {1224, Tag1C::Members{{1171, vendor.Phone}, {1225, vendor.Name}}}});
struct Tag1C {
    struct Date {
        DATE value;
    };
    using Members = std::vector<Tag1C>;

    int number;
    std::variant<std::string, Bytes, std::uint8_t, Currency, Date, Members> value;
    std::string_view failure = {};  // what 1C reads ahead of the number, where it is not the usual
};

// Texts, data, dates and structures without content are left out, since registers refuse them. Of
// sums the whole kopecks go.
void SendTags(TDevice1C& device, TagOf of, const Tag1C::Members& tags);

Tag1C::Members AgentTags(const TAgentData& agent);

Tag1C UserAttributeTag(const TUserAttribute& attribute);

// Which kind of agent: 1C numbers them, the register has a bit for each.
Tag1C AgentTag(int number, const std::string& sign);

void SendStrTag(TDevice1C& device, int tag, std::string_view value);  // of the document
void SendStrTag(TDevice1C& device, TagOf of, int tag, std::string_view value,
                std::string_view prefix);  // of the error's text
void SendByteTag(TDevice1C& device, TagOf of, int tag, int value);

}  // namespace talvex
