// Bytes in memory with a position, to write and read the messages of devices. Numbers are
// little-endian unless the name ends in Rev. Reading beyond the end gives what is there, and
// zeros for the rest of a number. Commands of the register have TBinStream.
#pragma once

#include <cstdint>
#include <string>

#include "platform/Bytes.h"

namespace talvex {

class TMessageStream {
  public:
    TMessageStream() = default;
    explicit TMessageStream(Bytes data) : data_(std::move(data)) {}

    // The whole content, whatever has been read. Reading it moves the position to the end, setting
    // it to the start.
    const Bytes& GetData();
    void SetData(Bytes data);
    std::string GetDataAsStr();  // texts hold one character for each byte
    void SetDataAsStr(const std::string& text);

    std::uint8_t ReadByte() { return static_cast<std::uint8_t>(ReadInt(1)); }
    std::uint16_t ReadUInt16() { return static_cast<std::uint16_t>(ReadInt(2)); }
    std::uint32_t ReadUInt32() { return static_cast<std::uint32_t>(ReadInt(4)); }
    std::uint64_t ReadInt(int size);  // 1 to 8 bytes; 0 for another size
    std::uint64_t ReadIntRev(int size);
    std::string ReadString();  // the rest
    std::string ReadString(int count);
    Bytes ReadBytes(int count);  // always that many

    void WriteByte(std::uint8_t value) { WriteInt(value, 1); }
    void WriteUInt16(std::uint16_t value) { WriteInt(value, 2); }
    void WriteUInt32(std::uint32_t value) { WriteInt(value, 4); }
    void WriteInt(std::uint64_t value, int size);  // the low bytes; nothing for another size
    void WriteIntRev(std::uint64_t value, int size);
    void WriteString(const std::string& text);
    void WriteBytes(ByteView bytes);
    void WriteStream(TMessageStream& stream) { WriteBytes(Bytes(stream.GetData())); }

  private:
    ByteView take(std::size_t count);

    Bytes data_;
    std::size_t position_ = 0;
};

}  // namespace talvex
