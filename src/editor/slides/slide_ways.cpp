/*
 * Finds how the keys of an object that lasts for several pages must move when pages get another
 * order or length, and moves them. `show.pages` and `show.slides` hold the old times, `show.row`
 * the new pages, and `placement` where the object goes. A parameter that changes near its ends can
 * have its keys shifted there, by ListFades and then KeepFades; one that IsOnWay finds crossing
 * the cuts can be scaled by KeepWay. Key times count from the object's origin, but pages and spans
 * are in show time, so one is converted before both are compared.
 */
#include "editor/slides/slide_ways.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <set>

#include "editor/slides/slide_fades.h"
#include "editor/slides/slide_pictures.h"
#include "model/time_math.h"

namespace {

// Adds up the new lengths until it meets the slide: with `begin` at 1000 and a first slide of
// 3000, the second one starts at 4000. For a slide that was copied, the first copy counts; for one
// that is gone, there is no result.
std::optional<double> FindNewStart(size_t slide, const MVPlacement& placement) {
    double time = placement.begin;
    for (const MVPlacement::Slide& each : placement.slides) {
        if (each.source == slide) return time;
        time += each.length;
    }
    return {};
}

constexpr double kLongestFade = 1000;  // in milliseconds

// The keys at both ends of an object that lasts for several pages
struct EndKeys {
    double inEnd;            // later ones belong to its end
    double in = 0, out = 0;  // how long it changes there
    // Null if no key lies at that end. They point to the parameter's own keys, so they hold until
    // keys are inserted or removed.
    const MVKey *lastIn = nullptr, *firstOut = nullptr;
    bool areWithinPage = false;  // at least one of them
};

// None if it gets a look of its own on some page, or changes in between.
std::optional<EndKeys> FindEndKeys(MVAnimationBase& look, int64_t origin, const MVTimeSpan& span,
                                   const MVSlideArrangement& show, const MVPage& first, const MVPage& last) {
    // A fade may last longer than a short page.
    const double middle = (span.start + span.end) / 2;
    // For a span of 0 to 10000 whose first page ends at 400 and whose last one starts at 9700,
    // `outStart` is 9000 and `inEnd` is 1000. The middle keeps the two parts from reaching past
    // each other when the object is shorter than two fades.
    const double outStart = std::min(last.start, std::max(span.end - kLongestFade, middle));
    EndKeys ends{std::max(first.end, std::min(span.start + kLongestFade, middle))};
    for (const MVKey& key : look.KeyList()) {
        const double time = static_cast<double>(origin) + key.time;
        const auto page =
            std::ranges::find_if(show.pages, [=](const MVPage& each) { return IsSame(each.start, time); });
        const bool beginsPage = page != show.pages.end();
        // Compares addresses, so `first` and `last` must be elements of `show.pages` and not
        // copies.
        const bool isLater = beginsPage && &*page > &first && &*page <= &last;
        // A key where a later page begins is taken for a look of that page, even if it lies in one
        // of the two end parts.
        if (isLater || (time >= ends.inEnd && time <= outStart)) return {};
        // A key at the very start of the first page doesn't count here: alone, it would be no sign
        // of a fade.
        ends.areWithinPage |= !beginsPage || &*page > &last;  // ends where the next page begins
        if (time < ends.inEnd) {
            // Keys must be in order of time for `lastIn` and `firstOut`. With a span of 0 to 10000
            // and keys at 0, 500, 9400 and 10000, `in` becomes 500 and `out` 600.
            ends.in = std::max(ends.in, time - span.start);
            ends.lastIn = &key;
        } else {
            ends.out = std::max(ends.out, span.end - time);
            if (!ends.firstOut) ends.firstOut = &key;
        }
    }
    return ends;
}

// Since when it has looked as it does at its end, in object time
double FindArrival(const MVAnimationBase& look) {
    return VisitParameter(look, [](const auto& value) {
        // Needs at least one key. Values 1, 5 and 5 at 0, 4000 and 9000 give 4000.
        auto key = value.Keys().end() - 1;
        while (key != value.Keys().begin() && key[-1].value == key->value) --key;
        return key->time;
    });
}

// Something that lasts for several pages, such as a title, fades in where it appears, and out where it disappears.
// None if it also changes in between, or if there is no time for that.
std::optional<MVWayFades> FindFades(MVAnimationBase& look, const MVObject& object, const MVSlideArrangement& show,
                                    const MVTimeSpan& span, const MVPlacement& placement) {
    const auto origin = static_cast<double>(object.origin);
    if (origin + look.CopyKeyTimes().back() > show.end + show.tolerance) return {};
    // The end is exclusive: an object that ends at a cut doesn't reach the page behind it, hence
    // one millisecond less.
    const MVPage &first = show.pages[FindPageAtTime(show.pages, span.start)],
                 &last = show.pages[FindPageAtTime(show.pages, span.end - 1)];
    const std::optional<EndKeys> ends = FindEndKeys(look, object.origin, span, show, first, last);
    // If the object lies on a single page, that page ends after its own start, so this sorts it
    // out too.
    if (!ends || !ends->areWithinPage || first.end > last.start) return {};
    const MVTimeSpan &from = placement.from, &to = placement.to;
    // An entrance of 800 that fitted its old first page needs a new first page of at least 800.
    // One that was already longer than its page may go on over the next.
    const bool hasRoom = placement.pages.Count() == 0 || ends->in > first.GetLength() ||
                         ends->in <= show.row[placement.pages.first].GetLength();  // it belongs to its page otherwise
    if (ends->in + ends->out > to.GetLength() || !hasRoom) return {};
    constexpr double kLongestEntrance = 2000;  // what moves for longer walks over its first page, and rests on others
    const bool mayWalk = look.Id() != MVPropertyId::Opacity && ends->in > kLongestEntrance;
    // Key times and IsSeenAt both use object time. A long move that starts outside the frame still
    // counts as an entrance; one that starts in view is a walk.
    if (mayWalk && IsSeenAt(object, look.KeyList()[0].time)) return {};
    const auto rests = [&](const auto& value) {
        return value.GetValueAtTime(ends->lastIn->time) == value.GetValueAtTime(ends->firstOut->time);
    };
    // What moves all the time over drawn slides has a part of its way on each of them. With photos among them, it goes
    // on at one pace, unless only their lengths change.
    const bool areDrawn = std::none_of(&first, &last + 1, [](const MVPage& page) { return page.HasPhoto(); });
    const bool isDivided = areDrawn || placement.isShowInOrder;
    // The value at the last key of the beginning differs from that at the first key of the end, so
    // it moves through all that lies between.
    const bool isOnWay = ends->lastIn && ends->firstOut && !VisitParameter(look, rests);
    const std::optional<double> pageStart = FindNewStart(last.slides.first, placement);
    if (isOnWay && (isDivided || !pageStart)) return {};
    // What has begun to change there long before the end, unless it has faded out, stays on its page.
    const bool hasFadedOut = look.Id() == MVPropertyId::Opacity && GetLastSeenTime(object) < GetTimeSpan(object).end;
    // With an end at 10000 and an arrival at 8500, it has rested for 1500, which is more than a
    // fade takes. Its last keys then follow the last page and not the end of the object.
    const bool isOnPage =
        ends->firstOut && !isOnWay && span.end - origin - FindArrival(look) > kLongestFade && !hasFadedOut;
    // Others may follow it now, on which the object is as it was before.
    const bool isLast = !placement.slides.empty() && placement.slides.back().source + 1 == last.slides.last;
    if (isOnPage && (!pageStart || !isLast)) return {};
    const double wayOut = isOnPage ? *pageStart - last.start : to.end - span.end;
    // `wayOut` is a distance in the new show, but keys are placed as if the object began at
    // `from.start`, so the difference to `to.start` is taken off. With a span of 0 to 10000,
    // `from.start` at 0 and `to` from 2000 to 9000, it is 0 - 2000 - 1000 = -3000: a key at 9500
    // gets to 6500, still 500 before the end of a length of 7000.
    return MVWayFades{ends->inEnd, from.start - span.start, from.start - to.start + wayOut};
}

// Counts keys that return to a value from before the previous key. Values A, B, A return once,
// which may be a single swing; A, B, A, B return twice and make it true. Fewer than four keys
// can't.
template <class T>
bool SwingsAgain(const MVKeyedValue<T>& value) {
    const auto keys = value.Keys();
    int returns = 0;
    for (size_t i = 2; i < keys.size(); ++i) {
        const auto isSame = [&](const auto& key) { return key.value == keys[i].value; };
        if (!isSame(keys[i - 1]) && std::ranges::any_of(keys.first(i - 1), isSame)) ++returns;
    }
    return returns > 1;
}

// True if it does so in equal steps, and not from one photo to the next.
bool IsOnBeat(MVAnimationBase& look, int64_t origin, const MVSlideArrangement& show) {
    return VisitParameter(look, [&](const auto& value) {
        const auto keys = value.Keys();
        if (!SwingsAgain(value)) return false;
        // Two returns need four keys, so after the check above this never divides by zero.
        const double step = (keys.back().time - keys.front().time) / static_cast<double>(keys.size() - 1);
        for (size_t i = 1; i < keys.size(); ++i) {
            const bool isSameStep = std::abs(keys[i].time - keys[i - 1].time - step) < show.tolerance;
            if (!isSameStep || keys[i].value == keys[i - 1].value) return false;
        }
        const auto beginsPage = [&](const MVKey& key) {
            const double time = static_cast<double>(origin) + key.time;
            return std::ranges::any_of(show.pages, [=](const MVPage& page) { return std::abs(page.start - time) < 1; });
        };
        // If half of the keys or more lie at page starts, the photos set the pace, not a beat: 4
        // of 10 pass, 5 of 10 don't.
        return 2 * std::ranges::count_if(keys, beginsPage) < std::ssize(keys);
    });
}

// Until the new end, unless it had ended long before the old one, or only flashes there.
template <class T>
void GoOnInRhythm(MVKeyedValue<T>& value, double oldEnd, double newEnd) {
    constexpr double kShortestPeriod = 200;  // in milliseconds
    const size_t count = value.Keys().size();
    const auto isLast = [&](const auto& key) { return key.value == value.Keys().back().value; };
    // Leaves out the last two keys, so there must be at least two. The caller has found a rhythm
    // before, which takes four.
    const auto rest = value.Keys().first(count - 2);
    const auto same = std::ranges::find_if(rest | std::views::reverse, isLast);
    if (same == rest.rend()) return;
    // `base()` points behind the key that was found, so this is the number of keys in one period.
    // For A, B, A, B at 0, 500, 1000 and 1500, the earlier B is found at 500: the period has 2
    // keys and a length of 1000.
    const auto period = static_cast<size_t>(value.Keys().end() - same.base());
    const double length = value.Keys().back().time - same->time;
    // With a last key at 5000, a period of 1000 and an old end at 7000, the next swing was already
    // missing, so it stays at rest.
    if (length < kShortestPeriod || value.Keys().back().time + length < oldEnd) return;
    while (value.Keys().back().time < newEnd) {
        // A copy, since inserting may move the keys in memory. The key one period back is
        // repeated, so new keys serve as patterns for later ones. The last one may lie beyond the
        // new end, which lets the swing go on until there.
        const MVAnimationKey<T> next = value.Keys()[value.Keys().size() - period];
        MVAnimationKey<T>& key = value.InsertKey(next.value, next.time + length);
        key.flags = next.flags;
        key.previous = next.previous;
        key.next = next.next;
    }
}

// True if it flies over the whole photo, from the one before it to the next.
bool FliesOver(MVAnimationBase& look, int64_t origin, const MVTimeSpan& photo) {
    return VisitParameter(look, [=, start = photo.start - static_cast<double>(origin)](const auto& value) {
        const auto keys = value.Keys();
        const double end = start + photo.GetLength();
        // Finds the first key after the cut, with a millisecond of tolerance. A key at the cut
        // itself means that the look belongs to a photo, and ends the search.
        auto next = std::ranges::upper_bound(keys, start - 1, {}, &MVKey::time);
        if (next == keys.begin() || next == keys.end() || next->time < start + 1) return false;
        while (next != keys.end() && next->time < end + 1 && !(next[-1].value == next->value)) ++next;
        // For a photo from 3000 to 6000 and different values at 2000, 4000 and 7000, the search
        // stops at 7000: it crosses both cuts on its way, so it is true. A rest between two keys
        // stops it earlier, and makes it false.
        const bool goesOn = next != keys.end() && next->time > end + 1 && next[-1].time < end - 1;
        return goesOn && !(next[-1].value == next->value) && !SwingsAgain(value);
    });
}

// True if it does so for most of the photo.
bool RestsOn(const MVAnimationBase& look, int64_t origin, const MVPage& photo) {
    return VisitParameter(look, [&](const auto& value) {
        const auto keys = value.Keys();
        for (size_t i = 1; i < keys.size(); ++i) {
            const auto start = static_cast<double>(origin);
            const MVTimeSpan rest{start + keys[i - 1].time, start + keys[i].time};
            // Compares one pair of neighbouring keys at a time: several short rests aren't added
            // up, nor does the time before the first key or after the last one count.
            const bool isMost = 2 * GetSharedTime(rest, photo) > photo.GetLength();
            if (isMost && keys[i - 1].value == keys[i].value) return true;
        }
        return false;
    });
}

}  // namespace

// `before` needs one time for each key, in the same order, so keys must be inserted after this
// call and not before it.
void StretchHandles(MVAnimationBase& look, const std::vector<double>& before) {
    VisitParameter(look, [&](auto& value) {
        const auto keys = value.Keys();
        for (size_t i = 1; i < keys.size(); ++i) {
            // Keys that shared a time had no length between them to compare with, and would cause
            // a division by zero.
            if (before[i] <= before[i - 1]) continue;
            // If 1000 between two keys became 1500, a handle of 200 between them becomes 300. The
            // outer handles of the first and last key stay as they are.
            const double pace = (keys[i].time - keys[i - 1].time) / (before[i] - before[i - 1]);
            keys[i - 1].next.time *= pace;
            keys[i].previous.time *= pace;
        }
    });
}

bool HasRhythm(const MVAnimationBase& look) {
    return VisitParameter(look, [](const auto& value) { return SwingsAgain(value); });
}

bool IsSeenAt(const MVObject& object, double time) {
    constexpr double kSmallest = 0.05;  // in parts of its size: a ribbon that has rolled up may leave a thin line
    const double right = static_cast<const MVSourceComposition&>(*object.Parent()).GetAspect() / 2;
    const MVPointParameter& size = object.GetTransform().GetScale();
    // Begins with the present size, so an object without keys for it is compared with itself. If
    // the largest width is 2, a width of 0.08 is below the limit of 0.1 and counts as hidden.
    MVPoint largest = size.GetValueAtTime(time), scale = largest;
    for (const auto& key : size.Keys())
        largest = {std::max(std::abs(largest.x), std::abs(key.value.x)),
                   std::max(std::abs(largest.y), std::abs(key.value.y))};
    const MVRectangle box = FindBox(object, RoundToInteger(time));
    const bool hasSize = std::abs(scale.x) > kSmallest * std::abs(largest.x) &&
                         std::abs(scale.y) > kSmallest * std::abs(largest.y) && box.width() + box.height() > 0;
    // The frame has a height of 1 and its centre at zero, so its sides lie at half the aspect. A
    // box that merely touches an edge isn't seen.
    return hasSize && box.right > -right && box.left < right && box.bottom > -0.5 && box.top < 0.5;
}

// What turns while it flies away stays on its page if the flight does, and so does the fade of what has landed there.
std::map<MVAnimationBase*, MVWayFades> ListFades(MVObject& object, const MVSlideArrangement& show,
                                                 const MVTimeSpan& span, const MVPlacement& placement) {
    std::map<MVAnimationBase*, MVWayFades> all;
    std::set<double> ends;  // of what stays there
    for (MVAnimationBase* const parameter : CollectParameters(object)) {
        if (!parameter->HasKeys() || parameter->Id() == MVPropertyId::Text) continue;
        if (const std::optional<MVWayFades> fades = FindFades(*parameter, object, show, span, placement))
            all[parameter] = *fades;
        else
            ends.insert(parameter->CopyKeyTimes().back());
    }
    // Runs after the loop, because `ends` must be complete first. If a position that stays on its
    // page lands at 8000, an opacity with its last keys at 8000 and 9000 is dropped from the
    // result as well, provided that 8000 lies in its end part. An opacity with a single key is
    // kept.
    std::erase_if(all, [&](const auto& each) {
        const std::vector<double> times = each.first->CopyKeyTimes();
        if (each.first->Id() != MVPropertyId::Opacity) return ends.contains(times.back());
        const double start = times.size() > 1 ? times.rbegin()[1] : -HUGE_VAL;
        return start + static_cast<double>(object.origin) >= each.second.inEnd && ends.contains(start);
    });
    return all;
}

void KeepFades(MVAnimationBase& look, int64_t origin, const MVWayFades& fades) {
    // The two groups may move by different ways, which changes the gap between them. With keys at
    // 500 and 9500 and ways of 0 and -3000, it shrinks from 9000 to 6000, and the handles in it
    // must shrink as well.
    const std::vector<double> before = look.CopyKeyTimes();
    for (MVKey& key : look.KeyList())
        key.time += static_cast<double>(origin) + key.time < fades.inEnd ? fades.wayIn : fades.wayOut;
    StretchHandles(look, before);
}

bool IsOnWay(MVAnimationBase& look, int64_t origin, const MVSlideArrangement& show, const MVTimeSpan& span) {
    const size_t first = FindPageAtTime(show.pages, span.start), last = FindPageAtTime(show.pages, span.end - 1);
    // Leaves out the first page: what counts are the cuts within the span, and these are the
    // starts of the later pages.
    const auto pages = show.GetPages({first + 1, last + 1});
    const auto movesAt = [&](const MVPage& page) {
        return VisitParameter(look, [time = page.start -
                                            static_cast<double>(origin)]<class T>(const MVAnimatedValue<T>& value) {
            if (std::is_same_v<T, MVString>) return false;  // other words are written at once
            const auto next = std::ranges::upper_bound(value.Keys(), time - 1, {}, &MVKey::time);
            // A key within a millisecond of the cut means that it arrives or leaves there, so it
            // isn't on its way.
            const bool isBetween = next != value.Keys().begin() && next != value.Keys().end() && next->time > time + 1;
            return isBetween && !(next[-1].value == next->value);
        });
    };
    const auto restsOn = [&](const MVPage& page) { return RestsOn(look, origin, page); };
    const auto isOnWay = [&] {
        return std::ranges::all_of(pages, movesAt) && std::ranges::none_of(show.GetPages({first, last + 1}), restsOn);
    };
    // Without a cut there is nothing to cross, but `all_of` would be true for no pages, hence the
    // first condition.
    return !pages.empty() && std::ranges::all_of(pages, &MVPage::HasScene) &&
           (isOnWay() || IsOnBeat(look, origin, show));
}

bool MovesAt(MVObject& object, double time) {
    const double own = time - static_cast<double>(object.origin);
    const auto moves = [=](const auto& value) {
        // Exactly at a key, the result is false: there is no tolerance here, unlike in IsOnWay.
        const auto next = std::ranges::lower_bound(value.Keys(), own, {}, &MVKey::time);
        const bool isBetween = next != value.Keys().begin() && next != value.Keys().end() && next->time > own;
        return isBetween && !(next[-1].value == next->value);
    };
    return std::ranges::any_of(kSlideLooks, [&](const MVSlideLook& look) {
        MVAnimationBase* const parameter = FindLook(object, look.id);
        return parameter && VisitParameter(*parameter, moves);
    });
}

bool HasKeyAtCut(MVAnimationBase& look, int64_t origin, const MVSlideArrangement& show, const MVTimeSpan& span) {
    return std::ranges::any_of(show.pages, [&](const MVPage& page) {
        const auto isThen = [=, time = page.start - static_cast<double>(origin)](const MVKey& key) {
            return std::abs(key.time - time) <= 1;
        };
        // Keys at either end of the object don't count, even if a page begins there.
        const bool isOverCut = page.start > span.start + 1 && page.start < span.end - 1;
        return isOverCut && std::ranges::any_of(look.KeyList(), isThen);
    });
}

std::vector<MVPlacement::Slide> KeepFlights(MVObject& object, const MVSlideArrangement& show,
                                            std::vector<MVPlacement::Slide> slides) {
    const auto fliesOver = [&](const MVPage& page) {
        return page.HasScene() && std::ranges::any_of(kSlideLooks, [&](const MVSlideLook& look) {
                   MVAnimationBase* const parameter = FindLook(object, look.id);
                   return parameter && FliesOver(*parameter, object.origin, page);
               });
    };
    // The inner loop moves `page` on to the first one that isn't flown over, or to the last of the
    // show. If pages 1 and 2 are flown over, the flight takes in pages 0 to 3, as it starts and
    // lands on its neighbours.
    for (size_t page = 1; page + 1 < show.CountPages(); ++page) {
        const size_t first = page - 1;
        while (page + 1 < show.CountPages() && fliesOver(show.pages[page])) ++page;
        const MVSlideRange flight{show.pages[first].slides.first, show.pages[page].slides.last};
        const auto isOver = [&](const MVPlacement::Slide& slide) { return flight.Has(slide.source); };
        std::vector<MVPlacement::Slide> others, way;
        for (const MVPlacement::Slide& each : slides) (isOver(each) ? way : others).push_back(each);
        if (page == first + 1 || way.size() < 2) continue;
        const auto start = std::ranges::find_if(slides, isOver);
        const bool areTogether = std::all_of(start, start + std::ssize(way), isOver);
        if (!areTogether && way.size() > flight.Count()) continue;  // it rests on copies elsewhere
        std::ranges::sort(way, {}, &MVPlacement::Slide::source);
        // Some slides were deleted or copied. The flight gets all of its old slides again, also
        // deleted ones, but they share the time that is left.
        if (way.size() != flight.Count()) {
            const double begin = show.slides[flight.first].start;
            double length = 0;
            for (const MVPlacement::Slide& each : way) length += each.length;
            const double pace = length / (show.slides[flight.last - 1].end - begin);
            // Rounds times and not lengths, so that errors don't add up. Slides of 1000, 2000 and
            // 1000 that have 3000 left get 750, 1500 and 750.
            const auto fit = [=](double time) { return std::round((time - begin) * pace); };
            way.clear();
            for (size_t i = flight.first; i < flight.last; ++i)
                way.push_back({i, fit(show.slides[i].end) - fit(show.slides[i].start), false});
        }
        // Slides before `start` are all in `others`, so its index fits there too. If the flight
        // was torn apart, it goes back to its old index, or to the end of a row that is now
        // shorter.
        const ptrdiff_t place =
            areTogether ? start - slides.begin() : static_cast<ptrdiff_t>(std::min(flight.first, others.size()));
        others.insert(others.begin() + place, way.begin(), way.end());
        slides = std::move(others);
    }
    return slides;
}

void KeepWay(MVAnimationBase& look, int64_t origin, const MVTimeSpan& span, const MVPlacement& placement) {
    const bool hasRhythm = HasRhythm(look);
    // A rhythm keeps its tempo, and is continued below if there is more time. Other ways are
    // scaled: from 10000 to 7000, a key at 5000 gets to 3500 after the start.
    const double pace = hasRhythm ? 1 : placement.to.GetLength() / span.GetLength();
    const double start = placement.from.start - static_cast<double>(origin);
    const std::vector<double> before = look.CopyKeyTimes();
    for (MVKey& key : look.KeyList())
        key.time = start + std::round((static_cast<double>(origin) + key.time - span.start) * pace);
    // Must come before the rhythm goes on, since the keys added there have no earlier times.
    StretchHandles(look, before);
    if (!hasRhythm) return;
    VisitParameter(
        look, [&](auto& value) { GoOnInRhythm(value, start + span.GetLength(), start + placement.to.GetLength()); });
}

void BeginWaysOnPages(MVAnimationBase& look, int64_t origin, const MVSlideArrangement& show, const MVTimeSpan& span,
                      const MVPlacement& placement) {
    for (size_t i = placement.pages.first; i < placement.pages.last; ++i) {
        const size_t source = show.row[i].source;
        // No cut of the object lies at the start of such a page. This also keeps `source - 1`
        // below from going under zero.
        const bool begins = source == 0 || show.pages[source].start < span.start + 1;
        const bool isNewBefore = i > 0 && show.pages[show.row[i - 1].source].start >= span.end;
        if (begins || isNewBefore || (i > 0 && show.HasSameNext(i - 1))) continue;
        const double cut = show.pages[source].start - static_cast<double>(origin);
        // Both keys must lie in the halves of the two pages next to the cut; a longer way is more
        // than a change from one photo to the next.
        const double earliest = cut - show.pages[source - 1].GetLength() / 2;
        const double latest = cut + show.pages[source].GetLength() / 2;
        VisitParameter(look, [=]<class T>(MVAnimatedValue<T>& value) {
            const auto end = std::ranges::lower_bound(value.Keys(), cut + 1, {}, &MVKey::time);
            if (std::is_same_v<T, MVString> || end == value.Keys().begin() || end == value.Keys().end()) return;
            const auto start = end - 1;
            const bool isOverCut = start->time > earliest && start->time < cut - 1 && end->time < latest;
            // With a cut at 5000 and keys at 4500 and 5800, the first value is held until 5000,
            // and the whole change happens on the second page. The cut is an old time, so keys
            // mustn't have moved yet. If the page was copied, the key now at the cut prevents a
            // second one.
            if (isOverCut && !(start->value == end->value)) value.InsertKey(start->value, cut);
        });
    }
}
