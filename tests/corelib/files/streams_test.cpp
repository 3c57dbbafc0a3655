/*
 * Tests two byte handlers in memory. LMemoryStream writes at a movable position and grows as
 * needed, while LBitRingReader fetches bytes through a callback and hands out their bits from the
 * highest down.
 */
#include <algorithm>
#include <cstring>
#include <string>

#include <gtest/gtest.h>

#include "corelib/files/bit_reader.h"
#include "corelib/files/memory_stream.h"

TEST(MemoryStream, WritesAtItsPosition) {
    LMemoryStream stream;
    const auto text = [&] { return std::string(reinterpret_cast<const char*>(stream.Data()), stream.Length()); };
    ASSERT_TRUE(stream.Write("abc", 3));
    stream.Seek(1);
    ASSERT_TRUE(stream.Write("X", 1));
    EXPECT_EQ(stream.Position(), 2u);
    // Position 5 lies beyond the three bytes written, so the gap at 3 and 4 must be filled with
    // zeros.
    stream.Seek(5);
    ASSERT_TRUE(stream.Write("d", 1));
    EXPECT_EQ(text(), std::string("aXc\0\0d", 6));

    for (int i = 0; i < 10; ++i) {  // from itself, while it grows
        const std::string before = text();
        // The source is the stream's own buffer, so growing must not invalidate it before the
        // bytes are copied.
        ASSERT_TRUE(stream.Write(stream.Data(), stream.Length()));
        ASSERT_EQ(text(), before + before);
    }
}

TEST(BitReader, HighestBitsFirstAcrossRefills) {
    std::string_view rest("\xA5\x0F\xFF\x12\x34\x56\x78\x9A\xBC", 9);
    LBitRingReader reader([&](void* to, size_t size) {
        // At most two bytes per call force longer reads to span several refills.
        const size_t count = std::min({size, rest.size(), size_t{2}});
        std::memcpy(to, rest.data(), count);
        rest.remove_prefix(count);
        return count;
    });
    const struct {
        unsigned count;
        uint32_t value;
    } reads[] = {{1, 1}, {3, 2}, {0, 0}, {8, 0x50}, {12, 0xFFF}, {32, 0x12345678}, {12, 0x9AB}};
    uint32_t value;
    for (const auto& read : reads) {
        ASSERT_TRUE(reader.ReadBits(value, read.count));
        EXPECT_EQ(value, read.value);
    }
    EXPECT_FALSE(reader.ReadBits(value, 33));
    EXPECT_FALSE(reader.ReadBits(value, 5));
    EXPECT_TRUE(reader.ReadBits(value, 4)) << "a refused read takes nothing";
    EXPECT_EQ(value, 0xCu);
}
