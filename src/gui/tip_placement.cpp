#include "gui/tip_placement.h"

#include <cmath>

using platform::Point;
using platform::Rect;
using platform::Size;

namespace {

struct Side {
    double across, down;
};
constexpr Side kSides[] = {{0, 0}, {0.5, 0}, {1, 0}, {0, 1}, {0.5, 1}, {1, 1}};

// The arrow needs room on those sides of the frame that touch the point.
LTipPlace Placed(Point point, Size box, double arrow, Side side) {
    const auto edge = [=](double part) { return part == 0.5 ? 0 : arrow; };
    const Size frame{box.w + edge(side.across), box.h + edge(side.down)};
    const Point at{std::round(point.x - side.across * frame.w), std::round(point.y - side.down * frame.h)};
    return {{at.x, at.y, frame.w, frame.h},
            {at.x + (side.across == 0 ? arrow : 0), at.y + (side.down == 0 ? arrow : 0), box.w, box.h},
            side.across,
            side.down};
}

bool Fits(const LTipPlace& place, Rect screen) {
    const Rect& frame = place.frame;
    return frame.x >= screen.x && frame.y >= screen.y && frame.right() <= screen.right() &&
           frame.bottom() <= screen.bottom();
}

}  // namespace

LTipPlace PlaceTipAtPoint(Point point, Size box, double arrow, Rect screen, const LTipPlace* before) {
    if (before) {
        const LTipPlace same = Placed(point, box, arrow, {before->across, before->down});
        if (Fits(same, screen)) return same;
    }
    for (const Side side : kSides) {
        const LTipPlace place = Placed(point, box, arrow, side);
        if (Fits(place, screen)) return place;
    }
    return Placed(point, box, arrow, kSides[0]);
}

LTipPlace PlaceTipAtControl(Rect control, Size box, double arrow, Rect screen) {
    const double middleX = control.x + control.w / 2, middleY = control.y + control.h / 2;
    const LTipPlace places[] = {
        Placed({middleX, control.bottom()}, box, arrow, {0.5, 0}),
        Placed({middleX, control.y}, box, arrow, {0.5, 1}),
        Placed({control.x, middleY}, box, arrow, {1, 0.5}),
        Placed({control.right(), middleY}, box, arrow, {0, 0.5}),
    };
    for (const LTipPlace& place : places) {
        if (Fits(place, screen)) return place;
    }
    return PlaceTipAtPoint({middleX, middleY}, box, arrow, screen);
}
