#include "editor/commands/slide_objects.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "editor/edit.h"
#include "model/time_math.h"
#include "project/project_items.h"

namespace {

// False for small images and videos, which are in front of slides.
bool IsLargePicture(const MVSourceComposition& composition, const MVObject& object) {
    const MVQuad quad = object.GetQuadAtTime(static_cast<double>(object.inPoint));
    const MVPoint diagonal = quad.corners[2] - quad.corners[0];
    return IsPicture(object) && std::hypot(diagonal.x, diagonal.y) > std::hypot(composition.GetAspect(), 1) / 2;
}

// True for images and videos that have slides of their own.
bool IsSlide(const MVSourceComposition& composition, MVObject& object) {
    const auto keys = object.GetTransform().GetPosition().Keys();  // its start may have been cut off later
    const bool beginsSlide = !keys.empty() && keys.front().time <= static_cast<double>(object.inPoint) + kTolerance;
    return beginsSlide && IsLargePicture(composition, object);
}

// True if they are there together for longer than a fade from one to the other.
bool HidesSlide(const MVObject& other, const MVObject& photo) {
    const int64_t together = std::min(other.GetEnd(), photo.GetEnd()) - std::max(other.GetStart(), photo.GetStart());
    return 3 * together > std::min(other.duration, photo.duration);
}

// Each photo appears in front of those before it, which may still be fading. `first` is the first place for it.
size_t FindPlaceOfSlide(MVSourceComposition& composition, const MVObject& photo, size_t first) {
    size_t place = first;
    const auto objects = composition.Objects();
    for (size_t i = first; i < objects.size(); ++i) {
        if (!IsSlide(composition, objects[i])) continue;
        if (objects[i].GetStart() < photo.GetStart()) return i;
        place = i + 1;
    }
    return place;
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

// New songs follow each other, also beyond the end of the show, which may still get longer. The last one ends with it.
// They begin after earlier ones, unless there is hardly any time left.
void PlaceSongs(const MVSourceComposition& composition, const std::vector<MVObject*>& songs,
                const MVSlideArrangement& slides) {
    constexpr int64_t kShortest = 5000;  // in milliseconds
    if (songs.empty()) return;
    int64_t start = 0;
    for (const MVObject& object : composition.Objects()) {
        const bool isLater = IsSound(object) && object.GetEnd() > start;
        if (isLater && !slides.before.empty() && !FindMusic(object, slides).isWords) start = object.GetEnd();
    }
    if (start + kShortest > composition.duration) start = 0;
    for (MVObject* const song : songs) {
        song->origin = start - song->inPoint;
        start = song->GetEnd();
    }
    if (songs.back()->GetStart() < composition.duration) LastUntil(*songs.back(), composition.duration, slides);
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

// Adds the pictures with which the show ends.
void AddLastPictures(MVSourceComposition& composition, double tolerance, std::vector<MVObject*>& lasting) {
    for (MVObject& object : composition.Objects()) {
        const double distance = std::abs(static_cast<double>(object.GetEnd() - composition.duration));
        if (IsPicture(object) && distance < tolerance) lasting.push_back(&object);
    }
}

// What lasts for the whole show goes on doing so, and what lies beyond its end stays there.
void SetShowDuration(MVProject& project, MVSourceComposition& composition, int64_t duration,
                     const std::vector<MVObject*>& lasting, const MVSlideArrangement& slides) {
    const int64_t before = composition.duration;
    std::vector<MVObject*> beyondEnd;
    for (MVObject& object : composition.Objects()) {
        const MVObject& first = IsSound(object) ? *FindMusic(object, slides).first : object;
        if (first.GetStart() >= before && std::ranges::count(lasting, &object) == 0) beyondEnd.push_back(&object);
    }
    SetDurationOfPictures(project, composition, duration);
    for (MVObject* const object : beyondEnd) object->origin += duration - before;
    for (MVObject* const object : lasting) {
        const int64_t rest = IsSound(*object) ? 0 : std::max<int64_t>(before - object->GetEnd(), 0);
        if (object->GetStart() < duration - rest) LastUntil(*object, duration - rest, slides);
    }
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
    const auto begin = slides.after.begin();
    std::rotate(begin + static_cast<ptrdiff_t>(target), begin + static_cast<ptrdiff_t>(first), slides.after.end());
    const size_t next = target + slides.after.size() - first;
    // The last photo loses the time in which the next one covers it. Its movement may have several slides then.
    double covered = next > target ? std::min(slides.GetOverlap(next), slides.GetPictureLength(next - 1) / 2) : 0;
    for (size_t i = next; covered > 0 && i-- > target;) {
        const double part = std::min(covered, slides.after[i].length - 1);
        slides.after[i].length -= part;
        covered -= part;
    }
    LPlainTaskContext task;
    (void)ArrangeSlides(task, session, slides, std::move(edit));
    composition.currentTime = RoundToInteger(slides.GetStart(target));
}

using Objects = std::vector<std::unique_ptr<MVObject>>;

// True if pasted photos come back to their own time: several that were cut from slides with captions, since on one
// slide one would hide the others, and those that are pasted where they were.
bool ReturnsToItsSlides(MVSourceComposition& composition, const Objects& pasted, bool isOnEmptySlide) {
    int photos = 0;
    bool wasHere = false;
    for (const auto& photo : pasted) {
        if (!IsSlide(composition, *photo)) continue;
        ++photos;
        wasHere |= composition.IsObjectThere(*photo, composition.currentTime);
        const auto isHidden = [&](MVObject& other) { return IsSlide(composition, other) && HidesSlide(other, *photo); };
        if (photo->GetEnd() > composition.duration || std::ranges::any_of(composition.Objects(), isHidden))
            return false;
    }
    return wasHere || (photos > 1 && isOnEmptySlide);
}

// What was copied together with a photo stays with it. `photoStart` is when that began, and `end` when the show ended.
void MoveWithPhoto(MVObject& object, const MVObject& photo, int64_t photoStart, int64_t end,
                   const MVSlideArrangement& before) {
    // Songs that wait for a longer show stay there, but words don't: the show may have got shorter when they were cut.
    const bool isSong = IsSound(object) && object.duration > 2 * photo.duration;
    const bool waits = isSong && object.GetStart() >= end;
    object.origin += photo.GetStart() - photoStart;
    // What was on another slide might come to a wrong one, or beyond the end. While a photo fades into the next one,
    // what begins belongs to that.
    const MVOverlap usual = before.overlaps.empty() ? MVOverlap() : before.overlaps[0];
    const int64_t fade = RoundToInteger(usual.end - usual.start);
    const bool isNext = object.GetEnd() > photo.GetEnd() && object.GetStart() >= photo.GetEnd() - fade;
    if (!waits && (isNext || object.GetEnd() <= photo.GetStart()))
        object.origin += photo.GetStart() - object.GetStart();
}

}  // namespace

MVLasting FindLasting(MVSourceComposition& composition, const MVSlideArrangement& slides) {
    const double tolerance = slides.tolerance, end = static_cast<double>(composition.duration) - tolerance;
    const auto lastsForAll = [&](const MVObject& object) {
        if (IsSound(object)) {
            const MVMusic music = FindMusic(object, slides);
            return music.last == &object && !music.isWords && music.GetEnd() > end;
        }
        const MVTimeSpan span = slides.GetSpan(object);
        if (span.start < tolerance && span.end > end) return true;
        return !slides.before.empty() && IsOnAllSlides(span, slides);
    };
    MVLasting lasting;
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
    MVObject* shown = nullptr;
    for (MVObject& object : composition.Objects()) {
        if (IsSound(object) || object.GetStart() >= before || std::ranges::count(lasting, &object) > 0) continue;
        if (!shown || object.GetStart() <= shown->GetStart()) shown = &object;
        if (object.GetEnd() > before) object.duration = std::max<int64_t>(before - object.GetStart(), 1);
    }
    // The existing content becomes the first slide.
    if (shown && slides.before.empty()) {
        shown->GetTransform().GetPosition().AddKeyAtTime(static_cast<double>(shown->inPoint));
    }

    int64_t end = shown ? before : 0;
    std::vector<MVObject*> songs;
    if (added.size() == 1 && IsSound(*added[0]) && PutWordsOnSlide(composition, *added[0], slides)) {
        if (added[0]->GetEnd() > end) {
            end = added[0]->GetEnd();
            AddLastPictures(composition, slides.tolerance, lasting);
        }
    } else {
        for (size_t i = 0; i < added.size(); ++i) {
            MVObject& object = *added[i];
            if (IsSound(object)) {
                songs.push_back(&object);
                continue;
            }
            // Copies of photos that fade into each other still do so.
            const int64_t next = i + 1 < added.size() ? added[i + 1]->GetStart() - object.GetStart() : 0;
            const int64_t length = next > 0 ? std::min(next, object.duration) : object.duration;
            MakeSlide(object, std::exchange(end, end + length), composition.GetAspect());
        }
    }
    if (end > 0) SetShowDuration(project, composition, end, lasting, slides);
    PlaceSongs(composition, songs, slides);
    return place;
}

void PlacePasted(MVEditorSession& session, MVEdit& edit) {
    MVSourceComposition& composition = edit.ChangeComposition();
    const std::vector<MVObject*> pasted = composition.GetSelectedObjects();
    Objects taken;  // so that their keys don't make slides yet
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
    const auto photos = std::ranges::count_if(taken, isSlide);
    const bool returns = isWithin && ReturnsToItsSlides(composition, taken, isOnEmptySlide);
    if (photos == 0 || returns || (isOnEmptySlide && photos == 1)) {
        const std::vector<MVSlideRange> groups = GroupSlides(composition, slides);
        for (size_t i = 0; i < taken.size(); ++i) {
            const size_t target = isSlide(taken[i]) ? FindPlaceOfSlide(composition, *taken[i], i) : i;
            composition.InsertChild(target, std::move(taken[i]));
        }
        if (!returns) MoveToSlide(composition, pasted, slides, groups);
        return;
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
    for (size_t i = count; i < taken.size(); ++i) {
        const auto photo = std::upper_bound(starts.begin() + 1, starts.begin() + count, starts[i]) - starts.begin() - 1;
        if (taken[i]->duration >= end && taken[i]->duration > taken[photo]->duration) {  // is there for the whole show
            LastUntil(*taken[i], std::max(taken[i]->GetEnd(), composition.duration), before);
        } else {
            MoveWithPhoto(*taken[i], *taken[photo], starts[photo], end, before);
        }
    }
    std::ranges::sort(taken.begin(), taken.begin() + count, {},
                      [&](const auto& slide) { return std::ranges::find(pasted, slide.get()); });
    for (size_t i = 0; i < taken.size(); ++i) {
        composition.InsertChild(i < count ? place + i : i - count, std::move(taken[i]));
    }

    MoveNewSlides(session, std::move(edit), end, now);
}
