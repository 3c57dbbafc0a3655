/*
 * Checks that MakeDvdTimeCode packs hours, minutes, seconds and frames as decimal digits, with the
 * frame rate in the last byte's top two bits.
 */
#include "media/vobu_table.h"

#include <gtest/gtest.h>

TEST(VobuTable, WritesTimesInDecimalDigits) {
    constexpr double kNtsc = 30000.0 / 1001;
    EXPECT_EQ(MakeDvdTimeCode(3'723'500, 25), 0x01020352u);
    // 500 ms are 14 whole frames here, so 0x14 with 0xC0 gives 0xD4. At 25 they are 12, and 0x12
    // with 0x40 gives 0x52.
    EXPECT_EQ(MakeDvdTimeCode(3'723'500, kNtsc), 0x010203D4u);
    EXPECT_EQ(MakeDvdTimeCode(61'500, 25), 0x00010152u);
    EXPECT_EQ(MakeDvdTimeCode(12 * 3'600'000 + 999, 25), 0x12000064u);
}
