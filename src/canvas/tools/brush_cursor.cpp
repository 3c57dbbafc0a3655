/*
 * Draws a black ring of the given width, with a thin white line on thicker ones, as a cursor whose
 * hot spot is its centre; a cross replaces it if the ring is too wide or has no bitmap.
 */
#include "canvas/tools/brush_cursor.h"

#include <algorithm>
#include <cmath>

#include "paint/image_painter.h"

constexpr double kGreatestWidth = 256;  // the largest cursor that desktops support

platform::Cursor MakeBrushCursor(double width, double scale) {
    width = std::ceil(std::max(width, 2.0));
    const double black = std::clamp(width / 6, 1.0, 3.0);
    const auto pixels = static_cast<int>(std::ceil(width * scale));
    if (!(width <= kGreatestWidth)) return platform::Cursor::Cross;
    LImageBuffer picture(PixelBGRA32, pixels, pixels, LAlpha::Premultiplied);
    if (!picture.HasPixels()) return platform::Cursor::Cross;
    picture.Erase();
    LImagePainter painter(picture);
    painter->SetPixelExact(true);
    painter->Scale(scale, scale);
    // A stroke lies half on each side of its path. At width 12, black is 2 and the path runs from
    // 1 to 11, so the ring fills 0 to 12.
    const double inner = width - black;
    painter->StrokeEllipse(SolidBrush({0, 0, 0, 255}), nullptr, black / 2, black / 2, inner, inner, black);
    // On a black ring only 1 wide, the white line would cover it completely.
    if (black > 1) {
        painter->StrokeEllipse(SolidBrush({255, 255, 255, 255}), nullptr, black / 2, black / 2, inner, inner, 1);
    }
    painter.Flush();
    return {MakeImage(picture, scale), {width / 2, width / 2}};
}
