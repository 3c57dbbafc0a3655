// The ring that shows what an eraser would wipe away.
#pragma once

#include "platform/events.h"

platform::Cursor MakeBrushCursor(double width, double scale);  // in points, and pixels a point
