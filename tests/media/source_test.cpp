/*
 * Stacks filters on small sources and talks only to the outermost one, so each check covers what
 * the layers pass on. A read pulls a frame from the source below, and a filter may change it on
 * the way back. The tests share one task context but no chain.
 */
#include "media/source.h"

#include <gtest/gtest.h>

#include "media/nodes.h"

namespace {

LPlainTaskContext task;

LImageBuffer Colored(uint32_t argb) {
    LImageBuffer image(PixelBGRA32, 4, 2);
    image.Fill(argb);
    return image;
}

// Darkens every frame in place.
class Darker : public LMediaFilter {
public:
    using LMediaFilter::LMediaFilter;
    bool ReadFrame(LTaskContext& context, LVideoFrame& frame, uint32_t timeoutMs) override {
        if (!LMediaFilter::ReadFrame(context, frame, timeoutMs)) return false;
        // Each colour byte must be at least 0x10, or the subtraction borrows from its neighbour.
        frame.image.Row<uint32_t>(0)[0] -= 0x101010;
        return true;
    }
};

}  // namespace

TEST(MediaSource, StillImage) {
    const LMediaSourceRef chain = MakeCounted<Darker>(MakeStillImageSource(Colored(0xFF808080), 1000));
    EXPECT_EQ(chain->GetFormat().GetSize(), (LSize{4, 2}));
    EXPECT_EQ(chain->GetDuration(), 1000);
    LVideoFrame frame;
    // Only 998 is sought; 999 has to come from the next read. If the source lent out its own
    // pixels, the second frame would be darkened twice, to 0xFF606060.
    for (const int64_t time : {998, 999}) {
        ASSERT_TRUE(time == 999 || chain->Seek(time));
        ASSERT_TRUE(chain->ReadFrame(task, frame));
        EXPECT_EQ(frame.time, time);
        EXPECT_EQ(frame.image.Row<uint32_t>(0)[0], 0xFF707070) << "a fresh copy each time";
    }
    EXPECT_FALSE(chain->ReadFrame(task, frame));
    EXPECT_TRUE(chain->IsAtEnd());
    EXPECT_FALSE(chain->IsFailed());
}

// Some containers don't store their duration.
TEST(MediaSource, DurationsAreLearntLate) {
    class Video : public LMediaSource {
    public:
        bool ReadFrame(LTaskContext&, LVideoFrame&, uint32_t) override {
            // Set by the first read, so a filter that copied the duration when it was built would
            // still report it as unknown.
            duration_ = 4000;
            return false;
        }
        bool Seek(int64_t) override { return true; }
        bool IsAtEnd() const override { return duration_ != kUnknownDuration; }
    };
    const LMediaSourceRef chain = MakeCounted<Darker>(MakeCounted<Video>());
    EXPECT_EQ(chain->GetDuration(), kUnknownDuration);
    LVideoFrame frame;
    EXPECT_FALSE(chain->ReadFrame(task, frame));
    EXPECT_EQ(chain->GetDuration(), 4000);
}

TEST(MediaSource, FailureGoesDownTheChain) {
    for (const LMediaSourceRef& broken : {GetNullMediaSource(), MakeStillImageSource({})}) {
        const LMediaSourceRef chain = MakePixelFormatNode(MakeCounted<Darker>(broken), PixelBGR24);
        EXPECT_EQ(chain->GetStatus(), LMediaStatus::Failed);
        EXPECT_FALSE(chain->GetFormat().IsValid());
        LVideoFrame frame;
        // The read is tried only once Seek has failed, so both must fail.
        EXPECT_FALSE(chain->Seek(0) || chain->ReadFrame(task, frame));
    }
}

TEST(MediaSource, PixelFormat) {
    const LMediaSourceRef chain = MakePixelFormatNode(MakeStillImageSource(Colored(0xFF102030)), PixelBGR24);
    EXPECT_EQ(chain->GetFormat().GetType(), PixelBGR24);
    LVideoFrame frame;
    ASSERT_TRUE(chain->ReadFrame(task, frame));
    EXPECT_EQ(frame.image.GetFormat(), static_cast<const LImageFormat&>(chain->GetFormat()));
    // Blue comes first in memory: 0xFF102030 becomes the bytes 30 20 10.
    EXPECT_EQ(frame.image.Row(1)[0], 0x30);
}
