#include "platform/raster/short_lines.h"

#include <cstring>

#include "corelib/base/vectorized.h"

namespace platform {

namespace {

constexpr int kAtOnce = 8, kUnitBits = Strip::kUnitBits, kUnit = Strip::kUnit;

typedef int32_t Ints __attribute__((vector_size(32)));
typedef float Floats __attribute__((vector_size(32)));

[[gnu::always_inline]] inline Ints load(const int32_t* from) {
    Ints values;
    std::memcpy(&values, from, sizeof values);
    return values;
}

[[gnu::always_inline]] inline Floats slopeOf(const Ints& rise, const Ints& way) {
    return __builtin_convertvector(rise, Floats) / __builtin_convertvector(way, Floats);
}

// Computes way * slope, rounded to the nearest whole number.
[[gnu::always_inline]] inline Ints risen(const Ints& way, const Floats& slope) {
    // Numbers halfway between two others are rounded up: for short lines, errors are smaller than this.
    constexpr float kError = 0.0002f;
    constexpr float kRounder = 3 << 22;       // so large that the sum has no bits left for a fraction
    constexpr int kRounderBits = 0x4B400000;  // how kRounder is stored
    return reinterpret_cast<Ints>(__builtin_convertvector(way, Floats) * slope + kError + kRounder) - kRounderBits;
}

// Returns the largest of the eight numbers.
[[gnu::always_inline]] inline int largest(Ints values) {
    for (const Ints& order :
         {Ints{4, 5, 6, 7, 0, 1, 2, 3}, Ints{2, 3, 0, 1, 6, 7, 4, 5}, Ints{1, 0, 3, 2, 5, 4, 7, 6}}) {
        const Ints others = ShuffleVector(values, order);
        values = values > others ? values : others;
    }
    return values[0];
}

// Follows eight lines at once from pixel to pixel. A line goes from top to bottom, and from left to right in each row,
// so that it has the same steps in both directions, except for their signs. `isWhole` is the strip's.
template <bool isWhole>
[[gnu::always_inline]] inline void addLines(const ShortLines& lines, const Strip& to) {
    const Strip strip = to;  // a copy, so that the compiler knows that it doesn't change
    const int left = strip.area.left * kUnit, top = strip.area.top * kUnit, rows = strip.area.Height(),
              columns = strip.area.Width();
    const Ints none = {};
    for (int i = 0; i < lines.count; i += kAtOnce) {
        const Ints fromX = load(lines.fromX + i) - left, fromY = load(lines.fromY + i) - top,
                   toX = load(lines.toX + i) - left, toY = load(lines.toY + i) - top;
        const Ints rises = fromY > toY;
        const Ints topY = rises ? toY : fromY, bottomY = rises ? fromY : toY;
        Ints topX = rises ? toX : fromX, bottomX = rises ? fromX : toX, isSeen = topY < bottomY;
        if (!isWhole) {
            isSeen &= (bottomY > 0) & (topY < rows * kUnit) & ((topX < columns * kUnit) | (bottomX < columns * kUnit));
            const Ints isBefore = (topX & bottomX) < 0;  // such a line counts as an upright one
            topX = isBefore ? none - 1 : topX;
            bottomX = isBefore ? none - 1 : bottomX;
        }
        const Floats slope = slopeOf(bottomX - topX, bottomY - topY);
        const Ints across = (bottomX >> kUnitBits) - (topX >> kUnitBits),
                   down = ((bottomY - 1) >> kUnitBits) - (topY >> kUnitBits);
        const int pixels = largest(isSeen ? down + (across < 0 ? -across : across) + 1 : none);

        // The part of a line in the current row starts at startX, startY. It is finished from its left end to x, y.
        Ints startX = topX, startY = topY, isNewRow = none - 1, x = none, y = none;
        for (int k = 0; k < pixels; ++k) {
            const Ints nextRow = (startY & -kUnit) + kUnit, endY = nextRow < bottomY ? nextRow : bottomY,
                       endX = endY == bottomY ? bottomX : topX + risen(endY - topY, slope);
            const Ints isBack = endX < startX;
            const Ints leftX = isBack ? endX : startX, leftY = isBack ? endY : startY, rightX = isBack ? startX : endX,
                       rightY = isBack ? startY : endY;
            x = isNewRow ? leftX : x;
            y = isNewRow ? leftY : y;
            const Ints pixel = x & -kUnit, side = pixel + kUnit;
            isNewRow = side >= rightX;
            const Ints nextX = isNewRow ? rightX : side,
                       nextY = isNewRow ? rightY : leftY + risen(side - leftX, slopeOf(rightY - leftY, rightX - leftX));

            const Ints isNegative = isBack ^ rises;
            Ints height = ((nextY - y) ^ isNegative) - isNegative, row = (endY - 1) >> kUnitBits,
                 column = x >> kUnitBits;
            if (!isWhole) {
                const Ints isOutside = (row < 0) | (row >= rows) | (column >= columns);
                height = isOutside ? none : height;
                row = row < rows ? row : none + (rows - 1);
                column = column < columns ? column : none + columns;
            }
            // Twice the area on the left of the edge, which isn't covered. The step of the next pixel makes up for it.
            Ints beside = height * (x - pixel + nextX - pixel);
            if (!isWhole) {
                beside = column < 0 ? none : beside;
                column = column < 0 ? none : column;
            }
            row = row < 0 ? none : row;  // lines without a height may lie on the upper side
            const Ints at = row * strip.width + column, own = height * (2 * kUnit) - beside;
            uint32_t places[kAtOnce], owns[kAtOnce], nexts[kAtOnce];
            std::memcpy(places, &at, sizeof at);
            std::memcpy(owns, &own, sizeof own);
            std::memcpy(nexts, &beside, sizeof beside);
#pragma GCC unroll 8
            for (int line = 0; line < kAtOnce; ++line) strip.add(places[line], owns[line], nexts[line]);

            x = nextX;
            y = nextY;
            startX = isNewRow ? endX : startX;
            startY = isNewRow ? endY : startY;
        }
    }
}

// Eight lines fit half of a wide vector, but newer processors need fewer instructions for them, too.
L_WIDE_VECTORS void addWide(const ShortLines& lines, const Strip& strip) {
    strip.isWhole ? addLines<true>(lines, strip) : addLines<false>(lines, strip);
}
L_VECTORIZED void addNarrow(const ShortLines& lines, const Strip& strip) {
    strip.isWhole ? addLines<true>(lines, strip) : addLines<false>(lines, strip);
}

}  // namespace

void ShortLines::addTo(const Strip& strip) {
    for (int i = count; i % kAtOnce != 0; ++i) {  // lines without a length, up to the next multiple
        fromX[i] = toX[i] = toX[count - 1];
        fromY[i] = toY[i] = toY[count - 1];
    }
    HasWideVectors() ? addWide(*this, strip) : addNarrow(*this, strip);
    count = 0;
}

}  // namespace platform
