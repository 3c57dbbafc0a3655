// What lies over several photos is divided when their slides are moved apart. Its parts become one object again when
// they touch, as long as nothing but their times has changed.
#pragma once

#include <map>
#include <vector>

#include "model/composition.h"

// The objects that are still there after slides were moved, each with its copies, by the transforms of the originals
using MVDividedObjects = std::map<const MVTransform*, std::vector<MVObject*>>;

MVSerial GetWhole(const MVObject& object);  // which all parts share; its own one if it never was divided
// The object that was divided, and its copies
void RememberParts(const std::vector<MVObject*>& parts);
// For a copy of a composition: slides of one may be pasted into the other, where they find what they shared.
void RememberWholes(const MVSourceComposition& original, const MVSourceComposition& copy);
void KeepWholes(const std::vector<MVObject*>& copies);  // the same if the user has copied all objects
void ForgetWhole(MVObject& copy);                       // it was a caption, of which each copy is another one
// The object that was divided, or its longest part; null if there is none
MVObject* FindWhole(const MVSourceComposition& composition, const MVObject& copy);
// Texts that the user has made or copied stay as they are, also if they are equal.
void JoinParts(MVSourceComposition& composition);
// True if projects would store the same of both, apart from their names and times.
bool AreEqual(const MVObject& part, const MVObject& next);
// In the timeline, a photo may have been cut while the next one fades in over it, until `fadeEnd`. What was cut off
// would go with that. False if nothing was, or if it has changed since then.
bool JoinEnd(MVSourceComposition& composition, MVObject& photo, double fadeEnd);

// While other slides lie between its parts, what the user changes on one of them is changed on all, as if it were still
// one object. But each may get a text of its own.
std::vector<MVSerial> ListEqualParts(const MVObject& part);
void ChangeOtherPart(MVObject& other, const MVObject& changed);  // replaces it, unless that has got another text
