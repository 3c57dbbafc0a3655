// Images by palette: an index for each pixel, for GIF files and disc menus.
#pragma once

#include "imaging/files/palette.h"

enum class LIndexing {
    Nearest,
    Diffused,  // what a colour is off, its neighbours make up for: gradients stay smooth from afar
};

// Into a new image of type PixelIndex8. Transparent pixels get the palette's entry for them, which no other one gets.
LResult ConvertToIndexedImage(LTaskContext& task, const LImageBuffer& image, const LImagePalette& palette,
                              LIndexing method, LImageBuffer& indexed);
