// Smooth scaling of one plane of bytes, bicubic in both directions; each output pixel covers what it shrinks.
#pragma once

#include "imaging/core/plane.h"

// Pixels have 1, 3 or 4 channels, which are independent: alpha has to be opaque or premultiplied. False without memory.
bool ResamplePlane(const LPlane& to, const LPlane& from, int channels);
