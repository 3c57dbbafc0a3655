// How photos of a slide show fade in and out. They remember it for the time when nothing is beside them: at the start
// and the end of the show, or in the clipboard.
#pragma once

#include "model/composition.h"

// In milliseconds: users who drag photos over each other, and set keys by hand, come so near to the end of a fade.
constexpr double kBesideFade = 250;

double GetFadeIn(MVObject& photo);            // in milliseconds; 0 if it doesn't fade in
double GetCutFadeIn(const MVObject& title);   // if all of it lies before its start, as nothing was there before it
double GetFadeOut(const MVObject& photo);     // how long it fades out
double GetCutFadeOut(const MVObject& photo);  // the part behind its end, which was cut off as nothing followed it
// How long it is pushed or zoomed in over the one before it, which is there for `both` of that, or was so elsewhere.
double GetEntrance(MVObject& photo, double both = 0);
bool ComesIn(MVObject& photo, double time);  // for example fades or flies in, within about that time
bool HasFadedOut(const MVObject& photo);     // at its end
bool AppearsAgain(const MVObject& object, double end, double start);  // fades in then, though it was there at `end`
double GetLastSeenTime(const MVObject& photo);  // its end, or when it has faded out before; in the composition's time

// True if the later photo has to be in front of the other one while both are there.
bool IsLaterInFront(const MVSourceComposition& composition, const MVObject& earlier, const MVObject& later);

// Call it before the photo gets other neighbours. `both` is how long the one before it is still there behind it.
void RememberFade(MVObject& photo, bool isFirst, double both);
void RememberFadeOut(MVObject& photo, bool isOverNext);
bool FadesOverNext(const MVObject& photo);  // in front of the photo behind it, now or earlier
// True if it fades out while the next one is there, and never alone, so that nothing but white was left.
bool FadesOutWithNext(const MVObject& photo);
bool FadesOverLast(MVObject& photo);  // or is pushed or zoomed in over the photo before it, now or earlier
// At the start of the show, a photo that usually fades in over another one is there at once. Elsewhere, it fades again.
void AdaptFadeIn(MVObject& photo, bool isFirst);
// The same for a film that fades out in front of the next photo: without one, it is there until its end.
void AdaptFadeOut(MVObject& film, bool isFollowed);

// For a photo that moves away while the next one is pushed in, from that time of the composition on. Where another one
// fades in over it, it stands still.
void RememberWayOut(MVObject& photo, double start);
void AdaptWayOut(MVObject& photo, MVObject& next);

// Lets the photo fade, or be pushed or zoomed in to its own place and size, as another one whose times it has. `both`:
// as for GetEntrance
void TakeFades(MVObject& from, double both, MVObject& photo);

// False if it also fades in as the first photo.
bool FadesOnlyOverLast(MVObject& photo);
bool FadesAlone(MVObject& photo);  // and not over what comes before it
// In milliseconds; see GetNote
double GetWaitForFade(const MVObject& caption);
void RememberWaitForFade(MVObject& caption, double wait);

// A photo that stands still was perhaps pulled over the one before it by eye. Then the key with which its slide began
// is a moment beside the end of its fade, where the slide begins now. Null if it isn't there.
MVKey* FindStartBesideFade(MVObject& photo);
// A photo may begin between two frames, where users can't set a key. Then it begins to fade, or to grow, up to a frame
// beside its start, but its slide begins with it.
std::vector<MVKey*> FindKeysBesideStart(MVObject& photo, double frame);
// Keys that lie beside the starts of the photo's slides come there: they were set by eye, or before its bar was pulled.
// `seen` is when it has come in on its page; both times are the composition's.
void SetSlideKeys(MVObject& photo, double pageStart, double seen, double frame);
double GetSeenTime(const MVObject& photo);  // when it has faded in, in the composition's time
// Call it after the photo was moved, with the time of the only position key that it had before: if it was moved on the
// slide on which its fade ends, it also was there while it faded in, and if it was moved while another slide was shown,
// it is there on its own.
void StandStill(MVObject& photo, double onlyKey);
