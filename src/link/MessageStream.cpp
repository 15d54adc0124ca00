#include "link/MessageStream.h"

#include <algorithm>

#include "foundation/BinUtils.h"
#include "foundation/CodePage.h"

namespace talvex {

const Bytes& TMessageStream::GetData() {
    position_ = data_.size();
    return data_;
}

void TMessageStream::SetData(Bytes data) {
    data_ = std::move(data);
    position_ = 0;
}

std::string TMessageStream::GetDataAsStr() { return decode(GetData(), AnsiPage); }

void TMessageStream::SetDataAsStr(const std::string& text) { SetData(encode(text, AnsiPage)); }

ByteView TMessageStream::take(std::size_t count) {
    const ByteView rest = ByteView(data_).subspan(position_);
    const ByteView taken = rest.first(std::min(count, rest.size()));
    position_ += taken.size();
    return taken;
}

Bytes TMessageStream::ReadBytes(int count) {
    if (count <= 0) return {};
    const ByteView taken = take(count);
    Bytes bytes(taken.begin(), taken.end());
    bytes.resize(count);
    return bytes;
}

std::uint64_t TMessageStream::ReadIntRev(int size) {
    std::uint64_t value = 0;
    if (size > 8) return value;
    for (const std::uint8_t byte : ReadBytes(size)) value = value << 8 | byte;
    return value;
}

std::uint64_t TMessageStream::ReadInt(int size) {
    std::uint64_t value = 0;
    if (size > 8) return value;
    const Bytes bytes = ReadBytes(size);
    for (std::size_t i = bytes.size(); i-- > 0;) value = value << 8 | bytes[i];
    return value;
}

std::string TMessageStream::ReadString() { return decode(take(data_.size()), AnsiPage); }

std::string TMessageStream::ReadString(int count) {
    return decode(take(std::max(count, 0)), AnsiPage);
}

void TMessageStream::WriteInt(std::uint64_t value, int size) {
    WriteBytes(IntToBin(static_cast<std::int64_t>(value), size));
}

void TMessageStream::WriteIntRev(std::uint64_t value, int size) {
    Bytes bytes = IntToBin(static_cast<std::int64_t>(value), size);
    std::ranges::reverse(bytes);
    WriteBytes(bytes);
}

void TMessageStream::WriteString(const std::string& text) { WriteBytes(encode(text, AnsiPage)); }

// Over what stands at the position, and on past the end.
void TMessageStream::WriteBytes(ByteView bytes) {
    if (bytes.empty()) return;
    data_.resize(std::max(data_.size(), position_ + bytes.size()));
    std::ranges::copy(bytes, data_.begin() + position_);
    position_ += bytes.size();
}

}  // namespace talvex
