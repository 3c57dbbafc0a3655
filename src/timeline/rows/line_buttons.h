// The small buttons on the lines of the timeline: which buttons a line has, whether they are on, and their tool tips.
#pragma once

#include "timeline/rows/row_layout.h"

bool IsActive(const MVObject& object);  // true if the object can be seen or heard

bool HasButton(const MVSourceComposition& composition, const MVTimelineLine& line, MVLineSpot button);
bool IsButtonEnabled(const MVSourceComposition& composition, const MVTimelineLine& line, MVLineSpot button);
bool IsButtonOn(const MVSourceComposition& composition, const MVTimelineLine& line, MVLineSpot button);
const char* GetSpotToolTip(const MVSourceComposition& composition, const MVTimelineLine& line,
                           MVLineSpot spot);  // "" if there is none
