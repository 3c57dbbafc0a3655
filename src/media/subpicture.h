// Subpictures: the images that a DVD shows over its video, for subtitles and for the buttons of menus.
#pragma once

#include <string>

#include "imaging/core/image_buffer.h"

// The image, of type PixelIndex8 and with the colours 0 to 3, as one unit of a subpicture stream. With a duration, in
// milliseconds, it has these colours of the title's palette, but for 0, which is clear; else it is invisible until the
// highlights of a menu give it colours. "": it is so rough that it takes more than the 64 KB of a unit.
std::string EncodeSubpictureUnit(const LImageBuffer& image, LPoint position, int64_t duration = 0);
