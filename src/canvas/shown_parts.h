// What one sees of an object. The frame of a composition may be as large as the canvas, although it shows only a small
// character.
#pragma once

#include <vector>

#include "model/composition.h"

struct MVShownPart {
    const MVObject* object;
    int64_t time;     // in the composition that contains it
    MVMatrix matrix;  // maps the units of that composition

    MVQuad GetFrame() const;
};

// Returns the object itself. If it is a composition, returns what that shows, also in further ones inside it.
std::vector<MVShownPart> ListShownParts(const MVObject& object, int64_t time, const MVMatrix& matrix);
