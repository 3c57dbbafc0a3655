#include "editor/commands/slide_keys.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <ranges>
#include <set>
#include <span>
#include <utility>

#include "editor/commands/slide_fades.h"
#include "editor/commands/slide_new_keys.h"
#include "editor/commands/slide_parts.h"
#include "editor/commands/slide_ways.h"
#include "model/time_math.h"

namespace {

constexpr double kShortWay = 2000;  // in milliseconds

// How the keys of a property follow the slides of its object
struct KeyRules {
    bool isNeeded;      // it gets keys even if it has none
    bool stops;         // it doesn't go on to its next pose
    bool isState;       // see MVSlideLook
    bool isOverPhotos;  // and no photo itself
    bool staysAtRest;   // where it rests on a slide, it doesn't glide to one that follows now
    double objectEnd;   // slides that begin then or later are new ones
    double wayEnd;      // when its last way ends, if that is the end of a slide
    bool isCutOff;      // its last way, by the end of the object
    bool keepsWays;     // each drawn slide shows the same part of a way wherever it comes
};

// The keys of one property on the slides to which its object comes
template <class T>
class KeysOnSlides {
public:
    KeysOnSlides(MVAnimatedValue<T>& value, const MVSlideArrangement& show, const MVPlacement& placement,
                 const KeyRules& rules)
        : value_(value), show_(show), placement_(placement), slides_(placement.slides), rules_(rules), keys_(value) {
        isKeyed_ = !placement.hasSameSlides && ((value.HasKeys() && !placement.isShowInOrder) || rules.isNeeded);
        while (arrival_ > 0 && show.slides[slides_[arrival_ - 1].source].start >= show.end) --arrival_;
    }

    void Arrange() {
        if (!value_.HasKeys() && !isKeyed_) return;
        KeepBefore();
        double time = placement_.begin;
        for (size_t i = 0; i < slides_.size(); ++i) {
            if (i > 0 && i == arrival_ && placement_.restBehindEnd > 0 && keys_.HadAny(show_.end, HUGE_VAL)) {
                keys_.CopyRest(show_.end, time, 1);  // seen on the new photos now
                return keys_.MoveTo(value_, placement_.from.start);
            }
            const MVSlide newSlide{time, time + slides_[i].length};
            CopyStart(i, newSlide);
            CopyEnd(i, newSlide);
            time = newSlide.end;
        }
        CopyRest(time);
        keys_.MoveTo(value_, placement_.from.start);
    }

private:
    MVSlide GetSource(size_t slide) const { return show_.GetSeenSlide(slides_[slide].source); }
    double GetPace(size_t slide) const { return slides_[slide].length / GetSource(slide).GetLength(); }
    bool FollowsLast(size_t slide) const {
        return slides_[slide].source == slides_[slide - 1].source + 1;
    }  // as before
    // False for a photo between others: there, it only moves on, or still rests.
    bool IsOld(size_t slide) const { return show_.slides[slides_[slide].source].start < rules_.objectEnd; }

    // Before its start, a photo has the fade that isn't needed at the start of the show.
    void KeepBefore() {
        const MVPage* const page =
            placement_.isPhoto ? &show_.pages[show_.row[placement_.pages.first].source] : nullptr;
        if (page && page->ShowsPhoto() && !page->goesOn) {
            keys_.KeepBefore(std::max(placement_.from.start, 0.0), placement_.to.start - placement_.from.start);
        } else if (placement_.begin <= show_.begin) {
            keys_.KeepBefore(0, 0);
        }
    }

    void CopyStart(size_t slide, const MVSlide& newSlide) {
        const MVSlide source = GetSource(slide);
        const bool beginsLater =  // than its keys
            newSlide.start <= placement_.begin && keys_.HadAny(-HUGE_VAL, source.start);
        const double lastEnd = slide > 0 ? GetSource(slide - 1).end : HUGE_VAL;
        keys_.Copy(FindLookOn(slide), newSlide.start, GetPace(slide), NeedsKey(slide) || beginsLater, lastEnd);
        // What changes at once from one picture to the next still does so at the end of a longer slide.
        if (rules_.isOverPhotos && source.GetLength() < show_.tolerance && newSlide.GetLength() > show_.tolerance)
            keys_.Copy(source.start, newSlide.end - source.GetLength(), 1, false, source.start);
    }

    // The time at which it looked as it does at the start of the slide now
    double FindLookOn(size_t slide) const {
        // Behind the last photo, its way has ended. What has faded out there is seen on the new one, too.
        if (rules_.isState && slide > 0 && slide == arrival_) return show_.slides[slides_[slide - 1].source].end;
        // On a new photo before all others, it looks as on the first one of these.
        size_t old = slide;
        while (rules_.isOverPhotos && slide == 0 && old < slides_.size() && !IsOld(old)) ++old;
        return old == slides_.size() ? GetSource(slide).start : show_.slides[slides_[old].source].start;
    }

    bool NeedsKey(size_t slide) const {
        if (!isKeyed_ || !slides_[slide].beginsPage || !IsOld(slide)) return false;
        // Where it rests, another key would only make it slower beside that, or begin a second slide of a photo.
        const double start = GetSource(slide).start;
        const bool moves = keys_.HadAny(-HUGE_VAL, start) && keys_.HadAny(start, HUGE_VAL);
        const bool isStill = placement_.isShowInOrder || (placement_.isPhoto && value_.Keys().size() == 1);
        const bool rests = isStill && value_.HasKeys() && !moves;
        return !rests && !IsOnKeptWay(slide);
    }

    // True if the slide begins on a way that stays as it is: all slides between its two keys still follow each other at
    // one pace. So do those up to the keys beside it, from which the handles of these may follow.
    bool IsOnKeptWay(size_t slide) const {
        const auto keys = value_.Keys();
        const auto next = std::ranges::upper_bound(keys, GetSource(slide).start, {}, &MVKey::time);
        if (next == keys.begin() || next == keys.end()) return false;
        const auto last = next - 1;
        size_t i = slide;
        for (; i > 0 && FollowsLast(i); --i) {
            if (GetSource(i).start > last->time && GetPace(i) != GetPace(i - 1)) return false;
        }
        const bool keepsWays = rules_.keepsWays;
        if (i > 0 && (keepsWays ? i == slide : last == keys.begin() || last[-1].time < GetSource(i).start))
            return false;
        for (i = slide; i + 1 < slides_.size() && FollowsLast(i + 1); ++i) {
            if (GetSource(i).end < next->time && GetPace(i) != GetPace(i + 1)) return false;
        }
        const bool isLast = i + 1 == slides_.size();
        if (isLast) return !rules_.stops;
        const bool endsThere = std::abs(next->time - GetSource(i).end) <= 1;  // its last key goes with another slide
        return (keepsWays && !endsThere) || (next + 1 != keys.end() && next[1].time < GetSource(i).end);
    }

    void CopyEnd(size_t slide, const MVSlide& newSlide) {
        const MVSlide source = GetSource(slide);
        const size_t next = slide + 1;
        const bool isFollowed = next < slides_.size() && !FollowsLast(next);  // by another one than before
        if (IsOld(slide)) lastOld_ = source;
        keys_.CopyLast(source, newSlide, show_.tolerance);
        // The slide that has always followed begins with that key.
        if (isFollowed && std::abs(source.end - rules_.wayEnd) < 1) keys_.CopyEnd(source, newSlide);
        if (rules_.keepsWays && isKeyed_ && IsOld(slide) && IsWayCut(slide)) keys_.CopyWay(source.end, newSlide.end);
        if (isFollowed && rules_.staysAtRest && isKeyed_ && lastOld_ && IsOld(next))
            keys_.CopyRestingEnd(*lastOld_, GetSource(next), newSlide.end);
        // What changes shortly before the next photo doesn't do so all over a new one in front of that.
        const bool isInWay = !IsOld(slide) && rules_.isOverPhotos && lastOld_ && next < slides_.size() &&
                             IsSame(GetSource(next).start, lastOld_->end);
        if (isInWay && lastOld_->GetLength() < std::min(newSlide.GetLength(), kShortWay))
            keys_.Copy(lastOld_->start, newSlide.end - lastOld_->GetLength(), 1, false, lastOld_->end);
    }

    // True if the value is on its way when the drawn slide ends, but another slide follows now, or none.
    bool IsWayCut(size_t slide) const {
        const size_t source = slides_[slide].source, next = slide + 1;
        if (next == slides_.size() ? !rules_.stops : FollowsLast(next)) return false;
        const bool isCopied =
            next < slides_.size() && show_.FindPageWith(slides_[next].source) == show_.FindPageWith(source);
        if (isCopied) return true;
        const double end = GetSource(slide).end;
        const bool hasNextPose = keys_.HadAny(end - 1, end + 1), losesSlides = show_.row.size() < show_.CountPages();
        return keys_.HadAny(-HUGE_VAL, end - 1) && keys_.HadAny(end + 1, HUGE_VAL) && !hasNextPose && !losesSlides;
    }

    // Keys behind the end of the show move along with its last slide, which ends at `time` now. If another one follows,
    // a key ends the way to the next pose, if any.
    void CopyRest(double time) {
        const size_t last = slides_.empty() ? 0 : slides_.back().source;
        const double end = slides_.empty() ? show_.slides[last].end : show_.GetSeenSlide(last).end;
        if (rules_.isCutOff && keys_.GoesOnBehind(end, time)) return;
        const bool endsRow = placement_.pages.last >= show_.row.size();
        const bool isLast = last + 1 == show_.slides.size() && endsRow;
        if (placement_.takesEndAlong || isLast) {
            keys_.CopyRest(end, time, placement_.fadePace);
        } else if (!keys_.EndsAgain(time, endsRow) && !rules_.stops &&
                   value_.GetValueAtTime(show_.slides[last].start) != value_.GetValueAtTime(end)) {
            keys_.Copy(end, time, 1, keys_.HadAny(end, HUGE_VAL), end);
        }
        if (!isLast && placement_.restBehindEnd > 0) keys_.CopyRest(show_.end + 1, time + 1, 1);
    }

    MVAnimatedValue<T>& value_;
    const MVSlideArrangement& show_;
    const MVPlacement& placement_;
    const std::vector<MVPlacement::Slide>& slides_;
    const KeyRules rules_;
    MVNewKeys<T> keys_;
    bool isKeyed_;
    size_t arrival_ = slides_.size();  // the first of new photos behind all others
    std::optional<MVSlide> lastOld_;
};

bool IsOnSlide(const MVKey& key, const MVSlide& slide) {
    return key.time >= slide.start - kTolerance && key.time < slide.end - kTolerance;
}
// What the next slide changes at once stays until then.
bool IsLastLook(const MVKey& key, const MVSlide& slide) { return key.time >= slide.end - 1 - kTolerance; }

// How much closer the keys of a slide come to each other if it gets too short for them. All of them stay before its
// last look, and if the value still changes on the way to that, this needs its time, too.
template <class T>
double FindPace(const MVKeyedValue<T>& value, const MVSlide& slide, double length) {
    if (length >= slide.GetLength()) return 1;
    double needed = 0;
    const MVAnimationKey<T>* last = nullptr;
    for (const MVAnimationKey<T>& key : value.Keys()) {
        const bool changes = last && key.value != last->value;
        last = &key;
        if (IsOnSlide(key, slide) && (changes || !IsLastLook(key, slide)))
            needed = std::max(needed, key.time - slide.start);
    }
    const double room = std::max(length - 2, 0.5);
    return needed > room ? room / needed : 1;
}

bool IsFadeIn(const MVSlideArrangement& show, size_t slide) {
    const auto page = std::ranges::find_if(show.pages, [=](const MVPage& each) { return each.slides.Has(slide); });
    return page != show.pages.end() && show.slides[slide].end < page->seen + 1;
}

// What changes from the last frame of a slide to the first one of the next does so at once.
template <class T>
void KeepUntilCuts(MVKeyedValue<T>& value, const MVSlideArrangement& show) {
    const auto keys = value.Keys();
    for (size_t i = 1; i < keys.size(); ++i) {
        const auto beginsThen = [time = keys[i].time](const MVSlide& slide) {
            return std::abs(slide.start - time) < 1;
        };
        const bool isNextFrame = keys[i].time - keys[i - 1].time < show.tolerance;
        if (isNextFrame && std::ranges::any_of(show.slides, beginsThen)) keys[i - 1].time = keys[i].time - 1;
    }
}

// True if the slide begins in the middle of a change that ends there. On a copy behind it, that has happened.
template <class T>
bool ArrivesOn(const MVKeyedValue<T>& value, const MVSlide& slide) {
    const auto next = std::ranges::lower_bound(value.Keys(), slide.start - kTolerance, {}, &MVKey::time);
    if (std::is_same_v<T, MVString> || next == value.Keys().begin() || next == value.Keys().end()) return false;
    return next->time > slide.start + kTolerance && next->time < slide.end - kTolerance &&
           !(next[-1].value == next->value) && value.GetValueAtTime(slide.end - 1) == next->value;
}

// Copies the keys of a slide to that time. If it gets longer, `keepLook` lets its last look stay until its new end.
template <class T>
void CopyKeysOn(const MVSlide& slide, const MVKeyedValue<T>& value, double time, double length, const auto& keepLook,
                std::vector<MVAnimationKey<T>>& keys) {
    const bool isLonger = length > slide.GetLength() + 1;
    const double pace = FindPace(value, slide, length);
    for (const MVAnimationKey<T>& key : value.Keys()) {
        if (!IsOnSlide(key, slide)) continue;
        MVAnimationKey<T>& moved = keys.emplace_back(key);
        moved.time = IsLastLook(key, slide) && !isLonger ? time + length - (slide.end - key.time)
                                                         : time + (key.time - slide.start) * pace;
        moved.previous.time *= pace;
        moved.next.time *= pace;
        if (IsLastLook(key, slide) && isLonger) keepLook(key.time, time + length - 1);
    }
}

// Letters, masks and effects don't make slides, but may change from one slide to the next, or in the middle of one.
template <class T>
void ArrangeOther(MVAnimatedValue<T>& value, const MVSlideArrangement& show, const MVPlacement& placement,
                  double objectEnd, double wholeEnd) {
    using Key = MVAnimationKey<T>;
    MVKeyedValue<T> old = value;
    KeepUntilCuts(old, show);
    std::vector<Key> keys;
    const auto addKey = [&](double from, double to) {
        Key& key = keys.emplace_back();
        key.value = old.GetValueAtTime(from);
        key.flags = old.userData & MVKey::Automatic;
        key.time = to;
    };
    // Texts change at once. All else would glide to its next look before the slide ends.
    const auto keepLook = [&](double from, double to) {
        if constexpr (!std::is_same_v<T, MVString>) addKey(from, to);
    };
    // In the timeline, it may already have changed before the first slide begins.
    const auto isEarlier = [&](const Key& key) { return key.time < show.begin - kTolerance; };
    if (placement.begin <= show.begin) std::ranges::copy_if(old.Keys(), std::back_inserter(keys), isEarlier);
    const bool hasEarlier = !keys.empty();
    // It wasn't there on new slides: there, it looks as on the one before, or as at its start.
    const auto isNew = [&](const MVPlacement::Slide& slide) { return show.slides[slide.source].start >= objectEnd; };
    double time = placement.begin, lastLook = show.begin - 1;
    const MVSlide* last = nullptr;
    bool needsKey = false;
    for (const MVPlacement::Slide& slide : placement.slides) {
        const MVSlide& source = show.slides[slide.source];
        if (last == &source && ArrivesOn(old, source)) {
            time += slide.length;
            continue;
        }
        const bool goesOn = last ? last + 1 == &source : hasEarlier && slide.source == 0;
        if ((last || hasEarlier) && !goesOn) keepLook(lastLook, time - 1);
        // While a photo fades in, a text that changes with it is still that of the page before.
        const bool isFade = std::is_same_v<T, MVString> && last && IsFadeIn(show, slide.source);
        needsKey |= !goesOn;
        if (needsKey && !isFade) {
            const double look = isNew(slide) ? lastLook : source.start;
            if (isNew(slide) || !old.FindKeyAtTime(look)) addKey(look, time);
            needsKey = false;
        }
        if (!isNew(slide)) lastLook = source.end - 1;
        CopyKeysOn(source, old, time, slide.length, keepLook, keys);
        time += slide.length;
        last = &source;
    }
    const auto isLater = [&](const Key& key) { return last && key.time >= last->end - kTolerance; };
    const bool goesOn = placement.restBehindEnd > 0;
    if (last && (placement.endedThere || goesOn)) {  // and stayed while the next photo faded in, for example
        const double end = goesOn ? show.end : last->end;
        const auto isOwn = [=](const Key& key) { return key.time >= end - kTolerance && key.time < wholeEnd + 1; };
        for (const Key& key : old.Keys() | std::views::filter(isOwn)) keys.emplace_back(key).time += time - end;
    }
    const bool hasWayOut = !keys.empty() && keys.back().time >= time - 1;
    if (std::ranges::any_of(old.Keys(), isLater) && !hasWayOut) keepLook(last->end - 1, time - 1);  // the way to them
    std::ranges::stable_sort(keys, {}, &Key::time);
    const auto areSame = [](const Key& key, const Key& next) {
        return key.time == next.time && key.value == next.value;
    };
    keys.erase(std::unique(keys.begin(), keys.end(), areSame), keys.end());
    value.ReplaceKeys(std::move(keys));
    for (const Key& key : value.Keys()) value.UpdateKeyHandles(key);
}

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
    const int64_t played = own > 0                ? RoundToInteger(show.GetStart(show.row.size() - 1) + own) - start
                           : object.stillFrom > 0 ? object.stillFrom - object.inPoint
                                                  : GetLongestDuration(object);
    if (isLast) object.duration = std::max(object.duration, end - start + std::abs(way));
    SetTimeSpan(object, start, end - way);
    if (way != 0) SetEnd(object, end);
    const int64_t still = fade > 0 ? fade + RoundToInteger(show.tolerance) : 0;
    if (isFollowed && way == 0 && object.duration + still >= end - start) object.duration = end - start;
    const bool isPaused = (isLast || object.stillFrom > 0) && RoundToInteger(placement.to.end) - start > played + 1;
    if (!placement.isPhoto) return PauseScene(object, wasSeen);
    if (IsPlayed(object)) object.stillFrom = isPaused ? object.inPoint + played : 0;
}

// True if only the end of its page, or of the show, may have cut a way off, as it was slowed down there. If there are
// other parts of the object, these go on with it.
bool MayGoOnBehind(const MVObject& object, const MVSlideArrangement& show, const MVPlacement& placement) {
    const bool isLast = placement.isShowInOrder && placement.pages.last == show.row.size();
    if (!isLast && !(placement.endedThere && placement.pages.Count() == 1)) return false;
    const auto& composition = static_cast<const MVSourceComposition&>(*object.Parent());
    return std::ranges::none_of(composition.Objects(), [&](const MVObject& other) {
        return &other != &object && GetWhole(other) == GetWhole(object);
    });
}

// It becomes a part of what it was, with all keys of that, or the slides of this part get other lengths.
void MoveKeysOn(MVObject& part, const MVPlacement& placement) {
    const double start = placement.from.start - static_cast<double>(part.origin);
    const double pace = placement.hasSameSlides ? 1 : placement.to.GetLength() / placement.from.GetLength();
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
            const KeyRules rules{.isNeeded = isNeeded,
                                 .stops = stops,
                                 .isState = look.isState,
                                 .isOverPhotos = isOverPhotos,
                                 .staysAtRest = isOverPhotos || losesSlides,
                                 .objectEnd = span.end,
                                 .wayEnd = wayEnd,
                                 .isCutOff = mayGoOn && !placement.isPhoto,
                                 .keepsWays = !hadPoses && isOnDrawings};
            KeysOnSlides(value, show, isOfPhotos ? placement : flight, rules).Arrange();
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
                            [&](auto& value) { ArrangeOther(value, show, placement, span.end, wholeEnd); });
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
