#include "onec/Tags1C.h"

#include <fmt/format.h>

namespace talvex {

namespace {

constexpr std::string_view notSent = "Ошибка передачи тега {}{}", inOperation = " в операции";

std::string prefix(TagOf of, int tag) {
    return fmt::format(notSent, tag, of == TagOf::Operation ? inOperation : "");
}

void prepare(TDevice1C& device, int tag, int type) {
    device.Driver().set(&ITalvex49::Set_TagNumber, tag);
    device.Driver().set(&ITalvex49::Set_TagType, type);
}

void send(TDevice1C& device, TagOf of, std::string_view prefix) {
    device.Do(of == TagOf::Operation ? &ITalvex49::FNSendTagOperation : &ITalvex49::FNSendTag,
              prefix);
}

}  // namespace

void SendStrTag(TDevice1C& device, TagOf of, int tag, std::string_view value,
                std::string_view prefix) {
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

void SendSTLV(TDevice1C& device, TagOf of, int tag) {
    device.Do(
        of == TagOf::Operation ? &ITalvex49::FNSendSTLVTagOperation : &ITalvex49::FNSendSTLVTag,
        prefix(of, tag));
}

}  // namespace talvex
