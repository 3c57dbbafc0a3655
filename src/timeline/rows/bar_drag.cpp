#include "timeline/rows/bar_drag.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "editor/slides/slide_pages.h"
#include "editor/slides/slide_volume.h"
#include "gui/paint/pictures.h"
#include "model/time_math.h"
#include "project/app_settings.h"
#include "timeline/rows/lines.h"
#include "timeline/rows/row_painter.h"

namespace {

constexpr double kSnapReach = 10;  // points
constexpr double kNearby = 3;      // in points; users can't tell nearer times from the end of a bar
constexpr double kHandle = 5;      // in points, on both sides of a bar's end
constexpr double kGrip = 12;       // points of a moved bar that stay within the composition, so that it can come back

// True for opacity or volume that fades in at the start of the bar, or out at its end: the keys are for the bar then,
// and not for the pictures or sounds of its clip.
bool FadesAtEnds(const MVObject& object, const MVNumberParameter& value, double least) {
    constexpr double kMoment = 50;  // in milliseconds; what only blinks doesn't change within that
    const auto start = static_cast<double>(object.inPoint), end = start + static_cast<double>(object.duration);
    const auto fades = [&](double edge, double beside) {
        return value.GetValueAtTime(edge) <= least && value.GetValueAtTime(beside) > value.GetValueAtTime(edge);
    };
    return fades(start, start + kMoment) || fades(end, end - kMoment);
}

MVDraggedBar Remember(const MVObject& object) {
    MVDraggedBar bar{object.Serial(), {object.inPoint, object.origin, object.duration}, IsClip(object)};
    // The source may be missing, or shorter than when it was cut.
    if (bar.isClip) bar.mediaLength = std::max(object.GetFullDuration(), object.inPoint + object.duration);
    bar.stillFrom = object.stillFrom;
    return bar;
}

// Limits the way of the bars, so that `grip` milliseconds of the pressed one stay within the composition, and at least
// one frame of those that are trimmed. Others may just leave it: clips in a row are moved by the length of one. Those
// that were outside, where nobody sees them, go along.
int64_t LimitOffset(std::span<const MVDraggedBar> bars, MVBarPart part, int64_t offset, int64_t grip, MVSerial pressed,
                    const MVSourceComposition& composition) {
    const int64_t frame = RoundToInteger(FrameLength(composition.format.frameRate));
    int64_t least = -kFarthestTime, most = kFarthestTime;
    for (const MVDraggedBar& bar : bars) {
        const int64_t start = bar.timing.GetStart();
        const bool isPressed = bar.object == pressed;
        const int64_t kept = isPressed                ? std::max(frame, std::min(grip, bar.timing.duration))
                             : part == MVBarPart::Bar ? 0
                                                      : frame;
        if (start >= composition.duration || start + bar.timing.duration <= 0) continue;
        if (part == MVBarPart::Bar || part == MVBarPart::End) {
            least = std::max(least, kept - start - bar.timing.duration);
        }
        if (part == MVBarPart::Bar || part == MVBarPart::Start) {
            most = std::min(most, composition.duration - kept - start);
        }
    }
    return std::clamp(offset, std::min<int64_t>(least, 0), std::max<int64_t>(most, 0));
}

// Adds those of `others` that are at least `distance` away from all `times`.
std::vector<int64_t> AddDistinct(std::vector<int64_t> times, std::span<const int64_t> others, int64_t distance) {
    std::ranges::sort(times);
    std::vector<int64_t> distinct;
    std::ranges::copy_if(others, std::back_inserter(distinct), [&](int64_t other) {
        const auto next = std::ranges::upper_bound(times, other - distance);
        return next == times.end() || *next >= other + distance;
    });
    times.insert(times.end(), distinct.begin(), distinct.end());
    return times;
}

// The objects that meet others: of those that are trimmed together, only the pressed one.
std::vector<const MVObject*> ListDragged(const MVSourceComposition& composition, MVSerial pressed, MVBarPart part) {
    std::vector<const MVObject*> dragged;
    for (const MVObject* object : composition.GetSelectedObjects()) {
        if (object->Has(MVObject::Locked) || (part != MVBarPart::Bar && object->Serial() != pressed)) continue;
        dragged.push_back(object);
    }
    return dragged;
}

// Frames aren't equally long in whole milliseconds. If the start of a clip's media moved by these, it would come a bit
// earlier with each move, until the frame before a cut is seen.
int64_t MoveByFrames(int64_t time, int64_t way, double frameRate) {
    if (IsNearZero(frameRate)) return time + way;
    const auto getStart = [=](int64_t frame) {  // also before the start of the composition
        return RoundToInteger(std::floor(static_cast<double>(frame) * 1000 / frameRate));
    };
    int64_t frame = RoundToInteger(std::floor(static_cast<double>(time) / 1000 * frameRate));
    if (getStart(frame + 1) <= time) ++frame;
    const int64_t frames = RoundToInteger(static_cast<double>(way) / 1000 * frameRate);
    return time + getStart(frame + frames) - getStart(frame);
}

// True if a slide does so then, and not only with selected objects
bool BeginsWithOthers(const MVSourceComposition& composition, double time) {
    bool hasOthers = false;
    VisitSlideKeys(composition, [&](const MVObject& object, MVPropertyId, const MVKey&, double keyTime) {
        hasOthers |= !object.selected && std::abs(keyTime - time) < 1;
    });
    return hasOthers;
}

using Span = std::pair<int64_t, int64_t>;  // start and end
constexpr Span kNothing{kFarthestTime, -kFarthestTime};

void Extend(Span& span, const MVObject& object) {
    span = {std::min(span.first, object.GetStart()), std::max(span.second, object.GetEnd())};
}

// From the first start to the last end of what is seen. What is mostly there during the clips doesn't count: a title
// may begin slightly before its photo.
Span FindRow(const std::vector<const MVObject*>& dragged) {
    Span clips = kNothing;
    for (const MVObject* object : dragged) {
        if (IsPicture(*object)) Extend(clips, *object);
    }
    Span row = clips;
    for (const MVObject* object : dragged) {
        const int64_t middle = object->GetStart() + object->duration / 2;
        if (!IsNeverSeen(*object) && (middle < clips.first || middle >= clips.second)) Extend(row, *object);
    }
    return row;
}

// Lists the offsets by which the dragged objects meet others of their kind: one begins where the other ends. Of all
// that move together, the first and the last one count. Drawn slides beside clips belong to their `row`. What lies less
// than `nearby` beside an offset by which clips meet, or begin with the composition, is left out: the background would
// flash up for some frames.
std::vector<int64_t> ListMeetings(const MVSourceComposition& composition, MVSerial pressed, MVBarPart part,
                                  const Span& row, int64_t nearby) {
    const auto getKind = [](const MVObject& object) {  // of objects that users put one after the other
        return IsPicture(object) ? MVNodeType::VideoObject : object.Type();
    };
    const double rate = composition.format.frameRate;
    std::map<MVNodeType, Span> spans;
    for (const MVObject* object : ListDragged(composition, pressed, part)) {
        Extend(spans.try_emplace(getKind(*object), kNothing).first->second, *object);
    }
    if (spans.contains(MVNodeType::VideoObject)) spans[MVNodeType::VideoObject] = row;
    std::vector<int64_t> beginning, clips, others;
    const auto add = [=](std::vector<int64_t>& offsets, int64_t offset) {
        // Those that meet already are being moved away from each other, perhaps only by a frame.
        if (std::abs(offset) >= FrameLength(rate) - 1) offsets.push_back(offset);
    };
    for (const MVObject& other : composition.Objects()) {
        const auto span = spans.find(getKind(other));
        if (other.selected || span == spans.end()) continue;
        std::vector<int64_t>& offsets = span->first == MVNodeType::VideoObject ? clips : others;
        if (part != MVBarPart::End) add(offsets, GetNextStart(other, rate) - span->second.first);
        if (part != MVBarPart::Start) add(offsets, other.GetStart() - span->second.second);
    }
    const auto dragged = spans.find(MVNodeType::VideoObject);
    if (dragged != spans.end() && part != MVBarPart::End) add(beginning, -dragged->second.first);
    return AddDistinct(AddDistinct(beginning, clips, nearby), others, nearby);
}

// The starts that lie between frames of objects that aren't dragged, in order: slides can last as long as their words.
std::vector<int64_t> ListStartsBetweenFrames(const MVSourceComposition& composition) {
    std::vector<int64_t> starts;
    for (const MVObject& object : composition.Objects()) {
        const int64_t start = object.GetStart();
        const bool isOnFrame = TimeOnFrame(static_cast<double>(start), composition.format.frameRate) == start;
        if (!object.selected && !IsNeverSeen(object) && !isOnFrame) starts.push_back(start);
    }
    std::ranges::sort(starts);
    return starts;
}

// What would end with the frame in which one of `starts` lies ends then instead: until that frame, the next slide would
// show both.
void EndWithNext(const MVDraggedBar& bar, std::span<const int64_t> starts, double frameRate, MVObjectTiming& timing) {
    const int64_t end = timing.GetStart() + timing.duration;
    const auto next = std::ranges::upper_bound(starts, end - RoundToInteger(FrameLength(frameRate)));
    const bool isWhole = bar.isClip && timing.inPoint + timing.duration >= bar.mediaLength;
    if (next == starts.end() || isWhole) return;
    if (*next > timing.GetStart() && *next < end) timing.duration = *next - timing.GetStart();
}

// The other way round: what would begin with the frame in which one of `starts` lies begins then, too. It would be seen
// over the slide before.
void StartWithOthers(std::span<const int64_t> starts, double frameRate, MVObjectTiming& timing) {
    const int64_t start = timing.GetStart();
    const auto next = std::ranges::upper_bound(starts, start);
    if (next == starts.end() || static_cast<double>(*next - start) > FrameLength(frameRate) - 2) return;
    if (*next - start >= timing.duration) return;
    timing.inPoint += *next - start;
    timing.duration -= *next - start;
}

}  // namespace

std::optional<MVBarPart> HitBarPart(const MVBarExtent& bar, double x) {
    const double inside = std::min(kHandle, (bar.right - bar.left) / 4);  // leaves room to grab short bars
    if (x > bar.left - kHandle && x < bar.left + inside) return MVBarPart::Start;
    if (x > bar.right - inside && x < bar.right + kHandle) return MVBarPart::End;
    if (x >= bar.left && x < bar.right) return MVBarPart::Bar;
    if (x >= bar.mediaLeft && x < bar.mediaRight) return MVBarPart::Media;
    return {};
}

MVObjectTiming ComputeDraggedTiming(const MVDraggedBar& bar, MVBarPart part, int64_t offset, double frameRate) {
    const auto& [inPoint, origin, duration] = bar.timing;
    const int64_t start = bar.timing.GetStart(), end = start + duration;
    const int64_t frame = std::max<int64_t>(1, static_cast<int64_t>(FrameLength(frameRate)));
    const int64_t least = std::min(frame, duration);
    const int64_t mediaEnd = bar.isClip ? origin + bar.mediaLength : kFarthestTime;
    const auto onFrame = [=](int64_t time, int64_t from, int64_t to) {  // a limit may lie between frames
        to = std::max(from, to);
        return std::clamp(TimeOnFrame(static_cast<double>(std::clamp(time, from, to)), frameRate), from, to);
    };
    MVObjectTiming timing = bar.timing;
    switch (part) {
        case MVBarPart::Bar: {
            // It covers the frames at which it is seen. So bars that touch each other still do so when they are moved
            // together, even if the composition had another frame rate when they were cut.
            const auto toFrame = [=](int64_t time) { return FindFrameFrom(static_cast<double>(time), frameRate); };
            const int64_t movedTo = toFrame(start + offset);
            timing.origin += movedTo - start;
            // The parts of a cut clip all move by the same way. Otherwise, a millisecond of sound would be skipped or
            // come twice where they meet.
            if (bar.isClip && inPoint > 0) {
                const int64_t media = MoveByFrames(origin, offset, frameRate);
                timing.inPoint = std::clamp<int64_t>(movedTo - media, 0, bar.mediaLength - 1);
                timing.origin = movedTo - timing.inPoint;
            }
            timing.duration = std::min(toFrame(end + offset) - movedTo,
                                       bar.isClip ? bar.mediaLength - timing.inPoint : kFarthestTime);
            break;
        }
        case MVBarPart::Start: {
            // After a clip was moved, its source may begin slightly behind a frame, on which nothing would be seen. So
            // it moves there.
            const int64_t first = std::min(origin, start);
            const int64_t earliest =
                bar.isClip ? std::min(first, FindFrameFrom(static_cast<double>(first), frameRate)) : -kFarthestTime;
            const int64_t movedTo = onFrame(start + offset, earliest, end - least);
            const int64_t way = bar.isClip ? std::min<int64_t>(movedTo - first, 0) : movedTo - start;
            timing.origin += way;
            timing.inPoint = movedTo - timing.origin;
            timing.duration = std::min(end, mediaEnd + way) - movedTo;
            break;
        }
        case MVBarPart::End: timing.duration = onFrame(end + offset, start + least, mediaEnd) - start; break;
        case MVBarPart::Media:
            timing.origin = onFrame(origin + offset, std::min(end - bar.mediaLength, start), start);
            timing.inPoint = start - timing.origin;
            break;
    }
    timing.duration = std::max(timing.duration, frame);
    return timing;
}

// A clip may end between two frames, where its source ends. What follows begins on the earlier one: films with another
// frame rate would show the background in a gap. Rounded times may be two milliseconds early.
int64_t GetNextStart(const MVObject& object, double frameRate) {
    return TimeOfFrame(FrameSeenAt(object.GetEnd() + 2, frameRate), frameRate);
}

std::optional<int64_t> FindSnapOffset(std::span<const int64_t> times, std::span<const int64_t> targets, int64_t reach) {
    std::optional<int64_t> offset;
    int64_t nearest = reach + 1;
    for (const int64_t time : times) {
        for (const int64_t target : targets) {
            const int64_t distance = std::abs(target - time);
            if (distance >= nearest) continue;
            nearest = distance;
            offset = target - time;
        }
    }
    return offset;
}

MVBarDrag::MVBarDrag(MVEditorSession& session, const MVTimeScale& scale, MVSerial object, MVBarPart part, double x,
                     std::vector<int64_t> snapTimes, const std::vector<int64_t>& keyTimes)
    : session_(session),
      scale_(scale),
      object_(object),
      part_(part),
      pressedTime_(scale.ToTime(x)),
      start_({x, 0}),
      nearby_(RoundToInteger(kNearby * scale.GetMillisecondsPerPoint())),
      // The last key of an object often lies on its last frame: what should begin at its end would begin a frame early.
      snapTimes_(AddDistinct(std::move(snapTimes), keyTimes, nearby_)),
      row_(FindRow(ListDragged(*session.GetComposition(), object, part))),
      meetings_(part == MVBarPart::Media ? std::vector<int64_t>()
                                         : ListMeetings(*session.GetComposition(), object, part, row_, nearby_)),
      otherStarts_(ListStartsBetweenFrames(*session.GetComposition())),
      edit_(session,
            part == MVBarPart::Bar ? "Изменить позицию объекта на шкале времени" : "Изменить длительность объекта") {
    for (MVObject* selected : session.GetSelectedObjects()) {
        if (selected->Has(MVObject::Locked)) continue;
        bars_.push_back(Remember(*selected));
        for (const MVAnimationBase* mark : FindSlideMarks(*selected)) {
            // Else a caption that comes later would divide its slide there. But the first key of a movement goes along.
            const bool isOfSlide = mark->Id() == MVPropertyId::Anchor || selected->flags & kHasPoses;
            const bool stays = part == MVBarPart::Bar && isOfSlide && !IsPicture(*selected) &&
                               BeginsWithOthers(*session.GetComposition(), selected->origin + mark->CopyKeyTimes()[0]);
            if (stays || part == MVBarPart::Media) slideMarks_.insert(mark->Serial());
        }
        const MVNumberParameter &opacity = selected->GetTransform().GetOpacity(), &volume = selected->GetVolume();
        if (part == MVBarPart::Media && FadesAtEnds(*selected, opacity, 0.1)) fades_.insert(opacity.Serial());
        if (part == MVBarPart::Media && FadesAtEnds(*selected, volume, kSilentMusic)) fades_.insert(volume.Serial());
        for (const MVAnimationBase* parameter : CollectParameters(*selected)) {
            std::vector<double>& times = keyTimes_[parameter->Serial()] = parameter->CopyKeyTimes();
            for (double& time : times) time += static_cast<double>(selected->origin);
        }
    }
    if (part != MVBarPart::Bar || slideMarks_.empty()) return;
    const MVSourceComposition& composition = *session.GetComposition();
    for (const MVPage& page : ListPages(composition, ListSlides(composition))) pageStarts_.push_back(page.start);
}

void MVBarDrag::Move(const MVPointer& pointer) {
    MVSourceComposition* const composition = session_.GetComposition();
    if (!composition || !start_.HasBegun({pointer.at.x, 0})) return;
    if (!edit_.HasChanged()) composition->KeepObjects(false);  // the bar stands for the whole object
    int64_t offset = scale_.ToTime(pointer.at.x) - pressedTime_;
    if (!pointer.Has(LKey::Shift) && IsSnappingEnabled()) offset += Snap(offset);
    if (part_ == MVBarPart::Bar && offset != 0) offset = ComputeWay(offset, *composition);
    if (offset == offset_) return;
    offset_ = offset;
    const double rate = composition->format.frameRate;
    for (const MVDraggedBar& bar : bars_) {
        MVObject* const object = composition->FindObject(bar.object);
        if (!object) continue;
        const int64_t way =
            part_ == MVBarPart::Bar ? offset : LimitOffset({&bar, 1}, part_, offset, 0, 0, *composition);
        // A bar that comes back is as it was, even if it lay between frames.
        MVObjectTiming timing = way == 0 ? bar.timing : ComputeDraggedTiming(bar, part_, way, rate);
        const bool hasNewEnd = way != 0 && (part_ == MVBarPart::Bar || part_ == MVBarPart::End);
        if (hasNewEnd && !IsNeverSeen(*object)) EndWithNext(bar, otherStarts_, rate, timing);
        if (way != 0 && part_ == MVBarPart::Start && !IsNeverSeen(*object)) StartWithOthers(otherStarts_, rate, timing);
        if (timing == MVObjectTiming{object->inPoint, object->origin, object->duration}) continue;
        edit_.Change(*object);
        // The keys move with the bar, or with the media that slides below it. They stay in the composition while its
        // start is trimmed.
        const int64_t keyWay = part_ == MVBarPart::Bar     ? timing.GetStart() - bar.timing.GetStart()
                               : part_ == MVBarPart::Media ? timing.origin - bar.timing.origin
                                                           : 0;
        if (part_ != MVBarPart::End) PlaceKeys(*object, keyWay, timing.origin, rate);
        if (part_ == MVBarPart::Media && object->stillFrom > 0) object->stillFrom += timing.inPoint - object->inPoint;
        // A clip is played until its new end, unless it only stands still for a shorter time.
        const bool isPaused = way <= 0 && timing.inPoint + timing.duration > bar.stillFrom;
        if (part_ == MVBarPart::End) object->stillFrom = isPaused ? bar.stillFrom : 0;
        object->inPoint = timing.inPoint;
        object->origin = timing.origin;
        object->duration = timing.duration;
    }
    edit_.Step();
}

// All bars move by the same way, which leads the pressed one to a frame.
int64_t MVBarDrag::ComputeWay(int64_t offset, const MVSourceComposition& composition) const {
    const int64_t grip = RoundToInteger(kGrip * scale_.GetMillisecondsPerPoint());
    offset = LimitOffset(bars_, part_, offset, grip, object_, composition);
    const auto pressed = std::ranges::find(bars_, object_, &MVDraggedBar::object);
    if (pressed == bars_.end()) return offset;
    const int64_t start = pressed->timing.GetStart();
    return TimeOnFrame(static_cast<double>(start + offset), composition.format.frameRate) - start;
}

// Keys on frames stay on frames, though these aren't equally long in whole milliseconds: a key behind the start of its
// frame would be seen a frame late.
void MVBarDrag::PlaceKeys(MVObject& object, int64_t way, int64_t origin, double frameRate) const {
    const auto onFrame = [=](double time) { return static_cast<double>(TimeOnFrame(time, frameRate)); };
    for (MVAnimationBase* parameter : CollectParameters(object)) {
        const MVKeyList keys = parameter->KeyList();
        const auto pressed = keyTimes_.find(parameter->Serial());
        if (pressed == keyTimes_.end() || pressed->second.size() != keys.size()) continue;
        if (slideMarks_.contains(parameter->Serial())) {
            const double mark = FindMarkTime(pressed->second[0], static_cast<double>(origin + object.inPoint));
            keys[0].time = mark - static_cast<double>(origin);
            continue;
        }
        const int64_t ownWay = fades_.contains(parameter->Serial()) ? 0 : way;
        for (size_t i = 0; i < keys.size(); ++i) {
            const double lead = GetLeadToChange(pressed->second, i, frameRate);
            const double before = pressed->second[i] + lead, after = before + static_cast<double>(ownWay);
            keys[i].time = (onFrame(before) == before ? onFrame(after) : after) - lead - static_cast<double>(origin);
        }
    }
}

double MVBarDrag::FindMarkTime(double mark, double start) const {
    const auto findNext = [&](double time) { return std::ranges::upper_bound(pageStarts_, time + 1); };
    const auto next = findNext(start);
    return next == findNext(mark) || next == pageStarts_.begin() ? mark : next[-1];
}

void MVBarDrag::Finish(const MVPointer& pointer) {
    if (!start_.HasBegun({pointer.at.x, 0}) && onClick) onClick();
}

int64_t MVBarDrag::Snap(int64_t offset) const {
    const auto pressed = std::ranges::find(bars_, object_, &MVDraggedBar::object);
    if (pressed == bars_.end()) return 0;
    const int64_t start = pressed->timing.GetStart(), end = start + pressed->timing.duration;
    std::vector<int64_t> ends;  // only those that follow the pointer
    if (part_ == MVBarPart::Bar || part_ == MVBarPart::End) ends.push_back(end + offset);
    if (part_ == MVBarPart::Bar || part_ == MVBarPart::Start) ends.push_back(start + offset);
    const double pace = scale_.GetMillisecondsPerPoint();
    const int64_t reach = RoundToInteger(kSnapReach * pace);
    const std::optional<int64_t> nearest = FindSnapOffset(ends, snapTimes_, reach);
    const auto getWay = [=](int64_t meeting) { return std::abs(meeting - offset); };
    const auto meeting = std::ranges::min_element(meetings_, {}, getWay);
    if (meeting != meetings_.end() && getWay(*meeting) <= reach) {
        // The first or last one has to meet the clip, though the pressed one may be closer to it.
        const int64_t further = offset + nearest.value_or(0) - *meeting;
        const bool isSameTime = further == row_.first - start || further == row_.second - end;
        if (!nearest || isSameTime || getWay(*meeting) <= std::abs(*nearest) + nearby_) return *meeting - offset;
    }
    if (nearest || part_ != MVBarPart::Bar) return nearest.value_or(0);
    return FindSnapOffset(std::array{row_.second + offset, row_.first + offset}, snapTimes_, reach).value_or(0);
}

platform::Cursor MVBarDrag::GetBarCursor(MVBarPart part) {
    switch (part) {
        case MVBarPart::Bar: return platform::Cursor::Arrow;
        case MVBarPart::Media: return GetResourceCursor(LPicture::CursorSlipMedia);
        default: return platform::Cursor::LeftRight;
    }
}
