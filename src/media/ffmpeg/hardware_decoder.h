// Lets the graphics card decode large videos, if the setting "HardwareDecoder" is 1.
//
//   const bool isOnCard = UseGraphicsCard(*codec);  // before the codec is opened
//   if (isOnCard && !FetchFrame(*codec, *frame)) ...  // the processor has to decode the video instead
#pragma once

#include "media/ffmpeg/library.h"

// Returns false if the processor should decode the video.
bool UseGraphicsCard(AVCodecContext& codec);

// Replaces a decoded frame in the card's memory by the one that the processor would have decoded. Returns false if the
// card has failed or can't decode videos of this kind.
bool FetchFrame(const AVCodecContext& codec, AVFrame& frame);
