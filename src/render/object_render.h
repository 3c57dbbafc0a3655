// The separate image of an object, for effects and masks.
#pragma once

#include <memory>

#include "imaging/core/image_buffer.h"
#include "model/node.h"
#include "model/values/matrix.h"

// Identifies an object together with the outer objects that show its composition, since each may show it in another
// size.
struct MVObjectPlace {
    MVSerial object = 0;
    uint64_t shownBy = 0;  // 0: the composition itself is being viewed
    auto operator<=>(const MVObjectPlace&) const = default;
};

struct MVObjectRender {
    std::shared_ptr<const LImageBuffer> image;  // premultiplied
    MVMatrix matrix;                            // maps the object to the image's pixels
    double time = 0;                            // in the object's time; 0 if it never changes
    bool isComposition = false;                 // it shows other objects
    bool isValid = true;                        // false: the object has changed since it was made
};
