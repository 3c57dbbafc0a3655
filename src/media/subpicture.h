// Subpictures: images that a DVD shows above its video, as subtitles and for the buttons of menus.
#pragma once

#include <string>

#include "imaging/core/image_buffer.h"

// Encodes an image as one unit of a subpicture stream. The image must have the type PixelIndex8 and use only the
// colours 0 to 3. With a duration (in milliseconds), the colours 1 to 3 are those of the title's palette, and 0 is
// transparent. Without a duration, the image is invisible until the highlights of a menu give it colours. Returns "" if
// the image needs more than the 64 KB of a unit.
std::string EncodeSubpictureUnit(const LImageBuffer& image, LPoint position, int64_t duration = 0);
