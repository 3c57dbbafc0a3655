// The slides of a composition, and what is visible on them. A new slide begins wherever a visible property has a key.
#pragma once

#include <vector>

#include "model/composition.h"

struct MVSlide {
    double start = 0, end = 0;  // in milliseconds
    double GetLength() const { return end - start; }
    bool operator==(const MVSlide&) const = default;
};

// Slides that follow each other: from `first` up to `last`, which isn't one of them.
struct MVSlideRange {
    size_t first = 0, last = 0;
    size_t Count() const { return last - first; }
    bool Has(size_t slide) const { return slide >= first && slide < last; }
    bool operator==(const MVSlideRange&) const = default;
};

std::vector<MVSlide> ListSlides(const MVSourceComposition& composition);          // in order of time
size_t FindSlideAtTime(const std::vector<MVSlide>& slides, double milliseconds);  // the first one if it is too early
struct MVTimeSpan {
    double start, end;  // in composition time
    double GetLength() const { return end - start; }
};

// An image or video with keys of its own, for example for a fade, fills several slides. They are moved, copied and
// deleted together. Returns for each slide the ones that it belongs to.
std::vector<MVSlideRange> GroupSlides(const MVSourceComposition& composition, const std::vector<MVSlide>& slides);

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

// Those with a single key that animates nothing, but begins a slide: at the start of the object, or before it if that
// was cut off later.
std::vector<MVAnimationBase*> FindSlideMarks(MVObject& object);

MVTimeSpan GetTimeSpan(const MVObject& object);

// Pictures may overlap, for example while one fades into the next. That time belongs to the slides of the later one.
struct MVOverlap {
    double start, end;
    MVSerial inFront;  // the later picture if it covers the other one, else 0
};
std::vector<MVOverlap> ListOverlaps(const MVSourceComposition& composition, const std::vector<MVSlide>& slides);
// Without the time that it spends on the slides of other pictures.
MVTimeSpan GetOwnSpan(const MVObject& object, const std::vector<MVOverlap>& overlaps, double tolerance);

bool IsSound(const MVObject& object);
bool IsPicture(const MVObject& object);  // an image or a video

// Differences of up to a frame don't count. Times are rounded to milliseconds.
double GetSlideTolerance(const MVSourceComposition& composition);
// The slides on which something is visible during that time.
MVSlideRange FindSlides(const std::vector<MVSlide>& slides, const MVTimeSpan& span, double tolerance);
// The slides that are filled by what is visible during that time; an empty range if it begins or ends within one.
MVSlideRange FindFilledSlides(const std::vector<MVSlide>& slides, const MVTimeSpan& span, double tolerance);
