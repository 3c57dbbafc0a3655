/*
 * Collects lines in one path and strokes them together. Flush empties the path, so the batch can
 * be filled again, and leaves antialiasing switched on.
 */
#include "paint/line_batch.h"

#include <utility>

void LLineBatch::Add(int x1, int y1, int x2, int y2) {
    path_.moveTo({x1 + 0.5, y1 + 0.5});
    path_.lineTo({x2 + 0.5, y2 + 0.5});
}

void LLineBatch::Flush(LPaintContext& context) {
    if (path_.empty()) return;
    context.SetAntialias(false);
    context.Native().stroke(std::exchange(path_, {}), {.cap = platform::Stroke::SquareCap}, SolidBrush(color_));
    context.SetAntialias(true);
}
