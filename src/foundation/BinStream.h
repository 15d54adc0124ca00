// A command written field by field, or an answer read so. Numbers are little-endian unless the name
// ends in Rev. What lies beyond the end of the data reads as zeros; who must know checks `Left`.
#pragma once

#include <cstddef>
#include <cstdint>
#include <utility>

#include "foundation/ECRDate.h"
#include "platform/Bytes.h"

namespace talvex {

class TBinStream {
  public:
    TBinStream() = default;
    explicit TBinStream(Bytes data) : data_(std::move(data)) {}

    const Bytes& Data() const { return data_; }
    std::size_t Left() const { return data_.size() - position_; }  // bytes not read yet

    // At the end. Numbers by their low `count` bytes, 1 to 8; another count writes nothing.
    void WriteByte(std::uint8_t value) { data_.push_back(value); }
    void WriteWord(std::uint16_t value) { WriteInt(value, 2); }
    void WriteDWORD(std::uint32_t value) { WriteInt(value, 4); }
    void WriteInt(std::int64_t value, int count);
    void WriteIntRev(std::int64_t value, int count);
    void WriteDate(TECRDate value);
    void WriteTime(TECRTime value);
    void WriteString(ByteView bytes);

    // From where the last read ended. Numbers are unsigned, of 1 to 8 bytes; another count reads
    // nothing and gives 0.
    std::uint8_t ReadByte() { return static_cast<std::uint8_t>(ReadInt(1)); }
    std::uint16_t ReadWord() { return static_cast<std::uint16_t>(ReadInt(2)); }
    std::uint32_t ReadDWord() { return static_cast<std::uint32_t>(ReadInt(4)); }
    std::int64_t ReadInt(int count);
    std::int64_t ReadIntRev(int count);
    TECRDate ReadDate();
    TECRTime ReadTime();
    Bytes ReadString(std::size_t count);
    Bytes ReadString();  // all that is left

  private:
    ByteView take(std::size_t count);  // fewer at the end

    Bytes data_;
    std::size_t position_ = 0;
};

}  // namespace talvex
