/*
 * Finds the time on a page before the part at the current time, and lets a change made at that
 * part hold from earlier on. FindTimeBeforePart gives the span in times of the composition, which
 * is also what the RestEarlier for objects takes; that one turns it into local time for each look
 * of the object.
 */
#include "editor/slides/slide_rest.h"

#include <algorithm>
#include <cmath>

#include "editor/slides/slide_pages.h"

namespace {

template <class T>
void RestEarlier(MVAnimatedValue<T>& value, double start, double end) {
    const auto keys = value.Keys();
    const auto isNew = [=](const MVKey& key) { return std::abs(key.time - end) < 1; };
    const auto found = std::ranges::find_if(keys, isNew);
    if (found == keys.end()) return;
    const auto next = found + 1;
    const bool isFirst = found == keys.begin(), isLast = next == keys.end();
    // What the value was without the new key: that of the key before it, or of the next one if it
    // is the first. A single key has nothing to compare with, so it stays as it is.
    const T now = found->value, before = !isFirst ? found[-1].value : isLast ? now : next->value;
    if (now == before) return;                                 // a key that the user has put there
    if (!isFirst && !isLast && next->value != before) return;  // it moves
    // Not before the previous key. With A at 0, a last key B at 100 and a part from 60, B moves to
    // 60. If A follows later, B is at 60 and 100, and rests between.
    const double rests = isFirst ? start : std::max(found[-1].time, start);
    // Read now, as the key may be removed next. The selection moves along only in that case.
    const bool isSelected = found->Has(MVKey::Selected);
    if (isLast) value.RemoveKey(*found);  // or else it goes on to its next place from there
    MVKey& key = value.SetKeyAtTime(now, rests);
    key.Set(MVKey::Selected, isLast && isSelected);
    value.UpdateKeyHandles(key);
}

}  // namespace

std::optional<MVTimeSpan> FindTimeBeforePart(const MVSourceComposition& composition) {
    const std::vector<MVSlide> slides = ListSlides(composition);
    const std::vector<MVPage> pages = ListPages(composition, slides);
    if (pages.empty()) return {};
    const auto now = static_cast<double>(composition.currentTime);
    const MVPage& page = pages[FindPageAtTime(pages, now)];
    const size_t slide = FindSlideAtTime(slides, now);
    // On a page that begins at 100 and has a second slide at 140, the time 140 gives the span from
    // 100 to 140. At 100 or 150 there is none.
    const bool isLaterPart = slide > page.slides.first && std::abs(slides[slide].start - now) < 1;
    if (!isLaterPart || page.ShowsPhoto()) return {};
    return MVTimeSpan{page.start, slides[slide].start};
}

bool HasSlideKeyAt(MVObject& object, double time) {
    return std::ranges::any_of(kSlideLooks, [&](const MVSlideLook& look) {
        MVAnimationBase* const parameter = FindLook(object, look.id);
        return parameter && std::ranges::any_of(parameter->KeyList(), [&](const MVKey& key) {
                   // Keys are in local time, so the origin is added before they are compared with
                   // `time`.
                   return std::abs(static_cast<double>(object.origin) + key.time - time) < 1;
               });
    });
}

void RestEarlier(MVObject& object, const MVTimeSpan& time) {
    const auto origin = static_cast<double>(object.origin);
    for (const MVSlideLook& look : kSlideLooks) {
        MVAnimationBase* const parameter = FindLook(object, look.id);
        if (!parameter) continue;
        VisitParameter(*parameter, [&](auto& value) { RestEarlier(value, time.start - origin, time.end - origin); });
    }
}
