#include "editor/slides/slide_sound_places.h"

#include <algorithm>
#include <set>

#include "editor/slides/slide_fades.h"
#include "editor/slides/slide_songs.h"
#include "editor/slides/slide_sounds.h"

namespace {

// True for what is as short as a click: it was put to a moment of a picture, whatever is said then.
bool IsClick(const MVMusic& music) {
    constexpr double kLongest = 1000;  // in milliseconds
    return music.GetSpan().GetLength() < kLongest && !(music.sounds[0]->flags & kIsWords);
}

}  // namespace

std::vector<MVPlacement> MVSoundPlaces::Place(const MVObject& sound, const MVMusic& music) const {
    const MVTimeSpan span = GetTimeSpan(sound);
    const double musicStart = music.GetStart(), wait = GetWaitForFade(*music.sounds[0]);
    if (musicStart >= row_.GetPagesEnd() && show_.FindHome(music.GetSpan()).Count() == 0)
        return {PlaceBehindPages(sound, music)};
    const MVMusic* const songBefore = FindSongBefore(music, all_);  // the next one waits for its end
    const double earliest = songBefore ? Place(*songBefore->sounds.back(), *songBefore)[0].to.end : 0;
    const bool hasNewEnd = show_.row.back().source >= show_.CountPages();
    const bool hasNextSong = hasNewEnd && std::ranges::any_of(all_, [&](const MVMusic& other) {  // with pasted photos
                                 return other.GetStart() >= show_.end && !(other.sounds[0]->flags & kIsWords) &&
                                        show_.FindHome(other.GetSpan()).Count() > 1;
                             });
    const bool endedWithShow = span.end > show_.end - show_.tolerance && !hasNextSong;
    const bool isLast = &sound == music.sounds.back() && !music.isWords;
    const bool isCut = isLast && AreSongs(music) && !IsPlayedToItsEnd(sound);
    const std::optional<double> film = isCut ? MoveWithFilm(span.end, &MVTimeSpan::start) : std::nullopt;
    const auto isNext = [&](const MVMusic& other) { return isCut && BeginsChapter(sound, *other.sounds[0], show_); };
    const auto chapter = std::ranges::find_if(all_, isNext);
    const double length = (isLast ? FindHiddenEnd(span) : span.end) - span.start;
    std::vector<MVPlacement> places;
    for (const auto& [newStart, pages, way] : FindStarts(music)) {
        const double start = std::max(newStart, earliest) + span.start - musicStart;
        const double cut = film ? *film : chapter != all_.end() ? FindStarts(*chapter)[0].time : start + length;
        const double end = std::max(cut, start + 1);
        const bool isCutByEnd = newStart == musicStart && end > row_.GetEnd();
        const bool endsWithShow = isLast && start < row_.GetEnd() && (endedWithShow || isCutByEnd);
        const double unheardEnd = span.end > show_.end + show_.tolerance ? end : 0;
        places.push_back(
            {.to = {start, endsWithShow ? FindEndOfSong(music, unheardEnd) : end},
             .pages = pages,
             .wait = GetWaitBehindWords(pages.first, music).value_or(way == 0 ? wait : std::max(-way, 0.0))});
    }
    return places;
}

MVPlacement MVSoundPlaces::PlaceBehindPages(const MVObject& sound, const MVMusic& music) const {
    const MVTimeSpan span = GetTimeSpan(sound);
    const double start = music.GetStart(), wait = GetWaitForFade(*music.sounds[0]);
    if (music.isWords && start < show_.end) {
        const double way = show_.GetWayBehindEnd(start);
        return {.to = {span.start + way, span.end + way}, .wait = wait};
    }
    // Words stay with hidden slides, and music in the empty time behind the last page.
    if (music.isWords || start < show_.end) return {.to = row_.StayBeyondEnd(span), .wait = wait};
    // A song waits for more slides, perhaps behind a film for which the one before was cut off.
    const double way = MoveWithFilm(start, &MVTimeSpan::end).value_or(start) - start;
    const bool isHeard = &sound == music.sounds.back() && span.start + way < row_.GetEnd();
    const double end = isHeard ? FindEndOfSong(music, span.end) : FindHiddenEnd(span);
    return {.to = {span.start + way, end + way}};
}

double MVSoundPlaces::GetWayByFade(size_t page, const MVMusic& words) const {
    if (!words.isWords || !row_.HasFade(page)) return 0;
    const MVPage& source = row_.GetSource(page);
    const double start = words.GetStart() - GetWaitForWords(words, show_), distance = start - source.start;
    if (row_.IsThereAtOnce(page)) {
        const bool hasWaited = distance >= show_.tolerance && std::abs(start - source.seen) <= kBesideFade;
        return hasWaited ? -distance : 0;
    }
    const double wait = GetWaitForFade(*words.sounds[0]);
    return std::abs(distance) <= 1 && show_.row[page].GetLength() >= 2 * wait ? wait : 0;
}

std::optional<double> MVSoundPlaces::GetWaitBehindWords(size_t page, const MVMusic& words) const {
    if (show_.row[page].wordsFrom <= 0 || !row_.HasFade(page) || row_.IsThereAtOnce(page)) return {};
    const MVPage& source = row_.GetSource(page);
    const double start = words.GetStart() - GetWaitForWords(words, show_);
    const bool hasWaited = start >= source.start + show_.tolerance && std::abs(start - source.seen) <= kBesideFade;
    return hasWaited ? start - source.start : GetWaitForFade(*words.sounds[0]);
}

// A narration of all photos begins behind the same slide as before, such as a title, also if other photos come before
// that. Without one, it begins with the first photo.
std::optional<size_t> MVSoundPlaces::FindStartOfTale(size_t home) const {
    const bool beganWithPhoto = home == 0 && show_.pages[0].HasPhoto();
    for (size_t i = 0; i < show_.row.size(); ++i) {
        const bool isBehindSame = i > 0 && show_.row[i].source == home && show_.row[i - 1].source + 1 == home;
        if (beganWithPhoto ? row_.GetSource(i).HasPhoto() : isBehindSame) return i;
    }
    return {};
}

bool MVSoundPlaces::IsEarlier(const MVMusic& words, size_t source) const {
    const double time = words.GetStart() - show_.pages[source].start;
    return words.isWords && HasOwnTime(*words.sounds[0], time);
}

size_t MVSoundPlaces::FindHomeOf(const MVMusic& music) const {
    const size_t page = FindFirstPage(music, show_);
    if (page == 0 || !IsEarlier(music, page - 1)) return page;
    // They are heard behind theirs, and belong to that for as long as both pages follow each other.
    const size_t own = row_.FindPage([=](size_t source) { return source + 1 == page; });
    return own < show_.row.size() && show_.HasSameNext(own) ? page - 1 : page;
}

// Of a song that begins on the first photo, when its words have ended
double MVSoundPlaces::FindStartBehindFirst(double start) const {
    const auto isFirst = [](const MVNewPage& page) { return page.source == 0; };
    const auto copy = std::find_if(show_.row.rbegin(), show_.row.rend(), isFirst);
    if (copy == show_.row.rend() || row_.HasMoved(0))
        return row_.GetStart(row_.FindPage([](size_t source) { return source > 0; }));
    return row_.GetStart(show_.row.rend() - copy - 1) + start - show_.pages[0].start;
}

// Words go with their page, at their full length. So does the start of music, unless it begins with the show.
std::vector<MVSoundPlaces::SoundStart> MVSoundPlaces::FindStarts(const MVMusic& music) const {
    const double start = music.GetStart();
    const size_t home = FindHomeOf(music);
    const bool wasBeforePages = show_.CountPages() == 0 && start < show_.end;  // in the timeline
    const bool isBeforeShow = 3 * (show_.begin - start) > music.GetSpan().GetLength();
    if (isBeforeShow || (wasBeforePages && !(music.sounds[0]->flags & kIsWords))) return {{start}};
    if (!music.isWords && !IsStereo(*music.sounds[0]) && !(music.sounds[0]->flags & kBeganWithTitle)) {
        if (const std::optional<size_t> page = FindStartOfTale(home))
            return {{row_.GetStart(*page) + start - show_.pages[home].start}};
    }
    if (home == 0 && !music.isWords) return {{start}};
    const bool beganOnFirst = show_.pages[0].HasPhoto() && FindPageAtTime(show_.pages, start + kBesideFade) == 0;
    if (beganOnFirst && !music.isWords) return {{FindStartBehindFirst(start)}};
    if (!music.isWords && home == show_.FindFirstPhoto())
        return {{std::max(row_.GetStart(row_.FindBeginning(home)) + start - show_.pages[home].start, show_.begin)}};
    if (AreSongs(music)) {
        const std::optional<double> filmEnd = MoveWithFilm(start, &MVTimeSpan::end);
        // Behind the end, it waits for more photos, if another one is heard on these.
        if (filmEnd && (*filmEnd < row_.GetStart(show_.row.size()) || FindSongBefore(music, all_))) return {{*filmEnd}};
        if (row_.HasMoved(home)) return {{start}};
    }
    const MVSlideRange photo = show_.GetPagesLike(home);
    std::vector<SoundStart> starts;
    for (size_t i = 0; i < show_.row.size(); ++i) {
        // If only a pose on their photo is repeated, they are heard once.
        const bool isRepeated = music.isWords && photo.Count() == 1 && !show_.row[i].isSilent;
        if (show_.row[i].source != home || !(starts.empty() || isRepeated)) continue;
        starts.push_back({FindStartOn(i, music), {i, i + 1}, GetWayByFade(i, music)});
    }
    if (!starts.empty()) return starts;
    const size_t otherPose = row_.FindPage([&](size_t source) { return photo.Has(source); });
    if (otherPose < show_.row.size()) return {{row_.GetStart(otherPose)}};
    if (music.isWords) {
        if (const std::optional<size_t> later = FindLaterPage(music, all_, show_))
            starts.push_back({row_.GetStart(*later)});
        return starts;
    }
    return {{row_.GetStart(row_.FindPage([=](size_t source) { return source > home; }))}};  // it goes on there
}

double MVSoundPlaces::FindStartOn(size_t page, const MVMusic& music) const {
    // Words that have waited for others, or wait for a fade on only one of the two pages, keep their time without that.
    const double waitBefore = GetWaitForWords(music, show_), way = GetWayByFade(page, music);
    const double own = std::max(music.GetStart() - waitBefore - row_.GetSource(page).start, 0.0);
    double start = way != 0 || waitBefore > 0 ? row_.GetStart(page) + own + way : MapStart(page, music);
    // On a shorter page, they begin earlier, but not before those from the pages before it have ended.
    const double sameStart = row_.GetStart(page) + own;
    if (start < sameStart && !IsClick(music)) start = std::clamp(FindEndOfWordsBefore(page, music), start, sameStart);
    const double wordsFrom = music.sounds[0]->flags & kIsWords ? show_.row[page].wordsFrom : 0;
    if (wordsFrom > 0) start = std::max(start, row_.GetStart(page) + wordsFrom);
    if (IsClick(music)) return start;
    const MVTimeSpan part = FindPart(composition_, show_.slides, row_.GetSource(page), music.GetStart());
    const MVMusic* const last = FindWordsBefore(music, all_, 0);
    // Those before may also have begun somewhat earlier than their page. What begins before the first slide stays
    // there.
    const bool isHere = last && last->GetStart() > show_.begin - 1 &&
                        (last->GetStart() > part.start - 1 ||
                         (part.start == row_.GetSource(page).start && FindHomeOf(*last) == show_.row[page].source));
    if (!isHere) return start;
    const double lastEnd = std::round(FindStartOn(page, *last)) + last->GetSpan().GetLength();
    const bool followsAtOnce =  // for example, a pause was cut out
        std::abs(music.GetStart() - last->GetEnd()) < 1 && !IsEarlier(music, show_.row[page].source);
    return followsAtOnce ? lastEnd : std::max(start, lastEnd);
}

double MVSoundPlaces::FindEndOfWordsBefore(size_t page, const MVMusic& music) const {
    const MVMusic* const last = FindWordsBefore(music, all_, 0);
    const size_t own = show_.row[page].source, home = last ? FindHomeOf(*last) : own;
    if (home == own) return 0;
    while (page > 0 && show_.row[page - 1].source != home) --page;
    return page > 0 ? std::round(FindStartOn(page - 1, *last)) + last->GetSpan().GetLength() : 0;
}

// They keep their distance from the start of the page, or of the detail of its photo. Only if that gets too short do
// they begin earlier. If the user has typed a length for the slide before theirs, they go along with their own.
double MVSoundPlaces::MapStart(size_t page, const MVMusic& music) const {
    const MVPage& source = row_.GetSource(page);
    const MVTimeSpan span = music.GetSpan();
    const double lead = GetLostLead(*music.sounds[0], source.start);
    if (lead > 0 && !show_.LosesLead(page, source.start - lead))
        return std::max(row_.GetStart(page) - lead, show_.begin);
    // In the empty time behind a photo, they belong to what follows.
    const bool isEarlier = IsEarlier(music, show_.row[page].source);
    const bool isBehindPhoto = span.start > source.end - source.rest - 1 && !isEarlier;
    if (isBehindPhoto && show_.HasSameNext(page) && !show_.HasGapBefore(page + 1)) return row_.GetStart(page + 1);
    const bool isBehindTyped = span.start > source.start + show_.row[page].typedEnd - show_.tolerance && !isEarlier;
    if (isBehindTyped || show_.row[page].pace != 1) return row_.MapTime(page, span.start);
    const MVTimeSpan part = FindPart(composition_, show_.slides, source, span.start);
    const double start = row_.MapTime(page, part.start), length = row_.MapTime(page, part.end) - start;
    const double distance = span.start - part.start;
    const bool isForWords = show_.row[page].ownLength > 0;  // nothing else needs the time that the page gets or loses
    if (isForWords && distance >= 0) return start + distance;
    const double newDistance =
        show_.LosesLead(page, span.start)
            ? -show_.GetLeadOfWords(page, -distance, span.GetLength())
            : std::min(GetOwnTime(*music.sounds[0], span.start - source.start) + source.start - part.start,
                       std::max({distance * length / part.GetLength(), length - span.GetLength(), length / 2}));
    return std::max(start + newDistance, std::min(span.start, show_.begin));
}

std::optional<double> MVSoundPlaces::MoveWithFilm(double time, double MVTimeSpan::*edge) const {
    std::set<size_t> films, places;  // of all films for which songs were cut off, as they were, and in the new row
    const auto addFilm = [&](double filmTime) {
        const std::optional<size_t> film = FindFilm(composition_, show_, filmTime, edge);
        // Where one song follows another, none was cut off for the film.
        const auto isHeardWith = [&](const MVMusic& song) {
            const MVPage& page = show_.pages[*film];
            return AreSongs(song) && 2 * GetSharedTime(song.GetSpan(), page) > page.GetLength();
        };
        if (film && std::ranges::any_of(all_, isHeardWith)) return films.end();
        const size_t place = row_.FindPage([&](size_t source) { return source == film; });
        // In front of all others, it leaves no time for the song's start.
        if (place == 0 || place == show_.row.size()) return films.end();
        places.insert(place);
        return films.insert(*film).first;
    };
    const auto own = addFilm(time);
    if (own == films.end()) return {};
    for (const MVMusic& song : all_) {
        if (AreSongs(song)) addFilm(edge == &MVTimeSpan::start ? song.GetEnd() : song.GetStart());
    }
    // Where films have changed their order, the parts of songs between them haven't.
    const size_t first = *std::next(places.begin(), std::distance(films.begin(), own));
    size_t next = first + 1;  // behind its copies
    while (next < show_.row.size() && show_.row[next].source == show_.row[first].source) ++next;
    return row_.GetStart(edge == &MVTimeSpan::start ? first : next);
}

double MVSoundPlaces::FindEndOfSong(const MVMusic& song, double unheardEnd) const {
    double end = std::max(row_.GetEnd(), unheardEnd);
    for (const MVMusic& other : all_) {
        const bool isNext = other.GetStart() >= show_.end && other.GetStart() > song.GetStart();
        if (!other.isWords && isNext && show_.FindHome(other.GetSpan()).Count() == 0)
            end = std::min(end, other.GetStart());
    }
    return end;
}

double MVSoundPlaces::FindHiddenEnd(const MVTimeSpan& song) const {
    const auto endsThen = [&](const MVObject& object) {
        return !IsNeverSeen(object) && std::abs(GetTimeSpan(object).end - song.end) < show_.tolerance;
    };
    const double end = row_.StayBeyondEnd(song).end;
    const bool isHidden = song.start >= show_.end && end > song.start;
    return isHidden && std::ranges::any_of(composition_.Objects(), endsThen) ? end : song.end;
}
