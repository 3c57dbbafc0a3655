// Nodes that fit the pictures of a film to whoever reads them.
#pragma once

#include "media/source.h"

// Pictures of that type, whatever the source has; its size and rate stay.
LMediaSourceRef MakePixelFormatNode(LMediaSourceRef source, LPixelType type);
