#include "editor/slides/slide_music.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "editor/slides/slide_own_lengths.h"
#include "editor/slides/slide_pictures.h"
#include "editor/slides/slide_songs.h"

namespace {

// In milliseconds
constexpr int64_t kLongestPause = 1000;  // between two songs
constexpr double kLongestNoise = 2000;   // music is longer
constexpr double kBesideSlide = 1000;    // between the start of a slide and its words, if these were cut from others

const std::string& GetPath(const MVObject& sound) { return static_cast<MVAudioSource*>(sound.GetSource())->path; }

bool IsCutOff(const MVObject& sound) { return sound.duration < GetLongestDuration(sound); }

// It belongs to its slide, also while that is hidden behind the end of the show.
bool IsNoise(const MVObject& sound) { return static_cast<double>(sound.GetFullDuration()) <= kLongestNoise; }

bool IsVoice(const MVObject& sound) { return !IsStereo(sound) && IsShort(sound); }

// Finds out which sounds belong together.
struct Sounds {
    Sounds(const MVSourceComposition& composition, const MVSlideArrangement& show);
    bool AreWords(const MVObject& sound) const;
    bool AreOnePiece(const MVObject& last, const MVObject& next) const;
    bool IsPasted(const MVObject& sound) const;  // with a photo; songs return to the whole show

    std::vector<MVObject*> all;  // by their starts

private:
    bool RemembersSong(const MVObject& sound) const;  // false for a sentence that was cut from it
    bool IsSong(const MVObject& sound) const;
    bool IsRestOfSong(const MVObject& sound) const;                        // that was cut: it may be as short as words
    void FindSoundtrack();                                                 // see soundtrack_
    std::vector<const MVObject*> ListSoundtrack(double start) const;       // empty if there is none from then on
    bool AreCutForFilm(const MVObject& last, const MVObject& next) const;  // which is heard alone between them
    bool IsCutFromSpeech(const MVObject& sound) const;
    bool IsAboutOneFilm(const MVObject& sound) const;  // though that was cut into several parts
    bool HasNextSong(const MVObject& last) const;      // without a pause
    // True for parts of a recording that was cut in the middle of a slide. One that begins with a slide belongs to
    // that.
    bool IsCutWithinSlide(const MVObject& last, const MVObject& next) const;
    // True for words that were added behind others, unless they were dragged to the start of the next page
    bool FollowsOnSlide(const MVObject& last, const MVObject& next) const;
    bool IsWithPhotoBeyondEnd(const MVObject& sound) const;

    const MVSourceComposition& composition_;
    const MVSlideArrangement& show_;
    const double end_;                         // of the show
    std::vector<const MVObject*> soundtrack_;  // parts of songs that follow each other under all of a short show
};

Sounds::Sounds(const MVSourceComposition& composition, const MVSlideArrangement& show)
    : composition_(composition), show_(show), end_(show.end - show.tolerance) {
    for (MVObject& object : composition.Objects()) {
        if (IsSound(object)) all.push_back(&object);
    }
    std::ranges::stable_sort(all, {}, &MVObject::GetStart);
    FindSoundtrack();
}

// Drawn slides before the photos may have music of their own.
void Sounds::FindSoundtrack() {
    if (show_.pages.empty()) return;
    soundtrack_ = ListSoundtrack(show_.pages[show_.FindFirstPhoto()].start);
    if (soundtrack_.empty()) soundtrack_ = ListSoundtrack(show_.pages[0].start);
}

std::vector<const MVObject*> Sounds::ListSoundtrack(double start) const {
    std::vector<const MVObject*> songs;
    double end = start;
    bool isOverPhotos = false;  // else each photo has music of its own
    for (const MVObject* const sound : all) {
        const MVTimeSpan span = GetTimeSpan(*sound);
        if (!IsStereo(*sound) || IsShort(*sound) || std::abs(span.start - end) > show_.tolerance) continue;
        songs.push_back(sound);
        isOverPhotos |= show_.FindHome(span).Count() > 1 ||
                        std::abs(span.start - show_.pages[show_.FindFirstPage(span)].start) > kBesideSlide;
        end = span.end;
    }
    return end < end_ || !isOverPhotos ? std::vector<const MVObject*>() : songs;
}

bool Sounds::IsPasted(const MVObject& sound) const {
    const MVTimeSpan span = GetTimeSpan(sound);
    return span.start >= show_.end && show_.FindHome(span).Count() > 0;
}

bool Sounds::AreWords(const MVObject& sound) const {
    if (show_.pages.empty() || RemembersSong(sound)) return false;
    if (sound.flags & kIsWords || IsNoise(sound)) return true;
    if (IsRestOfSong(sound) || std::ranges::count(soundtrack_, &sound) > 0) return false;
    if (IsCutFromSpeech(sound) || (IsVoice(sound) && IsAboutOneFilm(sound))) return true;
    // With a song, the first photo may have got as long as that.
    const MVTimeSpan span = GetTimeSpan(sound);
    const bool isSong = span.GetLength() >= kUsualSong && show_.FindFirstPage(span) == 0;
    return !isSong && AreWordsByTime(span, show_, IsCutOff(sound), IsVoice(sound));
}

// What was long when it was added may be a recording that was then cut into sentences. If the end of the show has cut
// it off, it is still whole.
bool Sounds::RemembersSong(const MVObject& sound) const {
    const MVTimeSpan span = GetTimeSpan(sound);
    const bool isSentence = !IsStereo(sound) && span.GetLength() <= kLongestSpeech;
    return sound.flags & kIsSong && !(isSentence && (sound.inPoint > 0 || span.end < end_));
}

bool Sounds::IsRestOfSong(const MVObject& sound) const {
    return IsStereo(sound) && std::ranges::any_of(all, [&](const MVObject* other) {
               const bool isLong = static_cast<double>(other->duration) > kLongestSpeech;
               return other != &sound && GetPath(*other) == GetPath(sound) &&
                      (isLong || AreCutForFilm(sound, *other) || AreCutForFilm(*other, sound));
           });
}

bool Sounds::AreCutForFilm(const MVObject& last, const MVObject& next) const {
    const double start = GetTimeSpan(last).end, end = GetTimeSpan(next).start;
    const std::optional<size_t> film = FindFilm(composition_, show_, start, &MVTimeSpan::start);
    return !IsShort(last) && film && FindFilm(composition_, show_, end, &MVTimeSpan::end) >= film;
}

// A sentence may be heard over several photos. But over drawn slides, what was cut from a narration goes on below
// these, unless another part of it goes along with its own.
bool Sounds::IsCutFromSpeech(const MVObject& sound) const {
    const bool isSentence = !IsStereo(sound) && GetTimeSpan(sound).GetLength() <= kLongestSpeech;
    return isSentence && std::ranges::any_of(all, [&](const MVObject* other) {
               const bool areParts = AreOfOneRecording(*other, sound);
               return areParts && (show_.IsSlideShow() || AreWordsByTime(GetTimeSpan(*other), show_, IsCutOff(*other)));
           });
}

bool Sounds::IsAboutOneFilm(const MVObject& sound) const {
    const std::span<const MVPage> pages = show_.GetPages(show_.FindHome(GetTimeSpan(sound)));
    const MVObject* const first = pages.empty() ? nullptr : composition_.FindObject(pages[0].photo);
    return first && IsPlayed(*first) && std::ranges::all_of(pages, [&](const MVPage& page) {
               const MVObject* const film = composition_.FindObject(page.photo);
               return film && ShowSameFile(*first, *film);
           });
}

bool Sounds::HasNextSong(const MVObject& last) const {
    return std::ranges::any_of(
        all, [&](const MVObject* next) { return next->GetStart() == last.GetEnd() && !AreWords(*next); });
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
    if (sound.flags & kIsWords || IsNoise(sound) || IsWithPhotoBeyondEnd(sound)) return false;
    const bool isMostlyUnheard = 2 * (end_ - span.start) < span.GetLength();
    const bool isCutByEnd =
        IsCutOff(sound) && (IsStereo(sound) || sound.inPoint == 0);  // and not a part of a recording
    return (span.end > end_ && (isMostlyUnheard || isCutByEnd)) || !AreWords(sound);
}

// It may have waited for other words.
double GetStartWithoutWait(const MVObject& words) {
    return GetTimeSpan(words).start - GetNote(words.GetTransform().GetScale().userData);
}

bool Sounds::IsCutWithinSlide(const MVObject& last, const MVObject& next) const {
    const bool isRest = GetPath(next) == GetPath(last) && next.inPoint >= last.inPoint + last.duration;
    const double start = GetStartWithoutWait(next);    // it may also have waited until the photo had faded in
    const auto beginsThen = [&](const MVPage& page) {  // users cut by ear
        return start > page.start - kBesideSlide && start < std::max(page.start, page.seen) + kBesideSlide;
    };
    return isRest && std::ranges::none_of(show_.pages, beginsThen);
}

bool Sounds::FollowsOnSlide(const MVObject& last, const MVObject& next) const {
    const double start = GetStartWithoutWait(next);
    const auto beginsThen = [&](const MVPage& page) { return std::abs(start - page.start) < show_.tolerance; };
    const bool beginsPage = std::ranges::any_of(show_.pages | std::views::drop(1), beginsThen);
    // A page that lasts for its words ends with the last of them. Others may by chance be as long as the first ones.
    const bool hasWaited = start < GetTimeSpan(next).start;
    const auto isOther = [&] {
        return hasWaited || LastsForWords(composition_, show_, show_.FindFirstPage(GetTimeSpan(last)));
    };
    return next.flags & kFollowsWords && !(beginsPage && isOther());
}

bool Sounds::AreOnePiece(const MVObject& last, const MVObject& next) const {
    if (next.flags & kIsWords) {
        // Bars that were dragged lie on frames, and may reach over the next one.
        const MVTimeSpan before = GetTimeSpan(last);
        const double start = GetTimeSpan(next).start, middle = (before.start + before.end) / 2;
        const bool isNext = last.flags & kIsWords && start > middle && start < before.end + show_.tolerance;
        return isNext && (FollowsOnSlide(last, next) || IsCutWithinSlide(last, next));
    }
    if (IsPasted(next)) return false;
    const bool isCut =  // perhaps with something left out
        next.GetStart() == last.GetEnd() && next.inPoint >= last.inPoint + last.duration &&
        GetPath(next) == GetPath(last);
    if (isCut) {  // it may also be what is told about several photos, without one of its sentences
        const MVSlideRange home = show_.FindHome({GetTimeSpan(last).start, GetTimeSpan(next).end});
        return IsSong(next) || IsSong(last) || (home.Count() > 2 && IsCutWithinSlide(last, next));
    }
    if (!show_.IsSlideShow() && IsVoice(last) && IsVoice(next)) return false;  // each fits what is drawn there
    // What begins earlier is heard together with a song that lasts until the end of the show, or until the next one.
    const bool isCutByEnd = std::abs(GetTimeSpan(last).end - show_.end) < show_.tolerance && IsCutOff(last);
    if (next.GetStart() < last.GetEnd() && (isCutByEnd || HasNextSong(last))) return false;
    const bool isThen = next.GetStart() > last.GetStart() + last.duration / 2 &&
                        next.GetStart() <= last.GetEnd() + kLongestPause &&
                        static_cast<double>(next.GetEnd()) > std::min(static_cast<double>(last.GetEnd()), end_);
    // Little may be heard of the last song, but its file isn't as short as words.
    const double start = GetTimeSpan(next).start;
    const MVTimeSpan whole{start, start + static_cast<double>(GetLongestDuration(next))};
    // What is told near the end of a song doesn't follow that, unless the song was cut off for it.
    const bool isCutFor = next.GetStart() == last.GetEnd() && IsCutOff(last);
    const bool isTold = IsVoice(next) && !RemembersSong(next) && IsStereo(last) && !isCutFor;
    if (isTold || BeginsChapter(last, next, show_)) return false;
    const bool isSpeech = IsStereo(last) && IsCutFromSpeech(next);  // else both may be music with a single channel
    const bool isCutSong =
        next.GetStart() == last.GetEnd() && !show_.pages.empty() && !isSpeech && !AreWordsByTime(whole, show_);
    return isThen && (isCutSong || IsSong(next)) && IsSong(last);
}

// The last of those that had ended when `next` began. A sound of no length doesn't come before itself.
const MVMusic* FindLastBefore(const MVMusic& next, const std::vector<MVMusic>& all, const auto& isOne) {
    const MVMusic* last = nullptr;
    for (const MVMusic& other : all) {
        const bool isBefore = other.GetStart() < next.GetStart() && other.GetEnd() <= next.GetStart() && isOne(other);
        if (isBefore && (!last || other.GetEnd() > last->GetEnd())) last = &other;
    }
    return last;
}

}  // namespace

bool IsStereo(const MVObject& sound) { return static_cast<MVAudioSource*>(sound.GetSource())->channels > 1; }
bool IsShort(const MVObject& sound) { return static_cast<double>(GetLongestDuration(sound)) <= kLongestSpeech; }
bool IsTold(const MVObject& sound) {
    return !IsStereo(sound) && static_cast<double>(GetLongestDuration(sound)) < kUsualSong;
}
bool IsTale(const MVObject& sound) { return IsTold(sound) && !IsShort(sound); }

bool AreOfOneRecording(const MVObject& sound, const MVObject& other) {
    return GetPath(sound) == GetPath(other) && sound.inPoint != other.inPoint;
}

// Words may last longer than their photo, but not through the next one.
bool AreWordsByTime(const MVTimeSpan& sound, const MVSlideArrangement& show, bool isCutOff, bool isVoice) {
    const std::vector<MVPage>& pages = show.pages;
    const MVSlideRange home = show.GetPagesLike(show.FindFirstPage(sound));
    const MVTimeSpan photo = show.GetTime(home);
    // Music is cut off where the photos end, though others may have made the show longer since then. Words for its only
    // photo may last somewhat longer.
    const bool isMusic = isCutOff || sound.GetLength() > 1.5 * (photo.end - sound.start);
    const size_t count = show.CountPages();
    const bool beginsWithShow = count > 0 && sound.start < pages[0].start + show.tolerance;
    const double end = beginsWithShow ? pages[count - 1].end : show.end;
    const bool isOnOnlyPhoto = home.first == 0 && home.last >= count;
    if (home.first == 0 && sound.end > end - show.tolerance) return !isMusic || (isVoice && isOnOnlyPhoto);
    if (home.last >= count || IsMostlyWithin(sound, photo)) return true;
    if (isVoice) return true;  // it may be about several photos
    // With only two photos, what begins with the show may be music.
    const size_t next = show.GetPagesLike(home.last).last;
    return (home.first > 0 || next < count) && sound.end < pages[next - 1].end - show.tolerance;
}

std::vector<MVMusic> ListMusic(const MVSourceComposition& composition, const MVSlideArrangement& show) {
    const Sounds sounds(composition, show);
    std::vector<MVMusic> music;
    for (MVObject* const sound : sounds.all) {
        const auto isBefore = [&](const MVMusic& each) { return sounds.AreOnePiece(*each.sounds.back(), *sound); };
        // Several may end then: it follows the one that has begun last.
        const auto last = std::find_if(music.rbegin(), music.rend(), isBefore);
        last != music.rend() ? last->sounds.push_back(sound) : music.push_back({{sound}});
    }
    for (MVMusic& each : music) {
        const MVObject& first = *each.sounds[0];
        const bool isAlone = each.sounds.size() == 1 || each.sounds[1]->flags & kIsWords;
        const auto isBefore = [&](const MVObject* other) { return BeginsChapter(*other, first, show); };
        each.isWords =
            isAlone && (sounds.IsPasted(first) || sounds.AreWords(first)) && std::ranges::none_of(sounds.all, isBefore);
    }
    return music;
}

size_t FindFirstPage(const MVMusic& music, const MVSlideArrangement& show) {
    const size_t page = show.FindFirstPage(music.isWords ? GetTimeSpan(*music.sounds[0]) : music.GetSpan());
    // Words that have waited stay on the page where they begin, though more of them may be heard on the next one.
    const bool haveWaited = music.isWords && GetNote(music.sounds[0]->GetTransform().GetScale().userData) > 0;
    return haveWaited && page > 0 && music.GetStart() < show.pages[page].start - show.tolerance ? page - 1 : page;
}

bool AreSongs(const MVMusic& music) {
    const MVObject& last = *music.sounds.back();
    return !music.isWords && IsStereo(last) && (!IsShort(last) || music.GetSpan().GetLength() > kLongestSpeech);
}

bool BeginsChapter(const MVObject& last, const MVObject& next, const MVSlideArrangement& show) {
    const double start = GetTimeSpan(next).start;
    const bool isCutThen = std::abs(GetTimeSpan(last).end - start) < show.tolerance && IsCutOff(last) &&
                           GetPath(last) != GetPath(next) && IsStereo(last) && IsStereo(next);
    const auto beginsThen = [=](const MVPage& page) { return std::abs(page.start - start) < 1; };
    return isCutThen &&
           std::ranges::any_of(show.pages | std::views::take(show.CountPages()) | std::views::drop(1), beginsThen);
}

const MVMusic* FindSongBefore(const MVMusic& song, const std::vector<MVMusic>& all) {
    return AreSongs(song) ? FindLastBefore(song, all, AreSongs) : nullptr;
}

const MVMusic* FindWordsBefore(const MVMusic& words, const std::vector<MVMusic>& all, double earliest) {
    const auto areWords = [=](const MVMusic& other) { return other.isWords && other.GetStart() > earliest - 1; };
    return words.isWords ? FindLastBefore(words, all, areWords) : nullptr;
}
