// The small buttons on the lines of the timeline: which there are, whether one is on, and what it says when the pointer
// rests on it.
#pragma once

#include "timeline/rows/row_layout.h"

bool IsActive(const MVObject& object);  // it can be seen or heard

bool HasButton(const MVSourceComposition& composition, const MVTimelineLine& line, MVLineSpot button);
bool IsButtonEnabled(const MVSourceComposition& composition, const MVTimelineLine& line, MVLineSpot button);
bool IsButtonOn(const MVSourceComposition& composition, const MVTimelineLine& line, MVLineSpot button);
const char* GetSpotToolTip(const MVSourceComposition& composition, const MVTimelineLine& line,
                           MVLineSpot spot);  // "": none
