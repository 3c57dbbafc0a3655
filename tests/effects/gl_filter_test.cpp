/*
 * Checks that an OpenGL video filter draws a frame again after an OpenGL error, up to five draws
 * in all, and stops sooner when its task is stopped. A small filter makes its first draws fail on
 * purpose and counts them, and the pixels of an 8 by 2 image show whether the last draw came back
 * whole.
 */
#include "effects/nodes/gl_filter.h"

#include <gtest/gtest.h>

#include "imaging/gl/functions.h"
#include "tests/support/stopped_task.h"

namespace {

// Stretches the left half of each image to its full width.
class LeftHalf : public LVideoEffectFilterGL {
public:
    LeftHalf(LMediaSourceRef upstream, int failures) : LVideoEffectFilterGL(std::move(upstream)), failures_(failures) {}
    int drawn = 0;

private:
    void RenderGL(LGLContextLock&, const LGLTexture& texture, int64_t) override {
        if (++drawn <= failures_) GL().Enable(0);  // causes an OpenGL error
        texture.Draw({.right = 0.5}, {-1, -1, 1, 1});
    }

    const int failures_;
};

LImageBuffer MakeTestImage() {
    LImageBuffer image(PixelBGRA32, 8, 2);
    // Row 0 is indexed past its 8 pixels, which works only while the rows lie next to each other
    // in memory: i = 11 is pixel 3 of row 1.
    for (uint32_t i = 0; i < 16; ++i) image.Row<uint32_t>(0)[i] = i % 8 < 2 ? 0x80FF0000 : 0xFF000000 | i;
    return image;
}

}  // namespace

TEST(OpenGLEffect, DrawsUntilItWorks) {
    LPlainTaskContext task;
    for (const int failures : {0, 4, 5}) {
        const auto node = MakeCounted<LeftHalf>(MakeStillImageSource(MakeTestImage()), failures);
        LVideoFrame frame;
        ASSERT_EQ(node->ReadFrame(task, frame, kNoTimeout), failures < 5);
        EXPECT_EQ(node->drawn, std::min(failures + 1, 5));
        if (failures == 5) continue;
        EXPECT_FALSE(frame.image.IsPremultiplied());
        EXPECT_EQ(frame.image.Row<uint32_t>(0)[1], 0x80FF0000);
        // Pixel 7 of the doubled width comes from source pixel 3, and in row 1 from 8 + 3 = 11, or
        // 0x0B.
        EXPECT_EQ(frame.image.Row<uint32_t>(0)[7], 0xFF000003);
        EXPECT_EQ(frame.image.Row<uint32_t>(1)[7], 0xFF00000B);
    }
}

TEST(OpenGLEffect, GivesUpWhenStoppedOrWithoutSource) {
    StoppedTask stopped(1);
    LVideoFrame frame;
    const auto node = MakeCounted<LeftHalf>(MakeStillImageSource(MakeTestImage()), 3);
    EXPECT_FALSE(node->ReadFrame(stopped, frame, kNoTimeout));
    EXPECT_EQ(node->drawn, 1);
    EXPECT_EQ(MakeCounted<LeftHalf>(GetNullMediaSource(), 0)->GetStatus(), LMediaStatus::WrongPixels);
}
