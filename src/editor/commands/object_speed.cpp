#include "editor/commands/object_speed.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "editor/slides/slide_keys.h"
#include "model/composition.h"
#include "model/near_frames.h"
#include "model/reversed_keys.h"
#include "model/time_math.h"

namespace {

// What lies before the start of the composition would take the place of what is seen. So would what lies behind the end
// if the object turns around, unless it is so fast then that all of it is seen.
void CutUnseen(MVObject& object, double speed) {
    const int64_t duration = static_cast<const MVSourceComposition*>(object.Parent())->duration;
    const int64_t start = std::max<int64_t>(object.GetStart(), 0);
    const bool turns = speed * object.speed < 0;
    const double newLength = static_cast<double>(object.GetEnd() - start) * std::abs(object.speed / speed);
    const bool isCut = turns && static_cast<double>(start) + newLength > static_cast<double>(duration) + 1;
    const int64_t end = isCut ? std::min(object.GetEnd(), duration) : object.GetEnd();
    if (start >= end) return;
    object.inPoint += start - object.GetStart();
    object.duration = end - start;
}

// After a cut the source goes on. If the object ended between two frames, one more picture would be seen. A composition
// ends before its last one then, since it would be seen through what follows.
void EndOnFrame(MVObject& object, double frameRate) {
    const int64_t sourceEnd = object.origin + object.GetFullDuration();
    int64_t end = TimeOnFrame(static_cast<double>(object.GetEnd()), frameRate);
    if (object.Type() == MVNodeType::CompositionObject && end > sourceEnd + 2) {  // rounded times may be early
        end = TimeOfFrame(FrameSeenAt(object.GetEnd(), frameRate), frameRate);
    }
    if (end > object.GetStart() && end <= sourceEnd) object.duration = end - object.GetStart();
}

bool IsShot(const MVObject& object) { return IsPicture(object) || object.Type() == MVNodeType::CompositionObject; }

// A clip that was faster for a while ended on a frame then, and at its old speed ends somewhat beside its neighbour, or
// the end of the composition.
void EndWithNext(MVObject& object, double lastSpeed, double frameRate) {
    const auto& composition = static_cast<const MVSourceComposition&>(*object.Parent());
    const double slack = FrameLength(frameRate) * (1 + std::abs(lastSpeed / object.speed)) / 2;
    const int64_t sourceEnd = object.origin + object.GetFullDuration();
    const auto endWith = [&](int64_t end) {
        const bool isBeside = std::abs(static_cast<double>(end - object.GetEnd())) <= slack;
        if (isBeside && end > object.GetStart() && end <= sourceEnd) object.duration = end - object.GetStart();
    };
    endWith(composition.duration);
    for (const MVObject& next : composition.Objects()) {
        if (IsShot(next)) endWith(next.GetStart());
    }
}

// How much earlier the keys come than in a plain reflection, so that the last frame becomes the first one.
double GetKeyLead(const MVObject& object, double frameRate) {
    if (object.speed > 0 || object.Type() == MVNodeType::SoundObject) return 0;
    const int64_t last = TimeOfFrame(FrameSeenAt(object.GetEnd() - 1, frameRate), frameRate);
    return std::min(static_cast<double>(object.GetEnd() - last), std::ceil(-FrameLength(frameRate) / object.speed));
}

}  // namespace

void ChangeSpeedInPlace(MVObject& object, double speed, bool hasSlides) {
    const double frameRate = static_cast<const MVSourceComposition*>(object.Parent())->format.frameRate;
    const bool turns = speed * object.speed < 0;
    const double lostBefore = GetLostEnd(object);
    const int64_t endBefore = object.GetEnd();
    CutUnseen(object, speed);
    const double lost = static_cast<double>(endBefore - object.GetEnd()) * std::abs(object.speed);
    const bool endsOnFrame = !hasSlides && !IsSound(object);  // words that were faster for a while end as before
    if (turns && endsOnFrame) EndOnFrame(object, frameRate);
    const int64_t start = object.GetStart(), inPoint = object.inPoint, length = object.duration;
    std::vector<MVAnimationBase*> look;
    for (const MVSlideLook& each : kSlideLooks) {
        if (MVAnimationBase* const parameter = FindLook(object, each.id)) look.push_back(parameter);
    }
    std::vector<std::pair<MVAnimationBase*, std::unique_ptr<MVAnimationBase>>> kept;
    for (MVAnimationBase* parameter : hasSlides ? look : FindSlideMarks(object)) {
        kept.emplace_back(parameter, CloneNode(*parameter));
    }
    LeadKeys(object, -GetKeyLead(object, frameRate));
    const double lastSpeed = object.speed;
    const auto rest = static_cast<double>(object.GetFullDuration() - inPoint - length);
    const bool isWhole = !turns && std::abs(rest) < FrameLength(frameRate) - 1;  // but for a part of its last picture
    object.ChangeSpeed(speed);
    if (isWhole && !hasSlides) object.duration = object.GetFullDuration() - object.inPoint;
    object.origin = start - object.inPoint;
    if (endsOnFrame && object.duration != length) {
        EndOnFrame(object, frameRate);
        if (IsShot(object)) EndWithNext(object, lastSpeed, frameRate);
    }
    if (turns && speed > 0 && lostBefore > 0) {
        const int64_t longer = object.duration + RoundToInteger(lostBefore / speed);
        const bool isClip = object.GetSourceDuration() > 0;
        object.duration = isClip ? std::min(longer, object.GetFullDuration() - object.inPoint) : longer;
    }
    RememberLostEnd(object, speed > 0 ? 0 : turns ? lost : lostBefore);
    LeadKeys(object, GetKeyLead(object, frameRate));
    PutNearKeysOnFrames(object, object, frameRate);
    for (const auto& [parameter, before] : kept) {
        before->MapKeyTimes(static_cast<double>(inPoint - object.inPoint), 1);
        VisitParameter(*parameter, [&](auto& value) {
            using Value = std::remove_reference_t<decltype(value)>;
            static_cast<Value::Keyed&>(value) = static_cast<const Value&>(*before);
        });
    }
    const auto first = static_cast<double>(object.inPoint);  // rounded, unlike the keys, which may be on a frame now
    for (MVAnimationBase* parameter : look) {
        PutOnMilliseconds(*parameter);
        const MVKeyList keys = parameter->KeyList();
        const auto getWay = [=](const MVKey& key) { return std::abs(key.time - first); };
        const auto nearest = std::ranges::min_element(keys, {}, getWay);  // the one before it may hold an earlier look
        if (nearest != keys.end() && getWay(*nearest) < 2) parameter->RetimeKey(*nearest, first);
    }
}
