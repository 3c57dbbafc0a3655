// The values of properties, as the lines of the timeline show them.
#pragma once

#include "model/values/parameter.h"
#include "paint/paint_context.h"
#include "timeline/lines.h"

// At that time of the object, in the area of the line.
void PaintPropertyValues(LPaintContext& context, const MVTimelineLine& line, const MVAnimationBase& parameter,
                         double time, platform::Rect area);
