/*
 * Divides drawings whose poses go on behind the end of a show, so that what is seen on its last
 * slide and what is kept for the hidden ones can change apart. FindHiddenPose tells where to
 * divide: at the first pose at or behind the show's duration. LeaveHiddenSlides divides there,
 * then hands what is attached to the new parts. ListMovingToHidden changes nothing, and finds
 * drawings whose look differs between the keys around that pose.
 */
#include "editor/slides/slide_hidden.h"

#include <algorithm>
#include <map>

#include "editor/slides/slide_arrangement.h"
#include "editor/slides/slide_drawings.h"
#include "editor/slides/slide_flags.h"
#include "model/time_math.h"

namespace {

// The end that the drawing had before the show was made shorter. If it lasted until the end of that, others may still
// tell when that was.
int64_t FindHiddenEnd(const MVSourceComposition& composition, const MVObject& drawing) {
    // A drawing that was cut has lost its real end, so this takes the latest time that other
    // objects still show. A slide key counts with a second after it: one at 12000 gives an end of
    // at least 13000.
    int64_t end = drawing.GetEnd();
    if (!(drawing.flags & kWasShortened)) return end;
    for (const MVObject& other : composition.Objects()) {
        if (!IsSound(other)) end = std::max(end, other.GetEnd());
    }
    VisitSlideKeys(composition, [&](MVObject& other, MVPropertyId, const MVKey&, double time) {
        if (other.flags & kWasShortened && CountStateKeys(other, time) > 0)
            end = std::max(end, RoundToInteger(time) + 1000);
    });
    return end;
}

// Divides it there, and returns the second part.
MVObject& DivideAtPose(MVSourceComposition& composition, MVObject& drawing, double pose) {
    // The end is needed while kWasShortened is still set, as FindHiddenEnd otherwise returns the
    // present one. The flag goes before the drawing is cloned, so neither part has it.
    const int64_t start = drawing.origin + RoundToInteger(pose), end = FindHiddenEnd(composition, drawing);
    RememberDrawing(drawing);
    drawing.flags &= ~kWasShortened;
    MVObject& next = composition.InsertChild(composition.IndexOfChild(drawing), CloneNode(drawing));
    next.MVObject::SetName(MakeCopyName(composition, drawing));
    next.selected = false;
    for (const MVSlideLook& look : kSlideLooks) {
        for (MVObject* const part : {&drawing, &next}) {
            MVAnimationBase* const parameter = FindLook(*part, look.id);
            if (!parameter || !parameter->HasKeys()) continue;
            VisitParameter(*parameter, [&](auto& value) {
                std::vector keys(value.Keys().begin(), value.Keys().end());
                // A key exactly at the pose belongs to the second part. With a pose of 3000, keys
                // at 0 and 2000 stay in the first one, and those at 3000 and 5000 go to the
                // second.
                std::erase_if(keys, [&](const MVKey& key) { return (key.time < pose) == (part == &next); });
                if (keys.empty()) return value.DropKeys(pose);
                value.ReplaceKeys(std::move(keys));
            });
        }
    }
    // The keys of the clone keep their times, so its in point has to be as far from the old origin
    // as its start: an origin of 2000 and a pose of 3000 give a start of 5000 and an in point of
    // 3000.
    next.inPoint = start - drawing.origin;
    SetTimeSpan(next, start, end);
    SetTimeSpan(drawing, drawing.GetStart(), start);
    return next;
}

}  // namespace

std::optional<double> FindHiddenPose(const MVSourceComposition& composition, MVObject& drawing) {
    // What was cut keeps keys behind its own end, so that end only rules out keys of other
    // drawings. If the show lasts 10000 and the origin is 2000, a pose at 8000 is the first hidden
    // one.
    const bool wasCut = drawing.flags & kWasShortened;
    if (!(drawing.flags & kHasPoses) || drawing.GetStart() >= composition.duration) return {};
    for (const MVKey& key : drawing.GetTransform().GetPosition().Keys()) {
        const double time = static_cast<double>(drawing.origin) + key.time;
        const bool isThere = wasCut || time < static_cast<double>(drawing.GetEnd()) - 1;
        if (isThere && time >= static_cast<double>(composition.duration) && HasPose(drawing, time)) return key.time;
    }
    return {};
}

// Each serial number has to belong to an object of the composition, as the result of FindObject is
// used unchecked.
void LeaveHiddenSlides(MVSourceComposition& composition, const std::vector<MVSerial>& drawings) {
    std::map<const MVTransform*, MVTransform*> hidden;  // parts of each one
    for (MVObject* const each : composition.ListObjects()) {
        const auto isWith = [&](MVSerial drawing) {
            return drawing == each->Serial() ||
                   each->GetTransform().IsBelow(composition.FindObject(drawing)->GetTransform());
        };
        // What isn't cut off with the show would be so when slides are arranged.
        const bool isMeant = each->GetEnd() > composition.duration || std::ranges::any_of(drawings, isWith);
        const std::optional<double> pose = isMeant ? FindHiddenPose(composition, *each) : std::nullopt;
        if (pose) hidden[&each->GetTransform()] = &DivideAtPose(composition, *each, *pose).GetTransform();
    }
    // This waits until all are divided, as `hidden` has to know each parent. Attached drawings
    // that were divided themselves have second parts that start behind the show's end, so these
    // are linked here, too.
    for (MVObject& object : composition.Objects()) {  // also what is only on those
        const auto parent = hidden.find(object.GetTransform().GetParentTransform());
        if (parent != hidden.end() && object.GetStart() >= composition.duration)
            object.GetTransform().LinkParent(parent->second);
    }
}

std::vector<MVSerial> ListMovingToHidden(const MVSourceComposition& composition) {
    std::vector<MVSerial> moving;
    for (MVObject& drawing : composition.Objects()) {
        const std::optional<double> pose = FindHiddenPose(composition, drawing);
        const auto moves = [&](const MVSlideLook& look) {
            MVAnimationBase* const parameter = FindLook(drawing, look.id);
            return parameter && VisitParameter(*parameter, [&](const auto& value) {
                       // Finds the first key at or after the pose. Only if another one lies before
                       // it, with a different value, does this look change on the way there.
                       const auto next = std::ranges::lower_bound(value.Keys(), *pose, {}, &MVKey::time);
                       return next != value.Keys().begin() && next != value.Keys().end() &&
                              !(next[-1].value == next->value);
                   });
        };
        if (pose && std::ranges::any_of(kSlideLooks, moves)) moving.push_back(drawing.Serial());
    }
    return moving;
}
