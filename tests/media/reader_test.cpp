/*
 * Reads test videos in many containers and checks that each frame and sound is found at its time,
 * from the start, after jumps and backwards. The videos carry a number in each frame and a click
 * in the sound at full seconds, so both can be compared with the time asked for. Further tests
 * change the files: they cut, join, turn or damage them, or make their headers lie about the
 * length. They then check the lengths that the video, the sound and the probe report, or just that
 * reading comes to an end. Files that contain no video must be refused by all three.
 */
#include <random>
#include <thread>

#include <gmock/gmock.h>
#include <sys/stat.h>
#include <unistd.h>

#include "audio/core/convert.h"
#include "corelib/files/bytes.h"
#include "corelib/files/file.h"
#include "media/export.h"
#include "media/nodes.h"
#include "media/open.h"
#include "media/stream_parts.h"
#include "tests/support/scratch.h"
#include "tests/support/videos.h"

namespace {

LPlainTaskContext task;

// How containers store times, and how codecs reorder frames.
struct Container {
    const char* name;
    const char* options;
    bool hasExactSound = true;  // false: it doesn't store how late the sound starts
};
// The options matter for seeking: -g 50 puts up to 50 frames between key frames, so the reader has
// to decode forward from one, and -bf stores frames in another order than they are shown.
constexpr Container kContainers[] = {
    {"video.mp4", "-pix_fmt yuv420p -bf 3"},
    {"no edit list.mp4", "-pix_fmt yuv420p -use_editlist 0 -g 50", false},
    {"video.mov", "-c:v mpeg4"},
    {"video.3gp", "-c:v h263 -c:a aac"},
    {"video.mkv", "-pix_fmt yuv420p -g 50"},
    {"video.webm", "-c:v libvpx-vp9 -deadline realtime -cpu-used 8 -c:a libvorbis"},
    {"video.avi", "-c:v mpeg4 -bf 2 -c:a pcm_s16le"},
    {"video.flv", "-c:v flv1 -g 50"},
    {"video.swf", "-c:v flv1 -g 50", false},
    {"video.wmv", "-c:v wmv2 -g 50"},
    {"video.mpg", "-c:v mpeg2video -bf 2 -g 50"},
    {"video.ts", "-pix_fmt yuv420p -g 50 -bf 2"},
    {"video.m2ts", "-pix_fmt yuv420p -g 50 -bf 2"},
    {"hevc.ts", "-c:v libx265 -x265-params log-level=0:keyint=50 -pix_fmt yuv420p"},
    {"video.ogv", "-g 50 -c:a libvorbis"},
    {"video.rm", "-c:v rv20 -c:a ac3", false},
    {"video.apng", "-pix_fmt rgba -an", false},
    {"video.h264", "-pix_fmt yuv420p -an", false},
};

// The name must be one from the table, as the entry found is used right away.
const char* OptionsOf(std::string_view name) {
    return std::ranges::find(kContainers, name, [](const Container& one) { return std::string_view(one.name); })
        ->options;
}

// Cut to whole milliseconds: at 30 frames a second, frame 1 starts at 33 and frame 2 at 66.
// Widening the number first keeps the product from overflowing.
int64_t TimeOf(int number) { return int64_t{number} * 1000 / kTestVideoRate; }

// Positions and counts are in frames, but the result has one value per channel. It starts out as
// zeros, so whatever a read doesn't fill is silence.
std::vector<int32_t> ReadAt(const LSoundSource& sound, int64_t frame, int64_t frames) {
    std::vector<int32_t> samples(frames * sound->GetChannels());
    sound->SetPosition(frame);
    sound->Read(samples.data(), frames);
    return samples;
}

// For files whose contents can't be predicted. Results are ignored on purpose, because the test is
// that all calls return.
void ReadToItsEnd(const std::string& path) {
    const LMediaSourceRef video = OpenMediaSource(path);
    LVideoFrame frame;
    int frames = 0;
    while (frames < 2 * kTestVideoFrames && video->ReadFrame(task, frame)) ++frames;
    for (const int64_t time : {9000, 100, 5000}) {
        video->Seek(time);
        video->ReadFrame(task, frame);
    }
    const LSoundSource sound = OpenMediaSound(path);
    for (const int64_t second : {0, 5, 1}) ReadAt(sound, second * sound->GetSampleRate(), 10000);
}

}  // namespace

TEST(MediaReader, EveryFrameOfEveryContainer) {
    for (const auto& [name, options, _] : kContainers) {
        SCOPED_TRACE(name);
        const LMediaSourceRef video = OpenMediaSource(TestVideo(name, options));
        ASSERT_FALSE(video->IsFailed());
        EXPECT_EQ(video->GetFormat().GetSize(), kTestVideoSize);
        EXPECT_NEAR(video->GetFormat().frameRate, kTestVideoRate, 0.1);
        EXPECT_NEAR(video->GetDuration(), 10000, 100);

        LVideoFrame frame;
        for (int number = 0; number < kTestVideoFrames; ++number) {
            ASSERT_TRUE(video->ReadFrame(task, frame)) << number;
            // The number in the picture proves that no frame was lost, doubled or shown out of
            // order, which the time alone would not.
            ASSERT_EQ(NumberInFrame(frame.image), number);
            ASSERT_NEAR(frame.time, TimeOf(number), 1);
        }
        EXPECT_FALSE(video->ReadFrame(task, frame));
        EXPECT_TRUE(video->IsAtEnd());

        std::mt19937 random(5);
        for (int i = 0; i < 80; ++i) {
            const int number = random() % kTestVideoFrames;
            // A third of the jumps go into the middle of a frame. Up to 31 ms are added, less than
            // the 33 that a frame lasts, so the same frame is still expected.
            const int64_t time = TimeOf(number) + (i % 3 == 0 ? random() % 32 : 0);
            ASSERT_TRUE(video->Seek(time) && video->ReadFrame(task, frame)) << time;
            ASSERT_EQ(NumberInFrame(frame.image), number) << "at " << time;
            // Nothing follows the last frame.
            if (number + 1 == kTestVideoFrames) continue;
            // Reading on after a jump must continue with the next frame, not with one that was
            // decoded on the way.
            ASSERT_TRUE(video->ReadFrame(task, frame));
            ASSERT_EQ(NumberInFrame(frame.image), number + 1) << "after " << time;
        }
        // A time behind the end gives the last frame again instead of a failure.
        ASSERT_TRUE(video->Seek(20000) && video->ReadFrame(task, frame));
        EXPECT_EQ(NumberInFrame(frame.image), kTestVideoFrames - 1) << "the last one stays";
    }
}

// The canvas would otherwise show another frame after playing backwards than after a jump.
TEST(MediaReader, FramesBeginAtTheSameTimeBackwards) {
    const std::string& path = TestVideo("video.mp4", OptionsOf("video.mp4"));
    const LMediaSourceRef video = OpenMediaSource(path), back = CreateBackwardNode(OpenMediaSource(path));
    LVideoFrame expected, frame;
    // Steps of 13.4 ms are shorter than a frame and not whole, so frames are asked for at varying
    // points, also close to where they begin.
    for (double time = 3000; time > 2000; time -= 13.4) {
        ASSERT_TRUE(video->SeekExactly(time) && video->ReadFrame(task, expected));
        ASSERT_TRUE(back->SeekExactly(time) && back->ReadFrame(task, frame));
        EXPECT_EQ(NumberInFrame(frame.image), NumberInFrame(expected.image)) << time;
    }
}

TEST(MediaReader, SoundIsHeardWithItsFrame) {
    for (const auto& [name, options, hasExactSound] : kContainers) {
        // In these containers the sound may be shifted against the picture, so its place can't be
        // checked.
        if (!hasExactSound) continue;
        SCOPED_TRACE(name);
        const LSoundSource sound = OpenMediaSound(TestVideo(name, options));
        ASSERT_TRUE(sound->IsUsable());
        const int rate = sound->GetSampleRate(), channels = sound->GetChannels();
        EXPECT_NEAR(sound->GetLength(), 10 * rate, rate / 10);
        // Stricter than the line above on one side: at most a hundredth of a second may be missing
        // at the end.
        EXPECT_GT(sound->GetLength(), 10 * rate - rate / 100) << "its end belongs to it";
        const std::vector<int32_t> all = ReadAt(sound, 0, 10 * rate);
        for (int second = 1; second < 10; ++second) {
            // Looks from half a second before to half a second after the full second, so that just
            // one click is in the range.
            const auto start = all.begin() + (second * rate - rate / 2) * channels;
            const auto loudest = std::max_element(start, start + rate * channels);
            EXPECT_NEAR(double((loudest - all.begin()) / channels) / rate, second, 0.0015);
        }
        // Two of these places lie shortly before a click and the third just behind one, where even
        // a small error of the position makes a clear difference.
        for (const int64_t frame : {7 * rate + 11, 3 * rate - 500, 9 * rate - 200}) {
            const std::vector<int32_t> part = ReadAt(sound, frame, 1000);
            // Compares samples of a direct jump with those read from the start. After a jump the
            // decoder may not give exactly the same values, so a fiftieth of the peak is allowed.
            const auto same = [&](int64_t shift) {  // within a millisecond where times are rounded
                int64_t difference = 0;
                for (int64_t i = 0; i < 1000 * channels; ++i)
                    difference = std::max<int64_t>(difference, std::abs(part[i] - all[(frame + shift) * channels + i]));
                return difference < kPeak16Bit / 50;
            };
            bool isFound = false;
            // At 48000 Hz this tries 48 frames to both sides.
            for (int64_t shift = -rate / 1000; shift <= rate / 1000; ++shift) isFound = isFound || same(shift);
            EXPECT_TRUE(isFound) << "from " << frame;
        }
    }
}

// All speakers must be heard in stereo, as loud as those of a sound file.
TEST(MediaReader, StereoMixOfSpeakers) {
    constexpr struct {
        const char* layout;
        const char* speaker;
        double left, right;
    } kSpeakers[] = {
        {"mono", "FC", 1, 1},        {"5.1", "FL", 1, 0},
        {"5.1", "FC", 0.707, 0.707}, {"5.1\\(side\\)", "SR", 0, 0.707},
        {"3.0", "FC", 0.707, 0.707}, {"4.0", "BC", 0.5, 0.5},
        {"7.1", "SL", 0.5, 0},
    };
    for (const auto& [layout, speaker, left, right] : kSpeakers) {
        SCOPED_TRACE(std::string(layout) + " " + speaker);
        // Puts the average of both channels into one speaker and leaves the others silent, so the
        // result shows the share of this speaker alone. The single quotes keep the shell from
        // taking the bar as a pipe.
        const std::string pan = std::string(" -af pan='") + layout + "|" + speaker + "=0.5*c0+0.5*c1'";
        const std::string path = TestVideo("speakers.mov", "-t 1.1 -c:v mpeg4 -c:a pcm_s16le" + pan);
        const LSoundSource sound = LSoundChannelsEffect(2).Apply(OpenMediaSound(path));
        // Ten frames after the full second is within the click. One frame has two samples, left
        // and right.
        const std::vector<int32_t> click = ReadAt(sound, kTestSoundRate + 10, 1);
        constexpr double kClick = 0x5FFF * 16;
        EXPECT_NEAR(click[0] / kClick, left, 0.01);
        EXPECT_NEAR(click[1] / kClick, right, 0.01);
    }
}

// A recording may begin anywhere. The sound before the first complete frame is dropped.
TEST(MediaReader, VideosThatStartAfterTheirSound) {
    const std::string whole = *ReadWholeFile(TestVideo("video.ts", OptionsOf("video.ts")));
    const std::string cut = ScratchFolder() + "/cut.ts";
    constexpr size_t kPacket = 188;
    // Rounds the cut down to a whole number of packets, so the file starts with a complete one,
    // though in general not with a key frame.
    ASSERT_TRUE(WriteWholeFile(cut, whole.substr(whole.size() / 7 / kPacket * kPacket)));
    const std::string late = TestVideo("late.mp4", "-pix_fmt yuv420p -vf trim=start=1.7 -fps_mode passthrough");
    for (const std::string& path : {cut, late}) {
        SCOPED_TRACE(path);
        LVideoFrame frame;
        ASSERT_TRUE(OpenMediaSource(path)->ReadFrame(task, frame));
        const int number = NumberInFrame(frame.image);
        ASSERT_GT(number, kTestVideoRate);
        // If the first frame is number 51, it was at 1.7 s in the original. The next click is at 2
        // s, so it has to be heard 0.3 s after the start.
        const int second = number / kTestVideoRate + 1;  // the time of the next click
        const LSoundSource sound = OpenMediaSound(path);
        const std::vector<int32_t> samples = ReadAt(sound, 0, sound->GetSampleRate());
        const auto loudest = std::ranges::max_element(samples) - samples.begin();
        EXPECT_NEAR(double(loudest / sound->GetChannels()) / sound->GetSampleRate(),
                    second - double(number) / kTestVideoRate, 0.0015);
    }
}

TEST(MediaReader, LengthOfWhatKeepsTheTimesOfALongerRecording) {
    for (const char* const name : {"live.mkv", "live.mp4", "live.flv"}) {
        SCOPED_TRACE(name);
        // All times in these files are 100 s later. The length must be 10 s all the same, not 110.
        const std::string path = TestVideo(name, "-pix_fmt yuv420p -output_ts_offset 100");
        EXPECT_NEAR(OpenMediaSource(path)->GetDuration(), 10000, 50);
        EXPECT_NEAR(ProbeMediaDurationMs(path), 10000, 50);
    }
}

// The header of this file says 2934 ms, so the next clip of a film would begin behind its frame.
TEST(MediaReader, LengthIsNotRoundedUp) {
    const std::string path = TestVideo("thirds.mp4", "-pix_fmt yuv420p -frames:v 88 -an");
    // 88 frames at 30 a second last 2933.33 ms, and the fraction is dropped.
    EXPECT_EQ(OpenMediaSource(path)->GetDuration(), 2933);
}

// After a broken download, the headers still tell the length of the whole file.
TEST(MediaReader, LengthOfWhatLacksItsEnd) {
    // With faststart the index is at the front; otherwise half an MP4 file couldn't be opened at
    // all.
    const Container containers[] = {{"fast start.mp4", "-pix_fmt yuv420p -movflags faststart"},
                                    {"video.mkv", OptionsOf("video.mkv")},
                                    {"video.flv", OptionsOf("video.flv")}};
    for (const auto& [name, options, _] : containers) {
        SCOPED_TRACE(name);
        const std::string path = ScratchFolder() + "/" + name, whole = *ReadWholeFile(TestVideo(name, options));
        ASSERT_TRUE(WriteWholeFile(path, whole.substr(0, whole.size() / 2)));
        const LMediaSourceRef video = OpenMediaSource(path);
        LVideoFrame frame;
        while (video->ReadFrame(task, frame)) {
        }
        // Shows that the cut really took away part of the video.
        EXPECT_LT(frame.time, 8000);
        // The last frame that could be read is the measure for the lengths below.
        const int64_t last = frame.time;
        // These frames are well inside the half that is left, and jumps to them go both ways.
        for (const int number : {30, 5, 20}) {
            ASSERT_TRUE(video->Seek(TimeOf(number)) && video->ReadFrame(task, frame));
            EXPECT_EQ(NumberInFrame(frame.image), number);
        }
        EXPECT_NEAR(video->GetDuration(), last, 100);
        EXPECT_NEAR(ProbeMediaDurationMs(path), last, 100);
        const LSoundSource sound = OpenMediaSound(path);
        // The sound may end somewhat earlier or later than the picture, as both are stored in
        // turns, hence the wider range.
        EXPECT_NEAR(1000.0 * sound->GetLength() / sound->GetSampleRate(), last, 300);
    }
}

// Joined streams, such as the episodes of a DVD: their times start anew.
TEST(MediaReader, JoinedStreams) {
    for (const char* const name : {"video.ts", "video.mpg"}) {
        SCOPED_TRACE(name);
        const std::string whole = *ReadWholeFile(TestVideo(name, OptionsOf(name)));
        const std::string joined = ScratchFolder() + "/" + name;
        // The second copy repeats the times and frame numbers of the first, so neither tells on
        // its own in which half a frame is.
        ASSERT_TRUE(WriteWholeFile(joined, whole + whole));
        const LMediaSourceRef video = OpenMediaSource(joined);
        EXPECT_NEAR(video->GetDuration(), 20000, 100);
        EXPECT_NEAR(ProbeMediaDurationMs(joined), 20000, 100);
        LVideoFrame frame;
        for (const int64_t time : {17000, 4000}) {
            ASSERT_TRUE(video->Seek(time));
            // Reads on to a frame at a full second, as only those have a click. This takes less
            // than a second of video, which is why the time found may be up to 1100 ms off. At the
            // end of the file the assertion ends the loop.
            do ASSERT_TRUE(video->ReadFrame(task, frame));
            while (NumberInFrame(frame.image) % kTestVideoRate != 0);
            EXPECT_NEAR(frame.time, time, 1100);
            const LSoundSource sound = OpenMediaSound(joined);  // the click comes with this frame
            const int rate = sound->GetSampleRate();
            // Starts half a second before the frame, so the click must be in the middle of what is
            // read: for a frame at 4000 ms, reading begins at 3500.
            const std::vector<int32_t> samples = ReadAt(sound, (frame.time - 500) * rate / 1000, rate);
            const auto loudest = (std::ranges::max_element(samples) - samples.begin()) / sound->GetChannels();
            EXPECT_NEAR(double(loudest) / rate, 0.5, 0.003);
        }
    }
}

TEST(MediaReader, JoinedStreamsAreReadThroughOnce) {
    const std::string whole = *ReadWholeFile(TestVideo("video.ts", OptionsOf("video.ts")));
    const std::string joined = ScratchFolder() + "/joined.ts", single = ScratchFolder() + "/single.ts";
    ASSERT_TRUE(WriteWholeFile(joined, whole + whole) && WriteWholeFile(single, whole));
    ASSERT_NEAR(ProbeMediaDurationMs(joined), 20000, 100);
    const std::string parts = GetStreamParts(joined);
    // The single file gets the parts of the joined one. A length of 20 s can then come only from
    // what was stored, as the file itself lasts 10 s.
    SetStreamParts(single, parts);
    EXPECT_NEAR(ProbeMediaDurationMs(single), 20000, 100) << "as stored, not as the file says";
    EXPECT_EQ(GetStreamParts(single), parts);
    // One more byte is enough to make the stored parts invalid, so the length is found anew.
    ASSERT_TRUE(WriteWholeFile(single, whole + " "));
    EXPECT_NEAR(ProbeMediaDurationMs(single), 10000, 100) << "the file has changed";
}

// A recording of a screen has no new frames while nothing moves, and Matroska files don't tell that their rate varies.
TEST(MediaReader, FramesThatStay) {
    // Keeps the first 15 of every 60 frames, so the last of them stays for one and a half seconds
    // more. The long distance between key frames makes jumps start far before the frame wanted.
    const std::string path = TestVideo("uneven.mkv",
                                       "-an -pix_fmt yuv420p -bf 3 -g 250 -x264-params b-adapt=0:scenecut=0 -vf "
                                       "\"select='lt(mod(n,60),15)'\" -fps_mode passthrough");
    const LMediaSourceRef video = OpenMediaSource(path);
    std::mt19937 random(3);
    for (int i = 0; i < 60; ++i) {
        const int number = static_cast<int>(random() % 250), since = number % 60;
        LVideoFrame frame;
        ASSERT_TRUE(video->Seek(TimeOf(number)) && video->ReadFrame(task, frame));
        // Up to 14 frames after a multiple of 60 the frame itself exists; later ones show the last
        // that was kept. For number 100, 40 frames after 60, this is 100 - 26 = 74.
        ASSERT_EQ(NumberInFrame(frame.image), number - std::max(since - 14, 0)) << "at frame " << number;
    }
}

// Phones and cameras store frames as they were held. ffmpeg also turns them upright.
TEST(MediaReader, TurnedAndMirrored) {
    const std::string path = ScratchFolder() + "/turned.mp4";
    const std::string original =
        *ReadWholeFile(TestVideo("turned.mp4", "-pix_fmt yuv420p -frames:v 12 -an -vf crop=176:142"));
    // In this box the matrix comes 44 bytes after the start of its name: 4 for the name and 40 for
    // the fields before it.
    const size_t matrix = original.find("tkhd") + 44;
    // The first four turn the picture by quarters, the others mirror it as well.
    constexpr int kDirections[][4] = {{1, 0, 0, 1},  {0, 1, -1, 0}, {-1, 0, 0, -1}, {0, -1, 1, 0},
                                      {-1, 0, 0, 1}, {0, 1, 1, 0},  {1, 0, 0, -1},  {0, -1, -1, 0}};
    for (const auto& [a, b, c, d] : kDirections) {
        SCOPED_TRACE(testing::Message() << a << b << c << d);
        std::string turned = original;
        const auto set = [&](int field, int value) {  // 16.16, big-endian
            // 1 becomes 00 01 00 00 and -1 becomes FF FF 00 00.
            turned[matrix + field * 4] = turned[matrix + field * 4 + 1] = value < 0 ? '\xFF' : '\0';
            if (value > 0) turned[matrix + field * 4 + 1] = 1;
            turned[matrix + field * 4 + 2] = turned[matrix + field * 4 + 3] = 0;
        };
        set(0, a), set(1, b), set(3, c), set(4, d);
        ASSERT_TRUE(WriteWholeFile(path, turned));
        // A frame takes 176 * 142 * 3 / 2 = 37488 bytes, so tail leaves just the last of the
        // twelve.
        const std::string expected =
            RunTool("ffmpeg -v error -i " + path + " -pix_fmt yuv420p -frames:v 12 -f rawvideo - | tail -c 37488");
        const LMediaSourceRef video = OpenMediaSource(path);
        // If a is 0, the picture lies on its side and the width and height change places.
        EXPECT_EQ(video->GetFormat().GetSize(), a == 0 ? (LSize{142, 176}) : (LSize{176, 142}));
        LVideoFrame frame;
        // The time is behind the end, which gives the last frame, the one that ffmpeg's output
        // ends with.
        ASSERT_TRUE(video->Seek(5000) && video->ReadFrame(task, frame));
        std::string found;
        // Copies row by row, without any padding that the image may have between rows, because
        // ffmpeg's raw output has none.
        for (int plane = 0; plane < 3; ++plane)
            for (int y = 0; y < frame.image.GetFormat().PlaneHeight(plane); ++y)
                found.append(frame.image.Row<char>(y, plane), frame.image.GetFormat().PlaneRowBytes(plane));
        // Not compared with EXPECT_EQ, which would print both pictures when they differ.
        EXPECT_TRUE(found == expected);
    }
}

// A bar crosses the picture below a thin line.
TEST(MediaReader, FieldsOfOldCameras) {
    const std::string path = ScratchFolder() + "/fields.mpg";
    for (const std::string first : {"tff", "bff"}) {
        SCOPED_TRACE(first);
        // The source has 50 pictures a second, and two of them are woven into each frame, one in
        // the even and one in the odd rows. Between them the bar moves 3 pixels, so its edges look
        // like combs until the fields are separated. The order of the fields differs between the
        // two rounds.
        RunTool(
            "ffmpeg -v error -y -f lavfi -i color=black:s=176x144:r=50:d=1,drawbox=y=20:h=1:c=white -f lavfi -i "
            "color=white:s=20x100:r=50:d=1 -filter_complex \"overlay=x=t*150:y=44,interlace=lowpass=0:scan=" +
            first + ",format=yuv420p\" -c:v mpeg2video -flags +ildct+ilme -q:v 1 " + path);
        const LMediaSourceRef video = OpenMediaSource(path);
        LVideoFrame frame;
        for (int i = 0; i < 20; ++i) {
            ASSERT_TRUE(video->ReadFrame(task, frame));
            const auto at = [&](int x, int y) { return int{frame.image.Row(y)[x]}; };
            // Two neighbouring rows across the bar come from different fields. A comb would make
            // them differ by nearly the full brightness.
            for (int x = 0; x < 176; ++x) ASSERT_NEAR(at(x, 90), at(x, 91), 60) << "at " << x << " of frame " << i;
            // The line is one row high and exists in one field only. Where nothing moves, it must
            // stay sharp; a filter that blends rows everywhere would smear it.
            ASSERT_GT(at(170, 20) - std::max(at(170, 19), at(170, 21)), 150) << "nothing moves here";
        }
    }
}

TEST(MediaReader, ColoursShapeAndAlpha) {
    // The type is what the reader delivers. Some kinds it passes on as YUV, and others it converts
    // to BGRA itself, such as those with alpha or with a tagged colour matrix that differs from
    // that of the small file. In the end nearly all must show the colour that went in; the HLG
    // file has another, because its values are given a different meaning by its tags.
    const struct {
        const char* name;
        const char* options;
        LPixelType type;
        uint32_t color;
    } cases[] = {
        {"small.mp4", "-vf scale=out_color_matrix=bt601,format=yuv420p", PixelYUV420P, 0xFFC86432},
        {"large.mp4", "-vf scale=1280:720:out_color_matrix=bt709,format=yuv420p", PixelYUV420P, 0xFFC86432},
        {"tagged.mp4", "-vf scale=out_color_matrix=bt709,format=yuv420p -colorspace bt709", PixelBGRA32, 0xFFC86432},
        {"full.mp4", "-vf scale=out_range=full:out_color_matrix=bt601,format=yuvj420p", PixelYUVJ420P, 0xFFC86432},
        {"ten bits.mp4", "-c:v libx265 -x265-params log-level=0 -vf scale=out_color_matrix=bt601,format=yuv420p10",
         PixelYUV420P, 0xFFC86432},
        {"phone.mov",
         "-c:v libx265 -x265-params log-level=0 -vf scale=out_color_matrix=bt2020,format=yuv420p10le -colorspace "
         "bt2020nc -color_primaries bt2020 -color_trc arib-std-b67",
         PixelBGRA32, 0xFFFD4721},
        {"alpha.mov", "-c:v qtrle -pix_fmt argb", PixelBGRA32, 0x80C86432},
        {"alpha.webm", "-c:v libvpx-vp9 -pix_fmt yuva420p", PixelBGRA32, 0x80C86432},
        {"large alpha.webm", "-vf scale=1280:720 -c:v libvpx -auto-alt-ref 0 -pix_fmt yuva420p", PixelBGRA32,
         0x80C86432},
    };
    for (const auto& [name, options, type, color] : cases) {
        SCOPED_TRACE(name);
        const std::string path = ScratchFolder() + "/" + name;
        // The colour is half transparent, which survives only in the files with alpha and gives
        // 0x80 there. The quotes around the path are needed for names with spaces.
        RunTool("ffmpeg -v error -f lavfi -i color=0xC86432@0.5:s=64x64:d=0.2,format=rgba " + std::string(options) +
                " -aspect 2:1 '" + path + "'");
        const LMediaSourceRef video = OpenMediaSource(path);
        EXPECT_EQ(video->GetFormat().GetType(), type);
        // The shape of 2:1 differs from that of the stored pixels, so it has to come from the
        // pixel aspect.
        EXPECT_EQ(LAspectRatio::FromImageFormat(video->GetFormat()), (LAspectRatio{2, 1}));
        LVideoFrame frame;
        ASSERT_TRUE(MakePixelFormatNode(video, PixelBGRA32)->ReadFrame(task, frame));
        const uint32_t pixel = frame.image.Row<uint32_t>(20)[20];
        // Compares the four channels one by one, since a small rounding error in a low one could
        // otherwise look like a large difference.
        for (int shift = 0; shift < 32; shift += 8) EXPECT_NEAR(pixel >> shift & 255, color >> shift & 255, 3) << shift;
    }
}

// As in browsers, also if the file has a background colour.
TEST(MediaReader, GifsAreClearWhereAnImageWasRemoved) {
    const std::string path = ScratchFolder() + "/a.gif";
    // The red image stays, the blue one is removed after its time, and the green one is put
    // elsewhere. The pixel at 1, 1 is thus red, then blue and then clear, while the corner stays
    // red.
    RunTool("convert -delay 10 -dispose none -size 9x6 xc:red -dispose background -size 3x2 -page +1+1 xc:blue " +
            std::string("-page +5+3 xc:lime ") + path);
    const LMediaSourceRef video = OpenMediaSource(path);
    LVideoFrame frame;
    for (const uint32_t color : {0xFFFF0000u, 0xFF0000FFu, 0u}) {
        ASSERT_TRUE(video->ReadFrame(task, frame));
        const uint32_t found = frame.image.Row<uint32_t>(1)[1];
        // For a clear pixel just the alpha is compared, as its colour can't be seen.
        EXPECT_EQ(color >> 24 ? found : found >> 24, color);
        EXPECT_EQ(frame.image.Row<uint32_t>(0)[0], 0xFFFF0000);
    }
}

TEST(MediaReader, ManyAtOnceBesideExports) {
    const std::string path = TestVideo("video.mp4", "-pix_fmt yuv420p -g 50");
    std::vector<std::thread> readers;
    for (int reader = 0; reader < 8; ++reader)
        readers.emplace_back([&, reader] {
            LPlainTaskContext own;
            std::mt19937 random(reader);
            const LMediaSourceRef video = OpenMediaSource(path);
            const LSoundSource sound = OpenMediaSound(path);
            for (int i = 0; i < 15; ++i) {
                const int number = random() % kTestVideoFrames;
                LVideoFrame frame;
                EXPECT_TRUE(video->Seek(TimeOf(number)) && video->ReadFrame(own, frame));
                EXPECT_EQ(NumberInFrame(frame.image), number);
                ReadAt(sound, random() % 400000, 1000);
            }
        });
    LOutputSettings settings;
    settings.SelectProfile(LOutputKind::Mp4, "ReaderTest");
    for (const char* name : {"first.mp4", "second.mp4"})
        readers.emplace_back([&, copy = ScratchFolder() + "/" + name] {
            LPlainTaskContext own;
            LExportSession session;
            session.video = OpenMediaSource(path);
            // Ends the export after two seconds, which is also the length expected of the copy.
            session.lengthLimit = 2000;
            EXPECT_TRUE(BuildAudioConversionChain(own, session, OpenMediaSound(path), copy, settings));
            EXPECT_EQ(EncodePump(own, session), LResult::Done);
            EXPECT_NEAR(ProbeMediaDurationMs(copy), 2000, 50);
        });
    // All threads use local variables of this test by reference, so it has to wait for them before
    // it returns.
    for (std::thread& reader : readers) reader.join();
}

TEST(MediaReader, NoVideo) {
    // The playlist and the list below name this video, which does exist and can be read. A reader
    // that followed them would succeed, and the test would fail.
    const std::string folder = ScratchFolder(), secret = TestVideo("secret.ts", "-pix_fmt yuv420p");
    const std::string list = "#EXTM3U\n#EXT-X-TARGETDURATION:10\n#EXTINF:10,\n" + secret + "\n#EXT-X-ENDLIST\n";
    const std::pair<const char*, std::string> files[] = {
        {"text.mp4", "Это не видео.\n"},
        {"empty.mp4", ""},
        {"playlist.mp4", list},
        {"list.mp4", "ffconcat version 1.0\nfile '" + secret + "'\n"},
        {"zeros.avi", std::string(100000, '\0')},
    };
    for (const auto& [name, contents] : files) ASSERT_TRUE(WriteWholeFile(folder + "/" + name, contents));
    mkdir((folder + "/folder.mp4").c_str(), 0700);
    // Opening a pipe that nobody writes to would normally block, so the reader has to notice what
    // it is first.
    mkfifo((folder + "/pipe.mp4").c_str(), 0600);
    // The last name was never created, so it tests a missing file.
    for (const char* const name :
         {"text.mp4", "empty.mp4", "playlist.mp4", "list.mp4", "zeros.avi", "folder.mp4", "pipe.mp4", "-"}) {
        const std::string path = folder + "/" + name;
        EXPECT_TRUE(OpenMediaSource(path)->IsFailed()) << name;
        EXPECT_FALSE(OpenMediaSound(path)->IsUsable()) << name;
        EXPECT_EQ(ProbeMediaDurationMs(path), 0) << name;
    }
}

TEST(MediaReader, DamagedFiles) {
    std::mt19937 random(11);
    for (const char* const name : {"video.mp4", "video.mkv", "video.avi", "video.ts", "video.mpg", "video.ogv"}) {
        SCOPED_TRACE(name);
        const std::string path = ScratchFolder() + "/" + name;
        const std::string whole = *ReadWholeFile(TestVideo(name, OptionsOf(name)));
        for (int round = 0; round < 6; ++round) {
            // Rounds 0 and 3 also cut the file at a random place, possibly to nothing. Round 0
            // changes no bytes, so it tests the cut alone, and round 5 changes 80.
            std::string damaged = whole.substr(0, round % 3 == 0 ? random() % whole.size() : whole.size());
            for (int i = 0; i < round * 16; ++i) {
                // Half of the damage is done to the headers.
                const size_t place = random() % std::max<size_t>(i % 2 ? damaged.size() : damaged.size() / 50, 1);
                if (!damaged.empty()) damaged[place] = static_cast<char>(random());
            }
            ASSERT_TRUE(WriteWholeFile(path, damaged));
            ReadToItsEnd(path);
        }
    }
}

TEST(MediaReader, VideoThatSeemsToLastForWeeks) {
    std::string flv = *ReadWholeFile(TestVideo("video.flv", OptionsOf("video.flv")));
    constexpr std::string_view weeks("\x41\x50\x62\x4D\xC0\0\0\0", 8);  // 4294967 seconds
    const size_t length = flv.find("duration");
    ASSERT_NE(length, std::string::npos);
    // The name has 8 letters and is followed by one byte for the type, so the number starts 9
    // bytes after it. It is replaced by one of the same size, which leaves all later places valid.
    flv.replace(length + 9, weeks.size(), weeks);
    constexpr size_t kFileHeader = 13, kTagHeader = 15;
    constexpr char kVideoTag = 9;
    size_t last = 0;
    // Walks from tag to tag. Bytes 1 to 3 hold the size of the contents; to these come 11 bytes of
    // header and 4 that repeat the size behind the tag, together 15. The file header is 9 bytes,
    // with 4 more before the first tag.
    for (size_t tag = kFileHeader; tag + kTagHeader <= flv.size();) {
        if (flv[tag] == kVideoTag) last = tag;
        tag += kTagHeader + LByteReader(std::string_view(flv).substr(tag + 1)).Big(3);
    }
    // Moves the last frame to more than 24 days: 0x7F000000 ms. The header and the last time now
    // both claim weeks, so neither can be used for the length.
    flv[last + 7] = 0x7F;  // the highest byte of its time
    const std::string path = ScratchFolder() + "/weeks.flv";
    ASSERT_TRUE(WriteWholeFile(path, flv));
    EXPECT_NEAR(double(OpenMediaSource(path)->GetDuration()), 10'000, 200);
    EXPECT_NEAR(double(ProbeMediaDurationMs(path)), 10'000, 200);
}

TEST(MediaReader, SoundThatSeemsToStartWeeksLate) {
    std::string flv = *ReadWholeFile(TestVideo("video.flv", OptionsOf("video.flv")));
    constexpr size_t kFileHeader = 13, kTagHeader = 15;
    constexpr char kSoundTag = 8;
    for (size_t tag = kFileHeader; tag + kTagHeader <= flv.size();) {
        // Here all sound is moved by the same huge amount, so the sound is unbroken in itself but
        // far away from the picture.
        if (flv[tag] == kSoundTag) flv[tag + 7] = 0x7F;  // the highest byte of its time
        tag += kTagHeader + LByteReader(std::string_view(flv).substr(tag + 1)).Big(3);
    }
    const std::string path = ScratchFolder() + "/late.flv";
    ASSERT_TRUE(WriteWholeFile(path, flv));
    const LSoundSource sound = OpenMediaSound(path);
    EXPECT_NEAR(double(sound->GetLength()) / sound->GetSampleRate(), 10, 0.2);
    // A sound of the right length could still be silent. One second from the middle on contains a
    // click, which must be heard.
    EXPECT_GT(std::ranges::max(ReadAt(sound, sound->GetLength() / 2, sound->GetSampleRate())), 10000);
}

// An open video can still be read when its file is deleted. If the file is cut short, it can be read up to there.
TEST(MediaReader, FileThatVanishesOrChanges) {
    const std::string path = ScratchFolder() + "/video.mp4";
    // The contents are Matroska in spite of the name, so the reader must go by what is in the
    // file.
    ASSERT_TRUE(WriteWholeFile(path, *ReadWholeFile(TestVideo("video.mkv", OptionsOf("video.mkv")))));
    const LMediaSourceRef video = OpenMediaSource(path);
    // The system keeps the data of a deleted file as long as it is open, so all frames can still
    // be reached, in both directions.
    ASSERT_EQ(unlink(path.c_str()), 0);
    LVideoFrame frame;
    for (const int number : {150, 0, 299}) {
        ASSERT_TRUE(video->Seek(TimeOf(number)) && video->ReadFrame(task, frame));
        EXPECT_EQ(NumberInFrame(frame.image), number);
    }

    ASSERT_TRUE(WriteWholeFile(path, *ReadWholeFile(TestVideo("video.mkv", OptionsOf("video.mkv")))));
    const LMediaSourceRef cut = OpenMediaSource(path);
    const LSoundSource sound = OpenMediaSound(path);
    // Takes away most of the file behind the reader's back. If it were mapped into memory,
    // touching the lost part would end the program with a bus error. What the reads return is left
    // open.
    ASSERT_EQ(truncate(path.c_str(), 20000), 0);
    for (const int64_t time : {9000, 6000, 0}) {
        cut->Seek(time);
        cut->ReadFrame(task, frame);
    }
    ASSERT_TRUE(WriteWholeFile(path, "Это не видео.\n"));
    cut->Seek(5000);
    cut->ReadFrame(task, frame);
    // Jumps between the end and the start, so that the sound can't be served from what was read
    // just before.
    for (const int64_t second : {9, 0, 8, 0}) ReadAt(sound, second * kTestSoundRate, 100);
}
