// Adds the colour matrix to MPEG-4 videos, since FFmpeg's encoder leaves it out. Players would assume the wrong one for
// large videos.
#pragma once

#include "media/ffmpeg/library.h"

// These change the headers of an opened encoder, and those that key frames begin with. False if there is no memory.
bool AddMpeg4Colors(AVCodecContext& encoder);
bool AddMpeg4Colors(AVPacket& packet, AVColorSpace colors);
