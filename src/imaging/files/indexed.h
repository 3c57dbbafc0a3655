// Converts images to palette indices, for GIF files.
#pragma once

#include "imaging/files/palette.h"

enum class LIndexing {
    Nearest,
    Diffused,  // spreads the error of each pixel to its neighbours, so that gradients look smooth
};

// Makes a new image of type PixelIndex8. Only transparent pixels get the palette's transparent entry.
LResult ConvertToIndexedImage(LTaskContext& task, const LImageBuffer& image, const LImagePalette& palette,
                              LIndexing method, LImageBuffer& indexed);
