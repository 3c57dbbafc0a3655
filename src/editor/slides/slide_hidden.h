// After a show was made shorter, the slides behind its end are hidden, and return when it gets longer again. Meanwhile,
// drawings keep their poses on them.
#pragma once

#include <optional>
#include <vector>

#include "model/composition.h"

// The object time of the first one; none if the drawing isn't on hidden slides.
std::optional<double> FindHiddenPose(const MVSourceComposition& composition, MVObject& drawing);

// Gives these drawings, and what is attached to them, an object of their own on hidden slides, so that a change on the
// last slide isn't for those, too.
void LeaveHiddenSlides(MVSourceComposition& composition, const std::vector<MVSerial>& drawings);
// Those that would move on to their hidden poses on the last slide
std::vector<MVSerial> ListMovingToHidden(const MVSourceComposition& composition);
