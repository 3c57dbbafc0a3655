/*
 * Paints the toolbar from back to front: the row's background and bottom line, the tab strip if
 * there is one, then icons, items and the menu button. All rectangles come from one GetLayout call
 * per paint, while hovered_ and LooksPressed decide how each spot looks. Painting also fills the
 * picture caches inside the items, which is why Paint and PaintItem are not const.
 */
#include <cmath>

#include "controls/toolbar/sharing.h"
#include "controls/toolbar/tabbed_toolbar.h"
#include "gui/pictures.h"
#include "platform/look.h"

using platform::Point;
using platform::Rect;
using platform::TextBox;
namespace look = platform::look;

namespace {

constexpr double kPictureSize = 32;
constexpr double kPictureTop = 7;
constexpr double kLabelTop = 39, kLabelHeight = 16;
constexpr int kHelpPicture = 548;

void Fill(LPaintContext& context, Rect area, const platform::Colour& colour) {
    context.Native().fill(area, platform::Brush::solid(colour));
}

}  // namespace

void LTabbedToolBar::Paint(LPaintContext& context) {
    const LToolBarLayout layout = GetLayout();
    const double top = hasTabStrip_ ? kToolBarTabStripHeight : 0;
    Fill(context, {0, top, GetWidth(), kToolBarRowHeight}, look::kControl);
    // Lies on the last unit of the row, so it has to follow the fill that would cover it.
    Fill(context, {0, top + kToolBarRowHeight - 1, GetWidth(), 1}, look::kOutline);
    if (hasTabStrip_) PaintTabStrip(context, layout);
    PaintStripIcon(context, layout.help, {Spot::OnHelp}, kHelpPicture);
    for (size_t i = 0; i < layout.items.size(); ++i) {
        // An empty rectangle means that the item is not painted. The index still counts it,
        // because layout.items runs parallel to GetItems().
        if (!layout.items[i].empty()) PaintItem(context, layout.items[i], i);
    }
    if (!layout.menuButton.empty()) PaintMenuButton(context, layout.menuButton);
}

void LTabbedToolBar::PaintTabStrip(LPaintContext& context, const LToolBarLayout& layout) const {
    Fill(context, {0, 0, GetWidth(), kToolBarTabStripHeight}, look::kWindow);
    Fill(context, {0, kToolBarTabStripHeight - 1, GetWidth(), 1}, look::kOutline);
    for (size_t i = 0; i < tabs_.size(); ++i) {
        if (layout.tabs[i].empty()) continue;
        const bool isHovered = hovered_ == Spot{Spot::OnTab, i};
        look::drawTab(context.Native(), layout.tabs[i], i == current_, {.hovered = isHovered});
        const bool stands = i == current_ || isHovered;
        tabs_[i].title.Draw(context, layout.tabs[i], stands ? look::kText : look::kQuietText, TextBox::Centre);
    }
    for (size_t i = 0; i < layout.shareIcons.size(); ++i) {
        // The layout's position also picks the entry of kShareIcons, so both must keep the same
        // order.
        PaintStripIcon(context, layout.shareIcons[i], {Spot::OnShareIcon, i}, kShareIcons[i].picture);
    }
}

void LTabbedToolBar::PaintStripIcon(LPaintContext& context, Rect area, Spot spot, int number) const {
    const platform::Image picture = LoadResourceImage(number);
    context.DrawImageScaled(LooksPressed(spot) ? MakeDimmedImage(picture) : picture, area.x, area.y, area.w, area.h);
}

void LTabbedToolBar::PaintItem(LPaintContext& context, Rect area, size_t index) {
    Item& item = GetItems()[index];
    platform::Painter& painter = context.Native();
    if (item.kind == LToolBar::Separator) {
        // Rounding down keeps the line on a whole coordinate: x 10 and width 7 give 13, not 13.5.
        // It starts 10 below the top and ends 11 above the bottom.
        return Fill(context, {std::floor(area.x + area.w / 2), area.y + 10, 1, area.h - 21}, look::kLine);
    }
    const Spot body{Spot::OnItem, index}, arrow{Spot::OnArrow, index};
    // Hovering over the arrow lights up the whole plate, but pressing the arrow does not press it;
    // that shows on the arrow's own part below.
    const look::State state{
        .enabled = !item.disabled, .hovered = hovered_ == body || hovered_ == arrow, .pressed = LooksPressed(body)};
    const look::Plate plate = item.checked ? look::Plate::Chosen : look::Plate::Flat;
    look::drawPlate(painter, {area.x + 1, area.y + 3, area.w - 2, area.h - 7}, plate, state);

    const double arrowWidth = HasArrow(item.kind) ? kToolBarArrowWidth : 0;
    // Picture and label are centred in what the arrow leaves: with x 0, width 60 and an arrow of
    // 12, the middle is 24 and the picture starts at 8.
    const double middle = area.x + (area.w - arrowWidth) / 2;
    // Loaded at the first paint and kept. The grey copy is made from it, so this comes first. Both
    // are tested for presence, not against item.image, so a new image number shows only once both
    // are emptied.
    if (!item.picture) item.picture = LoadResourceImage(item.image);
    if (item.disabled && !item.greyed) item.greyed = MakeGreyedImage(*item.picture);
    context.DrawImageScaled(item.disabled ? *item.greyed : *item.picture, std::floor(middle - kPictureSize / 2),
                            area.y + kPictureTop, kPictureSize, kPictureSize);
    const platform::Colour colour = look::textOn(plate, state);
    item.label.Draw(context, {area.x, area.y + kLabelTop, area.w - arrowWidth, kLabelHeight}, colour, TextBox::Centre);
    if (arrowWidth == 0) return;

    const double arrowX = area.right() - arrowWidth;
    if (item.kind == LToolBar::SplitButton && state.enabled && state.hovered) {
        // Filled before the dividing line is drawn, which shares its left edge and would vanish
        // under it.
        if (LooksPressed(arrow)) Fill(context, {arrowX, area.y + 3, arrowWidth - 1, area.h - 7}, look::kLine);
        Fill(context, {arrowX, area.y + 8, 1, area.h - 17}, look::kOutline);
    }
    // At half the picture's height, 7 + 16 = 23 below the item's top.
    look::drawChevron(painter, {arrowX + arrowWidth / 2 - 1, area.y + kPictureTop + kPictureSize / 2},
                      look::Direction::Down, item.disabled ? look::kDisabledText : look::kGlyph);
}

void LTabbedToolBar::PaintMenuButton(LPaintContext& context, Rect area) const {
    const Spot spot{Spot::OnMenuButton};
    const look::State state{.hovered = hovered_ == spot, .pressed = LooksPressed(spot)};
    look::drawPlate(context.Native(), {area.x + 1, area.y + 3, area.w - 3, area.h - 7}, look::Plate::Flat, state);
    const Point centre{area.x + area.w / 2, area.y + std::floor(area.h / 2)};
    // Two chevrons 5 apart, set around the centre, make a double arrow.
    for (const double offset : {-3.0, 2.0}) {
        look::drawChevron(context.Native(), {centre.x + offset, centre.y}, look::Direction::Right, look::kGlyph);
    }
}
