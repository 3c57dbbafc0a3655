// What is pasted in the storyboard, before it gets its place there.
#pragma once

#include <map>
#include <utility>
#include <vector>

#include "editor/slides/slide_arrangement.h"
#include "editor/slides/slide_music.h"
#include "model/clipboard.h"

// The pasted objects as a show of their own, so that their keys don't make slides yet
struct MVPastedShow {
    MVPastedShow(MVSourceComposition& composition, const std::vector<MVObject*>& pasted);
    // The photo with which an object was copied: the last one that began before it, or soon after
    const MVObject& FindPhotoOf(const MVObject& object) const;

    MVSourceComposition objects;
    std::vector<MVObject*> photos;          // in order of time
    MVObject* slide = nullptr;              // stands for one that was copied with all that is on it
    bool areSlides = false;                 // such a one, or all slides of a show without photos
    std::map<MVSerial, MVString> headings;  // what texts over all slides said on that one, by their keys
    // What lay in front of something that is on all slides, such as a name on a bar
    std::vector<std::pair<MVSerial, std::vector<MVObject*>>> inFront;
    double tolerance;  // a photo or slide may last for a single frame
};

// Pages that have lost their photo, each with the pasted one that takes its place
using MVFilledPages = std::map<size_t, MVSerial>;

// Objects, and their originals

// True for a sound that was added as words
inline bool AreWords(const MVObject* object) { return object->flags & kIsWords; }
void MoveObjects(MVSourceComposition& from, const std::vector<MVObject*>& objects, MVSourceComposition& to,
                 const MVObject* behind = nullptr);

// Instead of the pasted object. What is attached to that follows the original.
void UseOriginal(MVPastedShow& pasted, MVObject& object, MVObject& original);

bool IsMarkOfSlide(const MVObject& object);  // true for a parent that stands for a copied slide

// The words from which the object was copied, if they are still there
MVObject* FindWordsThatStayed(const MVClipboard& clipboard, const MVSourceComposition& composition,
                              const MVObject& copy);

// The object from which the copy was made; or in another version of the film, its other copy; or else the same picture
// or text at the same place, if it lasts through the show, such as a logo. Null if there is none.
MVObject* FindOriginal(const MVClipboard& clipboard, const MVSourceComposition& composition,
                       const MVSlideArrangement& show, const MVObject& copy);

bool LastsThroughShow(const MVObject& object, const MVSlideArrangement& show, const std::vector<MVMusic>& music);

// True for a heading over several photos, for example. New slides may bring a part of it.
bool LiesOverPhotos(const MVObject& object, const MVSlideArrangement& show, size_t fewest);

// Pages

// The words go along, unless something else has taken their slide, or fills it: then they stay, and aren't doubled.
// What has lost its photo closes if nothing else is left there.
void TakeWordsAlong(const MVClipboard& clipboard, MVPastedShow& pasted, MVSourceComposition& composition,
                    const MVFilledPages& filled, MVSlideArrangement& show);

// Adds pages to the row in front of `place`, or instead of those that they fill.
void AddPastedPages(const MVSlideArrangement& added, const MVFilledPages& filled, size_t place,
                    MVSlideArrangement& show);

// Photos and captions may have keys from before their start.
void LeaveOutBefore(const MVObject& first, double tolerance, MVSlideArrangement& added);
