/*
 * Works out where the screens are and copies pixels from them. The list of screens is read from
 * the platform anew instead of being kept. An index counts from 1, with 0 for the joint rectangle,
 * so it is one more than the position in the list. A screenshot comes from a single screen, the
 * one that FindScreenOf picks.
 */
#include "gui/windows/screens.h"

#include <algorithm>

#include "imaging/core/pixel_view.h"
#include "imaging/ops/scale.h"
#include "platform/view.h"
#include "platform/window.h"

using platform::Rect;
using platform::Screen;

namespace {

Rect Union(const Rect& a, const Rect& b) {
    const double x = std::min(a.x, b.x), y = std::min(a.y, b.y);
    return {x, y, std::max(a.right(), b.right()) - x, std::max(a.bottom(), b.bottom()) - y};
}

double CommonArea(const Rect& a, const Rect& b) {
    // Either length is negative when the rectangles are apart. Without the limit to 0 below, -10
    // by -5 would count as an area of 50.
    const double width = std::min(a.right(), b.right()) - std::max(a.x, b.x);
    const double height = std::min(a.bottom(), b.bottom()) - std::max(a.y, b.y);
    return std::max(0.0, width) * std::max(0.0, height);
}

}  // namespace

int GetScreenCount() { return static_cast<int>(platform::screens().size()); }

Rect GetScreenRect(int index) { return GetScreenRect(platform::screens(), index); }

Rect GetScreenRect(const std::vector<Screen>& screens, int index) {
    if (index < 0 || index > std::ssize(screens) || screens.empty()) return {};
    if (index > 0) return screens[static_cast<size_t>(index) - 1].frame;
    Rect all = screens.front().frame;
    for (const Screen& screen : screens) {
        if (!screen.mirror) all = Union(all, screen.frame);
    }
    return all;
}

platform::Size GetScreenSize(int index) {
    const Rect screen = GetScreenRect(index);
    return {screen.w, screen.h};
}

Rect GetViewWindowScreenRect(const platform::View* view) {
    const platform::Window* const window = view ? view->window() : nullptr;
    return window ? GetScreenRect(window->screenId() + 1) : platform::mainScreen().frame;
}

// On a tie the earlier screen wins. The result points into `screens`, so the caller must keep that
// list alive.
const Screen* FindScreenOf(const std::vector<Screen>& screens, Rect area) {
    const auto shown = [&](const Screen& screen) { return CommonArea(screen.frame, area); };
    const auto best = std::ranges::max_element(screens, {}, shown);
    return best != screens.end() && shown(*best) > 0 ? &*best : nullptr;
}

bool CaptureScreenRect(LImageBuffer& image, Rect area) {
    const std::vector<Screen> screens = platform::screens();
    const Screen* const screen = FindScreenOf(screens, area);
    if (!screen) return false;
    // The capture takes positions relative to the screen: x = 2000 on a screen that starts at 1920
    // becomes 80.
    const platform::Image captured =
        platform::captureScreen(screen->id, {area.x - screen->frame.x, area.y - screen->frame.y, area.w, area.h});
    if (!captured) return false;
    const LImageBuffer shown = WrapPixels(captured.pixels(screen->scale));
    if (!image.HasPixels()) return image.CopyFrom(shown);
    if (image.GetSize() == shown.GetSize()) return image.ConvertFrom(shown);
    LImageBuffer scaled;
    return ScaleTo(shown, scaled, image.GetSize(), false) && image.ConvertFrom(scaled);
}
