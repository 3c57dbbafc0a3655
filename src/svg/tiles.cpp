/*
 * Fills an area with copies of a pattern's tile by turning the painted fills and strokes of its
 * content into flat-coloured paths. The area that one of them covers within a single tile is
 * worked out first, then copied to the columns and rows that the visible part touches, or replaced
 * by one rectangle if it fills the tile. This happens in the coordinates of the tile; the finished
 * path then moves to those of the filled shape. Running out of elements drops the whole result,
 * not just the shape at hand.
 */
#include "svg/tiles.h"

#include <cmath>

#include "svg/areas.h"
#include "svg/lines.h"

namespace {

constexpr double kSlack = 1e-3;       // of a tile; shapes may reach over its edge by this much
constexpr size_t kLeastElements = 4;  // that a shape counts as, also if it lies outside of the tile

LPathBuilder MakeRectangle(const platform::Rect& r) {
    LPathBuilder path;
    path.AddRect(r.x, r.y, r.w, r.h);
    return path;
}

// If the areas can't be joined, the path stays uncut.
void CutTo(const LPathBuilder& frame, LPathBuilder& path) {
    path = JoinSvgAreas(platform::intersect, path, frame).value_or(path);
}

// What the fill or the stroke of a shape covers within one tile.
LPathBuilder MakeArea(const LSvgShape& shape, bool isStroke, const LSvgTile& tile) {
    LPathBuilder path = MakeSvgOutline(shape.geometry);
    path.winding = !shape.evenOdd;
    if (isStroke) path = MakeSvgLineArea(path, shape.line, shape.strokeWidth);
    // A stroke was widened before this, so the transformation scales its width too. The clip below
    // gets only the content's part, as it doesn't follow the shape's own transformation.
    path.Transform(shape.transformation * tile.content);
    if (shape.clip) {
        LPathBuilder clip = *shape.clip;
        clip.Transform(tile.content);
        CutTo(clip, path);
    }
    const platform::Bounds box = path.GetBounds();
    const platform::Rect& area = tile.area;
    const double slackX = area.w * kSlack, slackY = area.h * kSlack;
    if (box.left < area.x - slackX || box.top < area.y - slackY || box.right > area.right() + slackX ||
        box.bottom > area.bottom() + slackY) {
        CutTo(MakeRectangle(area), path);
    }
    return path;
}

// The path was cut to the tile before, so a rectangle of nearly its size must fill it: for a tile
// 10 wide, more than 9.99.
bool Covers(const LPathBuilder& path, const platform::Rect& area) {
    const platform::Bounds box = path.GetBounds();
    return IsSvgRectangle(path) && box.width() > area.w * (1 - kSlack) && box.height() > area.h * (1 - kSlack);
}

}  // namespace

std::vector<LSvgShape> RepeatSvgTile(const std::vector<LSvgShape>& content, const LSvgTile& tile,
                                     const platform::Bounds& seen, size_t& elementsLeft) {
    LPathBuilder frame = MakeRectangle({seen.left, seen.top, seen.width(), seen.height()});
    frame.Transform(tile.place.inverse());
    const platform::Bounds box = frame.GetBounds();
    const platform::Rect& area = tile.area;
    // The slack keeps slivers from adding columns. With tiles 10 wide from 0 and a box from 19.995
    // to 25, `left` is 2 instead of 1 and `right` is 3: one column.
    const double left = std::floor((box.left - area.x) / area.w + kSlack),
                 right = std::ceil((box.right - area.x) / area.w - kSlack),
                 top = std::floor((box.top - area.y) / area.h + kSlack),
                 bottom = std::ceil((box.bottom - area.y) / area.h - kSlack), columns = right - left,
                 rows = bottom - top;
    // Written this way, the test also catches NaN, as from 0 / 0.
    if (!(columns > 0) || !(rows > 0)) return {};

    std::vector<LSvgShape> shapes;
    for (const LSvgShape& shape : content) {
        for (const bool isStroke : {false, true}) {
            const LSvgPaint& paint = isStroke ? shape.stroke : shape.fill;
            if (!paint.kind) continue;
            if (elementsLeft < kLeastElements) return {};
            elementsLeft -= kLeastElements;
            const LPathBuilder once = MakeArea(shape, isStroke, tile);
            if (once.IsEmpty()) continue;
            LPathBuilder all;
            if (Covers(once, area)) {
                all = MakeRectangle({area.x + left * area.w, area.y + top * area.h, columns * area.w, rows * area.h});
            } else {
                // Compared as a double, since a huge count wouldn't fit into size_t. 5 elements in
                // 3 columns and 2 rows cost 30.
                const double elements = columns * rows * static_cast<double>(once.Elements().size());
                if (!(elements <= static_cast<double>(elementsLeft))) return {};
                elementsLeft -= static_cast<size_t>(elements);
                for (double row = 0; row < rows; ++row) {  // far away, `top` + 1 may be `top`
                    for (double column = 0; column < columns; ++column) {
                        LPathBuilder copy = once;
                        copy.Translate((left + column) * area.w, (top + row) * area.h);
                        all.Append(copy);
                    }
                }
            }
            all.Transform(tile.place);
            // A gradient is reduced to one of its stops: the second, whether it has 2 or 3.
            const LGuiColorAlpha color = paint.stops.empty() ? paint.color : paint.stops[paint.stops.size() / 2].color;
            shapes.push_back({.geometry = LSvgPath{std::move(all)},
                              .fill = {.kind = LSvgPaint::Solid, .color = color},
                              .evenOdd = !once.winding});
        }
    }
    return shapes;
}
