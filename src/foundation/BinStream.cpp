#include "foundation/BinStream.h"

#include <algorithm>

#include "foundation/BinUtils.h"

namespace talvex {

void TBinStream::WriteInt(std::int64_t value, int count) { WriteString(IntToBin(value, count)); }

void TBinStream::WriteIntRev(std::int64_t value, int count) {
    Bytes bytes = IntToBin(value, count);
    std::reverse(bytes.begin(), bytes.end());
    WriteString(bytes);
}

void TBinStream::WriteDate(TECRDate value) {
    WriteString(Bytes{value.Day, value.Month, value.Year});
}

void TBinStream::WriteTime(TECRTime value) { WriteString(Bytes{value.Hour, value.Min, value.Sec}); }

void TBinStream::WriteString(ByteView bytes) {
    data_.insert(data_.end(), bytes.begin(), bytes.end());
}

ByteView TBinStream::take(std::size_t count) {
    const ByteView taken = ByteView(data_).subspan(position_, std::min(count, Left()));
    position_ += taken.size();
    return taken;
}

std::int64_t TBinStream::ReadInt(int count) {
    if (count < 1 || count > 8) return 0;
    const ByteView bytes = take(count);
    return BinToInt(bytes, 0, bytes.size());
}

std::int64_t TBinStream::ReadIntRev(int count) {
    if (count < 1 || count > 8) return 0;
    Bytes bytes = ReadString(count);
    std::reverse(bytes.begin(), bytes.end());
    return BinToInt(bytes, 0, bytes.size());
}

TECRDate TBinStream::ReadDate() { return {ReadByte(), ReadByte(), ReadByte()}; }

TECRTime TBinStream::ReadTime() { return {ReadByte(), ReadByte(), ReadByte()}; }

Bytes TBinStream::ReadString(std::size_t count) {
    const ByteView present = take(count);
    Bytes bytes(present.begin(), present.end());
    bytes.resize(count);
    return bytes;
}

Bytes TBinStream::ReadString() { return ReadString(Left()); }

}  // namespace talvex
