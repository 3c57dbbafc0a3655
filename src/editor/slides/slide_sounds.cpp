#include "editor/slides/slide_sounds.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <utility>

#include "editor/slides/slide_own_lengths.h"
#include "editor/slides/slide_songs.h"
#include "editor/slides/slide_sound_places.h"
#include "model/time_math.h"

namespace {

// In milliseconds; what is shorter may be heard together with others, and slides don't wait
constexpr double kShortestWords = 1000;
constexpr double kShortestVoice = 2000;  // in the middle of a slide, from the timeline; a noise may be shorter
constexpr double kLatestVoice = 1000;    // there, any shorter one begins by then
constexpr double kBreath = 300;          // recordings begin and end with silence: then, none are heard together

constexpr uint32_t kIsLead = 1U << 31;  // in the note that RememberLostLead makes: that is no serial number

bool IsSaid(const MVObject& sound) { return sound.flags & kIsWords; }

// A new sound begins with the current page if it is short, or if there are recorded words or music already. But if that
// ends early, what is as long as a song goes on with it. Files of voices mostly have a single channel. What has two is
// always music if it isn't short, and also if it is the first sound and heard on nearly all photos.
bool AreNewWords(const MVSourceComposition& composition, const MVObject& sound, const MVSlideArrangement& show,
                 size_t current) {
    const MVTimeSpan span = GetTimeSpan(sound);
    const bool isStereo = IsStereo(sound);
    if (isStereo && span.GetLength() > kLongestSpeech) return false;
    const MVPage& last = show.pages.back();
    const bool isOnAll =
        current == 0 && show.pages[0].HasPhoto() && show.pages.size() > 1 && span.end > (last.start + last.end) / 2;
    const bool isFirst = std::ranges::none_of(composition.Objects(), IsSound);
    if (!(isStereo && isOnAll && isFirst) && span.GetLength() <= kLongestSpeech) return true;
    if (span.GetLength() <= 2 * show.row[current].GetLength() && AreWordsByTime(span, show)) return true;
    if (span.GetLength() >= kUsualSong || isStereo) return false;
    const auto isMusicThen = [&](const MVMusic& music) {
        return !music.isWords && music.GetStart() <= span.start && music.GetEnd() >= span.end;
    };
    return std::ranges::any_of(composition.Objects(), IsSaid) ||
           std::ranges::any_of(ListMusic(composition, show), isMusicThen);
}

// What comes from the timeline may be heard together with others, until the user adds words in the storyboard.
bool AreAddedWords(const MVMusic& music) { return music.isWords && music.sounds[0]->flags & kIsWords; }

struct PageWords {  // the times are counted from the start of the page
    double start, lastStart, end;
    bool haveMoved;   // from a page that isn't in the new row
    double lead;      // by which they begin earlier, while the time is there that was cut from the start of their film
    bool haveWaited;  // the other times are those without that
    bool areSeveral;  // sentences, one after the other
};

using WordsOfPages = std::map<size_t, PageWords>;  // by the existing pages

WordsOfPages ListAddedWords(const std::vector<MVMusic>& music, const MVSlideArrangement& show,
                            bool areSentences = false) {
    WordsOfPages words;
    for (const MVMusic& each : music) {
        const MVTimeSpan span = each.GetSpan();
        if (!AreAddedWords(each) || span.GetLength() < kShortestWords || show.FindHome(span).Count() == 0) continue;
        if (areSentences && (IsStereo(*each.sounds[0]) || GetTimeSpan(*each.sounds[0]).GetLength() > kLongestSpeech))
            continue;
        size_t page = FindFirstPage(each, show);
        const MVSlideRange own = show.GetPagesLike(page);
        const auto isLeft = [&](const MVNewPage& left) { return own.Has(left.source); };
        const bool hasMoved = std::ranges::none_of(show.row, isLeft);
        if (hasMoved) {
            const std::optional<size_t> later = FindLaterPage(each, music, show);
            if (!later) continue;
            page = show.row[*later].source;
        }
        const double wait = GetWaitForWords(each, show);
        const double pageStart = show.pages[page].start, lost = GetLostLead(*each.sounds[0], pageStart);
        const double early = hasMoved ? 0 : std::max(pageStart - span.start + lost, 0.0);
        const double gap = page == 0 ? 0 : show.pages[page - 1].rest;
        const bool isOverLast = early >= gap + show.tolerance;  // it always is
        const double start = isOverLast ? -early : std::max(span.start - wait - show.pages[page].start, 0.0);
        const double way = start - span.start;
        const double lastStart = GetTimeSpan(*each.sounds.back()).start + way, end = span.end + way;
        const double lead = isOverLast ? 0 : std::min(early, show.pages[page].cut);
        const auto [found, isFirst] = words.try_emplace(page, start, lastStart, end, hasMoved, lead, wait > 0, false);
        PageWords& all = found->second;
        all.start = std::min(all.start, start);
        all.lastStart = std::max(all.lastStart, lastStart);
        all.end = std::max(all.end, end);
        all.haveMoved |= hasMoved;
        all.lead = std::max(all.lead, lead);
        all.haveWaited |= wait > 0;
        all.areSeveral |= each.sounds.size() > 1 || !isFirst;  // the user may have left a pause between them
    }
    return words;
}

// Another sound may be solo for a moment.
bool IsTalkingFilm(const MVObject& film) { return film.HasSound() && !film.Has(MVObject::Muted); }

// What is said in short on photos, and films, in which people mostly speak, too. A long speech may go on over these.
WordsOfPages ListSentences(const MVSourceComposition& composition, const std::vector<MVMusic>& music,
                           const MVSlideArrangement& show) {
    WordsOfPages words = ListAddedWords(music, show, true);
    for (size_t i = 0; i < show.pages.size(); ++i) {
        const MVObject* const photo = composition.FindObject(show.pages[i].photo);
        if (!photo || photo->Type() != MVNodeType::VideoObject) continue;
        words.erase(i);
        if (!show.pages[i].goesOn && IsTalkingFilm(*photo)) words[i] = {};
    }
    return words;
}

// Null for a title, and if the photo has several poses: these keep their lengths, as each is followed by the same
// photo.
const MVObject* FindOnlyPhoto(const MVSourceComposition& composition, const MVSlideArrangement& show, size_t page) {
    const MVObject* const photo = composition.FindObject(show.pages[page].photo);
    return photo && IsPicture(*photo) && show.GetPagesLike(page).Count() == 1 ? photo : nullptr;
}

// Only the last film stands still until its words end. Photos end on a frame, so that the next ones begin there.
void Lengthen(const MVSourceComposition& composition, MVSlideArrangement& show, size_t page, double time) {
    MVNewPage& longer = show.row[page];
    const double length = longer.GetLength();
    if (FindClip(composition, show.pages[longer.source])) {
        if (page + 1 < show.row.size()) return;
        if (longer.ownLength == 0) longer.ownLength = length;
        longer.lengths[longer.main] += time;
        return;
    }
    const double end = show.GetStart(page) + length;
    const int64_t frame = FindFrameFrom(end + time, composition.format.frameRate);
    if (longer.ownLength == 0 && FindKeeper(composition, show, longer.source)) longer.ownLength = length;
    longer.SetLength(std::max(length + time, static_cast<double>(frame) - show.GetStart(page)));
}

// Lets the new page last until that time, at least.
void LengthenUntil(const MVSourceComposition& composition, MVSlideArrangement& show, size_t page, double end) {
    const double rest = end - show.GetStart(page + 1);
    if (rest > 0) Lengthen(composition, show, page, rest);
}

// The new pages with words, in order
std::vector<size_t> ListSpokenPages(const WordsOfPages& words, const MVSlideArrangement& show) {
    std::vector<size_t> pages;
    for (size_t i = 0; i < show.row.size(); ++i) {
        if (words.contains(show.row[i].source) && !show.row[i].isSilent) pages.push_back(i);
    }
    return pages;
}

// Words that have waited for the fade of their photo are said earlier where that is there at once.
void FindWaysOfWords(const MVSourceComposition& composition, const std::vector<MVMusic>& music,
                     MVSlideArrangement& show) {
    const MVSlideRow row(composition, show, 0);
    const MVSoundPlaces places(composition, show, row, music);
    for (MVNewPage& page : show.row) page.wordsWay = 0;
    for (const MVMusic& words : music) {
        const size_t home = FindFirstPage(words, show);
        for (size_t i = 0; i < show.row.size(); ++i) {
            const double way = show.row[i].source == home ? places.GetWayByFade(i, words) : 0;
            if (way != 0) show.row[i].wordsWay = way;
        }
    }
}

// When a new page begins, from which the times of its words are counted
double GetStartFor(const PageWords& words, const MVSlideArrangement& show, size_t newPage) {
    const double way = show.row[newPage].wordsWay, from = show.row[newPage].wordsFrom;
    const double wait = from > 0 ? std::max(from - words.start - way, 0.0) : 0;
    const double start = show.GetStart(newPage) + way + wait - show.GetLeadOfWords(newPage, words.lead, words.end);
    return std::max(start, show.begin - words.start);
}

// True if the user has just typed a length for the photo: its words go on over the next one, where others wait until
// they have ended. But those about a film can't.
bool MayGoOnOverNext(const MVSourceComposition& composition, const MVSlideArrangement& show, size_t newPage) {
    return show.row[newPage].typedEnd < HUGE_VAL && newPage + 1 < show.row.size() &&
           !FindClip(composition, show.pages[show.row[newPage + 1].source]);
}

// Lets the words on a new page begin later by `time`, unless that is behind its end: they would belong to another. If
// they `areNew` there, or have waited before, a photo lasts longer by as much, and a title until they end.
void Delay(const MVSourceComposition& composition, const PageWords& words, size_t newPage, double time, bool areNew,
           MVSlideArrangement& show) {
    MVNewPage& page = show.row[newPage];
    const MVPage& source = show.pages[page.source];
    const MVObject* const clip = FindClip(composition, source);
    const double now = words.start + page.wordsWay, length = words.end - words.start;
    const double start = (page.wordsFrom > 0 ? std::max(page.wordsFrom, now) : now) + time;
    // If the photo's own length is shorter than they are, they go on over the next one, but enough of them is heard
    // here to belong to it.
    const bool areOfPhoto = FindOnlyPhoto(composition, show, page.source) && !words.areSeveral;
    const bool wentOn = words.end > source.GetLength() + show.tolerance;              // over the next page
    const bool endShow = newPage + 1 == show.row.size() && page.typedEnd < HUGE_VAL;  // nothing is there to go on over
    const double own = endShow      ? length
                       : areOfPhoto ? page.GetLength()
                       : wentOn     ? source.GetLength() - words.start
                                    : length;
    const bool goOn = MayGoOnOverNext(composition, show, newPage) && start + kBreath <= page.GetLength();
    const double rest = goOn ? 0 : start + std::clamp(own, length / 3, length) - page.GetLength();
    const bool canLast = (areNew || words.haveWaited) && (newPage + 1 == show.row.size() || !clip);
    if (canLast && rest > 0) Lengthen(composition, show, newPage, rest);
    const double seen = page.GetLength(), enough = std::min({length / 3, seen / 2, kBreath});
    if (canLast || start + enough <= seen) page.wordsFrom = start;
}

// Pages whose words were heard together with the next ones: the user has typed a length for them that is shorter.
std::set<size_t> ListOverlapping(const WordsOfPages& words, const MVSlideArrangement& show) {
    std::set<size_t> pages;
    for (auto own = words.begin(), next = own; own != words.end() && ++next != words.end(); ++own) {
        const double nextStart = show.pages[next->first].start + next->second.start;
        const bool wereTogether = show.pages[own->first].start + own->second.end > nextStart + kBreath;
        if (wereTogether && !next->second.haveWaited) pages.insert(own->first);
    }
    return pages;
}

bool IsShorter(const MVNewPage& page, const MVSlideArrangement& show) {
    return page.GetLength() < show.Keep(page.source).GetLength() - 1;
}

// The user may have typed a length for a photo that is shorter than its sentence: that goes on over others, also over
// those that only come near later, as a photo between them gets shorter.
void LetSentencesGoOn(const MVSourceComposition& composition, const WordsOfPages& words, MVSlideArrangement& show) {
    for (const size_t i : ListSpokenPages(words, show)) {
        MVNewPage& page = show.row[i];
        const PageWords& own = words.at(page.source);
        const bool goesOn = !own.areSeveral && own.end > page.GetLength() + kBreath && IsShorter(page, show);
        if (goesOn && MayGoOnOverNext(composition, show, i)) page.mayOverlap = true;
    }
}

// True if the user has let the words of one new page go on over those of another, and still wants that.
bool MayOverlap(const MVSourceComposition& composition, const std::set<size_t>& overlapping, size_t last, size_t next,
                const MVSlideArrangement& show) {
    const MVNewPage &page = show.row[last], &nextPage = show.row[next];
    if (page.mayOverlap) return true;
    // A photo that was longer for its words has its own length again, and gets longer anew if it has to.
    if (page.ownLength > 0 && !MayGoOnOverNext(composition, show, last)) return false;
    const bool isClip = FindClip(composition, show.pages[page.source]);
    if (!isClip && !IsShorter(page, show)) return overlapping.contains(page.source);
    const bool isAdded = nextPage.source >= show.CountPages() && page.source < show.CountPages();
    return nextPage.source - page.source == next - last && !isAdded;
}

// How long the photo of an existing page is seen before its words begin: the user has dragged them there. A photo that
// lasts longer for words does so until they end, and not until that pause is over.
double GetPause(const MVSourceComposition& composition, const PageWords& words, size_t page,
                const MVSlideArrangement& show) {
    const MVPage& source = show.pages[page];
    const double start = source.start + words.start;
    return std::max(start - std::max(source.seen, FindPart(composition, show.slides, source, start).start), 0.0);
}

// Lengthens pages whose words would be heard together with others than before, or with those on `newPage`. Behind a
// film, these wait.
void SeparateWords(const MVSourceComposition& composition, const WordsOfPages& words, std::optional<size_t> newPage,
                   MVSlideArrangement& show) {
    const std::set<size_t> overlapping = ListOverlapping(words, show);
    std::optional<size_t> last;  // the page before whose words end last
    for (const size_t next : ListSpokenPages(words, show)) {
        if (!last) {
            last = next;
            continue;
        }
        const size_t lastPage = show.row[*last].source, nextPage = show.row[next].source;
        const PageWords &lastWords = words.at(lastPage), &nextWords = words.at(nextPage);
        const bool areNew = lastWords.haveMoved || newPage == lastPage || newPage == nextPage;
        if (areNew) show.row[*last].mayOverlap = false;  // later, too
        const bool mustEnd = areNew || !MayOverlap(composition, overlapping, *last, next, show);
        const auto getBoth = [&] {  // how long they are heard together
            return GetStartFor(lastWords, show, *last) + lastWords.end - GetStartFor(nextWords, show, next) -
                   nextWords.start;
        };
        if (!mustEnd && getBoth() >= 1) show.row[*last].mayOverlap = true;
        const double pause = GetPause(composition, nextWords, nextPage, show);
        const bool wasLonger = show.row[*last].ownLength > 0 && show.HasSameNext(*last);
        const bool isLonger = getBoth() > 0 || wasLonger;
        if (mustEnd && isLonger && getBoth() + pause > 0) Lengthen(composition, show, *last, getBoth() + pause);
        // Who lets the last ones go on over the next photo doesn't want to hear both, whichever comes there later.
        const bool isCutOff = IsShorter(show.row[*last], show) || !overlapping.contains(lastPage);
        const bool canWait = nextWords.end > 0 && (mustEnd || isCutOff || nextWords.haveWaited);
        if (canWait && getBoth() >= 1) Delay(composition, nextWords, next, getBoth(), mustEnd || isCutOff, show);
        if (getBoth() <= nextWords.end - nextWords.start) last = next;
    }
}

// A nested composition can stand still, like a photo.
bool IsTitle(const MVSourceComposition& composition, const MVPage& page) {
    const MVObject* const scene = composition.FindObject(page.photo);
    return !page.ShowsPhoto() && !(scene && IsPlayed(*scene));
}

// The first words on a page may go on over the next one, but others are only heard with their own, unless the user has
// typed another length. A title lasts as long as new words, unless these are long: they go on with the photos behind
// it.
bool MustEndOnPage(const MVSourceComposition& composition, const PageWords& words, const MVNewPage& page, bool areNew,
                   const MVSlideArrangement& show) {
    const bool areLong = words.end - words.lastStart > kLongestSpeech;
    if (words.areSeveral && page.ownLength > 0) return true;
    if (IsTitle(composition, show.pages[page.source])) return areNew && !(areLong && show.IsSlideShow());
    return areNew && (words.areSeveral || &page == &show.row.back());
}

void LetWordsEnd(const MVSourceComposition& composition, const WordsOfPages& words, std::optional<size_t> newPage,
                 MVSlideArrangement& show) {
    for (const size_t i : ListSpokenPages(words, show)) {
        MVNewPage& page = show.row[i];
        const PageWords& own = words.at(page.source);
        const bool areNew = page.source == newPage;
        if (!MustEndOnPage(composition, own, page, areNew, show)) continue;
        LengthenUntil(composition, show, i, GetStartFor(own, show, i) + own.end);
        // Films are made in this order: a photo, its words, the next photo. So it keeps their length.
        const bool isLastPhoto = !own.areSeveral && !FindClip(composition, show.pages[page.source]);
        if (isLastPhoto || IsTitle(composition, show.pages[page.source])) page.ownLength = page.GetLength();
    }
}

// In a copy of a show, a photo at its end still has the length that the user has typed.
bool HasTypedEnd(const MVSourceComposition& composition, const MVSlideArrangement& show) {
    const MVNewPage& last = show.row.back();
    const MVObject* const photo = composition.FindObject(show.pages[last.source].photo);
    return show.hasTypedEnd || (show.isCopy && last.ownLength == 0 && photo && !IsPlayedToItsEnd(*photo));
}

// Otherwise, what was heard to its end still is.
bool AreHeardToEnd(const PageWords& words, const MVNewPage& page, const MVSlideArrangement& show, bool hasTypedEnd) {
    if (show.row.back().source + 1 < show.CountPages() || words.haveMoved) return true;
    const double start = show.pages[page.source].start - words.lead;
    const bool wereHeard = start >= show.end || start + words.end < show.end + 1;
    return wereHeard && !hasTypedEnd;
}

// When the last of those words end for which the new show has to last: they were heard to their end, also behind other
// pages, or would begin too late. 0 if there are none.
double FindEndOfWords(const WordsOfPages& words, std::optional<size_t> newPage, const MVSlideArrangement& show,
                      bool hasTypedEnd) {
    double last = 0;
    for (const size_t i : ListSpokenPages(words, show)) {
        const size_t page = show.row[i].source;
        const PageWords& own = words.at(page);
        const double start = GetStartFor(own, show, i);
        const bool wasHeard = show.pages[page].start - own.lead + own.lastStart < show.end;
        const bool beginsTooLate = wasHeard && start + own.lastStart > show.GetEnd() - show.tolerance;
        if (beginsTooLate || page == newPage || AreHeardToEnd(own, show.row[i], show, hasTypedEnd))
            last = std::max(last, start + own.end);
    }
    return last;
}

// The same for what was told over the whole show, or before that had any slides. Several short sentences that
// were recorded will get photos of their own.
double FindEndOfTales(const MVSourceComposition& composition, const std::vector<MVMusic>& music,
                      const MVSlideArrangement& show) {
    const auto isTold = [](const MVObject& object) { return IsSound(object) && IsTold(object); };
    const bool isAlone = std::ranges::count_if(composition.Objects(), isTold) == 1, isNewShow = show.CountPages() == 0;
    const MVSlideRow row(composition, show, 0);
    const MVSoundPlaces places(composition, show, row, music);
    double last = 0;
    for (const MVMusic& each : music) {
        const MVObject& tale = *each.sounds[0];
        const bool isForAll = !each.isWords || (isNewShow && (isAlone || IsTale(tale) || !AreAddedWords(each)));
        // The empty composition may have been shorter.
        const bool isCut = isNewShow && each.sounds.size() == 1 && std::abs(each.GetEnd() - show.end) < 1;
        const bool isHeard = isNewShow || IsPlayedToItsEnd(tale);
        if (!isForAll || !IsTold(tale) || !isHeard || each.GetEnd() >= show.end + 1) continue;
        const double start = places.Place(tale, each)[0].to.start;
        last = std::max(last,
                        start + (isCut ? static_cast<double>(GetLongestDuration(tale)) : each.GetSpan().GetLength()));
    }
    return last;
}

// When sentences end that a new photo would cut off at the end of the show. Those that begin behind it will get photos
// of their own, unless there already is one for each.
double FindEndOfSentences(const MVSourceComposition& composition, const std::vector<MVMusic>& music,
                          const MVSlideArrangement& show) {
    if (show.row.size() == 1 || show.row.back().source < show.CountPages()) return 0;
    const MVSlideRow row(composition, show, 0);
    const MVSoundPlaces places(composition, show, row, music);
    const double pagesEnd = show.GetStart(show.row.size()) - show.tolerance;
    double last = 0;
    for (const MVMusic& words : music) {
        if (!AreAddedWords(words) || words.GetStart() >= show.end) continue;
        const bool haveAllPhotos = words.sounds.size() <= show.row.size();
        for (const MVObject* const sentence : words.sounds) {
            for (const MVPlacement& place : places.Place(*sentence, words)) {
                if (haveAllPhotos || place.to.start < pagesEnd) last = std::max(last, place.to.end);
            }
        }
    }
    return last;
}

// False for a song. A long recording is for the whole show if it is the first sound, and begins with that.
bool IsForPage(const MVSourceComposition& composition, const MVObject& sound, const MVSlideArrangement& show,
               size_t current, bool isRecorded) {
    const bool isStory = isRecorded && (current > 0 || std::ranges::any_of(composition.Objects(), IsSound));
    return isStory || IsSaid(sound) || AreNewWords(composition, sound, show, current);
}

bool EndsWithPhoto(const MVSourceComposition& composition, const MVSlideArrangement& show) {
    const MVObject* const photo = composition.FindObject(show.pages[show.row.back().source].photo);
    return photo && (IsPicture(*photo) || IsPlayed(*photo));
}

// A tale is heard to its end, though that may come before the user has added all photos. Until then, the last one
// stays.
void LetLastPhotoWait(const MVSourceComposition& composition, const MVObject& tale, MVSlideArrangement& show) {
    const double end = GetTimeSpan(tale).GetLength();
    if (!IsTale(tale) || end <= show.GetEnd() || !EndsWithPhoto(composition, show) ||
        std::ranges::any_of(composition.Objects(), IsSound))
        return;
    LengthenUntil(composition, show, show.row.size() - 1, end);
}

// With music, a long one is for the whole show, too, if nobody has spoken yet, and most of it is heard on later photos.
bool IsForAll(const MVSourceComposition& composition, double length, const MVSlideArrangement& show, size_t current) {
    return current == 0 && show.row.size() > 1 && length > std::max(kLongestSpeech, 2 * show.pages[0].GetLength()) &&
           std::ranges::none_of(composition.Objects(), IsSaid);
}

// Marks of slides on it stay where they are.
void MoveSound(MVObject& sound, int64_t way) {
    sound.origin += way;
    sound.GetTransform().GetAnchor().MapKeyTimes(static_cast<double>(way), 1);
}

// True if somebody may speak until the page begins: the one before it is a film or scene with sound, or has words.
bool IsHeardUntil(const MVSourceComposition& composition, const MVSlideArrangement& show, size_t page) {
    const MVObject* const film = page > 0 ? composition.FindObject(show.pages[page - 1].photo) : nullptr;
    if (film && IsTalkingFilm(*film)) return true;
    return std::ranges::any_of(ListMusic(composition, show), [&](const MVMusic& music) {
        return AreAddedWords(music) && FindFirstPage(music, show) + 1 == page;
    });
}

// On that part of the page; null if there are none
MVMusic* FindLastWords(std::vector<MVMusic>& music, const MVSlideArrangement& show, size_t page,
                       const MVTimeSpan& part) {
    MVMusic* last = nullptr;
    for (MVMusic& each : music) {
        const bool isElsewhere =
            part.GetLength() < show.pages[page].GetLength() && GetSharedTime(each.GetSpan(), part) <= 0;
        const bool isBehindEnd = each.GetStart() >= show.end;  // it was cut off together with its slide
        if (!AreAddedWords(each) || FindFirstPage(each, show) != page || isElsewhere || isBehindEnd) continue;
        if (!last || each.GetEnd() > last->GetEnd()) last = &each;
    }
    return last;
}

// From now on, voices from the timeline aren't heard together with others, either.
void MarkVoices(const std::vector<MVMusic>& music, const MVSlideArrangement& show) {
    for (const MVMusic& each : music) {
        if (IsVoice(each, show)) each.sounds[0]->flags |= kIsWords;
    }
}

struct Voice {  // from the timeline, or added words
    const MVMusic* words;
    size_t home;
    MVTimeSpan before, now;  // in the new row
};

std::vector<Voice> ListVoices(const std::vector<MVMusic>& music, const MVSlideArrangement& show) {
    std::vector<Voice> voices;
    for (const MVMusic& each : music) {
        const MVTimeSpan span = each.GetSpan();
        if (!(AreAddedWords(each) || IsVoice(each, show)) || show.FindHome(span).Count() == 0) continue;
        const size_t home = FindFirstPage(each, show);
        const auto add = [&](size_t page, double newStart) {
            const double start = std::max(newStart, show.begin);
            voices.push_back({&each, show.row[page].source, span, {start, start + span.GetLength()}});
        };
        const double distance =
            span.start - GetLostLead(*each.sounds[0], show.pages[home].start) - show.pages[home].start;
        const bool isOnlyPose = show.GetPagesLike(home).Count() > 1;  // if that is repeated, it is heard once
        bool isLeft = false;
        for (size_t i = 0; i < show.row.size(); ++i) {
            const MVNewPage& page = show.row[i];
            if (page.source != home || (isLeft && (isOnlyPose || page.isSilent))) continue;
            add(i, show.GetStart(i) + distance);
            isLeft = true;
        }
        if (isLeft) continue;
        if (const std::optional<size_t> later = FindLaterPage(each, music, show)) add(*later, show.GetStart(*later));
    }
    return voices;
}

const std::string& GetPath(const Voice& voice) {
    return static_cast<const MVMediaSource*>(voice.words->sounds[0]->GetSource())->path;
}

// How long the parts of each recording may go on over other words, by its path. Where they were cut together with a
// film, all of them may end with the same silence.
std::map<std::string, double> FindSilences(const std::vector<Voice>& voices) {
    constexpr double kLongest = 500;  // in milliseconds
    std::map<std::string, double> silences;
    for (const Voice& voice : voices) {
        for (const Voice& next : voices) {
            const double both = GetSharedTime(voice.before, next.before);
            if (both < kBreath || both >= kLongest) continue;  // first, as there may be hundreds of parts
            if (!AreOfOneRecording(*voice.words->sounds[0], *next.words->sounds[0])) continue;
            double& silence = silences[GetPath(voice)];
            silence = std::max(silence, both + 1);
        }
    }
    return silences;
}

// If a voice from the timeline would go on over another one, and didn't before, its photo lasts longer, as for added
// words. Behind a film, the other one waits.
void LetVoicesEnd(const MVSourceComposition& composition, const std::vector<MVMusic>& music,
                  const MVSlideArrangement& show) {
    std::vector<Voice> voices = ListVoices(music, show);
    std::ranges::stable_sort(voices, {}, [](const Voice& voice) { return voice.now.start; });
    const std::map<std::string, double> silences = FindSilences(voices);
    for (auto voice = voices.begin(); voice != voices.end(); ++voice) {
        const auto silence = silences.find(GetPath(*voice));
        const double shortest = silence == silences.end() ? kBreath : silence->second;
        for (auto next = voice + 1; next != voices.end(); ++next) {
            const double both = GetSharedTime(voice->now, next->now);
            const bool wereTogether =
                voice->words != next->words && GetSharedTime(voice->before, next->before) >= kBreath;
            if (both < shortest || wereTogether) continue;
            for (const MVMusic* const words : {voice->words, next->words}) words->sounds[0]->flags |= kIsWords;
            if (FindClip(composition, show.pages[voice->home])) next->now = {voice->now.end, next->now.end + both};
        }
    }
}

// When the last voice from the timeline ends in a new row, if it was heard to its end before, and would be cut off.
double FindEndOfVoices(const std::vector<MVMusic>& music, const MVSlideArrangement& show) {
    const double pagesEnd = show.GetStart(show.row.size());
    double last = 0;
    for (const Voice& voice : ListVoices(music, show)) {
        const MVPage& page = show.pages[voice.home];
        const bool isSeen = voice.before.start < page.end - page.rest;  // something then
        const bool isCutOff = voice.before.end < show.end + 1 && voice.now.end > pagesEnd + show.tolerance;
        if (isSeen && isCutOff && !AreAddedWords(*voice.words)) last = std::max(last, voice.now.end);
    }
    return last;
}

// Lets new words follow others on that part of the page, and returns them all.
const MVMusic& AddWords(std::vector<MVMusic>& music, MVObject& sound, const MVSlideArrangement& show, size_t page,
                        const MVTimeSpan& part) {
    MarkVoices(music, show);
    MVMusic* const last = FindLastWords(music, show, page, part);
    if (!last) return music.emplace_back(std::vector{&sound}, true);
    sound.flags |= kFollowsWords;
    sound.origin = last->sounds.back()->GetEnd() - sound.inPoint;
    last->sounds.push_back(&sound);
    return *last;
}

// Each part of a photo, such as a detail, has words of its own. If those on a later one would begin before these have
// ended, it comes later.
void LetPartWait(const MVSourceComposition& composition, const std::vector<MVMusic>& music, const MVMusic& words,
                 size_t page, const MVTimeSpan& part, MVSlideArrangement& show) {
    if (part.end >= show.pages[page].end || FindClip(composition, show.pages[page])) return;
    double next = words.GetEnd();
    for (const MVMusic& other : music) {
        const bool isLater =
            AreAddedWords(other) && FindFirstPage(other, show) == page && other.GetStart() > part.end - 1;
        if (isLater) next = std::min(next, other.GetStart());
    }
    const size_t slide = FindSlideAtTime(show.slides, part.end - 1) - show.pages[page].slides.first;
    const int64_t way = FindFrameFrom(words.GetEnd() - next, composition.format.frameRate);
    show.row[page].lengths[slide] += static_cast<double>(way);
}

// Words follow those before them, or begin when the first ones did.
void CloseGaps(const MVMusic& words, const auto& isDeleted) {
    const MVObject& first = *words.sounds[0];
    const int64_t start = first.GetStart();
    const uint32_t wait = GetNote(first.GetTransform().GetScale().userData);
    int64_t silence = 0;
    bool isFirst = true;
    for (MVObject* const sound : words.sounds) {
        if (isDeleted(sound)) {
            silence += sound->duration;
            continue;
        }
        if (isFirst) {
            silence = sound->GetStart() - start;
            sound->flags &= ~kFollowsWords;
            SetNote(sound->GetTransform().GetScale().userData, wait);
        }
        MoveSound(*sound, -silence);
        isFirst = false;
    }
}

}  // namespace

bool PutWordsOnPage(MVSourceComposition& composition, MVObject& sound, MVSlideArrangement& show, bool isRecorded) {
    if ((isRecorded || !IsStereo(sound)) && static_cast<double>(sound.duration) <= kLongestSpeech)
        sound.flags |= kIsWords;
    if (show.pages.empty()) {  // it will follow them there
        if (IsSaid(sound) && std::ranges::any_of(composition.Objects(), IsSaid)) sound.flags |= kFollowsWords;
        return false;
    }
    const auto time = static_cast<double>(composition.currentTime);
    const size_t current = FindPageAtTime(show.pages, time);
    const MVPage& page = show.pages[current];
    const MVTimeSpan part = FindPart(composition, show.slides, page, time);
    // While the photo fades in, somebody may still speak about the one before it.
    const bool waits = part.start < page.seen && part.end > page.seen && IsHeardUntil(composition, show, current);
    sound.origin = RoundToInteger(waits ? page.seen : part.start) - sound.inPoint;
    if (!IsForPage(composition, sound, show, current, isRecorded)) {
        LetLastPhotoWait(composition, sound, show);
        return false;
    }
    const double length = GetTimeSpan(sound).GetLength();
    sound.flags |= IsForAll(composition, length, show, current) ? kIsSong : kIsWords;
    std::vector<MVMusic> music = ListMusic(composition, show);
    const MVMusic& words = AddWords(music, sound, show, current, part);
    LetPartWait(composition, music, words, current, part, show);
    KeepWordsApart(composition, music, show, current);
    const int64_t way = RoundToInteger(show.GetStart(current) - page.start);
    const double start = words.GetStart(), own = start - GetWaitForWords(words, show);
    const double from = show.row[current].wordsFrom;  // the first ones may have begun somewhat before their photo
    sound.origin += way + RoundToInteger((from > 0 ? std::max(page.start + from, own) : own) - start);
    RememberWaitForWords(sound, show);
    composition.currentTime += way;
    LengthenUntil(composition, show, show.row.size() - 1, GetTimeSpan(sound).end);
    return true;
}

void CloseSilence(const MVSourceComposition& composition, const std::vector<MVSerial>& deleted) {
    const MVSlideArrangement show = KeepSlides(composition);
    const auto isDeleted = [&](const MVObject* sound) { return std::ranges::count(deleted, sound->Serial()) > 0; };
    std::vector<MVObject*> songs;
    for (const MVMusic& each : ListMusic(composition, show)) {
        if (!each.isWords) std::ranges::copy(each.sounds, std::back_inserter(songs));
        if (AreAddedWords(each)) CloseGaps(each, isDeleted);
    }
    FillPlaceOfSong(composition, show, songs, isDeleted);
}

void StopWaiting(MVProject& project, MVSourceComposition& composition, const MVSlideArrangement& before) {
    MVSlideArrangement show = KeepSlides(composition);
    if (show.pages.empty()) return;
    const auto hasWaited = [&](const MVMusic& words) { return GetWaitForWords(words, show) > 0; };
    const auto isLonger = [](const MVObject& photo) { return HasOwnLength(photo) || photo.stillFrom > 0; };
    if (before.empty == 0) show.empty = 0;
    if (before.onlyWords <= show.onlyWords && std::ranges::none_of(composition.Objects(), isLonger) &&
        std::ranges::none_of(ListMusic(composition, show), hasWaited))
        return;
    ArrangeObjects(project, composition, show);
}

bool IsVoice(const MVMusic& music, const MVSlideArrangement& show) {
    const double length = music.GetSpan().GetLength();
    if (!music.isWords || IsStereo(*music.sounds[0]) || length < kShortestWords) return false;
    return length >= kShortestVoice || music.GetStart() < show.pages[FindFirstPage(music, show)].seen + kLatestVoice;
}

bool IsHeardWithOthers(const MVSourceComposition& composition, const MVObject& voice, const MVTimeSpan& time,
                       const MVSlideArrangement& show) {
    return std::ranges::any_of(ListMusic(composition, show), [&](const MVMusic& other) {
        const bool isSame = ShowSameFile(*other.sounds[0], voice) && other.sounds[0]->inPoint == voice.inPoint;
        return !isSame && IsVoice(other, show) && GetSharedTime(time, other.GetSpan()) >= kBreath;
    });
}

void MarkLongerVoice(const MVSourceComposition& composition, const MVObject& voice, int64_t duration,
                     const MVSlideArrangement& show) {
    const std::vector<MVMusic> music = ListMusic(composition, show);
    const auto isChanged = [&](const MVMusic& each) { return each.Has(voice) && IsVoice(each, show); };
    if (duration <= voice.duration || std::ranges::none_of(music, isChanged)) return;
    const MVTimeSpan before = GetTimeSpan(voice), now{before.start, before.start + static_cast<double>(duration)};
    for (const MVMusic& each : music) {
        const MVTimeSpan span = each.GetSpan();
        const bool isReached = GetSharedTime(now, span) >= kBreath && GetSharedTime(before, span) < kBreath;
        if (each.Has(voice) || (isReached && IsVoice(each, show))) each.sounds[0]->flags |= kIsWords;
    }
}

void KeepWordsApart(const MVSourceComposition& composition, const std::vector<MVMusic>& music, MVSlideArrangement& show,
                    std::optional<size_t> newPage) {
    if (std::exchange(show.areWordsApart, true)) return;
    ReturnOwnLengths(composition, show);
    if (show.isCopiedPage) return;
    if (newPage) show.row[*newPage].mayOverlap = false;
    LetVoicesEnd(composition, music, show);
    const bool hasTypedEnd = HasTypedEnd(composition, show);
    FindWaysOfWords(composition, music, show);
    const WordsOfPages words = ListAddedWords(music, show);
    LetWordsEnd(composition, words, newPage, show);
    LetSentencesGoOn(composition, words, show);
    SeparateWords(composition, words, newPage, show);
    SeparateWords(composition, ListSentences(composition, music, show), newPage, show);
    const double wordsEnd = std::exchange(show.wordsEnd, 0),
                 talesEnd = hasTypedEnd ? 0 : FindEndOfTales(composition, music, show);
    const bool hasLostPhoto = show.pages[show.row.back().source].hasLostPhoto;  // a new one will have its length
    const bool mayWait = !hasTypedEnd && !hasLostPhoto;
    const double voicesEnd =
        mayWait ? std::max(FindEndOfVoices(music, show), FindEndOfSentences(composition, music, show)) : 0;
    const double end = std::max({FindEndOfWords(words, newPage, show, hasTypedEnd), talesEnd, voicesEnd, wordsEnd});
    // The last page stays until all is said, though a song may go on.
    const double pagesEnd = show.GetStart(show.row.size());
    LengthenUntil(composition, show, show.row.size() - 1, end);
    show.empty = std::max(show.empty - (show.GetStart(show.row.size()) - pagesEnd), 0.0);
}

double GetLostLead(const MVObject& sound, double pageStart) {
    const uint32_t note = GetNote(sound.GetTransform().GetPosition().userData);
    const bool beginsWithPage = std::abs(GetTimeSpan(sound).start - pageStart) < 1;
    return beginsWithPage && note & kIsLead ? note & ~kIsLead : 0;
}

void RememberLostLead(MVObject& sound, double lead) {
    SetNote(sound.GetTransform().GetPosition().userData, lead > 0 ? static_cast<uint32_t>(lead) | kIsLead : 0);
}

double GetWaitForWords(const MVMusic& words, const MVSlideArrangement& show) {
    const auto wait = static_cast<double>(GetNote(words.sounds[0]->GetTransform().GetScale().userData));
    return words.GetStart() - show.pages[FindFirstPage(words, show)].start > wait - show.tolerance ? wait : 0;
}

void RememberWaitForWords(MVObject& sound, const MVSlideArrangement& show, double pause) {
    double wait = 0;
    for (size_t i = 0; i < show.row.size(); ++i) {
        const double from = show.row[i].wordsFrom;
        if (from > 0 && IsSame(GetTimeSpan(sound).start, show.GetStart(i) + from)) wait = std::max(from - pause, 0.0);
    }
    SetNote(sound.GetTransform().GetScale().userData, RoundToInteger(wait));
}

std::vector<MVObject*> ListWordsBehind(const MVSourceComposition& composition, const MVObject& words,
                                       const MVSlideArrangement& show) {
    std::vector<MVObject*> next;
    for (const MVMusic& music : ListMusic(composition, show)) {
        if (!music.Has(words) || !AreAddedWords(music)) continue;
        std::ranges::copy_if(music.sounds, std::back_inserter(next),
                             [&](const MVObject* each) { return each->GetStart() > words.GetStart(); });
    }
    return next;
}

void LetWordsWait(MVProject& project, MVSourceComposition& composition, const MVObject& words,
                  const std::vector<MVObject*>& next, int64_t way) {
    for (MVObject* const each : next) MoveSound(*each, way);
    MVSlideArrangement show = KeepSlides(composition);
    if (show.pages.empty()) return;
    // They may begin with the next page until their own one gets longer.
    for (MVObject* const each : next) SetNote(each->GetTransform().GetScale().userData, std::max<int64_t>(way, 0));
    KeepWordsApart(composition, ListMusic(composition, show), show, show.FindFirstPage(GetTimeSpan(words)));
    ArrangeObjects(project, composition, show);
}

std::optional<size_t> FindLaterPage(const MVMusic& speech, const std::vector<MVMusic>& all,
                                    const MVSlideArrangement& show) {
    if (speech.sounds.size() > 1) return {};  // several sentences were recorded for their page
    const MVTimeSpan words = speech.GetSpan();
    const auto isReply = [&](const MVMusic& other) {
        const double start = other.GetStart();  // it may have waited until these had ended
        return AreAddedWords(other) && start > words.start && start < words.end + 1 &&
               !AreOfOneRecording(*other.sounds[0], *speech.sounds[0]);
    };
    if (AreAddedWords(speech) && std::ranges::any_of(all, isReply)) return {};
    const auto staysElsewhere = [&](const MVMusic& other) {  // on a copy of its page
        const size_t page = show.FindFirstPage(other.GetSpan());
        const MVObject &sound = *speech.sounds[0], &same = *other.sounds[0];
        return ShowSameFile(same, sound) && same.inPoint == sound.inPoint && same.duration == sound.duration &&
               std::ranges::count(show.row, page, &MVNewPage::source) > 0;
    };
    if (std::ranges::any_of(all, staysElsewhere)) return {};
    const double wait = GetWaitForWords(speech, show);  // they are only heard later for that reason
    const MVTimeSpan span{words.start - wait, words.end - wait};
    const size_t first = show.FindFirstPage(span), last = show.FindHome(span).last;
    const MVSlideRange own = show.GetPagesLike(first);
    const auto isLater = [=](const MVNewPage& each) { return each.source > first && each.source < last; };
    const auto next = std::ranges::find_if(show.row, isLater);
    if (next == show.row.end() || 2 * GetSharedTime(span, show.GetTime(own)) >= span.GetLength()) return {};
    return static_cast<size_t>(next - show.row.begin());
}
