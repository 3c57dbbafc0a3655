#include "editor/slides/slide_list.h"

#include <algorithm>
#include <cmath>

#include "editor/slides/slide_fades.h"
#include "editor/slides/slide_flags.h"
#include "editor/slides/slide_pictures.h"
#include "editor/slides/slide_scenes.h"
#include "model/project_item.h"
#include "model/time_math.h"

namespace {

// In the composition's time. Only keys that make slides count.
double FindFirstKey(MVObject& object) {
    double first = HUGE_VAL;
    for (const MVSlideLook& look : kSlideLooks) {
        MVAnimationBase* const parameter = FindLook(object, look.id);
        if (parameter && parameter->HasKeys())
            first = std::min(first, static_cast<double>(object.origin) + parameter->KeyList()[0].time);
    }
    return first;
}

// What was added in the timeline behind all drawn slides begins others: it would be deleted with the last drawing.
std::vector<double> FindStartsBehindDrawings(const MVSourceComposition& composition) {
    double end = -HUGE_VAL;
    for (const MVObject& object : composition.Objects()) {
        if (!IsPicture(object) && object.flags & kHasPoses) end = std::max(end, GetTimeSpan(object).end);
    }
    std::vector<MVTimeSpan> added;
    for (MVObject& object : composition.Objects()) {
        const MVTimeSpan span = GetTimeSpan(object);
        if (!IsNeverSeen(object) && !HasSlideKeys(object) && span.start > end - 1) added.push_back(span);
    }
    std::vector<double> starts;
    if (end == -HUGE_VAL) return starts;
    std::ranges::sort(added, {}, &MVTimeSpan::start);
    for (const MVTimeSpan& span : added) {
        if (2 * (end - span.start) < span.GetLength()) starts.push_back(span.start);
        end = std::max(end, span.end);
    }
    return starts;
}

// True if photos follow each other, or titles that are seen alone, and only what comes and goes there has keys.
bool AreTitlesAnimated(const MVSourceComposition& composition) {
    bool hasKeys = false, hasSlides = false;
    VisitSlideKeys(composition, [&](MVObject& object, MVPropertyId, const MVKey& key, double time) {
        hasKeys = true;
        const bool hasPose = HasPose(object, time) && !IsNeverSeen(object);  // a parent only moves what comes and goes
        hasSlides |= object.flags & kHasPoses || key.flags & kBeginsAnySlide || hasPose;
    });
    if (!hasKeys || hasSlides) return false;
    const auto photos = ListPhotoTimes(composition);
    if (photos.size() == 1 && IsPlayed(*photos[0].first) && HasOnlyFades(composition)) return true;
    return !photos.empty() && photos.size() + FindStartsOfTitles(composition).size() > 1;
}

// Photos and titles that were added in the timeline have no keys, or only some that animate them later. Among photos
// that have keys, they begin slides all the same, unless they lie in front of others, or behind them: they would be
// deleted with the slide before, where nobody sees them.
std::vector<double> FindStartsWithoutKeys(const MVSourceComposition& composition) {
    bool hasKeys = false, hasLarge = false;
    for (MVObject& object : composition.Objects()) {
        hasKeys |= IsPicture(object) && HasSlideKeys(object);
        hasLarge |= IsLargePicture(composition, object);
    }
    // In the timeline, all photos may have been deleted behind their captions.
    const bool hasCaptions = !hasLarge && std::ranges::any_of(composition.Objects(), LayOnPhoto);
    if (!hasKeys && !hasCaptions && !AreTitlesAnimated(composition)) return FindStartsBehindDrawings(composition);
    std::vector<double> starts = FindStartsOfTitles(composition);
    const auto photos = ListPhotoTimes(composition);
    for (MVObject& picture : composition.Objects()) {
        const bool hasEnded = picture.GetEnd() <= 0;  // it was dragged out of the show
        if (!IsPicture(picture) || hasEnded || FindFirstKey(picture) <= GetSlideStart(picture) + 1) continue;
        const auto own = std::ranges::find(photos, &picture, [](const auto& each) { return each.first; });
        const MVTimeSpan span = own == photos.end() ? GetTimeSpan(picture) : own->second;
        const bool isLarge = IsLargePicture(composition, picture);
        double shared = 0;
        for (const auto& [other, seen] : photos) {  // what comes together with it, or beside it later, is on its slide
            const bool isOnOther = seen.start < span.start - 1 || (!isLarge && seen.start > span.start + 1);
            if (isOnOther) shared += std::max(GetSharedTime(span, seen), 0.0);
        }
        if (2 * shared < span.GetLength()) starts.push_back(std::max(span.start, 0.0));
    }
    return starts;
}

// When the last photo ends, if a song or words last longer. What moves until then, and ends there, too, begins no
// slide.
double FindEndBeforeSounds(const MVSourceComposition& composition) {
    double end = HUGE_VAL;
    const auto isLast = [&](const MVObject& object) {
        return IsSound(object) && IsPlayedToItsEnd(object) && object.GetEnd() == composition.duration;
    };
    if (std::ranges::none_of(composition.Objects(), isLast)) return end;
    for (const MVObject& object : composition.Objects()) {
        if (IsLargePicture(composition, object)) end = std::max(end == HUGE_VAL ? 0 : end, GetTimeSpan(object).end);
    }
    return end;
}

// True if nothing has keys then but texts and drawings that fade in from their start, or out until their end. These
// begin no drawn slide when photos are there.
bool HasOnlyFadesAt(const MVSourceComposition& composition, double time) {
    bool hasFades = false, hasOthers = false;
    VisitSlideKeys(composition, [&](MVObject& object, MVPropertyId look, const MVKey&, double keyTime) {
        if (!IsSame(keyTime, time)) return;
        const MVTimeSpan span = GetTimeSpan(object);
        const bool isAtEdge = std::abs(span.start - time) < 1 || std::abs(span.end - time) < 1;
        (look == MVPropertyId::Opacity && !IsPicture(object) && isAtEdge ? hasFades : hasOthers) = true;
    });
    return hasFades && !hasOthers;
}

// In the composition. What is played backwards has its keys up to a frame earlier than it begins and ends (LeadKeys).
double GetTime(const MVSourceComposition& composition, const MVObject& object, const MVKey& key) {
    const double time = static_cast<double>(object.origin) + key.time;
    const MVTimeSpan span = GetTimeSpan(object);
    for (const double edge : {span.start, span.end}) {
        if (object.speed < 0 && time < edge && time > edge - GetSlideTolerance(composition)) return edge;
    }
    return time;
}

// What was cut off from a photo, or from a nested composition, has no slides: its first key marks its start then. A
// picture on drawn slides has a pose on each, and may appear in the middle of one.
MVTimeSpan GetTimeOfSlides(const MVObject& object, MVPropertyId look) {
    const bool isCut = (IsPicture(object) || IsPlayed(object)) && !(object.flags & kHasPoses);
    if (!isCut || look == MVPropertyId::Anchor) return {-HUGE_VAL, HUGE_VAL};
    return {std::max(GetTimeSpan(object).start, 0.0), GetTimeSpan(object).end};
}

// True for a key behind the end of an object that was made shorter in the timeline. It begins no slide, unless one was
// drawn there, or others still move with the object. Neither does one before a parent, which begins with them.
bool IsCutOff(const MVObject& object, const MVKey& key) {
    const double time = static_cast<double>(object.origin) + key.time;
    const bool isAlone = !IsNeverSeen(object) && object.GetTransform().GetChildTransforms().empty();
    const bool isBeforeParent = object.Type() == MVNodeType::NullObject && time < GetTimeSpan(object).start - 1;
    return !(key.flags & kBeginsAnySlide) && (isBeforeParent || (isAlone && time > GetTimeSpan(object).end + 1));
}

bool IsSeenDuring(const MVObject& object, const MVTimeSpan& span) {
    return !IsNeverSeen(object) && GetSharedTime(GetTimeSpan(object), span) >= 1;
}

}  // namespace

std::vector<MVSlide> ListSlides(const MVSourceComposition& composition) {
    const auto end = static_cast<double>(composition.duration);
    std::vector<double> times = FindStartsWithoutKeys(composition);
    std::erase_if(times, [=](double time) { return time >= end; });
    std::vector<double> ends;  // of pictures that move until then
    const double photosEnd = FindEndBeforeSounds(composition);
    for (MVObject& object : composition.Objects()) {
        const MVKey* const beside = IsPicture(object) ? FindStartBesideFade(object) : nullptr;
        std::vector<MVKey*> first;
        if (IsPicture(object)) first = FindKeysBesideStart(object, GetSlideTolerance(composition));
        for (const MVSlideLook& look : kSlideLooks) {
            const bool isAnchor = look.id == MVPropertyId::Anchor;
            if (IsSound(object) && !isAnchor) continue;  // it was dragged together with what is seen
            const MVTimeSpan span = GetTimeOfSlides(object, look.id);
            MVAnimationBase* const parameter = FindLook(object, look.id);
            if (!parameter || span.start > span.end) continue;  // or it ended before the show
            for (const MVKey& key : parameter->KeyList()) {
                const double exact = GetTime(composition, object, key);
                const bool endsThere = std::abs(exact - photosEnd) < 1 && GetTimeSpan(object).end == photosEnd;
                if (endsThere && !(key.flags & kBeginsAnySlide)) continue;
                if (IsOfOtherPart(object, *parameter, key) || IsCutOff(object, key)) continue;
                const double start = &key == beside                        ? GetSeenTime(object)
                                     : std::ranges::count(first, &key) > 0 ? span.start
                                                                           : exact;
                const double time = std::clamp(start, span.start, span.end);  // ends are rounded to milliseconds
                if (time >= 0 && time < end && exact < span.end + 2) times.push_back(time);
                if (time == span.end) ends.push_back(time);
            }
        }
    }
    std::ranges::sort(times);
    times.erase(std::unique(times.begin(), times.end(), IsSame), times.end());
    const double tolerance = GetSlideTolerance(composition);
    for (const double last : ends) {  // the next one may begin a frame later, by a slip of the mouse
        const auto next = std::ranges::upper_bound(times, last);
        if (next != times.end() && *next - last < tolerance && next != times.begin() && next[-1] == last)
            times.erase(next - 1);
    }
    std::vector<MVSlide> slides;
    for (size_t i = 0; i < times.size(); ++i) {
        slides.push_back({times[i], i + 1 < times.size() ? times[i + 1] : end});
    }
    return slides;
}

size_t FindSlideAtTime(const std::vector<MVSlide>& slides, double milliseconds) {
    const auto start = [](const MVSlide& slide) { return std::floor(slide.start); };
    const auto after = std::ranges::upper_bound(slides, milliseconds, {}, start);
    return after == slides.begin() ? 0 : static_cast<size_t>(after - slides.begin()) - 1;
}

bool HasOnlyFades(const MVSourceComposition& composition) {
    bool hasOthers = false;
    VisitSlideKeys(composition, [&](MVObject&, MVPropertyId look, const MVKey&, double) {
        hasOthers |= look != MVPropertyId::Opacity;
    });
    return !hasOthers;
}

MVAnimationBase* FindLook(MVObject& object, MVPropertyId id) { return As<MVAnimationBase>(object.FindById(id)); }

bool HasSlideKeys(const MVObject& object) {
    return std::ranges::any_of(kSlideLooks, [&](const MVSlideLook& look) {
        const auto* const parameter = As<MVAnimationBase>(object.FindById(look.id));
        return parameter && parameter->HasKeys();
    });
}

bool ChangesWithin(MVObject& object, const MVTimeSpan& span) {
    const auto isWithin = [&](const MVKey& key) {
        const double time = static_cast<double>(object.origin) + key.time;
        return time > span.start + 1 && time < span.end - 1;
    };
    return std::ranges::any_of(kSlideLooks, [&](const MVSlideLook& look) {
        MVAnimationBase* const parameter = FindLook(object, look.id);
        return parameter && std::ranges::any_of(parameter->KeyList(), isWithin);
    });
}

void VisitSlideKeys(const MVSourceComposition& composition,
                    const std::function<void(MVObject& object, MVPropertyId look, MVKey& key, double time)>& action) {
    for (MVObject& object : composition.Objects()) {
        for (const MVSlideLook& look : kSlideLooks) {
            MVAnimationBase* const parameter = FindLook(object, look.id);
            if (!parameter) continue;
            const double first = GetTimeOfSlides(object, look.id).start;
            for (MVKey& key : parameter->KeyList()) {
                if (!IsOfOtherPart(object, *parameter, key) && !IsCutOff(object, key))
                    action(object, look.id, key, std::max(GetTime(composition, object, key), first));
            }
        }
    }
}

bool IsOfOtherPart(const MVObject& object, MVAnimationBase& look, const MVKey& key) {
    const double time = static_cast<double>(object.origin) + key.time;
    // The user may have dragged it away from the key of the next slide, or deleted that.
    const auto isNext = [&](const MVKey& other) { return IsSame(other.time, key.time + 1); };
    const bool isAtEnd = IsSame(time + 1, GetTimeSpan(object).end);  // another part, or nothing, follows
    if (key.flags & kEndsWay && (isAtEnd || std::ranges::any_of(look.KeyList(), isNext))) return true;
    return key.flags & kOfOtherPart && GetSharedTime({time - 1, time + 1}, GetTimeSpan(object)) < 0;
}

size_t CountStateKeys(const MVObject& object, double time) {
    const auto hasKey = [own = time - static_cast<double>(object.origin)](const auto& value) {
        return std::ranges::any_of(value.Keys(), [=](const MVKey& key) { return IsSame(key.time, own); });
    };
    const MVTransform& transform = object.GetTransform();
    const bool hasKeys[] = {hasKey(transform.GetPosition()), hasKey(transform.GetScale()),
                            hasKey(transform.GetRotation())};
    return static_cast<size_t>(std::ranges::count(hasKeys, true));
}

bool HasPose(MVObject& object, double time) { return CountStateKeys(object, time) > 1; }

std::vector<MVAnimationBase*> FindSlideMarks(MVObject& object) {
    std::vector<MVAnimationBase*> marks;
    for (const MVSlideLook& look : kSlideLooks) {
        MVAnimationBase* const parameter = FindLook(object, look.id);
        if (!parameter) continue;
        const MVKeyList keys = parameter->KeyList();
        const double start = static_cast<double>(object.inPoint) + kTolerance;
        if (keys.size() == 1 && keys[0].time <= start) marks.push_back(parameter);
    }
    return marks;
}

bool IsAnythingSeen(const MVSourceComposition& composition, const MVTimeSpan& span) {
    return std::ranges::any_of(composition.Objects(), [&](const MVObject& each) { return IsSeenDuring(each, span); });
}

void MarkSlides(const MVSourceComposition& composition, const std::vector<MVSlide>& slides) {
    const auto mark = [](MVObject& object, double time) -> MVKey& {
        MVKey& key = object.GetTransform().GetAnchor().AddKeyAtTime(time - static_cast<double>(object.origin));
        key.flags &= ~uint64_t{kOfOtherPart};
        return key;
    };
    const std::vector<MVSlide> marked = ListSlides(composition);
    const bool hasOnlySounds = std::ranges::all_of(composition.Objects(), IsSound);
    for (MVSlide slide : slides) {
        const auto isSameStart = [&](const MVSlide& each) { return std::abs(each.start - slide.start) < 1; };
        const auto same = std::ranges::find_if(marked, isSameStart);
        if (same != marked.end()) slide.start = same->start;  // it was computed from the lengths, which are rounded
        const auto isSeen = [&](const MVObject& object) { return IsSeenDuring(object, slide); };
        const auto hasMark = [&](MVObject& object) {
            const double time = slide.start - static_cast<double>(object.origin);
            MVPointParameter& anchor = object.GetTransform().GetAnchor();
            const MVKey* const key = anchor.FindKeyAtTime(time);
            return key && !IsOfOtherPart(object, anchor, *key);
        };
        bool isMarked = IsAnythingSeen(composition, slide)
                            ? same != marked.end() && !HasOnlyFadesAt(composition, slide.start)
                            : std::ranges::any_of(composition.Objects(), hasMark);
        MVObject* nearest = nullptr;  // what appears last until then, or else the next thing
        const auto getDistance = [&](const MVObject& object) {
            const double distance = slide.start - GetTimeSpan(object).start;
            return distance > -1 ? std::abs(distance) : kFarthestTime - distance;
        };
        for (MVObject& object : composition.Objects()) {
            if (IsSound(object) && !hasOnlySounds) continue;
            if (!nearest || getDistance(object) < getDistance(*nearest)) nearest = &object;
            const bool isParent = object.Type() == MVNodeType::NullObject;  // its keys would divide later slides
            if (isParent || getDistance(object) >= 1 || HasSlideKeys(object)) continue;
            mark(object, slide.start);
            isMarked = true;
        }
        if (!isMarked && nearest) mark(*nearest, slide.start).flags |= isSeen(*nearest) ? 0 : kOtherSlide;
    }
}

void UnmarkSlides(const MVSourceComposition& composition) {
    for (MVObject& object : composition.Objects()) {
        if (object.GetStart() >= composition.duration) continue;  // hidden slides return with it
        MVPointParameter& anchor = object.GetTransform().GetAnchor();
        for (size_t i = anchor.Keys().size(); i-- > 0;) {
            if (IsMarkOfOther(anchor.Keys()[i])) anchor.RemoveKey(anchor.Keys()[i]);
        }
    }
}

bool IsMarkOfOther(const MVKey& key) { return key.flags & kOtherSlide; }

MVTimeSpan GetTimeSpan(const MVObject& object) {
    return {static_cast<double>(object.GetStart()), static_cast<double>(object.GetEnd())};
}

double GetSharedTime(const MVTimeSpan& a, const MVTimeSpan& b) {
    return std::min(a.end, b.end) - std::max(a.start, b.start);
}

bool IsMostlyWithin(const MVTimeSpan& span, const MVTimeSpan& other) {
    return 4 * GetSharedTime(span, other) >= 3 * span.GetLength();
}

bool IsThereFor(const MVObject& object, const MVTimeSpan& all, double tolerance) {
    const MVTimeSpan span = GetTimeSpan(object);
    return span.start < all.start + tolerance && span.end > all.end - tolerance;
}

bool IsSound(const MVObject& object) { return object.Type() == MVNodeType::SoundObject; }
bool IsNeverSeen(const MVObject& object) { return IsSound(object) || object.Type() == MVNodeType::NullObject; }
bool IsPicture(const MVObject& object) {
    return object.Type() == MVNodeType::ImageObject || object.Type() == MVNodeType::VideoObject;
}

bool IsPlayed(const MVObject& object) { return object.GetSourceDuration() > 0; }

bool ShowSameFile(const MVObject& object, const MVObject& other) {
    const auto getPath = [](const MVObject& each) { return static_cast<MVMediaSource*>(each.GetSource())->path; };
    const auto hasFile = [](const MVObject& each) { return IsPicture(each) || IsSound(each); };
    return hasFile(object) && hasFile(other) && getPath(object) == getPath(other);
}

bool HaveSamePlace(const MVObject& object, const MVObject& other) {
    const auto getPlace = [](const MVObject& each) { return each.GetQuadAtTime(static_cast<double>(each.inPoint)); };
    return std::ranges::equal(getPlace(object).corners, getPlace(other).corners);
}

bool IsPlayedToItsEnd(const MVObject& object) {
    constexpr int64_t kLastFrame = 50;  // in milliseconds; the next photo begins on a frame, and may have cut it off
    return IsPlayed(object) && object.inPoint + object.duration > object.GetFullDuration() - kLastFrame;
}

bool LastsForSong(const MVSourceComposition& composition) {
    return std::ranges::any_of(composition.Objects(), [&](const MVObject& object) {
        const bool isSong = IsSound(object) && !(object.flags & kIsWords);
        return isSong && IsPlayedToItsEnd(object) && object.GetEnd() == composition.duration;
    });
}

double GetSlideTolerance(const MVSourceComposition& composition) {
    return FrameLength(composition.format.frameRate) + 1;
}

double FindStillEnd(const MVSourceComposition& composition) {
    const auto duration = static_cast<double>(composition.duration), tolerance = GetSlideTolerance(composition);
    double first = duration, last = 0;
    for (const MVObject& object : composition.Objects()) {
        if (IsSound(object)) continue;
        if (IsPlayed(object) || GetTimeSpan(object).start > tolerance) return 0;
        first = std::min(first, GetTimeSpan(object).end);
        last = std::max(last, std::min(GetTimeSpan(object).end, duration));
    }
    return last == 0 ? duration : last - first < tolerance ? last : 0;
}
