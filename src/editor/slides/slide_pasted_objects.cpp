#include "editor/slides/slide_pasted_objects.h"

#include <algorithm>
#include <cmath>

#include "editor/slides/slide_fades.h"
#include "editor/slides/slide_keys.h"
#include "editor/slides/slide_music.h"
#include "editor/slides/slide_objects.h"
#include "model/time_math.h"

namespace {

// Several objects keep their order, as in a countdown: on a shorter page, they come and go faster, at this pace. None
// for a single one, or if they went on behind their page.
std::optional<double> FindCommonPace(const std::vector<MVObject*>& objects, const MVTimeSpan& source,
                                     const MVTimeSpan& page, double tolerance) {
    double seen = 0;  // how much of the page they need
    int count = 0;
    for (const MVObject* const object : objects) {
        if (IsSound(*object) || object->flags & kFilledPage) continue;
        seen = std::max(seen, GetTimeSpan(*object).end - source.start);
        ++count;
    }
    if (count < 2 || seen >= source.GetLength() + tolerance) return {};
    return std::min(page.GetLength() / seen, 1.0);
}

std::vector<MVObject*> ListPastedSongs(const MVSourceComposition& composition, const MVSlideArrangement& show) {
    std::vector<MVObject*> songs;
    for (const MVMusic& music : ListMusic(composition, show)) {
        if (!music.isWords) std::ranges::copy_if(music.sounds, std::back_inserter(songs), &MVObject::selected);
    }
    return songs;
}

// Unlike a caption that fades in, a figure with poses keeps its time. A single key may only have begun a slide.
bool HasKeysOfPoses(MVObject& object) {
    return std::ranges::any_of(kSlideLooks, [&](const MVSlideLook& look) {
        MVAnimationBase* const parameter = FindLook(object, look.id);
        return look.id != MVPropertyId::Opacity && parameter && parameter->KeyList().size() > 1;
    });
}

// What lay on drawn slides is an ordinary caption on a photo, where its only pose, or its mark, would begin a page.
void LeaveDrawnSlides(MVObject& object) {
    for (const MVSlideLook& look : kSlideLooks) {
        MVAnimationBase* const parameter = FindLook(object, look.id);
        if (!parameter || parameter->KeyList().size() != 1) continue;
        if (!(object.flags & kHasPoses || parameter->KeyList()[0].flags & kBeginsDrawnPage)) continue;
        VisitParameter(*parameter, [&](auto& value) { value.DropKeys(static_cast<double>(object.inPoint)); });
    }
    if (!HasSlideKeys(object)) object.flags &= ~kHasPoses;
}

// How long it moves without a rest
double FindLongestWay(MVObject& object) {
    double longest = 0;
    for (const MVSlideLook& look : kSlideLooks) {
        MVAnimationBase* const parameter = look.isState ? FindLook(object, look.id) : nullptr;
        if (!parameter) continue;
        VisitParameter(*parameter, [&](const auto& value) {
            double way = 0;
            for (size_t i = 1; i < value.Keys().size(); ++i) {
                const auto &last = value.Keys()[i - 1], &key = value.Keys()[i];
                way = key.value == last.value ? 0 : way + key.time - last.time;
                longest = std::max(longest, way);
            }
        });
    }
    return longest;
}

// On a page that is much too short for the way of one of them, they aren't made faster, but show the first part of
// that.
bool AreCutOn(const MVTimeSpan& page, const std::vector<MVObject*>& objects) {
    constexpr double kFastest = 2;
    return std::ranges::any_of(objects,
                               [&](MVObject* object) { return FindLongestWay(*object) > kFastest * page.GetLength(); });
}

void EndOnPage(MVObject& object, int64_t end, bool isCut) {
    isCut ? SetTimeSpan(object, object.GetStart(), end) : SetEnd(object, end);
    const auto last = static_cast<double>(object.inPoint + object.duration);
    for (const MVSlideLook& look : kSlideLooks) {
        MVAnimationBase* const parameter = FindLook(object, look.id);
        if (!parameter) continue;
        for (MVKey& key : parameter->KeyList()) {  // those behind the end begin no slides
            if (key.time > last + 1) key.flags |= kOfOtherPart;
        }
    }
}

double GetStartOfFirst(const std::vector<MVObject*>& objects) {
    return objects.empty() ? 0 : GetTimeSpan(**std::ranges::min_element(objects, {}, &MVObject::GetStart)).start;
}

// A group whose objects come and go at different times does the same on that page, faster or slower.
void FitGroup(const std::vector<MVObject*>& objects, const MVTimeSpan& page) {
    MVTimeSpan all{HUGE_VAL, -HUGE_VAL};
    bool isOneTime = true;
    for (const MVObject* const object : objects) {
        if (IsSound(*object) || IsNeverSeen(*object)) continue;
        const MVTimeSpan span = GetTimeSpan(*object);
        isOneTime &= all.end < 0 || span == all;
        all = {std::min(all.start, span.start), std::max(all.end, span.end)};
    }
    if (isOneTime) return FillPage(objects, page);
    const double pace = page.GetLength() / all.GetLength();
    for (MVObject* const object : objects) {
        if (IsSound(*object)) continue;
        const auto start = static_cast<double>(object->inPoint);
        for (MVAnimationBase* const parameter : CollectParameters(*object)) {
            VisitParameter(*parameter, [=](auto& value) {
                for (auto& key : value.Keys()) {
                    key.time = start + std::round((key.time - start) * pace);
                    key.previous.time *= pace;
                    key.next.time *= pace;
                }
            });
        }
        const MVTimeSpan span = GetTimeSpan(*object);
        const double newStart = page.start + (span.start - all.start) * pace;
        SetTimeSpan(*object, RoundToInteger(newStart), RoundToInteger(newStart + span.GetLength() * pace));
    }
}

// The slides among which the objects were copied. The first one begins with the film. A film without any is one, and so
// is their time if it isn't known.
MVSlideArrangement ListSlidesOf(const MVSourceComposition* film, const std::vector<MVObject*>& objects) {
    MVSlideArrangement show = film ? KeepSlides(*film) : MVSlideArrangement();
    if (!show.pages.empty()) {
        show.pages[0].start = show.slides[0].start = 0;
        return show;
    }
    MVPage& page = show.pages.emplace_back();
    page.start = film ? 0 : GetStartOfFirst(objects);
    page.end = film ? static_cast<double>(film->duration) : HUGE_VAL;
    page.slides = {0, 1};
    show.slides = {MVSlide{page}};
    return show;
}

// The pages on which objects were copied, and the one onto which they come
class PageMove {
public:
    PageMove(const MVSourceComposition& composition, const std::vector<MVObject*>& objects,
             const MVSlideArrangement& show, size_t place, const MVSourceComposition* film);

    // Lets what lay over several pages fill the new one, and takes it out of the objects. But if something else was
    // copied with it in the same film, that shows where it belongs.
    void FillWithShared(std::vector<MVObject*>& objects) const;
    bool WasOnSeveral(const MVObject& object) const;  // of their pages
    bool IsThere(const MVObject& object) const;       // on the new page already
    void Move(const std::vector<MVObject*>& objects) const;

private:
    struct Start {
        MVTimeSpan source;  // their time on the page from which they come
        double page;        // when that begins on the new one
        double seen;        // when the photo of their page had faded in; 0 if it didn't fade
    };
    Start FindStart(const std::vector<MVObject*>& objects) const;
    // From the start to where the object comes. `pace` is what FindCommonPace returns.
    double GetDistance(const MVObject& object, const Start& start, std::optional<double> pace) const;
    double FindEnd(const MVObject& object, const MVTimeSpan& before, double end) const;  // `end` if it has its own

    MVTimeSpan FindOwnPart(size_t page, double time) const {
        return film_ ? FindPart(*film_, from_.slides, from_.pages[page], time) : MVTimeSpan(from_.pages[page]);
    }
    static double GetFadeAfter(const MVSlideArrangement& all, const MVTimeSpan& part, size_t page) {
        return part.end < all.pages[page].end ? 0 : all.GetFadeAfter(page);
    }

    const MVSourceComposition& composition_;
    const MVSourceComposition* const film_;
    const bool isFromOther_ = film_ != &composition_;
    const MVSlideArrangement& show_;
    const size_t place_;  // of the new page
    const MVPage& newPage_ = show_.pages[place_];
    const MVSlideArrangement from_;  // in which they were copied
    const MVTimeSpan part_;          // of the new page: the shown one, or all of it
    const double fade_;              // how long its captions stay behind that
};

PageMove::PageMove(const MVSourceComposition& composition, const std::vector<MVObject*>& objects,
                   const MVSlideArrangement& show, size_t place, const MVSourceComposition* film)
    : composition_(composition),
      film_(film),
      show_(show),
      place_(place),
      from_(isFromOther_ ? ListSlidesOf(film, objects) : show),
      part_(FindPart(composition, show.slides, newPage_, static_cast<double>(composition.currentTime))),
      fade_(GetFadeAfter(show, part_, place) > 0 ? GetFadeForCaptions(composition, show, place, objects) : 0) {}

void PageMove::FillWithShared(std::vector<MVObject*>& objects) const {
    const auto wasInShow = [](const MVObject* object) { return (object->flags & kWasInShow) != 0; };
    const auto isShared = [&](const MVObject* object) { return WasOnSeveral(*object) && !wasInShow(object); };
    const auto mayFill = [&](const MVObject* object) { return IsNeverSeen(*object) || isShared(object); };
    const bool isGroup = isFromOther_ && std::ranges::none_of(objects, wasInShow);
    if (std::ranges::none_of(objects, isShared) || !(isGroup || std::ranges::all_of(objects, mayFill))) return;
    FitGroup(objects, part_);  // their parents, too, but no sounds
    std::erase_if(objects, [](const MVObject* object) { return !IsSound(*object); });
}

bool PageMove::WasOnSeveral(const MVObject& object) const {
    return !IsNeverSeen(object) && from_.FindHome(GetTimeSpan(object)).Count() > 1;
}

bool PageMove::IsThere(const MVObject& object) const {
    const bool isParent = object.Type() == MVNodeType::NullObject;  // lasts for the whole show
    if (isFromOther_ || isParent || object.flags & kFilledPage) return false;
    const MVTimeSpan span = GetTimeSpan(object);
    const MVSlideRange home = show_.FindHome(span);
    const bool isOnPart = part_ == newPage_ || GetSharedTime(span, part_) > show_.tolerance;
    return isOnPart && (IsSound(object) ? home.first == place_ : home.Has(place_));
}

PageMove::Start PageMove::FindStart(const std::vector<MVObject*>& objects) const {
    const double first = GetStartOfFirst(objects) + show_.tolerance;
    const size_t index = FindPageAtTime(from_.pages, first);
    const MVPage& source = from_.pages[index];
    const bool fadesIn = source.seen > source.start + show_.tolerance;
    Start start{FindOwnPart(index, first), part_.start, fadesIn ? source.seen : 0};
    if (source.seen > start.source.start + show_.tolerance && source.seen <= first) {  // they came with the photo
        start.source.start = first - source.seen < kBesideFade ? first - show_.tolerance : source.seen;
        start.page = std::clamp(newPage_.seen, part_.start, (part_.start + part_.end) / 2);
    } else if (newPage_.ShowsPhoto() && part_.start == newPage_.start &&
               std::ranges::none_of(objects, [](MVObject* object) { return HasKeysOfPoses(*object); })) {
        start.page = FindEndOfCaptions(composition_, newPage_, objects);
    }
    return start;
}

double PageMove::GetDistance(const MVObject& object, const Start& start, std::optional<double> pace) const {
    if (object.flags & kFilledPage) return 0;
    const MVTimeSpan span = GetTimeSpan(object);
    const double room = part_.end - start.page;
    double distance = (span.start - start.source.start) * pace.value_or(1);
    // A single one begins in the first half if it wouldn't fit otherwise.
    if (!pace || IsSound(object)) distance = std::min(distance, std::max(room - span.GetLength(), room / 2));
    // What has waited for the fade of its photo doesn't wait once more behind the captions that are there until then.
    const bool hasWaited = !IsSound(object) && start.seen > 0 && std::abs(span.start - start.seen) < kBesideFade;
    return hasWaited ? std::min(distance, std::max(newPage_.seen - start.page, 0.0)) : distance;
}

double PageMove::FindEnd(const MVObject& object, const MVTimeSpan& before, double end) const {
    const MVSlideRange home = from_.FindHome(before);
    const bool fills = object.flags & kFilledPage;
    if (!fills && home.Count() != 1) return end;
    const MVTimeSpan own = FindOwnPart(home.first, before.start + show_.tolerance);  // may be from another page
    const double ownEnd = own.end + GetFadeAfter(from_, own, home.first), pageEnd = part_.end + fade_;
    const bool endedWithPage = before.end > own.end - show_.tolerance && before.end < ownEnd + kBesideFade;
    const bool endsWithPage = (fills || endedWithPage) && !IsPlayedToItsEnd(object);
    const double latest = IsPlayed(object) ? static_cast<double>(object.origin + object.GetFullDuration()) : HUGE_VAL;
    return std::min({endsWithPage ? HUGE_VAL : end, pageEnd, latest});
}

void PageMove::Move(const std::vector<MVObject*>& objects) const {
    const Start start = FindStart(objects);
    const std::optional<double> pace =
        FindCommonPace(objects, start.source, {start.page, part_.end + fade_}, show_.tolerance);
    const std::vector<MVObject*> songs = ListPastedSongs(composition_, show_);
    const double firstSong = GetStartOfFirst(songs);
    const bool areCut = AreCutOn(part_, objects);
    for (MVObject* const object : objects) {
        const MVTimeSpan span = GetTimeSpan(*object);
        const bool isSong = std::ranges::count(songs, object) > 0;
        const double newStart = start.page + (isSong ? span.start - firstSong : GetDistance(*object, start, pace));
        object->origin = RoundToInteger(newStart) - object->inPoint;
        if (IsSound(*object)) continue;
        const double end = FindEnd(*object, span, newStart + span.GetLength() * pace.value_or(1));
        if (end != newStart + span.GetLength()) EndOnPage(*object, RoundToInteger(end), areCut);
        if (newPage_.ShowsPhoto()) LeaveDrawnSlides(*object);
    }
}

}  // namespace

void FillPage(const std::vector<MVObject*>& objects, const MVTimeSpan& page) {
    const bool areCut = AreCutOn(page, objects);
    for (MVObject* const object : objects) {
        if (IsSound(*object)) continue;
        for (const MVSlideLook& look : kSlideLooks) {  // poses of other slides would make some here
            MVAnimationBase* const parameter = object->flags & kHasPoses ? FindLook(*object, look.id) : nullptr;
            const auto start = static_cast<double>(object->inPoint);
            if (parameter && parameter->HasKeys())
                VisitParameter(*parameter, [=](auto& value) { value.DropKeys(start); });
        }
        object->origin = RoundToInteger(page.start) - object->inPoint;
        EndOnPage(*object, RoundToInteger(page.end), areCut);
    }
}

void MoveToPage(const MVSourceComposition& composition, std::vector<MVObject*> objects, const MVSlideArrangement& show,
                size_t place, const MVSourceComposition* film) {
    const PageMove move(composition, objects, show, place, film);
    move.FillWithShared(objects);
    const auto isThere = [&](const MVObject* object) { return move.IsThere(*object); };
    std::erase_if(objects, [&](const MVObject* object) { return move.WasOnSeveral(*object) && isThere(object); });
    if (!objects.empty() && std::ranges::none_of(objects, isThere)) move.Move(objects);
}
