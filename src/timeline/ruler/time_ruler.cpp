/*
 * Draws the time ruler with its ticks, cached frames, bookmarks and the marker of the current
 * time, and turns mouse input into changes of them. Pressing the button starts a gesture that
 * passes each pointer position back to SetTimeByUser or MoveBookmark, which convert it to a time,
 * snap it unless Shift is held, and put it on a frame within the composition. The scale is held by
 * reference; the wheel changes it and reports that through onScaleChanged. The visible range is
 * also what WriteState and ReadStateField store and restore.
 */
#include "timeline/ruler/time_ruler.h"

#include <algorithm>
#include <cmath>

#include "editor/commands/selection_commands.h"
#include "editor/drag_start.h"
#include "editor/edit.h"
#include "gui/paint/pictures.h"
#include "model/time_math.h"
#include "model/timecode.h"
#include "project/app_settings.h"
#include "timeline/rows/bar_drag.h"
#include "timeline/ruler/ruler_ticks.h"

using platform::Point;

namespace {

constexpr LGuiColor kBackground{255, 255, 255}, kBand{235, 239, 246}, kLine{203, 208, 216};
constexpr LGuiColor kTick{152, 160, 172}, kLabel{99, 107, 120}, kMarker{237, 59, 31}, kReady{70, 190, 110};
constexpr double kBandShare = 0.6, kMajorTick = 8, kMinorTick = 4, kLabelPoints = 8.5;
constexpr double kBookmarkWidth = 11, kBookmarkHeight = 9, kSnapReach = 10, kMarkerReach = 12, kLongestLabel = 160;

// These numbers are tags in the stored state, so changing them would make state that was stored
// before unreadable.
enum Field : uint16_t { kVisibleStart = 121, kVisibleEnd };

class SetTime : public MVGesture {
public:
    explicit SetTime(MVTimeRuler& ruler) : ruler_(ruler) {}
    void Move(const MVPointer& pointer) override { ruler_.SetTimeByUser(pointer.at.x, !pointer.Has(LKey::Shift)); }
    platform::Cursor GetCursor() const override { return platform::Cursor::Hand; }

private:
    MVTimeRuler& ruler_;
};

// Moves one bookmark, identified by its index in the composition that was open at the start. One
// edit lasts for the whole drag, and nothing moves until `start_` reports that the pointer has
// begun to drag. The constructor needs an open composition.
class DragBookmark : public MVGesture {
public:
    DragBookmark(MVTimeRuler& ruler, MVEditorSession& session, size_t index, Point at)
        : ruler_(ruler),
          session_(session),
          composition_(session.GetComposition()->Serial()),
          index_(index),
          start_(at),
          edit_(session, "Изменение позиции закладки") {}
    void Move(const MVPointer& pointer) override {
        // A key may have opened another composition, which has bookmarks of its own.
        if (session_.GetProject().activeComposition != composition_ || !start_.HasBegun(pointer.at)) return;
        ruler_.MoveBookmark(edit_, index_, pointer.at.x, !pointer.Has(LKey::Shift));
    }
    platform::Cursor GetCursor() const override { return platform::Cursor::Hand; }

private:
    MVTimeRuler& ruler_;
    const MVEditorSession& session_;
    const MVSerial composition_;
    const size_t index_;
    MVDragStart start_;
    MVEdit edit_;
};

}  // namespace

MVTimeRuler::MVTimeRuler(MVEditorSession& session, MVTimeScale& scale) : MVGestureControl(session), scale_(scale) {}

// Painting

void MVTimeRuler::Paint(LPaintContext& context) {
    // With a height of 30, the band starts at 18. Ticks are centred on that edge, so a large one
    // covers 14 to 22.
    const double width = GetWidth(), height = GetHeight(), band = std::floor(height * kBandShare);
    context.FillRect(kBackground, 0, 0, width, height);
    context.FillRect(kBand, 0, band, width, height - band);
    const MVSourceComposition* const composition = session_.GetComposition();
    const platform::Rect dirty = GetDirtyArea();
    // Uses half of the longest label on each side, since a label can need repainting even though
    // its tick is outside the dirty area.
    const auto isDirty = [&](double x) {  // true if a label centred at x may reach into the dirty area
        return x >= dirty.x - kLongestLabel / 2 && x <= dirty.right() + kLongestLabel / 2;
    };
    if (composition) {
        const double rate = composition->format.frameRate;
        for (const int64_t time : session_.GetRender().Frames().GetTimes(composition->Serial())) {
            const double x = scale_.ToX(static_cast<double>(time));
            if (!isDirty(x)) continue;
            // At small scales a frame is narrower than a point, so the bar gets at least one. It
            // ends just above the bottom line, which is drawn later.
            context.FillRect(kReady, x, height - 3, std::max(scale_.ToX(time + FrameLength(rate)) - x, 1.0), 2);
        }
        context.SetFont(LGuiFont::System(kLabelPoints));
        context.SetTextColor(kLabel);
        for (const MVRulerTick& tick : ListRulerTicks(scale_, rate)) {
            const double x = std::floor(scale_.ToX(static_cast<double>(tick.time)));
            if (!isDirty(x)) continue;
            const double length = tick.label.empty() ? kMinorTick : kMajorTick;
            context.FillRect(kTick, x, band - length / 2, 1, length);
            // The first tick may lie before the visible part. Its label would be pushed to the
            // left edge below and stay there while the ruler scrolls.
            if (tick.label.empty() || x < 0) continue;
            const platform::Size size = context.MeasureText(tick.label);
            // Keeps the whole label in view: one that is 40 wide at x = 5 would start at -15 and
            // is moved to 2. The inner maximum keeps the limits in order if the ruler is narrower
            // than the label, as std::clamp requires.
            const double left = std::clamp(x - size.w / 2, 2.0, std::max(width - size.w - 2, 2.0));
            context.DrawTextFormatted(tick.label, {}, left, 2, size.w + 1, size.h);
        }
        for (const LTimeLineBookmark& bookmark : composition->bookmarks) PaintBookmark(context, bookmark);
        // Painted after the bookmarks, so that the marker stays visible where they overlap.
        PaintMarker(context, composition->currentTime);
    }
    context.FillRect(kLine, 0, height - 1, width, 1);
    context.FillRect(kLine, 0, 0, width, 1);
}

void MVTimeRuler::ShowTime() {
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!composition) return;
    // Starts from where the marker was last painted, not from the last time that was set, so the
    // old line is erased even after several calls without painting. Moving from 100 to 110
    // repaints 88 to 122; a jump of more than 48 points repaints everything.
    const double before = paintedMarkerX_, now = scale_.ToX(static_cast<double>(composition->currentTime));
    // Includes the frames that have been cached since the last call.
    const double left = std::min(before, now) - kMarkerReach;
    if (std::abs(now - before) > 4 * kMarkerReach) return Invalidate();
    Invalidate({left, 0, std::max(before, now) + kMarkerReach - left, GetHeight()});
}

void MVTimeRuler::PaintMarker(LPaintContext& context, int64_t time) {
    const double x = std::floor(scale_.ToX(static_cast<double>(time)));
    // Stored even if the marker is out of view, because ShowTime needs the position to find out
    // how far it has moved.
    paintedMarkerX_ = x;
    if (x < 0 || x > GetWidth()) return;
    context.FillRect(kMarker, x, 0, 1, GetHeight());
    const platform::Image grip = LoadResourceImage(LPicture::RulerMarker);
    context.DrawImage(grip, x - std::floor(grip.size().w / 2), GetHeight() - grip.size().h);
}

void MVTimeRuler::PaintBookmark(LPaintContext& context, const LTimeLineBookmark& bookmark) {
    static const LLineStyle dashes = {.dash = LLineStyle::Custom, .customDash = {3, 2}};
    const double x = std::floor(scale_.ToX(static_cast<double>(bookmark.time))), bottom = GetHeight() - 1;
    if (x < 0 || x > GetWidth()) return;
    context.StrokeLine(SolidBrush(bookmark.color), &dashes, x, 0, x, bottom, 1);
    // The half point centres the triangle on the dashed line, which is one point wide and starts
    // at x.
    context.FillPolygon(SolidBrush(bookmark.color), {{x + 0.5 - kBookmarkWidth / 2, bottom},
                                                     {x + 0.5, bottom - kBookmarkHeight},
                                                     {x + 0.5 + kBookmarkWidth / 2, bottom}});
}

// Mouse

int64_t MVTimeRuler::Snap(int64_t time, int bookmark) const {
    // A `bookmark` of -1 means that the current time is being set, and all bookmarks are targets.
    // Otherwise the dragged bookmark is left out, or it would snap to its own old place, and the
    // current time becomes a target instead. The caller must have checked that there is a
    // composition.
    std::vector<int64_t> targets = collectSnapTimes ? collectSnapTimes() : std::vector<int64_t>();
    const MVSourceComposition& composition = *session_.GetComposition();
    for (int i = 0; i < std::ssize(composition.bookmarks); ++i) {
        if (i != bookmark) targets.push_back(composition.bookmarks[static_cast<size_t>(i)].time);
    }
    if (bookmark >= 0) targets.push_back(composition.currentTime);
    // The reach is the same on the screen at each scale: at 20 milliseconds per point, 10 points
    // are 200 milliseconds.
    const int64_t reach = RoundToInteger(kSnapReach * scale_.GetMillisecondsPerPoint());
    return time + FindSnapOffset({&time, 1}, targets, reach).value_or(0);
}

void MVTimeRuler::SetTimeByUser(double x, bool snaps) {
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!composition) return;
    int64_t time = ToTime(x);
    if (snaps && IsSnappingEnabled()) time = Snap(time, -1);
    // Done after snapping, because a target may lie between two frames. The duration itself is
    // allowed as a time.
    time = std::clamp<int64_t>(TimeOnFrame(static_cast<double>(time), composition->format.frameRate), 0,
                               composition->duration);
    // Small movements within one frame end here, so they neither stop the playback nor call
    // onTimeSet.
    if (time == composition->currentTime) return;
    // Otherwise the sound of the old time would go on.
    if (session_.GetPlayback().IsPlaying()) session_.GetPlayback().Stop();
    session_.SetCurrentTime(time);
    if (onTimeSet) onTimeSet();
}

void MVTimeRuler::MoveBookmark(MVEdit& edit, size_t index, double x, bool snaps) {
    const MVSourceComposition* const composition = session_.GetComposition();
    // The index dates from the start of the drag, and the list may have become shorter since then.
    if (!composition || index >= composition->bookmarks.size()) return;
    int64_t time = ToTime(x);
    if (snaps && IsSnappingEnabled()) time = Snap(time, static_cast<int>(index));
    time = std::clamp<int64_t>(TimeOnFrame(static_cast<double>(time), composition->format.frameRate), 0,
                               composition->duration);
    // Returns before the edit is touched, so a drag that stays on the same frame changes nothing.
    if (time == composition->bookmarks[index].time) return;
    edit.ChangeComposition(MVChange::View).bookmarks[index].time = time;
    edit.Step();
}

// Pressing the mouse there doesn't change the current time yet, so the pointer needn't be exactly on the line.
bool MVTimeRuler::IsOnMarker(Point at) const {
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!composition) return false;
    const double distance = std::abs(scale_.ToX(static_cast<double>(composition->currentTime)) - at.x);
    const platform::Size grip = LoadResourceImage(LPicture::RulerMarker).size();
    // The line can be caught at any height within 2 points, but the wider grip only where it is
    // drawn, at the bottom.
    return distance <= 2 || (distance <= grip.w / 2 && at.y >= GetHeight() - grip.h);
}

// If several bookmarks overlap, returns the nearest one.
int MVTimeRuler::BookmarkAt(Point at) const {
    // Only the part below the band counts, so that a press among the labels sets the time even
    // above a bookmark.
    if (at.y < GetHeight() * kBandShare) return -1;
    const MVSourceComposition* const composition = session_.GetComposition();
    int found = -1;
    double nearest = kBookmarkWidth;
    for (int i = 0; composition && i < std::ssize(composition->bookmarks); ++i) {
        const int64_t time = composition->bookmarks[static_cast<size_t>(i)].time;
        const double x = scale_.ToX(static_cast<double>(time)), distance = std::abs(x - at.x);
        // The reach is 11 points to each side, twice the half width of the triangle, which makes
        // it easier to hit. With equal distances the earlier bookmark in the list wins. Bookmarks
        // outside the ruler are skipped, as in PaintBookmark.
        if (distance >= nearest || x < 0 || x > GetWidth()) continue;
        nearest = distance;
        found = i;
    }
    return found;
}

void MVTimeRuler::OnLButtonDown(Point at) {
    if (!session_.GetComposition()) return;
    const bool isOnMarker = IsOnMarker(at);
    // The marker takes precedence over a bookmark at the same place.
    const int bookmark = isOnMarker ? -1 : BookmarkAt(at);
    if (bookmark >= 0) {
        KeepSelected(session_);
        StartGesture(std::make_unique<DragBookmark>(*this, session_, static_cast<size_t>(bookmark), at));
    } else {
        StartGesture(std::make_unique<SetTime>(*this));
        // On the marker, the time waits for the first movement, so that a press beside the line
        // doesn't shift it. Elsewhere, the marker jumps to the pointer at once.
        if (!isOnMarker) MoveGesture(at);
    }
    ShowTip(at);
}

void MVTimeRuler::OnMouseMove(Point at) {
    if (gesture_) {
        edgeScroll_.Follow(at.x);
        MoveGesture(at);
    }
    SetCursor(gesture_ || IsOnMarker(at) || BookmarkAt(at) >= 0 ? platform::Cursor::Hand : platform::Cursor::Arrow);
    ShowTip(at);
}

void MVTimeRuler::ShowTip(Point at) {
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!composition || !GetView()) return;
    const double rate = composition->format.frameRate;
    const int bookmark = BookmarkAt(at);
    // A bookmark under the pointer comes before the current time, which is shown only during a
    // gesture. Otherwise the text stays empty.
    std::string text;
    if (bookmark >= 0) {
        const LTimeLineBookmark& shown = composition->bookmarks[static_cast<size_t>(bookmark)];
        text = shown.name + ": " + FormatTimecode(shown.time, rate);
    } else if (gesture_) {
        text = FormatTimecode(composition->currentTime, rate);
    }
    const platform::Rect place = GetScreenRect();
    tip_.ShowAtPoint(*GetView(), text, {place.x + at.x + kBookmarkWidth, place.bottom()});
}

void MVTimeRuler::OnGestureEnd() {
    tip_.Hide();
    edgeScroll_.Stop();
}

// Passes -1 as the bookmark if there is none under the pointer. IsOnMarker is false without a
// composition, so the current time is read only if there is one.
void MVTimeRuler::OnRButtonUp(Point at) {
    const int bookmark = BookmarkAt(at);
    if (bookmark >= 0) KeepSelected(session_);
    // A bookmark that is added at the marker gets its exact time.
    if (onMenu) onMenu(IsOnMarker(at) ? session_.GetComposition()->currentTime : ToTime(at.x), bookmark);
}

bool MVTimeRuler::OnMouseWheel(Point at, int delta) {
    // The event counts as handled even if the scale didn't change, but only a real change is
    // reported.
    if (scale_.ZoomByWheel(at.x, delta) && onScaleChanged) onScaleChanged();
    return true;
}

bool MVTimeRuler::OnMouseHWheel(Point, int delta) {
    if (scale_.ScrollByWheel(delta) && onScaleChanged) onScaleChanged();
    return true;
}

// Stored state

void MVTimeRuler::WriteState(LChunkFile& file) const {
    file.WriteInt32(kVisibleStart, static_cast<int32_t>(scale_.start));
    file.WriteInt32(kVisibleEnd, static_cast<int32_t>(scale_.end));
}

void MVTimeRuler::ReadStateField(const LChunk& field) {
    // Each call brings one field, so the range is complete only after both have been read. Other
    // tags are ignored.
    if (field.tag == kVisibleStart) scale_.start = std::max<int64_t>(field.Integer(), 0);
    if (field.tag == kVisibleEnd) scale_.end = field.Integer();
}
