/*
 * Keeps a clone of each affected parameter, and the offsets at which the first key would reach an
 * end. Each call of To restores the keys from the clone, moves the selected ones by the limited
 * offset, removes covered keys and then updates the handles. So the result depends on the latest
 * offset alone, and keys covered on the way come back when the drag moves on.
 */
#include "timeline/keys/key_drag.h"

#include <algorithm>

#include "model/covered_keys.h"
#include "model/time_math.h"

MVKeyDrag::MVKeyDrag(MVEditorSession& session) : session_(session), staysInObject_(false) {
    for (MVObject& object : session.GetComposition()->Objects()) {
        for (const MVAnimationBase* parameter : CollectParameters(object)) {
            if (parameter->HasSelectedKeys()) Add(object, *parameter);
        }
    }
}

MVKeyDrag::MVKeyDrag(MVEditorSession& session, const MVObject& object, const MVAnimationBase& parameter)
    : session_(session), staysInObject_(true) {
    Add(object, parameter);
}

void MVKeyDrag::Add(const MVObject& object, const MVAnimationBase& parameter) {
    // In object time the composition runs from minus the origin: with an origin of 2000 and a
    // duration of 10000, from -2000 to 8000. A key at 500 then allows offsets from -2500 to 7500,
    // or from -500 if it must stay in the object.
    const double start = -static_cast<double>(object.origin);  // of the composition
    const double earliest = staysInObject_ ? std::max(start, 0.0) : start;
    const double latest = start + static_cast<double>(session_.GetComposition()->duration);
    // Only keys inside a limit count towards it, so leastOffset_ is never above 0 and mostOffset_
    // never below, as std::clamp needs its bounds in order.
    VisitParameter(parameter, [&](const auto& typed) {
        for (const auto& key : typed.Keys()) {
            if (!key.Has(MVKey::Selected)) continue;
            // A key beyond one end stays there, but must not push the others together at the opposite end.
            if (key.time >= earliest) leastOffset_ = std::max(leastOffset_, earliest - key.time);
            if (key.time <= latest) mostOffset_ = std::min(mostOffset_, latest - key.time);
        }
    });
    moved_.push_back({object.Serial(), parameter.Serial(), parameter.Clone(), earliest, latest});
}

void MVKeyDrag::To(MVEdit& edit, double offset) const {
    const double frameRate = session_.GetComposition()->format.frameRate;
    // By whole frames: with half of one, some keys would go on to the next frame, and others not.
    offset =
        static_cast<double>(FrameAt(std::clamp(offset, leastOffset_, mostOffset_), frameRate)) * FrameLength(frameRate);
    MVObject* object = nullptr;
    for (const Moved& moved : moved_) {
        if (!object || object->Serial() != moved.object) object = session_.FindObject(moved.object);
        auto* const parameter = object ? As<MVAnimationBase>(object->FindBySerial(moved.parameter)) : nullptr;
        if (!parameter) continue;
        edit.Change(*object);
        const auto origin = static_cast<double>(object->origin);
        VisitParameter(*parameter, [&](auto& typed) {
            using Typed = std::remove_reference_t<decltype(typed)>;
            const auto& before = static_cast<const Typed&>(*moved.before);
            // Must come before the return for a zero offset, or dragging back to the start would
            // leave the keys of the last step.
            static_cast<Typed::Keyed&>(typed) = before;
            if (IsNearZero(offset)) return;
            // Holds the original times, in the same order as the loop below, which advances
            // `index` once for each selected key.
            std::vector<double> times;  // of the moved keys, in the composition
            for (const auto& key : before.Keys()) {
                if (key.Has(MVKey::Selected)) times.push_back(origin + key.time);
            }
            size_t index = 0;
            for (const auto& key : before.Keys()) {
                if (!key.Has(MVKey::Selected)) continue;
                const double lead = GetLeadToChange(times, index, frameRate);
                // The lead counts while the frame is chosen and is taken off again afterwards.
                const double time = KeyTimeOnFrame(times[index++] + lead + offset, frameRate) - lead - origin;
                // The limits are widened to the key's own time, so that a key at -500 with an
                // earliest time of 0 isn't pulled inside.
                typed.RetimeKey(*typed.FindKey(key.id),
                                std::clamp(time, std::min(moved.earliest, key.time), std::max(moved.latest, key.time)));
            }
            // Waits until all keys have moved, as a key may pass through the old place of another.
            // The loop below counts on finding each moved key still there.
            RemoveCoveredKeys(*object, typed, typed, frameRate);
            for (const auto& key : before.Keys()) {
                if (key.Has(MVKey::Selected)) typed.UpdateKeyHandles(*typed.FindKey(key.id));
            }
        });
    }
}
