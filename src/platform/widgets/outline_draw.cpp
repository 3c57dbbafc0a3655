/*
 * Paints the list from the geometry of the last layout and divides cells into control, image and
 * text. draw() goes from back to front: background, the rows that meet the dirty area, header,
 * frame. Cells are requested from the source whenever they are needed and aren't kept here.
 * drawCell() and hiddenText() share CellParts, so the tool tip's idea of the room for a text is
 * the one used for drawing. Drag images are painted into separate memory instead of the view.
 */
#include <algorithm>
#include <cmath>

#include "platform/widgets/outline_impl.h"
#include "platform/widgets/press.h"
#include "platform/window.h"
#include "platform/windows/view_impl.h"

namespace platform {

namespace {

constexpr double kTextSide = 10, kTextEnd = 6;  // before and after the content of a cell
constexpr double kImageSize = 16, kBesideImage = 7;
constexpr double kAroundControl = 2;
constexpr double kMenuArrow = 16;  // the room for the arrow of a menu, or for the arrow in the header
constexpr double kArrowEnd = 14;   // from the middle of a tree's arrow to the end of its area
constexpr double kHeaderFont = 11;
constexpr float kFaded = 0.4F;                                      // images of disabled lists
constexpr double kDragHeight = 26, kWidestDrag = 260, kBadge = 18;  // for the image that follows the pointer

// A negative value shrinks the rectangle, which CellParts uses for insets.
Rect grown(Rect r, double by) { return {r.x - by, r.y - by, r.w + 2 * by, r.h + 2 * by}; }

void drawText(Painter& painter, const std::string& text, Rect area, const Font& font, Colour colour, int align) {
    // Narrow columns can leave a width below zero after the margins, and then there is no room to
    // lay out text.
    if (area.w <= 0 || text.empty()) return;
    const TextLayout layout(
        text, font,
        {.width = area.w, .height = area.h, .align = align, .valign = TextBox::Middle, .trim = TextBox::MiddleDots},
        colour);
    painter.draw(layout, {area.x, area.y});
}

}  // namespace

// The control takes its room first, then the image, and the text gets the rest. A text cell 100
// wide starts with 10 to 94 for its text; an image takes 16 + 7 of that, so the text goes from 33
// to 94.
CellParts::CellParts(const Column& column, const Cell& cell, Rect area) {
    text = {area.x + kTextSide, area.y, area.w - kTextSide - kTextEnd, area.h};
    const auto takeSquare = [&](double side) {
        // Rounds down so that an odd remainder doesn't put the square between two points.
        const Rect square{text.x, text.y + std::floor((text.h - side) / 2), side, side};
        text.x += side + kBesideImage;
        text.w -= side + kBesideImage;
        return square;
    };
    switch (column.cell) {
        case Column::Check:
            control = takeSquare(look::kMarkSize);
            // A check box with nothing beside it goes to the middle of the column.
            if (cell.text.empty() && !cell.image) control.x = area.x + std::floor((area.w - control.w) / 2);
            break;
        case Column::PullDown:
            // The plate nearly fills the cell. The text keeps its usual start, but ends before the
            // arrow.
            control = grown(area, -kAroundControl);
            text.w -= kMenuArrow;
            break;
        case Column::Push:
            // The button sets its own margins, so the text area is derived from it and no longer
            // from the cell.
            control = {area.x + kTextEnd, area.y + kAroundControl, area.w - 2 * kTextEnd, area.h - 2 * kAroundControl};
            text = grown(control, -kAroundControl);
            break;
        case Column::Text: break;
    }
    if (cell.image) image = takeSquare(kImageSize);
}

bool CellParts::isOnControl(Point p) const {
    // Accepts points up to 4 outside the control, which makes small check boxes easier to hit.
    // Text cells have no control and give false.
    return !control.empty() && grown(control, 2 * kAroundControl).contains(p);
}

// The list

bool OutlineView::State::isStrong() const {
    const Window* const window = owner.window();
    if (!window || !window->isKey()) return false;
    return window->focus() == &owner || (editor && window->focus() == editor.get());
}

void OutlineView::State::updateRow(const Spot& spot) {
    // An empty spot or a row that is no longer shown needs no repaint.
    const int index = spot.row ? rows.indexOf(spot.row) : -1;
    if (index >= 0) owner.update(rowRect(index));
}

void OutlineView::State::draw(Painter& painter, Rect dirty) {
    const Rect frame = drawnArea(owner), area = rowsArea();
    painter.fill(frame, Brush::solid(look::kControl));
    painter.save();
    painter.clip(area);
    owner.drawBehind(painter, area);
    const double top = area.y - origin().y, height = rowHeight;
    // Skips the rows above the dirty area. With rows 24 high, scrolled by 60 and starting at 25,
    // top is -35 and the first row is (25 + 35) / 24 = 2. The start of the rows is the lower
    // limit, since the dirty area may begin in the header.
    const int first = std::max(0, static_cast<int>((std::max(dirty.y, area.y) - top) / height));
    for (int i = first; i < rows.count() && top + i * height < std::min(dirty.bottom(), area.bottom()); ++i)
        drawRow(painter, i);
    // Still inside the clip, so whatever is added here can't cover the header.
    owner.drawAbove(painter, area);
    painter.restore();
    if (header) drawHeader(painter);

    // The frame shows the focus, unless a selected row does.
    const bool ring = showsFocus(owner) && !rows.selectedCount();
    // Comes last because the background and the rows would otherwise paint over the ring, which is
    // 2 wide.
    look::drawOutline(painter, frame, ring ? look::kAccentLight : look::kOutline, ring ? 2 : 1, 0);
}

void OutlineView::State::drawHeader(Painter& painter) {
    const Rect all = headerArea();
    painter.save();
    painter.clip(all);
    const Font font = Font::label(kHeaderFont);
    for (const OutlineColumns::Place& place : columns.places()) {
        const Column& column = columns[place.column];
        // Titles follow the horizontal offset to stay above their columns, but not the vertical
        // one. The last point of height is left for the line below.
        const Rect cell{all.x - origin().x + place.x, all.y, place.width, all.h - 1};
        Rect title{cell.x + kTextSide, cell.y, cell.w - kTextSide - kTextEnd, cell.h};
        if (pressed.kind == Press::Title && pressed.cell.column == place.column)
            painter.fill(cell, Brush::solid(look::kWindow));
        if (sortable && place.column == sortColumn) {
            // Shortens the title first, so that a long one is trimmed before it reaches the arrow.
            title.w -= kMenuArrow;
            look::drawChevron(painter, {cell.right() - kMenuArrow, std::round(cell.y + cell.h / 2)},
                              ascending ? look::Direction::Up : look::Direction::Down, signColour(false));
        }
        drawText(painter, column.title, title, font, owner.enabled() ? look::kQuietText : look::kDisabledText,
                 column.align);
        if (place.right() < visible.w)
            painter.fill({cell.right() - 1, cell.y + 6, 1, cell.h - 11}, Brush::solid(look::kLine));
    }
    painter.fill({all.x, all.bottom() - 1, all.w, 1}, Brush::solid(look::kLine));
    painter.restore();
}

void OutlineView::State::drawRow(Painter& painter, int index) {
    const OutlineRows::Entry entry = rows[index];
    const Rect row = rowRect(index);
    const bool strong = entry.selected && isStrong();
    // The row's own background comes first, so the selection covers it.
    if (const auto background = source.background(entry.row)) painter.fill(row, Brush::solid(*background));
    if (entry.selected) painter.fill(row, Brush::solid(strong ? look::kAccentLight : look::kRowSelection));
    if (entry.canExpand) {
        const Rect arrow = arrowRect(index);
        // At depth 1 the area goes from 16 to 44, which puts the arrow at 30, just before the
        // content at 32.
        look::drawChevron(painter, {arrow.right() - kArrowEnd, row.y + std::round(row.h / 2)},
                          rows.expanded(entry.row) ? look::Direction::Down : look::Direction::Right,
                          signColour(strong));
    }
    for (const OutlineColumns::Place& place : columns.places()) drawCell(painter, index, place.column, strong);
}

void OutlineView::State::drawCell(Painter& painter, int index, int column, bool strong) {
    const OutlineRows::Entry& entry = rows[index];
    const Spot spot{entry.row, column};
    const Cell cell = source.cell(entry.row, column);
    const CellParts parts(columns[column], cell, cellRect(index, column));
    const look::State state{.enabled = owner.enabled(), .hovered = spot == hovered, .pressed = spot == held};
    const Point middle{parts.control.x + parts.control.w / 2, parts.control.y + parts.control.h / 2};
    // Disabled wins over selected, and both win over the cell's own colour, which might be
    // unreadable on the selection.
    Colour text = !state.enabled ? look::kDisabledText : strong ? look::kControl : cell.colour.value_or(look::kText);
    int align = columns[column].align;

    painter.save();
    // Keeps a control that is wider than a narrow column out of the next cell.
    painter.clip(cellRect(index, column));
    switch (columns[column].cell) {
        case Column::Check:
            // A hidden check box still takes its room, so the texts of the column stay aligned.
            if (cell.checkShown) look::drawCheckBox(painter, middle, cell.checked, state);
            break;
        case Column::PullDown:
            look::drawPlate(painter, parts.control, look::Plate::Flat, state);
            look::drawChevron(painter, {parts.control.right() - kMenuArrow + kAroundControl, middle.y},
                              look::Direction::Down, signColour(strong));
            break;
        case Column::Push:
            look::drawPlate(painter, parts.control, look::Plate::Button, state);
            // The text lies on the button and not on the row, so its colour follows the button
            // even in a selected row.
            text = look::textOn(look::Plate::Button, state);
            align = TextBox::Centre;
            break;
        case Column::Text: break;
    }
    // Marks the control that the keyboard would act on, in the current row only and while the
    // selection looks active.
    if (strong && column == keyColumn && index == rows.current)
        look::drawOutline(painter, grown(parts.control, kAroundControl), look::kAccentPressed, kAroundControl,
                          look::kRadius + kAroundControl);
    // A selected row falls back to the normal image if the cell has no special one.
    const Image& image = entry.selected && cell.selectedImage ? cell.selectedImage : cell.image;
    if (image) painter.draw(image, parts.image, {}, state.enabled ? 1 : kFaded);
    drawText(painter, cell.text, parts.text, owner.font(), text, align);
    painter.restore();
}

Colour OutlineView::State::signColour(bool strong) const {
    return !owner.enabled() ? look::kDisabledText : strong ? look::kControl : look::kGlyph;
}

// The image that follows the pointer during a drag: the name of the first row, and the number of rows.
Image OutlineView::State::dragImage(const std::vector<Row>& dragged) const {
    // The list of rows mustn't be empty, as its first one is read without a check.
    const Font font = owner.font();
    const std::string name = nameOf(rows.indexOf(dragged.front()));
    const std::string count = dragged.size() > 1 ? std::to_string(dragged.size()) : "";
    // A single row gets no badge. Otherwise the badge grows with the number, but is never narrower
    // than it is high, so that its ends stay round.
    const double badge = count.empty() ? 0 : std::max(kBadge, TextLayout(count, font).used().w + kTextSide);
    const double text = std::min(kWidestDrag, std::ceil(TextLayout(name, font).used().w));
    // A name 100 wide with a badge of 18 gives 100 + 20 + 18 = 138. Without a window one point is
    // one pixel.
    const double width = text + 2 * kTextSide + badge, scale = owner.window() ? owner.window()->scale() : 1;

    // Rounds up so that the last partly covered pixel has room: 26 points at a scale of 1.25 are
    // 32.5, so 33 pixels.
    const auto pixels = [scale](double points) { return static_cast<int>(std::ceil(points * scale)); };
    // Four bytes for each pixel, all zero at first, so whatever the plate doesn't cover stays
    // transparent.
    std::vector<uint8_t> memory(static_cast<size_t>(pixels(width)) * pixels(kDragHeight) * 4);
    const PixelView view{memory.data(), pixels(width), pixels(kDragHeight), ptrdiff_t{4} * pixels(width)};
    Painter painter(view);
    // From here on everything is drawn in points, as in the view.
    painter.concat({.a = scale, .d = scale});
    const Rect all{0, 0, width, kDragHeight};
    look::drawPlate(painter, all, look::Plate::Button, {});
    drawText(painter, name, {kTextSide, 0, text, all.h}, font, look::kText, TextBox::Left);
    if (badge > 0) {
        const Rect round{all.right() - badge - look::kGrid, (all.h - kBadge) / 2, badge, kBadge};
        painter.fill(look::rounded(round, kBadge / 2), true, Brush::solid(look::kAccent));
        look::drawText(painter, count, round, font, look::kControl, TextBox::Centre);
    }
    return Image(view, scale);
}

// Sets the cell only if the point is on one, so callers may use it only when the result isn't
// empty.
std::string OutlineView::State::hiddenText(Point p, Rect& cell) const {
    const int index = indexAt(p);
    const OutlineColumns::Place* const place = placeAt(p);
    if (index < 0 || !place) return {};
    const Cell content = source.cell(rows[index].row, place->column);
    cell = cellRect(index, place->column);
    // Compares the full width of the text with the room that is left beside the control and image.
    const bool fits =
        TextLayout(content.text, owner.font()).used().w <= CellParts(columns[place->column], content, cell).text.w;
    return fits ? "" : content.text;
}

// Lists the rows in view, with an asterisk before selected ones and the columns in their shown
// order, such as "*Notes | 12, Photos | 40".
std::string OutlineView::State::text() const {
    std::string all;
    // Rounds down, so a row that is partly scrolled out at the top is included.
    const int first = static_cast<int>(origin().y / rowHeight);
    for (int i = first; i < rows.count() && rowRect(i).y < rowsArea().bottom(); ++i) {
        all += i > first ? ", " : "";
        if (rows[i].selected) all += '*';
        for (const OutlineColumns::Place& place : columns.places())
            all += (place.x > 0 ? " | " : "") + source.cell(rows[i].row, place.column).text;
    }
    return all;
}

}  // namespace platform
