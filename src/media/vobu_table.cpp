/*
 * Packs times into the four bytes that a DVD's tables use, and builds the paths of VOB files.
 */
#include "media/vobu_table.h"

#include "corelib/files/path.h"
#include "corelib/text/format.h"

uint32_t MakeDvdTimeCode(int64_t milliseconds, double frameRate) {
    const auto digits = [](int64_t number) { return static_cast<uint32_t>(number / 10 % 10 << 4 | number % 10); };
    const int64_t seconds = milliseconds / 1000;
    // At 25 frames per second, 3723480 ms are 1:02:03 and 480 * 25 / 1000 = 12 frames, which gives
    // 0x01020352.
    const auto frames = static_cast<int64_t>(static_cast<double>(milliseconds % 1000) * frameRate / 1000);
    const uint32_t rateFlags = frameRate == 25 ? 0x40 : 0xC0;
    return digits(seconds / 3600) << 24 | digits(seconds / 60 % 60) << 16 | digits(seconds % 60) << 8 | rateFlags |
           digits(frames);
}

std::string LVobFiles::GetPath(int file) const {
    if (title == 0) return JoinPath(folder, "VIDEO_TS.VOB");
    return JoinPath(folder, FormatString("VTS_%.2d_%.1d.VOB", title, isMenu ? 0 : file));
}
