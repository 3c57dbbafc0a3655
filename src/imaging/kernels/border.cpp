/*
 * Paints over the edges of images, either fully outside a shape or gradually with the distance
 * from a centre. Each effect works out its geometry once and passes ChangePixels a function that
 * changes a run of pixels in one row, given the place of the first. The gradual ones compare
 * squared distances, which needs no roots: 0 is the inner edge of the transition and 1 the outer
 * one.
 */
#include "imaging/kernels/border.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "corelib/base/vectorized.h"
#include "imaging/core/pixels.h"
#include "imaging/kernels/rows.h"

namespace {

constexpr int64_t Square(int64_t value) { return value * value; }

// The area that a border leaves visible. All shapes are convex.
struct Inside {
    Inside(LBorderShape kind, int width, int height, int border)
        : shape(kind), x0(border), y0(border), x1(width - border - 1), y1(height - border - 1) {
        // An image of 200 x 100 with a border of 20 leaves the pixels 20 to 179 and 20 to 79, so
        // `size` is 159 and `corner` is 20. In small areas half of a side limits the radius, so
        // that round corners don't overlap.
        size = std::max(x1 - x0, y1 - y0);
        corner = std::max(0, std::min({border, (x1 - x0) / 2, (y1 - y0) / 2}));
    }

    bool Contains(int x, int y) const {
        const int dx = std::abs(x - (x0 + x1) / 2), dy = std::abs(y - (y0 + y1) / 2);
        // Comes before the test of the bounds: the radius is half of the longer side, so the
        // circle may pass the shorter ones.
        if (shape == LBorderShape::Circle) return Square(size / 2) >= Square(dx) + Square(dy);
        if (x < x0 || x > x1 || y < y0 || y > y1) return false;
        // Both distances are scaled to the longer side; an area one pixel wide or high passes
        // first, to avoid dividing by zero. With sides of 159 and 59, a pixel 40 across and 14
        // down gives 40 + 37, within 79, while 15 down gives 80 and is painted.
        if (shape == LBorderShape::Diamond)
            return x0 == x1 || y0 == y1 || size * dx / (x1 - x0) + size * dy / (y1 - y0) <= size / 2;
        if (shape != LBorderShape::RoundedRectangle) return true;
        // How far the pixel lies beyond the centre of the nearest round corner. The radius only
        // counts where both are positive.
        const int toX = std::max(x0 + corner - x, x - (x1 - corner)),
                  toY = std::max(y0 + corner - y, y - (y1 - corner));
        return toX <= 0 || toY <= 0 || Square(toX) + Square(toY) < Square(corner);
    }

    LBorderShape shape;
    int x0, y0, x1, y1;  // the first and the last pixels of the area
    int size, corner;    // the longer side; the radius of round corners
};

// Covers pixels by their distance from the centre: from 0 to 1 the colour gets denser.
L_VECTORIZED void DarkenRow(uint32_t* pixels, int count, float x, float aspect, float fromSquare, float part,
                            float density, uint32_t color) {
    for (int i = 0; i < count; ++i) {
        const auto dx = static_cast<float>(static_cast<int>((x + static_cast<float>(i)) / aspect));
        const float distance = (fromSquare + dx * dx) * part;
        const auto over = static_cast<uint32_t>(static_cast<int>(std::clamp(distance * density, 0.0f, 255.0f)));
        // From the outer edge on the colour is full, whatever the strength. Within the inner edge
        // `distance` is negative and `over` is 0, so pixels keep their values.
        const uint32_t pixel = pixels[i], share = distance >= 1 ? 255 : over;
        uint32_t mixed = 0;
        for (int shift = 0; shift < 32; shift += 8)
            mixed |= ((color >> shift & 255) * share + (pixel >> shift & 255) * (255 - share)) / 255 << shift;
        pixels[i] = mixed;
    }
}

// The same for a spotlight. It only covers transparent pixels where its colour is opaque.
L_VECTORIZED void CoverRow(uint32_t* pixels, int count, float x, float scale, float fromSquare, float part,
                           float density, float opacity, uint32_t color) {
    for (int i = 0; i < count; ++i) {
        const auto dx = std::trunc((x + static_cast<float>(i)) * scale);
        const float distance = (fromSquare + dx * dx) * part;
        const auto over = static_cast<uint32_t>(static_cast<int>(std::clamp(distance * density, 0.0f, 255.0f)));
        const uint32_t pixel = pixels[i];
        uint32_t mixed = pixel & 0xFF000000;
        for (int shift = 0; shift < 24; shift += 8) {
            const uint32_t old = pixel >> shift & 255,
                           covered = ((color >> shift & 255) * over + old * (255 - over)) / 255;
            const float between = static_cast<float>(static_cast<int>(old)) * (1 - opacity) +
                                  static_cast<float>(static_cast<int>(covered)) * opacity;
            // The small addition keeps a sum such as 99.9999 from being cut to 99.
            mixed |= static_cast<uint32_t>(static_cast<int>(between + 0.001f)) << shift;
        }
        pixels[i] = distance >= 1 && opacity >= 1 ? color : distance > 0 ? mixed : pixel;
    }
}

}  // namespace

LResult LBorderMask::Apply(LTaskContext& task, LImageBuffer& image) const {
    const double part = std::clamp(width, 0.0, 0.5);
    const int border = std::min(static_cast<int>(image.GetHeight() * part), static_cast<int>(image.GetWidth() * part));
    const Inside inside(shape, image.GetWidth(), image.GetHeight(), border);
    const uint32_t paint = MakeArgb(255, color.red, color.green, color.blue);
    return ChangePixels(task, image, [&](uint32_t* pixels, int count, int x, int y) {
        // Works inwards from both ends. As the shapes are convex, the visible pixels of a row are
        // one stretch, so those between its ends needn't be tested.
        int first = 0, last = count;
        while (first < last && !inside.Contains(x + first, y)) pixels[first++] = paint;
        while (first < last && !inside.Contains(x + last - 1, y)) pixels[--last] = paint;
    });
}

LResult VignetteImage(LTaskContext& task, LImageBuffer& image, const LVignetteSettings& settings) {
    const int width = image.GetWidth(), height = image.GetHeight();
    const int middleX = width / 2, middleY = height / 2;
    const int inner = static_cast<int>((0.5 - std::clamp(settings.size, 0.0, 0.5)) * height);
    // With a height of 1080 and a size of 0.25, the colour sets in at 270 pixels and is full at
    // 864. Keeping `outer` above `inner` also avoids dividing by zero.
    const int outer = std::max(static_cast<int>(0.8 * height), inner + 1);  // flat images get a hard edge
    const auto part = 1 / static_cast<float>(Square(outer) - Square(inner));
    const auto aspect = static_cast<float>(width) / static_cast<float>(height);
    const uint32_t color = MakeArgb(255, settings.color.red, settings.color.green, settings.color.blue);
    return ChangePixels(task, image, [&](uint32_t* pixels, int count, int x, int y) {
        const auto fromSquare = static_cast<float>(Square(y - middleY) - Square(inner));
        DarkenRow(pixels, count, static_cast<float>(x - middleX), aspect, fromSquare, part,
                  static_cast<float>(255 * settings.strength), color);
    });
}

LResult LSpotlight::Apply(LTaskContext& task, LImageBuffer& image) const {
    // Written so that an opacity that is NaN counts as invisible too.
    if (!(opacity > 0)) return image.HasPixels() ? LResult::Done : LResult::Failed;
    const int width = image.GetWidth(), height = image.GetHeight();
    // On 1920 x 1080 with a radius of 50, the transition reaches from 378 to 540 pixels.
    const double outer = radius / 100 * std::min(width, height), inner = 0.7 * outer;
    const double innerSquare = std::trunc(inner * inner), ring = std::trunc(outer * outer) - innerSquare;
    const auto part = static_cast<float>(1 / std::max(ring, 0.001));  // tiny spotlights get a hard edge
    const double middleX = std::trunc(width / 2.0 + width * x / 100),
                 middleY = std::trunc(height / 2.0 + height * y / 100);
    const uint32_t paint = MakeArgb(255, color.red, color.green, color.blue);
    return ChangePixels(task, image, [&](uint32_t* pixels, int count, int left, int row) {
        // Stretches distances instead of shrinking the circle: with `high` at 50, a row 100 pixels
        // away counts as 200, so the light is half as high.
        const double dy = std::trunc((row - middleY) * 100 / high);
        CoverRow(pixels, count, static_cast<float>(left - middleX), static_cast<float>(100 / wide),
                 static_cast<float>(dy * dy - innerSquare), part, static_cast<float>(255 * strength),
                 static_cast<float>(opacity), paint);
    });
}
