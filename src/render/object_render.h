// An object that was painted by itself, for its effects and masks.
#pragma once

#include <memory>

#include "imaging/core/image_buffer.h"
#include "model/node.h"
#include "model/values/matrix.h"

// It is known by the objects that show its composition, too: each of them may show it in another size.
struct MVObjectPlace {
    MVSerial object = 0;
    uint64_t shownBy = 0;  // 0: one is looking at the composition itself
    auto operator<=>(const MVObjectPlace&) const = default;
};

struct MVObjectRender {
    std::shared_ptr<const LImageBuffer> image;  // premultiplied
    MVMatrix matrix;                            // from the object to the pixels of the image
    double time = 0;                            // of the object; 0 when it always looks the same
    bool isComposition = false;                 // other objects are seen in it
    bool isValid = true;                        // false: the object has changed since
};
