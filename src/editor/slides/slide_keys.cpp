#include "editor/slides/slide_keys.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <span>

#include "editor/slides/slide_fades.h"
#include "editor/slides/slide_look_keys.h"
#include "editor/slides/slide_other_keys.h"
#include "editor/slides/slide_parts.h"
#include "editor/slides/slide_ways.h"
#include "model/time_math.h"

namespace {

bool HasKeysBehind(const MVAnimationBase& parameter, double time) {
    return std::ranges::any_of(parameter.CopyKeyTimes(), [=](double each) { return each > time; });
}

// On a slide that has got shorter, all keys come to lie within it: the letters of a text have to appear, for example.
void FitKeys(MVObject& object, const std::vector<MVAnimationBase*>& parameters, double lengthBefore) {
    const auto start = static_cast<double>(object.inPoint), length = static_cast<double>(object.duration);
    double last = 0;
    for (const MVAnimationBase* const parameter : parameters) {
        for (const double time : parameter->CopyKeyTimes()) last = std::max(last, time - start);
    }
    if (last <= length || last > lengthBefore) return;
    for (MVAnimationBase* const parameter : parameters) {
        const std::vector<double> before = parameter->CopyKeyTimes();
        for (MVKey& key : parameter->KeyList()) key.time = start + std::round((key.time - start) * length / last);
        StretchHandles(*parameter, before);
    }
}

// What begins to change late, and does so until the end, such as a blur, still does: both were `way` earlier.
void KeepChangesAtEnd(const MVObject& object, const std::vector<MVAnimationBase*>& parameters, double way) {
    constexpr double kBesideEnd = 100;  // in milliseconds
    const auto start = static_cast<double>(object.inPoint), end = start + static_cast<double>(object.duration) - way;
    const auto moveLast = [=]<class T>(MVAnimatedValue<T>& value) {
        if (std::is_same_v<T, MVString>) return;  // other words are written there after the same time
        const auto keys = value.Keys();
        size_t first = keys.size();
        while (first > 0 && keys[first - 1].time > (start + end) / 2) --first;
        if (first + 1 >= keys.size() || std::abs(keys.back().time - end) >= kBesideEnd) return;
        if (keys.back().value == keys.rbegin()[1].value) return;  // it rests
        if (keys[first].time + way <= (first > 0 ? keys[first - 1].time : start)) return;
        for (MVKey& key : keys.subspan(first)) key.time += way;
    };
    for (MVAnimationBase* const parameter : parameters) VisitParameter(*parameter, moveLast);
}

// A scene that was seen until its page ended stands still at its end when that comes later.
void PauseScene(MVObject& scene, bool wasSeen) {
    if (scene.Type() != MVNodeType::CompositionObject || scene.speed < 0 || !wasSeen) return;
    const int64_t end = scene.GetFullDuration();
    scene.stillFrom = scene.inPoint < end && scene.inPoint + scene.duration > end + 1 ? end : 0;
}

void SetTime(MVObject& object, const MVSlideArrangement& show, const MVPlacement& placement) {
    const bool wasSeen = object.stillFrom > 0 || object.inPoint + object.duration <= object.GetFullDuration() + 1;
    object.inPoint = RoundToInteger(placement.from.start) - object.origin;
    const int64_t start = RoundToInteger(placement.to.start), fade = RoundToInteger(placement.fadeOut);
    const int64_t end = RoundToInteger(placement.to.end + placement.fadeOut), way = RoundToInteger(placement.endWay);
    // The last picture of a clip stands still while the next photo fades in over it, or until its words end.
    const bool isFollowed = placement.isPhoto && placement.pages.last < show.row.size();
    const bool isLast = placement.isPhoto && !isFollowed;
    const double own = isLast ? show.row.back().ownLength : 0;
    int64_t played = object.stillFrom > 0 ? object.stillFrom - object.inPoint : GetLongestDuration(object);
    if (own > 0) played = std::min(played, RoundToInteger(show.GetStart(show.row.size() - 1) + own) - start);
    if (isLast) object.duration = std::max(object.duration, end - start + std::abs(way));
    SetTimeSpan(object, start, end - way);
    if (way != 0) SetEnd(object, end);
    const int64_t still = fade > 0 ? fade + RoundToInteger(show.tolerance) : 0;
    if (isFollowed && way == 0 && object.duration + still >= end - start) object.duration = end - start;
    const bool isPaused = (isLast || object.stillFrom > 0) && RoundToInteger(placement.to.end) - start > played + 1;
    const bool isScene = object.Type() == MVNodeType::CompositionObject;  // unlike films, it may have a longer slide
    if (!placement.isPhoto || isScene) return PauseScene(object, wasSeen);
    if (IsPlayed(object)) object.stillFrom = isPaused ? object.inPoint + played : 0;
}

bool HasOtherParts(const MVObject& object) {
    const auto& composition = static_cast<const MVSourceComposition&>(*object.Parent());
    return std::ranges::any_of(composition.Objects(), [&](const MVObject& other) {
        return &other != &object && GetWhole(other) == GetWhole(object);
    });
}

// True if only the end of its page, or of the show, may have cut a way off, as it was slowed down there. If there are
// other parts of the object, these go on with it.
bool MayGoOnBehind(const MVObject& object, const MVSlideArrangement& show, const MVPlacement& placement) {
    const bool isLast = placement.isShowInOrder && placement.pages.last == show.row.size();
    return (isLast || (placement.endedThere && placement.pages.Count() == 1)) && !HasOtherParts(object);
}

// It becomes a part of what it was, with all keys of that, or the slides of this part get other lengths. Without other
// parts, more or less of the way is seen then.
void MoveKeysOn(MVObject& part, const MVPlacement& placement) {
    const double start = placement.from.start - static_cast<double>(part.origin);
    const bool keepsPace = placement.hasSameSlides || !HasOtherParts(part);
    const double pace = keepsPace ? 1 : placement.to.GetLength() / placement.from.GetLength();
    // What appears later than its page may mark the start of that.
    const double pageStart = start + placement.begin - placement.to.start;
    for (const MVSlideLook& look : kSlideLooks) {
        MVAnimationBase* const parameter = FindLook(part, look.id);
        if (!parameter) continue;
        VisitParameter(*parameter, [=](auto& value) {
            for (auto& key : value.Keys()) {
                if (std::abs(key.time - pageStart) < 1) continue;
                key.time = start + (key.time - start) * pace;
                key.previous.time *= pace;
                key.next.time *= pace;
                key.flags |= kOfOtherPart;
            }
        });
    }
}

std::vector<MVAnimationBase*> ListOthers(MVObject& object) {  // than its looks
    std::vector<MVAnimationBase*> others = CollectParameters(object);
    for (const MVSlideLook& look : kSlideLooks) std::erase(others, FindLook(object, look.id));
    return others;
}

// It begins earlier or later on its page now. What changes at its start and its end goes along.
void PlaceWithEnds(MVObject& object, const MVPlacement& placement) {
    const int64_t start = RoundToInteger(placement.to.start);
    SetTimeSpan(object, start, start + object.duration);
    MVPointParameter& anchor = object.GetTransform().GetAnchor();
    const auto isMark = [](const MVKey& key) { return key.flags & kBeginsAnySlide; };
    const auto mark = std::ranges::find_if(anchor.Keys(), isMark);  // its page still begins there
    if (mark != anchor.Keys().end())
        anchor.RetimeKey(*mark, std::round(placement.begin) - static_cast<double>(object.origin));
    SetEnd(object, RoundToInteger(placement.to.end + placement.fadeOut));
}

// How an object has moved on its slides, and may go on doing so
struct Habits {
    bool hadPoses;      // on copied slides
    bool staysInPlace;  // it needs no pose on each slide
    bool mayBeOnWay;    // whenever one photo follows another
    bool isOnWay;       // it is
    bool mayGoOn;       // see MayGoOnBehind
};

Habits FindHabits(MVObject& object, const MVTimeSpan& span, const MVSlideArrangement& show,
                  const MVPlacement& placement) {
    // Figures get another pose on each slide. In a slide show, all else stays in one place, and so do titles: with
    // keys, they would float there after they were moved on a single slide.
    const bool hadPoses = object.flags & kHasPoses;
    const bool isFigure = hadPoses && !IsPicture(object) && object.Type() != MVNodeType::TextObject;
    // Who glides over all photos also turns round there.
    const bool mayBeOnWay = !placement.isPhoto && !placement.isShowInOrder;
    const bool isOnWay = mayBeOnWay && std::ranges::any_of(kSlideLooks, [&](const MVSlideLook& look) {
                             MVAnimationBase* const parameter = FindLook(object, look.id);
                             return parameter && IsOnWay(*parameter, object.origin, show, span);
                         });
    const bool mayGoOn = !hadPoses && !placement.takesEndAlong && MayGoOnBehind(object, show, placement);
    return {hadPoses, show.IsSlideShow() && !isFigure, mayBeOnWay, isOnWay, mayGoOn};
}

// Calls the action with the keys at their times in the composition.
void ArrangeKeys(MVAnimationBase& parameter, const MVObject& object, const MVPlacement& placement, const auto& action) {
    const int64_t way = RoundToInteger(placement.to.start) - RoundToInteger(placement.from.start);
    parameter.MapKeyTimes(static_cast<double>(-object.origin), 1);
    VisitParameter(parameter, action);
    parameter.MapKeyTimes(static_cast<double>(way + object.origin), 1);
}

// Returns the properties that still fade at both ends.
std::set<MVAnimationBase*> ArrangeFades(MVObject& object, const MVTimeSpan& span, const MVSlideArrangement& show,
                                        const MVPlacement& placement) {
    std::set<MVAnimationBase*> arranged;
    // Without photos, each slide keeps what it shows: what has come in on another one is there.
    const size_t first = show.FindHome(span).first;
    const auto own = std::span(show.row).subspan(placement.pages.first, placement.pages.Count());
    const bool isLaterPart = !show.IsSlideShow() && std::ranges::count(own, first, &MVNewPage::source) == 0;
    for (auto& [parameter, fades] : ListFades(object, show, span, placement)) {
        const bool isLook = std::ranges::count(kSlideLooks, parameter->Id(), &MVSlideLook::id) > 0;
        if (!isLook && IsPlayed(object)) continue;  // stays with the pictures of its clip
        if (!isLook && isLaterPart) continue;
        if (placement.isPhoto && parameter->Id() != MVPropertyId::Opacity) continue;
        // A part that stays until the next photo has faded in disappears with its own. SetEnd moves other looks.
        const double partWay = placement.fadeOut - std::max(GetTimeSpan(object).end - span.end, 0.0);
        const double endWay = !placement.endedThere ? partWay : isLook ? 0 : placement.endWay;
        KeepFades(*parameter, object.origin, {fades.inEnd, fades.wayIn, fades.wayOut + endWay});
        arranged.insert(parameter);
    }
    return arranged;
}

void ArrangeLooks(MVObject& object, const MVTimeSpan& span, const MVSlideArrangement& show,
                  const MVPlacement& placement, const Habits& habits, const std::set<MVAnimationBase*>& fades) {
    const auto& [hadPoses, staysInPlace, mayBeOnWay, isOnWay, mayGoOn] = habits;
    const bool isOverPhotos = staysInPlace && !placement.isPhoto;
    const bool hasOnePose = !IsPicture(object) && placement.pages.Count() == 1 && show.row.size() > 1;
    // What was animated in the timeline only has the keys that it needs for that, until slides are added. If some are
    // deleted, it still rests on those before them.
    const bool isPaper = object.flags & kIsPaper;
    const bool getsPoses = !placement.isShowInOrder && !isPaper && (hadPoses || show.AddsSlides());
    const bool losesSlides = !hadPoses && !placement.isPhoto && show.row.size() < show.CountPages();
    if (getsPoses && !staysInPlace && !placement.hasSameSlides && placement.pages.Count() > 1)
        object.flags |= kHasPoses;
    // What was animated still goes on to a slide that was only deleted.
    const bool isReordered = !show.IsSlideShow() && !placement.hasSameSlides;
    const bool losesWay = placement.losesNextPose && (hadPoses || isReordered);
    // Hidden slides may go on with its last movement.
    const bool goesOn = object.flags & kWasShortened || GetTimeSpan(object).end > show.end + 1;
    const double wayEnd = goesOn ? HUGE_VAL : span.end;
    MVPlacement flight = placement;
    if (placement.pages.Count() == show.row.size()) flight.slides = KeepFlights(object, show, placement.slides);
    const bool isOnDrawings = std::ranges::none_of(
        placement.slides, [&](const auto& each) { return show.pages[show.FindPageWith(each.source)].HasPhoto(); });
    for (const MVSlideLook& look : kSlideLooks) {
        MVAnimationBase* const parameter = FindLook(object, look.id);
        if (!parameter || fades.contains(parameter)) continue;
        const bool isOfPhotos = isOnWay && HasKeyAtCut(*parameter, object.origin, show, span) &&
                                !IsOnWay(*parameter, object.origin, show, span);
        if (isOnWay && !isOfPhotos) {
            KeepWay(*parameter, object.origin, span, placement);
            continue;
        }
        if (mayBeOnWay && staysInPlace) BeginWaysOnPages(*parameter, object.origin, show, span, placement);
        const bool changes = look.isState && (getsPoses || parameter->HasKeys());
        const bool isNeeded = !staysInPlace && !hasOnePose && (changes || show.hasAllKeys);
        const bool isPlace = look.isState || look.id == MVPropertyId::Anchor;
        const bool stops = losesWay && ((hadPoses && isPlace) || !placement.endedThere);
        ArrangeKeys(*parameter, object, placement, [&](auto& value) {
            const MVLookRules rules{.isNeeded = isNeeded,
                                    .stops = stops,
                                    .isState = look.isState,
                                    .isOverPhotos = isOverPhotos,
                                    .staysAtRest = isOverPhotos || losesSlides,
                                    .objectEnd = span.end,
                                    .wayEnd = wayEnd,
                                    .isCutOff = mayGoOn && !placement.isPhoto,
                                    .keepsWays = !hadPoses && isOnDrawings};
            MVLookKeys(value, show, isOfPhotos ? placement : flight, rules).Arrange();
        });
    }
}

// The last step: letters, masks and effects, for example, and the time of the object, to which they have to fit
void ArrangeOthers(MVObject& object, const MVTimeSpan& span, const MVSlideArrangement& show,
                   const MVPlacement& placement, const Habits& habits, const std::vector<MVAnimationBase*>& others) {
    const double wholeEnd = GetTimeSpan(object).end;
    // On a single slide, and with the source of a clip, they stay at the same times of the object. But a longer slide
    // must not show what has become another part of it, or was on the next slide.
    const MVNewPage& page = show.row[placement.pages.first];
    const bool isWhole = placement.from.start < span.start + 1 && placement.endedThere;
    const bool isOnFadingPage =  // of a photo that only fades in, and then looks the same
        placement.pages.Count() == 1 && isWhole && page.lengths.size() <= page.firstSeen + 1;
    const bool isOnSeveral = placement.slides.size() > 1 && !isOnFadingPage;
    const bool isLonger = placement.to.GetLength() > span.GetLength() + 1;
    const size_t next = placement.slides.empty() ? show.slides.size() : placement.slides.back().source + 1;
    const double slideEnd = next < show.slides.size() ? show.slides[next].start : span.end;
    const bool wentOn = !isOnSeveral && span.end > slideEnd + 1;
    // The next slide may begin with a key; and what ends here, end with one, perhaps while the next photo fades in.
    const double ownEnd = placement.takesEndAlong ? GetTimeSpan(object).end : std::min(span.end, slideEnd);
    const double end = ownEnd - static_cast<double>(object.origin) + (wentOn ? -1 : 1);
    // What begins before the first slide still does so if that was deleted, and the others come nearer.
    const bool staysBefore = isOnSeveral && placement.to.start < show.begin && placement.slides[0].source > 0;
    const bool hasSameTimes = placement.hasSameSlides && !staysBefore;
    if ((((isOnSeveral || isLonger) && !hasSameTimes) || wentOn) && !IsPlayed(object)) {
        for (MVAnimationBase* parameter : others) {
            if (habits.mayBeOnWay && IsOnWay(*parameter, object.origin, show, span)) {
                KeepWay(*parameter, object.origin, span, placement);
                continue;
            }
            if (habits.mayBeOnWay && habits.staysInPlace)
                BeginWaysOnPages(*parameter, object.origin, show, span, placement);
            if (isOnSeveral ? parameter->HasKeys() : !habits.mayGoOn && HasKeysBehind(*parameter, end))
                ArrangeKeys(*parameter, object, placement,
                            [&](auto& value) { MVOtherKeys(value, show, placement, span.end, wholeEnd).Arrange(); });
        }
    }
    const int64_t length = object.duration;
    SetTime(object, show, placement);
    if (!isOnSeveral && !placement.hasSameSlides && !IsPlayed(object)) {
        KeepChangesAtEnd(object, others, static_cast<double>(object.duration - length));
        FitKeys(object, others, isOnFadingPage ? static_cast<double>(length) : placement.from.GetLength());
    }
}

void PlaceWithKeys(MVObject& object, const MVTimeSpan& span, const MVSlideArrangement& show,
                   const MVPlacement& placement) {
    if (placement.losesNextPose) DropWaysToDeleted(object);
    if (placement.keys == MVKeyMove::AsPart) {
        MoveKeysOn(object, placement);
        return SetTime(object, show, placement);
    }
    if (placement.keys == MVKeyMove::WithEnds) return PlaceWithEnds(object, placement);
    if (placement.keys == MVKeyMove::Together) {
        SetTime(object, show, placement);
        if (placement.fadesOverNext) AdaptFadeOut(object, placement.fadeOut > 0);
        return;
    }
    const Habits habits = FindHabits(object, span, show, placement);
    const std::set<MVAnimationBase*> fades = ArrangeFades(object, span, show, placement);
    ArrangeLooks(object, span, show, placement, habits, fades);
    std::vector<MVAnimationBase*> others = ListOthers(object);
    std::erase_if(others, [&](MVAnimationBase* each) { return fades.contains(each); });
    ArrangeOthers(object, span, show, placement, habits, others);
}

}  // namespace

uint32_t GetMarkOfTime(double time) {
    constexpr uint32_t kCount = kPhotoMark / GetPhotoMark(1);
    return GetPhotoMark(1 + static_cast<uint32_t>(std::llround(std::max(time, 0.0))) % kCount);
}

void PutOnMilliseconds(MVAnimationBase& look) {
    const MVKeyList keys = look.KeyList();
    double next = HUGE_VAL;
    for (size_t i = keys.size(); i-- > 0;) next = keys[i].time = std::min(std::round(keys[i].time), next - 1);
}

void EndKeysAt(MVAnimationBase& look, double end) {
    const MVKeyList keys = look.KeyList();
    for (size_t i = keys.size(); i > 0 && keys[i - 1].time > end; --i, --end) keys[i - 1].time = end;
}

void DropWaysToDeleted(MVObject& object) {
    for (const MVSlideLook& look : kSlideLooks) {
        MVAnimationBase* const parameter = FindLook(object, look.id);
        if (!parameter) continue;
        VisitParameter(*parameter, [](auto& value) {
            if (value.HasKeys() && value.Keys().back().flags & kLedToDeleted) value.RemoveKey(value.Keys().back());
        });
    }
}

void PlaceObject(MVObject& object, const MVTimeSpan& span, const MVSlideArrangement& show,
                 const MVPlacement& placement) {
    const auto length = static_cast<double>(object.duration);
    PlaceWithKeys(object, span, show, placement);
    SetTimeSpan(object, object.GetStart(), object.GetEnd() + RoundToInteger(placement.restBehindEnd));
    const bool hasLast = !placement.slides.empty() && show.slides[placement.slides.back().source].end > span.end - 1;
    const bool isWhole = hasLast && placement.from.start < span.start + 1;
    // It may no longer stay until the next photo has faded in.
    if (isWhole && !IsPlayed(object)) FitKeys(object, ListOthers(object), length);
}

void SetEnd(MVObject& object, int64_t end) {
    const auto start = static_cast<double>(object.inPoint), length = static_cast<double>(object.duration);
    const bool hasFadedOut = HasFadedOut(object);
    const bool staysSeen = !hasFadedOut && object.Parent() && IsSeenAt(object, start + length);
    SetTimeSpan(object, object.GetStart(), end);
    const auto newLength = static_cast<double>(object.duration);
    for (const MVSlideLook& look : kSlideLooks) {
        MVAnimationBase* const parameter = FindLook(object, look.id);
        if (!parameter || HasRhythm(*parameter)) continue;  // it is cut off, or goes on
        const MVKeyList keys = parameter->KeyList();
        // What fades in late, or has blinked, and is there at the end doesn't fade out.
        const bool mayFadeOut = look.id != MVPropertyId::Opacity || hasFadedOut;
        const auto changesAfter = [&](size_t key) {
            return VisitParameter(
                *parameter, [=](const auto& value) { return value.Keys()[key].value != value.Keys()[key + 1].value; });
        };
        // What changes late, and is still seen then, has come to rest there. Only photos zoom until their end.
        const auto comesIn = [&](size_t key) {
            return key > 0 && staysSeen && !IsPicture(object) && changesAfter(key - 1);
        };
        size_t fade = keys.size();
        while (mayFadeOut && fade > 0 && keys[fade - 1].time > start + length / 2 && !comesIn(fade - 1)) --fade;
        // A short way over the middle moves as a whole.
        const bool isDivided = fade > 0 && fade < keys.size() && changesAfter(fade - 1);
        const double way = isDivided ? keys[fade].time - keys[fade - 1].time : 0;
        if (isDivided && way < kShortWay && 2 * way < keys[fade].time - start) --fade;
        const double last = fade > 0 ? keys[fade - 1].time : start;
        const double latest = fade < keys.size() ? keys[fade].time + newLength - length - 1 : start + newLength;
        const std::vector<double> before = parameter->CopyKeyTimes();
        if (last > latest && last <= start + length) {  // no time for all of that; behind the end, keys begin slides
            for (MVKey& key : keys) key.time = start + (key.time - start) * newLength / length;
        } else {
            for (size_t i = fade; i < keys.size(); ++i) keys[i].time += newLength - length;
        }
        StretchHandles(*parameter, before);
    }
}

bool HasOwnTime(const MVObject& object, double now) {
    const uint32_t note = GetNote(object.GetTransform().GetAnchor().userData);
    return now >= 0 && (note & kPhotoMark) == GetMarkOfTime(now);
}

double GetOwnTime(const MVObject& object, double now) {
    return HasOwnTime(object, now) ? GetNote(object.GetTransform().GetAnchor().userData) & ~kPhotoMark : now;
}

void RememberOwnTime(MVObject& object, double now, double own) {
    if (own > ~kPhotoMark) return;
    SetNote(object.GetTransform().GetAnchor().userData, static_cast<uint32_t>(own) | GetMarkOfTime(now));
}

double GetLostEnd(const MVObject& object) {
    const uint32_t note = GetNote(object.GetVolume().userData);
    return (note & kPhotoMark) == GetMarkOfTime(static_cast<double>(object.duration)) ? note & ~kPhotoMark : 0;
}

void RememberLostEnd(MVObject& object, double lost) {
    if (lost > ~kPhotoMark) return;
    const uint32_t mark = lost < 1 ? 0 : GetMarkOfTime(static_cast<double>(object.duration));
    SetNote(object.GetVolume().userData, static_cast<uint32_t>(lost) | mark);
}

double GetOwnDuration(const MVObject& caption) {
    const uint32_t note = GetNote(caption.GetTransform().GetRotation().userData);
    const bool isKnown = (note & kPhotoMark) == GetMarkOfTime(GetTimeSpan(caption).GetLength());
    return isKnown ? note & ~kPhotoMark : 0;
}

void RememberOwnDuration(MVObject& caption, double own) {
    uint64_t& data = caption.GetTransform().GetRotation().userData;
    if (GetNote(data) == caption.Serial() || own > ~kPhotoMark) return;  // a part of what lies over several photos
    SetNote(data, static_cast<uint32_t>(own) | GetMarkOfTime(GetTimeSpan(caption).GetLength()));
}

void LastUntil(MVObject& object, int64_t end, const MVSlideArrangement& show) {
    const MVTimeSpan span = GetTimeSpan(object);
    SetTimeSpan(object, object.GetStart(), end);
    if (show.pages.empty() || IsSound(object)) return;
    for (const auto& [look, fades] : ListFades(object, show, span, {.from = span, .to = GetTimeSpan(object)}))
        KeepFades(*look, object.origin, fades);
}
