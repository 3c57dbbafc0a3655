// The keys of one property for slides that have got another order.
#pragma once

#include <algorithm>
#include <cmath>
#include <utility>

#include "editor/slides/slide_flags.h"
#include "editor/slides/slide_list.h"
#include "model/time_math.h"
#include "model/values/keyed.h"

// Collects them one slide after the other.
template <class T>
class MVNewKeys {
public:
    using Key = MVAnimationKey<T>;
    explicit MVNewKeys(const MVKeyedValue<T>& value) : old_(value), cut_(value) {}

    bool HadAny(double from, double to) const {
        return std::ranges::any_of(old_.Keys(), [=](const Key& key) { return key.time >= from && key.time < to; });
    }
    void KeepBefore(double time, double way) {
        for (const Key& key : old_.Keys()) {
            if (key.time < time - kTolerance) keys_.emplace_back(key).time += way;
        }
    }
    // Copies the key, or makes one if it is needed. The slide that begins there becomes longer by `pace`. The one
    // before it has ended at `lastEnd`.
    void Copy(double from, double to, double pace, bool isNeeded, double lastEnd) {
        const double lastPace = std::exchange(pace_, pace);
        const auto found = std::ranges::find_if(old_.Keys(), [=](const Key& key) { return IsSame(key.time, from); });
        if (found == old_.Keys().end() && !isNeeded) return;
        Key& key = keys_.emplace_back();
        if (found != old_.Keys().end()) {
            key = *found;
            key.previous.time *= lastPace;
            key.next.time *= pace;
        } else {
            const Key& added = cut_.AddKeyOnCurve(from);
            key.value = added.value;
            key.flags = old_.userData & MVKey::Automatic;
            key.id = added.id;
        }
        key.time = to;
        key.Set(MVKey::Selected, false);
        // Where another slide has followed, the value had the same way there if it has arrived at the same place.
        const auto last =
            std::ranges::find_if(old_.Keys(), [=](const Key& each) { return IsSame(each.time, lastEnd); });
        if (last == old_.Keys().end() || last->flags & MVKey::Automatic || !(last->value == key.value)) return;
        key.previous = {last->previous.time * lastPace, last->previous.value};
        key.Set(MVKey::Automatic, false);
    }
    // The end of a way with which the show ended, if any. Before another slide, it is there until that begins.
    void CopyEnd(const MVSlide& slide, const MVSlide& newSlide) {
        if (!keys_.empty() && keys_.back().flags & kEndsWay && keys_.back().time > newSlide.end - 2) return;  // has one
        const auto found = std::ranges::find_if(old_.Keys(), [&](const Key& key) {
            return IsSame(key.time, slide.end) && !(key.flags & (kLeadsOn | kLedToDeleted));
        });
        if (found == old_.Keys().end()) return;
        Key& moved = keys_.emplace_back(*found);
        moved.time = newSlide.end - 1;
        moved.previous.time *= pace_;
        moved.flags |= kEndsWay;
    }
    // Others follow now: it doesn't glide to what it shows there.
    void CopyWay(double end, double newEnd) {
        if (!keys_.empty() && keys_.back().time > newEnd - 2) return;  // it has one already
        const Key& added = cut_.AddKeyOnCurve(end);
        Key& key = keys_.emplace_back();
        key.value = added.value;
        key.id = added.id;
        key.time = newEnd - 1;
        key.flags = (old_.userData & MVKey::Automatic) | kEndsWay;
    }
    // Where it rests on a slide that others follow now, it doesn't glide to what it shows there.
    void CopyRestingEnd(const MVSlide& slide, const MVSlide& next, double newEnd) {
        if (old_.Keys().empty() || (!keys_.empty() && keys_.back().time > newEnd - 2)) return;  // it has one already
        const auto isAfter = [&](const Key& key) { return key.time >= slide.end - 1 - kTolerance; };
        const Key* look = &old_.Keys().front();  // with which it comes to the slide
        for (const Key& key : old_.Keys()) {
            if (key.time <= slide.start + kTolerance) {
                look = &key;
            } else if (!(key.value == look->value)) {
                return;
            } else if (isAfter(key)) {
                break;
            }
        }
        if (old_.GetValueAtTime(next.start) == look->value) return;
        Key& key = keys_.emplace_back();
        key.value = look->value;
        key.time = newEnd - 1;
        key.flags = (old_.userData & MVKey::Automatic) | kEndsWay;
    }
    // True if it has ended its way before another slide. It does so with the show again if its last slide `isLast`.
    bool EndsAgain(double end, bool isLast) {
        if (keys_.empty() || !(keys_.back().flags & kEndsWay) || keys_.back().time < end - 1) return false;
        if (!isLast) return true;
        keys_.back().time = end;
        keys_.back().flags &= ~uint64_t{kEndsWay};
        return true;
    }
    // Those up to a frame before the end of the slide, where something ends that is played backwards. They keep that
    // distance. Others within a slide lie beyond the ends of their object.
    void CopyLast(const MVSlide& slide, const MVSlide& newSlide, double frame) {
        for (const Key& key : old_.Keys()) {
            const double rest = slide.end - key.time;
            if (rest <= 0 || rest > frame || rest >= std::min(slide.GetLength(), newSlide.GetLength())) continue;
            Key& moved = keys_.emplace_back(key);
            moved.time = newSlide.end - rest;
            moved.previous.time *= pace_;
        }
    }
    void CopyRest(double from, double to, double pace) {
        for (const Key& key : old_.Keys()) {
            if (key.time < from) continue;
            Key& moved = keys_.emplace_back(key);
            moved.time = to + (key.time - from) * pace;
            moved.previous.time *= std::exchange(pace_, pace);
            moved.next.time *= pace;
        }
    }
    // If there is more time now behind its last key, a way that was cut off at the end goes on there at its own pace.
    bool GoesOnBehind(double end, double newEnd) {
        const auto rest = std::ranges::upper_bound(old_.Keys(), end + 1, {}, &Key::time);
        const bool isCutOff = rest != old_.Keys().begin() && rest != old_.Keys().end() && !keys_.empty();
        if (!isCutOff || keys_.back().id != rest[-1].id) return false;
        const double way = keys_.back().time - rest[-1].time;
        if (newEnd < end + way + 1) return false;
        keys_.back().next.time /= std::exchange(pace_, 1);
        CopyRest(end + 1, end + 1 + way, 1);
        return true;
    }
    // Without any keys, it keeps the value that it had at that time.
    void MoveTo(MVAnimatedValue<T>& value, double time) {
        if (keys_.empty() && old_.HasKeys()) value.DropKeys(time);
        if (keys_.empty()) return;
        DropRestingEnds();
        // Keys that have cut a way, or follow one that did
        const auto isCut = [&](size_t i) {
            return IsNew(keys_[i]) || keys_[i].flags & kEndsWay || (i > 0 && keys_[i - 1].flags & kEndsWay);
        };
        for (size_t i = 1; i < keys_.size(); ++i) {
            if ((isCut(i - 1) || isCut(i)) && KeepWay(keys_[i - 1], keys_[i])) continue;
            // It rests where others have come to follow each other, though one of them was on a way.
            const Key* const last = cut_.FindKey(keys_[i - 1].id);
            const bool areNeighbours = last && cut_.FindKey(keys_[i].id) == last + 1;
            if (!areNeighbours && keys_[i - 1].value == keys_[i].value) keys_[i - 1].next = keys_[i].previous = {};
        }
        value.ReplaceKeys(std::move(keys_));
        for (const Key& key : value.Keys()) value.UpdateKeyHandles(key);
    }

private:
    // Where the next slide shows the same, or a new photo follows, it rests without them.
    void DropRestingEnds() {
        for (size_t i = keys_.size() - 1; i-- > 1;) {
            const Key& key = keys_[i];
            const bool rests = keys_[i - 1].value == key.value && key.value == keys_[i + 1].value;
            if (key.flags & kEndsWay && rests) keys_.erase(keys_.begin() + static_cast<ptrdiff_t>(i));
        }
    }
    bool IsNew(const Key& key) const {
        return std::ranges::none_of(old_.Keys(), [&](const Key& other) { return other.id == key.id; });
    }
    // If nothing has changed between them, the value still does so in the same way. False if something has.
    bool KeepWay(Key& key, Key& next) {
        const Key *const first = cut_.FindKey(key.id), *const last = cut_.FindKey(next.id);
        if (!first || !last || first >= last || first->time >= last->time) return false;
        if (!std::all_of(first + 1, last, [&](const Key& each) { return IsNew(each); })) return false;
        MVKeyedValue<T> way = old_;  // without others that were cut into it
        for (const Key* const each : {first, last}) way.AddKeyOnCurve(each->time);
        const Key *const from = way.FindKeyAtTime(first->time), *const to = way.FindKeyAtTime(last->time);
        const double pace = (next.time - key.time) / (to->time - from->time);
        key.next = {from->next.time * pace, from->next.value};
        next.previous = {to->previous.time * pace, to->previous.value};
        key.Set(MVKey::Automatic, false);
        next.Set(MVKey::Automatic, false);
        return true;
    }

    const MVKeyedValue<T> old_;
    MVKeyedValue<T> cut_;  // with the new keys
    std::vector<Key> keys_;
    double pace_ = 1;  // of the slide before: how much longer it becomes, together with its handles
};
