// Nodes that convert the frames of a video: their pixel type, size, speed and frame rate.
#pragma once

#include "media/source.h"

// Converts frames to the given pixel type.
LMediaSourceRef MakePixelFormatNode(LMediaSourceRef source, LPixelType type);

// Plays the video at a speed such as 2 or 0.5. A negative speed plays it backwards.
LMediaSourceRef MakeSpeedNode(LMediaSourceRef source, double speed);

// Makes it as fast to step backwards through a video, frame by frame, as to play it forwards.
LMediaSourceRef CreateBackwardNode(LMediaSourceRef source);

// The numbers are stored. Bars are transparent, or black if the pixel type has no alpha channel.
enum class LResizeType { Bars, Crop, Stretch };

// Scales frames to the given size and pixel aspect ratio (width to height).
LMediaSourceRef CreateScaleNode(LMediaSourceRef source, LSize size, LResizeType type = LResizeType::Bars,
                                LRational pixelAspect = {1, 1});

// Draws the frames over black, for files without an alpha channel.
LMediaSourceRef CreateExportFrameNode(LMediaSourceRef source);

// Converts the video to a constant frame rate. Each new frame is the one that the source shows at that time.
LMediaSourceRef MapFrameRate(LMediaSourceRef source, double rate);
