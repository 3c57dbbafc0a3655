/*
 * Checks BlendImages against a floating-point model, against exact pixel values, and against the
 * inputs it has to refuse. The model runs each listed mode over all pairs of grey premultiplied
 * pixels and allows for rounding, while the table of exact cases pins the edges where no bit may
 * differ. Dissolving is judged by counts and by repeatability, since a single pixel there depends
 * on chance. The target is both input and output of a blend, so each check fills or makes it anew.
 */
#include "imaging/kernels/blend.h"

#include <algorithm>
#include <functional>

#include <gtest/gtest.h>

namespace {

constexpr auto kPremultiplied = LAlpha::Premultiplied;

// Fills the image with one value that has to be premultiplied already, so no colour byte may
// exceed the alpha byte: 0x40100000 is valid, 0x10400000 is not.
LImageBuffer MakeTestImage(int width, int height, uint32_t premultiplied) {
    LImageBuffer image(PixelBGRA32, width, height, kPremultiplied);
    for (int y = 0; y < height; ++y) std::fill_n(image.Row<uint32_t>(y), width, premultiplied);
    return image;
}

struct Pixel {  // premultiplied, 0 to 1
    // Reads the lowest byte as the colour. That is enough for the greys of this test, whose three
    // colour bytes are equal.
    explicit Pixel(uint32_t argb) : alpha((argb >> 24) / 255.0), color((argb & 255) / 255.0) {}
    // A transparent pixel has no colour of its own; 0 avoids the division by zero.
    double Straight() const { return alpha > 0 ? color / alpha : 0; }

    double alpha, color;
};

// Takes straight colours, not premultiplied ones. Both branches give s at d = 0.5, so the curve
// has no jump there.
double Overlay(double s, double d) { return d > 0.5 ? 1 - 2 * (1 - s) * (1 - d) : 2 * s * d; }

}  // namespace

TEST(Blend, EveryModeAsInFloatingPoint) {
    using Mix = std::function<double(double layer, const Pixel& target)>;  // the colour that the layer shows
    // Each mix gets the layer's straight colour and has to return it unchanged over a transparent
    // target. Darken, for example, then compares s with 0 + 1 - 0 = 1, and Lighten compares it
    // with 0 - 1 + 0 = -1, so s wins both times.
    const struct {
        LBlendMode mode;
        Mix mix;
    } mixing[] = {
        {LBlendMode::Normal, [](double s, const Pixel&) { return s; }},
        {LBlendMode::Darken, [](double s, const Pixel& d) { return std::min(s, d.Straight() + 1 - d.alpha); }},
        {LBlendMode::Multiply, [](double s, const Pixel& d) { return s * (d.color + 1 - d.alpha); }},
        {LBlendMode::Lighten, [](double s, const Pixel& d) { return std::max(s, d.Straight() - 1 + d.alpha); }},
        {LBlendMode::Screen, [](double s, const Pixel& d) { return s + d.color - s * d.color; }},
        {LBlendMode::Overlay,
         [](double s, const Pixel& d) { return (1 - d.alpha) * s + d.alpha * Overlay(s, d.Straight()); }},
    };
    // These modes show nothing of the layer. They scale the target by one factor, and the luma
    // ones take the premultiplied colour, so a transparent layer counts as black.
    const struct {
        LBlendMode mode;
        std::function<double(const Pixel& layer)> factor;
    } masking[] = {
        {LBlendMode::StencilAlpha, [](const Pixel& s) { return s.alpha; }},
        {LBlendMode::StencilLuma, [](const Pixel& s) { return s.color; }},
        {LBlendMode::SilhouetteAlpha, [](const Pixel& s) { return 1 - s.alpha; }},
        {LBlendMode::SilhouetteLuma, [](const Pixel& s) { return 1 - s.color; }},
    };

    // Colour stops at alpha to stay premultiplied. With 18 alphas and alpha / 5 + 1 colours for
    // each, this makes 477 values.
    std::vector<uint32_t> greys;  // every mixture of alpha and colour
    for (uint32_t alpha = 0; alpha <= 255; alpha += 15)
        for (uint32_t color = 0; color <= alpha; color += 5) greys.push_back(alpha << 24 | color * 0x010101);
    const auto count = static_cast<int>(greys.size());
    // Column x of the layer holds greys[x] and row y of the target holds greys[y], so one blend of
    // 477 x 477 pixels covers every pair.
    LImageBuffer layer(PixelBGRA32, count, count, kPremultiplied), target(layer.GetFormat());
    for (int y = 0; y < count; ++y) std::copy(greys.begin(), greys.end(), layer.Row<uint32_t>(y));

    // A failed ASSERT leaves just this lambda, so the modes after it are still tried.
    const auto check = [&](LBlendMode mode, auto expected) {
        // The blend before has overwritten the target.
        for (int y = 0; y < count; ++y) std::fill_n(target.Row<uint32_t>(y), count, greys[y]);
        ASSERT_EQ(BlendImages(mode, target, layer), LResult::Done);
        for (int y = 0; y < count; ++y)
            for (int x = 0; x < count; ++x) {
                const Pixel wanted = expected(Pixel(greys[x]), Pixel(greys[y])), found(target.Row<uint32_t>(y)[x]);
                // Alpha has to be rounded to the nearest step, hence barely more than half a step.
                // Colour goes through more roundings and may be off by one and a half.
                ASSERT_NEAR(found.alpha, wanted.alpha, 0.51 / 255) << static_cast<int>(mode);
                ASSERT_NEAR(found.color, wanted.color, 1.5 / 255)
                    << static_cast<int>(mode) << std::hex << ": " << greys[x] << " on " << greys[y];
                // Rounding must not lift a colour above its alpha, or the pixel would no longer be
                // a valid premultiplied one.
                ASSERT_LE(found.color, found.alpha);
            }
    };
    for (const auto& m : mixing) {
        check(m.mode, [&](const Pixel& s, Pixel d) {
            // The colour has to come first, because mix still needs the alpha that the target had
            // before the blend.
            d.color = s.alpha * m.mix(s.Straight(), d) + (1 - s.alpha) * d.color;
            d.alpha = s.alpha + (1 - s.alpha) * d.alpha;
            return d;
        });
    }
    for (const auto& m : masking) {
        check(m.mode, [&](const Pixel& s, Pixel d) {
            // Scaling colour and alpha alike keeps the straight colour and the premultiplied form.
            d.color *= m.factor(s), d.alpha *= m.factor(s);
            return d;
        });
    }
}

TEST(Blend, Exactly) {
    constexpr uint32_t color = 0x80402010, other = 0xC0B0A090;
    // Over a transparent target the layer has to come back bit for bit, and a transparent layer
    // must leave the target alone or, as a stencil, clear it. Green as a luma stencil turns white
    // into 0xB6 in all four bytes, so alpha shrinks along with the colour.
    const struct {
        LBlendMode mode;
        uint32_t layer, target, result;
    } cases[] = {
        {LBlendMode::Normal, 0xFF102030, other, 0xFF102030},
        {LBlendMode::Normal, 0, other, other},
        {LBlendMode::Darken, color, 0, color},
        {LBlendMode::Multiply, color, 0, color},
        {LBlendMode::Lighten, color, 0, color},
        {LBlendMode::Screen, color, 0, color},
        {LBlendMode::Overlay, color, 0, color},
        {LBlendMode::Overlay, 0, other, other},
        {LBlendMode::StencilAlpha, 0, other, 0},
        {LBlendMode::StencilAlpha, 0xFF000000, other, other},
        {LBlendMode::StencilLuma, 0xFF00FF00, 0xFFFFFFFF, 0xB6B6B6B6},
        {LBlendMode::SilhouetteAlpha, 0, other, other},
        {LBlendMode::SilhouetteLuma, 0xFFFFFFFF, other, 0},
    };
    for (const auto& c : cases) {
        LImageBuffer target = MakeTestImage(1, 1, c.target);
        ASSERT_EQ(BlendImages(c.mode, target, MakeTestImage(1, 1, c.layer)), LResult::Done);
        EXPECT_EQ(*target.Row<uint32_t>(0), c.result) << static_cast<int>(c.mode);
    }
}

TEST(Blend, DissolveTakesWholePixelsByChance) {
    // A pixel that is taken becomes opaque and gets its straight colour: red 0x10 at alpha 0x40 is
    // 16 * 255 / 64, rounded to 64, which gives 0xFF400000.
    const LImageBuffer layer = MakeTestImage(200, 200, 0x40100000);  // a quarter of the pixels, in 0x40
    const auto dissolved = [&](LBlendMode mode) {
        LImageBuffer target = MakeTestImage(200, 200, 0x22111111);
        EXPECT_EQ(BlendImages(mode, target, layer), LResult::Done);
        // Copies all rows as one run, up to the end of row 199. The index into it below relies on
        // rows of 200 pixels without gaps.
        return std::vector<uint32_t>(target.Row<uint32_t>(0), target.Row<uint32_t>(200));
    };
    const std::vector<uint32_t> still = dissolved(LBlendMode::Dissolve);
    const auto taken = std::ranges::count(still, 0xFF400000);
    // Each pixel is either taken whole or left as it was, with no mixtures between.
    EXPECT_EQ(taken + std::ranges::count(still, 0x22111111u), 40000);
    // The spread of such a count is about 87, the root of 40000 * 0.25 * 0.75, so 400 leaves ample
    // room.
    EXPECT_NEAR(static_cast<double>(taken), 10000, 400);
    // Dissolve has to repeat its pattern from call to call, while DancingDissolve has to change
    // it.
    EXPECT_EQ(still, dissolved(LBlendMode::Dissolve));
    EXPECT_NE(dissolved(LBlendMode::DancingDissolve), dissolved(LBlendMode::DancingDissolve));

    LImageBuffer part = MakeTestImage(50, 20, 0x22111111);
    // The last argument tells where the part lies in the whole. Its pixel (0, 0) must be decided
    // like pixel (30, 70) of the full image, so that an image blended in parts shows no seams.
    ASSERT_EQ(BlendImages(LBlendMode::Dissolve, part, MakeTestImage(50, 20, 0x40100000), {30, 70}), LResult::Done);
    for (int y = 0; y < 20; ++y)
        EXPECT_TRUE(std::equal(part.Row<uint32_t>(y), part.Row<uint32_t>(y) + 50, &still[(70u + y) * 200 + 30])) << y;
}

TEST(Blend, RefusesWhatDoesNotFit) {
    LImageBuffer target = MakeTestImage(2, 2, 0xFF123456);
    EXPECT_EQ(BlendImages(LBlendMode::Normal, target, MakeTestImage(3, 2, 0xFFFFFFFF)), LResult::Failed);
    EXPECT_EQ(BlendImages(LBlendMode::Normal, target, LImageBuffer()), LResult::Failed);
    EXPECT_EQ(BlendImages(LBlendMode::Normal, target, LImageBuffer(PixelBGR24, 2, 2)), LResult::Failed);
    // The value 7 lies among the numbers of the modes but has to be refused like one out of range.
    EXPECT_EQ(BlendImages(static_cast<LBlendMode>(7), target, MakeTestImage(2, 2, 0xFFFFFFFF)), LResult::Failed);
    // None of the refused calls may have touched the target.
    EXPECT_EQ(*target.Row<uint32_t>(1), 0xFF123456);

    // A target without pixels counts as transparent: the blend has to give it memory and leave the
    // layer's pixels there.
    target.ReleaseStore();
    EXPECT_EQ(BlendImages(LBlendMode::Normal, target, MakeTestImage(2, 2, 0x33221100)), LResult::Done);
    EXPECT_EQ(*target.Row<uint32_t>(1), 0x33221100u) << "over nothing";
}
