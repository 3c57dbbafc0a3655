// Which pictures of a slide show are its photos, and what is seen of those that lie over each other.
#pragma once

#include "editor/slides/slide_list.h"

MVRectangle FindBox(const MVObject& object, int64_t time);    // of the object
MVRectangle FindBox(const MVObject& object);                  // in the middle of its time: it may fly in, and out
bool Overlap(const MVObject& object, const MVObject& other);  // then, if they were there together
// Such as a way on a map, a frame, or a ray of light from top to bottom: it makes no text illegible.
bool MayLieBelowText(const MVObject& object);

// False for images and videos that are always small, and for sketches, which are in front of slides.
bool IsLargePicture(const MVSourceComposition& composition, const MVObject& object);
bool HasLargePicture(const MVSourceComposition& composition, const MVTimeSpan& span);
// True for a ground that was drawn over all of the frame: nobody would see a photo behind it.
bool CoversFrame(const MVSourceComposition& composition, const MVObject& object);
// True, too, for a nested composition that has such a ground, or a photo
bool HidesPhotos(const MVSourceComposition& composition, const MVObject& object);

// Lets a photo remember that it fills a page, though it may get smaller than what lies on it; or a caption, that it lay
// on a photo which was deleted in the timeline.
void RememberPhoto(MVObject& object);
bool RemembersPhoto(const MVObject& object);
void RememberPhotos(const MVSourceComposition& original, const MVSourceComposition& copy);  // of a whole composition
bool LayOnPhoto(const MVObject& caption);                                                   // that was deleted there
// True for a large picture, and for a small one that had a page when slides were last arranged, but not for the
// background of drawn slides.
bool IsPhoto(const MVSourceComposition& composition, const MVObject& object);
// True for another photo on the same page, side by side with it as in a collage.
bool IsPhotoBeside(const MVObject& photo, const MVObject& object);
// Those that begin together with it
std::vector<MVObject*> ListBeside(const MVSourceComposition& composition, const MVObject& photo);

// Photos that follow each other in the timeline, and may both be there for a while

bool HasTransparentParts(const MVObject& photo);       // those behind it are also seen while its eye is closed
bool HidesOthers(const MVObject& photo, double seen);  // false for a double exposure, for example
// True if the photo behind this one is seen, too: a part of a smaller one, or more than the sides of one that is only
// wider.
bool IsSeenBehind(const MVSourceComposition& composition, const MVObject& last, const MVObject& photo);
// True if the next photo hides all of this one as soon as it has faded in, at the time `seen`.
bool IsHiddenBy(const MVSourceComposition& composition, const MVObject& photo, const MVObject& next, double seen);
// For a film without keys. In the timeline, only the ends of photos may have been pulled, each in front of those that
// follow it, or only their starts. Returns when others no longer hide the photo, and when they do so for good.
MVTimeSpan FindUncoveredTime(const MVSourceComposition& composition, const MVObject& photo);
