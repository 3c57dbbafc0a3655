#include "model/values/gradient_brush.h"

#include <algorithm>
#include <cmath>

std::optional<LGuiBrush> CreateGradientBrush(const MVGradient& gradient, const MVRectangle& area, uint8_t alpha) {
    if (gradient.stops.empty()) return std::nullopt;
    const auto place = [&](double x, double y) {
        return platform::Point{area.left + x * area.width(), area.top + y * area.height()};
    };
    std::vector<LGradientStop> stops;
    stops.reserve(gradient.stops.size());
    for (const MVGradientStopColor& stop : gradient.stops) {
        LGuiColorAlpha color = stop.ToGuiColor();
        color.alpha = static_cast<uint8_t>((color.alpha * alpha + 127) / 255);
        stops.push_back({color, stop.position});
    }
    const platform::Point from = place(gradient.fromX, gradient.fromY);
    if (gradient.type == 0) return LinearGradientBrush(from, place(gradient.toX, gradient.toY), stops);

    if (gradient.sideX != 0 || gradient.sideY != 0) {
        for (LGradientStop& stop : stops) stop.position = 1 - stop.position;
        std::ranges::reverse(stops);  // keeps the order of stops at the same position
        const platform::Point way = place(gradient.toX, gradient.toY) - from;
        LGuiBrush brush = RadialGradientBrush({}, 1, 1, stops);
        brush.place = {way.x, way.y, gradient.sideX * area.width(), gradient.sideY * area.height(), from.x, from.y};
        return brush;
    }
    // The brush extends from the centre to the farthest corner, and its positions count from the outside. The gradient
    // ends at its second point.
    const double toCorner = std::hypot(0.5 + std::abs(gradient.fromX - 0.5), 0.5 + std::abs(gradient.fromY - 0.5));
    const double length = std::hypot(gradient.toX - gradient.fromX, gradient.toY - gradient.fromY) / toCorner;
    for (LGradientStop& stop : stops) stop.position = 1 - stop.position * length;
    std::ranges::reverse(stops);  // keeps the order of stops at the same position
    return RadialGradientBrush(from, area.width() * toCorner, area.height() * toCorner, stops);
}
