// Drawings that were divided between slides, for example as one of them shows another colour. Their parts still move
// from slide to slide like a single object, together with the rest of a figure.
#pragma once

#include "model/composition.h"

// Call it before a drawing is divided, and for a copy that shall be another drawing.
void RememberDrawing(MVObject& object);
void ForgetDrawing(MVObject& copy);

// Lets each part move on to the place of the next one.
void LeadToNextSlides(const MVSourceComposition& composition);
