#include <gtest/gtest.h>

#include "link/MessageStream.h"

using namespace talvex;

namespace {

TEST(MessageStream, WritesNumbersInBothOrders) {
    TMessageStream stream;
    stream.WriteInt(0x0102, 2);
    stream.WriteIntRev(0x0102, 2);
    stream.WriteUInt32(0x01020304);
    stream.WriteString("Кот");
    TMessageStream tail(Bytes{7, 8});
    tail.ReadByte();
    stream.WriteStream(tail);
    EXPECT_EQ(stream.GetData(), (Bytes{2, 1, 1, 2, 4, 3, 2, 1, 0xCA, 0xEE, 0xF2, 7, 8}));
}

TEST(MessageStream, ReadsNoFurtherThanItsEnd) {
    TMessageStream stream(Bytes{1, 2, 3, 'a', 'b', 'c', 9});
    EXPECT_EQ(stream.ReadIntRev(3), 0x010203u);
    EXPECT_EQ(stream.ReadString(2), "ab");
    EXPECT_EQ(stream.ReadBytes(4), (Bytes{'c', 9, 0, 0}));
    EXPECT_EQ(stream.ReadUInt16(), 0);
    EXPECT_EQ(stream.ReadString(), "");
    EXPECT_EQ(stream.GetData().size(), 7u) << "the whole, not the unread rest";
    stream.SetData({1, 2, 3, 4, 5});
    EXPECT_EQ(stream.ReadUInt16(), 0x0201);
    stream.WriteByte(0);
    EXPECT_EQ(stream.ReadInt(8), 0x0504u);
    EXPECT_EQ(stream.GetData(), (Bytes{1, 2, 0, 4, 5}));
}

}  // namespace
