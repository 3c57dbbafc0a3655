/*
 * Checks the conversion between the bytes of sound files and 32-bit samples with a nominal range
 * of -524288 to 524287, where 16 is one step of a 16-bit value. One test gives PcmToSamples single
 * values, built by Bytes or written as literals. The other goes the opposite way with samples
 * inside and far outside that range. The tests share no state.
 */
#include "audio/files/pcm.h"

#include <cmath>
#include <limits>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "audio/core/source.h"

namespace {

// Takes the bytes as they lie in memory and reverses them for big, so it expects a little-endian
// machine.
template <class T>
std::string Bytes(T value, bool big = false) {
    std::string bytes(reinterpret_cast<const char*>(&value), sizeof value);
    return big ? std::string(bytes.rbegin(), bytes.rend()) : bytes;
}

TEST(Pcm, EveryFormatFromItsLeastToItsGreatestValue) {
    constexpr float nan = std::numeric_limits<float>::quiet_NaN();
    // Int32 is rounded to the nearest step of 4096: 2048 gives 1 and 2047 gives 0. The greatest
    // value would round to 524288 and is held at 524287.
    const struct {
        LPcmFormat format;
        std::string bytes;
        int32_t sample;
    } cases[] = {
        {LPcmFormat::Int8, "\x80", -524288},
        {LPcmFormat::Int8, "\x7F", 520192},
        {LPcmFormat::UInt8, Bytes<uint8_t>(0), -524288},
        {LPcmFormat::UInt8, "\x80", 0},
        {LPcmFormat::UInt8, "\xFF", 520192},
        {LPcmFormat::Int16, Bytes<int16_t>(-32768), -524288},
        {LPcmFormat::Int16Big, Bytes<int16_t>(32767, true), 524272},
        {LPcmFormat::Int24, "\xFF\xFF\x7F", 524287},
        {LPcmFormat::Int24Big, {"\x80\0\0", 3}, -524288},
        {LPcmFormat::Int32, Bytes(2048), 1},
        {LPcmFormat::Int32, Bytes(2047), 0},
        {LPcmFormat::Int32, Bytes(-2049), -1},
        {LPcmFormat::Int32, Bytes(std::numeric_limits<int32_t>::max()), 524287},
        {LPcmFormat::Int32Big, Bytes(std::numeric_limits<int32_t>::min(), true), -524288},
        {LPcmFormat::Float32, Bytes(-1.0f), -524288},
        {LPcmFormat::Float32, Bytes(nan), 0},
        {LPcmFormat::Float32, Bytes(-1e30f), -1048744},
        {LPcmFormat::Float32Big, Bytes(1.0f, true), 524272},
        {LPcmFormat::Float64Big, Bytes(-1.0, true), -524272},
        {LPcmFormat::Float64Big, Bytes(std::numeric_limits<double>::infinity(), true), 524272},
        {LPcmFormat::ALaw, "\xD5", 128},
        {LPcmFormat::ALaw, "\x55", -128},
        {LPcmFormat::ALaw, "\xAA", 0x7E000},
        {LPcmFormat::MuLaw, "\xFF", 0},
        {LPcmFormat::MuLaw, "\x80", 513984},
    };
    for (const auto& [format, bytes, sample] : cases) {
        ASSERT_EQ(int(bytes.size()), GetPcmSampleSize(format));
        // Starts at 1 so that an expected 0 proves the sample was written.
        int32_t read = 1;
        PcmToSamples(format, &read, bytes.data(), 1);
        EXPECT_EQ(read, sample) << int(format);
    }
}

TEST(Pcm, LoudSamplesAreCutNotTurnedOver) {
    const int32_t samples[] = {-1000, 0, 524287, 2000000, std::numeric_limits<int32_t>::min()};
    int16_t words[5];
    SamplesToPcm16(words, samples, 5);
    // -1000 / 16 is -62.5 and gives -62; 2000000 stops at 32767 instead of wrapping to a negative
    // value.
    EXPECT_THAT(words, testing::ElementsAre(-62, 0, 32767, 32767, -32768));
    uint8_t bytes[5];
    SamplesToPcmU8(bytes, samples, 5);
    EXPECT_THAT(bytes, testing::ElementsAre(128, 128, 255, 255, 0));
}

}  // namespace
