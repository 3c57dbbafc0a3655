// Videos for DVDs, checked with FFmpeg's programs.
#include <map>
#include <random>
#include <sstream>

#include <gmock/gmock.h>

#include "corelib/files/file.h"
#include "media/export.h"
#include "media/nav_packs.h"
#include "media/subtitle_tracks.h"
#include "tests/media/videos.h"
#include "tests/support/scratch.h"
#include "tests/support/videos.h"

using testing::ElementsAre;

namespace {

// One context serves all tests here, so they have to run one after another.
LPlainTaskContext task;

// The kind and the profile are set before SetDefaults, and `pal` after it, so that the defaults
// can't overwrite the choice of PAL.
LOutputSettings Pal() {
    LOutputSettings settings;
    settings.kind = LOutputKind::Dvd;
    settings.profile = "VobTest";
    settings.SetDefaults();
    settings.dvd.pal = true;
    return settings;
}

// Noise is the hardest content to encode.
class Noise : public NumberedVideo {
public:
    // The base class sets kLength, which is replaced here. At 25 frames a second, 8000 ms give the
    // pictures 0 to 199.
    Noise() : NumberedVideo({768, 576}) { duration_ = 8000; }
    // The base class checks for the end, creates the image and sets its times. Then the pixels are
    // overwritten, so the stripes and colours don't reach the encoder.
    bool ReadFrame(LTaskContext& context, LVideoFrame& frame, uint32_t timeoutMs) override {
        if (!NumberedVideo::ReadFrame(context, frame, timeoutMs)) return false;
        // The mask limits each colour channel to 0x3F, that is 63 of 255, and the alpha stays
        // opaque.
        for (int y = 0; y < 576; ++y)
            for (int x = 0; x < 768; ++x) frame.image.Row<uint32_t>(y)[x] = 0xFF000000 | (random_() & 0x3F3F3F);
        return true;
    }

private:
    // With a fixed seed each run encodes the same noise, so the measured sizes can be compared.
    std::mt19937 random_{1};
};

}  // namespace

// A video must have the size that was planned for the disc, and never exceed the players' peak rate.
TEST(DvdVideo, KeepsItsBitRate) {
    const std::string path = ScratchFolder() + "/noise.vob";
    LExportSession session;
    session.video = MakeCounted<Noise>();
    ASSERT_TRUE(BuildAudioConversionChain(task, session, {}, path, Pal()));
    ASSERT_EQ(EncodePump(task, session), LResult::Done);
    // Each line holds the time, the size in bytes and the flags of one packet, in the order that
    // sscanf expects below.
    std::istringstream packets(ProbeVideo(path, "packet=dts_time,size,flags", "-select_streams v"));
    std::map<int, double> seconds;
    double all = 0;
    int pictures = 0;
    for (std::string packet; std::getline(packets, packet); ++pictures) {
        double time = 0, size = 0;
        char flag = 0;
        ASSERT_EQ(sscanf(packet.c_str(), "%lf,%lf,%c", &time, &size, &flag), 3) << packet;
        // A key frame has to begin each group of 15 pictures: 0, 15, 30 and so on.
        EXPECT_EQ(flag == 'K', pictures % 15 == 0) << pictures;
        // Bytes become kilobits, and they are added up by the whole second in which the packet is
        // decoded.
        seconds[static_cast<int>(time)] += size * 8 / 1000;
        all += size * 8 / 1000;
    }
    EXPECT_EQ(pictures, 200);
    // The sum of 8 seconds gives an average that must lie between 3800 and 4200 kilobits per
    // second.
    EXPECT_NEAR(all / 8, 4000, 200);
    for (const auto& [second, kilobits] : seconds) EXPECT_LT(kilobits, 9000) << second;
}

// What doesn't fit into one file goes into the next.
TEST(DvdVideo, GoesOnInOtherFiles) {
    const LVobFiles files = {ScratchFolder(), 2};
    LExportSession session;
    session.video = MakeCounted<NumberedVideo>(kSize);
    // The limit is tiny so that even three seconds of video fill several files.
    session.fileLimit = 60 * kVobPack;
    LChapterList chapters;
    // Frame 25 begins at 1000 ms and frame 26 at 1040 ms, so the chapter's time falls between two
    // frames.
    chapters.Insert(1010);
    session.chapters = &chapters;
    ASSERT_TRUE(BuildAudioConversionChain(task, session, MakeCounted<Clicks>(), files.GetPath(1), Pal()));
    ASSERT_EQ(EncodePump(task, session), LResult::Done);
    std::string whole;
    int count = 0;
    // Parts are numbered from 1, and the first one that can't be read ends the loop.
    while (const auto part = ReadWholeFile(files.GetPath(count + 1))) {
        // This runs before a part is added, so it checks that all earlier ones are exactly full.
        // The last part may be shorter.
        if (!whole.empty()) EXPECT_EQ(whole.size(), static_cast<size_t>(count) * session.fileLimit);
        whole += *part;
        ++count;
    }
    EXPECT_GE(count, 3);
    const std::string path = ScratchFolder() + "/whole.vob";
    ASSERT_TRUE(WriteWholeFile(path, whole));
    // 3000 ms at 25 frames a second are 75 frames, and none may be lost where one file ends and
    // the next begins.
    EXPECT_THAT(ProbeVideo(path, "stream=nb_read_frames", "-count_frames -select_streams v"),
                testing::StartsWith("75"));

    LVobuTable units;
    ASSERT_EQ(ScanVobFiles(task, files, 25, units, chapters), LResult::Done);
    EXPECT_EQ(units.back().file, count);
    // Times in the table count 90000 ticks a second, or 90 a millisecond.
    EXPECT_EQ(units.back().end - units.front().start, 3 * 90000);
    EXPECT_EQ(units[2].start - units[0].start, 1040 * 90);  // the chapter's first frame
}

TEST(Subtitles, AreShownOverTheVideo) {
    LSubtitleTrack track = {.kind = 1, .language = "ru"};
    auto image = std::make_shared<LImageBuffer>(PixelIndex8, 720, 100);
    image->Fill(0);
    // The bar covers rows 20 to 79 and columns 200 to 519. With the position below, it lies at
    // rows 420 to 479 of the picture, around the point that colorAt reads.
    for (int y = 20; y < 80; ++y) std::fill_n(image->Row<uint8_t>(y) + 200, 320, uint8_t{1});
    track.Insert({.start = 1000, .duration = 1000, .image = std::move(image), .position = {0, 400}});
    const std::vector<LSubtitleTrack> tracks = {track};
    const std::string path = ScratchFolder() + "/video.vob";
    LExportSession session;
    session.video = MakeCounted<NumberedVideo>(kSize);
    session.subtitles = &tracks;
    ASSERT_TRUE(BuildAudioConversionChain(task, session, MakeCounted<Clicks>(), path, Pal()));
    ASSERT_EQ(EncodePump(task, session), LResult::Done);
    // Lays the subtitles over the video and returns the colour of a 2 by 2 spot at (360, 450) as
    // hexadecimal bytes. The palette makes index 1 yellow.
    const auto colorAt = [&](const char* seconds) {
        return RunTool("ffmpeg -v error -palette 0000ff,ffff00 -i " + path +
                       " -filter_complex '[0:v][0:s]overlay,trim=" + seconds +
                       ",crop=2:2:360:450,scale=1:1,format=rgb24' -frames:v 1 -f rawvideo - | od -An -tx1");
    };
    // The spot is in the lower half, whose colours don't depend on the frame's number. So both
    // times must give the same colour if no subtitle is shown.
    EXPECT_EQ(colorAt("0.5"), colorAt("2.5"));
    EXPECT_EQ(colorAt("1.5"), " ff ff 00\n");
}

TEST(Subtitles, AreTextsInOtherVideos) {
    LSubtitleTrack track = {.kind = 2, .language = "rus"};
    track.Insert({.start = 500, .duration = 1000, .text = "Привет,\nмир"});
    track.Insert({.start = 2000, .duration = 500, .text = "Конец"});
    const std::vector<LSubtitleTrack> tracks = {track};
    for (const auto& [kind, name] :
         {std::pair(LOutputKind::Mkv, "/video.mkv"), std::pair(LOutputKind::Mp4, "/video.mp4")}) {
        const std::string path = ScratchFolder() + name;
        LOutputSettings settings;
        settings.kind = kind;
        settings.profile = "VobTest";
        // The defaults are set once the kind is known, separately for each container.
        settings.SetDefaults();
        LExportSession session;
        session.video = MakeCounted<NumberedVideo>(kSize);
        session.subtitles = &tracks;
        ASSERT_TRUE(BuildAudioConversionChain(task, session, {}, path, settings)) << name;
        ASSERT_EQ(EncodePump(task, session), LResult::Done);
        // Converting the track back to SRT shows both times and texts: 500 ms plus a duration of
        // 1000 ms must end at 1,500, and the line break inside the first text must survive.
        EXPECT_EQ(RunTool("ffmpeg -v error -i " + path + " -map 0:s -f srt - | tr -d '\\r'"),
                  "1\n00:00:00,500 --> 00:00:01,500\nПривет,\nмир\n\n2\n00:00:02,000 --> 00:00:02,500\nКонец\n\n")
            << name;
    }
}
