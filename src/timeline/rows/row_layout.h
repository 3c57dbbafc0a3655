// Where things stand on the lines of the timeline, in points from the top left of a line. Painting and the mouse ask
// here.
//
//   caption column                                                                | track
//   > Титр                                        sound  eye  solo  lock  parent  |  [bar of the object]
//      < + >  Позиция                             25.0  -10.0                     |     o      o
#pragma once

#include "gui/units.h"
#include "platform/geometry.h"
#include "timeline/rows/lines.h"

inline constexpr double kTimelineLineHeight = 20;
inline constexpr double kTimelineCaptionWidth = UnitX(45);
inline constexpr double kKeyMarkWidth = 9;

enum class MVLineSpot {
    None,
    Fold,
    ProportionLock,  // of a scale
    Name,
    SoundToggle,
    VisibilityToggle,
    SoloToggle,
    LockToggle,
    ParentButton,
    GroupToggle,  // of all effects, or all masks
    PreviousKey,
    ToggleKey,
    NextKey,
    FirstNumber,  // of a property
    SecondNumber,
    Swatch,  // of a colour or gradient
    NoFill,
    Track,
};

// Empty: the line has nothing of the kind.
platform::Rect GetSpotRect(const MVTimelineLine& line, MVLineSpot spot);
MVLineSpot FindSpot(const MVTimelineLine& line, platform::Point at);
