#include "editor/commands/slide_sounds.h"

#include <algorithm>
#include <cmath>

#include "editor/commands/slide_music.h"
#include "model/time_math.h"

namespace {

constexpr double kShortestSong = 5000;  // in milliseconds; as much of it must be heard

// Where a new song can be heard: after earlier ones, or where one was deleted between them. If hardly any time is left,
// it begins with the show.
MVTimeSpan FindSilence(const MVSourceComposition& composition, const MVSlideArrangement& show, double from = 0) {
    constexpr double kShortestGap = 20'000;
    MVTimeSpan silence{from, HUGE_VAL};
    for (const MVMusic& music : ListMusic(composition, show)) {
        if (music.isWords || show.pages.empty()) continue;
        if (music.GetStart() - silence.start >= kShortestGap) {
            silence.end = music.GetStart();
            break;
        }
        silence.start = std::max(silence.start, music.GetEnd());
    }
    const bool isFull = from == 0 && silence.start + kShortestSong > static_cast<double>(composition.duration);
    return isFull ? MVTimeSpan{0, HUGE_VAL} : silence;
}

// A new sound begins with the current page if it is short, or if there is music already. But if that ends early, what
// is as long as a song goes on with it. What is heard on nearly all photos of a short show is music, too.
bool AreNewWords(const MVSourceComposition& composition, const MVTimeSpan& span, const MVSlideArrangement& show,
                 size_t current, bool hasPhotos) {
    constexpr double kUsualSong = 60'000;  // in milliseconds
    const MVPage& last = show.pages.back();
    const bool isOnAll = current == 0 && show.pages.size() > 1 && span.end > (last.start + last.end) / 2;
    if (!(hasPhotos && isOnAll) && span.GetLength() <= kLongestSpeech) return true;
    if (span.GetLength() <= 2 * show.row[current].GetLength() && AreWords(span, show)) return true;
    if (span.GetLength() >= kUsualSong && FindSilence(composition, show).start > 0) return false;
    const auto isMusicThen = [&](const MVMusic& music) {
        return !music.isWords && music.GetStart() <= span.start && music.GetEnd() >= span.end;
    };
    return std::ranges::any_of(ListMusic(composition, show), isMusicThen);
}

}  // namespace

bool PutWordsOnPage(const MVSourceComposition& composition, MVObject& sound, MVSlideArrangement& show) {
    if (show.pages.empty()) return false;
    const size_t current = FindPageAtTime(show.pages, static_cast<double>(composition.currentTime));
    const MVPage& page = show.pages[current];
    const bool hasPhotos = page.photo && !page.isTitle;
    sound.origin = RoundToInteger(page.start) - sound.inPoint;
    const MVTimeSpan span = GetTimeSpan(sound);
    if (!AreNewWords(composition, span, show, current, hasPhotos)) return false;
    sound.flags |= kIsWords;
    const size_t last = hasPhotos ? show.pages.size() - 1 : current;
    const double rest = span.end - show.GetStart(last + 1);
    if (rest > 0) show.row[last].SetLength(show.row[last].GetLength() + rest);
    return true;
}

void KeepFadeOut(const MVSourceComposition& composition, MVObject& sound, const MVTimeSpan& before, double showBefore) {
    constexpr double kAtEnd = 1000;  // in milliseconds; the longest silence after a fade
    const MVTimeSpan now = GetTimeSpan(sound);
    const double heard = std::min(before.end, showBefore) - before.start,
                 heardNow = std::min(now.end, static_cast<double>(composition.duration)) - now.start;
    const auto old = sound.GetVolume().Keys();
    std::vector<MVAnimationKey<double>> keys(old.begin(), old.end());
    const double end = static_cast<double>(sound.inPoint) + heard;
    if (heard == heardNow || heardNow <= 0 || keys.empty() || std::abs(keys.back().time - end) > kAtEnd) return;
    auto fade = keys.end() - 1;
    while (fade != keys.begin() && fade[-1].value > fade->value) --fade;
    if (fade == keys.end() - 1) return;
    for (auto key = fade; key != keys.end(); ++key) key->time += heardNow - heard;
    const double start = fade->time;
    keys.erase(std::find_if(keys.begin(), fade, [=](const MVKey& key) { return key.time >= start; }), fade);
    sound.GetVolume().ReplaceKeys(std::move(keys));
}

void PlaceSongs(const MVSourceComposition& composition, const std::vector<MVObject*>& songs) {
    const MVSlideArrangement show = KeepSlides(composition);
    MVTimeSpan silence = FindSilence(composition, show);
    for (MVObject* const song : songs) {
        // Who begins with a short sound may add the slide for it later.
        if (!show.pages.empty() || song->duration > kLongestSpeech) song->flags |= kIsSong;
        const bool isLast = song == songs.back() && silence.start < show.end;
        const double length = static_cast<double>(song->duration), end = isLast ? show.end : silence.start + length;
        SetTimeSpan(*song, RoundToInteger(silence.start), RoundToInteger(std::min(end, silence.end)));
        silence.start = GetTimeSpan(*song).end;
        if (silence.end - silence.start < kShortestSong) silence = FindSilence(composition, show, silence.end);
    }
}
