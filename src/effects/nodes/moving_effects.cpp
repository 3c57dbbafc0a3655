// Effects that move the pixels of an image.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "effects/nodes/image_effects.h"
#include "imaging/core/plane.h"
#include "imaging/kernels/remap.h"
#include "imaging/kernels/rows.h"
#include "imaging/ops/mirror.h"

namespace {

constexpr double kTurn = 2 * std::numbers::pi;

// Gives the frame an image of its own size whose pixels come from elsewhere.
LResult Remap(const LEffectFrame& frame, LSampling sampling, const LPlaceRow& place) {
    // The image is both source and target, so RemapImage() has to cope with that. Its failure is
    // reported as a lack of memory.
    return RemapImage(frame.image, frame.image, sampling, place) ? LResult::Done : LResult::NoMemory;
}

// How far the water moves an image across and down, as parts of its size. Both values start at 0, and then swing with
// periods of 6 and 8 seconds.
struct RipplePhase {
    // Times are in milliseconds. x climbs to 100 / 9000 in 3 seconds, then swings in straight
    // lines between that and its negative: at 6000 it is -100 / 9000, at 9000 it is back. y climbs
    // to 100 / 9000 in 2 seconds, falls to -100 / 9000 at 4000, and from then on swings up to 200
    // / 9000, which it reaches at each multiple of 8000. The branches meet at their limits, so
    // nothing jumps.
    explicit RipplePhase(double time) {
        constexpr double kFull = 9000;
        const double sixth = std::fmod(time, 6000), eighth = std::fmod(time, 8000);
        if (time <= 3000) {
            x = time / 30 / kFull;
        } else {
            x = (sixth <= 3000 ? sixth / 15 - 100 : 300 - sixth / 15) / kFull;
        }
        if (time <= 2000) {
            y = time / 20 / kFull;
        } else if (eighth <= 2000) {
            y = (200 - eighth / 20) / kFull;
        } else {
            y = (eighth <= 4000 ? 300 - eighth / 10 : eighth * 3 / 40 - 400) / kFull;
        }
    }
    double x, y;
};

// Returns the shift of each pixel along a side: four waves, in whole pixels.
std::vector<float> RippleShifts(int length, double amplitude) {
    std::vector<float> shifts(static_cast<size_t>(length));
    for (int i = 0; i < length; ++i)
        shifts[i] = static_cast<float>(std::round(std::sin((i + 0.5) / (length / 4.0) * kTurn) * amplitude * length));
    return shifts;
}

}  // namespace

LResult RippleEffect(const LEffectFrame& frame) {
    if (!frame.IsOn("enabled")) return LResult::Done;
    // Times before the start count as 0, where the water is still.
    const RipplePhase phase(std::max(0.0, static_cast<double>(frame.time)));
    // An intensity of 50 leaves the swing as it is, and 100 doubles it.
    const double strength = frame.Value("intensity") / 50;
    const int width = frame.image.GetWidth(), height = frame.image.GetHeight();
    const std::vector<float> across = RippleShifts(width, phase.x * strength),
                             down = RippleShifts(height, phase.y * strength);
    // The shift across depends only on the column and the shift down only on the row, so two lists
    // are enough for the whole image. The shifts are whole pixels, so Nearest loses nothing.
    // Clamping repeats the edge pixels where the water would reach beyond them.
    return Remap(frame, LSampling::Nearest, [&](int y, float* toX, float* toY) {
        const float row = std::clamp(static_cast<float>(y) + down[y], 0.0f, static_cast<float>(height - 1));
        for (int x = 0; x < width; ++x) {
            toX[x] = std::clamp(static_cast<float>(x) + across[x], 0.0f, static_cast<float>(width - 1));
            toY[x] = row;
        }
    });
}

LResult WavesEffect(const LEffectFrame& frame) {
    if (!frame.IsOn("enabled")) return LResult::Done;
    const int width = frame.image.GetWidth(), height = frame.image.GetHeight();
    // At a speed of 1, a wave takes 5 seconds for a full turn. Only the fraction of the turns is
    // kept: speed 2 at 4000 ms gives 1.6 turns, and so a phase of 0.6 turns. This keeps the angle
    // small for late times, too.
    const double turns = frame.Value("speed") * static_cast<double>(frame.time) / 5000;
    const double phase = kTurn * (turns - std::floor(turns));
    // Fractions of a wave are cut off, so a whole number of waves fits into the width: 2.7 counts
    // as 2. The amplitude is a percentage of the same side.
    const double waves = std::trunc(frame.Value("horizontalwavecount")) * kTurn / width,
                 amplitude = frame.Part("horizontalwaveamplitude") * width;
    std::vector<float> down(static_cast<size_t>(width));
    for (int x = 0; x < width; ++x) down[x] = static_cast<float>(amplitude * std::cos(waves * x + phase));

    const double rowWaves = std::trunc(frame.Value("verticalwavecount")) * kTurn / height,
                 rowAmplitude = frame.Part("verticalwaveamplitude") * height;
    // Positions less than a pixel beyond the edge belong to the last pixel.
    const auto within = [](float at, int length) {
        const auto last = static_cast<float>(length - 1);
        return at > last && at < last + 1 ? last : at;
    };
    return Remap(frame, LSampling::Bilinear, [&](int y, float* toX, float* toY) {
        const auto across = static_cast<float>(rowAmplitude * std::sin(rowWaves * y + phase));
        for (int x = 0; x < width; ++x) {
            toX[x] = within(static_cast<float>(x) + across, width);
            toY[x] = within(static_cast<float>(y) + down[x], height);
        }
    });
}

// Shows one half of the image twice.
LResult MirrorEffect(const LEffectFrame& frame) {
    if (!frame.IsOn("enabled")) return LResult::Done;
    enum Direction { LeftToRight, RightToLeft, TopToBottom, BottomToTop };
    const int direction = frame.Setting("mirrordirection");
    // An unknown direction means that there is no image, rather than an unmirrored one.
    if (direction < LeftToRight || direction > BottomToTop) return LResult::Failed;

    const LPlane plane(frame.image);
    // Rounded up, so that the middle column of an odd width belongs to the left half: 3 of 5.
    const int width = plane.width, height = plane.height, half = (width + 1) / 2;
    // Treats each pixel as one 32-bit value, so the image must have four bytes per pixel.
    const auto row = [&](int y) { return reinterpret_cast<uint32_t*>(plane.Row(y)); };
    // Top and bottom need only half of the rows, since each one handles its counterpart as well.
    // No two rows of the loop write to the same place, and the middle row of an odd height stays
    // as it is.
    return ForRows(frame.task, direction >= TopToBottom ? height / 2 : height, [&](LRowBand& rows) {
        for (int y; rows.Next(y);) {
            uint32_t* const pixels = row(y);
            switch (direction) {
                // Columns 0 1 2 3 4 become 0 1 2 2 1, and 0 1 2 3 become 0 1 1 0.
                case LeftToRight: std::reverse_copy(pixels + 2 * half - width, pixels + half, pixels + half); break;
                case RightToLeft:
                    // Columns 0 1 2 3 4 become 4 3 3 4 from the second one on, and the first one
                    // is cleared below.
                    std::reverse_copy(pixels + half, pixels + width, pixels + 2 * half - width);
                    if (half * 2 > width) pixels[0] = 0;  // an odd column has no counterpart
                    break;
                case TopToBottom: std::copy_n(pixels, width, row(height - 1 - y)); break;
                default: std::copy_n(row(height - 1 - y), width, pixels);
            }
        }
    });
}

LResult FlipEffect(const LEffectFrame& frame) {
    // The two switches are independent. If both are off, the mode is None.
    const bool across = frame.IsOn("horzflip"), down = frame.IsOn("vertflip");
    const LMirror mode = across ? (down ? LMirror::Both : LMirror::Horizontal)
                         : down ? LMirror::Vertical
                                : LMirror::None;
    return MirrorInPlaceByMode(mode, frame.image);
}

LResult FishEyeEffect(const LEffectFrame& frame) {
    // The lens takes the opposite sign of the strength and the inverse of the scale: a scale of 2
    // becomes 0.5. The range of the scale must therefore leave out 0.
    const LLensDistortion lens = {static_cast<float>(-frame.Value("strength")),
                                  static_cast<float>(1 / frame.Value("scale"))};
    return lens.Apply(frame.image, frame.image) ? LResult::Done : LResult::Failed;
}

LResult View360Effect(const LEffectFrame& frame) {
    if (!frame.params.IsActive()) return LResult::Done;  // an effect that is on at any time is always on
    // Both directions are rounded to whole numbers, so a slow turn between two keys moves in
    // steps.
    const LPanoramaView view = {static_cast<int>(std::lround(frame.Value("horizontal"))),
                                static_cast<int>(std::lround(frame.Value("vertical")))};
    return MapPanoramaView(frame.image, frame.image, view) ? LResult::Done : LResult::Failed;
}
