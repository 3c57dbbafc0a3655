/*
 * Each storyboard command reads the composition into a slide arrangement, rewrites its list
 * `after`, and lets ArrangeSlides move objects and keys to match within one edit. The entries of
 * `after` name their old slide by `source`, while `before` and `groups` keep the old numbering, so
 * old ranges stay usable while `after` is reordered. What is measured on objects, such as
 * overlaps, own slides and orphans, has to be read before the edit begins to change them. Changes
 * that affect no slide go straight into an MVEdit instead.
 */
#include "editor/commands/slides.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <span>
#include <utility>

#include "editor/commands/slide_arrangement.h"
#include "editor/commands/slide_objects.h"
#include "editor/edit.h"
#include "model/reversed_keys.h"
#include "model/time_math.h"
#include "project/project_items.h"

namespace {

// The length of the slide that AddSlide creates when there are none yet.
constexpr double kFirstLength = 1000;  // in milliseconds
constexpr char kUndoName[] = "Добавить ключ анимации";

// Scenes that follow each other, or a clip: a short slide would show only a moment of them. Music grows with the
// slides.
bool IsFilm(const MVSourceComposition& composition, double tolerance) {
    // One matching visible object is enough. In a composition of 10000 with a tolerance of 20, an
    // image from 0 to 10000 doesn't count, but one that ends at 4000 does, and so does a video of
    // any length. With nothing but sounds the result is false.
    return std::ranges::any_of(composition.Objects(), [&](const MVObject& object) {
        const auto [start, end] = GetTimeSpan(object);
        const bool isAlwaysThere = start < tolerance && end > static_cast<double>(composition.duration) - tolerance;
        return !IsSound(object) && (object.GetSourceDuration() > 0 || !isAlwaysThere);
    });
}

// Makes slides of its images and videos, or else a single one. More keys than that would let scenes float to their new
// places when they are moved later.
void MarkFilm(MVEdit&& edit, MVSourceComposition& composition) {
    // There must be a visible object, or min_element below would have nothing to return. AddSlide
    // makes sure of it by asking IsFilm first.
    std::vector<MVObject*> seen = composition.ListObjects();
    std::erase_if(seen, [](const MVObject* object) { return IsSound(*object); });
    for (MVObject* const object : seen) {
        if (!IsPicture(*object)) continue;
        // Key times count from the object's origin, so `inPoint` is the moment when it appears.
        edit.Change(*object).GetTransform().GetPosition().AddKeyAtTime(static_cast<double>(object->inPoint));
    }
    // If the earliest visible object is a picture, it has just got its key. Otherwise the time
    // before the first picture still needs a slide.
    MVObject& first = **std::ranges::min_element(seen, {}, &MVObject::GetStart);
    if (IsPicture(first)) return;
    // This is time 0 of the composition in the object's own time, so the slide begins with the
    // show even if the object appears later.
    edit.Change(first).GetTransform().GetAnchor().AddKeyAtTime(static_cast<double>(-first.origin));
}

// Afterwards that new slide is shown.
LResult ApplyAndShow(LTaskContext& task, MVEditorSession& session, const MVSlideArrangement& slides, size_t shown) {
    // The current time moves only when all is done; after a failed or stopped task it stays where
    // it was.
    const LResult result = ArrangeSlides(task, session, slides, MVEdit(session, kUndoName));
    if (result == LResult::Done) session.SetCurrentTime(RoundToInteger(slides.GetStart(shown)));
    return result;
}

// An index equal to the size is allowed and gives the end, as the exclusive `last` of a range
// needs.
auto At(std::vector<MVNewSlide>& slides, size_t index) { return slides.begin() + static_cast<ptrdiff_t>(index); }

// Without a composition there are no slides. The index checks of the commands then fail, and they
// return before they touch the composition.
MVSlideArrangement KeepSlides(const MVEditorSession& session) {
    return session.GetComposition() ? KeepSlides(*session.GetComposition()) : MVSlideArrangement();
}

// The slides whose lengths follow the object; an empty range if no slides are shown, or if it is only their background.
MVSlideRange FindOwnSlides(const MVEditorSession& session, const MVObject& object, const MVSlideArrangement& slides) {
    if (!session.showsStoryboard || IsSound(object)) return {};
    // The range is half-open and in the numbering of `before`.
    const MVSlideRange own = FindFilledSlides(slides.before, slides.GetSpan(object), slides.tolerance);
    // An object over several slides owns them only if they are exactly one group: with slides 2
    // and 3 grouped it may own both, but not 1 to 3. The count is tested first, since an empty
    // range has no valid index for `groups`.
    const bool isGroup = own.Count() > 1 && slides.groups[own.first] == own;
    return own.Count() == 1 || isGroup ? own : MVSlideRange();
}

// The longest slide takes the difference, so that fades keep their lengths, unless too little would remain of it.
void SetLength(std::span<MVNewSlide> slides, double length) {
    // The slides must not be empty. Lengths of 3000, 5000 and 2000 that shall become 8000 in all
    // leave 3000 for the longest, and the others stay.
    MVNewSlide& longest = *std::ranges::max_element(slides, {}, &MVNewSlide::length);
    double before = 0;
    for (const MVNewSlide& slide : slides) before += slide.length;
    const double rest = longest.length + length - before;
    if (rest >= longest.length / 4) {
        longest.length = rest;
    } else {
        // For 6000 in all, only 1000 of those 5000 would remain, less than a quarter. So all
        // shrink by the same factor, to 1800, 3000 and 1200. Rounding, and the minimum of 1, can
        // make the sum differ slightly from what was asked for.
        for (MVNewSlide& slide : slides) slide.length = std::max(std::round(slide.length * length / before), 1.0);
    }
}

// After the end of its clip, a slide would be empty.
double GetLongestSlide(const MVSourceComposition& composition, const MVSlideArrangement& slides, size_t slide) {
    double longest = 0;
    for (const MVObject& object : composition.Objects()) {
        const MVSlideRange filled = FindFilledSlides(slides.before, slides.GetSpan(object), slides.tolerance);
        // Only pictures that fill exactly the group of this slide limit it. If there are several,
        // the one that can last longest counts.
        if (!IsPicture(object) || filled != slides.groups[slide]) continue;
        longest = std::max(longest, static_cast<double>(GetLongestDuration(object)));
    }
    // The part of the picture's time that this slide doesn't use. If a clip can last 10000, and
    // 7000 are used with 4000 of them on this slide, the others take 3000 and the slide may grow
    // to 7000.
    const double others = slides.GetPictureLength(slide) - slides.before[slide].GetLength();
    return longest > 0 ? longest - others : static_cast<double>(kFarthestTime);
}

// A caption or words whose slides would no longer begin anywhere, because they had no keys.
struct Orphan {
    MVSerial object;
    // In the time of the composition, not of the object.
    double slideStart;
};

// Removes the slides whose images or videos are about to be deleted, unless a caption or words remain there.
std::vector<Orphan> RemoveSlidesOf(const std::vector<MVSerial>& deleted, const MVSourceComposition& composition,
                                   MVSlideArrangement& slides) {
    const std::set<MVSerial> serials(deleted.begin(), deleted.end());
    const auto isDeleted = [&](const MVObject& object) { return serials.contains(object.Serial()); };
    std::vector<Orphan> orphans;
    for (const MVObject& picture : composition.Objects()) {
        const MVSlideRange own = FindFilledSlides(slides.before, slides.GetSpan(picture), slides.tolerance);
        // A picture takes slides along only if it fills a whole group. The test for an empty range
        // must come before the index into `groups`.
        if (!IsPicture(picture) || !isDeleted(picture) || own.Count() == 0 || slides.groups[own.first] != own) continue;
        const MVObject* heir = nullptr;
        for (const MVObject& object : composition.Objects()) {
            if (isDeleted(object)) continue;
            const MVSlideRange range = FindSlides(slides.before, slides.GetSpan(object), slides.tolerance);
            // Whatever stays must begin on these slides. Visible objects must also end there, and
            // sounds must be words. So a title that began earlier, or a song, doesn't keep the
            // slides, but a caption on the second of two does.
            const bool isThere =
                own.Has(range.first) && (IsSound(object) ? FindMusic(object, slides).isWords : range.last <= own.last);
            if (isThere) heir = &object;
        }
        // Earlier removals have shifted the positions in `after`, so slides are found by their
        // source. If two deleted pictures filled the same slides, the second one finds nothing
        // more to remove.
        if (!heir) std::erase_if(slides.after, [&](const MVNewSlide& slide) { return own.Has(slide.source); });
        // The slides stay, but the key that began them may go with the picture. DeleteObjects
        // gives the heir a key at this time.
        if (heir) orphans.push_back({heir->Serial(), slides.before[own.first].start});
    }
    return orphans;
}

// What lies before the start of the composition would take the place of what is seen. So would what lies behind the end
// if the object turns around.
void CutUnseen(MVObject& object, bool turns) {
    // The origin stays, so what remains is seen at the same time as before. An object from -2000
    // to 4000 with an `inPoint` of 500 gets an `inPoint` of 2500 and a duration of 4000.
    const int64_t duration = static_cast<const MVSourceComposition*>(object.Parent())->duration;
    const int64_t start = std::max<int64_t>(object.GetStart(), 0);
    const int64_t end = turns ? std::min(object.GetEnd(), duration) : object.GetEnd();
    // An object that lies wholly outside is left as it is, rather than getting an empty or
    // negative duration.
    if (start >= end) return;
    object.inPoint += start - object.GetStart();
    object.duration = end - start;
}

// After a cut the source goes on. If the object ended between two frames, one more picture would be seen. A composition
// ends before its last one then, since it would be seen through what follows.
void EndOnFrame(MVObject& object, double frameRate) {
    // The source can't be shown beyond this time, whatever the frames suggest.
    const int64_t sourceEnd = object.origin + object.GetFullDuration();
    int64_t end = TimeOnFrame(static_cast<double>(object.GetEnd()), frameRate);
    if (object.Type() == MVNodeType::CompositionObject && end > sourceEnd + 2) {  // rounded times may be early
        // With frames of 40 ms, a source and object that end at 1010 and a rounded end of 1040, a
        // composition is cut back to 1000, where the frame seen at 1010 begins. Other objects keep
        // their end in this case.
        end = TimeOfFrame(FrameSeenAt(object.GetEnd(), frameRate), frameRate);
    }
    // The new end is used only if something remains of the object and its source lasts that long.
    if (end > object.GetStart() && end <= sourceEnd) object.duration = end - object.GetStart();
}

// How much earlier the keys come than in a plain reflection, so that the last frame becomes the first one.
double GetKeyLead(const MVObject& object, double frameRate) {
    // Zero for what plays forwards and for sounds, so LeadKeys can be called with the result in
    // every case.
    if (object.speed > 0 || object.Type() == MVNodeType::SoundObject) return 0;
    // The end itself is no longer part of the object, hence the time just before it.
    const int64_t last = TimeOfFrame(FrameSeenAt(object.GetEnd() - 1, frameRate), frameRate);
    // The distance from the start of the last frame to the end, but at most one frame at this
    // speed. With frames of 40 ms and an end at 1000 that is 40 at speed -1, and 20 at speed -2.
    return std::min(static_cast<double>(object.GetEnd() - last), std::ceil(-FrameLength(frameRate) / object.speed));
}

// A key slightly behind the start of its frame would be seen a frame late.
void PutNearKeysOnFrames(MVObject& object, double frameRate) {
    const auto origin = static_cast<double>(object.origin);
    for (MVAnimationBase* parameter : CollectParameters(object)) {
        const MVKeyList keys = parameter->KeyList();
        for (size_t i = 0; i < keys.size(); ++i) {
            // Frames are counted in the time of the composition, so the origin is added for
            // rounding and taken off again.
            const double time = OnNearFrame(origin + keys[i].time, frameRate) - origin;
            // A key that would reach or pass its neighbour stays where it is, so the keys remain
            // in order with distinct times. The previous key has already been moved when it is
            // compared.
            const bool keepsOrder =
                (i == 0 || keys[i - 1].time < time) && (i + 1 == keys.size() || time < keys[i + 1].time);
            if (keepsOrder) keys[i].time = time;
        }
    }
}

// The object keeps its start. Keys that make slides stay where they are: those of its look if it has slides of its own,
// else its marks.
void ChangeSpeedInPlace(MVObject& object, double speed, bool hasSlides) {
    const double frameRate = static_cast<const MVSourceComposition*>(object.Parent())->format.frameRate;
    const bool turns = speed * object.speed < 0;
    // The cut comes before anything is measured, so that the start and length below are those of
    // the visible part.
    CutUnseen(object, turns);
    // If the object has slides, ArrangeSlides sets its times, so its end isn't moved to a frame
    // here.
    if (turns && !hasSlides) EndOnFrame(object, frameRate);
    const int64_t start = object.GetStart(), inPoint = object.inPoint, length = object.duration;
    std::vector<MVAnimationBase*> look;
    for (const MVSlideLook& each : kSlideLooks) {
        if (MVAnimationBase* const parameter = FindLook(object, each.id)) look.push_back(parameter);
    }
    std::vector<std::pair<MVAnimationBase*, std::unique_ptr<MVAnimationBase>>> kept;
    for (MVAnimationBase* parameter : hasSlides ? look : FindSlideMarks(object)) {
        // The copies must be made before LeadKeys and ChangeSpeed, since they preserve the key
        // times from before both.
        kept.emplace_back(parameter, CloneNode(*parameter));
    }
    // An object that already plays backwards has a lead in its keys. It is taken out while the old
    // speed and end still tell how large it is, and the new one is added after the change.
    LeadKeys(object, -GetKeyLead(object, frameRate));
    const auto rest = static_cast<double>(object.GetFullDuration() - inPoint - length);
    // If hardly any source is left behind the end, the object shall play to the end of its source
    // at the new speed too, without losing a moment to rounding.
    const bool isWhole = !turns && std::abs(rest) < FrameLength(frameRate) - 1;  // but for a part of its last picture
    object.ChangeSpeed(speed);
    if (isWhole && !hasSlides) object.duration = object.GetFullDuration() - object.inPoint;
    // The start is the origin plus `inPoint`, and ChangeSpeed may change the latter, so the origin
    // has to make up for it.
    object.origin = start - object.inPoint;
    if (!hasSlides && object.duration != length) EndOnFrame(object, frameRate);
    LeadKeys(object, GetKeyLead(object, frameRate));
    PutNearKeysOnFrames(object, frameRate);
    for (const auto& [parameter, before] : kept) {
        // With the same start, a key keeps its place in the show if it keeps its distance from
        // `inPoint`. If that went from 1000 to 500, a key at 1200 belongs at 700, which is 200
        // after the start in both cases.
        before->MapKeyTimes(static_cast<double>(inPoint - object.inPoint), 1);
        VisitParameter(*parameter, [&](auto& value) {
            using Value = std::remove_reference_t<decltype(value)>;
            // Only the part with the keys is copied back; the rest of the parameter stays as it is
            // now.
            static_cast<Value::Keyed&>(value) = static_cast<const Value&>(*before);
        });
    }
    const auto first = static_cast<double>(object.inPoint);  // rounded, unlike the keys
    for (MVAnimationBase* parameter : look) {
        for (const MVKey& key : parameter->KeyList()) {
            // A key less than a millisecond away from the start is put exactly on it, so that the
            // slide begins together with its object. One key for each parameter is enough.
            if (std::abs(key.time - first) >= 1) continue;
            parameter->RetimeKey(key, first);
            break;
        }
    }
}

}  // namespace

LResult AddSlide(LTaskContext& task, MVEditorSession& session) {
    MVSlideArrangement slides = KeepSlides(session);
    // Without a composition `before` is empty too, so this comes before the test for one.
    if (!slides.before.empty()) return DuplicateSlide(task, session, slides.before.size() - 1);
    MVSourceComposition* const composition = session.GetComposition();
    if (!composition) return LResult::Failed;
    if (IsFilm(*composition, slides.tolerance)) {
        session.GetPlayback().Stop();
        // The objects keep their times here; they only get keys where slides shall begin.
        MarkFilm(MVEdit(session, kUndoName), *composition);
        session.SetCurrentTime(0);
        return LResult::Done;
    }
    // The whole composition counts as one old slide, which then shrinks or grows to the first
    // length. The minimum of 1 keeps an empty composition from giving a slide without length.
    slides.before = {{0, static_cast<double>(std::max<int64_t>(composition->duration, 1))}};
    slides.groups = {{0, 1}};
    slides.after = {{0, kFirstLength}};
    slides.hasAllKeys = true;
    return ApplyAndShow(task, session, slides, 0);
}

LResult DuplicateSlide(LTaskContext& task, MVEditorSession& session, size_t slide) {
    MVSlideArrangement slides = KeepSlides(session);
    if (slide >= slides.before.size()) return LResult::Failed;
    slides.hasAllKeys = slide + 1 == slides.before.size();
    slides.copied = slides.groups[slide];
    const auto& [first, last] = slides.copied;
    // A separate copy is needed, since a vector can't insert a range of its own elements. If
    // slides 1 and 2 of four form a group, the sources become 0, 1, 2, 1, 2, 3, and the first copy
    // at index 3 is shown.
    const std::vector<MVNewSlide> copies(At(slides.after, first), At(slides.after, last));
    slides.after.insert(At(slides.after, last), copies.begin(), copies.end());
    return ApplyAndShow(task, session, slides, last);
}

LResult DeleteSlide(LTaskContext& task, MVEditorSession& session, size_t slide) {
    MVSlideArrangement slides = KeepSlides(session);
    if (slide >= slides.before.size()) return LResult::Failed;
    // A group goes as a whole, even if just one of its slides was chosen.
    const MVSlideRange deleted = slides.groups[slide];
    slides.after.erase(At(slides.after, deleted.first), At(slides.after, deleted.last));
    // Shows the slide that moves up into the gap, or the new last one if the end was deleted.
    // Without the test for an empty list, the size minus one would wrap around.
    return ApplyAndShow(task, session, slides,
                        std::min(deleted.first, slides.after.empty() ? 0 : slides.after.size() - 1));
}

LResult MoveSlide(LTaskContext& task, MVEditorSession& session, size_t from, size_t to) {
    MVSlideArrangement slides = KeepSlides(session);
    if (std::max(from, to) >= slides.before.size() || from == to) return LResult::Failed;
    const MVSlideRange moved = slides.groups[from], target = slides.groups[to];
    // A group can't be moved into itself, so nothing changes and there is no undo step.
    if (moved.Has(to)) return LResult::Done;
    const auto first = At(slides.after, moved.first), last = At(slides.after, moved.last);
    if (from < to) {
        // Going forwards, the group lands behind the whole target group: moving 0 to 2 turns 0, 1,
        // 2, 3 into 1, 2, 0, 3.
        std::rotate(first, last, At(slides.after, std::max(target.last, moved.last)));
    } else {
        // Going backwards, it lands before the target group: moving 3 to 1 gives 0, 3, 1, 2.
        std::rotate(At(slides.after, std::min(target.first, moved.first)), first, last);
    }
    // A rotation drops nothing, so the slide is found again by its source.
    const auto shown = std::ranges::find(slides.after, from, &MVNewSlide::source);
    return ApplyAndShow(task, session, slides, static_cast<size_t>(shown - slides.after.begin()));
}

LResult SetSlideLength(LTaskContext& task, MVEditorSession& session, size_t slide, double milliseconds) {
    MVSlideArrangement slides = KeepSlides(session);
    // Written this way, the comparison rejects NaN as well.
    if (slide >= slides.before.size() || !(milliseconds >= 1)) return LResult::Failed;
    const double longest = GetLongestSlide(*session.GetComposition(), slides, slide);
    const double length = std::min(std::round(milliseconds), longest);
    // Asking for the present length, or for more when the clip is already used up, makes no undo
    // step.
    if (IsSame(slides.after[slide].length, length)) return LResult::Done;
    slides.after[slide].length = length;
    return ApplyAndShow(task, session, slides, slide);
}

void SetShowDuration(MVEditorSession& session, int64_t milliseconds, const char* undoName) {
    MVSourceComposition& composition = *session.GetComposition();
    MVSlideArrangement slides = KeepSlides(session);
    const MVSlideRange last = slides.groups.empty() ? MVSlideRange() : slides.groups.back();
    // What the last group would get. If it begins at 8000, a show of 12000 gives it 4000, and one
    // of 7000 gives a negative length, which leads to the plain way below. So does a show without
    // slides.
    const double length = last.Count() > 0 ? static_cast<double>(milliseconds) - slides.before[last.first].start : 0;
    // Pictures that were cut off earlier come back instead.
    const bool isCut = std::ranges::any_of(composition.Objects(), [&](const MVObject& object) {
        return IsPicture(object) && object.GetEnd() > composition.duration;
    });
    if (length >= slides.tolerance && !isCut) {
        SetLength(std::span(slides.after).subspan(last.first), length);
        LPlainTaskContext task;
        (void)ArrangeSlides(task, session, slides, MVEdit(session, undoName));
        return;
    }
    MVEdit edit(session, undoName);
    // This has to come before the new duration is set, since what lasts until the end is judged by
    // the old one.
    const std::vector<MVObject*> lasting = FindLasting(composition, slides).objects;
    SetDurationOfPictures(edit.ChangeProject(), composition, milliseconds);
    for (MVObject* const object : lasting) {
        // What begins at or after the new end keeps its times, as it would have no length left.
        if (object->GetStart() < milliseconds) LastUntil(*object, milliseconds, slides);
    }
}

void SetObjectSpeed(MVEditorSession& session, MVSerial serial, double speed) {
    constexpr char undoName[] = "Изменить скорость объекта";
    MVObject* const object = session.FindObject(serial);
    // The speed is a divisor below.
    if (!object || IsNearZero(speed)) return;
    MVSlideArrangement slides = KeepSlides(session);
    const MVSlideRange own = FindOwnSlides(session, *object, slides);
    if (own.Count() == 0) {
        MVEdit edit(session, undoName);
        ChangeSpeedInPlace(edit.Change(*object), speed, false);
        return;
    }

    // How much longer the object lasts than the slides it fills. This part isn't slide time, so it
    // is added before the speed is applied and taken off afterwards.
    const double overlap = static_cast<double>(object->duration) - slides.GetSpan(*object).GetLength();
    const double length = slides.before[own.last - 1].end - slides.before[own.first].start + overlap;
    // Slides of 4000 with an overlap of 500 become 1750 at double speed: 4500 / 2 - 500. Only the
    // size of the speed matters, so turning a clip around keeps their length.
    SetLength(std::span(slides.after).subspan(own.first, own.Count()),
              std::max(std::round(length * std::abs(object->speed / speed)) - overlap, 1.0));
    LPlainTaskContext task;
    (void)ArrangeSlides(task, session, slides, MVEdit(session, undoName),
                        [&](MVEdit& edit) { ChangeSpeedInPlace(edit.Change(*object), speed, true); });
}

void SetObjectDuration(MVEditorSession& session, MVSerial serial, int64_t duration) {
    constexpr char undoName[] = "Изменить длительность объекта";
    MVObject* const object = session.FindObject(serial);
    if (!object || duration == object->duration) return;
    // Texts and shapes may be shorter than the image on their slide.
    MVSlideArrangement slides = KeepSlides(session);
    // Anything but a picture gets an empty range here, and so only its own duration changes.
    const MVSlideRange own = IsPicture(*object) ? FindOwnSlides(session, *object, slides) : MVSlideRange();
    if (own.Count() == 0) {
        MVEdit(session, undoName).Change(*object).duration = duration;
        return;
    }
    const double overlap = static_cast<double>(object->duration) - slides.GetSpan(*object).GetLength();
    // For a duration of 6000 with an overlap of 1000, the slides get 5000 in all.
    SetLength(std::span(slides.after).subspan(own.first, own.Count()),
              std::max(static_cast<double>(duration) - overlap, 1.0));
    LPlainTaskContext task;
    (void)ArrangeSlides(task, session, slides, MVEdit(session, undoName));
}

void DeleteObjects(MVEditorSession& session, const std::vector<MVSerial>& objects, const char* undoName) {
    MVSlideArrangement slides;
    std::vector<Orphan> orphans;
    if (session.showsStoryboard) {
        slides = KeepSlides(session);
        // Must run before the deletion, since it compares the times of the objects that are about
        // to go.
        orphans = RemoveSlidesOf(objects, *session.GetComposition(), slides);
    }
    const auto deleteThem = [&](MVEdit& edit) {
        MVSourceComposition& composition = edit.ChangeComposition();
        // Each serial must belong to an object of this composition, as the result of the search
        // isn't tested.
        for (const MVSerial serial : objects) composition.DeleteObject(*composition.FindObject(serial));
        for (const auto& [serial, slideStart] : orphans) {
            // Orphans are kept by serial and looked up again here. They still exist, since
            // RemoveSlidesOf passes over everything that is about to be deleted.
            MVObject& object = *composition.FindObject(serial);
            object.GetTransform().GetPosition().AddKeyAtTime(slideStart - static_cast<double>(object.origin));
        }
    };
    // RemoveSlidesOf can only take slides away, so equal sizes mean that all remain and nothing
    // has to move. This also holds when the storyboard is hidden, as both lists are empty then.
    if (slides.after.size() == slides.before.size()) {
        MVEdit edit(session, undoName);
        return deleteThem(edit);
    }
    LPlainTaskContext task;
    (void)ArrangeSlides(task, session, slides, MVEdit(session, undoName), deleteThem);
}
