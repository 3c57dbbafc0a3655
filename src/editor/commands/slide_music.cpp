#include "editor/commands/slide_music.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "model/source_object.h"

namespace {

constexpr int64_t kLongestPause = 1000;  // in milliseconds, between two songs

const std::string& GetPath(const MVObject& sound) { return static_cast<MVAudioSource*>(sound.GetSource())->path; }

// Finds out which sounds belong together.
struct Sounds {
    Sounds(const MVSourceComposition& composition, const MVSlideArrangement& show);
    bool AreOnePiece(const MVObject& last, const MVObject& next) const;
    bool IsPasted(const MVObject& sound) const;  // with a photo; songs return to the whole show

    std::vector<MVObject*> all;  // by their starts

private:
    bool IsSong(const MVObject& sound) const;
    bool HasNextSong(const MVObject& last) const;  // without a pause
    bool IsWithPhotoBeyondEnd(const MVObject& sound) const;

    const MVSourceComposition& composition_;
    const MVSlideArrangement& show_;
    const double end_;  // of the show
};

Sounds::Sounds(const MVSourceComposition& composition, const MVSlideArrangement& show)
    : composition_(composition), show_(show), end_(show.end - show.tolerance) {
    for (MVObject& object : composition.Objects()) {
        if (IsSound(object)) all.push_back(&object);
    }
    std::ranges::stable_sort(all, {}, &MVObject::GetStart);
}

bool Sounds::IsPasted(const MVObject& sound) const {
    const MVTimeSpan span = GetTimeSpan(sound);
    return span.start >= show_.end && show_.FindHome(span).Count() > 0;
}

bool Sounds::HasNextSong(const MVObject& last) const {
    return std::ranges::any_of(all, [&](const MVObject* next) {
        return next->GetStart() == last.GetEnd() && (show_.pages.empty() || !AreWords(GetTimeSpan(*next), show_));
    });
}

// If the show was made shorter, the words of the last photos are beyond its end, together with these. Songs that were
// cut off would be longer.
bool Sounds::IsWithPhotoBeyondEnd(const MVObject& sound) const {
    const double start = GetTimeSpan(sound).start;
    const MVTimeSpan whole{start, start + static_cast<double>(GetLongestDuration(sound))};
    return start >= show_.end && std::ranges::any_of(composition_.Objects(), [&](const MVObject& object) {
               return IsLargePicture(composition_, object) && IsMostlyWithin(whole, GetTimeSpan(object));
           });
}

// Words for the last photo may also go on after the end of the show, but most of them is heard before it.
bool Sounds::IsSong(const MVObject& sound) const {
    const MVTimeSpan span = GetTimeSpan(sound);
    if (IsWithPhotoBeyondEnd(sound)) return false;
    const bool isMostlyUnheard = 2 * (end_ - span.start) < span.GetLength();
    const bool isCutOff = sound.duration < GetLongestDuration(sound);
    return show_.pages.empty() || (span.end > end_ && (isMostlyUnheard || isCutOff)) || !AreWords(span, show_);
}

bool Sounds::AreOnePiece(const MVObject& last, const MVObject& next) const {
    if (IsPasted(next)) return false;
    const bool isCut = next.origin == last.origin && next.GetStart() >= last.GetEnd() && GetPath(next) == GetPath(last);
    if (isCut) return IsSong(next) || IsSong(last);
    // What begins earlier is heard together with a song that lasts until the end of the show, or until the next one.
    const bool isCutByEnd =
        std::abs(GetTimeSpan(last).end - show_.end) < show_.tolerance && last.duration < GetLongestDuration(last);
    if (next.GetStart() < last.GetEnd() && (isCutByEnd || HasNextSong(last))) return false;
    const bool isThen = next.GetStart() > last.GetStart() + last.duration / 2 &&
                        next.GetStart() <= last.GetEnd() + kLongestPause &&
                        static_cast<double>(next.GetEnd()) > std::min(static_cast<double>(last.GetEnd()), end_);
    // Little may be heard of the last song, but its file isn't as short as words.
    const double start = GetTimeSpan(next).start;
    const MVTimeSpan whole{start, start + static_cast<double>(GetLongestDuration(next))};
    const bool isCutSong = next.GetStart() == last.GetEnd() && !show_.pages.empty() && !AreWords(whole, show_);
    return isThen && (isCutSong || IsSong(next)) && IsSong(last);
}

}  // namespace

// Words may last longer than their photo, but not through the next one.
bool AreWords(const MVTimeSpan& sound, const MVSlideArrangement& show) {
    const std::vector<MVPage>& pages = show.pages;
    const MVSlideRange home = show.GetPagesLike(show.FindFirstPage(sound));
    const MVTimeSpan photo{pages[home.first].start, pages[home.last - 1].end};
    // Music ends with the show. Words for its only photo may last somewhat longer.
    const bool isMusic = sound.end < show.end + show.tolerance || sound.GetLength() > 1.5 * (photo.end - sound.start);
    if (home.first == 0 && sound.end > show.end - show.tolerance) return !isMusic;
    const size_t count = show.CountPages();
    if (home.last >= count || IsMostlyWithin(sound, photo)) return true;
    const size_t next = show.GetPagesLike(home.last).last;
    // With only two photos, what begins with the show may be music.
    return (home.first > 0 || next < count) && sound.end < pages[next - 1].end - show.tolerance;
}

std::vector<MVMusic> ListMusic(const MVSourceComposition& composition, const MVSlideArrangement& show) {
    const Sounds sounds(composition, show);
    std::vector<MVMusic> music;
    for (MVObject* const sound : sounds.all) {
        const auto last = std::ranges::find_if(
            music, [&](const MVMusic& each) { return sounds.AreOnePiece(*each.sounds.back(), *sound); });
        last != music.end() ? last->sounds.push_back(sound) : music.push_back({{sound}});
    }
    for (MVMusic& each : music) {
        const MVObject& first = *each.sounds[0];
        const bool isAlone = each.sounds.size() == 1 && !show.pages.empty();
        each.isWords = isAlone && (sounds.IsPasted(first) || AreWords(GetTimeSpan(first), show));
    }
    return music;
}

std::vector<std::vector<MVObject*>> ListContents(const MVSourceComposition& composition,
                                                 const MVSlideArrangement& show) {
    std::vector<std::vector<MVObject*>> contents(show.pages.size());
    for (MVObject& object : composition.Objects()) {
        const MVSlideRange home = show.FindHome(object);
        if (IsNeverSeen(object) || home.Count() == 0) continue;
        const MVSlideRange pages = show.GetPagesLike(home.first);
        if (home.last <= pages.last) contents[pages.first].push_back(&object);
    }
    for (const MVMusic& music : ListMusic(composition, show)) {
        const MVSlideRange home = show.FindHome(*music.sounds[0]);
        if (music.isWords && home.Count() > 0) contents[show.GetPagesLike(home.first).first].push_back(music.sounds[0]);
    }
    return contents;
}

bool LosesPhoto(const MVSourceComposition& composition, const MVPage& page, const std::vector<MVObject*>& content,
                const std::function<bool(const MVObject* object)>& isDeleted) {
    if (const MVObject* const photo = composition.FindObject(page.photo)) return isDeleted(photo);
    const auto isLast = [&](const MVObject* object) {
        return isDeleted(object) && (page.hasLostPhoto || !IsSound(*object));
    };
    const auto isGone = [&](const MVObject* object) { return IsSound(*object) || isDeleted(object); };
    return std::ranges::any_of(content, isLast) && std::ranges::all_of(content, isGone);
}

std::vector<std::vector<MVObject*>> ListContents(const MVSourceComposition& composition, const MVSlideArrangement& show,
                                                 const std::function<bool(const MVObject* object)>& isDeleted) {
    std::vector<std::vector<MVObject*>> contents = ListContents(composition, show);
    for (MVObject& object : composition.Objects()) {  // what only it fills closes with it
        const MVSlideRange home = isDeleted(&object) && !IsNeverSeen(object) ? show.FindHome(object) : MVSlideRange();
        for (size_t i = home.first; home.Count() > 1 && i < home.last; ++i) {
            if (!show.pages[i].photo || show.pages[i].isTitle) contents[i].push_back(&object);
        }
    }
    const auto losesPhoto = [&](size_t page) {
        return LosesPhoto(composition, show.pages[page], contents[page], isDeleted);
    };
    for (MVObject& object : composition.Objects()) {
        if (IsSound(object) || isDeleted(&object)) continue;
        const MVSlideRange home = show.FindHome(object);
        std::set<size_t> pages;
        for (size_t i = home.first; i < home.last; ++i) pages.insert(show.GetPagesLike(i).first);
        if (pages.size() < 2) continue;
        const bool losesAll = !show.IsForWholeShow(object) && std::ranges::all_of(pages, losesPhoto);
        std::erase_if(pages, [&](size_t page) {
            return !losesAll && !(losesPhoto(page) && HasOwnPose(object, show.pages[page]));
        });
        const auto isBehind = [&](const MVObject* other) {
            return composition.IndexOfChild(*other) > composition.IndexOfChild(object);
        };
        for (const size_t page : pages) contents[page].insert(std::ranges::find_if(contents[page], isBehind), &object);
    }
    return contents;
}
