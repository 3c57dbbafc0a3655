// The slides of a composition in a new arrangement: in another order, with other lengths, some twice, some gone.
#pragma once

#include <functional>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "editor/commands/slide_list.h"
#include "editor/edit.h"

// A new slide. `source` is the index of the existing slide that it repeats.
struct MVNewSlide {
    size_t source;
    double length;
};

struct MVSlideArrangement {
    std::vector<MVSlide> before;
    std::vector<MVSlideRange> groups;     // see GroupSlides
    std::vector<MVOverlap> overlaps;      // see ListOverlaps
    std::vector<const MVObject*> sounds;  // by their starts
    std::vector<MVNewSlide> after;
    double tolerance = 0;      // see GetSlideTolerance
    MVSlideRange copied;       // those of `before` that are there twice
    bool hasAllKeys = false;   // adds keys even for properties without any; needed if there were no slides
    bool isSlideShow = false;  // of images or videos

    double GetBegin() const { return before.front().start; }
    double GetEnd() const { return GetStart(after.size()); }
    double GetStart(size_t slide) const;          // of a new slide
    double GetOverlap(size_t slide) const;        // how long the picture before a new slide goes on behind its own
    double GetPictureLength(size_t slide) const;  // of a new slide, together with others of the same picture
    MVTimeSpan GetSpan(const MVObject& object) const { return GetOwnSpan(object, overlaps, tolerance); }
    bool KeepsOrder() const;
};

MVSlideArrangement KeepSlides(const MVSourceComposition& composition);  // all of them as they are

// In a show whose photos fade into each other, a new one does so, too, instead of fading from the background.
void AddFade(const MVObject& photo, MVSlideArrangement& slides);

// Moves the objects and their keys. `changeFirst` is called before that.
using MVChangeFirst = std::function<void(MVEdit& edit)>;
LResult ArrangeSlides(LTaskContext& task, MVEditorSession& session, const MVSlideArrangement& slides, MVEdit&& edit,
                      const MVChangeFirst& changeFirst = {});

// For objects that come, go or change their length

// The longest time that the object can be shown or played. If its file was replaced by a shorter clip, it already lasts
// longer, and shows the last frame.
int64_t GetLongestDuration(const MVObject& object);
void SetTimeSpan(MVObject& object, int64_t start, int64_t end);

// Sounds keep their lengths, also if they last longer than the show.
void SetDurationOfPictures(MVProject& project, MVSourceComposition& composition, int64_t duration);

// A title for the whole show may appear somewhat later than the first picture, or disappear before the last one does.
// What is visible on less than half of these is a caption, which stays with its pictures.
bool IsOnAllSlides(const MVTimeSpan& span, const MVSlideArrangement& slides);

// Songs that follow each other are one piece of music, and so are the parts of a song that was cut.
struct MVMusic {
    const MVObject *first, *last;  // the sound itself if it is alone
    bool isWords;                  // true if it belongs to the slide at which it begins, and isn't music
    double GetStart() const { return static_cast<double>(first->GetStart()); }
    double GetEnd() const { return static_cast<double>(last->GetEnd()); }
};
MVMusic FindMusic(const MVObject& sound, const MVSlideArrangement& slides);

// Lengthens or shortens something that lasts for the whole show. Its fades keep their distance from both ends.
void LastUntil(MVObject& object, int64_t end, const MVSlideArrangement& slides);
