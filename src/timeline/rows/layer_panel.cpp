/*
 * Shows the objects of a composition as lines that can be folded, with captions and values at the
 * left and a track of bars, keys and waveforms beside them. Rebuild turns the composition and the
 * set unfolded_ into lines_ and tops_, on which painting, hit tests, drops and scrolling rely. A
 * press goes through HitTest to a line and a spot; it then acts at once, starts a gesture, or
 * waits in pressed_ until it becomes a click or a drag. Edits reach the panel again as changes of
 * the session, which rebuild or repaint it. What is unfolded outlasts storing and undo through
 * WriteState and ReadState.
 */
#include "timeline/rows/layer_panel.h"

#include <algorithm>
#include <cmath>

#include "corelib/settings/variants.h"
#include "corelib/text/format.h"
#include "editor/commands/selection_commands.h"
#include "editor/edit.h"
#include "editor/messages.h"
#include "editor_dialogs/object_menu.h"
#include "editor_dialogs/object_menu_actions.h"
#include "gui/input/menu.h"
#include "model/time_math.h"
#include "timeline/keys/key_commands.h"
#include "timeline/keys/key_gestures.h"
#include "timeline/rows/bar_drag.h"
#include "timeline/rows/line_buttons.h"
#include "timeline/rows/row_commands.h"
#include "timeline/rows/row_painter.h"
#include "timeline/rows/row_state.h"
#include "timeline/rows/value_edits.h"

using platform::Point;
using platform::Rect;

namespace {

// kScrolled follows as 108. WriteState and ReadState have to agree on these numbers, so state that
// is stored already can't be read with others.
enum Field : uint16_t { kRows = 107, kScrolled };  // tags of the stored state

constexpr LGuiColor kBackground{244, 245, 247}, kHint{128, 136, 148}, kDropMark{237, 59, 31};
constexpr double kFieldMargin = 8;  // between the border of the input field and its text
// A pressed caption is dragged from this distance on, measured in a straight line: 3 points to the
// right and 3 down make 4.2, which is a drag, while 3 and 2 make 3.6 and remain a click.
constexpr double kDragDistance = 4;

// Times of objects, in composition time. What is dragged doesn't snap to itself: then, selected ones are left out.

std::vector<int64_t> CollectEnds(const MVSourceComposition& composition, bool isDragged) {
    const double rate = composition.format.frameRate;
    std::vector<int64_t> times;
    for (const MVObject& object : composition.Objects()) {
        if (isDragged && object.selected) continue;
        // The end is listed as the time at which a following object would begin, not as the raw
        // end. At 25 frames per second, a clip that ends at 1010 ms gives 1000, so that a bar that
        // snaps there leaves no gap.
        times.insert(times.end(), {object.GetStart(), GetNextStart(object, rate)});
    }
    return times;
}

// Keys count from the origin of their object, not from the start of its bar. With an origin of
// 2000, an in point of 500 and a key at 700, the bar starts at 2500 and the key lies at 2700.
// Times that several keys share are listed several times, in no particular order.
std::vector<int64_t> CollectKeyTimes(const MVSourceComposition& composition, bool isDragged) {
    std::vector<int64_t> times;
    for (MVObject& object : composition.Objects()) {
        if (isDragged && object.selected) continue;
        for (MVAnimationBase* parameter : CollectParameters(object)) {
            for (const MVKey& key : parameter->KeyList()) times.push_back(object.origin + RoundToInteger(key.time));
        }
    }
    return times;
}

}  // namespace

MVLayerPanel::MVLayerPanel(MVEditorSession& session, MVTimeScale& scale)
    : MVGestureControl(session, false, true), scale_(scale), refresh_(session, [this](const MVChange& change) {
          // An open input field belongs to what was shown before, so it's closed before the lines
          // below it are replaced.
          if (change.kind == MVChange::Replaced) field_.Cancel();
          // This relies on the order of the kinds: those from Selection upwards rebuild the lines,
          // Time may repaint just the cursor, and the others repaint without a new layout.
          if (change.kind >= MVChange::Selection) {  // renaming an object counts as a change of the selection
              Rebuild();
              // A step leaves the selection alone even if lines have disappeared. ShowSelection
              // comes last, since it needs the positions that Rebuild has just computed.
              if (!change.isStep) DeselectHiddenParts(session_, lines_, areTracksCovered_);
              ShowSelection();
          } else if (change.kind == MVChange::Time) {
              ShowTime();
          } else {
              Invalidate();
          }
      }) {
    // Shows the values of the new time.
    playing_ = session.GetPlayback().stateChanged.Connect([this] { Invalidate(); });
    drops_.Accept<MVDraggedRows>(
        [this](const MVDraggedRows& drag, Point at) {
            // The target is found with the lines as they are now, since the drop itself may change
            // the composition and thereby the lines. The mark is removed even if nothing can be
            // dropped here.
            const auto drop = FindRowDrop(session_, drag, lines_, tops_, at.y);
            ShowDrop({});
            if (drop) DropRows(session_, drag, *drop);
        },
        // Called repeatedly while the pointer rests, so that the rows continue to scroll.
        [this](const MVDraggedRows& drag, Point at) {
            // This strip reaches one line above and one below the pointer. So scrolling begins
            // while the pointer is still a line away from the border, and the next target is
            // visible before it's reached.
            ScrollIntoView({0, at.y - kTimelineLineHeight, 1, 2 * kTimelineLineHeight});
            ShowDrop(FindRowDrop(session_, drag, lines_, tops_, at.y));
        });
    drops_.Accept<MVDraggedLink>([this](const MVDraggedLink& link, Point at) {
        const MVMenuTarget target{session_, GetWindow(), link.object};
        const auto hit = HitTest(at);
        // The object of the line below the pointer becomes the parent. Beside all lines there is
        // no hit, and 0 is passed instead of a serial.
        if (session_.GetComposition() && target.Find()) AssignParent(target, hit ? lines_[hit->line].row.object : 0);
    });
    drops_.onLeave = [this] { ShowDrop({}); };
    showingParts_ = session.requests.Take<editor::ShowPartValues>([this](const editor::ShowPartValues& added) {
        const MVObject* const object = session_.FindObject(added.object);
        // The part is looked up again by its serial, and the request is ignored if the object or
        // the part doesn't exist. Whatever isn't a mask is shown as an effect.
        const MVModelNode* const part = object ? object->FindBySerial(added.part) : nullptr;
        if (part) ShowPart({added.object, As<MVMask>(part) ? MVRowId::Mask : MVRowId::Effect, added.part});
    });
}

// Lines

void MVLayerPanel::Rebuild() {
    const MVSourceComposition* const composition = session_.GetComposition();
    lines_.clear();
    if (composition) {
        for (const MVObject& object : composition->Objects()) {
            // Locked objects can't be unfolded, as PressFold refuses them, so one that gets locked
            // is folded here. Only the entry of the object itself is erased; those of its effects
            // and masks stay in the set.
            if (object.Has(MVObject::Locked)) unfolded_.erase({object.Serial()});
        }
        lines_ = ListTimelineLines(*composition, unfolded_);
    }
    // tops_ has one entry more than lines_: the top of each line, then the bottom of the last one.
    // Lines of 1, 3 and 1 units give 0, 1, 4 and 5 times the line height. HitTest, PaintSound and
    // ScrollToLines read the entry after a line, so both lists must change together. Without
    // lines, a single 0 remains.
    tops_.assign(1, 0);
    for (const MVTimelineLine& line : lines_) tops_.push_back(tops_.back() + line.height * kTimelineLineHeight);
    SetContentSize({0, tops_.back()});
    UpdateWaveforms();
    LookAtFiles();
    Invalidate();
}

void MVLayerPanel::UpdateWaveforms() {
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!composition || gesture_) return;  // during a drag the waveforms aren't updated
    std::vector<MVSerial> sounds;
    for (const MVTimelineLine& line : lines_) {
        if (line.row.kind == MVRowId::Sound) sounds.push_back(line.row.object);
    }
    waveforms_.Update(*composition, sounds);
}

void MVLayerPanel::LookAtFiles() {
    // A drag changes objects many times a second.
    constexpr std::chrono::seconds kRest(1);
    const auto now = std::chrono::steady_clock::now();
    const MVSourceComposition* const composition = session_.GetComposition();
    // A call within a second of the last look is dropped, not postponed; a later Rebuild tries
    // again. Forget sets the time back.
    if (!composition || now - lookedForFiles_ < kRest) return;
    lookedForFiles_ = now;
    // The set lists each file once, however many objects play it. Objects without a source, or
    // with one of another type, yield a null pointer from the cast and are skipped.
    std::set<std::string> paths;
    for (const MVObject& object : composition->Objects()) {
        const auto* const source = dynamic_cast<const MVMediaSource*>(object.GetSource());
        if (source) paths.insert(source->path);
    }
    look_.Start({paths.begin(), paths.end()});
}

void MVLayerPanel::ShowFiles(const std::vector<MVFileLook::File>& files) {
    std::set<std::string> missing;
    for (const MVFileLook::File& file : files) {
        // A version equal to a default one marks a file as missing.
        if (file.version == MVManagerFileCache::Version()) missing.insert(file.path);
    }
    // The exchange stores the new set and returns the old one, so the panel is only repainted if
    // they differ.
    if (std::exchange(missing_, missing) != missing) Invalidate();
    if (waveforms_.FindChangedFiles(files)) UpdateWaveforms();
}

// Both ways end with a new layout, but what follows differs: folding may hide selected parts,
// which are then deselected, while unfolding scrolls to what has appeared.
void MVLayerPanel::Unfold(const MVRowId& row, bool unfold) {
    if (unfold) {
        unfolded_.insert(row);
    } else {
        unfolded_.erase(row);
    }
    Rebuild();
    if (!unfold) return DeselectHiddenParts(session_, lines_, areTracksCovered_);
    const auto first = std::ranges::find(lines_, row, &MVTimelineLine::row);
    if (first == lines_.end()) return;
    // The lines inside the row end at the first one that isn't on a deeper level. For levels 0, 1,
    // 2, 1, 0, starting with the first line, this finds the fifth, and the four lines before it
    // are scrolled into view.
    const auto next =
        std::find_if(first + 1, lines_.end(), [&](const MVTimelineLine& other) { return other.level <= first->level; });
    ScrollToLines(static_cast<size_t>(first - lines_.begin()), static_cast<size_t>(next - lines_.begin()));
}

void MVLayerPanel::UnfoldAll(bool unfold) {
    unfolded_.clear();
    if (const MVSourceComposition* composition = session_.GetComposition(); unfold && composition) {
        for (const MVObject& object : composition->Objects()) {
            // Single effects and masks aren't unfolded, only their groups. Locked objects are
            // inserted here as well, but Rebuild takes them out again.
            for (const auto kind : {MVRowId::Object, MVRowId::Effects, MVRowId::Masks}) {
                unfolded_.insert({object.Serial(), kind});
            }
        }
    }
    Rebuild();
    if (!unfold) DeselectHiddenParts(session_, lines_, areTracksCovered_);
}

void MVLayerPanel::ShowPart(const MVRowId& part) {
    // All three levels are needed: the object, its group of effects or masks, and the part. If one
    // of those around it stayed folded, the part would have no line to scroll to.
    unfolded_.insert(
        {{part.object}, {part.object, part.kind == MVRowId::Mask ? MVRowId::Masks : MVRowId::Effects}, part});
    Rebuild();
    // If the part has no line, `first` equals the number of lines and `count` is 0. ScrollToLines
    // can still read tops_ there because of its additional entry. The lines that share the row of
    // the part are taken to follow each other.
    const auto first = static_cast<size_t>(std::ranges::find(lines_, part, &MVTimelineLine::row) - lines_.begin());
    const auto count = static_cast<size_t>(std::ranges::count(lines_, part, &MVTimelineLine::row));
    ScrollToLines(first, first + count);
}

// `end` is the line after the last one to show, and may equal the number of lines.
void MVLayerPanel::ScrollToLines(size_t first, size_t end) {
    ScrollIntoView({0, tops_[first], 1, tops_[end] - tops_[first]});
}

void MVLayerPanel::ShowSelection() {
    // During a gesture nothing scrolls to the selection, since the rows would move away below the
    // pointer.
    if (!HasNewSelection(session_, selected_) || gesture_) return;
    std::vector<Rect> areas;
    for (size_t i = 0; i < lines_.size(); ++i) {
        if (selected_.contains(lines_[i].row.object))
            // The caption is at the top. Lines with a waveform are higher.
            areas.push_back({0, GetTop(i), 1, kTimelineLineHeight});
    }
    ScrollToAny(areas);
}

// Unlike the times for a dragged bar, these include the selected objects. They aren't sorted, and
// may contain duplicates.
std::vector<int64_t> MVLayerPanel::CollectSnapTimes() const {
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!composition) return {};
    std::vector<int64_t> times = CollectEnds(*composition, false);
    const std::vector<int64_t> keys = CollectKeyTimes(*composition, false);
    times.insert(times.end(), keys.begin(), keys.end());
    return times;
}

std::optional<MVLayerPanel::Hit> MVLayerPanel::HitTest(Point at) const {
    // Finds the first top below the point; the line before it is hit. With tops 0, 20 and 60, a y
    // of 20 belongs to the second line, while 60 and -1 hit nothing. So a border belongs to the
    // line that begins there.
    const auto below = std::ranges::upper_bound(tops_, at.y);
    if (below == tops_.begin() || below == tops_.end()) return {};
    const auto line = static_cast<size_t>(below - tops_.begin() - 1);
    const Point inLine{at.x, at.y - tops_[line]};
    const double x = at.x - kTimelineCaptionWidth;
    // The mark of a key at the start of the track reaches over the captions, where `x` is
    // negative. There it counts as part of the track, or its left half couldn't be grabbed. If the
    // tracks are covered, the caption keeps this area.
    const bool isOnFirstKey =
        x < 0 && x > -kKeyMarkWidth && !areTracksCovered_ && IsOnKey(session_, lines_[line], scale_, x);
    return Hit{line, isOnFirstKey ? MVLineSpot::Track : FindSpot(lines_[line], inLine), inLine};
}

// The spot for the name is wider than the text itself. A double click on the text renames, while
// one beside it folds or unfolds the row.
bool MVLayerPanel::IsOnText(const Hit& hit) const {
    const double left = GetSpotRect(lines_[hit.line], MVLineSpot::Name).x;
    return hit.spot == MVLineSpot::Name && hit.at.x < left + LGuiFont().MeasureString(lines_[hit.line].caption).width;
}

void MVLayerPanel::HoverButton(const std::optional<Hit>& hit) {
    const bool isButton = hit && IsButton(hit->spot);
    // Everything that isn't a button is reduced to the same pair, so moving between such spots
    // repaints nothing.
    const auto now = isButton ? std::pair(hit->line, hit->spot) : std::pair(size_t{0}, MVLineSpot::None);
    const auto before = std::exchange(hoveredButton_, now);
    if (before == now) return;
    // The line that loses the highlight is repainted as well as the one that gets it. The former
    // index may come from before a Rebuild, when there were more lines, so it's checked.
    for (const auto& [line, spot] : {before, now}) {
        if (spot != MVLineSpot::None && line < lines_.size())
            Invalidate({0, tops_[line], kTimelineCaptionWidth, kTimelineLineHeight});
    }
}

// Painting

void MVLayerPanel::Paint(LPaintContext& context) {
    const Rect dirty = GetDirtyArea();
    context.FillRect(kBackground, dirty.x, dirty.y, dirty.w, dirty.h);
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!composition || lines_.empty()) return PaintHint(context);
    MVRowPainter painter(context, *composition, scale_, dirty);
    painter.areTracksCovered = areTracksCovered_;
    painter.isFileMissing = [this](const MVObject& object) {
        const auto* const source = dynamic_cast<const MVMediaSource*>(object.GetSource());
        return source && missing_.contains(source->path);
    };
    painter.lacksMemory = [this](const MVObject& object) {
        return session_.GetRender().LacksMemoryFor(object.Serial());
    };
    cursorX_ = MVRowPainter::GetCursorX(scale_, composition->currentTime);
    // Values are painted beside the captions. If only the strip of the cursor is painted, they
    // still show the former time, and ShowTime has to know that.
    if (dirty.x < kTimelineCaptionWidth) valuesTime_ = composition->currentTime;
    // The same width as that of the ruler, with or without a scroll bar.
    const double width = kTimelineCaptionWidth + scale_.width;
    // This is the line that contains the upper border of the dirty area. It would be -1 above the
    // first line, hence the maximum below; past the last line it equals the number of lines, and
    // the loop doesn't run.
    const auto first = std::ranges::upper_bound(tops_, dirty.y) - tops_.begin() - 1;
    for (auto line = static_cast<size_t>(std::max<ptrdiff_t>(first, 0)); line < lines_.size(); ++line) {
        if (tops_[line] >= dirty.bottom()) break;
        painter.hoveredButton = line == hoveredButton_.first ? hoveredButton_.second : MVLineSpot::None;
        painter.PaintLine(lines_[line], IsUnfolded(lines_[line].row), tops_[line], width);
        if (lines_[line].row.kind == MVRowId::Sound) PaintSound(context, line);
    }
    // The order decides what covers what: the grid lies over the lines, then come the cursor, the
    // mark for a drop, and at last what the gesture paints.
    painter.PaintFrameGrid(tops_.back(), width);
    painter.PaintCursor(tops_.back());
    if (drop_) context.FillRect(kDropMark, 0, drop_->y - 1, GetWidth(), 2);
    if (gesture_) gesture_.Get()->Paint(context);
}

// During playback, the line of the current time moves with each frame, but values are updated less often.
void MVLayerPanel::ShowTime() {
    constexpr int64_t kValuesStep = 100;  // milliseconds
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!composition) return;
    // With values painted at 1000 ms, playback at 1040 and 1080 only repaints the cursor, while
    // 1120 repaints everything. The absolute difference also covers jumps back. If nothing plays,
    // each change of the time repaints everything.
    const bool showsValues = std::abs(composition->currentTime - valuesTime_) >= kValuesStep;
    if (showsValues || !session_.GetPlayback().IsPlaying()) return Invalidate();
    const Rect shown = GetVisibleArea();
    // The first strip removes the line where it was painted last, the second one shows it at its
    // new place.
    for (const double x : {cursorX_, MVRowPainter::GetCursorX(scale_, composition->currentTime)}) {
        Invalidate({x, shown.y, 1, shown.h});
    }
}

void MVLayerPanel::PaintSound(LPaintContext& context, size_t line) {
    const MVObject* const object = session_.FindObject(lines_[line].row.object);
    const Rect track{kTimelineCaptionWidth, tops_[line] + 1, scale_.width, tops_[line + 1] - tops_[line] - 3};
    if (object) waveforms_.Paint(context, *object, scale_, track, GetDirtyArea(), GetScale());
}

void MVLayerPanel::CoverTracks(bool covered) {
    // The deferred call reads the member when it runs, not the value passed here. If the tracks
    // are covered and shown again before that, the last state counts.
    areTracksCovered_ = covered;
    Invalidate();
    // Other panes can't be told yet if a project is just being read.
    covering_.PostNotifyData([this] { DeselectHiddenParts(session_, lines_, areTracksCovered_); });
}

void MVLayerPanel::PaintHint(LPaintContext& context) const {
    if (!session_.GetComposition()) return;
    // The hint names the buttons that the user really sees, so each combination of the two
    // variants has its own text.
    const bool hasBin = IsVariantOn("Mediabin");
    const bool addsObjects = IsVariantOn("Addobjectstext");
    const char* const hint =
        hasBin && addsObjects ? "Композиция пуста.\nПеретащите медиафайлы на холст или нажмите Добавить объекты или "
                                "Добавить текст на панели инструментов."
        : hasBin              ? "Композиция пуста.\nПеретащите медиафайлы на холст или нажмите Новый объект или "
                                "Добавить текст на панели инструментов."
        : addsObjects
            ? "Композиция пуста.\nНажмите Загрузить медиафайлы, Добавить объекты или Добавить текст на панели."
            : "Композиция пуста.\nНажмите Загрузить медиафайл, Новый объект или Добавить текст на панели "
              "инструментов.";
    context.SetTextColor(kHint);
    // If the tracks are covered, the text is centred within the captions instead of the whole
    // width.
    context.DrawTextFormatted(hint, {.align = LDrawTextFormat::Centre, .wrap = true}, 0, kTimelineLineHeight,
                              areTracksCovered_ ? kTimelineCaptionWidth : GetWidth(), GetHeight());
}

// Mouse

void MVLayerPanel::OnLButtonDown(Point at) {
    const auto hit = HitTest(at);
    const MVPointer pointer = MVPointer::Now(at);
    if (!session_.GetComposition()) return;
    if (!hit) {
        DeselectAll(session_);
        return;
    }
    // This is a copy because selecting or editing can lead to Rebuild, which refills lines_ while
    // the line is still needed.
    const MVTimelineLine line = lines_[hit->line];
    switch (hit->spot) {
        case MVLineSpot::Fold: return PressFold(line);
        case MVLineSpot::Track: return PressTrack(*hit, pointer);
        case MVLineSpot::Name:
        case MVLineSpot::None:
            // Lines of properties react at once. Rows wait in pressed_, since the same press may
            // become a drag; ClickPressed or DragPressed decides later.
            if (!line.IsRow() && hit->spot == MVLineSpot::None) return ClickBesideName(session_);
            if (!line.IsRow()) return ClickLine(session_, line, pointer);
            [[fallthrough]];
        case MVLineSpot::ParentButton: pressed_ = Press{line, hit->spot, pointer}; return SetCapture();
        case MVLineSpot::FirstNumber:
        case MVLineSpot::SecondNumber: return PressNumber(line, hit->spot == MVLineSpot::SecondNumber, at);
        // Here and for the next spots, the selection comes first, so that the edit applies to the
        // objects of this line.
        case MVLineSpot::ProportionLock: SelectForEdit(session_, line); return ToggleProportionLock(session_, line);
        case MVLineSpot::Swatch: SelectForEdit(session_, line); return ChooseSwatch(session_, line, GetWindow());
        case MVLineSpot::NoFill: SelectForEdit(session_, line); return RemoveFill(session_, line);
        default: PressLineButton(session_, line, hit->spot);
    }
}

void MVLayerPanel::OnMouseMove(Point at) {
    if (pressed_) {
        const Point from = pressed_->pointer.at;
        // Until the pointer has moved far enough, a waiting press keeps everything else from
        // reacting: no hover, no tool tip and no other cursor.
        if (std::hypot(at.x - from.x, at.y - from.y) >= kDragDistance) DragPressed();
        return;
    }
    if (gesture_) {
        // Gestures on the track pass the width of the captions as their left border, and can
        // scroll the timeline at its edges. Dragging a number passes none.
        if (gestureLeft_ > 0) edgeScroll_.Follow(at.x - gestureLeft_);
        DragTo(at);
        // While the timer is armed, it does the scrolling. Otherwise each movement of the mouse
        // would add a step, and the rows would scroll faster the more the pointer trembles.
        if (!bandScroll_.armed()) ScrollWithBand();
        return ShowDurationTip(trimmed_);
    }
    const auto hit = HitTest(at);
    HoverButton(hit);
    const MVObject* const object = hit ? session_.FindObject(lines_[hit->line].row.object) : nullptr;
    const bool isOnBar = object && hit->spot == MVLineSpot::Track && lines_[hit->line].IsObjectRow();
    const auto part = isOnBar ? HitBarPart(GetBarExtent(*object, scale_), at.x) : std::nullopt;
    // The duration is only of interest where a press would change it or slide the media. The
    // middle of a bar, and everything beside it, counts as Bar here and hides the tip.
    ShowDurationTip(part.value_or(MVBarPart::Bar) != MVBarPart::Bar ? object->Serial() : 0);
    const bool isOnFold = object && hit->spot == MVLineSpot::Fold;
    GetView()->setToolTip(isOnFold ? GetFoldToolTip(lines_[hit->line].row)
                          : object ? GetSpotToolTip(*session_.GetComposition(), lines_[hit->line], hit->spot)
                                   : "");
    const bool isOnNumber = hit && (hit->spot == MVLineSpot::FirstNumber || hit->spot == MVLineSpot::SecondNumber);
    SetCursor(isOnNumber ? platform::Cursor::LeftRight : MVBarDrag::GetBarCursor(part.value_or(MVBarPart::Bar)));
    session_.SetHoveredObject(object ? object->Serial() : 0);
}

void MVLayerPanel::OnLButtonUp(Point at) {
    if (pressed_) {
        if (HasCapture()) ReleaseMouseCapture();
        return ClickPressed();
    }
    MVGestureControl::OnLButtonUp(at);
    SetCursor(platform::Cursor::Arrow);
    Invalidate();
}

void MVLayerPanel::OnLButtonDblClk(Point at) {
    const auto hit = HitTest(at);
    // Elsewhere the second click counts as another press, so that quick clicks on a button all
    // have an effect.
    if (!hit || (hit->spot != MVLineSpot::Name && hit->spot != MVLineSpot::None)) return OnLButtonDown(at);
    const MVTimelineLine line = lines_[hit->line];
    const MVObject* const object = session_.FindObject(line.row.object);
    if (!object || object->Has(MVObject::Locked)) return;
    if (!line.IsRow()) {
        if (line.editor != MVPropertyEditor::SourceText && onToggleCurves) onToggleCurves();
    } else if (IsOnText(*hit) && (line.row.kind == MVRowId::Object || line.row.kind == MVRowId::Mask)) {
        // The first click deselects an object that is selected alone.
        if (line.row.kind == MVRowId::Object && !object->selected) ClickLine(session_, line, {});
        field_.TypeName(hit->line);
    } else {
        Unfold(line.row, !IsUnfolded(line.row));
    }
}

void MVLayerPanel::OnMouseLeave() {
    HoverButton({});
    tip_.Hide();
    session_.SetHoveredObject(0);
}

void MVLayerPanel::OnCaptureLost() {
    pressed_.reset();
    MVGestureControl::OnCaptureLost();
}

void MVLayerPanel::OnGestureEnd() {
    // Resets what PressTrack has set for this gesture. ScrollWithBand returns early once
    // catchesKeys_ is false, so the rows don't scroll on after the release.
    tip_.Hide();
    trimmed_ = 0;
    catchesKeys_ = false;
    edgeScroll_.Stop();
}

// Presses and drags

// Unfolding an object also selects it, since the user probably wants to edit it next. Folding it deselects it.
void MVLayerPanel::PressFold(const MVTimelineLine& line) {
    const MVSourceComposition& composition = *session_.GetComposition();
    const MVObject* const object = composition.FindObject(line.row.object);
    if (!object || object->Has(MVObject::Locked)) return;
    const bool unfolds = !IsUnfolded(line.row);
    // The selection is only touched if it doesn't fit yet. A plain click selects the object that
    // unfolds; with Command, the click takes the folded one out of the selection and leaves others
    // selected.
    if (line.row.kind == MVRowId::Object && object->selected != unfolds) {
        const bool keepsObjects = !unfolds && composition.KeepsObjects();
        ClickLine(session_, line, {.modifiers = unfolds ? 0U : uint32_t{LKey::Command}});
        // Overrides what the click has done to this state: folding restores the value read before
        // it, and unfolding sets false.
        session_.GetComposition()->KeepObjects(keepsObjects);
    }
    const bool isPart = line.row.kind != MVRowId::Object;
    if (isPart && !composition.KeepsObjects()) session_.GetComposition()->KeepObjects();
    Unfold(line.row, unfolds);
}

const char* MVLayerPanel::GetFoldToolTip(const MVRowId& row) const {
    // Lacking memory matters more than the hint about folding, but it's only told on the row of
    // the object itself.
    if (row.kind == MVRowId::Object && session_.GetRender().LacksMemoryFor(row.object)) {
        return "Недостаточно кэш-памяти для визуализации этого объекта";
    }
    return IsUnfolded(row) ? "Свернуть" : "Развернуть";
}

void MVLayerPanel::PressTrack(const Hit& hit, const MVPointer& pointer) {
    const MVTimelineLine& line = lines_[hit.line];
    MVObject* const object = session_.FindObject(line.row.object);
    if (!object || object->Has(MVObject::Locked)) return;
    const double x = hit.at.x - kTimelineCaptionWidth;
    std::unique_ptr<MVGesture> gesture;
    // Keys are tried before bars because they can lie within a bar, where HitBarPart would take
    // the press.
    if (SelectKeyAt(session_, line, scale_, x, pointer)) {
        auto drag = std::make_unique<MVDragKeys>(session_, scale_, x);
        drag->onClick = [=, this] { SelectKeyAt(session_, line, scale_, x, pointer, true); };
        gesture = std::move(drag);
    } else if (const auto part = HitBarPart(GetBarExtent(*object, scale_), hit.at.x); part && line.IsObjectRow()) {
        const bool wasSelected = !SelectOnBarPress(session_, *object, pointer);
        trimmed_ = *part == MVBarPart::Bar ? 0 : object->Serial();
        const MVSourceComposition& composition = *session_.GetComposition();
        // This must follow SelectOnBarPress: selected objects are left out, and the pressed one
        // may have been selected just now. Otherwise the bar would snap to its own ends.
        std::vector<int64_t> snapTimes = CollectEnds(composition, true);
        for (const LTimeLineBookmark& bookmark : composition.bookmarks) snapTimes.push_back(bookmark.time);
        // The end of the composition, not its last frame: a bar that ended there would leave this frame empty.
        snapTimes.insert(snapTimes.end(), {0, composition.duration, composition.currentTime});
        auto drag = std::make_unique<MVBarDrag>(session_, scale_, object->Serial(), *part, x, std::move(snapTimes),
                                                CollectKeyTimes(composition, true));
        // If the press itself has selected the object, a click on release mustn't follow, since it
        // would deselect it again.
        if (wasSelected) drag->onClick = [=, this] { ClickLine(session_, line, pointer); };
        gesture = std::move(drag);
    } else {
        // With Shift, the keys caught by the band add to the selection.
        if (!pointer.Has(LKey::Shift)) DeselectAll(session_);
        catchesKeys_ = true;
        gesture = std::make_unique<MVCatchKeys>(
            scale_, Point{x, pointer.at.y}, [this](Rect area) { SelectKeysIn(session_, lines_, tops_, scale_, area); });
    }
    // The gestures count x from the start of the track, so the width of the captions is passed as
    // the left border.
    StartGesture(std::move(gesture), kTimelineCaptionWidth);
}

void MVLayerPanel::ShowDurationTip(MVSerial serial) {
    // A serial of 0, as trimmed_ has while whole bars move, finds no object, so the tip is hidden.
    const MVObject* const object = session_.FindObject(serial);
    if (!object) return tip_.Hide();
    const Point pointer = platform::pointer();
    tip_.ShowAtPoint(*GetView(), FormatMillisecondsText(object->duration), {pointer.x, pointer.y + UnitY(1.23)});
}

void MVLayerPanel::DragTo(Point at) {
    Point reached = at;
    if (catchesKeys_) {  // only keys that are shown, until the track has scrolled
        const Rect shown = GetVisibleArea();
        reached = {std::clamp(at.x, kTimelineCaptionWidth, kTimelineCaptionWidth + scale_.width),
                   std::clamp(at.y, shown.y, shown.bottom())};
    }
    MoveGesture(reached);
    // The real position is kept, not the limited one: ScrollWithBand has to see whether the
    // pointer has left the visible area.
    draggedTo_ = at;
    Invalidate();
}

void MVLayerPanel::ScrollWithBand() {
    // This makes 200 points per second at most, while the pointer rests above or below the rows.
    constexpr double kStep = 10, kInterval = 0.05;  // in points and in seconds
    if (!gesture_ || !catchesKeys_) return;
    const double before = GetVisibleArea().y;
    const bool isAbove = draggedTo_.y < before, isBelow = draggedTo_.y >= GetVisibleArea().bottom();
    if (!isAbove && !isBelow) return bandScroll_.stop();
    ScrollTo({0, before + (isAbove ? -kStep : kStep)});
    // Close to the end of the rows, the way is shorter than a step. At the end it's 0, and the
    // band has nothing more to reach.
    const double way = GetVisibleArea().y - before;
    if (way == 0) return;
    DragTo({draggedTo_.x, draggedTo_.y + way});  // the rows move, while the pointer stays in place
    bandScroll_.start(kInterval);
}

// Captions

void MVLayerPanel::ClickPressed() {
    // The press is taken out first, so that nothing that the click sets off finds it still
    // waiting.
    const Press press = *std::exchange(pressed_, {});
    if (!session_.GetComposition()) return;
    if (press.spot == MVLineSpot::ParentButton) return ShowParentMenu(session_, *this, press.line.row.object);
    ClickLine(session_, press.line, press.pointer);
}

void MVLayerPanel::FinishClick() {
    const MVObject* const object = pressed_ ? session_.FindObject(pressed_->line.row.object) : nullptr;
    if (!object || pressed_->spot == MVLineSpot::ParentButton) return;
    const MVRowId::Kind kind = pressed_->line.row.kind;
    const bool isWhole = kind == MVRowId::Object || kind == MVRowId::Sound;
    // A click that would deselect the object still waits for the release, since the press may yet
    // become a drag of the selected rows. Other clicks on rows are carried out now, without
    // waiting.
    if (isWhole && IsDeselectedByClick(*session_.GetComposition(), *object, pressed_->pointer)) return;
    if (HasCapture()) ReleaseMouseCapture();
    ClickPressed();
}

void MVLayerPanel::DragPressed() {
    const Press press = *std::exchange(pressed_, {});
    const MVObject* const object = session_.FindObject(press.line.row.object);
    if (!object || object->Has(MVObject::Locked)) return;
    if (press.spot == MVLineSpot::ParentButton) {
        const std::string text = FormatString("Назначить родителя для %s", object->GetName());
        StartDrag(*GetView(), MVDraggedLink{object->Serial()}, MakeDragPicture(text, GetScale()));
    } else if (const auto drag = DragRow(session_, press.line.row)) {
        StartDrag(*GetView(), *drag, MakeDragPicture(GetDraggedNames(session_, *drag, lines_), GetScale()));
    }
}

void MVLayerPanel::AcceptDrops(LWindow& window, int id) { drops_.AttachToControl(window, id); }

void MVLayerPanel::ShowDrop(const std::optional<MVRowDrop>& drop) {
    // Called again and again while the pointer rests, this only repaints when the mark really
    // moves, appears or disappears.
    if (std::exchange(drop_, drop) != drop) Invalidate();
}

// Values

void MVLayerPanel::PressNumber(const MVTimelineLine& line, int index, Point at) {
    // `index` is 0 for the first number and 1 for the second, converted from the comparison in
    // OnLButtonDown. The callback below holds a copy of the line, since lines_ may be rebuilt
    // before it's called.
    SelectForEdit(session_, line);
    StartGesture(
        std::make_unique<MVDragNumber>(session_, line, index, at.x, [=, this] { field_.TypeNumber(line, index); }));
}

Rect MVLayerPanel::GetFieldRect(size_t line, MVLineSpot spot) const {
    const Rect at = GetSpotRect(lines_[line], spot);
    // The field begins a margin further left, so that its text lies exactly over the painted
    // number or name. A spot at 100 gives a field from 92, and the width grows by the same 8
    // points, so the right border stays. The result is in coordinates of the window, not of this
    // panel.
    const Point corner{at.x - kFieldMargin, at.y + GetTop(line)};
    const Point inWindow = GetWindow()->GetView()->fromScreen(GetView()->toScreen(corner));
    return {inWindow.x, inWindow.y, at.w + kFieldMargin, at.h};
}

// Menus

void MVLayerPanel::OnRButtonDown(Point at) {
    const auto hit = HitTest(at);
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!composition || !hit) return;
    const MVTimelineLine line = lines_[hit->line];
    if (line.IsRow()) return ShowRowMenu(*hit);
    // Only a click on the track chooses a time, moved to a frame. For a click on the caption it
    // stays empty, and the menu works at the current time.
    std::optional<int64_t> time;
    const double x = at.x - kTimelineCaptionWidth;
    const MVPointer alone;
    if (hit->spot == MVLineSpot::Track) {
        if (SelectKeyAt(session_, line, scale_, x, alone)) {
            return MakeKeyMenu(session_, line).ShowPopupMenuAtMouse(*this);
        }
        time = TimeOnFrame(static_cast<double>(scale_.ToTime(x)), composition->format.frameRate);
    }
    MVObject* const object = session_.FindObject(line.row.object);
    const bool hasSelectedKeys = object && !CollectSelectedParameters(*object).empty();  // the menu is for them, too
    if (!hasSelectedKeys) ClickLine(session_, line, alone, false);  // the text editor would be on top of the menu
    // The click may have led to the slide of the object.
    MakePropertyMenu(session_, line, time.value_or(composition->currentTime)).ShowPopupMenuAtMouse(*this);
}

void MVLayerPanel::ShowRowMenu(const Hit& hit) {
    const MVTimelineLine line = lines_[hit.line];
    const MVObject* const object = session_.FindObject(line.row.object);
    const bool isOnTrack = hit.spot == MVLineSpot::Track;
    if (!object) return;
    if (line.row.kind == MVRowId::Object) {
        // The caption stands for the whole bar. On the track, only the bar itself has a menu, not
        // the rest of its media or the empty space.
        const auto part = isOnTrack ? HitBarPart(GetBarExtent(*object, scale_), hit.at.x) : MVBarPart::Bar;
        if (!part || part == MVBarPart::Media) return;
        const auto objects = session_.GetComposition()->Objects();
        const auto isUnfolded = [this](const MVObject& each) { return IsUnfolded({each.Serial()}); };
        return ShowObjectMenu(session_, *this,
                              {.object = object->Serial(),
                               .place = MVObjectMenu::Timeline,
                               .canUnfoldAll = !std::ranges::all_of(objects, isUnfolded),
                               .canFoldAll = std::ranges::any_of(objects, isUnfolded)});
    }
    if (isOnTrack) return;
    // Rows of masks are selected as well, though only those of effects go on to a menu.
    ClickLine(session_, line, {});
    const bool isEffect = line.row.kind == MVRowId::Effect;
    if (!isEffect && line.row.kind != MVRowId::Effects) return;
    LMenu menu;
    menu.Add(isEffect ? "Удалить эффект" : "Удалить эффекты", [=, this] { RemoveEffects(session_, line.row); });
    menu.ShowPopupMenuAtMouse(*this);
}

// Stored state

void MVLayerPanel::Forget() {
    // Together with the empty lines_, this prepares for ReadState, which then finds no visible
    // rows and restores the stored scroll position. tops_ gets back its single 0 to match.
    lookedForFiles_ = {};
    unfolded_.clear();
    lines_.clear();
    tops_.assign(1, 0);
}

void MVLayerPanel::WriteState(LChunkFile& file) const {
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!composition) return;
    file.WriteContainer(kRows, [&] { WriteRowState(file, *composition, unfolded_); });
    file.WriteInt32(kScrolled, static_cast<int32_t>(GetVisibleArea().y));
}

void MVLayerPanel::ReadState(const LChunk& state) {
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!composition) return;
    std::set<MVSerial> shown;  // objects whose rows are visible; undo keeps them unfolded
    std::vector<MVTimelineLine> parts;
    // This has to happen before Rebuild replaces the lines: they tell which objects were visible,
    // and which effects and masks had which names.
    for (const MVTimelineLine& line : lines_) {
        shown.insert(line.row.object);
        if (line.IsRow() && line.row.part) parts.push_back(line);
    }
    std::optional<int64_t> scrolled;
    for (const LChunk& field : state) {
        if (field.tag == kRows) ReadRowState(field, *composition, shown, unfolded_);
        if (field.tag == kScrolled) scrolled = field.Integer();
    }
    Rebuild();
    KeepPartsUnfolded(std::move(parts));
    // Only a panel that was empty takes the stored position. After an undo, it stays where the
    // user has scrolled to. Rebuild comes earlier, since the content needs its height before it
    // can scroll.
    if (shown.empty()) ScrollTo({0, static_cast<double>(scrolled.value_or(0))});
}

// Undo makes effects and masks anew. They are recognized by their names.
void MVLayerPanel::KeepPartsUnfolded(std::vector<MVTimelineLine> parts) {
    if (parts.empty()) return;
    for (const MVTimelineLine& line : lines_) {
        const auto before = std::ranges::find_if(parts, [&](const MVTimelineLine& part) {
            return line.IsRow() && part.row.object == line.row.object && part.row.kind == line.row.kind &&
                   part.caption == line.caption;
        });
        if (before == parts.end()) continue;
        if (IsUnfolded(before->row)) {
            unfolded_.insert(line.row);
        } else {
            unfolded_.erase(line.row);
        }
        // Each former part is used once. So of two effects with the same name on one object, the
        // first new one takes the state of the first old one, and the second that of the second.
        parts.erase(before);
    }
    // The lines are rebuilt once after the loop, and not within it, where that would replace the
    // list being walked through.
    Rebuild();
}
