// Copying in the storyboard. The copies remember what they were on their slides, until they are pasted.
#pragma once

#include <memory>

#include "model/composition.h"

// Returns the composition from which the selected objects are to be copied. Photos are copied without the time in which
// they fade into a photo that isn't copied. The copies remember what they were on their slide (see slide_flags.h).
std::unique_ptr<MVSourceComposition> CloneForCopying(const MVSourceComposition& composition, bool isCut);
// The same while the storyboard is closed. Only opening titles and photos remember their slides.
std::unique_ptr<MVSourceComposition> CloneFromTimeline(const MVSourceComposition& composition);
