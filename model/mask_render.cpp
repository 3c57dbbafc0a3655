/*
 * Draws a mask as a grey picture and applies such pictures to the alpha of an image. Render fills
 * the path with the opacity as its grey level, moves the edge by stroking it, and softens the
 * result with three box blurs that come close to a Gaussian one. ApplyMaskToAlpha then multiplies
 * the grey into the image. Both return false when the task is stopped, and Render also when
 * painting fails.
 */
#include <algorithm>
#include <cassert>
#include <cmath>

#include "corelib/base/vectorized.h"
#include "corelib/threads/parallel.h"
#include "model/mask.h"
#include "model/time_math.h"
#include "paint/image_painter.h"

namespace {

// The largest sum is 32001 * 65535 = 2097185535, just within a signed 32-bit integer.
constexpr int kMostRadius = 16000;  // larger than pictures; the sums of a box fit 32 bits

constexpr double kFullScale = 2048.0 / 100;  // pixels for each percent of feather and expansion, at a pixel scale of 1

// Rows of one channel, with 16 bits, so that three blurs in a row leave no steps.
L_VECTORIZED void readGrey(const uint32_t* pixels, uint16_t* to, int count) {
    // One channel is enough, since the picture is grey. The factor 257 spreads 0 to 255 evenly
    // over 0 to 65535.
    for (int i = 0; i < count; ++i) to[i] = static_cast<uint16_t>((pixels[i] & 255) * 257);
}
L_VECTORIZED void writeGrey(const uint16_t* from, uint32_t* pixels, int count) {
    // Undoes the factor 257 exactly: without a blur between them, reading and writing give the
    // same byte back.
    for (int i = 0; i < count; ++i) pixels[i] = 0xFF000000 | 0x010101 * ((from[i] + 128u) * 255 >> 16);
}
L_VECTORIZED void averageAndMove(int32_t* sums, float part, const uint16_t* entering, const uint16_t* leaving,
                                 uint16_t* to, int count) {
    for (int i = 0; i < count; ++i) {
        // The average has to be written before the sum moves on, as the sum still belongs to the
        // current row.
        to[i] = static_cast<uint16_t>(static_cast<int32_t>(static_cast<float>(sums[i]) * part + 0.5f));
        sums[i] += entering[i] - leaving[i];
    }
}

class GreyPlane {
public:
    // A blur reads its source beyond the pixel being written, so source and target must be two
    // planes of equal size.
    GreyPlane(int width, int height)
        : width_(width), height_(height), values_(static_cast<size_t>(width) * static_cast<size_t>(height)) {}
    uint16_t* Row(int y) { return values_.data() + static_cast<size_t>(y) * static_cast<size_t>(width_); }

    // Averages over a box; what would lie outside is like the edge.
    void BlurRows(GreyPlane& to, int radius) {
        ParallelRows(height_, [&](int first, int last) {
            for (int y = first; y < last; ++y) blurRow(Row(y), to.Row(y), radius);
        });
    }
    // Threads share the columns here. Each takes a strip and goes down it row by row, with one
    // running sum for each column.
    void BlurColumns(GreyPlane& to, int radius) {
        ParallelRows(
            width_, [&](int first, int last) { blurColumns(to, first, last, radius); }, 64);
    }

private:
    // One over the number of values in the box. Radius 0 gives 1, which leaves the values as they
    // are.
    static float partOf(int radius) { return 1 / (2 * static_cast<float>(radius) + 1); }

    void blurRow(const uint16_t* from, uint16_t* to, int radius) const {
        const float part = partOf(radius);
        const auto at = [&](int x) { return int32_t{from[std::clamp(x, 0, width_ - 1)]}; };
        int32_t sum = 0;
        for (int x = -radius; x <= radius; ++x) sum += at(x);
        // The sum is moved along rather than added up anew, so the work for each pixel doesn't
        // grow with the radius. With radius 1, the row 10, 20, 40 starts at 10 + 10 + 20 = 40;
        // adding 40 and taking away 10 gives 70 for the middle.
        for (int x = 0; x < width_; ++x) {
            to[x] = static_cast<uint16_t>(static_cast<float>(sum) * part + 0.5f);
            sum += at(x + radius + 1) - at(x - radius);
        }
    }

    void blurColumns(GreyPlane& to, int first, int last, int radius) {
        std::vector<int32_t> sums(static_cast<size_t>(last - first));
        const auto row = [&](int y) { return Row(std::clamp(y, 0, height_ - 1)) + first; };
        // Fills the sums for row 0, with the rows above the picture taken as copies of the first.
        for (int y = -radius; y <= radius; ++y) {
            const uint16_t* values = row(y);
            for (size_t i = 0; i < sums.size(); ++i) sums[i] += values[i];
        }
        for (int y = 0; y < height_; ++y) {
            averageAndMove(sums.data(), partOf(radius), row(y + radius + 1), row(y - radius), to.Row(y) + first,
                           last - first);
        }
    }

    int width_, height_;
    std::vector<uint16_t> values_;
};

// False when stopped.
bool blurMask(LTaskContext& task, LImageBuffer& image, double sigma) {
    const int width = image.GetWidth(), height = image.GetHeight();
    GreyPlane grey(width, height), blurred(width, height);
    const auto forEachRow = [&](auto action) {
        ParallelRows(height, [&](int first, int last) {
            for (int y = first; y < last; ++y) action(y);
        });
    };
    forEachRow([&](int y) { readGrey(image.Row<uint32_t>(y), grey.Row(y), width); });
    // Each round goes from `grey` to `blurred` and back, so `grey` holds the result whenever a
    // round ends. Stopping here leaves the image as it was drawn, without any blur.
    for (const int size : BoxSizesForGauss(sigma)) {
        if (task.ShouldStop()) return false;
        // The sizes are odd, so half of one, cut off, is its radius: 5 gives 2 on either side of
        // the centre.
        const int radius = std::min(size / 2, kMostRadius);
        grey.BlurRows(blurred, radius);
        blurred.BlurColumns(grey, radius);
    }
    forEachRow([&](int y) { writeGrey(grey.Row(y), image.Row<uint32_t>(y), width); });
    return !task.ShouldStop();
}

}  // namespace

// The variances of successive boxes add up, so three odd widths are chosen whose squares sum to
// about 12 * sigma * sigma + 3. For sigma 2.2 the smaller width is 3 and the formula gives 0.87,
// rounded to one small box: 3, 5, 5. Sigma 0 gives 1, 1, 1, which changes nothing.
std::array<int, 3> BoxSizesForGauss(double sigma) {
    const double spread = 12 * sigma * sigma;
    int small = static_cast<int>(std::sqrt(spread / 3 + 1));
    if (small % 2 == 0) --small;
    const double w = small;
    const int64_t smallOnes = RoundToInteger((spread - 3 * w * w - 12 * w - 9) / (-4 * w - 4));
    std::array<int, 3> sizes;
    for (int i = 0; i < 3; ++i) sizes[static_cast<size_t>(i)] = i < smallOnes ? small : small + 2;
    return sizes;
}

bool MVMask::Render(LTaskContext& task, LImageBuffer& image, const MVMatrix& matrix, double time,
                    double pixelScale) const {
    assert(image.GetType() == PixelBGRA32);
    image.Fill(0xFF000000);
    LImagePainter painter(image);
    if (!painter.IsValid()) return false;
    // Opacity 1 is full white; values outside 0 to 1 are clamped, as the cast to a byte would wrap
    // them.
    const auto level =
        static_cast<uint8_t>(std::clamp<int64_t>(RoundToInteger(GetOpacity().GetValueAtTime(time) * 255), 0, 255));
    const LGuiColorAlpha black(0, 0, 0), grey(level, level, level);
    LPathBuilder path = GetVertexPath().BuildPathAtTime(time);
    path.Transform(matrix.ToAffine());

    painter->FillPath(SolidBrush(grey), path);
    const double expansion = GetExpansion().GetValueAtTime(time);
    if (!IsNearZero(expansion)) {
        const LLineStyle round = {.cap = LLineStyle::Round, .join = LLineStyle::RoundJoin};
        // Half of a stroke lies on each side of the path, hence the 2. An expansion of 1 at pixel
        // scale 1 moves the edge by 20.48 pixels with a stroke 40.96 wide. Grey adds that rim to
        // the shape, black takes it away.
        const double width = 2 * std::abs(expansion) * kFullScale * pixelScale;
        painter->StrokePath(SolidBrush(expansion > 0 ? grey : black), &round, path, width);
    }
    // The drawing must be finished before the blur reads the pixels.
    if (task.ShouldStop() || !painter.Flush()) return false;
    const double feather = GetFeather().GetValueAtTime(time);
    return !(feather > 0) || blurMask(task, image, feather * kFullScale * pixelScale);
}

bool ApplyMaskToAlpha(LTaskContext& task, LImageBuffer& image, const LImageBuffer& mask) {
    assert(image.GetType() == PixelBGRA32 && mask.GetType() == PixelBGRA32 && image.GetSize() == mask.GetSize());
    assert(!image.IsPremultiplied());
    if (task.ShouldStop()) return false;
    ParallelRows(image.GetHeight(), [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            uint32_t* pixels = image.Row<uint32_t>(y);
            const uint32_t* shown = mask.Row<uint32_t>(y);
            for (int x = 0; x < image.GetWidth(); ++x) {
                // The largest product, 255 to the third power, fits 32 bits. Alpha 200 under an
                // opaque grey of 128 gives 100. Colours stay as they are, which is right only
                // because they are straight; further masks multiply in the same way.
                const uint32_t alpha = (pixels[x] >> 24) * (shown[x] >> 24) * (shown[x] >> 16 & 255) / 65025;
                pixels[x] = alpha << 24 | (pixels[x] & 0xFFFFFF);
            }
        }
    });
    return true;
}
