#include "effects/nodes/chain.h"

#include <gtest/gtest.h>

#include "effects/nodes/scaled.h"

namespace {

LPlainTaskContext task;

constexpr int32_t kPixelate = 15, kBlur = 16, kTiles = 40;

MVEffect& add(MVEffectList& list, int32_t id, int32_t parameter, double value) {
    MVEffect& effect = list.AppendChild(std::make_unique<MVEffect>(id));
    effect.AppendChild(std::make_unique<MVNumberParameter>(static_cast<MVPropertyId>(parameter),
                                                           MVAnimationBase::Range{-100, 100}, value));
    return effect;
}

// Half black, half white.
LImageBuffer makePicture() {
    LImageBuffer image(PixelBGRA32, 64, 48);
    image.Fill(0xFF000000);
    for (int y = 0; y < 48; ++y) std::fill_n(image.Row<uint32_t>(y) + 32, 32, 0xFFFFFFFF);
    return image;
}

std::vector<uint32_t> middleRow(const MVEffectList& effects, double pixelScale, int64_t time = 0) {
    const LMediaSourceRef chain = MakeEffectChain(MakeStillImageSource(makePicture()), effects, pixelScale);
    LVideoFrame frame;
    EXPECT_TRUE(chain->Seek(time) && chain->ReadFrame(task, frame));
    const auto* const row = frame.image.Row<uint32_t>(24);
    return {row, row + frame.image.GetWidth()};
}

}  // namespace

TEST(EffectChain, SizesFollowTheObject) {
    MVEffectList none, blocks, blur, sharp;
    const auto plain = middleRow(none, 1);
    add(blocks, kPixelate, 38, 20);
    EXPECT_EQ(middleRow(blocks, 0.005)[30], 0xFFCCCCCC) << "eight of ten pixels are white";
    EXPECT_EQ(middleRow(blocks, 0.0005), plain) << "of one pixel";

    MVNumberParameter& amount = static_cast<MVNumberParameter&>(*add(blur, kBlur, 40, 0).GetChildren()[0]);
    amount.SetKeyAtTime(0, 0);
    amount.SetKeyAtTime(100, 1000);
    EXPECT_EQ(middleRow(blur, 0.002), plain);
    const auto blurred = middleRow(blur, 0.002, 1000);
    EXPECT_GT(blurred[30] & 255, 50u);
    EXPECT_LT(blurred[33] & 255, 205u);
    EXPECT_EQ(blurred[5], plain[5]);
    EXPECT_NEAR(GetLargestBlur(blur, 500, 0.002), 2.048, 1e-9);

    add(sharp, kBlur, 40, 100);
    add(sharp, kBlur, 40, -100);
    EXPECT_LT(middleRow(sharp, 0.002)[30], middleRow(blur, 0.002, 1000)[30]) << "one after the other";
}

TEST(EffectChain, LeavesOutWhatIsOffOrUnknown) {
    MVEffectList effects;
    add(effects, kBlur, 40, 100).enabled = false;
    add(effects, kPixelate, 39, 100);
    add(effects, 12345, 38, 100);
    add(effects, kTiles, 54, 20);
    const LMediaSourceRef source = MakeStillImageSource(makePicture());
    EXPECT_EQ(MakeEffectChain(source, effects, 1), source);
    EXPECT_EQ(GetLargestBlur(effects, 0, 1), 0);

    effects.Effects()[3].AppendChild(
        std::make_unique<MVNumberParameter>(static_cast<MVPropertyId>(55), MVAnimationBase::Range{0, 0.5}, 0.2));
    EXPECT_NE(middleRow(effects, 0.006), middleRow({}, 0.006));
}
