// A cursor with a ring that shows the size of the eraser.
#pragma once

#include "platform/events.h"

platform::Cursor MakeBrushCursor(double width, double scale);  // `width` is in points, `scale` in pixels per point
