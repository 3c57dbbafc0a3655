// Paints the values of properties on the lines of the timeline.
#pragma once

#include "model/object.h"
#include "paint/paint_context.h"
#include "timeline/rows/row_layout.h"

// `time` is in object time.
void PaintPropertyValues(LPaintContext& context, const MVTimelineLine& line, const MVObject& object,
                         const MVAnimationBase& parameter, double time, MVLineSpot hoveredButton);
