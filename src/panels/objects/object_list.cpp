/*
 * Shows the objects of the active composition as a tree of rows and handles the mouse on it.
 * Changes of the session arrive through `refresh_`, which rebuilds or repaints the rows; painting
 * and hit tests both work on `rows_` and the same row geometry. Mouse handlers bring the rows up
 * to date before they use a row index. A press on a selected row is held back in `pressed_` until
 * it turns out to be a click or a drag, and `drop_` holds the place that a drag would drop at, if
 * that is possible.
 */
#include "panels/objects/object_list.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "corelib/base/clock.h"
#include "corelib/settings/variants.h"
#include "editor/commands/selection_commands.h"
#include "editor_dialogs/object_menu.h"
#include "editor_dialogs/row_buttons.h"
#include "gui/paint/picture_ids.h"
#include "gui/units.h"
#include "paint/image_painter.h"
#include "platform/look.h"
#include "project/thumbnails.h"

using platform::Point;
using platform::Rect;
namespace look = platform::look;

namespace {

constexpr double kRowHeight = UnitY(1.3), kIconHeight = UnitY(1.2), kIconWidth = RoundToPoint(kIconHeight * 4 / 3);
constexpr double kTop = 4, kIndent = 20, kFold = 16, kGap = 4;
constexpr double kDragDistance = 4;
constexpr double kEdge = 20, kEdgeStep = 50;  // at this distance from an edge, a drag scrolls by kEdgeStep
constexpr int64_t kScrollPause = 300;         // in milliseconds: a drop may be meant for the row at the edge
constexpr size_t kMostThumbnails = 500;

constexpr LGuiColor kSelectedRow{221, 230, 248};  // the same colour as in the timeline

// Level 0 begins at 4 + 16 = 20, level 1 at 40, level 2 at 60. The fold mark takes the 16 to the
// left of the icon.
double GetX(const MVObjectRow& row) { return kGap + kFold + row.level * kIndent; }  // the left edge of the row's icon
double GetTop(size_t row) { return kTop + static_cast<double>(row) * kRowHeight; }
Rect GetFoldRect(const MVObjectRow& row, double top) {
    return {GetX(row) - kFold, top + (kRowHeight - kFold) / 2, kFold, kFold};
}

LGuiColor ToColor(platform::Colour colour) {
    // Expects channels from 0 to 1 and rounds them, so 0.5 becomes 128. Any transparency is lost.
    const auto channel = [](float value) { return static_cast<uint8_t>(std::lround(value * 255)); };
    return {channel(colour.r), channel(colour.g), channel(colour.b)};
}

MVFindThumbnail FindThumbnailsIn(MVManagerFileCache& cache) {
    // Just looks into the cache and makes nothing, so painting doesn't wait for thumbnails to be
    // created. The cache must outlive the returned function.
    return [&cache](const std::string& path) { return cache.Find(path, MVCacheKind::Thumbnail); };
}

}  // namespace

MVObjectList::MVObjectList(MVEditorSession& session)
    : LScrollPaintControl(false, true), session_(session), refresh_(session, [this](const MVChange& change) {
          // The list shows nothing that depends on the time, so playing or moving through the
          // composition costs no repaint.
          if (change.kind == MVChange::Time || change.isStep) return;
          // Relies on the order of the kinds: Structure and those after it can change the rows,
          // those before it only their looks.
          if (change.kind >= MVChange::Structure) {
              Rebuild();
          } else {
              Invalidate();
          }
          // Comes after Rebuild, since it looks for the selected objects in the new rows.
          ShowSelection();
      }) {
    // Undo keeps the thumbnails: asking for them again can take long if the files are on a network disk.
    projectReplaced_ = session.GetProject().willBeReplaced.Connect([this] {
        if (!session_.IsRestoring()) ForgetFiles();
    });
}

void MVObjectList::Rebuild() {
    const MVSourceComposition* const composition = session_.GetComposition();
    // Without a composition the list is empty, and Paint shows a hint instead.
    rows_ = composition ? ListObjectRows(*composition) : std::vector<MVObjectRow>();
    // The marked row may be gone. The next move of the drag finds the place again.
    drop_.reset();
    // Leaves room for drops below the last row.
    SetContentSize({0, rows_.empty() ? 0 : GetTop(rows_.size()) + kRowHeight});
    Invalidate();
}

void MVObjectList::ShowSelection() {
    // Scrolls only when the selection is new, so that other changes don't take the list away from
    // where the user has scrolled it.
    if (!HasNewSelection(session_, selected_)) return;
    std::vector<Rect> areas;
    for (size_t row = 0; row < rows_.size(); ++row) {
        // Objects without a row, such as those in a folded parent, add no area.
        if (!selected_.contains(rows_[row].object)) continue;
        areas.push_back({0, GetTop(row), 1, kRowHeight});
    }
    ScrollToAny(areas);
}

std::optional<size_t> MVObjectList::FindRow(Point at) const {
    // Rounds down rather than towards zero: a point in the margin above the first row gives -1,
    // not 0, and so finds no row.
    const double row = std::floor((at.y - kTop) / kRowHeight);
    if (row < 0 || row >= static_cast<double>(rows_.size())) return {};
    return static_cast<size_t>(row);
}

MVSerial MVObjectList::FindObjectAt(Point at) const {
    const auto row = FindRow(at);
    return row ? rows_[*row].object : 0;
}

// Painting

void MVObjectList::Paint(LPaintContext& context) {
    const Rect dirty = GetDirtyArea();
    context.FillRect(ToColor(look::kControl), dirty.x, dirty.y, dirty.w, dirty.h);
    if (rows_.empty() || !session_.GetComposition()) return PaintHint(context);
    // Only rows that touch the dirty area are painted. The limit at 0 is needed because the area
    // may begin in the top margin, and a negative number can't be converted to an index.
    const auto first = static_cast<size_t>(std::max(0.0, std::floor((dirty.y - kTop) / kRowHeight)));
    for (size_t row = first; row < rows_.size() && GetTop(row) < dirty.bottom(); ++row) PaintRow(context, row);
    // Painted last, so that the rows don't cover the mark.
    PaintDrop(context);
}

void MVObjectList::PaintHint(LPaintContext& context) const {
    // The hint names the buttons that the user really has, which depend on these two variants.
    const bool hasBin = IsVariantOn("Mediabin");
    const bool addsObjects = IsVariantOn("Addobjectstext");
    const char* const hint =
        !session_.GetComposition() ? "Нажмите кнопку Новая композиция, чтобы добавить ее."
        : hasBin && addsObjects
            ? "Перетащите медиафайлы на холст или нажмите Добавить объекты или Добавить текст на панели инструментов."
        : hasBin      ? "Перетащите медиафайлы на холст или нажмите Новый объект или Добавить текст на панели инструментов."
        : addsObjects ? "Нажмите Загрузить медиа, Добавить объекты или Добавить текст на панели."
                      : "Нажмите Загрузить медиа, Новый объект или Добавить текст на панели.";
    // The title stands on the middle line and the hint hangs below it, so the hint may wrap to
    // several lines without moving the title.
    const double width = GetWidth() - 2 * look::kMargin, middle = std::floor(GetHeight() / 2);
    context.SetTextColor(ToColor(look::kText));
    context.DrawTextFormatted(session_.GetComposition() ? "Композиция пуста." : "Проект пуст.",
                              {.align = LDrawTextFormat::Centre, .valign = LDrawTextFormat::Bottom}, look::kMargin, 0,
                              width, middle - kGap);
    context.SetTextColor(ToColor(look::kQuietText));
    context.DrawTextFormatted(hint, {.align = LDrawTextFormat::Centre, .wrap = true}, look::kMargin, middle, width,
                              GetHeight() - middle);
}

void MVObjectList::PaintRow(LPaintContext& context, size_t index) {
    const MVObjectRow& row = rows_[index];
    const MVSourceComposition& composition = *session_.GetComposition();
    const MVObject* const object = composition.FindObject(row.object);
    if (!object) return;  // the rows will be rebuilt soon
    const double x = GetX(row), y = GetTop(index);
    // Selection goes before hovering, so a selected row looks the same under the pointer.
    if (object->selected) {
        context.FillRect(kSelectedRow, 0, y, GetWidth(), kRowHeight);
    } else if (session_.GetHoveredObject() == row.object) {
        context.FillRect(ToColor(look::kWindow), 0, y, GetWidth(), kRowHeight);
    }
    // The lines come after the background, which would cover them, and before the fold mark and
    // the icon.
    PaintLines(context, index);
    if (row.hasChildren) {
        PaintImageToggle(context, {LPicture::RowUnfolded, LPicture::RowFolded, !row.isFolded}, GetFoldRect(row, y),
                         false);
    }
    context.DrawImageScaled(GetThumbnail(*object), x, y + (kRowHeight - kIconHeight) / 2, kIconWidth, kIconHeight);
    const double textX = x + kIconWidth + kGap;
    context.SetTextColor(ToColor(object->Has(MVObject::Locked) ? look::kDisabledText : look::kText));
    context.DrawTextFormatted(object->GetName(), {.valign = LDrawTextFormat::Middle, .trim = LDrawTextFormat::Ellipsis},
                              textX, y, GetWidth() - textX - kGap, kRowHeight);
}

// Draws the lines from parents to their children.
void MVObjectList::PaintLines(LPaintContext& context, size_t index) const {
    const LGuiColor color = ToColor(look::kOutline);
    const double y = GetTop(index), middle = std::floor(y + kRowHeight / 2);
    // The vertical line of a parent's children is 20 / 2 - 16 / 2 = 2 to the right of the parent's
    // icon edge: at 22 for level 0.
    const auto getTrunk = [](const MVObjectRow& parent) { return GetX(parent) + kIndent / 2 - kFold / 2; };
    const MVObjectRow& row = rows_[index];
    if (row.parent == MVObjectRow::kNone) return;
    const double x = getTrunk(rows_[row.parent]);
    // At the last child the line ends in the middle of the row; otherwise it goes on to the next
    // sibling.
    context.FillRect(color, x, y, 1, row.isLast ? middle - y : kRowHeight);
    // Ends at the fold mark, or just before the icon. In a row of level 1, it goes from 22 to 24
    // with a fold mark and from 22 to 38 without.
    context.FillRect(color, x, middle, GetX(row) - (row.hasChildren ? kFold : 2) - x, 1);
    // Climbs to the top level. Each ancestor with further siblings below needs its line carried
    // through this row, or the line would have a gap here.
    for (const MVObjectRow* above = &rows_[row.parent]; above->parent != MVObjectRow::kNone;) {
        const MVObjectRow& parent = rows_[above->parent];
        if (!above->isLast) context.FillRect(color, getTrunk(parent), y, 1, kRowHeight);
        above = &parent;
    }
}

void MVObjectList::PaintDrop(LPaintContext& context) const {
    if (!drop_) return;
    const auto row = std::ranges::find(rows_, drop_->object, &MVObjectRow::object);
    const LGuiBrush accent = SolidBrush(ToColor(look::kAccent));
    // No row belongs to a drop on empty space, so the line goes below the last row.
    if (row == rows_.end()) {
        context.FillRect(accent, kGap, GetTop(rows_.size()), GetWidth() - 2 * kGap, 2);
        return;
    }
    const double y = GetTop(static_cast<size_t>(row - rows_.begin()));
    if (drop_->place == MVObjectDrop::OnObject) {
        context.FrameRect(accent, nullptr, 1, y + 1, GetWidth() - 2, kRowHeight - 2, 2);
    } else {
        // Centred on the border between two rows, so a drop behind one row and a drop before the
        // next are marked at the same height.
        const double edge = drop_->place == MVObjectDrop::Before ? y : y + kRowHeight;
        context.FillRect(accent, GetX(*row), edge - 1, GetWidth() - GetX(*row) - kGap, 2);
    }
}

const platform::Image& MVObjectList::GetThumbnail(const MVObject& object) {
    const auto* const file = dynamic_cast<const MVMediaSource*>(object.GetSource());
    // Objects that show the same file share one image, and so do all objects of a type that have
    // no file.
    const std::string key = file ? file->path : std::to_string(static_cast<int>(object.Type()));
    if (const auto found = thumbnails_.find(key); found != thumbnails_.end()) return found->second;
    // Empties the whole cache rather than picking old entries. A returned reference may therefore
    // end with the next call, so use it at once.
    if (thumbnails_.size() >= kMostThumbnails) thumbnails_.clear();
    return thumbnails_[key] = MakeImage(MakeObjectPreview(object, FindThumbnailsIn(session_.GetFileCache())));
}

// Mouse

void MVObjectList::OnLButtonDown(Point at) {
    refresh_.RefreshNow();
    if (!session_.GetComposition()) return;
    const auto row = FindRow(at);
    // Serial 0 stands for empty space and deselects all.
    if (!row) return ClickObjectRow(session_, 0, MVPointer::Now(at));
    if (rows_[*row].hasChildren && GetFoldRect(rows_[*row], GetTop(*row)).contains(at)) {
        // Folding flips the flag directly and not through an edit, so it adds no undo step, and
        // the rows must be rebuilt here.
        session_.FindObject(rows_[*row].object)->flags ^= MVObject::Collapsed;
        return Rebuild();
    }
    pressedAt_ = at;
    // The capture brings the release of the button here even if the pointer has left the list.
    SetCapture();
    const MVSerial object = rows_[*row].object;
    const MVPointer pointer = MVPointer::Now(at);
    // The press may begin a drag of all selected objects.
    pressed_ = pointer.modifiers == 0 && session_.FindObject(object)->selected ? object : 0;
    // Otherwise the click counts at once, so that a drag that starts now takes the newly selected
    // objects along. Had a press on a selected row done the same, the rest of the selection would
    // be lost before the drag.
    if (!pressed_) ClickObjectRow(session_, object, pointer);
}

void MVObjectList::OnLButtonDblClk(Point at) {
    refresh_.RefreshNow();
    const auto row = FindRow(at);
    if (!row) return;
    // Two quick clicks on the fold mark count as two single ones: they fold and unfold.
    if (rows_[*row].hasChildren && GetFoldRect(rows_[*row], GetTop(*row)).contains(at)) return OnLButtonDown(at);
    OpenObjectRow(session_, rows_[*row].object);
}

void MVObjectList::OnLButtonUp(Point at) {
    // If a drag has begun, `pressedAt_` is empty, and the release is no longer a click.
    const MVSerial clicked = pressedAt_ ? pressed_ : 0;
    pressedAt_.reset();
    if (HasCapture()) ReleaseMouseCapture();
    if (clicked) ClickObjectRow(session_, clicked, {at});
}

void MVObjectList::FinishClick() {
    // Carries out a click that was held back, before the button is released. Clearing `pressed_`
    // keeps OnLButtonUp from doing it a second time.
    if (pressedAt_ && pressed_) ClickObjectRow(session_, std::exchange(pressed_, 0), {});
}

void MVObjectList::OnMouseMove(Point at) {
    if (pressedAt_) {
        // Small movements still belong to a click: 3 across and 2 down make 3.6 and don't start a
        // drag, while 3 and 3 make 4.2 and do.
        if (std::hypot(at.x - pressedAt_->x, at.y - pressedAt_->y) >= kDragDistance) StartObjectDrag();
    } else {
        UpdateHover(at);
    }
}

void MVObjectList::UpdateHover(Point at) {
    refresh_.RefreshNow();
    const MVSerial hovered = FindObjectAt(at);
    const MVObject* const object = session_.FindObject(hovered);
    const bool isLocked = object && object->Has(MVObject::Locked);
    if (isLocked) {
        const Point pointer = platform::pointer();
        tip_.ShowAtPoint(*GetView(), "Разблокировать объект для включения выделения",
                         {pointer.x + UnitX(1), pointer.y + UnitY(1)});
    } else {
        tip_.Hide();
    }
    // The hovered object lives in the session, where PaintRow reads it. Locked objects never
    // become hovered; they show the tip instead.
    session_.SetHoveredObject(isLocked ? 0 : hovered);
}

void MVObjectList::OnMouseLeave() {
    tip_.Hide();
    session_.SetHoveredObject(0);
}

void MVObjectList::OnRButtonDown(Point at) {
    refresh_.RefreshNow();
    const MVSerial pressed = FindObjectAt(at);
    tip_.Hide();
    // Locked objects get the menu too, though clicks don't select them. Empty space has none.
    if (pressed) ShowObjectMenu(session_, *this, {.object = pressed});
}

// Drags

void MVObjectList::StartObjectDrag() {
    // From here on, moves don't start the drag again, and the release doesn't click.
    pressedAt_.reset();
    // If all are selected, as after an import, there is no row onto which they could be dropped. So one is meant.
    const bool areAll = std::ranges::all_of(session_.GetComposition()->Objects(), &MVObject::selected);
    // Does the click that was held back, which leaves the pressed object selected, alone or with
    // its descendants. The selection is read only after that.
    if (areAll && pressed_) ClickObjectRow(session_, pressed_, {});
    const std::vector<MVObject*> selected = session_.GetSelectedObjects();
    // Happens if the press was on a locked object, which has deselected everything.
    if (selected.empty()) return;
    session_.GetComposition()->SelectObjects(&MVObject::selected);  // and no keys or parts
    MVDraggedObjects drag;
    for (const MVObject* object : selected) drag.objects.push_back(object->Serial());
    const std::vector<const MVObject*> shown(selected.begin(), selected.end());
    StartDrag(*GetView(), drag, MakeImage(MakeObjectsPreview(shown, FindThumbnailsIn(session_.GetFileCache()))));
}

// The upper and the lower quarter of a row stand for the gaps above and below it. There is no gap below an object with
// visible children, since those follow.
MVObjectDrop MVObjectList::FindDrop(Point at) const {
    const auto row = FindRow(at);
    if (!row)
        return at.y < kTop && !rows_.empty() ? MVObjectDrop{rows_[0].object, MVObjectDrop::Before} : MVObjectDrop();
    // From 0 at the top of the row to 1 at its bottom: 0.2 means before it, 0.5 onto it, and 0.8
    // behind it, or onto it if its children are visible.
    const double inRow = (at.y - GetTop(*row)) / kRowHeight;
    const bool showsChildren = rows_[*row].hasChildren && !rows_[*row].isFolded;
    const MVObjectDrop::Place place = inRow < 0.25                     ? MVObjectDrop::Before
                                      : inRow > 0.75 && !showsChildren ? MVObjectDrop::Behind
                                                                       : MVObjectDrop::OnObject;
    return {rows_[*row].object, place};
}

void MVObjectList::ShowDrop(const MVDraggedObjects& drag, Point at) {
    refresh_.RefreshNow();
    const Rect shown = GetVisibleArea();
    const bool isAbove = at.y < shown.y + kEdge, isAtEdge = isAbove || at.y > shown.bottom() - kEdge;
    const int64_t now = GetSteadyMilliseconds();
    // Entering the edge at 1000 ms only sets the next scroll to 1300. A call at 1310 scrolls by 50
    // and sets 1610. Leaving the edge sets 0, so the pause begins anew the next time.
    if (isAtEdge && nextScroll_ > 0 && now >= nextScroll_) ScrollTo({0, shown.y + (isAbove ? -kEdgeStep : kEdgeStep)});
    if (!isAtEdge || now >= nextScroll_) nextScroll_ = isAtEdge ? now + kScrollPause : 0;
    const MVObjectDrop drop = FindDrop(at);
    const auto possible = CanDropObjects(session_, drag, drop) ? std::optional(drop) : std::nullopt;
    // Moves within the same place repaint nothing. An impossible drop clears the mark.
    if (std::exchange(drop_, possible) != possible) Invalidate();
}

void MVObjectList::HideDrop() {
    drop_.reset();
    // Makes the next drag wait for the full pause at an edge again.
    nextScroll_ = 0;
    Invalidate();
}

void MVObjectList::Drop(const MVDraggedObjects& drag, Point at) {
    refresh_.RefreshNow();
    const MVObjectDrop drop = FindDrop(at);
    // Comes before the change, so that no mark is left on rows that are about to move. DropObjects
    // checks by itself whether the drop is possible.
    HideDrop();
    DropObjects(session_, drag, drop);
}
