// A new speed for an object that keeps its place in the composition.
#pragma once

#include "model/object.h"

// The object keeps its start. Keys that make slides stay where they are: those of its look if it has slides of its own,
// else its marks.
void ChangeSpeedInPlace(MVObject& object, double speed, bool hasSlides);
