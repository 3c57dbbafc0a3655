/*
 * Paints a bar of up to eight parts and reacts to the mouse over them. The contents of the parts
 * and their right edges are stored separately, so a part can be filled before SetParts makes it
 * visible. GetPartArea turns the edges into areas, and painting, repainting of single parts and
 * HitTest all rely on it. Mouse moves go through HitTest to SetHovered, which keeps the highlight
 * and the tool tip up to date.
 */
#include "controls/toolbar/status_bar.h"

#include <algorithm>
#include <cmath>

#include "gui/paint/pictures.h"
#include "gui/windows/window.h"
#include "platform/look.h"

using platform::Rect;
namespace look = platform::look;

namespace {

constexpr double kMargin = 10;  // before each part's text
constexpr double kPictureSize = 16, kPictureGap = 6;
constexpr double kFontSize = 12;

}  // namespace

void LStatusBar::Create(LWindow& window) { Attach(window, kBottomBar); }

void LStatusBar::SetParts(std::vector<double> rightEdges) {
    rightEdges_ = std::move(rightEdges);
    // Further edges are dropped, because parts_ has no entries for them.
    rightEdges_.resize(std::min<size_t>(rightEdges_.size(), kMaximumParts));
    Invalidate();
}

template <class Change>
void LStatusBar::ChangePart(int part, Change change) {
    // Numbers outside of the array are ignored, which covers all the setters that go through here.
    if (part < 0 || part >= kMaximumParts) return;
    change(parts_[static_cast<size_t>(part)]);
    Invalidate(GetPartArea(part));
}

void LStatusBar::SetPartText(int part, const std::string& text) {
    ChangePart(part, [&](Part& changed) {
        // An equal text keeps the old LTextLine and with it the finished layout.
        if (changed.text.GetText() != text) changed.text = LTextLine(text, LGuiFont::System(kFontSize));
    });
}

void LStatusBar::SetPartPicture(int part, int picture) {
    ChangePart(part, [=](Part& changed) { changed.picture = picture; });
}

void LStatusBar::SetPartToolTip(int part, const std::string& text) {
    ChangePart(part, [&](Part& changed) { changed.toolTip = text; });
}

void LStatusBar::SetPartCommand(int part, int command) {
    ChangePart(part, [=](Part& changed) { changed.command = command; });
}

Rect LStatusBar::GetPartArea(int part) const {
    if (part >= std::ssize(rightEdges_)) return {};
    double left = 0, right = 0;
    for (int i = 0; i <= part; ++i) {
        const double edge = rightEdges_[static_cast<size_t>(i)];
        // Each part begins where the one before ends. For edges 200, 350 and -1 in a bar 300 wide,
        // the parts are 0 to 200, 200 to 300, and an empty one at 300. An edge smaller than its
        // predecessor also gives an empty part, not a negative width.
        left = std::exchange(right, std::max(right, edge < 0 ? GetWidth() : std::min(edge, GetWidth())));
    }
    return {left, 0, right - left, GetHeight()};
}

void LStatusBar::Paint(LPaintContext& context) {
    platform::Painter& painter = context.Native();
    painter.fill({0, 0, GetWidth(), GetHeight()}, platform::Brush::solid(look::kWindow));
    painter.fill({0, 0, GetWidth(), 1}, platform::Brush::solid(look::kOutline));
    for (int i = 0; i < kMaximumParts; ++i) {
        Rect area = GetPartArea(i);
        const Part& part = parts_[static_cast<size_t>(i)];
        if (part.command) {
            const Rect plate{area.x + 2, 4, area.w - 4, area.h - 7};
            look::drawPlate(painter, plate, look::Plate::Flat, {.hovered = hovered_ == i});
        }
        // Leaves out the line along the top, which is 1 high, and the margin before the text.
        area = {area.x + kMargin, 1, area.w - kMargin, area.h - 1};
        // A part too narrow for the whole picture shows none, and its text then keeps the full
        // width.
        if (part.picture && area.w >= kPictureSize) {
            context.DrawImageScaled(LoadResourceImage(part.picture), area.x,
                                    std::floor(area.y + (area.h - kPictureSize) / 2), kPictureSize, kPictureSize);
            area.x += kPictureSize + kPictureGap;
            area.w -= kPictureSize + kPictureGap;
        }
        part.text.Draw(context, area, look::kQuietText);
    }
}

int LStatusBar::HitTest(platform::Point at) const {
    for (int i = 0; i < kMaximumParts; ++i) {
        if (GetPartArea(i).contains(at)) return i;
    }
    return -1;
}

void LStatusBar::SetHovered(int part) {
    const int before = std::exchange(hovered_, part);
    // Mouse moves within one part end here, without repainting.
    if (before == part || !GetView()) return;
    Invalidate();
    // The view has a single tool tip, so its text is exchanged whenever the pointer reaches
    // another part, and emptied outside of them.
    GetView()->setToolTip(part < 0 ? std::string() : parts_[static_cast<size_t>(part)].toolTip);
}

void LStatusBar::OnLButtonUp(platform::Point at) {
    const int part = HitTest(at);
    // A command of 0 means that the part has none, and the click does nothing.
    if (part >= 0 && parts_[static_cast<size_t>(part)].command) PostCommand(parts_[static_cast<size_t>(part)].command);
}
