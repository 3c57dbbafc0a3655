/*
 * Joins generated clips with a clip read from a file and checks the result as one video. Frame
 * numbers and click times show where each clip begins, and sound and pictures are read
 * independently of each other. WriteVideo runs a real export first, so that the joined source must
 * open the file itself.
 */
#include "media/clips.h"

#include <gmock/gmock.h>

#include "media/export.h"
#include "tests/media/videos.h"
#include "tests/support/scratch.h"

using testing::ElementsAre;
using testing::Pair;

namespace {

LPlainTaskContext task;

LClipSegment MadeClip(bool hasSound) {
    return {MakeCounted<NumberedVideo>(kSize), hasSound ? LSoundSource(MakeCounted<Clicks>()) : LSoundSource(), ""};
}

std::string WriteVideo() {
    const std::string path = ScratchFolder() + "/clip.mp4";
    LOutputSettings settings;
    settings.kind = LOutputKind::Mp4;
    settings.profile = "ClipsTest";
    settings.SetDefaults();
    LExportSession session;
    session.video = MakeCounted<NumberedVideo>(kSize);
    EXPECT_TRUE(BuildAudioConversionChain(task, session, MakeCounted<Clicks>(), path, settings));
    EXPECT_EQ(EncodePump(task, session), LResult::Done);
    return path;
}

}  // namespace

TEST(Clips, FollowEachOther) {
    std::vector<LClipSegment> clips;
    clips.push_back(MadeClip(false));
    clips.push_back({nullptr, {}, WriteVideo()});
    clips.push_back(MadeClip(true));
    std::vector<std::pair<size_t, int64_t>> begun;
    const LJoinedClips video = ConcatenateClips(std::move(clips), LImageFormat(PixelYUV420P, 64, 48), 44100, 2,
                                                [&](size_t clip, int64_t time) { begun.emplace_back(clip, time); });
    EXPECT_EQ(video.video->GetDuration(), 3 * kLength);
    EXPECT_EQ(video.sound->GetLength(), 3 * kLength * 441 / 10);

    // The sound may be read ahead of the frames.
    std::vector<int32_t> samples(static_cast<size_t>(video.sound->GetLength()) * 2);
    video.sound->Read(samples.data(), video.sound->GetLength());
    std::vector<int64_t> clicks;
    // Looks at the left channel only. After a click 8820 values, 0.1 s of stereo, are skipped so
    // that it counts once.
    for (size_t i = 0; i < samples.size(); i += 2) {
        if (samples[i] < kPeak16Bit / 2) continue;
        clicks.push_back(static_cast<int64_t>(i) / 2 * 1000 / 44100);
        i += 8820;
    }
    // Nothing comes from the silent first clip. The others start at 3000 and 6000, with clicks
    // 1000 and 2000 ms into each.
    EXPECT_THAT(clicks, ElementsAre(4000, 5000, 7000, 8000));

    std::vector<int> numbers;
    for (int clip = 0; clip < 3; ++clip)
        for (int i = 0; i < 75; ++i) numbers.push_back(i);
    EXPECT_EQ(ReadNumbers(video.video), numbers);
    EXPECT_THAT(begun, ElementsAre(Pair(0, 0), Pair(1, kLength), Pair(2, 2 * kLength)));
    EXPECT_TRUE(video.video->IsAtEnd() && !video.video->IsFailed());

    // Encoders with two passes read everything twice.
    ASSERT_TRUE(video.video->Seek(0));
    EXPECT_EQ(ReadNumbers(video.video), numbers);
    // Reading again after Seek must not report the clips' beginnings a second time.
    EXPECT_EQ(begun.size(), 3u);
}

TEST(Clips, AMissingOneIsAFailure) {
    std::vector<LClipSegment> clips;
    clips.push_back(MadeClip(true));
    clips.push_back({nullptr, {}, "/nowhere/clip.mp4"});
    const LJoinedClips video = ConcatenateClips(std::move(clips), LImageFormat(PixelYUV420P, 64, 48), 44100, 2);
    LVideoFrame frame;
    int pictures = 0;
    while (video.video->ReadFrame(task, frame)) ++pictures;
    // The first clip is delivered whole before the missing file ends the reading; IsFailed tells
    // this apart from a normal end.
    EXPECT_EQ(pictures, 75);
    EXPECT_TRUE(video.video->IsFailed());
}
