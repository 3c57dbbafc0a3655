// The values of properties, as the lines of the timeline show them.
#pragma once

#include "model/object.h"
#include "paint/paint_context.h"
#include "timeline/rows/row_layout.h"

// At that time of the object.
void PaintPropertyValues(LPaintContext& context, const MVTimelineLine& line, const MVObject& object,
                         const MVAnimationBase& parameter, double time);
