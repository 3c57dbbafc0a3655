#include "editor/slides/slide_own_lengths.h"

#include <algorithm>
#include <cmath>

#include "model/time_math.h"

namespace {

// The anchor's note holds the own length, in milliseconds, and above that:
constexpr uint32_t kMayOverlap = 1U << 20;  // see MVNewPage
// How long the photo lasted with its words: the user may have changed that in the timeline.
constexpr int kLengthShift = 21;
constexpr uint32_t kAnyLength = (1U << 10) - 1;  // in older projects

// In the timeline, a photo may be pulled over the one before it, into which it fades. Its slide still has a key when
// the photo began. Own lengths are noted from there.
double GetTimeBeforeKey(const MVObject& photo) {
    const auto keys = photo.GetTransform().GetPosition().Keys();
    return keys.size() == 1 ? std::max(keys[0].time - static_cast<double>(photo.inPoint), 0.0) : 0;
}

uint32_t GetOwnNote(const MVObject& photo) {
    const uint32_t note = GetNote(photo.GetTransform().GetAnchor().userData);
    return note & kPhotoMark ? note : 0;  // a small picture has waited for a fade
}

uint32_t GetLengthMark(const MVObject& photo, double length) {
    constexpr double kUnit = 50;  // in milliseconds; pages are rounded
    return static_cast<uint32_t>(RoundToInteger((length - GetTimeBeforeKey(photo)) / kUnit)) % kAnyLength;
}

// Of a photo whose page has that length; 0 if none is noted, since that is its own one
double GetOwnLength(const MVObject& photo, double length) {
    const uint32_t note = GetOwnNote(photo), mark = note >> kLengthShift & kAnyLength;
    const auto isAsNoted = [&](double noted) {
        const uint32_t difference = (mark + kAnyLength - GetLengthMark(photo, noted) + 1) % kAnyLength;
        return note > 0 && (mark == kAnyLength || difference <= 2);
    };
    const double own = (note & ~(kPhotoMark | kMayOverlap)) + GetTimeBeforeKey(photo);
    if (isAsNoted(length)) return own;
    // The next photo may have been pulled over its end since then, into which it fades, and the words may have gone.
    const MVTimeSpan span = GetTimeSpan(photo);
    const double fade = IsPicture(photo) ? span.GetLength() - length : 0, rest = std::max(own - fade, own / 2);
    const auto needTime = [&](const MVObject& words) {
        return words.flags & kIsWords && GetSharedTime(GetTimeSpan(words), {span.start + rest, span.end}) > 0;
    };
    const auto& composition = static_cast<const MVSourceComposition&>(*photo.Parent());
    const bool isPulledOver = fade > 0 && isAsNoted(length + fade);
    return isPulledOver && std::ranges::none_of(composition.Objects(), needTime) ? rest : 0;
}

// False if something appears or disappears during the last `time` of the slide that gets longer with the page: the user
// has added that to the words.
bool HasOnlyWordsThen(const MVSourceComposition& composition, const MVSlideArrangement& show, const MVNewPage& page,
                      double time) {
    const MVPage& source = show.pages[page.source];
    const double end = show.slides[source.slides.first + page.main].end, start = end - time;
    const auto comesOrGoesThen = [&](const MVObject& object) {
        const MVTimeSpan span = GetTimeSpan(object);
        if (IsNeverSeen(object) || object.Serial() == source.photo || !show.FindHome(object).Has(page.source))
            return false;
        return (span.start > start - 1 && span.start < end - 1) ||
               (span.end > start + 1 && span.end < end - show.tolerance);
    };
    return std::ranges::none_of(composition.Objects(), comesOrGoesThen);
}

// Takes the time from the page in which nothing but the last picture of its clip was seen.
void EndWithClip(const MVSourceComposition& composition, const MVObject& clip, MVSlideArrangement& show,
                 MVNewPage& page) {
    const double length = page.GetLength();
    const double played =
        GetTimeSpan(clip).start + static_cast<double>(clip.GetPlayedDuration()) - show.pages[page.source].start;
    const double typed = &page == &show.row.back() ? GetOwnLength(clip, length) : 0;  // only the last one stands still
    const double own = std::max(played, typed);
    double& still = page.lengths[page.main];
    if (clip.stillFrom == 0 || still <= length - own) return;
    // A length that was typed for the last slide may cut its words off.
    const bool cutsOff = &page == &show.row.back() && std::ranges::any_of(composition.Objects(), [&](const auto& each) {
        return each.flags & kIsWords && each.GetStart() < show.end && GetTimeSpan(each).end > show.end + 1;
    });
    if (cutsOff || !HasOnlyWordsThen(composition, show, page, length - own)) return;
    page.ownLength = own;
    if (show.isCopiedPage) return;
    still -= length - own;
    if (show.empty > 0) show.empty += length - own;  // a song goes on then
}

}  // namespace

const MVObject* FindClip(const MVSourceComposition& composition, const MVPage& page) {
    const MVObject* const photo = composition.FindObject(page.photo);
    return photo && photo->Type() == MVNodeType::VideoObject ? photo : nullptr;
}

const MVObject* FindKeeper(const MVSourceComposition& composition, const MVSlideArrangement& show, size_t page) {
    const MVPage& own = show.pages[page];
    if (show.GetPagesLike(page).Count() > 1) return nullptr;
    if (own.photo) return composition.FindObject(own.photo);
    for (const MVObject& object : composition.Objects()) {
        const bool beginsPage = std::abs(GetTimeSpan(object).start - own.start) < 1 && !IsNeverSeen(object);
        if (beginsPage && show.FindHome(object) == MVSlideRange{page, page + 1}) return &object;
    }
    return nullptr;
}

void ReturnOwnLengths(const MVSourceComposition& composition, MVSlideArrangement& show) {
    for (MVNewPage& page : show.row) {
        if (!show.KeepsLength(page)) continue;
        if (const MVObject* const clip = FindClip(composition, show.pages[page.source])) {
            EndWithClip(composition, *clip, show, page);
            continue;
        }
        const MVObject* const photo = FindKeeper(composition, show, page.source);
        const double length = show.pages[page.source].GetLength(), own = photo ? GetOwnLength(*photo, length) : 0;
        if (own == 0) continue;
        page.mayOverlap = GetOwnNote(*photo) & kMayOverlap;
        if (std::abs(own - length) < 2) continue;
        const double rest = page.lengths[page.main] + own - length;
        if (own < length && (rest < 1 || !HasOnlyWordsThen(composition, show, page, length - own))) continue;
        page.ownLength = own;
        if (!show.isCopiedPage) page.lengths[page.main] = rest;
    }
}

bool LastsForWords(const MVSourceComposition& composition, const MVSlideArrangement& show, size_t page) {
    const MVObject* const photo = FindKeeper(composition, show, page);
    const double length = show.pages[page].GetLength(), own = photo ? GetOwnLength(*photo, length) : 0;
    return own > 0 && own < length - 1;
}

void RememberOwnLength(MVObject& photo, const MVNewPage& page) {
    const double length = page.GetLength();
    const double own = page.ownLength > 0 ? page.ownLength : length;
    // A clip stands still for that time if the user has typed it. There is no room for the length of a long one.
    const auto played = static_cast<double>(photo.GetPlayedDuration());
    const bool isFilm = photo.Type() == MVNodeType::VideoObject;
    const bool isOther = isFilm ? own > played + 1 : page.mayOverlap || !IsSame(length, own);
    const bool isNoted = own < kMayOverlap && isOther;
    // What begins a page without a photo may have another note there.
    if (!IsPicture(photo) && GetNote(photo.GetTransform().GetAnchor().userData) > 0) return;
    const auto note = static_cast<uint32_t>(std::max(own - GetTimeBeforeKey(photo), 1.0));
    const uint32_t mark =
        1U << 31 | GetLengthMark(photo, page.GetLength()) << kLengthShift | (page.mayOverlap ? kMayOverlap : 0);
    SetNote(photo.GetTransform().GetAnchor().userData, isNoted ? note | mark : 0);
}

bool HasOwnLength(const MVObject& photo) { return GetOwnNote(photo) > 0; }
