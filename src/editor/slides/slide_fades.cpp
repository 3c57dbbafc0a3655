/*
 * Finds, copies and shifts the keys with which photos, films and titles come in and go out. A fade
 * is recognized by its shape alone: opacity keys that go from below 0.1 to above 0.9, or back; an
 * entrance or a way out is a move of position or scale. What the shape can't tell, such as whether
 * a fade was over another photo or at the start of the show, is remembered in flags of the keys.
 * So the Remember functions must run while the slides are still in their old order, and the Adapt
 * functions use these flags once neighbours have changed. Key times are local: add the object's
 * origin to get a time of the composition.
 */
#include "editor/slides/slide_fades.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <ranges>
#include <span>

#include "editor/slides/slide_flags.h"
#include "editor/slides/slide_list.h"
#include "model/time_math.h"

namespace {

double GetOpacity(const MVObject& object, double time) {
    return object.GetTransform().GetOpacity().GetValueAtTime(time - static_cast<double>(object.origin));
}

// The keys with which a photo fades in. They lie just before its start if it has nothing over which it could do so, and
// long before that in the second part of one that was cut, which doesn't fade in.
auto FindFadeIn(auto& photo) {
    // The result is a view of the photo's own keys, so callers can move or flag them through it.
    // Keys of 0 at 100 and 1 at 130 are a fade for an in-point of 100, but not for one of 200, as
    // 130 lies too long before that.
    const auto keys = photo.GetTransform().GetOpacity().Keys();
    const auto end = std::ranges::find_if(keys, [](const auto& key) { return key.value > 0.9; });
    const bool isFade = end != keys.end() && keys.front().value < 0.1 &&
                        end->time > static_cast<double>(photo.inPoint) - 2;  // both were rounded
    return isFade ? keys.first(static_cast<size_t>(end - keys.begin()) + 1) : keys.first(0);
}

// Whether it fades in over another photo, at the start of the show, or both: the flags for these
uint64_t GetPlacesOfFade(MVObject& photo) {
    // The flags of a whole fade are kept at its first key. Without a fade, there are none.
    const auto keys = FindFadeIn(photo);
    return keys.empty() ? 0 : keys.front().flags & (kFadesOverLast | kFadesAtStart);
}

// Those with which a photo may be pushed or zoomed in
std::array<MVAnimationBase*, 2> ListMoves(MVObject& photo) {
    return {&photo.GetTransform().GetPosition(), &photo.GetTransform().GetScale()};
}

// How long it takes from the first key to the next one; 0 if the photo doesn't begin with it
double GetFirstMove(const MVObject& photo, const MVKeyList& keys) {
    // Times may be off by less than 2, as they were rounded.
    const bool begins = keys.size() > 1 && std::abs(keys[0].time - static_cast<double>(photo.inPoint)) < 2;
    return begins ? keys[1].time - keys[0].time : 0;
}

// With which it comes in over the photo before it, or did so elsewhere; null if it is there at once
MVKey* FindFirstKeyOfEntrance(MVObject& photo) {
    // A fade counts with or without a flag. A move counts only if it was flagged, since by its
    // shape it could also be a zoom during the slide.
    if (const auto fade = FindFadeIn(photo); !fade.empty()) return &fade.front();
    for (MVAnimationBase* const look : ListMoves(photo)) {
        const MVKeyList keys = look->KeyList();
        if (GetFirstMove(photo, keys) > 0 && keys[0].flags & kFadesOverLast) return &keys[0];
    }
    return nullptr;
}

// What lasts longer than the photo before it is still there rather is a zoom while it is shown.
bool IsEntrance(double move, double both) { return move > 0 && both > 0 && move < both + kBesideFade; }

}  // namespace

double GetEntrance(MVObject& photo, double both) {
    // A photo that fades in has no entrance, even if it also moves: the two are told apart so that
    // its time isn't counted twice.
    if (!FindFadeIn(photo).empty()) return 0;
    for (MVAnimationBase* const look : ListMoves(photo)) {
        const MVKeyList keys = look->KeyList();
        const double move = GetFirstMove(photo, keys);
        // `both` is how long the two photos are there together. If that is 30, a move of 25 is an
        // entrance; if it is 0, only the flag from an earlier place makes it one. The position is
        // asked before the scale.
        if (IsEntrance(move, both) || (move > 0 && keys[0].flags & kFadesOverLast)) return move;
    }
    return 0;
}

double GetFadeIn(MVObject& photo) {
    const auto keys = FindFadeIn(photo);
    if (keys.empty()) return 0;
    const double start = static_cast<double>(photo.inPoint), end = keys.back().time;
    // If the fade ends behind the start, only its visible part counts: keys at 90 and 130 with a
    // start of 100 give 30. If it lies wholly before the start, as with keys at 70 and 100, its
    // full length of 30 is returned.
    return end - (end > start ? std::max(keys.front().time, start) : keys.front().time);
}

void TakeFades(MVObject& from, double both, MVObject& photo) {
    // Keys keep their distance from the in-point, though the two photos may have different ones.
    const auto way = static_cast<double>(photo.inPoint - from.inPoint);
    const auto take = [=](const auto& keys, auto& look) {
        look.ReplaceKeys({keys.begin(), keys.end()});
        look.MapKeyTimes(-way, 1);
    };
    MVTransform &old = from.GetTransform(), &transform = photo.GetTransform();
    // A copied photo brings its own fades, which would mix with those of the old one. Without
    // keys, the constant must be 1, or it might stay transparent.
    if (!FindFadeIn(photo).empty() || GetFadeOut(photo) > 0) {  // a copied one
        transform.GetOpacity().RemoveKeys();
        transform.GetOpacity().constant = 1;
    }
    // The whole curve is taken, so that fading in and fading out come over together.
    if (!FindFadeIn(from).empty() || GetFadeOut(from) > 0) take(old.GetOpacity().Keys(), transform.GetOpacity());
    if (GetEntrance(from, both) == 0) return;
    // Where the photo rests is read at its middle, when an entrance of its own should be over.
    // This needs its final duration, so the caller sets that first.
    const double middle = static_cast<double>(photo.inPoint) + static_cast<double>(photo.duration) / 2;
    if (GetFirstMove(from, old.GetPosition().KeyList()) > 0) {
        // Read before the keys are replaced. If the old photo came from -1920 to 0 and the new one
        // rests at 40, that is 40 aside, and it comes from -1880 to 40.
        const MVPoint aside = transform.GetPosition().GetValueAtTime(middle) - old.GetPosition().Keys()[1].value;
        take(old.GetPosition().Keys().first(2), transform.GetPosition());
        transform.GetPosition().MapValues([=](const MVPoint& value) { return value + aside; }, std::identity());
    }
    if (GetFirstMove(from, old.GetScale().KeyList()) > 0) {
        const MVPoint size = transform.GetScale().GetValueAtTime(middle), end = old.GetScale().Keys()[1].value;
        if (IsNearZero(end.x) || IsNearZero(end.y)) return;  // it zooms in later
        take(old.GetScale().Keys().first(2), transform.GetScale());
        // Scales are multiplied rather than shifted, so that the zoom ends at the new photo's own
        // size: from 0.2 to 0.5, with a new size of 0.8, becomes from 0.32 to 0.8. The division is
        // why an end near zero was turned away above.
        const auto fit = [=](const MVPoint& value) {
            return MVPoint{value.x / end.x * size.x, value.y / end.y * size.y};
        };
        transform.GetScale().MapValues(fit, fit);
    }
}

bool ComesIn(MVObject& photo, double time) {
    // Keys at the start itself don't count, not even if rounded by 1. With an in-point of 100 and
    // a time of 30, those between 101 and 161 do.
    const double start = static_cast<double>(photo.inPoint) + 1, end = start + 2 * time;  // set by eye
    const auto isThen = [=](const MVKey& key) { return key.time > start && key.time < end; };
    return std::ranges::any_of(CollectParameters(photo), [=](MVAnimationBase* each) {  // but its voice isn't seen
        return each->Id() != MVPropertyId::Volume && std::ranges::any_of(each->KeyList(), isThen);
    });
}

bool FadesOverLast(MVObject& photo) {
    // Without an entrance, the key is null and the answer false.
    const MVKey* const key = FindFirstKeyOfEntrance(photo);
    return key && key->flags & kFadesOverLast;
}

double GetCutFadeIn(const MVObject& title) {
    const auto keys = FindFadeIn(title);
    const auto start = static_cast<double>(title.inPoint);
    const bool isOwn = !keys.empty() && !(keys.front().flags & kOfOtherPart);
    // What counts is the part before the in-point, if the fade is over at about the start: keys at
    // 80 and 100 with an in-point of 100 give 20. A fade flagged as that of the other part gives
    // 0.
    return isOwn && keys.back().time < start + kBesideFade ? std::max(start - keys.front().time, 0.0) : 0;
}

double GetCutFadeOut(const MVObject& photo) {
    const auto end = static_cast<double>(photo.inPoint + photo.duration);
    const auto keys = photo.GetTransform().GetOpacity().Keys();
    if (keys.empty() || keys.back().value > 0.1) return 0;
    // Goes back as long as the opacity was higher before, so the fade may have several keys. With
    // an end at 200, keys of 1 at 190 and 0 at 220 give 20 that were cut off; if the fade began
    // only at 240, it gives 0.
    size_t first = keys.size() - 1;  // with which it begins to fade
    while (first > 0 && keys[first - 1].value > keys[first].value) --first;
    // If more than the fade was cut off, it doesn't fade out here.
    return keys[first].time < end + 1 ? std::max(keys.back().time - end, 0.0) : 0;
}

double GetFadeOut(const MVObject& photo) {
    const auto keys = photo.GetTransform().GetOpacity().Keys();
    // Measured from the last key that is nearly opaque to the end of the photo, not to the last
    // key: from 170 to an end at 200 is 30. It is 0 if no key is opaque, or if the last one isn't
    // transparent.
    const auto last = std::ranges::find_if(keys.rbegin(), keys.rend(), [](const auto& key) { return key.value > 0.9; });
    if (last == keys.rend() || keys.back().value > 0.1) return 0;
    return std::max(static_cast<double>(photo.inPoint + photo.duration) - last->time, 0.0);
}

bool HasFadedOut(const MVObject& photo) { return GetOpacity(photo, GetTimeSpan(photo).end) < 0.5; }

bool AppearsAgain(const MVObject& object, double end, double start) {
    // Looks just before `end`, since at that time itself the next state may already hold.
    return GetOpacity(object, start) < 0.1 && GetOpacity(object, end - 1) > 0.9;
}

double GetLastSeenTime(const MVObject& photo) {
    double seen = GetTimeSpan(photo).end;
    // Goes back over the transparent keys at the end only. With an origin of 0, an end at 220 and
    // keys of 1 at 170, 0 at 190 and 0 at 200, the photo was last seen at 190.
    for (const auto& key : photo.GetTransform().GetOpacity().Keys() | std::views::reverse) {
        if (key.value >= 0.01) break;
        seen = std::min(seen, static_cast<double>(photo.origin) + key.time);
    }
    return seen;
}

bool IsLaterInFront(const MVSourceComposition& composition, const MVObject& earlier, const MVObject& later) {
    const bool fadesIn = GetOpacity(later, static_cast<double>(later.GetStart())) < 0.5;
    // A later one that fades in must be in front to be seen doing so, and that goes before all
    // else. If instead the earlier one fades out, it must be in front. Only if neither fades does
    // the order of the objects decide, where a lower index is in front.
    if (fadesIn || HasFadedOut(earlier)) return fadesIn;
    return composition.IndexOfChild(later) < composition.IndexOfChild(earlier);
}

void RememberFade(MVObject& photo, bool isFirst, double both) {
    const auto keys = FindFadeIn(photo);
    if (keys.empty()) {
        for (MVAnimationBase* const look : ListMoves(photo)) {
            const MVKeyList moves = look->KeyList();
            // Only a move that is about as short as the time both are there is flagged, so a long
            // zoom isn't taken for an entrance elsewhere.
            if (IsEntrance(GetFirstMove(photo, moves), both)) moves[0].flags |= kFadesOverLast;
        }
        return;
    }
    uint64_t& flags = keys.front().flags;
    // Flags are only added here. A fade that was over another photo doesn't become one of the
    // start just because its photo is now the first; AdaptFadeIn relies on that to move it.
    if (isFirst && !(flags & kFadesOverLast)) flags |= kFadesAtStart;
    const bool isSeen = keys.back().time > static_cast<double>(photo.inPoint) + 1;  // or else its start was cut off
    if (both > 0 && isSeen) flags |= kFadesOverLast;
}

void RememberFadeOut(MVObject& photo, bool isOverNext) {
    const auto keys = photo.GetTransform().GetOpacity().Keys();
    if (keys.empty()) return;
    uint64_t& flags = keys.back().flags;
    // Both are cleared first, as a photo may have got another neighbour, or no longer fade out. So
    // at most one of the two is set.
    flags &= ~(kFadesOverNext | kFadesOutAlone);
    if (HasFadedOut(photo)) flags |= isOverNext ? kFadesOverNext : kFadesOutAlone;
}

bool FadesOverNext(const MVObject& photo) {
    const auto keys = photo.GetTransform().GetOpacity().Keys();
    // The flag alone isn't enough: the last key must still be transparent.
    return !keys.empty() && keys.back().flags & kFadesOverNext && keys.back().value < 0.1;
}

bool FadesOutWithNext(const MVObject& photo) {
    const auto keys = photo.GetTransform().GetOpacity().Keys();
    // A fade that was never flagged counts as one with the next photo; only the flag for fading
    // out alone excludes it.
    return !keys.empty() && HasFadedOut(photo) && !(keys.back().flags & kFadesOutAlone);
}

bool FadesOnlyOverLast(MVObject& photo) { return GetPlacesOfFade(photo) == kFadesOverLast; }
bool FadesAlone(MVObject& photo) { return GetPlacesOfFade(photo) == kFadesAtStart; }

double GetWaitForFade(const MVObject& caption) {
    const uint32_t wait = GetNote(caption.GetTransform().GetAnchor().userData);
    return wait & kPhotoMark ? 0 : wait;  // a small picture may have been a photo, with another length there
}

void RememberWaitForFade(MVObject& caption, double wait) {
    // The fraction is dropped: a wait of 12.8 is kept as 12.
    SetNote(caption.GetTransform().GetAnchor().userData, static_cast<int64_t>(wait));
}

void AdaptFadeIn(MVObject& photo, bool isFirst) {
    // Fades that were also, or only, at the start of the show stay where they are.
    if (!FadesOnlyOverLast(photo)) return;
    const auto keys = FindFadeIn(photo);
    const auto start = static_cast<double>(photo.inPoint);
    const double after = keys.back().time - start;
    const bool isBefore = after < 2;
    if (isBefore == isFirst) return;
    // For the first photo, the fade is moved until it ends at the start, where it isn't seen; for
    // others, until it begins there. With an in-point of 100, keys at 100 and 130 go to 70 and
    // 100, and back again once another photo is before it.
    const double way = start - (isFirst ? keys.back() : keys.front()).time;
    // Must be found before the fade moves, because it is recognized by lying beside the end of
    // that fade.
    MVKey* const slideStart = FindStartBesideFade(photo);
    for (MVKey& key : keys) key.time += way;
    if (slideStart) slideStart->time = keys.back().time;
}

void AdaptFadeOut(MVObject& film, bool isFollowed) {
    const auto keys = film.GetTransform().GetOpacity().Keys();
    const auto last = std::ranges::find_if(keys.rbegin(), keys.rend(), [](const auto& key) { return key.value > 0.9; });
    // No key is opaque, or the last one is: there is nothing that fades out.
    if (last == keys.rend() || last == keys.rbegin()) return;
    const auto end = static_cast<double>(film.inPoint + film.duration);
    // If another photo follows, the fade ends with the film; otherwise it only begins there and so
    // isn't seen. With an end at 200, keys at 170 and 200 go to 200 and 230.
    const double way = end - (isFollowed ? keys.back() : *last).time;
    for (auto key = keys.rbegin(); key != last + 1; ++key) key->time += way;
}

// `start` is when the next photo begins, in the composition's time. A key there is where this
// photo starts to leave.
void RememberWayOut(MVObject& photo, double start) {
    for (MVAnimationBase* const look : ListMoves(photo)) {
        const MVKeyList keys = look->KeyList();
        for (size_t i = 0; i + 1 < keys.size(); ++i) {  // with the last one, it has arrived
            const double time = static_cast<double>(photo.origin) + keys[i].time;
            if (std::abs(time - start) < 2) keys[i].flags |= kLeavesForNext;
        }
    }
}

void AdaptWayOut(MVObject& photo, MVObject& next) {
    const double entrance = GetEntrance(next);
    // Behind its end, keys begin no slide.
    const auto start = static_cast<double>((entrance > 0 ? next.GetStart() : photo.GetEnd() + 2) - photo.origin);
    for (MVAnimationBase* const look : ListMoves(photo)) {
        const MVKeyList keys = look->KeyList();
        // If no key has the flag, `first` stays behind the last one and nothing is moved.
        size_t first = 0;
        while (first < keys.size() && !(keys[first].flags & kLeavesForNext)) ++first;
        const double way = first < keys.size() ? start - keys[first].time : 0;
        // All keys from the flagged one on move by the same way, so the move keeps its length. If
        // the next one starts at 300 and takes 30, keys at 250 and 281 go to 300 and 331, and the
        // last one is then set to 330.
        for (size_t i = first; i < keys.size(); ++i) {
            keys[i].time += way;
            // Both arrive at once. A moment between them would be a slide.
            if (std::abs(keys[i].time - start - entrance) < 2) keys[i].time = start + entrance;
        }
    }
}

MVKey* FindStartBesideFade(MVObject& photo) {
    const auto keys = photo.GetTransform().GetPosition().Keys();
    const double seen = GetSeenTime(photo) - static_cast<double>(photo.origin);
    // Without a fade, the slack is 0 and no key is found. For a short fade, half of it is the
    // limit, so that a key at its beginning isn't taken for one at its end.
    const double slack = std::min(GetFadeIn(photo) / 2, kBesideFade);
    const bool isBeside = keys.size() == 1 && std::abs(keys[0].time - seen) < slack;
    return isBeside ? &keys[0] : nullptr;
}

std::vector<MVKey*> FindKeysBesideStart(MVObject& photo, double frame) {
    const auto places = photo.GetTransform().GetPosition().Keys();
    const auto start = static_cast<double>(photo.inPoint);
    std::vector<MVKey*> beside;
    if (places.empty() || std::abs(places[0].time - start) >= 2) return beside;  // it begins no slide
    for (const MVPropertyId id : {MVPropertyId::Scale, MVPropertyId::Rotation, MVPropertyId::Opacity}) {
        const MVKeyList keys = FindLook(photo, id)->KeyList();
        const bool isBeside = keys.size() > 0 && std::abs(keys[0].time - start) < frame;
        // A second key close by means that something happens right at the start, which must not be
        // pulled together. With a start at 100 and a frame of 5, a key at 103 is found if the next
        // is at 140, but not if that is at 104.
        if (isBeside && (keys.size() == 1 || keys[1].time > start + frame)) beside.push_back(&keys[0]);
    }
    return beside;
}

void SetSlideKeys(MVObject& photo, double pageStart, double seen, double frame) {
    const auto origin = static_cast<double>(photo.origin), start = static_cast<double>(photo.inPoint);
    MVPointParameter& position = photo.GetTransform().GetPosition();
    // The steps after this one need a position key, as that is what begins a slide.
    if (!HasSlideKeys(photo)) position.AddKeyAtTime(start);
    if (MVKey* const key = FindStartBesideFade(photo)) key->time = GetSeenTime(photo) - origin;
    // Comes after the position key was set. If that has gone to the end of a fade, the photo no
    // longer begins with it, and no other keys are pulled to the start.
    for (MVKey* const key : FindKeysBesideStart(photo, frame)) key->time = start;
    const auto keys = position.Keys();
    const bool isUnderFade = GetFadeIn(photo) == 0 && seen > pageStart + 1;  // the photo before it fades out
    // The photo is there from the start of its page, but seen only when the one before it has
    // gone. Its only key may lie beside that moment and is brought back to the start of the page.
    // Keys further away are the user's.
    if (isUnderFade && keys.size() == 1 && std::abs(origin + keys[0].time - seen) < kBesideFade)
        keys[0].time = pageStart - origin;
}

double GetSeenTime(const MVObject& photo) {
    const auto keys = FindFadeIn(photo);
    const auto start = static_cast<double>(photo.GetStart());
    // The end of the fade, but not before the photo itself begins, as a fade may lie in front of
    // the start.
    return keys.empty() ? start : std::max(start, static_cast<double>(photo.origin) + keys.back().time);
}

void StandStill(MVObject& photo, double onlyKey) {
    MVPointParameter& position = photo.GetTransform().GetPosition();
    // Two different places make the photo move from one to the other. With any other number of
    // keys, or with equal places, there is nothing to do.
    if (position.Keys().size() != 2 || position.Keys()[0].value == position.Keys()[1].value) return;
    // `onlyKey` is the time of the key that was there alone before the other was added. One of the
    // two must lie there, or the wrong one is taken for new.
    const bool isFirstNew = !IsSame(position.Keys()[0].time, onlyKey);
    const double added = position.Keys()[isFirstNew ? 0 : 1].time;
    const auto start = static_cast<double>(photo.inPoint), end = start + static_cast<double>(photo.duration);
    const double seen = GetSeenTime(photo) - static_cast<double>(photo.origin);
    const bool isThere = added >= start && added < end;
    // The movement stays if it can be seen, that is, if the new key lies within the photo and the
    // later key at least 1 after it is fully seen. With a start at 100, a fade until 130, the old
    // key at 130 and a new one at 110, it would be over by then, so the photo stands still
    // instead.
    if (isThere && std::max(added, onlyKey) >= seen + 1) return;
    // The new place wins: the old key goes, and the remaining one, now the first, gets its time.
    // So the slide still begins when it did.
    position.RemoveKey(position.Keys()[isFirstNew ? 1 : 0]);
    position.RetimeKey(position.Keys()[0], onlyKey);
}
