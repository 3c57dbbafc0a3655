// Music that is lower while somebody speaks, or while a film with its own sound is shown.
#pragma once

#include <optional>
#include <set>
#include <vector>

#include "editor/slides/slide_music.h"
#include "editor/slides/slide_parts.h"
#include "editor/slides/slide_volume.h"
#include "model/clipboard.h"

// Keys from `first` up to `last`, which isn't one of them, between which the music is lower
struct MVLowerKeys {
    size_t first, last;
    bool fromStart = false, untilEnd = false;  // then the music isn't louder before, or after
};

// What the user has lowered under words, or under a film, is lower wherever these are heard now.
class MVLoweredMusic {
public:
    MVLoweredMusic(const MVSourceComposition& composition, const MVSlideArrangement& show,
                   const std::vector<MVMusic>& all);
    // Call it when all has its new time.
    void Follow(const MVSourceComposition& composition, const MVDividedObjects& divided,
                const MVSlideArrangement& show) const;
    // True if the music is also low long before the first of the words for which it is, or behind the last one.
    bool LastsLonger() const { return lastsLonger_; }
    // Lowers the music here for those that were pasted, as it was for their originals. These may be gone.
    void LowerForCopies(const MVSourceComposition& composition, const MVClipboard& clipboard,
                        const std::vector<MVSerial>& pasted) const;
    // How much lower the music is for what is heard on that page
    MVSongVolume::Keys ListFor(const MVTimeSpan& page) const;

private:
    using Keys = MVSongVolume::Keys;
    struct Heard {
        explicit Heard(const MVObject& object);
        Heard(const MVTimeSpan& span, size_t drawnPage) : span(span), drawnPage(drawnPage) {}
        std::vector<MVObject*> FindIn(const MVSourceComposition& composition, const MVDividedObjects& divided) const;
        std::vector<MVTimeSpan> FindTimesIn(const MVSourceComposition& composition, const MVDividedObjects& divided,
                                            const MVSlideArrangement& show) const;

        MVSerial serial = 0;
        const MVTransform* transform = nullptr;
        double origin = 0;
        MVTimeSpan span;
        std::optional<size_t> drawnPage;  // instead of an object: copied pages may share all that is there
    };
    struct Song : Heard {
        explicit Song(const MVObject& song) : Heard(song) {}
        double level = 0;                            // where it is loudest
        std::optional<MVKeyedValue<double>> volume;  // without what is lowered, if anything is
    };
    struct Placed {
        MVTimeSpan span;  // now
        const Heard* heard;
    };
    struct Dip {
        std::vector<Keys> PlaceUnder(std::vector<Placed> all) const;

        size_t song;
        Keys keys;                 // at times of the composition; the first and last ones are as loud as the music
        std::vector<Heard> under;  // in order of time
        bool isOnPhoto = false;    // and not for its words: then it keeps its time there
        bool untilEnd = false;     // the music stays low then, if these are still on the last page
        std::vector<double> step;  // the times of the song's own keys if it stays quieter from there on
    };
    // Those for which the music is lower between these keys, which have times of the composition
    static std::vector<Heard> FindUnder(const std::vector<Heard>& all, const MVLowerKeys& lower, const MVTimeSpan& song,
                                        const Keys& keys);
    // Finds for what the music is lower there, and returns when the last of that ends.
    double FindReasons(const MVLowerKeys& lower, const MVTimeSpan& song, Dip& dip) const;
    // Perhaps words or films were deleted. Others may be left there, unless the music is lower still under these, or
    // only a photo.
    void FindReasonsLeft(const MVLowerKeys& lower, Dip& dip) const;
    // The same if the music stays low until its end, or that of the show: perhaps for the last photo. Returns when that
    // ends.
    double FindLastPhoto(const MVTimeSpan& song, Dip& dip) const;
    void FindDips(const MVObject& sound);
    // Takes them out of the volume, or only one for the last photo. Keys that may no longer be needed are added to
    // `ends`.
    void TakeDips(const Song& song, const MVSongVolume& volume, bool onlyForPhoto, MVKeyedValue<double>& without,
                  std::set<MVKeyId>& ends);
    // Where the song stays quieter from some words on, it does so when these have moved together with all that is
    // before and behind them.
    void MoveSteps(const MVSourceComposition& composition, const MVDividedObjects& divided,
                   const MVSlideArrangement& show, const Song& song, MVObject& part) const;
    // True for a song that the user has left as loud as it was, such as the sea beside the music.
    bool WasLoudDuring(const Dip& dip, MVSerial song) const;

    std::vector<std::vector<Heard>> reasons_;  // words, films, and both
    std::vector<Heard> photos_;                // and what was drawn on slides without one
    std::vector<Song> songs_;
    std::vector<Dip> dips_;
    bool lastsLonger_ = false;
    const double end_;  // of the show
};
