/*
 * Calculates where windows go: the usable part of a screen, a centred place, the edge that is
 * being dragged, and a rectangle kept inside an area. Apart from the lookup of the screen these
 * are pure calculations, with y growing downwards.
 */
#include "gui/windows/placement.h"

#include <algorithm>
#include <cmath>

#include "platform/window.h"

using platform::Rect;

Rect GetScreenWorkArea(const platform::Window* window) {
    for (const platform::Screen& screen : platform::screens()) {
        if (window && screen.id == window->screenId()) return screen.visible;
    }
    // For a null window, or one whose screen isn't in the list.
    return platform::mainScreen().visible;
}

Rect CenteredOver(Rect other, Rect window, Rect area) {
    const auto place = [](double from, double length, double size, double areaFrom, double areaLength) {
        const double centred = from + std::floor((length - size) / 2);
        // The lower limit is applied last, so a window of 1200 in an area from 0 to 1000 starts at
        // 0 and sticks out at the far end.
        return std::max(areaFrom, std::min(centred, areaFrom + areaLength - size));
    };
    return {place(other.x, other.w, window.w, area.x, area.w), place(other.y, other.h, window.h, area.y, area.h),
            window.w, window.h};
}

LWindowEdge FindDraggedEdge(Rect before, Rect now) {
    // Rows: neither, the top, the bottom; columns: neither, the left, the right.
    constexpr LWindowEdge kEdges[3][3] = {{LWindowEdge::None, LWindowEdge::Left, LWindowEdge::Right},
                                          {LWindowEdge::Top, LWindowEdge::TopLeft, LWindowEdge::TopRight},
                                          {LWindowEdge::Bottom, LWindowEdge::BottomLeft, LWindowEdge::BottomRight}};
    // If the position changed along with the size, the left edge moved, otherwise the right one: x
    // from 100 to 90 with a width from 300 to 310 gives Left. A mere move gives None.
    const int across = before.w == now.w ? 0 : before.x != now.x ? 1 : 2;
    const int down = before.h == now.h ? 0 : before.y != now.y ? 1 : 2;
    return kEdges[down][across];
}

Rect KeptInside(Rect area, Rect window) {
    // Shrinks the window to the area first; otherwise the upper limit of the clamp could fall
    // below the lower one, which std::clamp doesn't allow.
    const double w = std::min(window.w, area.w), h = std::min(window.h, area.h);
    return {std::clamp(window.x, area.x, area.right() - w), std::clamp(window.y, area.y, area.bottom() - h), w, h};
}
