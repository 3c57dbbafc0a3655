#include "editor/slides/slide_songs.h"

#include <algorithm>
#include <cmath>

#include "editor/slides/slide_flags.h"
#include "editor/slides/slide_volume.h"
#include "model/time_math.h"

namespace {

// Where a new song can be heard: after earlier ones, or where one was deleted between them, unless hardly any of it has
// room there, and more behind the last one. If hardly any time is left, it begins with the show, and ends where the
// first song was put behind some slides. But while there is a single slide, others will follow, and it waits for them
// behind the end.
MVTimeSpan FindSilence(const MVSourceComposition& composition, const MVSlideArrangement& show, const MVObject& song,
                       double length, double from) {
    constexpr double kShortestSong = 1000;  // in milliseconds; as much of it must be heard
    constexpr double kShortestGap = 20'000;
    constexpr double kShortestChapter = 5000;  // before the first song
    bool waits = false;
    MVTimeSpan silence{from, HUGE_VAL};
    double firstStart = HUGE_VAL;
    const std::vector<MVMusic> all = ListMusic(composition, show);
    double rest = show.end;  // the silence behind the last one
    for (const MVMusic& music : all) {
        if (!music.isWords) rest = std::min(rest, show.end - music.GetEnd());
    }
    for (const MVMusic& music : all) {
        // Without slides, or with a single one, only their lengths tell words, which follow words, from songs.
        const bool areOther = show.pages.size() < 2 ? IsShort(*music.sounds[0]) != IsShort(song)
                                                    : IsTale(*music.sounds[0]) != IsTale(song);
        if (music.isWords || areOther) continue;
        firstStart = std::min(firstStart, music.GetStart());
        const double gap = music.GetStart() - silence.start;
        const bool isTooShort = silence.start > 0 && gap < rest && 4 * gap < length;
        if (gap >= kShortestGap && !isTooShort) {
            silence.end = music.GetStart();
            break;
        }
        const MVObject& last = *music.sounds.back();  // its file may have been replaced by a shorter one
        const int64_t whole = last.GetFullDuration() - last.inPoint;
        const bool isCutByEnd = music.GetEnd() > show.end - show.tolerance && whole > kLongestSpeech;
        waits |= show.pages.size() < 2 && isCutByEnd;
        const int64_t heard = waits ? whole : std::min(last.duration, whole);
        silence.start = std::max(silence.start, static_cast<double>(last.GetStart() + heard));
        const std::optional<size_t> film = FindFilm(composition, show, silence.start, &MVTimeSpan::start);
        const double filmEnd = film ? show.pages[show.GetPagesLike(*film).last - 1].end : 0;
        if (filmEnd < show.end - show.tolerance) silence.start = std::max(silence.start, filmEnd);
    }
    const bool isFull =
        !waits && from == 0 && silence.start + kShortestSong > static_cast<double>(composition.duration);
    return isFull ? MVTimeSpan{0, firstStart < kShortestChapter ? HUGE_VAL : firstStart} : silence;
}

// True if the song is only heard while it fades out at the end of the show.
bool BeginsWithFadeOut(const MVObject& song, double end) {
    const MVSongVolume::Keys fade = MVSongVolume(song.GetVolume()).fade;
    return !fade.empty() && GetTimeSpan(song).start > end - (fade.back().time - fade[0].time);
}

}  // namespace

void PlaceSongs(const MVSourceComposition& composition, const std::vector<MVObject*>& songs) {
    const MVSlideArrangement show = KeepSlides(composition);
    MVTimeSpan silence;
    for (MVObject* const song : songs) {
        const auto length = static_cast<double>(song->duration);
        if (silence.end < HUGE_VAL) silence = FindSilence(composition, show, *songs[0], length, silence.start);
        // Short ones may be words that the user will bring to their slides.
        if (song->duration > kLongestSpeech) song->flags |= kIsSong;
        const bool isLast = song == songs.back() && silence.start < show.end;
        const double end = isLast ? show.end : silence.start + length;
        SetTimeSpan(*song, RoundToInteger(silence.start), RoundToInteger(std::min(end, silence.end)));
        silence.start = GetTimeSpan(*song).end;
    }
}

void FillPlaceOfSong(const MVSourceComposition& composition, const MVSlideArrangement& show,
                     const std::vector<MVObject*>& songs, const std::function<bool(const MVObject*)>& isDeleted) {
    const auto isLeft = [&](const MVObject* song) { return !isDeleted(song) && !IsShort(*song); };
    const auto gone = std::ranges::find_if(songs, isDeleted), next = std::find_if(gone, songs.end(), isLeft);
    if (next == songs.end()) return;
    const int64_t way = (*next)->GetStart() - (*gone)->GetStart();
    // What follows a song for most of the show was added to replace it. Others stay with their slides.
    const bool isInstead = gone == songs.begin() && 3 * static_cast<double>(way) > 2 * show.end;
    if (way <= 0 || !(isInstead || GetTimeSpan(**next).start >= show.end)) return;
    MVObject& last = **std::find_if_not(songs.rbegin(), songs.rend(), isDeleted);
    const bool lastedUntilEnd = GetTimeSpan(last).end > show.end - show.tolerance;
    for (auto song = next; song != songs.end(); ++song) (*song)->origin -= way;
    const MVTimeSpan span = GetTimeSpan(last);
    if (!lastedUntilEnd || span.end >= show.end) return;
    SetTimeSpan(last, last.GetStart(), RoundToInteger(show.end));
    KeepFadeOut(composition, last, span, show.end);
}

std::optional<size_t> FindFilm(const MVSourceComposition& composition, const MVSlideArrangement& show, double time,
                               double MVTimeSpan::*edge) {
    for (size_t i = 0; i < show.pages.size(); ++i) {
        if (std::abs(show.pages[i].*edge - time) >= show.tolerance) continue;
        const MVObject* const photo = composition.FindObject(show.pages[i].photo);
        if (photo && photo->Type() == MVNodeType::VideoObject) return i;
    }
    return {};
}

void CutVoicesOfFilms(const MVSourceComposition& composition, const MVSlideArrangement& show) {
    constexpr double kLongestRest = 500;  // in milliseconds; one recording may have been stopped earlier
    struct Track {
        MVObject* voice;
        const MVObject* film;
        size_t page;
        double rest;  // of the page, behind the voice
    };
    std::vector<Track> tracks;
    for (MVObject& sound : composition.Objects()) {
        const MVTimeSpan span = GetTimeSpan(sound);
        if (!IsSound(sound) || IsStereo(sound)) continue;
        const size_t page = show.FindFirstPage(span);
        const MVObject* const film = composition.FindObject(show.pages[page].photo);
        const double rest = show.pages[page].end - span.end;
        const bool areTogether =
            std::abs(span.start - show.pages[page].start) < show.tolerance && std::abs(rest) < kLongestRest;
        if (areTogether && film && film->Type() == MVNodeType::VideoObject && film->speed == sound.speed)
            tracks.push_back({&sound, film, page, rest});
    }
    for (const Track& track : tracks) {
        const auto isOther = [&](const Track& other) {
            return AreOfOneRecording(*track.voice, *other.voice) && ShowSameFile(*track.film, *other.film);
        };
        const auto fits = [&](const Track& other) {
            const int64_t way = track.voice->inPoint - track.film->inPoint;
            return !isOther(other) ||
                   std::abs(static_cast<double>(way - other.voice->inPoint + other.film->inPoint)) < show.tolerance;
        };
        // Parts of another recording may be as far from each other as those of the film. But then it is shorter, or
        // some of them aren't.
        const bool isOneTake = 2 * track.voice->GetSourceDuration() > track.film->GetSourceDuration() &&
                               std::ranges::any_of(tracks, isOther) && std::ranges::all_of(tracks, fits);
        const auto page = std::ranges::find(show.row, track.page, &MVNewPage::source);
        if (page == show.row.end() || page->pace != 1 || show.KeepsLength(*page)) continue;
        const int64_t start = track.voice->GetStart();
        if (isOneTake) SetTimeSpan(*track.voice, start, start + RoundToInteger(page->GetLength() - track.rest));
    }
}

MVClosingFade::MVClosingFade(const MVSourceComposition& composition, const std::vector<MVMusic>& all) {
    for (const MVMusic& music : all) {
        if (music.isWords) continue;
        for (const MVObject* const song : music.sounds) songs_.push_back(song->Serial());
    }
    MVObject* const last = FindLastSong(composition);
    if (!last) return;
    last_ = last->Serial();
    beganWithFade_ = BeginsWithFadeOut(*last, static_cast<double>(composition.duration));
}

MVObject* MVClosingFade::FindLastSong(const MVSourceComposition& composition) const {
    constexpr double kAtEnd = 1000;  // in milliseconds
    const auto end = static_cast<double>(composition.duration);
    MVObject* last = nullptr;
    for (const MVSerial serial : songs_) {
        MVObject* const song = composition.FindObject(serial);
        if (!song || GetTimeSpan(*song).start > end - 1 || GetTimeSpan(*song).end < end - kAtEnd) continue;
        if (last && GetSharedTime(GetTimeSpan(*last), GetTimeSpan(*song)) > 1) return nullptr;
        if (!last || song->GetStart() > last->GetStart()) last = song;
    }
    return last;
}

void MVClosingFade::Follow(const MVSourceComposition& composition) const {
    MVObject *const before = composition.FindObject(last_), *const last = FindLastSong(composition);
    const auto end = static_cast<double>(composition.duration);
    if (!before || !last) return;
    if (last != before) return PassFadeOut(*before, *last, end);
    if (!beganWithFade_ || BeginsWithFadeOut(*last, end)) return;
    for (const MVSerial serial : songs_) {  // the one that had faded out with it is loud until its own end again
        MVObject* const song = composition.FindObject(serial);
        if (!song || song->GetEnd() != last->GetStart()) continue;
        MVSongVolume volume(song->GetVolume());
        volume.fade.clear();
        volume.Set(song->GetVolume());
    }
}
