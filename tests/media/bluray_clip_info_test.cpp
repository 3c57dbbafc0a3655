/*
 * Makes a 12 s Blu-ray transport stream with ffmpeg, lets WriteClipInformation index it, and
 * checks the index twice: libbluray must parse it, and the test decodes the entries by hand and
 * follows each into the stream.
 */
#include "media/bluray_clip_info.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

#include "corelib/files/bytes.h"
#include "corelib/files/file.h"
#include "tests/support/scratch.h"

// libbluray must read the file, and each entry must lead to a key frame.
TEST(ClipInfo, LeadsToTheKeyFrames) {
    const std::string folder = ScratchFolder(), stream = folder + "/00001.m2ts", path = folder + "/00001.clpi";
    RunTool(
        "ffmpeg -v error -f lavfi -i testsrc=s=320x180:r=25 -f lavfi -i sine=r=48000 -t 12 -g 10 -c:v libx264 "
        "-preset ultrafast -c:a pcm_bluray -ac 2 -muxdelay 0 -f mpegts -mpegts_m2ts_mode 1 -output_ts_offset 600 " +
        stream);
    LPlainTaskContext task;
    ASSERT_EQ(WriteClipInformation(task, stream, 25, path), LResult::Done);

    void* const library = dlopen("libbluray.so.2", RTLD_NOW);
    ASSERT_TRUE(library);
    const auto read = reinterpret_cast<void* (*)(const char*)>(dlsym(library, "bd_read_clpi"));
    const auto release = reinterpret_cast<void (*)(void*)>(dlsym(library, "bd_free_clpi"));
    void* const info = read(path.c_str());
    EXPECT_TRUE(info);
    if (info) release(info);

    const std::string bytes = ReadWholeFile(path).value_or("");
    // Reads big-endian; at() throws if the file is too short.
    const auto number = [&](size_t at, size_t count) {
        uint64_t value = 0;
        for (size_t i = 0; i < count; ++i) value = value << 8 | static_cast<uint8_t>(bytes.at(at + i));
        return value;
    };
    const size_t map = number(16, 4) + 6, table = map + number(map + 10, 4), fine = table + number(table, 4);
    ASSERT_EQ(number(map + 4, 6) & 0x3FFFF, 30u) << "12 s with a key frame every 10 pictures";
    const std::string packets = ReadWholeFile(stream).value_or("");
    for (size_t i = 0; i < 30; ++i) {
        const uint64_t entry = number(fine + 4 * i, 4);
        // The low 17 bits are a packet number. Packets take 192 bytes, 4 of them before the
        // transport packet, whose sync byte is 0x47.
        const size_t packet = (entry & 0x1FFFF) * 192;
        ASSERT_LT(packet, packets.size());
        EXPECT_EQ(packets[packet + 4], 0x47);
        // The stream starts at 600 s, and key frames follow every 0.4 s, 36000 ticks of 90 kHz. An
        // entry keeps 11 bits in steps of 512 ticks: 54000000 gives 1020 for the first.
        const uint64_t time = 600 * 90000 + i * 36000;
        EXPECT_NEAR(static_cast<double>(entry >> 17 & 0x7FF), static_cast<double>(time >> 9 & 0x7FF), 1) << i;
    }
    EXPECT_EQ(WriteClipInformation(task, path, 25, folder + "/none.clpi"), LResult::Failed);
    EXPECT_EQ(WriteClipInformation(task, "/nowhere", 25, folder + "/none.clpi"), LResult::Failed);
}
