// Tags that go with a document or with the line that was just registered. Empty texts are not sent.
#pragma once

#include <string_view>
#include <utility>

#include "onec/Device1C.h"

namespace talvex {

enum class TagOf { Document, Operation };

void SendStrTag(TDevice1C& device, TagOf of, int tag, std::string_view value,
                std::string_view prefix);  // of the error's text
void SendStrTag(TDevice1C& device, int tag, std::string_view value);
void SendStrTagOperation(TDevice1C& device, int tag, std::string_view value);

void SendByteTag(TDevice1C& device, TagOf of, int tag, int value);

// A tag made of tags: begin, add, send.
void BeginSTLV(TDevice1C& device, int tag);
void AddStrTag(TDevice1C& device, int tag, std::string_view value);
void SendSTLV(TDevice1C& device, TagOf of, int tag);

}  // namespace talvex
