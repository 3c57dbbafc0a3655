/*
 * Turns the path of a mask into a grey image whose brightness tells how much of the object shows.
 * The path is filled on black, a stroke along its outline then widens or narrows the area, and a
 * blur softens the edge. The painter must be flushed before the blur reads the pixels.
 */
#include <algorithm>
#include <cassert>
#include <cmath>

#include "corelib/threads/parallel.h"
#include "imaging/kernels/box_blur.h"
#include "model/mask.h"
#include "model/time_math.h"
#include "paint/image_painter.h"

namespace {

constexpr double kFullScale = 2048.0 / 100;  // pixels for each percent of feather and expansion, at a pixel scale of 1

// Blurs one channel, since the image is grey. False if stopped or out of memory.
bool BlurMaskImage(LTaskContext& task, LImageBuffer& image, double sigma) {
    LImageBuffer grey(PixelIndex8, image.GetWidth(), image.GetHeight());
    if (!grey.HasPixels()) return false;
    const auto forEachPixel = [&](auto action) {
        ParallelRows(image.GetHeight(), [&](int first, int last) {
            for (int y = first; y < last; ++y)
                for (int x = 0; x < image.GetWidth(); ++x) action(image.Row<uint32_t>(y)[x], grey.Row(y)[x]);
        });
    };
    // The cast keeps the lowest byte, which equals the other two colours of a grey pixel.
    forEachPixel([](uint32_t pixel, uint8_t& value) { value = static_cast<uint8_t>(pixel); });
    if (BoxBlur(task, grey, sigma) != LResult::Done) return false;
    // Repeats the value in three bytes at full alpha: 0x80 becomes 0xFF808080.
    forEachPixel([](uint32_t& pixel, uint8_t value) { pixel = 0xFF000000 | 0x010101u * value; });
    return true;
}

}  // namespace

double MVMask::GetGrowth(double time, double pixelScale) const {
    // Doubled, since half of a stroke lies on each side of the outline. An expansion of 10 at a
    // pixel scale of 0.5 gives 204.8, which moves the edge by 102.4 pixels.
    return 2 * GetExpansion().GetValueAtTime(time) * kFullScale * pixelScale;
}

bool MVMask::Render(LTaskContext& task, LImageBuffer& image, const MVMatrix& matrix, double time,
                    double pixelScale) const {
    assert(image.GetType() == PixelBGRA32);
    image.Fill(0xFF000000);
    LImagePainter painter(image);
    if (!painter.IsValid()) return false;
    const auto level =
        static_cast<uint8_t>(std::clamp<int64_t>(RoundToInteger(GetOpacity().GetValueAtTime(time) * 255), 0, 255));
    const LGuiColorAlpha black(0, 0, 0), grey(level, level, level);
    LPathBuilder path = GetVertexPath().BuildPathAtTime(time);
    path.Transform(matrix);

    painter->FillPath(SolidBrush(grey), path);
    const double growth = GetGrowth(time, pixelScale);
    if (!IsNearZero(growth)) {
        const LLineStyle round = {.cap = LLineStyle::Round, .join = LLineStyle::RoundJoin};
        path.Close();  // the filled area is always closed
        // Must follow the fill: a black stroke takes its inner half away from the filled area. The
        // path is in pixels by now, so `matrix` doesn't scale the width.
        painter->StrokePath(SolidBrush(growth > 0 ? grey : black), &round, path, std::abs(growth));
    }
    if (task.ShouldStop() || !painter.Flush()) return false;
    const double feather = GetFeather().GetValueAtTime(time);
    return !(feather > 0) || BlurMaskImage(task, image, feather * kFullScale * pixelScale);
}
