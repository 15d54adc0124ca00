// Fiscal documents as trees of tags: how the storage writes them, and how tests read them back from
// the bytes in its archive.
#pragma once

#include <string>
#include <vector>

#include "emulator/till/Command.h"

namespace emulator {

struct Tag {
    int number = 0;
    Bytes value{};
    std::vector<Tag> parts{};  // where the value is made of tags

    std::int64_t whole() const;  // the value as a number; sums are in kopecks
    std::string text() const;    // as people read it

    const Tag& part(int wanted) const;  // the first; an empty tag when there is none
    std::vector<Tag> all(int wanted) const;
};

std::vector<Tag> tagsIn(const Bytes& bytes);  // refuses bytes that do not add up
std::string textOf(const std::vector<Tag>& tags, int indent = 0);  // a line for each

Bytes shortest(std::uint64_t value);  // in as few bytes as it takes
void appendTag(Bytes& bytes, int number, const Bytes& value);
void appendText(Bytes& bytes, int number, const std::string& text);  // nothing for an empty text
void appendWhole(Bytes& bytes, int number, std::uint64_t value, int width);
void appendSum(Bytes& bytes, int number, std::int64_t kopecks);

}  // namespace emulator
