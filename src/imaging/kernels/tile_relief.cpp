/*
 * Draws one tile as a relief, repeats it over the image in staggered rows and colours each copy
 * with the mean of the pixels it covers. Tile computes light and part for each of its pixels once;
 * Grid, which only refers to that Tile, knows where the copies lie. RenderTileRelief first gets
 * all mean colours from premultiplied pixels, then paints line by line into a new image. Tile,
 * Grid and colours are finished before the lines are painted, and are only read from then on.
 */
#include "imaging/kernels/tile_relief.h"

#include <algorithm>
#include <cassert>
#include <climits>
#include <cmath>
#include <mutex>
#include <numbers>
#include <vector>

#include "corelib/base/geometry.h"
#include "corelib/base/vectorized.h"
#include "corelib/threads/parallel.h"
#include "imaging/core/pixels.h"
#include "imaging/kernels/rows.h"
#include "imaging/ops/premultiplied.h"

namespace {

constexpr int kMostSide = 8192;  // of a tile

struct Point {
    double x, y;
};

// Corners in order.
using Outline = std::vector<Point>;

// Finds the nearest point on each edge by projecting `p` onto it and limiting the result to the
// edge's two ends. Squares are compared, so one root at the end is enough.
double DistanceTo(const Outline& outline, Point p) {
    double nearest = HUGE_VAL;
    for (size_t i = 0; i < outline.size(); ++i) {
        const Point a = outline[i], b = outline[(i + 1) % outline.size()];
        const double dx = b.x - a.x, dy = b.y - a.y, square = dx * dx + dy * dy;
        // An edge without length, as in a collapsed brick, counts as its first corner.
        const double at = square > 0 ? std::clamp(((p.x - a.x) * dx + (p.y - a.y) * dy) / square, 0.0, 1.0) : 0;
        const double awayX = a.x + at * dx - p.x, awayY = a.y + at * dy - p.y;
        nearest = std::min(nearest, awayX * awayX + awayY * awayY);
    }
    return std::sqrt(nearest);
}

// Needs a convex outline whose corners run clockwise on the screen, as Hexagon() and Brick() make
// them. Points on an edge are inside.
bool IsInside(const Outline& outline, Point p) {  // the point lies on the same side of all edges
    for (size_t i = 0; i < outline.size(); ++i) {
        const Point a = outline[i], b = outline[(i + 1) % outline.size()];
        if ((b.x - a.x) * (p.y - a.y) - (b.y - a.y) * (p.x - a.x) < 0) return false;
    }
    return true;
}

// The light on a pixel of a tile, and the part that it belongs to.
struct Relief {
    enum Part : uint8_t { None, Edge, Face };
    uint8_t light;
    Part part;
};

class Tile {
public:
    Tile(const LTileRelief& tiles, int frameHeight) {
        const double size = frameHeight / tiles.count;
        // Written as a negation so that NaN is refused as well. The width then stays 0, which
        // RenderTileRelief takes as a failure.
        if (!(size <= kMostSide)) return;
        const int unit = static_cast<int>(std::lround(size));
        const bool hexagons = tiles.layout == LTileLayout::Hexagons;
        // The lower limits keep the steps above zero, since Grid divides by them.
        columnStep = std::max(hexagons ? std::round(unit * std::numbers::sqrt3) : 2 * size, 6.0);
        rowStep = std::max(hexagons ? 2 * unit : size, 3.0);
        width = RoundUp(columnStep);
        height = RoundUp(rowStep);
        edge = static_cast<int>(std::lround(std::clamp(tiles.relief, 0.0, 0.5) * height));
        // Lets the points of one row reach between those of the next. For a size of 20 and relief
        // 0.1, height is 40, edge 4 and the face's radius 16, so rows are 40 - 8 = 32 apart. The
        // height must be taken from the step before this.
        if (hexagons) rowStep -= std::round((height / 2.0 - edge) * 0.5);
        // Comes last, because the outlines and the shading use width, height and edge.
        Shade(hexagons ? Hexagon() : Brick());
    }

    const Relief& At(int x, int y) const { return pixels_[static_cast<size_t>(y) * width + x]; }

    int width = 0, height = 0, edge = 0;
    double columnStep = 0, rowStep = 0;  // distances between tiles

private:
    // The small allowance keeps a rounding error just above a whole number from adding a pixel.
    static int RoundUp(double length) { return static_cast<int>(std::ceil(length - 1e-6)); }

    Outline Hexagon() const {
        const double radius = std::round(height / 2.0 - edge);
        Outline outline;
        for (int i = 0; i < 6; ++i) {
            // Starting at 30 degrees puts one corner at the top and one at the bottom.
            const double angle = std::numbers::pi * (30 + 60 * i) / 180;
            outline.push_back({width / 2.0 + radius * std::cos(angle), height / 2.0 + radius * std::sin(angle)});
        }
        return outline;
    }
    Outline Brick() const {
        // Coordinates are those of pixels, hence the - 1. With height 10 and edge 5 the bottom
        // would be 4, above the top at 5, so it is limited and the face becomes a line.
        const double left = edge, right = width - edge - 1, bottom = std::max(edge, height - edge - 1);
        return {{left, left}, {right, left}, {right, bottom}, {left, bottom}};
    }

    // Works in three passes: heights, then the range of all slopes, then light scaled to that
    // range. Each pass needs the whole result of the one before, as slopes read neighbouring rows.
    void Shade(const Outline& outline);

    std::vector<Relief> pixels_;
};

// Computes the light from the upper left on a flat face with a round slope around it.
void Tile::Shade(const Outline& outline) {
    std::vector<uint8_t> heights(static_cast<size_t>(width) * height);
    pixels_.resize(heights.size());
    ParallelRows(height, [&](int first, int last) {
        for (int y = first; y < last; ++y)
            for (int x = 0; x < width; ++x) {
                const size_t at = static_cast<size_t>(y) * width + x;
                const Point p = {x + 0.0, y + 0.0};
                const bool isFace = IsInside(outline, p);
                // 0 at the face and 1 at the outer end of the slope. The divisor is at least 1 for
                // tiles without an edge.
                const double down = isFace ? 0 : std::min(1.0, DistanceTo(outline, p) / std::max(edge, 1));
                // Follows a quarter circle that drops steeply beside the face and runs out flat:
                // half way down, the height is 255 - 0.866 * 255, cut to 34.
                heights[at] = static_cast<uint8_t>(255 - std::sqrt(1 - (1 - down) * (1 - down)) * 255);
                pixels_[at].part = isFace ? Relief::Face : heights[at] > 0 ? Relief::Edge : Relief::None;
            }
    });

    // The slope towards the lower right.
    const auto slopeAt = [&](int x, int y) {
        // The weights add up to 0, so level ground has no slope. Ground that rises to the lower
        // right faces the light and gets a positive one.
        constexpr int kLight[3][3] = {{-4, -2, 1}, {-2, 0, 2}, {-1, 2, 4}};  // doubled
        // Neighbours beyond the border repeat the border pixel.
        const int columns[] = {std::max(x - 1, 0), x, std::min(x + 1, width - 1)};
        int sum = 0;
        for (int i = 0; i < 3; ++i) {
            const uint8_t* const row = &heights[static_cast<size_t>(std::clamp(y + i - 1, 0, height - 1)) * width];
            for (int j = 0; j < 3; ++j) sum += kLight[i][j] * row[columns[j]];
        }
        // Takes back the doubling and rounds halves away from zero: 3 becomes 2, and -3 becomes
        // -2.
        return (sum + (sum < 0 ? -1 : 1)) / 2;
    };
    std::mutex lock;
    int least = INT_MAX, most = INT_MIN;
    ParallelRows(height, [&](int first, int last) {
        // Each band finds its own extremes, so the lock is taken once per band and not for each
        // pixel.
        int low = INT_MAX, high = INT_MIN;
        for (int y = first; y < last; ++y)
            for (int x = 0; x < width; ++x) {
                const int slope = slopeAt(x, y);
                low = std::min(low, slope);
                high = std::max(high, slope);
            }
        const std::lock_guard guard(lock);
        least = std::min(least, low);
        most = std::max(most, high);
    });
    constexpr int kPlainLight = 128;  // keeps colours unchanged
    // Also avoids a division by zero, and stops a rounding difference of 1 from being stretched to
    // full contrast.
    const bool isFlat = most - least <= 1;
    ParallelRows(height, [&](int first, int last) {
        for (int y = first; y < last; ++y)
            for (int x = 0; x < width; ++x) {
                const int light = isFlat ? kPlainLight : 255 * (slopeAt(x, y) - least) / (most - least);
                pixels_[static_cast<size_t>(y) * width + x].light = static_cast<uint8_t>(light);
            }
    });
}

// Rows of tiles that cover the image. Every second row is shifted by half a tile.
struct Grid {
    // `rows` and `columns` are computed from `tile`, `top` and `left`, so those members must stay
    // declared before them. The vertical period is two rows, since only every second row has the
    // same shift.
    Grid(const Tile& oneTile, LSize frame, LPoint origin)
        : tile(oneTile),
          left(LastBefore(origin.x, tile.columnStep)),
          top(LastBefore(origin.y, 2 * tile.rowStep)),
          rows(static_cast<int>((frame.height - top) / tile.rowStep) + 2),
          columns(static_cast<int>((frame.width - left) / tile.columnStep) + 2) {}

    // The last position up to 0 that is whole periods away from the start.
    static double LastBefore(double start, double period) {
        // The inner remainder may have either sign; subtracting a period makes it negative. For
        // period 30, 50 gives 20 - 30 = -10, and -50 gives -20 - 30 = -50, then -20.
        return std::fmod(std::fmod(start, period) - period, period);
    }
    // Halves go up for negative places too; std::round would move them away from zero and change
    // distances around 0.
    static int ToPixel(double place) { return static_cast<int>(std::floor(place + 0.5)); }

    LPoint PlaceOf(int row, int column) const {
        // Row 1 starts at `top` and isn't shifted, so it has the phase of the origin. Row 0 lies
        // above it, half a tile to the left.
        return {ToPixel(left + (column - (row % 2 == 0 ? 0.5 : 0)) * tile.columnStep),
                ToPixel(top + (row - 1) * tile.rowStep)};
    }
    // All rows that may have tiles at `y`.
    int FirstRowAt(int y) const { return std::max(0, static_cast<int>((y - top - tile.height) / tile.rowStep)); }
    // The range may hold a row too many, which allows for rounded places; PaintTiles checks each
    // row again.
    int LastRowAt(int y) const { return std::min(rows - 1, static_cast<int>((y - top) / tile.rowStep) + 2); }

    const Tile& tile;
    double left, top;
    int rows, columns;
};

// The mean colour in a rectangle, weighted by alpha. Black if everything is transparent.
L_VECTORIZED uint32_t MeanColor(const LImageBuffer& premultiplied, const LRectangle& area) {
    uint64_t blue = 0, green = 0, red = 0, alpha = 0;
    for (int y = area.top; y < area.bottom; ++y) {
        const auto* const pixels = premultiplied.Row<uint32_t>(y);
        uint32_t b = 0, g = 0, r = 0, a = 0;  // large enough for a row
        for (int x = area.left; x < area.right; ++x) {
            b += pixels[x] & 255;
            g += pixels[x] >> 8 & 255;
            r += pixels[x] >> 16 & 255;
            a += pixels[x] >> 24;
        }
        blue += b, green += g, red += r, alpha += a;
    }
    // Premultiplied sums divided by the sum of alpha give a straight colour: red 128 at alpha 128
    // beside opaque black gives 128 * 255 / 383 = 85.
    const auto mean = [&](uint64_t sum) { return static_cast<uint32_t>(sum * 255 / std::max<uint64_t>(1, alpha)); };
    return MakeArgb(0, mean(red), mean(green), mean(blue));
}

constexpr uint32_t kGrey = 0x808080;  // for joints, and for edges before light is applied

// Light above 128 makes colours brighter, below 128 darker.
inline uint32_t Lit(uint32_t light, uint32_t color) {
    const auto channel = [&](int shift) {
        // Bright channels are computed inverted, so neither half can leave 0 to 255. With light
        // 192, 100 becomes 192 * 100 >> 7 = 150, and 200 becomes 255 - (63 * 55 >> 7) = 228.
        const uint32_t c = color >> shift & 255, turn = c < 128 ? 0 : 255;
        return (((light ^ turn) * (c ^ turn) >> 7) ^ turn) << shift;
    };
    return channel(16) | channel(8) | channel(0);
}

// One row of a tile. Alpha stays.
L_VECTORIZED void PaintRow(const Relief* relief, uint32_t color, uint32_t* pixels, int count) {
    for (int i = 0; i < count; ++i) {
        const uint32_t lit = Lit(relief[i].light, relief[i].part == Relief::Face ? color : kGrey);
        // Pixels of no part must keep what is there, because the rectangles of neighbouring
        // hexagon rows overlap.
        pixels[i] = relief[i].part == Relief::None ? pixels[i] : (pixels[i] & 0xFF000000) | lit;
    }
}

// The colours of all tiles, row after row.
std::vector<uint32_t> MeanColors(const LImageBuffer& premultiplied, const Grid& grid) {
    const LRectangle frame = {0, 0, premultiplied.GetWidth(), premultiplied.GetHeight()};
    std::vector<uint32_t> means(static_cast<size_t>(grid.rows) * grid.columns);
    const auto compute = [&](int first, int last) {
        for (int i = first * grid.columns; i < last * grid.columns; ++i) {
            const LPoint place = grid.PlaceOf(i / grid.columns, i % grid.columns);
            // The whole rectangle of the tile counts, with its edges and corners, not just the
            // face.
            const LRectangle area = LRectangle{0, 0, grid.tile.width, grid.tile.height}.Moved(place.x, place.y);
            means[i] = MeanColor(premultiplied, area.Intersected(frame));
        }
    };
    ParallelRows(grid.rows, compute, 1);
    return means;
}

// Paints what all tiles show on line `y` of the image.
void PaintTiles(const Grid& grid, std::span<const uint32_t> colors, int y, uint32_t* pixels, int width) {
    for (int row = grid.FirstRowAt(y); row <= grid.LastRowAt(y); ++row) {
        for (int column = 0; column < grid.columns; ++column) {
            const LPoint place = grid.PlaceOf(row, column);
            // All tiles of a row have the same height and place in y, so the first miss rules out
            // the rest.
            if (y < place.y || y >= place.y + grid.tile.height) break;
            const int left = std::max(0, place.x), right = std::min(width, place.x + grid.tile.width);
            if (left >= right) continue;
            const uint32_t color = colors[static_cast<size_t>(row) * grid.columns + column];
            PaintRow(&grid.tile.At(left - place.x, y - place.y), color, pixels + left, right - left);
        }
    }
}

}  // namespace

LResult RenderTileRelief(LTaskContext& task, LImageBuffer& image, const LTileRelief& tiles) {
    // The negation refuses a count of NaN, too.
    if (!ToColors(image) || !(tiles.count > 0)) return LResult::Failed;
    // Painting puts plain mean colours beside the old alpha, which is only right for straight
    // pixels.
    assert(!image.IsPremultiplied());
    const Tile tile(tiles, image.GetHeight());
    if (tile.width == 0) return LResult::Failed;

    LImageBuffer copy;
    const LImageBuffer* const colors = WithPremultipliedColors(image, copy);
    LImageBuffer made(image.GetFormat());  // the image stays unchanged if this is cancelled
    if (!colors || !made.HasPixels()) return LResult::NoMemory;
    const Grid grid(tile, image.GetSize(), tiles.origin);
    const std::vector<uint32_t> means = MeanColors(*colors, grid);
    const int width = image.GetWidth();
    const LResult result = ForRows(task, image.GetHeight(), [&](LRowBand& rows) {
        for (int y; rows.Next(y);) {
            const uint32_t* const from = image.Row<uint32_t>(y);
            uint32_t* const pixels = made.Row<uint32_t>(y);
            // Fills the line with joints and the old alpha first; the tiles then paint over it and
            // keep that alpha.
            for (int x = 0; x < width; ++x) pixels[x] = (from[x] & 0xFF000000) | kGrey;
            PaintTiles(grid, means, y, pixels, width);
        }
    });
    if (result == LResult::Done) image = std::move(made);
    return result;
}
