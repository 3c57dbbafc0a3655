/*
 * Tests the nodes that sit between a video and its user and change its frame rate, speed,
 * direction, size or pixel format. Most tests put nodes on top of Pictures, a source whose frames
 * carry their own number as colour, so that a frame read at the end of a chain tells where it came
 * from. The others scale a picture that is half green and half red and look at single pixels.
 * Frames are pulled: a read at the end of the chain makes the nodes read from the source, whose
 * count of seeks shows how economical they are.
 */
#include "media/nodes.h"

#include <random>

#include <gtest/gtest.h>

namespace {

LPlainTaskContext task;

// Frames that start at the given times. Each has its number as its colour.
class Pictures : public LMediaSource {
public:
    // The size goes only into the format. Nodes that plan their memory by the format can thus be
    // tested with large videos whose frames really are tiny.
    Pictures(std::vector<int64_t> starts, int64_t end, LSize size = {2, 2}) : starts_(std::move(starts)) {
        format_ = LMediaVideoFormat(LImageFormat(PixelBGRA32, size.width, size.height));
        format_.variable = true;
        duration_ = end;
    }
    bool ReadFrame(LTaskContext&, LVideoFrame& frame, uint32_t) override {
        if (IsAtEnd()) return false;
        frame.image.Create(LImageFormat(PixelBGRA32, 2, 2));  // even if the format tells more, to save time
        frame.image.Fill(0xFF000000 | static_cast<uint32_t>(next_));
        frame.time = starts_[next_++];
        return true;
    }
    // Goes to the frame shown at this time, not to the next one that starts. The counter lets
    // tests limit how often a node jumps.
    bool Seek(int64_t milliseconds) override {
        next_ = ValidAt(milliseconds);
        ++seeks;
        return true;
    }
    bool IsAtEnd() const override { return next_ == starts_.size(); }

    // Finds the last frame that starts no later than the time plus the tolerance. With starts at
    // 0, 100 and 200, the time 150 gives 1. A time before the first frame gives 0 instead of -1.
    size_t ValidAt(int64_t time) const {
        const auto after = std::ranges::upper_bound(starts_, time + kFrameTolerance);
        return std::max<ptrdiff_t>(after - starts_.begin() - 1, 0);
    }

    int seeks = 0;

private:
    const std::vector<int64_t> starts_;
    size_t next_ = 0;
};

// Returns the number without the opaque alpha byte and then wipes the pixels. If a node hands out
// memory that it still needs, a later read finds 0 instead of the right number.
uint32_t NumberIn(LVideoFrame& frame) {
    const uint32_t number = frame.image.Row<uint32_t>(0)[0] & 0xFFFFFF;
    frame.image.Fill(0);  // changes the frame in place, as effects do
    return number;
}

LMediaSourceRef HalfGreen(int width, int height,
                          LPixelType type = PixelBGRA32) {  // green on the left, red on the right
    LImageBuffer image(PixelBGRA32, width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) image.Row<uint32_t>(y)[x] = x < width / 2 ? 0xFF00FF00 : 0xFFFF0000;
    return MakePixelFormatNode(MakeStillImageSource(std::move(image)), type);
}

}  // namespace

TEST(MediaNodes, EachPictureAtItsTimeWhateverTheRate) {
    std::mt19937 random(3);
    for (int round = 0; round < 200; ++round) {
        std::vector<int64_t> starts = {0};
        while (starts.back() < 3000) starts.push_back(starts.back() + 1 + random() % 90);
        const int64_t end = starts.back() + 40;
        const auto video = MakeCounted<Pictures>(starts, end);
        // Rates go from 1 to 60.99. Odd rounds keep the speed, so they test the rate alone; even
        // rounds use 0.25 to 3.24.
        const double rate = 1 + random() % 6000 / 100.0, speed = round % 2 ? 1 : 0.25 + random() % 300 / 100.0;
        const LMediaSourceRef mapped = MapFrameRate(video, rate), chain = MakeSpeedNode(mapped, speed);

        int64_t count = 0;
        const auto expectNext = [&](LVideoFrame& frame) {
            const auto time = static_cast<int64_t>(count++ * 1000 / rate);
            ASSERT_EQ(frame.time, time);
            // With two nodes: the frame that the video with an even frame rate shows at this time.
            const auto inner = static_cast<int64_t>(time * speed) + (speed == 1 ? 0 : kFrameTolerance);
            // Times are cut to whole milliseconds, so this division can yield one frame too few,
            // which the loop makes up for. At 30 frames a second, 33 * 30 / 1000 gives 0, but
            // frame 1 starts at 33.
            auto number = static_cast<int64_t>(inner * rate / 1000);
            while (static_cast<int64_t>((number + 1) * 1000 / rate) <= inner) ++number;
            const int64_t shown = speed == 1 ? time : static_cast<int64_t>(number * 1000 / rate);
            ASSERT_EQ(NumberIn(frame), video->ValidAt(shown)) << round << ": " << rate << " at " << time;
        };
        LVideoFrame frame;
        while (chain->ReadFrame(task, frame)) ASSERT_NO_FATAL_FAILURE(expectNext(frame));
        EXPECT_TRUE(chain->IsAtEnd());
        // Counts the frames that start before the end. 3040 ms at 10 a second give 30.4, so 31
        // frames, the last one at 3000.
        EXPECT_EQ(count, std::ceil(std::llround(end / speed) * rate / 1000)) << rate << " " << speed;
        EXPECT_LE(video->seeks, 1) << "read in a row";

        ASSERT_TRUE(chain->Seek(700));
        // Finds the frame shown at 700 ms, which is number 21 at 30 a second, so that the lambda
        // expects the right one.
        for (count = 0; static_cast<int64_t>((count + 1) * 1000 / rate) <= 700;) ++count;
        ASSERT_TRUE(chain->ReadFrame(task, frame));
        expectNext(frame);
    }
}

TEST(MediaNodes, Backwards) {
    const auto video = MakeCounted<Pictures>(std::vector<int64_t>{0, 100, 200, 300}, 400);
    const LMediaSourceRef chain = MakeSpeedNode(MapFrameRate(video, 10), -2);
    EXPECT_EQ(chain->GetDuration(), 200);
    LVideoFrame frame;
    // At double speed the frames at 0 and 100 ms stand for 400 and 200 ms of the source.
    // Backwards, the picture that ends there is shown: 3, then 1.
    for (const uint32_t expected : {3, 1}) {
        ASSERT_TRUE(chain->ReadFrame(task, frame));
        EXPECT_EQ(NumberIn(frame), expected);
    }
    EXPECT_FALSE(chain->ReadFrame(task, frame));
    EXPECT_TRUE(chain->IsAtEnd());
}

TEST(MediaNodes, Scale) {
    constexpr uint32_t kGreen = 0xFF00FF00, kRed = 0xFFFF0000;
    const struct {
        LSize source, size;
        LResizeType type;
        uint32_t left, inside, right;  // colours at the left edge, right of the middle and at the right edge
    } cases[] = {
        {{40, 20}, {40, 40}, LResizeType::Stretch, kGreen, kRed, kRed},
        {{20, 40}, {40, 40}, LResizeType::Bars, 0, kRed, 0},
        {{20, 40}, {40, 40}, LResizeType::Crop, kGreen, kRed, kRed},
        {{20, 40}, {10, 10}, LResizeType::Bars, 0, kRed, 0},
        {{21, 43}, {37, 11}, LResizeType::Crop, kGreen, kRed, kRed},
    };
    for (const auto& [source, size, type, left, inside, right] : cases) {
        for (const LPixelType pixels : {PixelBGRA32, PixelYUV420P}) {
            const LMediaSourceRef scaled = CreateScaleNode(HalfGreen(source.width, source.height, pixels), size, type);
            EXPECT_EQ(scaled->GetFormat().GetSize(), size);
            LVideoFrame frame;
            ASSERT_TRUE(MakePixelFormatNode(scaled, PixelBGRA32)->ReadFrame(task, frame));
            ASSERT_EQ(frame.image.GetSize(), size);
            const auto expect = [&](int x, uint32_t color) {
                // YUV has no alpha, so its bars are black instead of clear.
                if (color == 0 && pixels == PixelYUV420P) color = 0xFF000000;
                for (int shift = 0; shift < 32; shift += 8)
                    EXPECT_NEAR(frame.image.Row<uint32_t>(size.height / 2)[x] >> shift & 255, color >> shift & 255, 4)
                        << x << " of " << size.width << ", type " << pixels;
            };
            expect(0, left);
            // Five eighths of the width is right of the middle but still within a picture that has
            // bars: for 20 x 40 in 40 x 40 it covers columns 10 to 29, and this is 25.
            expect(size.width * 5 / 8, inside);
            expect(size.width - 1, right);
        }
    }
}

TEST(MediaNodes, PixelsThatAreNotSquare) {
    LImageBuffer image(PixelBGRA32, 10, 20);
    image.Fill(0xFF123456);
    // Ten columns that are four times as wide as high make a shape of 40 x 20, just like the
    // target.
    image.SetPixelAspect({4, 1});
    const LMediaSourceRef scaled = CreateScaleNode(MakeStillImageSource(std::move(image)), {40, 20});
    LVideoFrame frame;
    ASSERT_TRUE(scaled->ReadFrame(task, frame));
    EXPECT_EQ(frame.image.Row<uint32_t>(10)[0], 0xFF123456) << "fills it without bars";
    EXPECT_TRUE(frame.image.GetFormat().HasSquarePixels());

    // Half of the rows are black bars.
    const LMediaSourceRef wide = CreateScaleNode(HalfGreen(80, 20, PixelBGRA32), {20, 20}, LResizeType::Bars, {2, 1});
    ASSERT_TRUE(wide->ReadFrame(task, frame));
    EXPECT_EQ(frame.image.GetFormat().GetPixelAspect(), (LRational{2, 1}));
    const auto isBar = [&](int y) { return frame.image.Row<uint32_t>(y)[19] == 0; };
    EXPECT_TRUE(isBar(0) && isBar(4) && !isBar(7) && !isBar(13) && isBar(17));
}

TEST(MediaNodes, ExportFramesAreOpaque) {
    LImageBuffer image(PixelBGRA32, 2, 2);
    image.Fill(0x80FF0000);
    LVideoFrame frame;
    ASSERT_TRUE(CreateExportFrameNode(MakeStillImageSource(std::move(image)))->ReadFrame(task, frame));
    // Half-transparent red over black: 255 * 0x80 / 255 leaves 0x80 of red.
    EXPECT_EQ(frame.image.Row<uint32_t>(1)[1], 0xFF800000);
}

TEST(MediaNodes, GoingBackReadsAStretchAtOnce) {
    std::vector<int64_t> starts;
    for (int i = 0; i < 250; ++i) starts.push_back(i * 40);
    const auto video = MakeCounted<Pictures>(starts, 10'000);
    const LMediaSourceRef back = CreateBackwardNode(video);
    LVideoFrame frame;
    // Steps of 18 ms ask for the same 40 ms picture two or three times. As NumberIn wipes what it
    // gets, the node must keep its stored pictures apart from those it hands out.
    const auto read = [&](int64_t time) {
        EXPECT_TRUE(back->Seek(time) && back->ReadFrame(task, frame)) << time;
        return NumberIn(frame);
    };
    // The last millisecond of a frame may count as the next one's.
    for (int64_t time = 9998; time > 5000; time -= 18) ASSERT_EQ(read(time), video->ValidAt(time)) << time;
    EXPECT_LT(video->seeks, 40) << "for 278 pictures";

    // Reading goes on from any place.
    EXPECT_TRUE(back->ReadFrame(task, frame));
    // The loop ended at 5012 ms, in picture 125, so 126 follows.
    EXPECT_EQ(NumberIn(frame), video->ValidAt(5000) + 1);
    std::mt19937 random(1);
    for (int64_t time = 5000, i = 0; i < 500; ++i) {
        // Steps range from -130 to 68 and so lead backwards on the whole. They are even, which
        // keeps the time off the last millisecond of a 40 ms frame.
        time = std::clamp<int64_t>(time + static_cast<int64_t>(random() % 100) * 2 - 130, 0, 9998);
        if (time == 0) time = 9000;
        ASSERT_EQ(read(time), video->ValidAt(time)) << time;
    }
}

TEST(MediaNodes, ManyGoingBackShareTheirMemory) {
    std::vector<int64_t> starts;
    for (int i = 0; i < 100; ++i) starts.push_back(i * 40);
    std::vector<LMediaSourceRef> nodes;
    std::vector<int> seeks;
    for (int i = 0; i < 40; ++i) {
        const auto video = MakeCounted<Pictures>(starts, 4000, LSize{1920, 1080});
        // The nodes stay in the vector, so all earlier ones still hold their part of the memory
        // when the next is read.
        nodes.push_back(CreateBackwardNode(video));
        LVideoFrame frame;
        for (int64_t time = 3960; time > 0; time -= 40)
            ASSERT_TRUE(nodes.back()->Seek(time) && nodes.back()->ReadFrame(task, frame));
        seeks.push_back(video->seeks);
    }
    // Less memory for a node means fewer pictures per stretch and therefore more seeks for the
    // same 99 reads.
    EXPECT_GT(seeks.back(), 2 * seeks.front()) << "shorter stretches";
}
