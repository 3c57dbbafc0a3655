// The slides of a composition. A new slide begins wherever a visible property has a key, and with a photo or title that
// was added later.
#pragma once

#include <functional>
#include <vector>

#include "model/composition.h"

struct MVTimeSpan {
    double start = 0, end = 0;  // composition time, in milliseconds
    double GetLength() const { return end - start; }
    bool operator==(const MVTimeSpan&) const = default;
};
using MVSlide = MVTimeSpan;

// Slides or pages that follow each other: from `first` up to `last`, which isn't one of them.
struct MVSlideRange {
    size_t first = 0, last = 0;
    size_t Count() const { return last - first; }
    bool Has(size_t slide) const { return slide >= first && slide < last; }
    bool operator==(const MVSlideRange&) const = default;
};

std::vector<MVSlide> ListSlides(const MVSourceComposition& composition);          // in order of time
size_t FindSlideAtTime(const std::vector<MVSlide>& slides, double milliseconds);  // the first one if it is too early

// For the functions that change slides

struct MVSlideLook {  // a property whose keys make slides
    MVPropertyId id;
    bool isState;  // if true, each slide has a key for it, so that changes on one slide don't affect others
};
constexpr MVSlideLook kSlideLooks[] = {
    {MVPropertyId::Position, true},     {MVPropertyId::Anchor, false},   {MVPropertyId::Scale, true},
    {MVPropertyId::Rotation, true},     {MVPropertyId::Opacity, false},  {MVPropertyId::VertexPath, true},
    {MVPropertyId::FillColor, false},   {MVPropertyId::Gradient, false}, {MVPropertyId::StrokeColor, false},
    {MVPropertyId::StrokeWidth, false},
};

MVAnimationBase* FindLook(MVObject& object, MVPropertyId id);  // null if it has no such property

bool HasSlideKeys(const MVObject& object);
// True if it changes during that time, and not only at its start.
bool ChangesWithin(MVObject& object, const MVTimeSpan& span);
// Calls `action` for each key that makes a slide, with its time in the composition.
void VisitSlideKeys(const MVSourceComposition& composition,
                    const std::function<void(MVObject& object, MVPropertyId look, MVKey& key, double time)>& action);
// True for a key beyond the ends of a part that moves where it was divided, or at the end of a slide that was the last
// one: it begins no slide.
bool IsOfOtherPart(const MVObject& object, MVAnimationBase& look, const MVKey& key);
bool HasOnlyFades(const MVSourceComposition& composition);   // then a film is a page, and no background of drawings
size_t CountStateKeys(const MVObject& object, double time);  // of its place, size and rotation, for that time
// True if its state has keys then, as on slides that were copied. The user may have deleted one of them.
bool HasPose(MVObject& object, double time);

// Those with a single key that animates nothing, but begins a slide: at the start of the object, or before it if that
// was cut off later.
std::vector<MVAnimationBase*> FindSlideMarks(MVObject& object);

// Without photos, only keys make slides, and may be those of an object that isn't there. What begins together with a
// slide gets a key, so that the slide doesn't go with another object.
void MarkSlides(const MVSourceComposition& composition, const std::vector<MVSlide>& slides);
// Takes back the marks of slides from objects that aren't there, for example before these are moved.
void UnmarkSlides(const MVSourceComposition& composition);
bool IsMarkOfOther(const MVKey& key);  // of such a slide

MVTimeSpan GetTimeSpan(const MVObject& object);
double GetSharedTime(const MVTimeSpan& a, const MVTimeSpan& b);  // negative if there is a gap between them
// Users who set the ends of an object by eye go somewhat beyond what it belongs to: by up to a quarter of its length.
bool IsMostlyWithin(const MVTimeSpan& span, const MVTimeSpan& other);
bool IsAnythingSeen(const MVSourceComposition& composition, const MVTimeSpan& span);
bool IsThereFor(const MVObject& object, const MVTimeSpan& all, double tolerance);
bool IsSound(const MVObject& object);
bool IsNeverSeen(const MVObject& object);                           // a sound, or only a parent of others
bool IsPicture(const MVObject& object);                             // an image or a video
bool IsPlayed(const MVObject& object);                              // a clip: a video, a sound or a nested composition
bool ShowSameFile(const MVObject& object, const MVObject& other);   // or play it; false if one of them has none
bool HaveSamePlace(const MVObject& object, const MVObject& other);  // when they begin
bool IsPlayedToItsEnd(const MVObject& object);                      // a clip that has nothing more to show
// True if the show ends together with a song that isn't cut off: it may have got longer for that.
bool LastsForSong(const MVSourceComposition& composition);

// Differences of up to a frame don't count. Times are rounded to milliseconds.
double GetSlideTolerance(const MVSourceComposition& composition);

// When all that is seen ends, if it is there from the start to that time: then it is a single slide. 0 for a film, with
// scenes that follow each other, or a clip: a short slide would show only a moment of it. Music grows with the slides.
double FindStillEnd(const MVSourceComposition& composition);
