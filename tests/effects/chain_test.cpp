/*
 * Checks chains of video effects by the pixels they produce. Small images are wrapped as still
 * sources, a list of effects is turned into a chain around them, and one frame is read and
 * compared with known colors or with a frame drawn another way. Most tests share the helpers that
 * add an effect with one parameter and read the middle row. A chain is positioned with Seek before
 * reading wherever the time matters, since keys and noise depend on it.
 */
#include "effects/nodes/chain.h"

#include <gtest/gtest.h>

#include "effects/nodes/scaled.h"
#include "effects/records/object_effects.h"

namespace {

LPlainTaskContext task;

constexpr int32_t kPixelate = 15, kBlur = 16, kTiles = 40;

// Builds an effect with just the one parameter, so whatever else the effect needs is missing. The
// list owns the effect, and the returned reference lets tests change it in place.
MVEffect& Add(MVEffectList& list, int32_t id, int32_t parameter, double value) {
    MVEffect& effect = list.AppendChild(std::make_unique<MVEffect>(id));
    effect.AppendChild(std::make_unique<MVNumberParameter>(static_cast<MVPropertyId>(parameter),
                                                           MVAnimationBase::Range{-100, 100}, value));
    return effect;
}

// The left half is black, the right one white.
LImageBuffer MakeTestImage() {
    LImageBuffer image(PixelBGRA32, 64, 48);
    image.Fill(0xFF000000);
    for (int y = 0; y < 48; ++y) std::fill_n(image.Row<uint32_t>(y) + 32, 32, 0xFFFFFFFF);
    return image;
}

std::vector<uint32_t> MiddleRow(const MVEffectList& effects, double pixelScale, int64_t time = 0,
                                LImageBuffer image = MakeTestImage()) {
    const LMediaSourceRef chain = MakeEffectChain(MakeStillImageSource(std::move(image)), effects, {pixelScale});
    LVideoFrame frame;
    // A failed seek skips the read, and both count as a failure.
    EXPECT_TRUE(chain->Seek(time) && chain->ReadFrame(task, frame));
    const auto* const row = frame.image.Row<uint32_t>(24);
    // The row is copied because the frame ends with this function.
    return {row, row + frame.image.GetWidth()};
}

}  // namespace

TEST(EffectChain, SizesFollowTheObject) {
    MVEffectList none, blocks, blur, sharp;
    const auto plain = MiddleRow(none, 1);
    Add(blocks, kPixelate, 38, 20);
    // Size 20 at this scale makes blocks of 10 pixels. The block from 30 to 39 has two black and
    // eight white ones: 0.8 * 255 = 204, or 0xCC.
    EXPECT_EQ(MiddleRow(blocks, 0.005)[30], 0xFFCCCCCC) << "eight of ten pixels are white";
    EXPECT_EQ(MiddleRow(blocks, 0.0005), plain) << "of one pixel";

    MVNumberParameter& amount = static_cast<MVNumberParameter&>(*Add(blur, kBlur, 40, 0).GetChildren()[0]);
    // The constant is 0 and the keys rise to 100 at 1000 ms, so blur at a later time proves that
    // the keys are used.
    amount.SetKeyAtTime(0, 0);
    amount.SetKeyAtTime(100, 1000);
    EXPECT_EQ(MiddleRow(blur, 0.002), plain);
    const auto blurred = MiddleRow(blur, 0.002, 1000);
    // The edge lies between pixels 31 and 32. Blur lightens the black side and darkens the white
    // one, while pixel 5 is too far away to change.
    EXPECT_GT(blurred[30] & 255, 50u);
    EXPECT_LT(blurred[33] & 255, 205u);
    EXPECT_EQ(blurred[5], plain[5]);
    EXPECT_NEAR(GetLargestBlur(blur, 500, 0.002), 2.048, 1e-9);

    Add(sharp, kBlur, 40, 100);
    Add(sharp, kBlur, 40, -100);
    EXPECT_LT(MiddleRow(sharp, 0.002)[28], blurred[28]) << "one after the other";
}

TEST(EffectChain, SharpeningKeepsOutlines) {
    LImageBuffer image(PixelBGRA32, 64, 48);
    image.Fill(0);
    for (int y = 0; y < 48; ++y) {
        // Half-transparent pixels of the same color form the outline between nothing and the
        // opaque half. Sharpening must neither alter their alpha nor take the empty side for
        // black.
        image.Row<uint32_t>(y)[31] = 0x802060A0;
        std::fill_n(image.Row<uint32_t>(y) + 32, 32, 0xFF2060A0);
    }
    MVEffectList sharp;
    Add(sharp, kBlur, 40, -100);
    const auto row = MiddleRow(sharp, 0.01, 0, std::move(image));
    EXPECT_EQ(row[30] >> 24, 0u);
    EXPECT_EQ(row[31] >> 24, 0x80u);
    EXPECT_NEAR(row[33] & 255, 0xA0, 3) << "no bright rim";
}

TEST(EffectChain, LeavesOutWhatIsOffOrUnknown) {
    MVEffectList effects;
    // Each of the four effects drops out for its own reason: it is switched off, has parameter 39
    // instead of 38, has an unknown id, or lacks its second parameter.
    Add(effects, kBlur, 40, 100).enabled = false;
    Add(effects, kPixelate, 39, 100);
    Add(effects, 12345, 38, 100);
    Add(effects, kTiles, 54, 20);
    const LMediaSourceRef source = MakeStillImageSource(MakeTestImage());
    // With nothing to apply, the source itself is returned and not a wrapper around it.
    EXPECT_EQ(MakeEffectChain(source, effects, {1}), source);
    EXPECT_EQ(GetLargestBlur(effects, 0, 1), 0);

    // Index 3 is the tiles effect. With parameter 55 added it is complete and changes the picture.
    effects.Effects()[3].AppendChild(
        std::make_unique<MVNumberParameter>(static_cast<MVPropertyId>(55), MVAnimationBase::Range{0, 0.5}, 0.2));
    EXPECT_NE(MiddleRow(effects, 0.006), MiddleRow({}, 0.006));
}

TEST(EffectChain, ColorsOfKnownPixels) {
    const struct {
        int id, parameter;
        double value;
        uint32_t before, after;
    } cases[] = {
        {1, 22, 0, 0x80102030, 0x80102030},     {1, 22, 100, 0x800000FF, 0x80181818},
        {2, 24, 100, 0xFFFFFFFF, 0xFFFFF4B5},   {3, 26, 100, 0x80102030, 0x80EFDFCF},
        {6, 34, 0, 0x80102030, 0x80102030},     {7, 28, 100, 0xFF0A64C8, 0xFF000000},
        {8, 30, 100, 0xFF0A64C8, 0xFF0060FF},   {24, 42, 0, 0x80102030, 0x80102030},
        {24, 42, -100, 0x80102030, 0x80202020}, {24, 42, 100, 0x80102030, 0x80002050},
        {25, 44, 120, 0xFFFF0000, 0xFF00FE00},  {26, 46, 0, 0x80102030, 0x80102030},
        {26, 46, 128, 0xFF0000FF, 0xFF4C4C63},  {26, 46, -128, 0xFFFF0000, 0xFF634C4C},
        {31, 109, 0, 0xFF00FF00, 0x00000000},   {31, 109, 0, 0xFFFF0000, 0xFFFF0000},
        {31, 107, 50, 0xFF00FF00, 0x00000000},  {31, 107, 50, 0xFF00C800, 0xFF00C800},
        {32, 49, 100, 0x80102030, 0x803264FF},  {37, 0, 0, 0x80102030, 0x80000000},
        {5, 32, 0, 0x80102030, 0x80102030},
    };
    for (const auto& c : cases) {
        MVEffectList effects;
        MVEffect& effect = effects.AppendChild(CloneEffectParams(c.id));
        // The row of effect 37 names parameter 0. When no such parameter is found, the effect is
        // drawn with its defaults.
        if (MVModelNode* const parameter = effect.FindById(MVPropertyId{c.parameter})) {
            // Effect 6 has a second number, which must be 0 too for the pixel to stay unchanged.
            if (c.id == 6) static_cast<MVNumberParameter&>(*effect.FindById(MVPropertyId{35})).constant = 0;
            static_cast<MVNumberParameter&>(*parameter).constant = c.value;
        }
        LImageBuffer image(PixelBGRA32, 8, 8);
        image.Fill(c.before);
        LVideoFrame frame;
        ASSERT_TRUE(MakeEffectChain(MakeStillImageSource(std::move(image)), effects, {1})->ReadFrame(task, frame));
        // The image has a single color, so one pixel stands for all.
        EXPECT_EQ(*frame.image.Row<uint32_t>(3), c.after)
            << c.id << ' ' << c.value << std::hex << ' ' << *frame.image.Row<uint32_t>(3);
    }
}

TEST(EffectChain, NoiseBelongsToItsFrame) {
    MVEffectList effects;
    effects.AppendChild(CloneEffectParams(5));
    const std::vector<uint32_t> noisy = MiddleRow(effects, 1), plain = MiddleRow({}, 1);
    EXPECT_NE(noisy, plain);
    EXPECT_EQ(MiddleRow(effects, 1), noisy) << "the same each time";
    // 40 ms is the next frame at 25 frames per second.
    EXPECT_NE(MiddleRow(effects, 1, 40), noisy) << "but not in the next frame";
}

// A value looks the same with a key as without one.
TEST(EffectChain, KeysCountLikeConstants) {
    const auto draw = [](std::unique_ptr<MVEffect> effect) {
        MVEffectList effects;
        effects.AppendChild(std::move(effect));
        const LMediaSourceRef chain = MakeEffectChain(MakeStillImageSource(MakeTestImage()), effects, {0.005});
        LVideoFrame frame;
        // The time lies after the key at 0, so the value of that last key has to hold.
        EXPECT_TRUE(chain->Seek(2000) && chain->ReadFrame(task, frame));
        const auto* const pixels = frame.image.Row<uint32_t>(0);
        // Reads the whole image from the first row on, which relies on the rows lying back to
        // back.
        return std::vector(pixels, pixels + 64 * 48);
    };
    for (int id = 1; id < kVideoEffectNumbers; ++id) {
        const auto plain = CloneEffectParams(id);
        // Numbers without an effect give no parameters and are passed over.
        for (size_t i = 0; plain && i < plain->GetChildren().size(); ++i) {
            if (plain->GetChildren()[i]->Type() != MVNodeType::Number) continue;
            auto constant = CloneEffectParams(id), keyed = CloneEffectParams(id);
            auto& value = static_cast<MVNumberParameter&>(*constant->GetChildren()[i]);
            auto& animated = static_cast<MVNumberParameter&>(*keyed->GetChildren()[i]);
            value.constant = value.range.maximum;
            animated.SetKeyAtTime(value.constant, 0);
            // The constant is put at the other end of the range, so a chain that ignored the key
            // would draw something else.
            animated.constant = value.range.minimum;
            EXPECT_TRUE(draw(std::move(constant)) == draw(std::move(keyed))) << GetEffectName(id) << ", " << i;
        }
    }
}
