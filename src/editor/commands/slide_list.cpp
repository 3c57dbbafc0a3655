/*
 * Splits the timeline of a composition into slides at its animation keys and works out which
 * slides belong together under one picture. ListSlides comes first, since the other steps take its
 * sorted list and search it by halving. GroupSlides then has ListOverlaps find where one picture
 * gives way to the next, lets GetOwnSpan cut each picture short there, and keeps the pictures
 * whose span FindFilledSlides can match to whole slides. Keys count in the time of their object,
 * so its origin is added before they are compared with slides. Nothing is stored between calls.
 */
#include "editor/commands/slide_list.h"

#include <algorithm>
#include <cmath>

#include "model/time_math.h"

namespace {

// The slides on which something that was drawn, or a character, gets another pose. These are slides of their own, even
// if one picture is the background of several.
std::vector<bool> FindPoses(const MVSourceComposition& composition, const std::vector<MVSlide>& slides) {
    std::vector<bool> isPose(slides.size());
    for (MVObject& object : composition.Objects()) {
        if (IsPicture(object) || IsSound(object) || object.Type() == MVNodeType::TextObject) continue;
        for (const MVSlideLook& look : kSlideLooks) {
            const MVAnimationBase* const parameter = look.isState ? FindLook(object, look.id) : nullptr;
            if (!parameter) continue;
            for (const double keyTime : parameter->CopyKeyTimes()) {
                // The search starts a tolerance early so that a slide beginning slightly before
                // the key is still found. IsSame then rejects a slide that merely comes next, as
                // happens for keys outside the composition.
                const double time = static_cast<double>(object.origin) + keyTime;
                const auto found = std::ranges::lower_bound(slides, time - kTolerance, {}, &MVSlide::start);
                if (found != slides.end() && IsSame(found->start, time)) isPose[found - slides.begin()] = true;
            }
        }
    }
    return isPose;
}

// When the slide of an image or video begins: at its first key. In the timeline, its bar may have got another start.
double GetSlideStart(const MVObject& picture) {
    const MVTimeSpan span = GetTimeSpan(picture);
    double first = HUGE_VAL;
    const auto find = [&](const auto& look) {
        if (look.HasKeys()) first = std::min(first, static_cast<double>(picture.origin) + look.Keys().front().time);
    };
    // Without position keys, first stays at HUGE_VAL, which lets the opacity be asked too and ends
    // in the start of the bar if that has no keys either.
    find(picture.GetTransform().GetPosition());
    if (first >= span.start + 1) find(picture.GetTransform().GetOpacity());  // a fade may have got an earlier key
    // Only a key in the first half of the bar counts as its beginning; a later one belongs to
    // something that happens during the picture. For a bar from 1000 to 5000, a first key at 1200
    // gives 1200, one at 400 gives 1000, and one at 4000 gives 1000.
    return first < (span.start + span.end) / 2 ? std::max(first, span.start) : span.start;
}

// True if the picture disappears on the slide of a title that has no picture of its own.
bool FadesOutInFrontOf(const MVObject& picture, const MVTimeSpan& title, const std::vector<const MVObject*>& pictures) {
    const MVNumberParameter& opacity = picture.GetTransform().GetOpacity();
    const MVTimeSpan span = GetTimeSpan(picture);
    const double middle = (span.start + span.end) / 2;
    const bool reachesInto = title.start > middle && title.start < span.end && title.end > span.end;
    // Opacity is read in the picture's own time, so the origin is not added here, unlike in
    // GetTimeSpan.
    const double rest = opacity.GetValueAtTime(static_cast<double>(picture.inPoint + picture.duration));
    if (!reachesInto || rest > 0.1) return false;  // the last key of a fade may lie behind the end
    // A logo may last for the whole show.
    return std::ranges::none_of(pictures, [&](const MVObject* next) {
        const double start = GetTimeSpan(*next).start;
        return start > span.start && start <= span.end && GetTimeSpan(*next).end > span.end;
    });
}

}  // namespace

// Each slide lasts until the next one starts, and the last until the end of the composition. Time
// before the first key belongs to no slide, and without keys the list is empty.
std::vector<MVSlide> ListSlides(const MVSourceComposition& composition) {
    const auto end = static_cast<double>(composition.duration);
    std::vector<double> times;
    for (MVObject& object : composition.Objects()) {
        // What was cut off at the start of a picture has no slides.
        const double first = IsPicture(object) ? GetTimeSpan(object).start : -HUGE_VAL;
        for (const MVSlideLook& look : kSlideLooks) {
            const MVAnimationBase* const parameter = FindLook(object, look.id);
            if (!parameter) continue;
            for (const double keyTime : parameter->CopyKeyTimes()) {
                // Early keys of a picture are moved to its start, not dropped. If it starts at
                // 2000, keys at 1500 and 1800 both become 2000 and are merged below, while one at
                // 2600 stays.
                const double time = std::max(static_cast<double>(object.origin) + keyTime, first);
                if (time >= 0 && time < end) times.push_back(time);
            }
        }
    }
    std::ranges::sort(times);
    // This removes only neighbours, so the times must be sorted first.
    times.erase(std::unique(times.begin(), times.end(), IsSame), times.end());
    std::vector<MVSlide> slides;
    for (size_t i = 0; i < times.size(); ++i) {
        slides.push_back({times[i], i + 1 < times.size() ? times[i + 1] : end});
    }
    return slides;
}

// Starts are rounded down so that a whole millisecond finds the slide beginning within it: 1000
// finds a slide that starts at 1000.4. A time before the first slide gives 0, and so does an empty
// list, so check for that before using the index.
size_t FindSlideAtTime(const std::vector<MVSlide>& slides, double milliseconds) {
    const auto start = [](const MVSlide& slide) { return std::floor(slide.start); };
    const auto after = std::ranges::upper_bound(slides, milliseconds, {}, start);
    return after == slides.begin() ? 0 : static_cast<size_t>(after - slides.begin()) - 1;
}

// Returns one range for each slide, in the same order; a slide without a group gets the range of
// itself alone.
std::vector<MVSlideRange> GroupSlides(const MVSourceComposition& composition, const std::vector<MVSlide>& slides) {
    const std::vector<bool> isPose = FindPoses(composition, slides);
    // Of several pictures on a slide, the one with the fewest slides counts: the others are its background.
    std::vector<MVSlideRange> pictures(slides.size(), {0, slides.size()}), groups;
    const std::vector<MVOverlap> overlaps = ListOverlaps(composition, slides);
    const double tolerance = GetSlideTolerance(composition);
    for (const MVObject& object : composition.Objects()) {
        if (!IsPicture(object)) continue;
        const MVSlideRange filled = FindFilledSlides(slides, GetOwnSpan(object, overlaps, tolerance), tolerance);
        bool hasPoses = false;
        // The first slide is left out because a pose there begins together with the picture. A
        // pose on a later one means that the slides differ in more than the picture, so it doesn't
        // group them.
        for (size_t i = filled.first + 1; i < filled.last; ++i) hasPoses |= isPose[i];
        for (size_t i = filled.first; i < filled.last && !hasPoses; ++i) {
            if (filled.Count() < pictures[i].Count()) pictures[i] = filled;
        }
    }
    for (size_t i = 0; i < slides.size(); ++i) groups.push_back({i, i + 1});
    for (const MVSlideRange& picture : pictures) {
        // A range over all slides is either the initial value, meaning no picture was found, or a
        // background of the whole show. Neither makes a group.
        if (picture.Count() == slides.size()) continue;
        for (size_t i = picture.first; i < picture.last; ++i) {
            // A picture that won at least one slide groups all of its slides, even those where a
            // shorter one won. If A fills slides 0 to 3 and B only slide 1, all four get A's
            // range. If B fills slide 0, C slide 1 and A both, A wins none and the two stay apart.
            if (picture.Count() > groups[i].Count()) groups[i] = picture;
        }
    }
    return groups;
}

MVAnimationBase* FindLook(MVObject& object, MVPropertyId id) { return As<MVAnimationBase>(object.FindById(id)); }

std::vector<MVAnimationBase*> FindSlideMarks(MVObject& object) {
    std::vector<MVAnimationBase*> marks;
    for (const MVSlideLook& look : kSlideLooks) {
        MVAnimationBase* const parameter = FindLook(object, look.id);
        if (!parameter) continue;
        const MVKeyList keys = parameter->KeyList();
        const double start = static_cast<double>(object.inPoint) + kTolerance;
        // A single key at or before the object's start holds one value throughout, so it animates
        // nothing and only marks where a slide begins. The in point is in the object's own time,
        // as the keys are.
        if (keys.size() == 1 && keys[0].time <= start) marks.push_back(parameter);
    }
    return marks;
}

bool IsSound(const MVObject& object) { return object.Type() == MVNodeType::SoundObject; }
bool IsPicture(const MVObject& object) {
    return object.Type() == MVNodeType::ImageObject || object.Type() == MVNodeType::VideoObject;
}

MVTimeSpan GetTimeSpan(const MVObject& object) {
    return {static_cast<double>(object.GetStart()), static_cast<double>(object.GetEnd())};
}

// An overlap runs from the start of the next picture to the end of the one before it. With a
// tolerance of 41, A from 0 to 5000 and B from 4500 to 9000 give 4500 to 5000, provided a slide
// starts at 4500.
std::vector<MVOverlap> ListOverlaps(const MVSourceComposition& composition, const std::vector<MVSlide>& slides) {
    const double tolerance = GetSlideTolerance(composition);
    std::vector<const MVObject*> pictures;
    for (const MVObject& object : composition.Objects()) {
        if (IsPicture(object)) pictures.push_back(&object);
    }
    std::vector<MVOverlap> overlaps;
    for (size_t i = 0; i < pictures.size(); ++i) {
        const double start = GetSlideStart(*pictures[i]), end = GetTimeSpan(*pictures[i]).end;
        const auto isStart = [&](const MVSlide& slide) { return std::abs(slide.start - start) < 1; };
        // That one comes before it, and what lasts longer is only in front of both, or behind them.
        const auto endsThere = [&](const MVObject* last) {
            return std::abs(GetTimeSpan(*last).end - start) <= tolerance;
        };
        if (std::ranges::none_of(slides, isStart) || std::ranges::any_of(pictures, endsThere)) continue;
        for (size_t j = 0; j < pictures.size(); ++j) {
            const MVTimeSpan last = GetTimeSpan(*pictures[j]);
            // Requiring an earlier end also keeps a picture from overlapping itself.
            const bool reachesInto = last.end > start + tolerance && last.end < end;
            if (!reachesInto || last.start > start - tolerance) continue;
            // The serial is passed on only if the next picture precedes the ending one in the list
            // of objects; otherwise it is 0.
            overlaps.push_back({start, last.end, i < j ? pictures[i]->Serial() : 0});
        }
    }
    for (const MVObject& object : composition.Objects()) {
        const auto keys = object.GetTransform().GetPosition().Keys();
        const MVTimeSpan title = GetTimeSpan(object);
        // The test for empty keys must come first, as front() needs a key.
        const bool beginsSlide = !keys.empty() && std::abs(keys.front().time - object.inPoint) < 1;
        if (IsPicture(object) || IsSound(object) || !beginsSlide) continue;
        for (const MVObject* const picture : pictures) {
            if (FadesOutInFrontOf(*picture, title, pictures)) {
                overlaps.push_back({title.start, GetTimeSpan(*picture).end, 0});
            }
        }
    }
    return overlaps;
}

// Shortens an object that ends within an overlap to where the overlap begins; the first match in
// the list decides. In the example at ListOverlaps, A becomes 0 to 4500, while B keeps its span
// because it ends long after 5000.
MVTimeSpan GetOwnSpan(const MVObject& object, const std::vector<MVOverlap>& overlaps, double tolerance) {
    MVTimeSpan span = GetTimeSpan(object);
    if (IsPicture(object)) span.start = GetSlideStart(object);
    for (const MVOverlap& next : overlaps) {
        const bool endsThere = span.end > next.start && span.end < next.end + tolerance;
        // Anything but a picture is cut only if it lasts longer before the overlap than in it. For
        // one at 4500, a title from 1000 to 5000 is cut, but one from 4200 to 5000 has 300 before
        // and 500 after, and stays whole.
        const bool isBefore = span.start < next.start - (IsPicture(object) ? 0 : span.end - next.start);
        if (endsThere && isBefore) return {span.start, next.start};
    }
    return span;
}

double GetSlideTolerance(const MVSourceComposition& composition) {
    return FrameLength(composition.format.frameRate) + 1;
}

MVSlideRange FindSlides(const std::vector<MVSlide>& slides, const MVTimeSpan& span, double tolerance) {
    const auto isOn = [&](const MVSlide& slide) {
        const double shared = std::min(span.end, slide.end) - std::max(span.start, slide.start);
        // Halves of the span and the slide keep very short ones from being missed: with a
        // tolerance of 41, a covered slide of 30 needs only 15. The test for more than 0 matters
        // when a length is 0, as the minimum would then let anything touching it pass.
        return shared > 0 && shared >= std::min({tolerance, (span.end - span.start) / 2, slide.GetLength() / 2});
    };
    // Skips the slides that are over when the span starts; their ends ascend like their starts.
    // The result is one unbroken run, empty if no slide shares enough time.
    const auto next = std::ranges::upper_bound(slides, span.start, {}, &MVSlide::end);
    const auto first = std::find_if(next, slides.end(), isOn), last = std::find_if_not(first, slides.end(), isOn);
    return {static_cast<size_t>(first - slides.begin()), static_cast<size_t>(last - slides.begin())};
}

MVSlideRange FindFilledSlides(const std::vector<MVSlide>& slides, const MVTimeSpan& span, double tolerance) {
    const MVSlideRange range = FindSlides(slides, span, tolerance);
    // The count is tested first because an empty range may point past the last slide. A span that
    // starts or ends in the middle of a slide fills none, even if it covers others completely.
    const bool isFilled = range.Count() > 0 && std::abs(slides[range.first].start - span.start) < tolerance &&
                          std::abs(slides[range.last - 1].end - span.end) < tolerance;
    return isFilled ? range : MVSlideRange();
}
