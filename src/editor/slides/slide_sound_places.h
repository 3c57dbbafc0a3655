// Finds the places of sounds in the new row of pages: words go with their page, and music goes on below all of them.
#pragma once

#include <optional>
#include <vector>

#include "editor/slides/slide_keys.h"
#include "editor/slides/slide_music.h"
#include "editor/slides/slide_row.h"

class MVSoundPlaces {
public:
    // `all` is what ListMusic returns.
    MVSoundPlaces(const MVSourceComposition& composition, const MVSlideArrangement& show, const MVSlideRow& row,
                  const std::vector<MVMusic>& all)
        : composition_(composition), show_(show), row_(row), all_(all) {}

    // Several places for words on a copied page, and none if they go with a deleted one
    std::vector<MVPlacement> Place(const MVObject& sound, const MVMusic& music) const;
    // By how much words begin later on that page than on its source, as they wait until its photo has faded in; or
    // earlier, as it is there at once.
    double GetWayByFade(size_t page, const MVMusic& words) const;

private:
    struct SoundStart {
        double time;
        MVSlideRange pages = {};  // the new one that repeats theirs; none if they aren't heard with it
        double way = 0;           // see GetWayByFade
    };
    // For what begins behind the last page, and belongs to none
    MVPlacement PlaceBehindPages(const MVObject& sound, const MVMusic& music) const;
    // How long words would only wait for the fade of their photo, if they wait for others there
    std::optional<double> GetWaitBehindWords(size_t page, const MVMusic& words) const;
    std::optional<size_t> FindStartOfTale(size_t home) const;  // none if it begins like other music
    std::vector<SoundStart> FindStarts(const MVMusic& music) const;
    // True if the existing page got too short for the time that the words had on it. They may have it again.
    bool IsEarlier(const MVMusic& words, size_t source) const;
    size_t FindHomeOf(const MVMusic& music) const;
    double FindStartBehindFirst(double start) const;
    // On a page that repeats theirs. If it is shorter now, words still wait for the end of those before them.
    double FindStartOn(size_t page, const MVMusic& music) const;
    // When the last words from an earlier page end that had ended before these began; 0 if there are none
    double FindEndOfWordsBefore(size_t page, const MVMusic& music) const;
    double MapStart(size_t page, const MVMusic& music) const;  // the same, whatever else is heard there
    // The new time of a film's start or end, where the user has cut songs off. None if there is no film then, or if it
    // comes first now.
    std::optional<double> MoveWithFilm(double time, double MVTimeSpan::*edge) const;
    // For one that lasts until the end of the show: that, or before, when another song begins that has waited behind
    // it. `unheardEnd` is its own end if that lies beyond the show, and else 0: the user may still drag it back.
    double FindEndOfSong(const MVMusic& song, double unheardEnd) const;
    // For one that isn't heard since the show was made shorter: if it ended with a hidden slide, it does so again.
    double FindHiddenEnd(const MVTimeSpan& song) const;

    const MVSourceComposition& composition_;
    const MVSlideArrangement& show_;
    const MVSlideRow& row_;
    const std::vector<MVMusic>& all_;
};
