/*
 * Draws the toolbar into the rectangles that GetLayout supplies. Paint fills the row first and
 * then goes through the tab strip, the help icon, the items and the menu button, so that each part
 * lies on a finished background. The parts take their look from GetState, which compares a Spot
 * with the hovered, pressed, opened and focused ones that the toolbar remembers. An index in one
 * of the layout's lists is also the index of the tab, item or icon to draw, so the layout must
 * describe the toolbar's current contents.
 */
#include <cmath>

#include "controls/toolbar/sharing.h"
#include "controls/toolbar/tabbed_toolbar.h"
#include "gui/paint/pictures.h"
#include "platform/look.h"

using platform::Point;
using platform::Rect;
using platform::TextBox;
namespace look = platform::look;

namespace {

constexpr double kPictureSize = 32;
// Tops are measured from the top of the item's area. If that is 59 high, the picture covers 6 to
// 38 and the label 37 to 53, and the plate behind them ends at 55.
constexpr double kPictureTop = 6;
constexpr double kLabelTop = 37, kLabelHeight = 16;
constexpr double kTabPadding = 6;

// The part of a button that is highlighted under the pointer.
Rect PlateOf(Rect area) { return {area.x + 1, area.y + 3, area.w - 2, area.h - 7}; }

void Fill(LPaintContext& context, Rect area, const platform::Colour& colour) {
    context.Native().fill(area, platform::Brush::solid(colour));
}

}  // namespace

// The picture is loaded when it is first needed and then kept, and so is the greyed copy, which
// needs the loaded picture as its source. Code that changes `image` later must clear both, or the
// old picture is still returned.
const platform::Image& LTabbedToolBar::Item::GetPicture() {
    if (!picture) picture = LoadResourceImage(image);
    if (disabled && !greyed) greyed = MakeGreyedImage(*picture);
    return disabled ? *greyed : *picture;
}

// A pressed spot looks pressed only while the pointer is still on it, but an opened one does so
// wherever the pointer is.
look::State LTabbedToolBar::GetState(Spot spot) const {
    return {.enabled = !IsDisabled(spot),
            .hovered = hovered_ == spot,
            .pressed = spot == opened_ || (spot == pressed_ && spot == hovered_),
            .focused = spot == focus_ && ShowsFocus()};
}

void LTabbedToolBar::Paint(LPaintContext& context) {
    const LToolBarLayout layout = GetLayout();
    // GetState compares spots with focus_, so this must come before the first part is painted. If
    // the focus isn't shown, the old value stays, and GetState ignores it.
    if (ShowsFocus()) focus_ = GetFocus();
    const double top = hasTabStrip_ ? kToolBarTabStripHeight : 0;
    Fill(context, {0, top, GetWidth(), kToolBarRowHeight}, look::kControl);
    Fill(context, {0, top + kToolBarRowHeight - 1, GetWidth(), 1}, look::kOutline);
    if (hasTabStrip_) PaintTabStrip(context, layout);
    PaintStripIcon(context, layout.help, {Spot::OnHelp}, LoadResourceImage(LPicture::SmallHelp));
    for (size_t i = 0; i < layout.items.size(); ++i) {
        if (!layout.items[i].empty()) PaintItem(context, layout.items[i], i);
    }
    if (!layout.menuButton.empty()) PaintMenuButton(context, layout.menuButton);
}

void LTabbedToolBar::PaintTabStrip(LPaintContext& context, const LToolBarLayout& layout) {
    Fill(context, {0, 0, GetWidth(), kToolBarTabStripHeight}, look::kWindow);
    Fill(context, {0, kToolBarTabStripHeight - 1, GetWidth(), 1}, look::kOutline);
    for (size_t i = 0; i < tabs_.size(); ++i) {
        const Rect area = layout.tabs[i];
        // Hidden tabs keep their place in the list as empty rectangles, so that i fits both tabs_
        // and the layout.
        if (area.empty()) continue;
        const look::State state = GetState({Spot::OnTab, i});
        look::drawTab(context.Native(), area, i == current_, state);
        tabs_[i].title.Draw(context, {area.x + kTabPadding, area.y, area.w - 2 * kTabPadding, area.h - 4},
                            i == current_ || state.hovered ? look::kText : look::kQuietText, TextBox::Centre);
    }
    for (size_t i = 0; i < layout.captionButtons.size(); ++i) {
        PaintStripIcon(context, layout.captionButtons[i], {Spot::OnCaptionButton, i}, caption_.items[i].GetPicture());
    }
    for (size_t i = 0; i < layout.shareIcons.size(); ++i) {
        PaintStripIcon(context, layout.shareIcons[i], {Spot::OnShareIcon, i},
                       LoadResourceImage(kShareIcons[i].picture));
    }
}

void LTabbedToolBar::PaintStripIcon(LPaintContext& context, Rect area, Spot spot,
                                    const platform::Image& picture) const {
    const look::State state = GetState(spot);
    look::drawPlate(context.Native(), {area.x - 2, area.y - 2, area.w + 4, area.h + 4}, look::Plate::Flat, state, 4);
    context.DrawImageScaled(picture, area.x, area.y, area.w, area.h);
}

void LTabbedToolBar::PaintItem(LPaintContext& context, Rect area, size_t index) {
    Item& item = GetItems()[index];
    if (item.kind == LToolBar::Separator) {
        // Rounding down keeps the line in one column, as a fractional position could blur it over
        // two.
        return Fill(context, {std::floor(area.x + area.w / 2), area.y + 10, 1, area.h - 21}, look::kLine);
    }
    const Rect whole = PlateOf(area);
    const double arrowWidth = HasArrow(item.kind) ? kToolBarArrowWidth : 0;
    Rect plate = whole;
    look::State state = GetState({Spot::OnItem, index});
    if (LToolBar::IsSplit(item.kind)) {  // two plates side by side
        look::State arrow = GetState({Spot::OnArrow, index});
        // Both halves light up when the pointer is on either of them, but each keeps its own
        // pressed state, which shows what a click will do.
        state.hovered = arrow.hovered = state.hovered || arrow.hovered;
        // One point stays free between the plates. For an area with x = 100 and a width of 60, the
        // whole plate goes from 101 to 159, the main part from 101 to 142 and the arrow's from 143
        // to 159.
        plate.w -= arrowWidth + 1;
        look::drawPlate(context.Native(), {plate.right() + 1, plate.y, arrowWidth, plate.h}, look::Plate::Flat, arrow);
    }
    const look::Plate kind = item.checked ? look::Plate::Chosen : look::Plate::Flat;
    look::drawPlate(context.Native(), plate, kind, state);

    // The picture and the label are centred in the space before the arrow, not in the whole
    // button. In the example above the middle is 101 + (58 - 16) / 2 = 122, so the picture starts
    // at 106.
    const double middle = whole.x + (whole.w - arrowWidth) / 2;
    context.DrawImageScaled(item.GetPicture(), std::floor(middle - kPictureSize / 2), area.y + kPictureTop,
                            kPictureSize, kPictureSize);
    item.label.Draw(context, {whole.x, area.y + kLabelTop, whole.w - arrowWidth, kLabelHeight},
                    look::textOn(kind, state), TextBox::Centre);
    if (arrowWidth > 0) {
        look::drawChevron(context.Native(), {whole.right() - arrowWidth / 2, area.y + kPictureTop + kPictureSize / 2},
                          look::Direction::Down, item.disabled ? look::kDisabledText : look::kGlyph);
    }
}

void LTabbedToolBar::PaintMenuButton(LPaintContext& context, Rect area) const {
    look::drawPlate(context.Native(), PlateOf(area), look::Plate::Flat, GetState({Spot::OnMenuButton}));
    const Point centre{area.x + area.w / 2, area.y + std::floor(area.h / 2)};
    // Two chevrons 5 points apart look like one double arrow.
    for (const double offset : {-3.0, 2.0}) {
        look::drawChevron(context.Native(), {centre.x + offset, centre.y}, look::Direction::Right, look::kGlyph);
    }
}
