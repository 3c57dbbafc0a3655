// Ways of objects that last for several pages: what fades in where they appear, and out where they disappear; and what
// moves from one photo to the next, and belongs to none of them.
#pragma once

#include <map>
#include <vector>

#include "editor/slides/slide_keys.h"

struct MVWayFades {
    double inEnd;          // later keys belong to the fade at the end
    double wayIn, wayOut;  // by which the keys of both move
};

std::map<MVAnimationBase*, MVWayFades> ListFades(MVObject& object, const MVSlideArrangement& show,
                                                 const MVTimeSpan& span, const MVPlacement& placement);
void KeepFades(MVAnimationBase& look, int64_t origin, const MVWayFades& fades);

// True if it is on its way whenever one photo follows another, such as a ribbon: it belongs to none of them. False if
// it rests then, or gets another look there.
bool IsOnWay(MVAnimationBase& look, int64_t origin, const MVSlideArrangement& show, const MVTimeSpan& span);
bool MovesAt(MVObject& object, double time);  // true if any of its looks is on the way from one key to the next
// True if it swings to and fro between the same values, as on the beat of a song, and not only once.
bool HasRhythm(const MVAnimationBase& look);
// Then it changes together with a photo, even if another property of the object is on its way.
bool HasKeyAtCut(MVAnimationBase& look, int64_t origin, const MVSlideArrangement& show, const MVTimeSpan& span);
// It goes on at one pace, or in its own rhythm.
void KeepWay(MVAnimationBase& look, int64_t origin, const MVTimeSpan& span, const MVPlacement& placement);
// What only moves while one photo follows another does so on the second one alone, where others come before that now.
void BeginWaysOnPages(MVAnimationBase& look, int64_t origin, const MVSlideArrangement& show, const MVTimeSpan& span,
                      const MVPlacement& placement);
// What flies over several photos does so in one go, though these have got another order, or some of them were deleted
// or copied: as if all slides had stayed. If others have come between them, it does so at the same time as before.
std::vector<MVPlacement::Slide> KeepFlights(MVObject& object, const MVSlideArrangement& show,
                                            std::vector<MVPlacement::Slide> slides);

// Call it when keys have moved from these times: what changes between them still does so in the same way.
void StretchHandles(MVAnimationBase& look, const std::vector<double>& before);
// False while it is outside the frame, or hardly has any size.
bool IsSeenAt(const MVObject& object, double time);
