/*
 * Builds test clips from synthetic raw frames and sound, and reads the frame numbers back out of
 * decoded images. The raw data is written once per process. Each combination of file name and
 * options is encoded from it once, and later calls get the cached path. Writer and reader share
 * the stripe layout, so the two must change together.
 */
#include "tests/support/videos.h"

#include <map>

#include "corelib/files/file.h"
#include "tests/support/scratch.h"

namespace {

constexpr int kBits = 11;
constexpr int kStripe = kTestVideoSize.width / kBits;

const std::string& RawFolder() {  // raw frames and sound, from which all videos are made
    static const std::string folder = [] {
        std::string frames, sound;
        for (int number = 0; number < kTestVideoFrames; ++number) {
            std::string row;
            // The lowest bit is the leftmost stripe: in frame 5, stripes 0 and 2 are bright.
            for (int bit = 0; bit < kBits; ++bit) row.append(kStripe, number >> bit & 1 ? '\xEB' : '\x10');
            for (int y = 0; y < kTestVideoSize.height; ++y) frames += row;
        }
        for (int i = 0; i < kTestVideoFrames / kTestVideoRate * kTestSoundRate; ++i) {
            // The first second stays silent. From then on, the first 20 samples of each second are
            // loud.
            const bool clicks = i >= kTestSoundRate && i % kTestSoundRate < 20;
            sound += clicks ? std::string("\xFF\x5F\xFF\x5F", 4) : std::string(4, '\0');
        }
        const std::string path = ScratchFolder();
        EXPECT_TRUE(WriteWholeFile(path + "/frames", frames));
        EXPECT_TRUE(WriteWholeFile(path + "/sound", sound));
        return path;
    }();
    return folder;
}

}  // namespace

const std::string& TestVideo(const std::string& fileName, const std::string& options) {
    static std::map<std::string, std::string> made;
    std::string& path = made[fileName + options];
    if (path.empty()) {
        path = ScratchFolder() + "/" + fileName;
        // Raw input has no header, so the size and rates in this text must match the constants.
        RunTool("ffmpeg -v error -f rawvideo -pix_fmt gray -s 176x144 -r 30 -i " + RawFolder() +
                "/frames -f s16le -ar 44100 -ac 2 -i " + RawFolder() + "/sound " + options + " '" + path + "' 2>&1");
    }
    return path;
}

std::string ProbeVideo(const std::string& path, const std::string& entries, const std::string& options) {
    return RunTool("ffprobe -v error " + options + " -of csv=p=0 -show_entries " + entries + " '" + path + "'");
}

int NumberInFrame(const LImageBuffer& image) {
    const int bytes = image.GetType() == PixelBGRA32 ? 4 : 1;
    int number = 0;
    for (int bit = 0; bit < kBits; ++bit) {
        // The middle of a stripe is far from the edges that lossy codecs blur. Bit 2 is read at x
        // = 40.
        const int x = bit * kStripe + kStripe / 2;
        if (image.Row(image.GetHeight() / 2)[x * bytes] > 128) number |= 1 << bit;
    }
    return number;
}
