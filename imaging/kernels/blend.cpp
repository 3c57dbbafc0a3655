/*
 * Blends a layer into a target of the same size, pixel by pixel, both in premultiplied 32-bit
 * BGRA. BlendImages checks the two pictures, gives a target without pixels its store and picks the
 * operator for the mode. BlendRows then shares the rows out among threads, and BlendRow applies
 * the operator along one row. Operators are small value types passed as template arguments; the
 * mixing modes get their handling of alpha from Mixed and add just a colour formula.
 */
#include "imaging/kernels/blend.h"

#include <algorithm>
#include <cassert>
#include <random>

#include "corelib/base/vectorized.h"
#include "corelib/threads/parallel.h"
#include "imaging/core/plane.h"

namespace {

// value / 255, cut off, for products of two bytes.
constexpr uint32_t Divide(uint32_t value) { return (value + (value >> 8) + 1) >> 8; }

// The same for products of three.
constexpr uint32_t DivideLarge(uint32_t value) { return (value >> 8) + Divide((value >> 8) + (value & 255)); }

// (a * aPart + b * bPart) / 255 for each of the four channels, two at a time; the parts make up no more than 255.
constexpr uint32_t MixChannels(uint32_t a, uint32_t aPart, uint32_t b, uint32_t bPart) {
    // Two channels share a word, with 16 bits for each. The largest lane, 255 * 255 + 254 + 1 =
    // 65280, still fits, so nothing is carried into its neighbour; parts that make more than 255
    // together would break this.
    constexpr uint32_t pair = 0x00FF00FF;
    const auto divide = [&](uint32_t values) { return values + (values >> 8 & pair) + 0x00010001; };
    // The first pair is shifted down to its place. The second was taken from the high bytes, so
    // its quotients already lie where they belong and need only the mask.
    return (divide((a & pair) * aPart + (b & pair) * bPart) >> 8 & pair) |
           (divide((a >> 8 & pair) * aPart + (b >> 8 & pair) * bPart) & ~pair);
}
constexpr uint32_t ScaleChannels(uint32_t pixel, uint32_t factor) { return MixChannels(pixel, factor, 0, 0); }

// The top byte stays zero; callers put the alpha there.
template <class Channel>
uint32_t ForEachColor(Channel channel) {
    return channel(16) << 16 | channel(8) << 8 | channel(0);
}

// Divides by alpha. The small addend makes up for the rounding of the quotient; whole results are never missed.
struct Straight {
    // At alpha 0 the divisor is 1, so that a transparent pixel with zero colours gives 0 instead
    // of dividing by zero.
    explicit Straight(uint32_t color) : pixel(color), scale(255.0f / static_cast<float>(std::max(1, Alpha()))) {}

    int Alpha() const { return static_cast<int>(pixel >> 24); }
    uint32_t operator()(int shift) const {
        const auto channel = static_cast<float>(static_cast<int>(pixel >> shift & 255));
        // At alpha 128 a stored 64 gives 127.501, cut to 127. The limit catches colours larger
        // than their alpha.
        return static_cast<uint32_t>(std::min(255, static_cast<int>(channel * scale + 0.001f)));
    }

    uint32_t pixel;
    float scale;
};

// An operator makes a pixel of the target from one of the layer and the one that is there. `place` numbers the pixels.
struct MVBlendNormal {
    uint32_t operator()(uint32_t layer, uint32_t target, uint32_t) const {
        // Stored colours don't exceed their alpha, so the sum stays within a byte: 128 at alpha
        // 128 over 255 gives 128 + 127 = 255.
        return layer + ScaleChannels(target, 255 - (layer >> 24));
    }
};

// Each pixel is either the layer's colour made opaque or the target left as it is. The grain is a
// hash of the position, so equal seeds give equal patterns.
struct MVBlendDissolve {
    uint32_t operator()(uint32_t layer, uint32_t target, uint32_t place) const {
        uint32_t grain = place + seed;
        grain = (grain ^ grain >> 16) * 0x7FEB352D;
        grain = (grain ^ grain >> 15) * 0x846CA68B;
        grain = (grain >> 16) * 255 >> 16;  // 0 to 254
        const Straight straight(layer);
        const uint32_t color = 0xFF000000 | ForEachColor(straight);
        // The grain ends at 254, so alpha 255 always passes and alpha 0 never does. At alpha 128,
        // 128 of the 255 grains pass.
        return grain < layer >> 24 ? color : target;
    }

    uint32_t seed;
};

// What the mixing modes share: `Mode` says which colour the layer shows where both are seen.
template <class Mode>
struct Mixed {
    uint32_t operator()(uint32_t layer, uint32_t target, uint32_t) const {
        const uint32_t alpha = layer >> 24, targetAlpha = target >> 24;
        const Straight straightLayer(layer), straightTarget(target);
        // The colour as an opaque layer would give it; the layer's own alpha comes in with the mix
        // below.
        const uint32_t shown =
            0xFF000000 | ForEachColor([&](int shift) {
                return Mode::Mix(straightLayer(shift), straightTarget(shift), target >> shift & 255, targetAlpha);
            });
        // Over an empty pixel the layer is taken as it is, which spares it the rounding of a
        // division by its alpha and a multiplication back.
        return targetAlpha == 0 ? layer : MixChannels(shown, alpha, target, 255 - alpha);
    }
};

// `layer` and `target` are straight, `under` is the target's colour as it is stored.
struct MVBlendDarken : Mixed<MVBlendDarken> {
    static uint32_t Mix(uint32_t layer, uint32_t target, uint32_t, uint32_t alpha) {
        // The less the target covers, the higher the limit it sets: at alpha 55 a target of 100
        // counts as 300, and the layer shows unchanged.
        return std::min(layer, target + 255 - alpha);
    }
};

struct MVBlendMultiply : Mixed<MVBlendMultiply> {
    static uint32_t Mix(uint32_t layer, uint32_t, uint32_t under, uint32_t alpha) {
        // `under` is at most `alpha`, so the factor is at most 255. An opaque 128 under a layer of
        // 200 gives 25600 / 255, cut to 100.
        return Divide((under + 255 - alpha) * layer);
    }
};

struct MVBlendLighten : Mixed<MVBlendLighten> {
    static uint32_t Mix(uint32_t layer, uint32_t target, uint32_t, uint32_t alpha) {
        // Adding first and subtracting last keeps the unsigned values from falling below zero. The
        // result is the larger of the layer and `target - (255 - alpha)`.
        return std::max(layer + 255 - alpha, target) + alpha - 255;
    }
};

struct MVBlendScreen : Mixed<MVBlendScreen> {
    static uint32_t Mix(uint32_t layer, uint32_t target, uint32_t, uint32_t alpha) {
        // Multiplies the inverted colours; where the target doesn't cover, 255 stands in for its
        // inverted colour. Two opaque values of 128 give 127 * 127 / 255 = 63, inverted 192.
        return 255 - Divide(DivideLarge((alpha * (255 - target) + 255 * (255 - alpha)) * (255 - layer)));
    }
};

struct MVBlendOverlay : Mixed<MVBlendOverlay> {
    static uint32_t Mix(uint32_t layer, uint32_t target, uint32_t, uint32_t alpha) {
        // For a byte, `^ 255` is 255 minus the value, and `twice` is at most 254 in both halves. A
        // layer of 128 over an opaque 64 gives 128 * 128 / 255 = 64; over 200 it is 110 * 127 /
        // 255 = 54, inverted 201.
        const uint32_t inverted = target >= 128 ? 255 : 0;  // light: the same with all colours inverted
        const uint32_t twice = 2 * (target ^ inverted);
        return Divide(DivideLarge((alpha * twice + 255 * (255 - alpha)) * (layer ^ inverted))) ^ inverted;
    }
};

// The weights add up to 1, so the result stays within 0 to 255. Stored colours already contain
// their alpha: white at alpha 128 counts as 128.
uint32_t Luma(uint32_t pixel) {
    const auto channel = [&](int shift) { return static_cast<int>(pixel >> shift & 255); };
    return static_cast<uint32_t>(
        static_cast<int>(0.2126 * channel(16) + 0.7152 * channel(8) + 0.0722 * channel(0) + 0.5));
}

// The layer's alpha scales all four channels of the target, so the target stays premultiplied. The
// three operators below differ just in where the factor comes from.
struct MVBlendStencilAlpha {
    uint32_t operator()(uint32_t layer, uint32_t target, uint32_t) const { return ScaleChannels(target, layer >> 24); }
};
struct MVBlendStencilLuma {
    uint32_t operator()(uint32_t layer, uint32_t target, uint32_t) const { return ScaleChannels(target, Luma(layer)); }
};
struct MVBlendSilhouetteAlpha {
    uint32_t operator()(uint32_t layer, uint32_t target, uint32_t) const {
        return ScaleChannels(target, 255 - (layer >> 24));
    }
};
struct MVBlendSilhouetteLuma {
    uint32_t operator()(uint32_t layer, uint32_t target, uint32_t) const {
        return ScaleChannels(target, 255 - Luma(layer));
    }
};

template <class Operator>
L_VECTORIZED void BlendRow(Operator blend, const uint32_t* layer, uint32_t* target, uint32_t place, int count) {
    for (int x = 0; x < count; ++x) target[x] = blend(layer[x], target[x], place + static_cast<uint32_t>(x));
}

template <class Operator>
LResult BlendRows(Operator blend, LImageBuffer& target, const LImageBuffer& layer) {
    const LPlane to(target), from(layer);
    ParallelRows(to.height, [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            // Pixels are numbered through the whole picture, so the dissolve pattern doesn't
            // depend on how the rows are shared out.
            BlendRow(blend, reinterpret_cast<const uint32_t*>(from.Row(y)), reinterpret_cast<uint32_t*>(to.Row(y)),
                     static_cast<uint32_t>(y * to.width), to.width);
        }
    });
    return LResult::Done;
}

}  // namespace

LResult BlendImages(LBlendMode mode, LImageBuffer& target, const LImageBuffer& layer) {
    if (!layer.HasPixels() || layer.GetType() != PixelBGRA32 || target.GetType() != PixelBGRA32 ||
        layer.GetSize() != target.GetSize())
        return LResult::Failed;
    // The operators' sums fit their bytes only while colours don't exceed their alpha.
    assert(layer.IsPremultiplied() && target.IsPremultiplied());
    // The operators read the target too, so it needs erased pixels before the first row.
    if (!target.HasPixels()) {
        if (!target.Create(target.GetFormat())) return LResult::Failed;
        target.Erase();
    }
    switch (mode) {
        case LBlendMode::Normal: return BlendRows(MVBlendNormal(), target, layer);
        case LBlendMode::Dissolve: return BlendRows(MVBlendDissolve{0}, target, layer);
        // One new seed for the whole picture, drawn again at each call.
        case LBlendMode::DancingDissolve: return BlendRows(MVBlendDissolve{std::random_device()()}, target, layer);
        case LBlendMode::Darken: return BlendRows(MVBlendDarken(), target, layer);
        case LBlendMode::Multiply: return BlendRows(MVBlendMultiply(), target, layer);
        case LBlendMode::Lighten: return BlendRows(MVBlendLighten(), target, layer);
        case LBlendMode::Screen: return BlendRows(MVBlendScreen(), target, layer);
        case LBlendMode::Overlay: return BlendRows(MVBlendOverlay(), target, layer);
        case LBlendMode::StencilAlpha: return BlendRows(MVBlendStencilAlpha(), target, layer);
        case LBlendMode::StencilLuma: return BlendRows(MVBlendStencilLuma(), target, layer);
        case LBlendMode::SilhouetteAlpha: return BlendRows(MVBlendSilhouetteAlpha(), target, layer);
        case LBlendMode::SilhouetteLuma: return BlendRows(MVBlendSilhouetteLuma(), target, layer);
    }
    return LResult::Failed;
}
