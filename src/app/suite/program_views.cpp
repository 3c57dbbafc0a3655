/*
 * Draws the two lists of the launcher and turns mouse input into calls of onStart and onOpenPage.
 * In the program list, Show stores the entries and ArrangeRows measures them into rows_, which has
 * the same order as entries_; painting and hit testing then work from these rows. The task panel
 * stores no geometry and computes its lines in GetLine when it needs them. In both classes the
 * mouse handlers pass the result of HitTest to SetHovered, which updates cursor, tooltip and
 * picture, and the hovered index must be reset before the entries are replaced.
 */
#include "app/suite/program_views.h"

#include <algorithm>
#include <cmath>

#include "corelib/text/format.h"
#include "gui/input/menu.h"
#include "gui/paint/pictures.h"
#include "gui/units.h"
#include "paint/brush.h"
#include "platform/look.h"

using platform::Font;
using platform::Point;
using platform::Rect;
using platform::Size;
namespace look = platform::look;

namespace {

constexpr LGuiColor kTitle{17, 34, 204}, kHoveredDescription{10, 48, 0};
constexpr LGuiColor kInstalled{83, 215, 192}, kMissing{83, 215, 92}, kFrame{129, 130, 135},
    kPressedFrame{209, 209, 209};
constexpr double kTitleSize = 16, kDescriptionSize = 13, kHeadlineSize = 13;
constexpr double kTextLeft = UnitX(1.5), kStartWidth = UnitX(14), kStartHeight = UnitY(1.8);
constexpr double kTextToButton = UnitX(2), kRightMargin = UnitX(2), kLineGap = UnitY(0.7);

constexpr LGuiColor kTask{0, 50, 198}, kHoveredTask{30, 144, 0};
constexpr double kHeadlineHeight = UnitY(1.4), kTaskHeight = UnitY(1.4), kTaskIcon = 16, kTaskLeft = UnitX(3);
constexpr double kNoteGap = UnitX(3.3);
// Used for the natural height of the panel. It doesn't limit what Show takes: Paint and HitTest go
// through the whole list.
constexpr size_t kMostTasks = 3;

// Multiplies first, then adds, and limits each channel to 0 to 255 before the cast cuts off the
// fraction. Without the limit, a hovered green of 215 + 30 = 245, brightened by 1.05 to 257.25,
// would not fit into the byte; so it becomes 255.
LGuiColor Change(LGuiColor color, double factor, int red = 0, int green = 0, int blue = 0) {
    const auto change = [=](int value, int more) {
        return static_cast<uint8_t>(std::clamp(value * factor + more, 0.0, 255.0));
    };
    return {change(color.red, red), change(color.green, green), change(color.blue, blue)};
}

// Measuring in ArrangeRows and drawing in Paint both use this layout, so the lines break at the
// same places as long as both pass the same width. In a narrow window the computed width can be
// negative, hence the lower limit of 1.
platform::TextLayout LayOutDescription(const LSuiteEntry& entry, double width, platform::Colour color) {
    return platform::TextLayout(entry.program->description, Font::system(kDescriptionSize),
                                {.width = std::max(1.0, width), .wrap = true}, color);
}

void ShowLaunchMenu(LPaintControl& control, const std::function<void(const LSuiteEntry&)>& start,
                    const LSuiteEntry& entry) {
    LMenu menu;
    // The command captures copies of the callback and the entry, so it doesn't depend on the list
    // that the entry came from. The program inside the entry is still a pointer.
    menu.Add("Запустить...", [=] { start(entry); });
    menu.ShowPopupMenuAtMouse(control);
}

}  // namespace

// The programs

void LSuiteProgramTile::Show(std::vector<LSuiteEntry> entries) {
    // Comes before the entries change, because hovered_ is an index into the old list. It also
    // removes a tooltip that names an old program.
    SetHovered({});
    entries_ = std::move(entries);
    // Otherwise a button pressed in the old list could start whatever program has the same row in
    // the new one when the mouse is released.
    pressed_ = -1;
    ArrangeRows();
    ScrollTo({});
    Invalidate();
}

void LSuiteProgramTile::OnSize(Size size) {
    // The descriptions wrap at the width, so a change of the height alone leaves the rows as they
    // are.
    if (size.w != width_) ArrangeRows();
}

void LSuiteProgramTile::ArrangeRows() {
    width_ = GetVisibleArea().w;
    rows_.clear();
    const double buttonLeft = width_ - kRightMargin - kStartWidth;
    // Measures one tall sample letter instead of the titles, so the title line has the same height
    // in each row. The font is the one that Paint uses for a hovered title, so hovering doesn't
    // need another layout.
    const double titleHeight = std::ceil(platform::TextLayout("Щ", Font::system(kTitleSize, true)).used().h);
    double top = std::floor(kLineGap / 2);
    for (const LSuiteEntry& entry : entries_) {
        // This width has to match the one in Paint, or the drawn text could need more lines than
        // the row has room for.
        const double text = std::ceil(LayOutDescription(entry, buttonLeft - kTextToButton - kTextLeft, {}).used().h);
        // A short description still leaves room for the button. With a title height of 20 and a
        // text height of 32 the row is 20 + 1 + 32 = 53 high, unless the button is higher.
        const double height = std::max(titleHeight + 1 + text, kStartHeight);
        rows_.push_back(
            {.area = {0, top, width_, height},
             .button = {buttonLeft, top + std::floor((height - kStartHeight) / 2), kStartWidth, kStartHeight},
             .descriptionTop = top + titleHeight + 1});
        top += height + kLineGap;
    }
    // The rows are fitted to the visible width, so only the height is reported. It includes the
    // gap after the last row.
    SetContentSize({0, top});
}

void LSuiteProgramTile::Paint(LPaintContext& context) {
    const Rect dirty = GetDirtyArea();
    context.FillRect(FromNativeColor(look::kControl), dirty.x, dirty.y, dirty.w, dirty.h);
    for (size_t i = 0; i < rows_.size(); ++i) {
        const Row& row = rows_[i];
        const LSuiteEntry& entry = entries_[i];
        // Skips rows outside the area to be redrawn, which saves laying out their descriptions
        // again.
        if (row.area.bottom() < dirty.y || row.area.y > dirty.bottom()) continue;
        const bool isHovered = hovered_.row == static_cast<int>(i);
        const double width = row.button.x - kTextToButton - kTextLeft;
        look::drawText(context.Native(), entry.program->title,
                       {kTextLeft, row.area.y, width, row.descriptionTop - row.area.y},
                       Font::system(kTitleSize, isHovered), ToNativeColor(kTitle));
        const platform::Colour color = isHovered ? ToNativeColor(kHoveredDescription) : look::kText;
        context.Native().draw(LayOutDescription(entry, width, color), {kTextLeft, row.descriptionTop});
        // The row counts as hovered anywhere in its area, but the button lights up only while the
        // pointer is on it.
        PaintButton(context, row, entry.isInstalled, isHovered && hovered_.isButton);
    }
}

void LSuiteProgramTile::PaintButton(LPaintContext& context, const Row& row, bool isInstalled, bool isHovered) const {
    // While the mouse is held and leaves the button, the button looks released again. This agrees
    // with OnLButtonUp, which starts nothing there.
    const bool isPressed = isHovered && pressed_ == hovered_.row;
    LGuiColor color = isInstalled ? kInstalled : kMissing;
    if (isPressed) {
        color = Change(color, 1, -10, -40, -30);
    } else if (isHovered) {
        color = Change(color, 1, 30, 30, 30);
    }
    const Rect& area = row.button;
    // The gradient runs from 5% brighter at the top to 13% darker at the bottom, based on the
    // colour already changed for hovering or pressing.
    const auto brush = LinearGradientBrush({area.x, area.y}, {area.x, area.bottom()},
                                           {{Change(color, 1.05), 0}, {Change(color, 0.87), 1}});
    context.FillRoundRect(brush, area.x, area.y, area.w, area.h, look::kRadius);
    look::drawOutline(context.Native(), area, ToNativeColor(isPressed ? kPressedFrame : kFrame));
    look::drawText(context.Native(), isInstalled ? "Запустить" : "Установить", area,
                   Font::system(kDescriptionSize, true), look::kControl, platform::TextBox::Centre);
}

// Expects the point in the same coordinates as rows_. The gaps between the rows belong to no row
// and give the default spot with row -1.
LSuiteProgramTile::Spot LSuiteProgramTile::HitTest(Point at) const {
    const auto row = std::ranges::find_if(rows_, [&](const Row& each) { return each.area.contains(at); });
    if (row == rows_.end()) return {};
    return {static_cast<int>(row - rows_.begin()), row->button.contains(at)};
}

void LSuiteProgramTile::SetHovered(Spot spot) {
    // The exchange stores the new spot even if there is no view yet, so hovered_ stays correct.
    // With an unchanged spot the method ends here, which avoids a repaint for each mouse move.
    if (std::exchange(hovered_, spot) == spot || !GetView()) return;
    SetCursor(spot.isButton ? platform::Cursor::Hand : platform::Cursor::Arrow);
    std::string tip;
    if (spot.row >= 0) {
        const LSuiteEntry& entry = entries_[static_cast<size_t>(spot.row)];
        const char* const format = !spot.isButton ? "Нажмите, чтобы зайти на страницу %s"
                                   : entry.isInstalled ? "Нажмите, чтобы запустить %s"
                                                       : "Нажмите, чтобы установить и запустить %s";
        tip = FormatString(format, entry.program->title);
    }
    GetView()->setToolTip(tip);
    Invalidate();
}

void LSuiteProgramTile::OnMouseMove(Point at) { SetHovered(HitTest(at)); }

void LSuiteProgramTile::OnLButtonDown(Point at) {
    const Spot spot = HitTest(at);
    // The press may come without a move before it, so the highlight is brought up to date first.
    SetHovered(spot);
    pressed_ = spot.isButton ? spot.row : -1;
    Invalidate();
    // A page opens on the press, while a button waits for the release, so that the user can still
    // move away from it.
    if (spot.row >= 0 && !spot.isButton) onOpenPage(entries_[static_cast<size_t>(spot.row)]);
}

void LSuiteProgramTile::OnLButtonUp(Point at) {
    const Spot spot = HitTest(at);
    const int pressed = std::exchange(pressed_, -1);
    Invalidate();
    // Press and release must hit the same button. Pressed in row 2 and released on the button of
    // row 3, the spots {2, true} and {3, true} differ and nothing starts.
    if (pressed >= 0 && spot == Spot{pressed, true}) onStart(entries_[static_cast<size_t>(pressed)]);
}

void LSuiteProgramTile::OnRButtonDown(Point at) {
    SetHovered(HitTest(at));
    if (hovered_.isButton) ShowLaunchMenu(*this, onStart, entries_[static_cast<size_t>(hovered_.row)]);
}

// The tasks

double LSuiteTasksPanel::GetNaturalHeight() { return kHeadlineHeight + kMostTasks * kTaskHeight + UnitY(0.5); }

void LSuiteTasksPanel::Show(std::vector<LSuiteEntry> tasks) {
    // As in the program list, the old index must go before the tasks are replaced.
    SetHovered(-1);
    tasks_ = std::move(tasks);
    Invalidate();
}

// Paint and HitTest share this geometry, so a click hits the line that is drawn there. Index 2
// starts below the headline and two task lines.
Rect LSuiteTasksPanel::GetLine(size_t index) const {
    const double top = kHeadlineHeight + static_cast<double>(index) * kTaskHeight;
    return {kTaskLeft, top, GetWidth() - 2 * kTaskLeft, kTaskHeight};
}

void LSuiteTasksPanel::Paint(LPaintContext& context) {
    const Rect all{0, 0, GetWidth(), GetHeight()};
    platform::Painter& painter = context.Native();
    painter.fill(all, platform::Brush::solid(look::kControl));
    look::drawOutline(painter, all, look::kOutline);
    look::drawText(painter, "Избранные задачи", {UnitX(1.7), 2, all.w - UnitX(3.4), kHeadlineHeight - 2},
                   Font::system(kHeadlineSize, true), look::kText);
    const platform::Image icon = LoadResourceImage(LPicture::SuiteProgram);
    for (size_t i = 0; i < tasks_.size(); ++i) {
        const bool isHovered = hovered_ == static_cast<int>(i);
        const Rect line = GetLine(i);
        context.DrawImageScaled(icon, line.x, line.y + std::floor((line.h - kTaskIcon) / 2), kTaskIcon, kTaskIcon);
        const Font font = Font::system(kDescriptionSize, isHovered);
        // Relies on the rule that each entry has one task; an entry without tasks would be read
        // out of bounds here.
        const std::string text = tasks_[i].tasks[0]->text;
        const double left = line.x + kTaskIcon + UnitX(1);
        look::drawText(painter, text, {left, line.y, line.right() - left, line.h}, font,
                       ToNativeColor(isHovered ? kHoveredTask : kTask));
        if (tasks_[i].isInstalled) continue;
        // Measured with the font in use, so the gap before the note stays the same when hovering
        // changes the width of the text.
        const double noteLeft = left + std::ceil(platform::TextLayout(text, font).used().w) + kNoteGap;
        look::drawText(painter, "Установить", {noteLeft, line.y, line.right() - noteLeft, line.h},
                       Font::system(kDescriptionSize), ToNativeColor(kHoveredTask));
    }
}

int LSuiteTasksPanel::HitTest(Point at) const {
    for (size_t i = 0; i < tasks_.size(); ++i) {
        if (GetLine(i).contains(at)) return static_cast<int>(i);
    }
    return -1;
}

void LSuiteTasksPanel::SetHovered(int line) {
    if (std::exchange(hovered_, line) == line || !GetView()) return;
    SetCursor(line >= 0 ? platform::Cursor::Hand : platform::Cursor::Arrow);
    GetView()->setToolTip(
        line < 0 ? "" : FormatString("Нажмите, чтобы запустить %s", tasks_[static_cast<size_t>(line)].program->title));
    Invalidate();
}

void LSuiteTasksPanel::OnMouseMove(Point at) { SetHovered(HitTest(at)); }

void LSuiteTasksPanel::OnLButtonUp(Point at) {
    const int line = HitTest(at);
    // The line must also be the highlighted one, so a release on a line that hasn't been hovered
    // yet starts nothing.
    if (line >= 0 && line == hovered_) onStart(tasks_[static_cast<size_t>(line)]);
}

void LSuiteTasksPanel::OnRButtonDown(Point at) {
    SetHovered(HitTest(at));
    if (hovered_ >= 0) ShowLaunchMenu(*this, onStart, tasks_[static_cast<size_t>(hovered_)]);
}
