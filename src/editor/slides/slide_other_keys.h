// The keys of letters, masks and effects on new slides. They don't make slides, but may change from one slide to the
// next, or in the middle of one.
#pragma once

#include <algorithm>
#include <cmath>
#include <iterator>
#include <ranges>
#include <utility>
#include <vector>

#include "editor/slides/slide_keys.h"

template <class T>
class MVOtherKeys {
public:
    // The object was there until `wholeEnd`, and on these slides until `objectEnd`.
    MVOtherKeys(MVAnimatedValue<T>& value, const MVSlideArrangement& show, const MVPlacement& placement,
                double objectEnd, double wholeEnd)
        : value_(value), old_(value), show_(show), placement_(placement), objectEnd_(objectEnd), wholeEnd_(wholeEnd) {
        KeepUntilCuts();
    }

    void Arrange() {
        // In the timeline, it may already have changed before the first slide begins.
        const auto isEarlier = [&](const Key& key) { return key.time < show_.begin - kTolerance; };
        if (placement_.begin <= show_.begin) std::ranges::copy_if(old_.Keys(), std::back_inserter(keys_), isEarlier);
        hasEarlier_ = !keys_.empty();
        double time = placement_.begin;
        for (const MVPlacement::Slide& slide : placement_.slides) {
            const MVSlide& source = show_.slides[slide.source];
            if (last_ != &source || !ArrivesOn(source)) {
                CopyStart(slide, time);
                CopyKeysOn(source, time, slide.length);
                last_ = &source;
            }
            time += slide.length;
        }
        if (last_) CopyRest(time);
        SetKeys();
    }

private:
    using Key = MVAnimationKey<T>;
    static constexpr bool kIsText = std::is_same_v<T, MVString>;

    static bool IsOnSlide(const Key& key, const MVSlide& slide) {
        return key.time >= slide.start - kTolerance && key.time < slide.end - kTolerance;
    }
    // What the next slide changes at once stays until then.
    static bool IsLastLook(const Key& key, const MVSlide& slide) { return key.time >= slide.end - 1 - kTolerance; }

    // What changes from the last frame of a slide to the first one of the next does so at once.
    void KeepUntilCuts() {
        const auto keys = old_.Keys();
        for (size_t i = 1; i < keys.size(); ++i) {
            const auto beginsThen = [time = keys[i].time](const MVSlide& slide) {
                return std::abs(slide.start - time) < 1;
            };
            const bool isNextFrame = keys[i].time - keys[i - 1].time < show_.tolerance;
            if (isNextFrame && std::ranges::any_of(show_.slides, beginsThen)) keys[i - 1].time = keys[i].time - 1;
        }
    }

    void AddKey(double from, double to) {
        Key& key = keys_.emplace_back();
        key.value = old_.GetValueAtTime(from);
        key.flags = old_.userData & MVKey::Automatic;
        key.time = to;
    }
    // Texts change at once. All else would glide to its next look before the slide ends.
    void KeepLook(double from, double to) {
        if (!kIsText) AddKey(from, to);
    }

    // True if the slide begins in the middle of a change that ends there. On a copy behind it, that has happened.
    bool ArrivesOn(const MVSlide& slide) const {
        const auto next = std::ranges::lower_bound(old_.Keys(), slide.start - kTolerance, {}, &MVKey::time);
        if (kIsText || next == old_.Keys().begin() || next == old_.Keys().end()) return false;
        return next->time > slide.start + kTolerance && next->time < slide.end - kTolerance &&
               !(next[-1].value == next->value) && old_.GetValueAtTime(slide.end - 1) == next->value;
    }

    // While a photo fades in, a text that changes with it is still that of the page before.
    bool IsFadeIn(size_t slide) const {
        const MVPage& page = show_.pages[show_.FindPageWith(slide)];
        return show_.slides[slide].end < page.seen + 1;
    }

    void CopyStart(const MVPlacement::Slide& slide, double time) {
        const MVSlide& source = show_.slides[slide.source];
        const bool goesOn = last_ ? last_ + 1 == &source : hasEarlier_ && slide.source == 0;
        if ((last_ || hasEarlier_) && !goesOn) KeepLook(lastLook_, time - 1);
        needsKey_ |= !goesOn;
        // It wasn't there on new slides: there, it looks as on the one before, or as at its start.
        const bool isNew = source.start >= objectEnd_;
        if (needsKey_ && !(kIsText && last_ && IsFadeIn(slide.source))) {
            const double look = isNew ? lastLook_ : source.start;
            if (isNew || !old_.FindKeyAtTime(look)) AddKey(look, time);
            needsKey_ = false;
        }
        if (!isNew) lastLook_ = source.end - 1;
    }

    // How much closer the keys of a slide come to each other if it gets too short for them. All of them stay before its
    // last look, and if the value still changes on the way to that, this needs its time, too.
    double FindPace(const MVSlide& slide, double length) const {
        if (length >= slide.GetLength()) return 1;
        double needed = 0;
        const Key* last = nullptr;
        for (const Key& key : old_.Keys()) {
            const bool changes = last && key.value != last->value;
            last = &key;
            if (IsOnSlide(key, slide) && (changes || !IsLastLook(key, slide)))
                needed = std::max(needed, key.time - slide.start);
        }
        const double room = std::max(length - 2, 0.5);
        return needed > room ? room / needed : 1;
    }

    void CopyKeysOn(const MVSlide& slide, double time, double length) {
        const bool isLonger = length > slide.GetLength() + 1;  // then its last look stays until its new end
        const double pace = FindPace(slide, length);
        for (const Key& key : old_.Keys()) {
            if (!IsOnSlide(key, slide)) continue;
            Key& moved = keys_.emplace_back(key);
            moved.time = IsLastLook(key, slide) && !isLonger ? time + length - (slide.end - key.time)
                                                             : time + (key.time - slide.start) * pace;
            moved.previous.time *= pace;
            moved.next.time *= pace;
            if (IsLastLook(key, slide) && isLonger) KeepLook(key.time, time + length - 1);
        }
    }

    // What changes behind the last slide, which ends at `time` now
    void CopyRest(double time) {
        const bool goesOn = placement_.restBehindEnd > 0;
        if (placement_.endedThere || goesOn) {  // and stayed while the next photo faded in, for example
            const double end = goesOn ? show_.end : last_->end;
            const auto isOwn = [=, this](const Key& key) {
                return key.time >= end - kTolerance && key.time < wholeEnd_ + 1;
            };
            for (const Key& key : old_.Keys() | std::views::filter(isOwn)) keys_.emplace_back(key).time += time - end;
        }
        const bool hasWayOut = !keys_.empty() && keys_.back().time >= time - 1;
        const auto isLater = [&](const Key& key) { return key.time >= last_->end - kTolerance; };
        if (std::ranges::any_of(old_.Keys(), isLater) && !hasWayOut) KeepLook(last_->end - 1, time - 1);
    }

    void SetKeys() {
        std::ranges::stable_sort(keys_, {}, &Key::time);
        const auto areSame = [](const Key& key, const Key& next) {
            return key.time == next.time && key.value == next.value;
        };
        keys_.erase(std::unique(keys_.begin(), keys_.end(), areSame), keys_.end());
        value_.ReplaceKeys(std::move(keys_));
        for (const Key& key : value_.Keys()) value_.UpdateKeyHandles(key);
    }

    MVAnimatedValue<T>& value_;
    MVKeyedValue<T> old_;
    const MVSlideArrangement& show_;
    const MVPlacement& placement_;
    const double objectEnd_, wholeEnd_;
    std::vector<Key> keys_;
    const MVSlide* last_ = nullptr;      // the slide before
    double lastLook_ = show_.begin - 1;  // on a slide on which the object was
    bool hasEarlier_ = false, needsKey_ = false;
};
