/*
 * Paints a scrolling list or tree with its header, and can give the showing rows as text. Painting
 * starts in draw, which clips to the rows' area, passes each row that meets the dirty part to
 * drawRow, and paints the header after that clip is gone. drawRow lays down the backgrounds and
 * the arrow, then has drawCell paint each placed column. Positions come from rowRect and cellRect,
 * while scrolling enters through origin().
 */
#include <algorithm>
#include <cmath>

#include "platform/src/outline_impl.h"
#include "platform/window.h"

namespace platform {

namespace {

constexpr double kTextSide = 10, kTextEnd = 6;  // before and behind the text of a cell
constexpr double kImageSize = 16, kBesideImage = 5;
constexpr double kIndent = 16;  // of each level, and room for the arrow
constexpr double kHeaderFont = 11;
constexpr double kSortArrow = 16;  // its room behind the title

// A column narrower than the 16 kept free beside the text gives a negative width here, and its
// text is left out.
void drawText(Painter& painter, const std::string& text, Rect area, const Font& font, Colour colour, int align) {
    if (area.w <= 0 || text.empty()) return;
    const TextLayout layout(
        text, font,
        {.width = area.w, .height = area.h, .align = align, .valign = TextBox::Middle, .trim = TextBox::MiddleDots},
        colour);
    painter.draw(layout, {area.x, area.y});
}

}  // namespace

// An unknown column or row gives an empty rectangle. In a tree the first column gives up 16 for
// each level and 16 for the arrow: at depth 2 a column 200 wide starts 48 further right and keeps
// 152. The width stops at 0 when the indent is larger.
Rect OutlineView::State::cellRect(int index, int column) const {
    const OutlineColumns::Place* const place = columns.find(column);
    if (!place || !rows.has(index)) return {};
    const Rect row = rowRect(index);
    const double indent = isFirst(column) && rows.isTree() ? (rows[index].depth + 1) * kIndent : 0;
    return {row.x + place->x + indent, row.y, std::max(0.0, place->width - indent), row.h};
}

bool OutlineView::State::isStrong() const {
    const Window* const window = owner.window();
    return window && window->isKey() && window->focus() == &owner;
}

void OutlineView::State::updateRow(int index) {
    if (rows.has(index)) owner.update(rowRect(index));
}

void OutlineView::State::draw(Painter& painter, Rect dirty) {
    const Rect frame = frameArea(), area = rowsArea();
    painter.fill(frame, Brush::solid(look::kControl));
    painter.save();
    // Rows at the edges may show only in part, and the clip keeps them off the header. It must be
    // undone before drawHeader, which paints outside it.
    painter.clip(area);
    owner.drawBehind(painter, area);
    const double from = std::max(dirty.y, area.y), to = std::min(dirty.bottom(), area.bottom());
    const double top = area.y - origin().y;
    // Rounds down to the row in which the dirty part begins: 50 below the top of row 0, at a row
    // height of 20, gives 2.5 and so row 2. The max holds the index at 0 when that part begins
    // higher up.
    for (int i = std::max(0, static_cast<int>((from - top) / rowHeight()));
         i < rows.count() && top + i * rowHeight() < to; ++i)
        drawRow(painter, i);
    owner.drawAbove(painter, area);
    painter.restore();
    if (header) drawHeader(painter);
    look::drawOutline(painter, frame, look::kOutline, 1, 0);
}

void OutlineView::State::drawHeader(Painter& painter) {
    const Rect all = headerArea();
    painter.save();
    painter.clip(all);
    painter.fill({all.x, all.bottom() - 1, all.w, 1}, Brush::solid(look::kLine));
    const Font font = Font::label(kHeaderFont);
    for (const OutlineColumns::Place& place : columns.places()) {
        const Column& column = columns[place.column];
        // The header follows sideways scrolling only. The 1 taken off the height leaves the bottom
        // line uncovered.
        const Rect cell{all.x - origin().x + place.x, all.y, place.width, all.h - 1};
        Rect title{cell.x + kTextSide, cell.y, cell.w - kTextSide - kTextEnd, cell.h};
        if (sortable && place.column == sortColumn) {
            title.w -= kSortArrow;
            look::drawChevron(painter, {cell.right() - 12, std::round(cell.y + cell.h / 2)},
                              ascending ? look::Direction::Up : look::Direction::Down, look::kGlyph);
        }
        drawText(painter, column.title, title, font, look::kQuietText, column.align);
        painter.fill({cell.right() - 1, cell.y + 6, 1, cell.h - 11}, Brush::solid(look::kLine));
    }
    painter.restore();
}

void OutlineView::State::drawRow(Painter& painter, int index) {
    const OutlineRows::Entry entry = rows[index];
    const Rect row = rowRect(index);
    const bool strong = entry.selected && isStrong();
    if (const auto background = source.background(entry.row)) painter.fill(row, Brush::solid(*background));
    if (entry.selected) painter.fill(row, Brush::solid(strong ? look::kAccentLight : look::kRowSelection));
    // kControl also tells drawCell that this is a selected row of the list with the keyboard, so
    // both places must use the same colour.
    const Colour text = !owner.enabled() ? look::kDisabledText : strong ? look::kControl : look::kText;
    if (entry.canExpand && !columns.places().empty()) {
        const Rect first = cellRect(index, columns.places().front().column);
        look::drawChevron(painter, {first.x - 4, row.y + row.h / 2},
                          rows.expanded(entry.row) ? look::Direction::Down : look::Direction::Right,
                          strong ? look::kControl : look::kGlyph);
    }
    for (const OutlineColumns::Place& place : columns.places()) drawCell(painter, index, place.column, text);
}

void OutlineView::State::drawCell(Painter& painter, int index, int column, Colour text) {
    const OutlineRows::Entry& entry = rows[index];
    const Cell cell = source.cell(entry.row, column);
    const Rect area = cellRect(index, column);
    Rect rest{area.x + kTextSide, area.y, area.w - kTextSide - kTextEnd, area.h};
    const Image& image = entry.selected && cell.selectedImage ? cell.selectedImage : cell.image;
    if (image) {
        // Rounding down keeps the offset whole: a row 21 high gives 2 instead of 2.5.
        painter.draw(image, {rest.x, rest.y + std::floor((rest.h - kImageSize) / 2), kImageSize, kImageSize});
        rest.x += kImageSize + kBesideImage;
        rest.w -= kImageSize + kBesideImage;
    }
    const bool white = text == look::kControl;
    // The cell's own colour gives way when the list is disabled or the row has the strong
    // selection.
    drawText(painter, cell.text, rest, owner.font(), cell.colour && owner.enabled() && !white ? *cell.colour : text,
             columns[column].align);
}

// Two rows of two columns may give "*a | b, c | d", where the star marks a selected row. A row cut
// off at the top counts as showing.
std::string OutlineView::State::text() const {
    std::string all;
    const int first = static_cast<int>(origin().y / rowHeight());
    for (int i = first; i < rows.count() && rowRect(i).y < rowsArea().bottom(); ++i) {
        all += i > first ? ", " : "";
        if (rows[i].selected) all += '*';
        for (const OutlineColumns::Place& place : columns.places())
            all += (place.x > 0 ? " | " : "") + source.cell(rows[i].row, place.column).text;
    }
    return all;
}

}  // namespace platform
