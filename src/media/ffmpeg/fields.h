// Old cameras film in fields: the even and the odd lines of a frame show different moments. On a screen that shows
// whole frames, what moves gets edges like combs.
#pragma once

#include "media/ffmpeg/library.h"

// Replaces what has moved in the later field. Leaves frames without fields as they are. `next` may be null.
void RemoveCombs(AVFrame& frame, const AVFrame* next);
