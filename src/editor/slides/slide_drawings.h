// Drawings that were divided between slides, for example as one of them shows another colour. Their parts still move
// from slide to slide like a single object, together with the rest of a figure.
#pragma once

#include "model/composition.h"

void RememberDrawing(MVObject& object);                                 // call it before the drawing is divided
bool ArePartsOfDrawing(const MVObject& object, const MVObject& other);  // of the same one
// Its other parts whose outlines it turns into, or they into its own: they need as many vertices.
std::vector<MVObject*> ListPartsWithSameVertices(MVObject& part);
// For pasted objects: they are other drawings than the originals, but their own parts still belong together.
void SeparateDrawings(const std::vector<MVObject*>& copies);

// True if the user has written another text on the next slide.
bool IsRewritten(const MVObject& part, const MVObject& next);

// Lets each part move on to the place of the next one.
void LeadToNextSlides(const MVSourceComposition& composition);
// In the timeline, parts stay where the user puts them. Where they still meet, they move like a single object.
void SmoothDrawnWays(const MVSourceComposition& composition);

// In the timeline, the user may let a part stand still until the next slide begins, or be at its place earlier. Keep it
// so after a change of a part that has led on before.
bool LeadsOn(MVObject& part);
void KeepRest(MVObject& before, MVObject& part);
