// Effects must look the same in films of every size, at every zoom of the canvas, and however much of the object is in
// view.
#include <cmath>

#include <gtest/gtest.h>

#include "effects/records/object_effects.h"
#include "imaging/ops/scale.h"
#include "model/source_object.h"
#include "platform/loop.h"
#include "render/manager_render.h"
#include "tests/project/full_composition.h"

namespace {

constexpr LSize kCompared = {160, 90};
// Half the width of a 16:9 scene whose height is 1, with the origin in its middle.
constexpr double kHalfWidth = 8.0 / 9;
constexpr double kMost = 0.15;  // edges and noise that count in pixels differ by more

// Shows the given area at the given height. For the whole scene at 1080 the scale is 1080 pixels
// per unit and the origin moves to 960, 540. Heights should be multiples of 9, as the width is
// found by integer division.
LImageBuffer Render(const MVSourceComposition& scene, const MVRectangle& area, int height) {
    LPlainTaskContext task;
    MVManagerRender render;
    render.SetSmoothImages(true);
    LImageBuffer frame;
    const double scale = height / area.height();
    const MVMatrix view = {.a = scale, .d = scale, .tx = -area.left * scale, .ty = -area.top * scale};
    EXPECT_TRUE(render.RenderFrame(task, scene, 700, view, {height * 16 / 9, height}, frame));
    return frame;
}

// In levels of a channel, after both images were made small.
double Compare(const LImageBuffer& first, const LImageBuffer& second) {
    LImageBuffer a, b;
    EXPECT_TRUE(ScaleTo(first, a, kCompared, false) && ScaleTo(second, b, kCompared, false));
    // The mean is taken over 160 * 90 * 3 = 43,200 values, so a limit of 0.15 allows a total
    // difference of less than 6480.
    int64_t sum = 0;
    for (int y = 0; y < kCompared.height; ++y)
        for (int i = 0; i < kCompared.width * 4; ++i) sum += std::abs(a.Row(y)[i] - b.Row(y)[i]);
    return static_cast<double>(sum) / (kCompared.width * kCompared.height * 3);
}

// The same, but for each pixel of images of the same size.
int FindLargestDifference(const LImageBuffer& first, const LImageBuffer& second) {
    // The size of the first image sets the loop, so the second must be at least as large.
    int most = 0;
    for (int y = 0; y < first.GetHeight(); ++y)
        for (int i = 0; i < first.GetWidth() * 4; ++i)
            most = std::max(most, std::abs(first.Row(y)[i] - second.Row(y)[i]));
    return most;
}

void SetValue(MVEffect& effect, int id, double value) {
    // The id must belong to a number parameter of this effect, since neither the lookup nor the
    // cast is checked.
    static_cast<MVNumberParameter&>(*effect.FindById(MVPropertyId{id})).constant = value;
}

void ExpectSameLooks(MVImageSource& photo, std::unique_ptr<MVEffect> effect) {
    // Taken now, because the effect is moved into the object below.
    const std::string name = GetEffectName(effect->effectId);
    MVSourceComposition scene("Сцена", {16, 9});
    MVObject& object = scene.AppendChild(photo.CreateObject());
    // A slight turn, so that the edges of the photo don't run along the pixel rows.
    object.GetTransform().GetRotation().constant = 10;
    object.GetEffects().AppendChild(std::move(effect));

    // The part is half as high as the scene, so at 540 pixels it has the same scale as the film at
    // 1080: 1080 pixels per unit. It must match the cut-out from 960, 270 to 1920, 810 pixel by
    // pixel, with one level left for rounding.
    const MVRectangle all = {-kHalfWidth, -0.5, kHalfWidth, 0.5}, part = {0, -0.25, kHalfWidth, 0.25};
    const LImageBuffer film = Render(scene, all, 1080);
    EXPECT_LT(Compare(film, Render(scene, all, 450)), kMost) << name << " on a small canvas";
    EXPECT_LE(FindLargestDifference(film.Part({960, 270, 1920, 810}), Render(scene, part, 540)), 1)
        << name << " on an enlarged canvas";
}

}  // namespace

TEST(EffectSizes, EveryEffectLooksTheSame) {
    const platform::App app("render_tests");
    RegisterEffects();
    MVImageSource photo(MakePhoto(), LImageFormat(PixelBGRA32, 320, 180));
    for (int id = 1; id < 100; ++id) {
        auto effect = CloneEffectParams(id);
        if (!effect) continue;
        if (id == EffectNoise) SetValue(*effect, 32, 100);
        if (id == EffectGreenScreen) {
            static_cast<MVColorParameter&>(*effect->FindById(MVPropertyId{110})).constant = {0.25, 0.5, 0.75};
            SetValue(*effect, 107, 30);  // keeps the hill and the sun
            SetValue(*effect, 108, 40);
            SetValue(*effect, 109, 60);
        }
        ExpectSameLooks(photo, std::move(effect));
    }
    // The loop has tried this effect only with its default value, so a negative amount gets its
    // own run.
    auto sharpening = CloneEffectParams(EffectBlurSharpen);
    SetValue(*sharpening, 40, -50);
    ExpectSameLooks(photo, std::move(sharpening));
}
