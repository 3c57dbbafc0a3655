// Where songs begin in a slide show: one after the other.
#pragma once

#include <functional>
#include <optional>

#include "editor/slides/slide_music.h"

// New songs follow each other, also beyond the end of the show, which may still get longer. The last one ends with it,
// and what fills a gap with the next song. While there is at most one slide, a song also waits for the end of those
// that were there before.
void PlaceSongs(const MVSourceComposition& composition, const std::vector<MVObject*>& songs);

// The next song begins when the deleted one did, and others follow it, but only if it has replaced that, or has waited
// behind the end of the show. The last one still ends with the show.
void FillPlaceOfSong(const MVSourceComposition& composition, const MVSlideArrangement& show,
                     const std::vector<MVObject*>& songs, const std::function<bool(const MVObject*)>& isDeleted);

// The page of a film that begins or ends then, where the user has cut songs off, so that only the film is heard
std::optional<size_t> FindFilm(const MVSourceComposition& composition, const MVSlideArrangement& show, double time,
                               double MVTimeSpan::*edge);

// A voice that was recorded together with a film, and cut into parts with it in the timeline, is the sound of these
// parts: it ends with them, whatever length they get.
void CutVoicesOfFilms(const MVSourceComposition& composition, const MVSlideArrangement& show);

// Music fades out where the show ends, whichever song is heard then.
class MVClosingFade {
public:
    MVClosingFade(const MVSourceComposition& composition, const std::vector<MVMusic>& all);
    void Follow(const MVSourceComposition& composition) const;  // when the show and its songs have their new times

private:
    MVObject* FindLastSong(const MVSourceComposition& composition) const;  // null if several are heard together

    std::vector<MVSerial> songs_;
    MVSerial last_ = 0;           // that has faded out until now
    bool beganWithFade_ = false;  // and was only heard then, together with the end of the one before it
};
