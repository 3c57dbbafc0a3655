// The small buttons on the lines of the timeline: which there are, whether one is on, and what it says when the pointer
// rests on it.
#pragma once

#include "timeline/row_layout.h"

bool HasButton(const MVSourceComposition& scene, const MVTimelineLine& line, MVLineSpot button);
bool IsButtonOn(const MVSourceComposition& scene, const MVTimelineLine& line, MVLineSpot button);
const char* GetSpotToolTip(const MVSourceComposition& scene, const MVTimelineLine& line, MVLineSpot spot);  // "": none
