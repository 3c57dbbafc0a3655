/*
 * Renders gradients and patterns into pictures that cover an area, and returns these as image
 * shapes. Both entry points take their size, frame and transformation from MakeSvgCanvas and
 * return nothing without a canvas. A gradient maps each pixel back to its own coordinates, finds
 * the position between both ends and looks up the colour in a table made beforehand. A pattern is
 * painted once into a small picture, which then fills the canvas as a brush. In products of
 * transformations, the left one applies first.
 */
#include "svg/fills.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "paint/image_painter.h"
#include "svg/painter.h"

namespace {

constexpr size_t kShades = 1024;          // of a gradient
constexpr double kMostTilePixels = 2048;  // of each side

// Needs at least one stop, and the stops in ascending order, since `next` only moves forward. It
// passes all stops that share a position, so the last of them counts from there on and the edge
// stays hard.
std::vector<uint32_t> MakeShades(const std::vector<LGradientStop>& stops) {
    std::vector<uint32_t> shades(kShades);
    size_t next = 0;
    for (size_t i = 0; i < kShades; ++i) {
        const double at = static_cast<double>(i) / (kShades - 1);
        while (next < stops.size() && stops[next].position <= at) ++next;
        // Before the first stop and after the last one, `a` and `b` are the same stop, so the
        // length is 0 and its colour continues. Between stops at 0.2 and 0.6, a position of 0.3
        // gives a share of 0.25.
        const LGradientStop &a = stops[next ? next - 1 : 0], &b = stops[std::min(next, stops.size() - 1)];
        const double length = b.position - a.position,
                     share = length > 0 ? std::clamp((at - a.position) / length, 0.0, 1.0) : 0;
        const auto mix = [&](uint8_t LGuiColorAlpha::*channel) {
            return static_cast<uint8_t>(a.color.*channel * (1 - share) + b.color.*channel * share + 0.5);
        };
        shades[i] = LGuiColorAlpha{mix(&LGuiColorAlpha::red), mix(&LGuiColorAlpha::green), mix(&LGuiColorAlpha::blue),
                                   mix(&LGuiColorAlpha::alpha)}
                        .ToArgb();
    }
    return shades;
}

// The position of a point between both ends, which may be outside of them. Nothing where a cone doesn't reach.
std::optional<double> GetPosition(const LSvgGradientField& gradient, platform::Point point) {
    const platform::Point way = gradient.to - gradient.from, p = point - gradient.from;
    const double across = gradient.toRadius - gradient.fromRadius;
    if (!gradient.radial) return (p.x * way.x + p.y * way.y) / (way.x * way.x + way.y * way.y);
    // Of all circles between both ends, the last one that goes through the point counts.
    const double a = way.x * way.x + way.y * way.y - across * across,
                 b = p.x * way.x + p.y * way.y + gradient.fromRadius * across,
                 c = p.x * p.x + p.y * p.y - gradient.fromRadius * gradient.fromRadius;
    // A circle at position t goes through the point if a * t * t - 2 * b * t + c = 0.
    double found[2];
    // The radius changes about as fast as the centre moves: the square term vanishes, and dividing
    // by `a` would fail.
    if (std::abs(a) < 1e-9 * gradient.toRadius * gradient.toRadius) {
        if (b == 0) return {};
        found[0] = found[1] = c / (2 * b);
    } else {
        const double root = b * b - a * c;
        if (root < 0) return {};
        found[0] = (b + std::sqrt(root)) / a;
        found[1] = (b - std::sqrt(root)) / a;
        // The larger position has to come first, as the loop below returns the first one whose
        // radius isn't negative. A negative `a` reverses them: radii 0 and 10 around one centre
        // give -0.5 and 0.5 at a distance of 5.
        if (found[0] < found[1]) std::swap(found[0], found[1]);
    }
    for (const double position : found) {
        if (gradient.fromRadius + position * across >= 0) return position;
    }
    return {};
}

}  // namespace

std::optional<LSvgShape> PaintSvgGradient(const LSvgGradientField& gradient, const platform::Affine& toDocument,
                                          const platform::Bounds& area, const platform::Rect& view) {
    const auto canvas = MakeSvgCanvas(area, view);
    const platform::Affine place = gradient.place * toDocument;
    // A transformation that flattens everything has no inverse, which `back` needs.
    if (!canvas || place.determinant() == 0) return {};
    LImageBuffer image(PixelBGRA32, canvas->image.GetWidth(), canvas->image.GetHeight());
    if (!image.HasPixels()) return {};
    const std::vector<uint32_t> shades = MakeShades(gradient.stops);
    const platform::Affine back = (place * canvas->place).inverse();
    for (int y = 0; y < image.GetHeight(); ++y) {
        uint32_t* pixels = image.Row<uint32_t>(y);
        for (int x = 0; x < image.GetWidth(); ++x) {
            const auto position = GetPosition(gradient, back.map({x + 0.5, y + 0.5}));
            double at = position.value_or(0);
            // Every second period runs backwards: 1.25 becomes 0.75, and -0.25 becomes 0.25.
            // Repeat keeps the fraction instead, so -0.25 becomes 0.75.
            if (gradient.spread == LSvgGradientField::Reflect) at = 1 - std::abs(1 - (at - 2 * std::floor(at / 2)));
            if (gradient.spread == LSvgGradientField::Repeat) at -= std::floor(at);
            // The clamp gives Pad its constant ends and keeps the index inside the table. Pixels
            // without a position stay transparent.
            pixels[x] = position ? shades[static_cast<size_t>(std::clamp(at, 0.0, 1.0) * (kShades - 1) + 0.5)] : 0;
        }
    }
    return MakeSvgImageShape(std::move(image), canvas->frame);
}

std::optional<LSvgShape> PaintSvgTiles(std::span<const LSvgShape> content, const LSvgTile& tile,
                                       const platform::Affine& toDocument, const platform::Bounds& area,
                                       const platform::Rect& view) {
    auto canvas = MakeSvgCanvas(area, view);
    if (!canvas) return {};
    const platform::Affine toPixels = tile.place * toDocument * canvas->place;
    // The lengths of the tile's sides in pixels, also when it is rotated or skewed.
    const double across = tile.area.w * std::hypot(toPixels.a, toPixels.b),
                 down = tile.area.h * std::hypot(toPixels.c, toPixels.d);
    // Written this way, the test also turns away NaN.
    if (!(across > 0) || !(down > 0)) return {};
    const auto count = [](double pixels) { return std::clamp(std::ceil(pixels), 1.0, kMostTilePixels); };
    const double wide = count(across), high = count(down);
    LImageBuffer once(PixelBGRA32, static_cast<int>(wide), static_cast<int>(high), LAlpha::Premultiplied);
    if (!once.HasPixels()) return {};
    once.Erase();
    // Whole pixels have to fit the tile exactly: a side of 10 units that is 25.5 pixels long gets
    // 26 pixels of 10 / 26 units each.
    const platform::Affine fromPixels = {tile.area.w / wide, 0, 0, tile.area.h / high, tile.area.x, tile.area.y};
    PaintSvgShapes(content, tile.content * fromPixels.inverse(), once);

    // At 0.25 pixels across, the picture is 1 pixel wide and gets enlarged 4 times, to a full
    // pixel on the canvas.
    LGuiBrush brush = PatternBrush(MakeImage(once));
    // Tiles that are smaller than a pixel only show their mean colour, so larger ones do.
    brush.place =
        platform::Affine{std::max(1 / across, 1.0), 0, 0, std::max(1 / down, 1.0), 0, 0} * fromPixels * toPixels;
    LImageBuffer& image = canvas->image;
    LImagePainter painter(image);
    painter->FillRect(brush, 0, 0, image.GetWidth(), image.GetHeight());
    // Has to come before the pixels are changed or moved below.
    if (!painter.Flush()) return {};
    image.Unpremultiply();
    return MakeSvgImageShape(std::move(image), canvas->frame);
}
