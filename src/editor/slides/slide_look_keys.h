// The keys that make slides, and those of all else that tells how an object looks (kSlideLooks), on new slides.
#pragma once

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "editor/slides/slide_keys.h"
#include "editor/slides/slide_new_keys.h"

constexpr double kShortWay = 2000;  // in milliseconds

// How the keys of a property follow the slides of its object
struct MVLookRules {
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
class MVLookKeys {
public:
    MVLookKeys(MVAnimatedValue<T>& value, const MVSlideArrangement& show, const MVPlacement& placement,
               const MVLookRules& rules)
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
    // True if it also came behind that one before.
    bool FollowsLast(size_t slide) const { return slides_[slide].source == slides_[slide - 1].source + 1; }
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
    const MVLookRules rules_;
    MVNewKeys<T> keys_;
    bool isKeyed_;
    size_t arrival_ = slides_.size();  // the first of new photos behind all others
    std::optional<MVSlide> lastOld_;
};
