/*
 * Checks image formats and the buffers built from them. A format works out strides, byte size and
 * display shape by arithmetic alone; a buffer then allocates memory for it, attaches memory of
 * others, or refuses. The later tests follow pixels through moves, copies, changes of alpha form
 * and platform views. Row counts rows as they are stored, so in a bottom-up image the last row is
 * the top one.
 */
#include "imaging/core/image_buffer.h"

#include <gtest/gtest.h>

#include "imaging/core/pixel_view.h"

TEST(ImageFormat, Strides) {
    const struct {
        LPixelType type;
        int width, height;
        // Packed rows are padded to four bytes: 5 BGR24 pixels take 15 bytes and get 16, 5 YUYV
        // pixels take three pairs of 4 bytes. YUV420P isn't padded: 5 * 3 luma bytes and two
        // planes of 3 * 2 make 27. NV12 has no strides until they are set, and is invalid till
        // then.
        size_t stride, chromaStride, bytes;
    } cases[] = {
        {PixelBGR24, 5, 1, 16, 0, 16}, {PixelRGB565, 3, 2, 8, 0, 16},   {PixelIndex8, 1, 1, 4, 0, 4},
        {PixelIndex4, 9, 1, 8, 0, 8},  {PixelYUYV422, 5, 1, 12, 0, 12}, {PixelYUV420P, 5, 3, 5, 3, 27},
        {PixelNV12, 5, 5, 0, 0, 0},
    };
    for (const auto& c : cases) {
        const LImageFormat format(c.type, c.width, c.height);
        EXPECT_EQ(format.GetStride(), c.stride) << c.type;
        EXPECT_EQ(format.GetStride(1), c.chromaStride) << c.type;
        EXPECT_EQ(format.GetByteSize(), c.bytes) << c.type;
        EXPECT_EQ(format.IsValid(), c.bytes > 0) << c.type;
    }
    LImageFormat frame(PixelNV12, 5, 5);
    frame.SetStrides(16, 16);
    // Five rows count as 6 for luma, and chroma adds 3 more.
    EXPECT_EQ(frame.GetByteSize(), 9u * 16) << "an even number of luma rows";
    // An alignment of 12 changes nothing: 16 is no multiple of it, yet stays.
    frame.AlignStrides(12);
    EXPECT_EQ(frame.GetStride(), 16u);
    frame.SetStrides(4, 16);
    EXPECT_FALSE(frame.IsValid()) << "rows don't fit the stride";
}

TEST(ImageFormat, PixelAspect) {
    LImageFormat format(PixelBGRA32, 720, 576);
    format.SetPixelAspect({32, 30});
    // Zero and negative aspects are ignored, so 32/30, reduced to 16/15, remains.
    format.SetPixelAspect({0, 1});
    format.SetPixelAspect({-4, 3});
    EXPECT_EQ(format.GetPixelAspect(), (LRational{16, 15}));
    EXPECT_EQ(LAspectRatio::FromImageFormat(format), (LAspectRatio{4, 3}));
    EXPECT_EQ(LAspectRatio::FromImageFormat(LImageFormat(PixelBGRA32, 0, 100)), LAspectRatio());

    LImageFormat narrow = format;
    narrow.SetPixelAspect({8, 9});
    format.ApplyPixelAspect();
    narrow.ApplyPixelAspect();
    EXPECT_EQ(format.GetSize(), (LSize{768, 576}));
    // Neither side shrinks. Wide pixels stretch the width, 720 * 16 / 15 = 768; narrow ones
    // stretch the height instead, 576 * 9 / 8 = 648.
    EXPECT_EQ(narrow.GetSize(), (LSize{720, 648}));
    EXPECT_EQ(format.GetStride(), 768u * 4);

    format.SetPixelAspect({INT32_MAX, 1});
    format.ApplyPixelAspect();
    EXPECT_EQ(format.GetSize(), (LSize{768, 576})) << "no image is that wide";
}

TEST(ImageBuffer, CreateSaysWhenItCannot) {
    LImageBuffer image;
    EXPECT_FALSE(image.Create(PixelBGRA32, 0, 10));
    EXPECT_FALSE(image.Create(PixelBGRA32, 65536, 65536)) << "4 GB";
    EXPECT_FALSE(image.Create(PixelBGRA32, INT32_MAX, INT32_MAX));
    EXPECT_FALSE(image.HasPixels());
}

TEST(ImageBuffer, MemoryIsUsedAgainOnlyWhenItIsItsOwnAndFits) {
    LImageBuffer image(PixelBGRA32, 100, 100);
    const uint8_t* memory = image.Row(0);
    ASSERT_TRUE(image.Create(PixelBGRA32, 100, 60));
    EXPECT_EQ(image.Row(0), memory);
    LImageFormat frame(PixelNV12, 100, 99);
    // This needs 100 luma and 50 chroma rows of 400 bytes, 60000 in all, but the first allocation
    // had 40000. Fill would write past its end if Create kept it.
    frame.SetStrides(400, 400);
    ASSERT_TRUE(image.Create(frame)) << "too large for it";
    image.Fill(0xFFFFFFFF);
    ASSERT_TRUE(image.Create(image.GetFormat()));

    uint8_t foreign[16] = {};
    image.AttachStore(LImageFormat(PixelBGRA32, 2, 2), foreign);
    EXPECT_EQ(image.Row(1), foreign + 8);
    // The size fits exactly, but attached memory belongs to someone else. Create must allocate, or
    // Fill would change the foreign bytes.
    ASSERT_TRUE(image.Create(PixelBGRA32, 2, 2));
    image.Fill(0xFFFFFFFF);
    EXPECT_EQ(foreign[0], 0);
}

TEST(ImageBuffer, MovesAndOwners) {
    auto owner = std::make_shared<std::array<uint8_t, 64>>();
    const std::weak_ptr<void> alive = owner;
    LImageBuffer frame;
    // The planes lie in descending order, so none can be found by counting on from the one before.
    // The pointers must be taken before owner is moved away.
    uint8_t* const planes[3] = {owner->data() + 32, owner->data() + 8, owner->data()};
    frame.AttachStore(LImageFormat(PixelYUV420P, 4, 4), planes, std::move(owner));
    LImageBuffer moved = std::move(frame);
    EXPECT_FALSE(frame.HasPixels());
    EXPECT_EQ(frame.GetType(), PixelNone);
    EXPECT_EQ(moved.Row(1, 1), planes[1] + 2);

    LImageBuffer copy;
    moved.Fill(0xFFFF0000);
    EXPECT_TRUE(copy.CopyFrom(moved));
    // Clear lets go of the last owner, while the copy has its own memory and stays readable.
    moved.Clear();
    EXPECT_TRUE(alive.expired());
    // Pure red has the highest Cr of video range, 240.
    EXPECT_EQ(*copy.Row(1, 2), 240);
    EXPECT_FALSE(copy.CopyFrom(moved));
}

TEST(ImageBuffer, ReformatKeepsPixelsOfTheSameShape) {
    LImageBuffer image(PixelBGRA32, 2, 1);
    image.Fill(0xFF010203);
    LImageFormat format = image.GetFormat();
    format.SetResolution(2835, 2835);
    image.Reformat(format);
    ASSERT_TRUE(image.HasPixels());
    EXPECT_EQ(*image.Row<uint32_t>(0), 0xFF010203);
    // Another size would make the old pixels meaningless, so they are dropped.
    image.Reformat(LImageFormat(PixelBGRA32, 1, 1));
    EXPECT_FALSE(image.HasPixels());
}

TEST(ImageBuffer, AlphaForms) {
    LImageBuffer image(PixelBGRA32, 3, 1);
    image.Erase();
    image.Row<uint32_t>(0)[0] = 0x80FF8000;
    image.Row<uint32_t>(0)[1] = 0x00FFFFFF;
    image.Premultiply();
    // The second call must change nothing, or colours would darken each time.
    image.Premultiply();
    EXPECT_TRUE(image.IsPremultiplied());
    EXPECT_EQ(image.Row<uint32_t>(0)[0], 0x80804000u);
    EXPECT_EQ(image.Row<uint32_t>(0)[1], 0u);

    LImageBuffer straight(PixelBGRA32, 3, 1);
    ASSERT_TRUE(straight.CopyPixels(image));
    EXPECT_FALSE(straight.IsPremultiplied()) << "keeps its own form";
    // Going back, 0x40 * 255 / 0x80 is 127.5 and rounds up to 0x80, so this green survives the
    // round trip.
    EXPECT_EQ(straight.Row<uint32_t>(0)[0], 0x80FF8000u);

    // Fill takes a straight colour and stores it in the form of the buffer.
    image.Fill(0x80FF8000);
    EXPECT_EQ(image.Row<uint32_t>(0)[2], 0x80804000u);
}

TEST(ImageBuffer, PixelViewsShareMemory) {
    LImageFormat format(PixelBGRA32, 2, 3, LAlpha::Premultiplied);
    format.SetBottomUp(true);
    LImageBuffer image(format);
    image.Fill(0xFF000000);
    image.Row<uint32_t>(2)[0] = 0xFFFFFFFF;  // top left
    const platform::PixelView view = ViewPixels(image);
    EXPECT_EQ(view.data, image.Row(2));
    // The view begins at the top row and steps towards row 0, the bottom one.
    EXPECT_EQ(view.data + 2 * view.stride, image.Row(0));
    const platform::Image copy(view);
    EXPECT_EQ(*reinterpret_cast<const uint32_t*>(copy.pixels().data), 0xFFFFFFFF);
    const LImageBuffer same = WrapPixels(view);
    EXPECT_EQ(same.GetFormat(), image.GetFormat());
    EXPECT_EQ(same.Row(2), view.data);
    EXPECT_EQ(ViewPixels(LImageBuffer(PixelYUV420P, 2, 2)).data, nullptr);
}
