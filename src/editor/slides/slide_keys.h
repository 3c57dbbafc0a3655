// The keys of an object that comes to other slides, or whose slides get other lengths.
#pragma once

#include "editor/slides/slide_arrangement.h"

// How the keys of an object follow it to its new place
enum class MVKeyMove {
    BySlide,   // each goes along with the slide on which it lies
    Together,  // by the same time, as the object is on the same slides as before, or on none
    WithEnds,  // it begins or ends elsewhere on its page now, and what changes there goes along
    AsPart,    // it moves where it was divided: each part has all keys, and shows its part of the way
};

// An object, or a copy of it, on pages that follow each other in the new row.
struct MVPlacement {
    struct Slide {
        size_t source;
        double length;
        bool beginsPage;
    };
    MVTimeSpan from, to;         // what is shown of the object, and when
    std::vector<Slide> slides;   // empty if it is on none
    MVSlideRange pages;          // the new ones
    double begin = 0;            // of these slides
    bool hasSameSlides = false;  // true if they were together before, with the same lengths: it needs no new keys
    MVKeyMove keys = MVKeyMove::BySlide;
    bool isShowInOrder = false;  // true if all pages of the show keep their order: what has keys needs no others
    double fadeOut = 0;          // how long it is still there after its last slide
    double fadePace = 1;         // how much longer that is than before
    bool fadesOverNext = false;  // of a clip, which then needs AdaptFadeOut
    double endWay = 0;           // by which its end moves beyond that slide, with what changes there
    bool isPhoto = false;        // of these pages
    bool takesEndAlong = false;  // what it shows after its last slide goes along
    bool losesNextPose = false;  // another slide follows now: it doesn't move on to its next pose
    bool endedThere = false;     // it ended there before, too: only its state can have led on to the next slide
    double wait = 0;             // see RememberWaitForFade
    double ownDuration = 0;      // of a caption; see RememberOwnDuration
    double restBehindEnd = 0;    // how much longer than the show it lasts, as it was made for a longer one
};

// Sets the time of the object, which was there during `span`, and of its keys.
void PlaceObject(MVObject& object, const MVTimeSpan& span, const MVSlideArrangement& show,
                 const MVPlacement& placement);
// What gets another pace may have keys between two milliseconds. As slides are moved by whole ones, they would begin
// others of less than a millisecond.
void PutOnMilliseconds(MVAnimationBase& look);
// Brings keys that lie behind that object time to it.
void EndKeysAt(MVAnimationBase& look, double end);
// It no longer moves on to a pose that was deleted on the next slide.
void DropWaysToDeleted(MVObject& object);
// Lets it end then, together with the fade at its end.
void SetEnd(MVObject& object, int64_t end);

// For notes that only count until something gets another time: never 0, and in the bits of kPhotoMark
uint32_t GetMarkOfTime(double time);

// On a slide that gets too short for it, something appears earlier. Until the user moves it, it remembers when it did
// so before: after that time from the start of its page, in milliseconds. Now it does so after `now`.
double GetOwnTime(const MVObject& object, double now);
bool HasOwnTime(const MVObject& object, double now);
void RememberOwnTime(MVObject& object, double now, double own);
// What a bar has lost beyond the end of the composition when it turned round, at its normal speed, in milliseconds. It
// comes back with the old direction, unless the user has given the bar another length.
double GetLostEnd(const MVObject& object);
void RememberLostEnd(MVObject& object, double lost);
// The same for how long a caption lasts on a page that isn't too short for it, in milliseconds; 0 if nothing is noted
double GetOwnDuration(const MVObject& caption);
void RememberOwnDuration(MVObject& caption, double own);

// Lengthens or shortens something that lasts for the whole show. Its fades keep their distance from both ends.
void LastUntil(MVObject& object, int64_t end, const MVSlideArrangement& show);
