/*
 * Rotates images in one of two ways. Quarter turns go to CropTurnImage, which moves whole pixels
 * and accepts more types. For other angles, each target pixel is traced back to a position in the
 * source, where the four nearest pixels are mixed in premultiplied form. Both ways build a new
 * image and move it to the target at the end, so a failed or cancelled rotation leaves the target
 * unchanged.
 */
#include "imaging/ops/rotate.h"

#include <cmath>

#include "imaging/core/plane.h"
#include "imaging/kernels/rows.h"
#include "imaging/ops/crop_turn.h"
#include "imaging/ops/premultiplied.h"

namespace {

// Positions have 16 fraction bits.
constexpr int64_t kOne = 1 << 16;

uint32_t PixelAt(const LPlane& plane, int64_t x, int64_t y) {
    if (x < 0 || y < 0 || x >= plane.width || y >= plane.height) return 0;
    return reinterpret_cast<const uint32_t*>(plane.Row(static_cast<int>(y)))[x];
}

// The shift rounds down for negative positions too: x = -0.5 gives column -1 and a share of
// 128/256 for column 0. Pixels outside count as transparent, which smooths the edges of the
// rotated image.
uint32_t Sample(const LPlane& plane, int64_t x, int64_t y) {
    const int64_t column = x >> 16, row = y >> 16;
    const uint32_t right = x >> 8 & 255, down = y >> 8 & 255;
    const auto mixedRow = [&](int64_t at) {
        return MixPremultiplied(PixelAt(plane, column, at), PixelAt(plane, column + 1, at), right);
    };
    return MixPremultiplied(mixedRow(row), mixedRow(row + 1), down);
}

}  // namespace

bool RotateImage(const LImageBuffer& source, LImageBuffer& target, double turns) {
    LPlainTaskContext task;
    return RotateImageWithTask(task, source, target, turns) == LResult::Done;
}

LResult RotateImageWithTask(LTaskContext& task, const LImageBuffer& source, LImageBuffer& target, double turns) {
    // Leaves 0 to 1 of a turn, so -0.25 becomes 0.75, or 270 degrees. A value just below 1 can
    // round up to 1 as a float; the remainder by 360 below turns that into angle 0.
    const auto fraction = static_cast<float>(turns - std::floor(turns));
    if (task.ShouldStop()) return LResult::Cancelled;
    if (!source.HasPixels()) return LResult::Failed;
    if (std::fmod(fraction, 0.25f) == 0) {
        const int angle = static_cast<int>(fraction * 360) % 360;
        const auto [width, height] = source.GetSize();
        const LRectangle whole = angle % 180 == 0 ? LRectangle{0, 0, width, height} : LRectangle{0, 0, height, width};
        LImageBuffer turned;
        const LResult result = CropTurnImage(turned, source, whole, angle);
        if (result == LResult::Done) target = std::move(turned);
        return result;
    }
    if (source.GetType() != PixelBGRA32) return LResult::Failed;
    LImageBuffer copy;
    const LImageBuffer* const from = WithPremultipliedColors(source, copy);
    if (!from) return LResult::NoMemory;

    const double angle = fraction * 360 * 0.01745329251, cosine = std::cos(angle), sine = std::sin(angle);
    const double width = source.GetWidth(), height = source.GetHeight();
    LImageFormat format = source.GetFormat();
    // The box around the rotated corners: 100 x 50 at 30 degrees needs 86.6 + 25 by 50 + 43.3
    // pixels, rounded up to 112 x 94.
    format.SetSize({static_cast<int>(std::ceil(std::abs(width * cosine) + std::abs(height * sine))),
                    static_cast<int>(std::ceil(std::abs(width * sine) + std::abs(height * cosine)))});
    LImageBuffer turned(format);
    if (!turned.HasPixels()) return LResult::NoMemory;

    const LPlane fromPlane(*from), toPlane(turned);
    // One pixel to the right in the target is this step in the source, by the inverse rotation.
    // Each row computes its start anew, so the rounding error of the steps grows only within a
    // row.
    const auto stepX = static_cast<int64_t>(cosine * kOne), stepY = static_cast<int64_t>(-sine * kOne);
    const LResult result = ForRows(task, toPlane.height, [&](LRowBand& rows) {
        for (int y; rows.Next(y);) {
            // The source position for the first pixel of the row.
            const double dx = 0.5 - toPlane.width / 2.0, dy = y + 0.5 - toPlane.height / 2.0;
            auto fromX = static_cast<int64_t>((cosine * dx + sine * dy + width / 2 - 0.5) * kOne);
            auto fromY = static_cast<int64_t>((-sine * dx + cosine * dy + height / 2 - 0.5) * kOne);
            auto* const row = reinterpret_cast<uint32_t*>(toPlane.Row(y));
            for (int x = 0; x < toPlane.width; ++x, fromX += stepX, fromY += stepY)
                row[x] = Sample(fromPlane, fromX, fromY);
        }
    });
    if (result != LResult::Done) return result;
    // Needed for opaque sources too, since mixing with the outside makes their edges partly
    // transparent.
    AdoptAlpha(turned, LAlpha::Premultiplied);
    target = std::move(turned);
    return result;
}
