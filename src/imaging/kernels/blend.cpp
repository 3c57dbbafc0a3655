/*
 * Blends premultiplied BGRA32 images, eight pixels at a time and with rows shared among threads.
 * BlendImages checks the images and picks an operator, BlendRows hands out the rows, BlendRow
 * loads and stores the pixels, and the operator computes them through ForChannels. Channels are
 * blended in 16 bits, mostly as sums scaled by 255, which stay in range because no colour exceeds
 * its alpha. A pixel's number comes from its place in the whole image and decides its grain when
 * dissolving.
 */
#include "imaging/kernels/blend.h"

#include <cassert>
#include <cstring>
#include <random>

#include "corelib/base/vectorized.h"
#include "corelib/threads/parallel.h"
#include "imaging/core/plane.h"

namespace {

constexpr uint32_t kRowPlaces = 1 << 16;  // the difference between the numbers of a pixel and the one below it
constexpr int kPixelsAlone = 1 << 16;     // smaller images are blended on one thread

// Eight pixels, and every second channel of them: blue and red, or green and alpha. Alpha is blended like a colour of
// full strength.
using Pixels = uint32_t __attribute__((vector_size(32), aligned(32)));
using Channels = uint16_t __attribute__((vector_size(32), aligned(32)));

// `blend` runs twice, so factors that it captures must hold the same value for both channels of a
// pixel, see ForBoth. Its results must not exceed 255, or blue and red would spill into green and
// alpha.
template <class Blend>
Pixels ForChannels(Pixels layer, Pixels target, Blend blend) {
    const auto s = reinterpret_cast<Channels>(layer), d = reinterpret_cast<Channels>(target);
    return reinterpret_cast<Pixels>(blend(s & 255, d & 255) | blend(s >> 8, d >> 8) << 8);
}

Channels ForBoth(Pixels value) { return reinterpret_cast<Channels>(value | value << 16); }
Channels AlphaOf(Pixels pixels) { return ForBoth(pixels >> 24); }

Channels Min(Channels a, Channels b) { return a < b ? a : b; }
Channels Max(Channels a, Channels b) { return a > b ? a : b; }

// Rounds to nearest, for sums of up to 255 x 255.
Channels DivideBy255(Channels sum) {
    // The largest sum, 65025, becomes 65153 and then 65407, which still fits 16 bits and gives
    // 255. A sum of 127 gives 0, and 128 gives 1.
    sum += 128;
    return (sum + (sum >> 8)) >> 8;
}

// 255 * above / below for all channels of a pixel. `below` is the alpha that their colours are multiplied by, so
// products with this ratio fit 16 bits.
Channels Ratio(Pixels above, Pixels below) {
    using Integers = int32_t __attribute__((vector_size(32), aligned(32)));
    using Floats = float __attribute__((vector_size(32), aligned(32)));
    const auto toFloats = [](Pixels value) {
        return __builtin_convertvector(reinterpret_cast<Integers>(value), Floats);
    };
    // An alpha of 0 is replaced by 1 to avoid dividing by zero; its colours are 0, so the ratio
    // has no effect on them. For alphas of 128 above 64 the ratio is 510, which turns a colour of
    // 64 into 32640, or 255 * 128.
    const Floats ratio = toFloats(above) * 255 / toFloats(below > 1 ? below : Pixels() + 1);
    return ForBoth(reinterpret_cast<Pixels>(__builtin_convertvector(ratio + 0.5f, Integers)));
}

// Operators return the new pixels of the target.
struct MVBlendNormal {
    Pixels operator()(Pixels layer, Pixels target, uint32_t) const {
        const Channels rest = 255 - AlphaOf(layer);
        return ForChannels(layer, target, [&](Channels s, Channels d) { return s + DivideBy255(d * rest); });
    }
};

struct MVBlendDissolve {
    Pixels operator()(Pixels layer, Pixels target, uint32_t place) const {
        constexpr Pixels next = {0, 1, 2, 3, 4, 5, 6, 7};
        // Mixes the bits of the pixel's number, so the grain depends on the seed and the place
        // alone, not on how the rows are split.
        Pixels grain = seed + place + next;
        grain = (grain ^ grain >> 16) * 0x7FEB352D;
        grain = (grain ^ grain >> 15) * 0x846CA68B;
        grain = (grain >> 16) * 255 >> 16;  // 0 to 254
        // Undoes the multiplication by alpha, since a pixel that is drawn becomes opaque. Alpha
        // 255 passes every grain, 0 passes none, and 128 about half.
        const Channels ratio = Ratio(Pixels() + 255, layer >> 24);
        const Pixels color = ForChannels(layer, target, [&](Channels s, Channels) { return DivideBy255(s * ratio); });
        return grain < layer >> 24 ? color | 0xFF000000 : target;
    }

    uint32_t seed;
};

struct MVBlendDarken {
    Pixels operator()(Pixels layer, Pixels target, uint32_t) const {
        const Channels alpha = AlphaOf(layer), light = (255 - AlphaOf(target)) * alpha;
        const Channels ratio = Ratio(layer >> 24, target >> 24);
        return ForChannels(layer, target, [&](Channels s, Channels d) {
            // Adds `light` and the target's share, but stops at the layer's colour. The limit
            // applies to each addend, because their plain sum could exceed 16 bits. With opaque
            // pixels of 100 over 60, `light` is 0 and the minimum of 15300 and 25500 gives 60.
            const Channels most = s * 255, unseen = Min(light, most);
            return DivideBy255(unseen + Min(d * ratio, most - unseen) + d * (255 - alpha));
        });
    }
};

struct MVBlendMultiply {
    Pixels operator()(Pixels layer, Pixels target, uint32_t) const {
        const Channels rest = 255 - AlphaOf(layer), unseen = 255 - AlphaOf(target);
        // The products stand for where both are visible, the layer alone, and the target alone.
        // They add up to at most 65025 as long as no colour exceeds its alpha.
        return ForChannels(layer, target,
                           [&](Channels s, Channels d) { return DivideBy255(s * d + s * unseen + d * rest); });
    }
};

struct MVBlendLighten {
    Pixels operator()(Pixels layer, Pixels target, uint32_t) const {
        const Channels alpha = AlphaOf(layer), unseen = (255 - AlphaOf(target)) * alpha;
        const Channels ratio = Ratio(layer >> 24, target >> 24);
        return ForChannels(layer, target, [&](Channels s, Channels d) {
            // A subtraction that stops at 0 instead of wrapping. For a white target of alpha 128
            // under an opaque layer it is 65024 - 32385 = 32639, which is 128 again after the
            // division.
            const Channels under = Max(d * ratio, unseen) - unseen;
            return DivideBy255(Max(s * 255, under) + d * (255 - alpha));
        });
    }
};

struct MVBlendScreen {
    Pixels operator()(Pixels layer, Pixels target, uint32_t) const {
        return ForChannels(layer, target, [](Channels s, Channels d) { return s + d - DivideBy255(s * d); });
    }
};

struct MVBlendOverlay {
    Pixels operator()(Pixels layer, Pixels target, uint32_t) const {
        const Channels alpha = AlphaOf(layer), targetAlpha = AlphaOf(target);
        return ForChannels(layer, target, [&](Channels s, Channels d) {
            // Distances from white at the same alpha; for the alpha channel they are 0. For opaque
            // 100 over 60, `lost` is 100 * 195 + 60 * 155 = 28800, or 113, which leaves 47, about
            // 2 * 100 * 60 / 255.
            const Channels darkness = alpha - s, targetDarkness = targetAlpha - d;
            const Channels lost = d > targetDarkness
                                      ? s * d + darkness * targetDarkness  // like screen, otherwise like multiply
                                      : s * targetDarkness + d * darkness;
            return s + d - DivideBy255(lost);
        });
    }
};

Pixels Scaled(Pixels target, Channels factor) {
    return ForChannels(target, target, [&](Channels, Channels d) { return DivideBy255(d * factor); });
}

Channels Luma(Pixels pixels) {  // BT.709
    // The weights add up to 65536, so white gives 255. Colours are premultiplied, so a transparent
    // layer counts as black.
    return ForBoth(((pixels >> 16 & 255) * 13933 + (pixels >> 8 & 255) * 46871 + (pixels & 255) * 4732 + 32768) >> 16);
}

struct MVBlendStencilAlpha {
    Pixels operator()(Pixels layer, Pixels target, uint32_t) const { return Scaled(target, AlphaOf(layer)); }
};
struct MVBlendStencilLuma {
    Pixels operator()(Pixels layer, Pixels target, uint32_t) const { return Scaled(target, Luma(layer)); }
};
struct MVBlendSilhouetteAlpha {
    Pixels operator()(Pixels layer, Pixels target, uint32_t) const { return Scaled(target, 255 - AlphaOf(layer)); }
};
struct MVBlendSilhouetteLuma {
    Pixels operator()(Pixels layer, Pixels target, uint32_t) const { return Scaled(target, 255 - Luma(layer)); }
};

// `place`: the number of the first pixel. Inlines all calls, since other functions aren't compiled for wide registers.
template <class Operator>
[[gnu::flatten]] L_VECTORIZED void BlendRow(Operator blend, const uint8_t* layer, uint8_t* target, uint32_t place,
                                            int count) {
    const auto blendPixels = [&](size_t bytes) {
        Pixels s = {}, d = {};
        std::memcpy(&s, layer, bytes);
        std::memcpy(&d, target, bytes);
        d = blend(s, d, place);
        std::memcpy(target, &d, bytes);
    };
    constexpr int kStep = sizeof(Pixels) / 4;
    for (; count >= kStep; count -= kStep, place += kStep, layer += sizeof(Pixels), target += sizeof(Pixels))
        blendPixels(sizeof(Pixels));
    // The 0 to 7 pixels left are padded with zeros, and only their own bytes are written back, so
    // nothing beyond the row is touched.
    blendPixels(static_cast<size_t>(count) * 4);
}

template <class Operator>
LResult BlendRows(Operator blend, LImageBuffer& target, const LImageBuffer& layer, LPoint origin) {
    const LPlane to(target), from(layer);
    ParallelRows(
        to.height,
        [&](int first, int last) {
            for (int y = first; y < last; ++y) {
                // Unsigned numbers wrap, so negative origins work as well. Row 5 of a part at y =
                // 100 gets the numbers of row 105.
                const uint32_t place =
                    static_cast<uint32_t>(origin.y + y) * kRowPlaces + static_cast<uint32_t>(origin.x);
                BlendRow(blend, from.Row(y), to.Row(y), place, to.width);
            }
        },
        1 + kPixelsAlone / to.width);
    return LResult::Done;
}

}  // namespace

LResult BlendImages(LBlendMode mode, LImageBuffer& target, const LImageBuffer& layer, LPoint origin) {
    if (!layer.HasPixels() || layer.GetType() != PixelBGRA32 || target.GetType() != PixelBGRA32 ||
        layer.GetSize() != target.GetSize())
        return LResult::Failed;
    assert(layer.IsPremultiplied() && target.IsPremultiplied());
    if (!target.HasPixels()) {
        if (!target.Create(target.GetFormat())) return LResult::Failed;
        // The operators read the target, so new memory has to be cleared first.
        target.Erase();
    }
    switch (mode) {
        case LBlendMode::Normal: return BlendRows(MVBlendNormal(), target, layer, origin);
        case LBlendMode::Dissolve: return BlendRows(MVBlendDissolve{0}, target, layer, origin);
        case LBlendMode::DancingDissolve:
            // Drawn once per call, so all rows share the seed.
            return BlendRows(MVBlendDissolve{std::random_device()()}, target, layer, origin);
        case LBlendMode::Darken: return BlendRows(MVBlendDarken(), target, layer, origin);
        case LBlendMode::Multiply: return BlendRows(MVBlendMultiply(), target, layer, origin);
        case LBlendMode::Lighten: return BlendRows(MVBlendLighten(), target, layer, origin);
        case LBlendMode::Screen: return BlendRows(MVBlendScreen(), target, layer, origin);
        case LBlendMode::Overlay: return BlendRows(MVBlendOverlay(), target, layer, origin);
        case LBlendMode::StencilAlpha: return BlendRows(MVBlendStencilAlpha(), target, layer, origin);
        case LBlendMode::StencilLuma: return BlendRows(MVBlendStencilLuma(), target, layer, origin);
        case LBlendMode::SilhouetteAlpha: return BlendRows(MVBlendSilhouetteAlpha(), target, layer, origin);
        case LBlendMode::SilhouetteLuma: return BlendRows(MVBlendSilhouetteLuma(), target, layer, origin);
    }
    return LResult::Failed;
}
