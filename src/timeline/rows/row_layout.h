// The places of captions, buttons and values on the lines of the timeline, in points from the top left of a line. Both
// painting and mouse handling use them.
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
inline constexpr double kFirstKeyX = -0.5;  // in the track; keys further left would cover the captions, and are hidden
inline constexpr double kKeyMarkWidth = 9;

enum class MVLineSpot {
    None,
    Fold,
    ProportionLock,  // for scales
    Name,
    SoundToggle,
    VisibilityToggle,
    SoloToggle,
    LockToggle,
    ParentButton,
    GroupToggle,  // switches all effects, or all masks, on or off
    PreviousKey,
    ToggleKey,
    NextKey,
    FirstNumber,  // a value of the property
    SecondNumber,
    Swatch,  // shows a colour or a gradient
    NoFill,
    Track,
};

constexpr bool IsButton(MVLineSpot spot) {
    const bool isText = spot >= MVLineSpot::FirstNumber && spot <= MVLineSpot::Swatch;
    return spot != MVLineSpot::None && spot != MVLineSpot::Name && spot != MVLineSpot::Track && !isText;
}

// Empty if the line doesn't have this part.
platform::Rect GetSpotRect(const MVTimelineLine& line, MVLineSpot spot);
MVLineSpot FindSpot(const MVTimelineLine& line, platform::Point at);
