#include "emulator/till/Tags.h"

#include <algorithm>

#include "emulator/till/Clock.h"
#include "emulator/till/Letters.h"

namespace emulator {

namespace {

constexpr int containers[] = {1059, 1084, 1115, 1119, 1174, 1223, 1224, 1234,
                              1235, 1256, 1260, 1261, 1270, 1291, 2007};
constexpr int texts[] = {1005, 1008, 1009, 1013, 1016, 1017, 1018, 1021, 1026, 1030, 1036,
                         1037, 1041, 1044, 1045, 1046, 1048, 1060, 1073, 1074, 1075, 1085,
                         1086, 1117, 1171, 1177, 1179, 1187, 1191, 1192, 1197, 1203, 1225,
                         1226, 1227, 1228, 1230, 1231, 1237, 1238, 1243, 1244, 1245, 1246,
                         1254, 1262, 1263, 1264, 1265, 1272, 1300, 2000};
constexpr int moments[] = {1012, 1098, 1178, 1273};
constexpr int quantity = 1023, sign = 1077;

template <typename Numbers>
bool among(const Numbers& numbers, int number) {
    return std::ranges::find(numbers, number) != std::end(numbers);
}

// The first byte says how many decimals the number behind it has.
std::string decimalText(const Bytes& value) {
    std::string digits = std::to_string(numberIn({value.begin() + 1, value.end()}));
    const std::size_t decimals = value[0];
    if (decimals == 0) return digits;
    if (digits.size() <= decimals) digits.insert(0, decimals + 1 - digits.size(), '0');
    return digits.insert(digits.size() - decimals, ".");
}

}  // namespace

std::int64_t Tag::whole() const { return static_cast<std::int64_t>(numberIn(value)); }

std::string Tag::text() const {
    if (among(texts, number)) return textOf(value, Letters::Storage);
    if (among(moments, number)) return textOf(Clock(std::chrono::seconds(whole())));
    if (number == quantity && !value.empty()) return decimalText(value);
    return value.size() > 8 || number == sign ? toHex(value) : std::to_string(numberIn(value));
}

const Tag& Tag::part(int wanted) const {
    static const Tag none;
    const auto found = std::ranges::find(parts, wanted, &Tag::number);
    return found == parts.end() ? none : *found;
}

std::vector<Tag> Tag::all(int wanted) const {
    std::vector<Tag> found;
    std::ranges::copy_if(parts, std::back_inserter(found),
                         [&](const Tag& tag) { return tag.number == wanted; });
    return found;
}

std::vector<Tag> tagsIn(const Bytes& bytes) {
    std::vector<Tag> tags;
    Fields fields(bytes);
    while (fields.left() > 0) {
        Tag tag;
        tag.number = static_cast<int>(fields.number(2));
        tag.value = fields.take(fields.number(2));
        if (among(containers, tag.number)) tag.parts = tagsIn(tag.value);
        tags.push_back(std::move(tag));
    }
    return tags;
}

std::string textOf(const std::vector<Tag>& tags, int indent) {
    std::string text;
    for (const Tag& tag : tags) {
        text += std::string(static_cast<std::size_t>(indent), ' ') + std::to_string(tag.number);
        if (tag.parts.empty()) text += " " + tag.text();
        text += "\n" + textOf(tag.parts, indent + 2);
    }
    return text;
}

Bytes shortest(std::uint64_t value) {
    Bytes bytes;
    do append(bytes, value, 1);
    while (value >>= 8);
    return bytes;
}

void appendTag(Bytes& bytes, int number, const Bytes& value) {
    append(bytes, number, 2);
    append(bytes, value.size(), 2);
    append(bytes, value);
}

void appendText(Bytes& bytes, int number, const std::string& text) {
    if (!text.empty()) appendTag(bytes, number, bytesOf(text, Letters::Storage));
}

void appendWhole(Bytes& bytes, int number, std::uint64_t value, int width) {
    append(bytes, number, 2);
    append(bytes, width, 2);
    append(bytes, value, width);
}

void appendSum(Bytes& bytes, int number, std::int64_t kopecks) {
    appendTag(bytes, number, shortest(static_cast<std::uint64_t>(kopecks)));
}

}  // namespace emulator
