// Other objects may divide a drawn slide: a photo that fades out over it, or a curtain that opens. What rests there and
// is changed on a later part of the slide shall not glide to its new look, but have it since it came to rest.
#pragma once

#include <optional>

#include "editor/slides/slide_list.h"

// From the start of the current drawn slide to that of its current part; none if that is the first one.
std::optional<MVTimeSpan> FindTimeBeforePart(const MVSourceComposition& composition);

bool HasSlideKeyAt(MVObject& object, double time);

// Call it after a change that has set keys at the end of that time. What moves then keeps them there.
void RestEarlier(MVObject& object, const MVTimeSpan& time);
