/*
 * Shows icons with names in a scrolling list, and handles selection, dragging and typing in it.
 * Items lie in one vector, group by group in the order of groups_, so an index into items_ is also
 * the number of a cell in grid_. Changes to items, groups, sizes or width must end in Rearrange(),
 * which makes a new grid. Selecting and deselecting go through ToggleItems(), which repaints and
 * informs the window. A mouse press leaves notes, such as toggledOnRelease_ and band_, which the
 * release carries out and a drag or a lost capture drops.
 */
#include "controls/painted/icon_list.h"

#include <algorithm>
#include <cmath>

#include "gui/paint/pictures.h"
#include "gui/windows/window.h"
#include "paint/image_painter.h"
#include "platform/text.h"

using platform::Point;
using platform::Rect;
using platform::Size;
using platform::TextBox;
namespace look = platform::look;

namespace {

constexpr double kPadding = 8;       // of a cell, around its image
constexpr double kLabelGap = 4;      // between the image and its name
constexpr double kLabelHeight = 34;  // two lines
constexpr double kLeastCellWidth = 96;
constexpr double kLabelSize = 12, kTitleSize = 13;
constexpr double kCornerMargin = 8;
constexpr double kDragDistance = 4;
constexpr double kBandTick = 0.04, kTypingPause = 1;  // seconds

// Painting and IsLabelCut() share this, so that a label is measured with the same font and line
// breaks as it is painted.
platform::TextLayout LayOutLabel(const std::string& text, double width, double height, const platform::Colour& colour) {
    const TextBox box{.width = width, .height = height, .align = TextBox::Centre, .wrap = true, .trim = TextBox::Tail};
    return platform::TextLayout(text, platform::Font::system(kLabelSize), box, colour);
}

}  // namespace

LPaintListControl::LPaintListControl(Selection selection)
    : LScrollPaintControl(false, true),
      selection_(selection),
      bandScrolls_([this] { ScrollBand(); }),
      typingEnds_([this] { typed_.clear(); }) {
    isTabStop_ = true;
}

// Contents

void LPaintListControl::SetIconSize(Size size) {
    iconSize_ = size;
    Rearrange();
}

void LPaintListControl::SetCellSize(Size least) {
    leastCell_ = least;
    Rearrange();
}

int LPaintListControl::AddImage(const platform::Image& image) {
    icons_.push_back(image);
    // Items refer to their image by this index.
    return static_cast<int>(icons_.size()) - 1;
}

void LPaintListControl::SetImage(int icon, const platform::Image& image) {
    // The index must be one that AddImage() has returned.
    icons_[static_cast<size_t>(icon)] = image;
    Invalidate();
}

void LPaintListControl::LoadIcons(const std::vector<int>& pictures) {
    // Items keep their icon numbers, which from now on mean the new pictures.
    icons_.clear();
    for (const int picture : pictures) AddImage(LoadResourceImage(picture));
    Invalidate();
}

void LPaintListControl::AddGroup(int key, const std::string& title) {
    groups_.push_back({.key = key, .title = title});
    Rearrange();
}

int LPaintListControl::AddItem(const std::string& label, int icon, int64_t data, int group) {
    int index = 0;
    // Adds up the items before the end of the wanted group. With groups of 3 and 2 items, a new
    // item in the first gets index 3, and one in the second gets 5.
    auto at = groups_.begin();
    while (at != groups_.end() && at->key != group) index += at++->items;
    // There is no group with this key, so nothing is added.
    if (at == groups_.end()) return -1;
    index += at->items++;
    items_.insert(items_.begin() + index, {.label = label, .icon = icon, .data = data});
    // Keeps the same item current when the new one moves it up by one.
    if (current_ >= index) ++current_;
    Rearrange();
    return index;
}

void LPaintListControl::Clear() {
    items_.clear();
    icons_.clear();
    // The groups stay, with their keys and titles, and can be filled again. The icons are gone and
    // must be loaded again.
    for (Group& group : groups_) group.items = 0;
    // These indexes would point to items that no longer exist.
    current_ = hovered_ = toggledOnRelease_ = leftOnRelease_ = -1;
    pressedAt_.reset();
    Rearrange();
}

void LPaintListControl::SetBackgroundColor(const platform::Colour& color) {
    background_ = color;
    Invalidate();
}

void LPaintListControl::SetBackgroundImage(const platform::Image& image) {
    corner_ = image;
    Invalidate();
}

void LPaintListControl::SetDefaultText(const std::string& text) {
    defaultText_ = text;
    Invalidate();
}

void LPaintListControl::Rearrange() {
    std::vector<LIconGrid::Group> groups;
    // Empty groups are passed on too, so that group numbers in the grid match those in groups_.
    for (const Group& group : groups_) groups.push_back({group.items, !group.title.empty()});
    // A cell has room for the image and two lines of text: icons of 48 by 48 need 48 + 16 + 4 + 34
    // = 102 in height, and 96 in width, as 48 + 16 is less than the minimum.
    const Size cell{std::max({kLeastCellWidth, leastCell_.w, iconSize_.w + 2 * kPadding}),
                    std::max(leastCell_.h, iconSize_.h + 2 * kPadding + kLabelGap + kLabelHeight)};
    grid_ = LIconGrid(groups, cell, GetWidth());
    // Needs the new grid, whose height follows from the number of columns.
    SetContentSize({GetWidth(), grid_.GetHeight()});
    Invalidate();
}

// The width decides how many columns there are.
void LPaintListControl::OnSize(Size) { Rearrange(); }

void LPaintListControl::OnShow(bool visible) {
    if (visible) return;
    bandScrolls_.stop();
    typingEnds_.stop();
    // The timer that would clear the text has just been stopped, so old letters would otherwise
    // join the next ones.
    typed_.clear();
}

void LPaintListControl::SetCommand(LControlEvent event, int command) {
    // Negative numbers become 0, which the rest of the class takes as no command.
    const int bound = std::max(0, command);
    switch (event) {
        case LControlEvent::SelectionChange: selectionCommand = bound; break;
        case LControlEvent::Action:
        // Both events share one command, so the later call replaces the earlier.
        case LControlEvent::Click: clickCommand = bound; break;
        case LControlEvent::DragStart: dragCommand = bound; break;
        case LControlEvent::RightClick: menuCommand = bound; break;
        default: break;
    }
}

LDragImage LPaintListControl::GetDragImage() const {
    // Selected items outside the visible area don't appear in the image.
    std::vector<int> dragged = grid_.GetItemsIn(GetVisibleArea());
    std::erase_if(dragged, [this](int item) { return !GetItem(item).selected; });
    if (dragged.empty()) return {};
    const Rect first = grid_.GetCell(dragged.front()), last = grid_.GetCell(dragged.back());
    // The items are in ascending order, so the first one has the highest top and the last one the
    // lowest bottom. Only the sides need a search.
    Rect area{first.x, first.y, 0, last.bottom() - first.y};
    for (const int item : dragged) {
        const Rect cell = grid_.GetCell(item);
        // Taken before x changes, because the right side is calculated from x and the width.
        const double right = std::max(area.right(), cell.right());
        area.x = std::min(area.x, cell.x);
        area.w = right - area.x;
    }
    const double scale = GetScale();
    LImageBuffer image(PixelBGRA32, static_cast<int>(area.w * scale), static_cast<int>(area.h * scale),
                       LAlpha::Premultiplied);
    if (!image.HasPixels()) return {};
    image.Erase();
    LImagePainter painter(image);
    painter->Scale(scale, scale);
    // Moves the corner of the area to the corner of the image, so that PaintItem() can use its
    // usual coordinates.
    painter->Translate(-area.x, -area.y);
    for (const int item : dragged) PaintItem(painter.Context(), item, true);
    painter.Flush();
    const Point pointer = GetView()->fromScreen(platform::pointer());
    // The second value is the pointer's place within the image, so that the image can stay where
    // the items were grabbed.
    return {MakeImage(image, scale), {pointer.x - area.x, pointer.y - area.y}};
}

// Selection

void LPaintListControl::AddToSelection(int index) {
    // An item that is already selected must be left out, since toggling would deselect it.
    if (index >= 0 && index < GetItemCount() && !GetItem(index).selected) ToggleItems({index});
}

int LPaintListControl::GetSelectedItem() const {
    // Of several selected items, the first is returned.
    const auto found = std::ranges::find(items_, true, &LPaintListItem::selected);
    return found == items_.end() ? -1 : static_cast<int>(found - items_.begin());
}

int LPaintListControl::CountSelectedItems() const {
    return static_cast<int>(std::ranges::count(items_, true, &LPaintListItem::selected));
}

void LPaintListControl::SelectItem(int index) {
    // Too large an index changes nothing, while a negative one deselects everything.
    if (index >= GetItemCount()) return;
    std::vector<int> changed;
    for (int i = 0; i < GetItemCount(); ++i) {
        // Collects only the items whose state differs, so selecting the same item again sends no
        // command.
        if (GetItem(i).selected != (i == index)) changed.push_back(i);
    }
    ToggleItems(changed);
    if (index >= 0) {
        // Deselecting everything leaves the current item alone, so the arrow keys go on from
        // there.
        current_ = index;
        ScrollIntoView(grid_.GetCell(index));
    }
}

void LPaintListControl::ToggleItems(const std::vector<int>& items) {
    // Without a change there is neither a repaint nor a command.
    if (items.empty()) return;
    for (const int index : items) {
        // Each index must exist and occur once, as a second toggle would undo the first.
        bool& selected = items_[static_cast<size_t>(index)].selected;
        selected = !selected;
    }
    Invalidate();
    if (selectionCommand) {
        PostCommand(selectionCommand);
    } else if (GetView()) {
        // Without a command of its own, the list still lets the window update its controls.
        SendCommandToWindow(*GetView(), kNoCommand);
    }
}

// Doesn't change the current item, so that the next range starts there, too.
void LPaintListControl::SelectRange(int from, int to, bool adds) {
    std::vector<int> changed;
    for (int i = 0; i < GetItemCount(); ++i) {
        const bool isSelected = GetItem(i).selected;
        const bool isInside = i >= std::min(from, to) && i <= std::max(from, to);
        // With items 1 and 5 selected, the range 2 to 4 toggles 1 to 5 and leaves 2 to 4. If it
        // adds, only 2 to 4 are toggled, and 1 and 5 stay.
        if (isSelected != (isInside || (adds && isSelected))) changed.push_back(i);
    }
    ToggleItems(changed);
}

int LPaintListControl::FindItemByName(const std::string& text, bool whole) {
    // Both sides are in lower case, so the case of letters doesn't matter. The first match is
    // selected; without one, the selection stays.
    const std::string wanted = platform::lower(text);
    const auto found = std::ranges::find_if(items_, [&](const LPaintListItem& item) {
        const std::string label = platform::lower(item.label);
        return whole ? label == wanted : label.starts_with(wanted);
    });
    if (found == items_.end()) return -1;
    const auto index = static_cast<int>(found - items_.begin());
    SelectItem(index);
    return index;
}

// The mouse

Rect LPaintListControl::Band::Area() const {
    // The frame can be drawn in any direction, so the smaller coordinates become its corner.
    return {std::min(from.x, to.x), std::min(from.y, to.y), std::abs(from.x - to.x), std::abs(from.y - to.y)};
}

void LPaintListControl::OnLButtonDown(Point at) {
    const int item = grid_.ItemAt(at);
    const unsigned modifiers = platform::modifiersNow();
    // Without a current item there is no start for a range, and Shift only adds the item.
    const bool takesRange = selection_ == Ranges && modifiers & platform::Shift && item >= 0 && current_ >= 0;
    const bool adds = selection_ != One && modifiers & (platform::Shift | platform::Command);
    const bool wasSelected = item >= 0 && GetItem(item).selected;
    // An item that is already selected keeps its state until the button is released, because the
    // press may begin a drag of the whole selection.
    toggledOnRelease_ = adds && !takesRange && wasSelected ? item : -1;
    // For the same reason, a plain click on one of several selected items deselects the others
    // only on release.
    leftOnRelease_ = selection_ == Ranges && !adds && wasSelected ? item : -1;
    if (takesRange) {
        SelectRange(current_, item, modifiers & platform::Command);
        pressedAt_ = at;
    } else if (item >= 0) {
        current_ = item;
        if (!wasSelected) adds ? ToggleItems({item}) : SelectItem(item);
        pressedAt_ = at;
    } else {
        // A press on an empty place clears the selection, unless a modifier asks to keep it, and
        // begins a frame if several items may be selected.
        if (!adds) SelectItem(-1);
        if (selection_ != One) band_ = {at, at};
    }
    // The movements and the release must arrive here even if the pointer leaves the control.
    SetCapture();
    if (clickCommand) PostCommand(clickCommand);
}

void LPaintListControl::OnMouseMove(Point at) {
    if (band_) {
        band_->to = at;
        if (!GetVisibleArea().contains(at)) bandScrolls_.start(kBandTick);
        return Invalidate();
    }
    if (HasCapture()) {
        // Empty if the press didn't hit an item, or if its drag has already begun.
        if (!dragCommand || !pressedAt_) return;
        // A slight movement is still a click: 3 to the right and 2 down is about 3.6, less than 4.
        if (std::hypot(at.x - pressedAt_->x, at.y - pressedAt_->y) < kDragDistance) return;
        // Makes sure that one press starts only one drag.
        pressedAt_.reset();
        // The release after a drag may not change the selection any more.
        toggledOnRelease_ = leftOnRelease_ = -1;
        GetWindow()->SendCommand(dragCommand);  // not posted, since a drag can only start while the mouse moves
        return;
    }
    SetHovered(grid_.ItemAt(at));
}

// Scrolls and extends the frame while the pointer is above or below the visible area.
void LPaintListControl::ScrollBand() {
    // The timer can still fire after the frame has ended.
    if (!band_ || !GetView()) return;
    // Scrolling moves the contents under a resting pointer, so its place is asked anew at each
    // tick.
    band_->to = GetView()->fromScreen(platform::pointer());
    if (GetVisibleArea().contains(band_->to)) return;
    // Uses the left side of the visible area, so that it scrolls only up or down.
    ScrollIntoView({GetVisibleArea().x, band_->to.y, 1, 1});
    Invalidate();
    // Goes on until the pointer is back in the visible area or the frame ends.
    bandScrolls_.start(kBandTick);
}

void LPaintListControl::OnLButtonUp(Point) {
    ReleaseMouseCapture();
    pressedAt_.reset();
    // The notes are cleared before they are carried out, so that each takes effect once.
    const int toggled = std::exchange(toggledOnRelease_, -1);
    if (toggled >= 0) ToggleItems({toggled});
    const int left = std::exchange(leftOnRelease_, -1);
    if (left >= 0) SelectItem(left);
    if (const std::optional<Band> band = std::exchange(band_, std::nullopt)) {
        // Toggles the items in the frame. After a plain press nothing was selected, so they all
        // become selected; with a modifier, selected ones become deselected.
        ToggleItems(grid_.GetItemsIn(band->Area()));
        // Needed for a frame without items, where ToggleItems() returns without a repaint.
        Invalidate();
    }
}

void LPaintListControl::OnCaptureLost() {
    pressedAt_.reset();
    // The click was interrupted, so its delayed changes are dropped and the selection stays as the
    // press left it.
    toggledOnRelease_ = leftOnRelease_ = -1;
    band_.reset();
    Invalidate();
}

void LPaintListControl::OnRButtonDown(Point at) {
    const int item = grid_.ItemAt(at);
    // A selected item keeps the whole selection, so that the menu applies to all of it. Another
    // item is selected alone, and an empty place deselects everything.
    if (item < 0 || !GetItem(item).selected) SelectItem(item);
    if (menuCommand) {
        GetWindow()->SendCommand(menuCommand);
    } else if (clickCommand) {
        PostCommand(clickCommand);
    }
}

void LPaintListControl::SetHovered(int item) {
    const int before = std::exchange(hovered_, item);
    if (before == item || !GetView()) return;
    // Only the cells that lose or gain the highlight are painted again.
    for (const int changed : {before, item}) {
        if (changed >= 0) Invalidate(grid_.GetCell(changed));
    }
    // A description from the owner comes first. Without one, the tip repeats the label only where
    // the cell cuts it.
    const std::string tip = item < 0 ? "" : describe ? describe(item) : IsLabelCut(item) ? GetItem(item).label : "";
    GetView()->setToolTip(tip);
}

// The keyboard

bool LPaintListControl::OnKeyDown(LKey key) {
    if (OnKeyRepeat(key)) return true;
    // Return is handled here and not in OnKeyRepeat(), unlike the arrow keys.
    if (key != LKey::Return || current_ < 0 || !clickCommand) return false;
    PostCommand(clickCommand);
    return true;
}

bool LPaintListControl::OnKeyRepeat(LKey key) {
    const Rect shown = GetVisibleArea();
    const auto select = [this](int right, int down) {
        // Without a current item, any arrow key selects the first one. At the edge the neighbour
        // is the item itself, which is then selected alone.
        if (!items_.empty()) SelectItem(current_ < 0 ? 0 : grid_.GetNeighbour(current_, right, down));
        return true;
    };
    const auto scroll = [&](double to) {
        ScrollTo({shown.x, to});
        return true;
    };
    switch (key.code) {
        case LKey::Left: return select(-1, 0);
        case LKey::Right: return select(1, 0);
        case LKey::Up: return select(0, -1);
        case LKey::Down: return select(0, 1);
        default: break;
    }
    // The arrow keys always work, but the keys below and typing only if the owner allows it.
    if (!usesAllKeys) return false;
    switch (key.code) {
        case LKey::Home: return scroll(0);
        case LKey::End: return scroll(grid_.GetHeight());
        case LKey::PageUp: return scroll(shown.y - shown.h);
        case LKey::PageDown: return scroll(shown.y + shown.h);
        default: return false;
    }
}

bool LPaintListControl::OnChar(const std::string& text) {
    if (!usesAllKeys) return false;
    typed_ += text;
    // Each letter starts the pause again, so letters typed quickly form one beginning of a name:
    // "a" and then "b" look for "ab".
    typingEnds_.start(kTypingPause);
    FindItemByName(typed_, false);
    return true;
}

// Painting

void LPaintListControl::Paint(LPaintContext& context) {
    platform::Painter& painter = context.Native();
    const Rect shown = GetVisibleArea();
    painter.fill(shown, platform::Brush::solid(background_));
    if (corner_) {
        const Size size = corner_.size();
        // Placed by the visible area and not by the contents, so the image stays in the corner
        // while the list scrolls.
        context.DrawImage(corner_, shown.right() - size.w - kCornerMargin, shown.bottom() - size.h - kCornerMargin);
    }
    if (items_.empty() && !defaultText_.empty()) {
        painter.draw(LayOutLabel(defaultText_, shown.w - 2 * kPadding, shown.h, look::kQuietText),
                     {shown.x + kPadding, shown.y + std::floor(shown.h / 3)});
    }

    for (size_t i = 0; i < groups_.size(); ++i) {
        const Rect title = grid_.GetTitle(static_cast<int>(i));
        // Groups without items or without a title have no title area.
        if (title.empty()) continue;
        // The line separates a group from those above, so the first group has none.
        if (i > 0) painter.fill({shown.x, title.y, shown.w, 1}, platform::Brush::solid(look::kLine));
        look::drawText(painter, groups_[i].title, {title.x + kPadding, title.y, title.w - kPadding, title.h},
                       platform::Font::system(kTitleSize, true), look::kQuietText);
    }
    const std::vector<int> inBand = band_ ? grid_.GetItemsIn(band_->Area()) : std::vector<int>();
    for (const int index : grid_.GetItemsIn(GetDirtyArea())) {
        // Items in the frame appear with their state reversed, just as the release will leave
        // them. The binary search relies on the ascending order from GetItemsIn().
        PaintItem(context, index, GetItem(index).selected != std::ranges::binary_search(inBand, index));
    }
    if (band_) {
        platform::Colour fill = look::kAccentLight;
        // Lets the items show through the frame.
        fill.a = 0.15F;
        painter.fill(band_->Area(), platform::Brush::solid(fill));
        look::drawOutline(painter, band_->Area(), look::kAccentLight, 1, 0);
    }
}

void LPaintListControl::PaintItem(LPaintContext& context, int index, bool isSelected) const {
    const LPaintListItem& item = GetItem(index);
    const Rect cell = grid_.GetCell(index);
    const look::Plate plate = isSelected ? look::Plate::Chosen : look::Plate::Flat;
    const look::State state{.hovered = hovered_ == index, .focused = current_ == index && ShowsFocus()};
    // The inset of 2 on each side leaves a gap of 4 between neighbouring plates.
    look::drawPlate(context.Native(), {cell.x + 2, cell.y + 2, cell.w - 4, cell.h - 4}, plate, state);

    // With an unknown number or a missing picture, only the name is painted.
    if (item.icon >= 0 && item.icon < std::ssize(icons_) && icons_[static_cast<size_t>(item.icon)]) {
        const platform::Image& icon = icons_[static_cast<size_t>(item.icon)];
        // The smaller factor fits both sides and keeps the proportions. For icons of 48 by 48, a
        // picture of 96 by 64 gets 0.5 and becomes 48 by 32, moved down by 8 to the middle. Small
        // pictures are enlarged.
        const double scale = std::min(iconSize_.w / icon.size().w, iconSize_.h / icon.size().h);
        const double width = std::round(icon.size().w * scale), height = std::round(icon.size().h * scale);
        context.DrawImageScaled(icon, std::floor(cell.x + (cell.w - width) / 2),
                                std::floor(cell.y + kPadding + (iconSize_.h - height) / 2), width, height);
    }
    // Starts below the full icon height, whatever the size of the picture, so that names in a row
    // line up.
    context.Native().draw(LayOutLabel(item.label, cell.w - 2 * kPadding, kLabelHeight, look::textOn(plate, state)),
                          {cell.x + kPadding, cell.y + kPadding + iconSize_.h + kLabelGap});
}

bool LPaintListControl::IsLabelCut(int item) const {
    // Must be the same width as in PaintItem(), or the lines would break elsewhere.
    const double width = grid_.GetCell(item).w - 2 * kPadding;
    // Passes 0 instead of kLabelHeight, so that the measured height can exceed the two lines that
    // are painted.
    return LayOutLabel(GetItem(item).label, width, 0, look::kText).used().h > kLabelHeight;
}
