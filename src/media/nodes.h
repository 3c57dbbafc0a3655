// Nodes that convert the frames of a video: pixel type, size, speed and frame rate.
#pragma once

#include "media/source.h"

// Converts frames to a pixel type.
LMediaSourceRef MakePixelFormatNode(LMediaSourceRef source, LPixelType type);

// Plays the video at a speed such as 2 or 0.5; below 0 it runs backwards.
LMediaSourceRef MakeSpeedNode(LMediaSourceRef source, double speed);

// Makes stepping back through a video, frame by frame, as fast as playing forwards.
LMediaSourceRef CreateBackwardNode(LMediaSourceRef source);

// As stored; bars are transparent, or black if there is no alpha channel.
enum class LResizeType { Bars, Crop, Stretch };

// Scales frames to a size and a pixel shape (width to height).
LMediaSourceRef CreateScaleNode(LMediaSourceRef source, LSize size, LResizeType type = LResizeType::Bars,
                                LRational pixelAspect = {1, 1});

// Makes frames opaque, on black, for files without alpha.
LMediaSourceRef CreateExportFrameNode(LMediaSourceRef source);

// Converts to a constant frame rate: each frame is the one that the source shows at its time.
LMediaSourceRef MapFrameRate(LMediaSourceRef source, double rate);
