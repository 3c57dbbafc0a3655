#include "editor/commands/slides.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <span>
#include <utility>

#include "editor/commands/slide_arrangement.h"
#include "editor/edit.h"
#include "model/time_math.h"
#include "project/project_items.h"

namespace {

constexpr double kFirstLength = 1000;  // in milliseconds
constexpr char kUndoName[] = "Добавить ключ анимации";

// Afterwards that new slide is shown.
LResult ApplyAndShow(LTaskContext& task, MVEditorSession& session, const MVSlideArrangement& slides, size_t shown) {
    const LResult result = ArrangeSlides(task, session, slides, MVEdit(session, kUndoName));
    if (result == LResult::Done) session.SetCurrentTime(RoundToInteger(slides.GetStart(shown)));
    return result;
}

auto At(std::vector<MVNewSlide>& slides, size_t index) { return slides.begin() + static_cast<ptrdiff_t>(index); }

MVSlideArrangement KeepSlides(const MVEditorSession& session) {
    return session.GetComposition() ? KeepSlides(*session.GetComposition()) : MVSlideArrangement();
}

// The slides whose lengths follow the object; an empty range if no slides are shown, or if it is only their background.
MVSlideRange FindOwnSlides(const MVEditorSession& session, const MVObject& object, const MVSlideArrangement& slides) {
    if (!session.showsStoryboard || IsSound(object)) return {};
    const MVSlideRange own = FindFilledSlides(slides.before, slides.GetSpan(object), slides.tolerance);
    const bool isGroup = own.Count() > 1 && slides.groups[own.first] == own;
    return own.Count() == 1 || isGroup ? own : MVSlideRange();
}

// The longest slide takes the difference, so that fades keep their lengths, unless too little would remain of it.
void SetLength(std::span<MVNewSlide> slides, double length) {
    MVNewSlide& longest = *std::ranges::max_element(slides, {}, &MVNewSlide::length);
    double before = 0;
    for (const MVNewSlide& slide : slides) before += slide.length;
    const double rest = longest.length + length - before;
    if (rest >= longest.length / 4) {
        longest.length = rest;
    } else {
        for (MVNewSlide& slide : slides) slide.length = std::max(std::round(slide.length * length / before), 1.0);
    }
}

// After the end of its clip, a slide would be empty.
double GetLongestSlide(const MVSourceComposition& composition, const MVSlideArrangement& slides, size_t slide) {
    double longest = 0;
    for (const MVObject& object : composition.Objects()) {
        const MVSlideRange filled = FindFilledSlides(slides.before, slides.GetSpan(object), slides.tolerance);
        if (!IsPicture(object) || filled != slides.groups[slide]) continue;
        longest = std::max(longest, static_cast<double>(GetLongestDuration(object)));
    }
    const double others = slides.GetPictureLength(slide) - slides.before[slide].GetLength();
    return longest > 0 ? longest - others : static_cast<double>(kFarthestTime);
}

// A caption or words whose slides would no longer begin anywhere, because they had no keys.
struct Orphan {
    MVSerial object;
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
        if (!IsPicture(picture) || !isDeleted(picture) || own.Count() == 0 || slides.groups[own.first] != own) continue;
        const MVObject* heir = nullptr;
        for (const MVObject& object : composition.Objects()) {
            if (isDeleted(object)) continue;
            const MVSlideRange range = FindSlides(slides.before, slides.GetSpan(object), slides.tolerance);
            const bool isThere =
                own.Has(range.first) && (IsSound(object) ? FindMusic(object, slides).isWords : range.last <= own.last);
            if (isThere) heir = &object;
        }
        if (!heir) std::erase_if(slides.after, [&](const MVNewSlide& slide) { return own.Has(slide.source); });
        if (heir) orphans.push_back({heir->Serial(), slides.before[own.first].start});
    }
    return orphans;
}

// The object keeps its start. Keys that make slides stay where they are: those of its look if it has slides of its own,
// else single ones at its start, which animate nothing.
void ChangeSpeedInPlace(MVObject& object, double speed, bool hasSlides) {
    const int64_t start = object.GetStart(), inPoint = object.inPoint;
    std::vector<MVAnimationBase*> look;
    for (const MVSlideLook& each : kSlideLooks) {
        if (MVAnimationBase* const parameter = FindLook(object, each.id)) look.push_back(parameter);
    }
    std::vector<std::pair<MVAnimationBase*, std::unique_ptr<MVAnimationBase>>> kept;
    for (MVAnimationBase* parameter : look) {
        const MVKeyList keys = parameter->KeyList();
        const bool isMark = keys.size() == 1 && IsSame(keys[0].time, static_cast<double>(inPoint));
        if (hasSlides || isMark) kept.emplace_back(parameter, CloneNode(*parameter));
    }
    object.ChangeSpeed(speed);
    object.origin = start - object.inPoint;
    for (const auto& [parameter, before] : kept) {
        before->MapKeyTimes(static_cast<double>(inPoint - object.inPoint), 1);
        VisitParameter(*parameter, [&](auto& value) {
            using Value = std::remove_reference_t<decltype(value)>;
            static_cast<Value::Keyed&>(value) = static_cast<const Value&>(*before);
        });
    }
    const auto first = static_cast<double>(object.inPoint);  // rounded, unlike the keys
    for (MVAnimationBase* parameter : look) {
        for (const MVKey& key : parameter->KeyList()) {
            if (std::abs(key.time - first) >= 1) continue;
            parameter->RetimeKey(key, first);
            break;
        }
    }
}

// False for small images and videos, which are in front of slides.
bool IsLargePicture(const MVSourceComposition& composition, const MVObject& object) {
    const MVQuad quad = object.GetQuadAtTime(static_cast<double>(object.inPoint));
    const MVPoint diagonal = quad.corners[2] - quad.corners[0];
    return IsPicture(object) && std::hypot(diagonal.x, diagonal.y) > std::hypot(composition.GetAspect(), 1) / 2;
}

// True for images and videos that have slides of their own.
bool IsSlide(const MVSourceComposition& composition, MVObject& object) {
    const bool beginsSlide = object.GetTransform().GetPosition().FindKeyAtTime(static_cast<double>(object.inPoint));
    return beginsSlide && IsLargePicture(composition, object);
}

// `slides` are those of the other objects.
void MoveToSlide(MVSourceComposition& composition, const std::vector<MVObject*>& objects,
                 const std::vector<MVSlide>& slides, const std::vector<MVSlideRange>& groups) {
    if (objects.empty() || slides.empty()) return;
    const auto findSlide = [&](double time) {
        if (time < std::floor(slides[0].start)) return MVTimeSpan{0, slides[0].start};
        const MVSlideRange& group = groups[FindSlideAtTime(slides, time)];
        return MVTimeSpan{slides[group.first].start, slides[group.last - 1].end};
    };
    const double tolerance = GetSlideTolerance(composition);
    MVTimeSpan to = findSlide(static_cast<double>(composition.currentTime));
    const auto isSlide = [&](MVObject* object) { return IsSlide(composition, *object); };
    const bool hasSlide = std::ranges::any_of(objects, isSlide);
    for (const MVObject& other : composition.Objects()) {  // a picture that was there may have left its time empty
        if (!hasSlide || other.selected || !IsPicture(other)) continue;
        const MVTimeSpan span = GetTimeSpan(other);
        if (other.GetEnd() <= composition.currentTime) to.start = std::max(to.start, span.end);
        if (other.GetStart() > composition.currentTime) to.end = std::min(to.end, span.start);
    }
    const auto isThere = [&](const MVObject* object) {
        const MVTimeSpan span = GetTimeSpan(*object);
        return span.start < to.end - tolerance && span.end > to.start + tolerance;
    };
    if (!hasSlide && std::ranges::any_of(objects, isThere)) return;
    const double first = GetTimeSpan(**std::ranges::min_element(objects, {}, &MVObject::GetStart)).start;
    const MVTimeSpan from = findSlide(first + tolerance);
    for (MVObject* object : objects) {
        const MVTimeSpan span = GetTimeSpan(*object);
        const double start = to.start + std::min(span.start - from.start, (to.end - to.start) / 2);
        const double end = start + span.end - span.start;
        const bool isOnOne = span.end < from.end + tolerance && !IsSound(*object);
        if (isSlide(object)) {  // fills the empty slide
            SetTimeSpan(*object, RoundToInteger(to.start), RoundToInteger(to.end));
        } else {
            SetTimeSpan(*object, RoundToInteger(start), RoundToInteger(isOnOne ? std::min(end, to.end) : end));
        }
    }
}

// What goes on with new slides: music that is heard until the end, and titles of the whole show.
struct Lasting {
    std::vector<MVObject*> objects;
    const MVObject* photo = nullptr;  // the first one that has slides of its own
};
Lasting FindLasting(MVSourceComposition& composition, const MVSlideArrangement& slides) {
    const double tolerance = slides.tolerance, end = static_cast<double>(composition.duration) - tolerance;
    const auto lastsForAll = [&](const MVObject& object) {
        if (IsSound(object)) {
            const MVMusic music = FindMusic(object, slides);
            return music.last == &object && !music.isWords && music.GetEnd() > end;
        }
        const MVTimeSpan span = slides.GetSpan(object);
        if (span.start < tolerance && span.end > end) return true;
        return !slides.before.empty() && IsOnAllSlides(span, FindSlides(slides.before, span, tolerance), slides);
    };
    Lasting lasting;
    for (MVObject& object : composition.Objects()) {
        if (lastsForAll(object)) {
            lasting.objects.push_back(&object);
        } else if (!lasting.photo && IsLargePicture(composition, object)) {
            lasting.photo = &object;
        }
    }
    // With a single picture, nothing tells a title or a background from what belongs to the picture.
    if (!lasting.photo) std::erase_if(lasting.objects, [](const MVObject* object) { return !IsSound(*object); });
    return lasting;
}

// The object from which the other one was copied: it has the same name, start and place, though the show may have got
// longer or shorter since then. Null if there is none.
MVObject* FindOriginal(MVSourceComposition& composition, const MVObject& copy) {
    const auto getPlace = [](const MVObject& object) {
        return object.GetQuadAtTime(static_cast<double>(object.inPoint)).corners[0];
    };
    for (MVObject& object : composition.Objects()) {
        const bool isSame = object.Type() == copy.Type() && object.GetName() == copy.GetName();
        if (isSame && object.GetStart() == copy.GetStart() && getPlace(object) == getPlace(copy)) return &object;
    }
    return nullptr;
}

// True if the object is a copy of something that will be there anyway.
bool IsDouble(MVSourceComposition& composition, const MVObject& copy, const MVSlideArrangement& slides,
              const std::vector<MVObject*>& lasting) {
    MVObject* const original = FindOriginal(composition, copy);
    if (!original) return false;
    const MVObject* const last = IsSound(copy) ? FindMusic(*original, slides).last : original;
    const bool canGoOn = last->GetStart() + GetLongestDuration(*last) > composition.duration;
    if (!canGoOn || std::ranges::count(lasting, last) == 0) return false;
    const std::vector<MVTransform*> attached = copy.GetTransform().GetChildTransforms();
    for (MVTransform* const child : attached) child->LinkParent(&original->GetTransform());
    return true;
}

// A new sound begins with the current slide if it is short, or if there is music already.
bool PutWordsOnSlide(const MVSourceComposition& composition, MVObject& sound, const MVSlideArrangement& slides) {
    if (slides.before.empty()) return false;
    const auto& [first, last] =
        slides.groups[FindSlideAtTime(slides.before, static_cast<double>(composition.currentTime))];
    const double start = slides.before[first].start, length = slides.before[last - 1].end - start;
    sound.origin = RoundToInteger(start) - sound.inPoint;
    const auto isMusicThen = [&](const MVObject& object) {
        return IsSound(object) && object.GetStart() <= sound.GetStart() && object.GetEnd() >= sound.GetEnd() &&
               !FindMusic(object, slides).isWords;
    };
    return (static_cast<double>(sound.duration) <= 2 * length && FindMusic(sound, slides).isWords) ||
           std::ranges::any_of(composition.Objects(), isMusicThen);
}

// New songs last until the end of the show. They begin after earlier ones, unless there is hardly any time left.
void PlaceSongs(const MVSourceComposition& composition, const std::vector<MVObject*>& songs,
                const MVSlideArrangement& slides) {
    constexpr int64_t kShortest = 5000;  // in milliseconds
    if (songs.empty()) return;
    int64_t start = 0;
    for (const MVObject& object : composition.Objects()) {
        const bool isLater = IsSound(object) && object.GetEnd() > start;
        if (isLater && !slides.before.empty() && !FindMusic(object, slides).isWords) start = object.GetEnd();
    }
    for (MVObject* const song : songs) {
        if (start + kShortest > composition.duration) start = 0;
        song->origin = start - song->inPoint;
        LastUntil(*song, composition.duration, slides);
        start = song->GetEnd();
    }
}

// After a cut the source goes on. If the object ended between two frames, one more picture would be seen.
void EndOnFrame(MVObject& object, double frameRate) {
    const int64_t end = TimeOnFrame(static_cast<double>(object.GetEnd()), frameRate);
    const bool isThere = end > object.GetStart() && end <= object.origin + object.GetFullDuration();
    if (isThere) object.duration = end - object.GetStart();
}

// A new image or video gets a slide of its own. It fills the frame, unless it is a copy that has its place there.
void MakeSlide(MVObject& picture, int64_t start, double aspect) {
    picture.origin = start - picture.inPoint;
    MVTransform& transform = picture.GetTransform();
    const bool isCopy = transform.GetPosition().HasKeys();
    transform.GetPosition().AddKeyAtTime(static_cast<double>(picture.inPoint));
    const MVRectangle bounds = picture.GetBoundsAtTime(0);
    if (isCopy || bounds.empty()) return;
    const double scale = std::min(aspect / bounds.width(), 1 / bounds.height());
    transform.GetScale().constant = {scale, scale};
}

// Moves the slides of selected objects, which were added at `end`, before the slide that is shown at `time`.
void MoveNewSlides(MVEditorSession& session, MVEdit&& edit, int64_t end, int64_t time) {
    MVSourceComposition& composition = *session.GetComposition();
    MVSlideArrangement slides = KeepSlides(composition);
    for (const MVObject* const object : composition.GetSelectedObjects()) AddFade(*object, slides);
    const auto isNew = [&](const MVSlide& slide) { return slide.start >= static_cast<double>(end); };
    const auto first = static_cast<size_t>(std::ranges::find_if(slides.before, isNew) - slides.before.begin());
    const size_t target =
        time < end ? slides.groups[FindSlideAtTime(slides.before, static_cast<double>(time))].first : first;
    std::rotate(At(slides.after, target), At(slides.after, first), slides.after.end());
    const size_t next = target + slides.after.size() - first;
    if (const double overlap = slides.GetOverlap(next); overlap > 0 && next > target) {
        double& length = slides.after[next - 1].length;  // without the time in which the next photo covers it
        length -= std::min(overlap, length / 2);
    }
    LPlainTaskContext task;
    (void)ArrangeSlides(task, session, slides, std::move(edit));
    composition.currentTime = RoundToInteger(slides.GetStart(target));
}

}  // namespace

LResult AddSlide(LTaskContext& task, MVEditorSession& session) {
    MVSlideArrangement slides = KeepSlides(session);
    if (!slides.before.empty()) return DuplicateSlide(task, session, slides.before.size() - 1);
    if (!session.GetComposition()) return LResult::Failed;
    slides.before = {{0, static_cast<double>(std::max<int64_t>(session.GetComposition()->duration, 1))}};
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
    const std::vector<MVNewSlide> copies(At(slides.after, first), At(slides.after, last));
    slides.after.insert(At(slides.after, last), copies.begin(), copies.end());
    return ApplyAndShow(task, session, slides, last);
}

LResult DeleteSlide(LTaskContext& task, MVEditorSession& session, size_t slide) {
    MVSlideArrangement slides = KeepSlides(session);
    if (slide >= slides.before.size()) return LResult::Failed;
    const MVSlideRange deleted = slides.groups[slide];
    slides.after.erase(At(slides.after, deleted.first), At(slides.after, deleted.last));
    return ApplyAndShow(task, session, slides,
                        std::min(deleted.first, slides.after.empty() ? 0 : slides.after.size() - 1));
}

LResult MoveSlide(LTaskContext& task, MVEditorSession& session, size_t from, size_t to) {
    MVSlideArrangement slides = KeepSlides(session);
    if (std::max(from, to) >= slides.before.size() || from == to) return LResult::Failed;
    const MVSlideRange moved = slides.groups[from], target = slides.groups[to];
    if (moved.Has(to)) return LResult::Done;
    const auto first = At(slides.after, moved.first), last = At(slides.after, moved.last);
    if (from < to) {
        std::rotate(first, last, At(slides.after, std::max(target.last, moved.last)));
    } else {
        std::rotate(At(slides.after, std::min(target.first, moved.first)), first, last);
    }
    const auto shown = std::ranges::find(slides.after, from, &MVNewSlide::source);
    return ApplyAndShow(task, session, slides, static_cast<size_t>(shown - slides.after.begin()));
}

LResult SetSlideLength(LTaskContext& task, MVEditorSession& session, size_t slide, double milliseconds) {
    MVSlideArrangement slides = KeepSlides(session);
    if (slide >= slides.before.size() || !(milliseconds >= 1)) return LResult::Failed;
    const double longest = GetLongestSlide(*session.GetComposition(), slides, slide);
    const double length = std::min(std::round(milliseconds), longest);
    if (IsSame(slides.after[slide].length, length)) return LResult::Done;
    slides.after[slide].length = length;
    return ApplyAndShow(task, session, slides, slide);
}

void SetShowDuration(MVEditorSession& session, int64_t milliseconds, const char* undoName) {
    MVSourceComposition& composition = *session.GetComposition();
    MVSlideArrangement slides = KeepSlides(session);
    const MVSlideRange last = slides.groups.empty() ? MVSlideRange() : slides.groups.back();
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
    const std::vector<MVObject*> lasting = FindLasting(composition, slides).objects;
    SetCompositionDuration(edit.ChangeProject(), composition, milliseconds);
    for (MVObject* const object : lasting) {
        if (object->GetStart() < milliseconds) LastUntil(*object, milliseconds, slides);
    }
}

void SetObjectSpeed(MVEditorSession& session, MVSerial serial, double speed) {
    constexpr char undoName[] = "Изменить скорость объекта";
    MVObject* const object = session.FindObject(serial);
    if (!object || IsNearZero(speed)) return;
    MVSlideArrangement slides = KeepSlides(session);
    const MVSlideRange own = FindOwnSlides(session, *object, slides);
    if (own.Count() == 0) {
        MVEdit edit(session, undoName);
        ChangeSpeedInPlace(edit.Change(*object), speed, false);
        EndOnFrame(*object, session.GetComposition()->format.frameRate);
        return;
    }

    const double overlap = static_cast<double>(object->duration) - slides.GetSpan(*object).GetLength();
    const double length = slides.before[own.last - 1].end - slides.before[own.first].start + overlap;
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
    const MVSlideRange own = IsPicture(*object) ? FindOwnSlides(session, *object, slides) : MVSlideRange();
    if (own.Count() == 0) {
        MVEdit(session, undoName).Change(*object).duration = duration;
        return;
    }
    const double overlap = static_cast<double>(object->duration) - slides.GetSpan(*object).GetLength();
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
        orphans = RemoveSlidesOf(objects, *session.GetComposition(), slides);
    }
    const auto deleteThem = [&](MVEdit& edit) {
        MVSourceComposition& composition = edit.ChangeComposition();
        for (const MVSerial serial : objects) composition.DeleteObject(*composition.FindObject(serial));
        for (const auto& [serial, slideStart] : orphans) {
            MVObject& object = *composition.FindObject(serial);
            object.GetTransform().GetPosition().AddKeyAtTime(slideStart - static_cast<double>(object.origin));
        }
    };
    if (slides.after.size() == slides.before.size()) {
        MVEdit edit(session, undoName);
        return deleteThem(edit);
    }
    LPlainTaskContext task;
    (void)ArrangeSlides(task, session, slides, MVEdit(session, undoName), deleteThem);
}

void PutOnSlide(const MVSourceComposition& composition, MVObject& object) {
    const std::vector<MVSlide> slides = ListSlides(composition);
    if (slides.empty()) return;
    const std::vector<MVSlideRange> groups = GroupSlides(composition, slides);
    const MVSlideRange& group = groups[FindSlideAtTime(slides, static_cast<double>(composition.currentTime))];
    const int64_t start = RoundToInteger(slides[group.first].start), end = RoundToInteger(slides[group.last - 1].end);
    SetTimeSpan(object, start, std::min(start + object.duration, end));
}

size_t PlaceOnSlides(MVProject& project, MVSourceComposition& composition,
                     std::span<const std::unique_ptr<MVObject>> added) {
    const int64_t before = composition.duration;
    const MVSlideArrangement slides = KeepSlides(composition);
    auto [lasting, photo] = FindLasting(composition, slides);
    const size_t place = photo ? composition.IndexOfChild(*photo) : 0;
    auto objects = composition.Objects();
    std::vector<MVObject*> beyondEnd;
    MVObject* shown = nullptr;
    for (MVObject& object : objects) {
        if (std::ranges::count(lasting, &object) > 0) continue;
        if (object.GetStart() >= before) {
            beyondEnd.push_back(&object);
        } else if (!IsSound(object)) {
            shown = &object;
            if (object.GetEnd() > before) object.duration = std::max<int64_t>(before - object.GetStart(), 1);
        }
    }
    // The existing content becomes the first slide.
    if (shown && slides.before.empty()) {
        shown->GetTransform().GetPosition().AddKeyAtTime(static_cast<double>(shown->inPoint));
    }

    int64_t end = shown ? before : 0;
    std::vector<MVObject*> songs;
    for (size_t i = 0; i < added.size(); ++i) {
        MVObject* const object = added[i].get();
        if (IsSound(*object)) {
            const bool areWords = added.size() == 1 && PutWordsOnSlide(composition, *object, slides);
            if (!areWords) songs.push_back(object);
            if (!areWords || object->GetEnd() <= end) continue;
            end = object->GetEnd();  // the last picture is shown until then
            for (MVObject& last : objects) {
                const double distance = std::abs(static_cast<double>(last.GetEnd() - before));
                if (IsPicture(last) && distance < slides.tolerance) lasting.push_back(&last);
            }
            continue;
        }
        // Copies of photos that fade into each other still do so.
        const int64_t next = i + 1 < added.size() ? added[i + 1]->GetStart() - object->GetStart() : 0;
        const int64_t length = next > 0 ? std::min(next, object->duration) : object->duration;
        MakeSlide(*object, std::exchange(end, end + length), composition.GetAspect());
    }
    std::vector<std::pair<MVObject*, int64_t>> sounds;  // may last longer than the show
    for (MVObject& object : objects) {
        if (IsSound(object)) sounds.emplace_back(&object, object.duration);
    }
    if (end > 0) SetCompositionDuration(project, composition, end);
    for (const auto& [sound, duration] : sounds) sound->duration = duration;
    for (MVObject* const object : beyondEnd) object->origin += composition.duration - before;  // it stays there
    for (MVObject* const object : lasting) {
        const int64_t rest = IsSound(*object) ? 0 : std::max<int64_t>(before - object->GetEnd(), 0);
        const int64_t newEnd = composition.duration - rest;
        if (object->GetStart() < newEnd) LastUntil(*object, newEnd, slides);
    }
    PlaceSongs(composition, songs, slides);
    return place;
}

void PlacePasted(MVEditorSession& session, MVEdit& edit) {
    MVSourceComposition& composition = edit.ChangeComposition();
    const std::vector<MVObject*> pasted = composition.GetSelectedObjects();
    std::vector<std::unique_ptr<MVObject>> taken;  // so that their keys don't make slides yet
    for (const MVObject* object : pasted) {
        taken.emplace_back(static_cast<MVObject*>(composition.TakeChild(*object).release()));
    }
    const auto isSlide = [&](const auto& object) { return IsSlide(composition, *object); };
    const std::vector<MVSlide> slides = ListSlides(composition);
    const bool isWithin = !slides.empty() && composition.currentTime < composition.duration;
    const bool isOnEmptySlide =
        isWithin && std::ranges::none_of(composition.Objects(), [&](MVObject& object) {
            return composition.IsObjectThere(object, composition.currentTime) && isSlide(&object);
        });
    if (std::ranges::none_of(taken, isSlide) || isOnEmptySlide) {
        const std::vector<MVSlideRange> groups = GroupSlides(composition, slides);
        auto others = composition.Objects();
        const auto photo = std::ranges::find_if(others, [&](MVObject& object) { return isSlide(&object); });
        const size_t place = photo == others.end() ? 0 : composition.IndexOfChild(*photo);
        for (size_t i = 0; i < taken.size(); ++i) {
            const size_t target = isSlide(taken[i]) ? place + i : i;
            composition.InsertChild(target, std::move(taken[i]));
        }
        return MoveToSlide(composition, pasted, slides, groups);
    }

    const MVSlideArrangement before = KeepSlides(composition);
    const std::vector<MVObject*> lasting = FindLasting(composition, before).objects;
    std::erase_if(
        taken, [&](const auto& object) { return !isSlide(object) && IsDouble(composition, *object, before, lasting); });
    const size_t count = taken.size() - std::ranges::stable_partition(taken, isSlide).size();
    std::ranges::stable_sort(taken.begin(), taken.begin() + count, {}, &MVObject::GetStart);
    std::vector<int64_t> starts;
    for (const auto& object : taken) starts.push_back(object->GetStart());
    const int64_t now = composition.currentTime, end = composition.duration;
    const size_t place = PlaceOnSlides(edit.ChangeProject(), composition, std::span(taken).first(count));
    for (size_t i = count; i < taken.size(); ++i) {  // stays with the slide with which it was copied
        const auto slide = std::upper_bound(starts.begin() + 1, starts.begin() + count, starts[i]) - starts.begin() - 1;
        taken[i]->origin += taken[slide]->GetStart() - starts[slide];
    }
    std::ranges::sort(taken.begin(), taken.begin() + count, {},
                      [&](const auto& slide) { return std::ranges::find(pasted, slide.get()); });
    for (size_t i = 0; i < taken.size(); ++i) {
        composition.InsertChild(i < count ? place + i : i - count, std::move(taken[i]));
    }

    MoveNewSlides(session, std::move(edit), end, now);
}
