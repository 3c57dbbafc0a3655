#include "timeline/rows/bar_drag.h"

#include <algorithm>
#include <cmath>

#include "gui/paint/pictures.h"
#include "model/time_math.h"
#include "project/app_settings.h"
#include "timeline/rows/lines.h"

namespace {

constexpr double kSnapReach = 10;  // points

MVDraggedBar Remember(const MVObject& object) {
    MVDraggedBar bar{object.Serial(), {object.inPoint, object.origin, object.duration}, IsClip(object)};
    if (bar.isClip) {  // if the source is missing, its length is taken from the object
        bar.mediaLength =
            object.GetSource() ? std::max(object.GetFullDuration(), object.duration) : object.inPoint + object.duration;
    }
    return bar;
}

}  // namespace

MVObjectTiming ComputeDraggedTiming(const MVDraggedBar& bar, MVBarPart part, int64_t offset, double frameRate) {
    const auto& [inPoint, origin, duration] = bar.timing;
    const int64_t frame = std::max<int64_t>(1, RoundToInteger(FrameLength(frameRate)));
    const int64_t mostTrimmed = duration - std::min(frame, duration);
    const int64_t end = bar.isClip ? bar.mediaLength : std::numeric_limits<int32_t>::max();  // the end of the source
    MVObjectTiming timing = bar.timing;
    switch (part) {
        case MVBarPart::Bar: timing.origin += offset; break;
        case MVBarPart::Start:
            offset = std::min(offset, mostTrimmed);
            if (bar.isClip) offset = std::max(offset, -inPoint);
            (bar.isClip ? timing.inPoint : timing.origin) += offset;
            timing.duration -= offset;
            break;
        case MVBarPart::End:
            offset = std::max(std::min(offset, end - inPoint - duration), -mostTrimmed);
            timing.duration += offset;
            break;
        case MVBarPart::Media:
            offset = std::clamp(offset, std::min<int64_t>(inPoint + duration - end, 0), std::max<int64_t>(inPoint, 0));
            timing.inPoint -= offset;
            timing.origin += offset;
            break;
    }
    const auto onFrame = [=](int64_t time) { return TimeOnFrame(static_cast<double>(time), frameRate); };
    const int64_t last = onFrame(timing.origin + timing.duration);
    timing.inPoint = onFrame(timing.inPoint);
    timing.origin = onFrame(timing.origin);
    timing.duration = std::max(last - timing.origin, frame);
    return timing;
}

int64_t FindSnapOffset(std::span<const int64_t> times, std::span<const int64_t> targets, int64_t reach) {
    int64_t offset = 0, nearest = reach + 1;
    for (const int64_t time : times) {
        for (const int64_t target : targets) {
            const int64_t distance = std::abs(target - time);
            if (distance == 0 || distance >= nearest) continue;
            nearest = distance;
            offset = target - time;
        }
    }
    return offset;
}

MVBarDrag::MVBarDrag(MVEditorSession& session, const MVTimeScale& scale, MVSerial object, MVBarPart part, double x,
                     std::vector<int64_t> snapTimes)
    : session_(session),
      scale_(scale),
      object_(object),
      part_(part),
      pressedTime_(scale.ToTime(x)),
      snapTimes_(std::move(snapTimes)),
      edit_(session,
            part == MVBarPart::Bar ? "Изменить позицию объекта на шкале времени" : "Изменить длительность объекта") {
    for (const MVObject* selected : session.GetSelectedObjects()) {
        if (!selected->Has(MVObject::Locked)) bars_.push_back(Remember(*selected));
    }
}

void MVBarDrag::Move(const MVPointer& pointer) {
    int64_t offset = scale_.ToTime(pointer.at.x) - pressedTime_;
    if (!pointer.Has(LKey::Shift) && IsSnappingEnabled()) offset += Snap(offset);
    const MVSourceComposition* const composition = session_.GetComposition();
    if (offset == offset_ || !composition) return;
    offset_ = offset;
    for (const MVDraggedBar& bar : bars_) {
        MVObject* const object = composition->FindObject(bar.object);
        if (!object) continue;
        const MVObjectTiming timing = ComputeDraggedTiming(bar, part_, offset, composition->format.frameRate);
        if (timing == MVObjectTiming{object->inPoint, object->origin, object->duration}) continue;
        edit_.Change(*object);
        if (part_ == MVBarPart::Start) {  // keeps the keys at the same composition time
            const auto shift = static_cast<double>(timing.origin - object->origin);
            for (MVAnimationBase* parameter : CollectParameters(*object)) parameter->MapKeyTimes(shift, 1);
        }
        object->inPoint = timing.inPoint;
        object->origin = timing.origin;
        object->duration = timing.duration;
    }
    edit_.Step();
}

void MVBarDrag::Finish(const MVPointer&) {
    if (!edit_.HasChanged() && onClick) onClick();
}

int64_t MVBarDrag::Snap(int64_t offset) const {
    const auto pressed = std::ranges::find(bars_, object_, &MVDraggedBar::object);
    if (pressed == bars_.end()) return 0;
    const MVObjectTiming timing =
        ComputeDraggedTiming(*pressed, part_, offset, session_.GetComposition()->format.frameRate);
    std::vector<int64_t> ends;  // only those that follow the pointer
    if (part_ == MVBarPart::Bar || part_ == MVBarPart::End) ends.push_back(timing.GetStart() + timing.duration);
    if (part_ == MVBarPart::Bar || part_ == MVBarPart::Start) ends.push_back(timing.GetStart());
    return FindSnapOffset(ends, snapTimes_, RoundToInteger(kSnapReach * scale_.GetMillisecondsPerPoint()));
}

platform::Cursor MVBarDrag::GetBarCursor(MVBarPart part) {
    switch (part) {
        case MVBarPart::Bar: return platform::Cursor::Arrow;
        case MVBarPart::Media: return GetResourceCursor(LPicture::CursorSlipMedia);
        default: return platform::Cursor::LeftRight;
    }
}
