// Nodes that fit the pictures of a film to whoever reads them.
#pragma once

#include "media/source.h"

// Pictures of that type, whatever the source has; its size and rate stay.
LMediaSourceRef MakePixelFormatNode(LMediaSourceRef source, LPixelType type);

// The film at that speed, such as 2 or 0.5; below 0 it runs from its end to its start.
LMediaSourceRef MakeSpeedNode(LMediaSourceRef source, double speed);

// The same film for somebody who goes back through it picture by picture: that gets as fast as going forward.
LMediaSourceRef CreateBackwardNode(LMediaSourceRef source);

enum class LResizeType { Bars, Crop, Stretch };  // as stored; bars are transparent, or black without an alpha channel

// Pictures of that size, whose pixels have that shape: width to height.
LMediaSourceRef CreateScaleNode(LMediaSourceRef source, LSize size, LResizeType type = LResizeType::Bars,
                                LRational pixelAspect = {1, 1});

// Opaque pictures, for files that know no alpha: what shines through is black.
LMediaSourceRef CreateExportFrameNode(LMediaSourceRef source);

// Pictures at an even rate: each one is what the source shows at its time.
LMediaSourceRef MapFrameRate(LMediaSourceRef source, double rate);
