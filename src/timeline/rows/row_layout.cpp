/*
 * Works out each part's rectangle from the line's kind, level and editor alone, and stores nothing
 * between calls. Fold arrow, key buttons and captions are placed from the indent to the right;
 * values and the other buttons are placed by the right end of the caption column. FindSpot asks
 * GetSpotRect for the same rectangles that painting uses, so a changed place moves the picture and
 * the clickable area together.
 */
#include "timeline/rows/row_layout.h"

#include <cmath>

using platform::Rect;

namespace {

constexpr double kIndent = UnitX(1.5), kFoldWidth = 14, kButton = 16, kGap = 5;
// Effects have less room for values, since their names are longer.
constexpr double kValuesWidth = UnitX(14.5), kEffectValuesWidth = UnitX(7.5);
constexpr double kSwatchWidth = 32;

// Rounding down keeps the top on a whole point; with a line of 20 and a button of 16 it is 2.
Rect CentredInLine(double x, double width) {
    return {x, std::floor((kTimelineLineHeight - kButton) / 2), width, kButton};
}

double GetValuesX(const MVTimelineLine& line) {
    return kTimelineCaptionWidth - (line.row.kind == MVRowId::Effect ? kEffectValuesWidth : kValuesWidth);
}

int CountNumbers(MVPropertyEditor editor) {
    switch (editor) {
        case MVPropertyEditor::Point:
        case MVPropertyEditor::Scale:
        case MVPropertyEditor::Rotation: return 2;
        case MVPropertyEditor::Value:
        case MVPropertyEditor::Percent:
        case MVPropertyEditor::Volume:
        case MVPropertyEditor::Effect:
        case MVPropertyEditor::Integer: return 1;
        default: return 0;
    }
}

// `place` counts from the right end of the captions to the left.
Rect GetButtonRect(int place) { return CentredInLine(kTimelineCaptionWidth - (place + 1) * (kButton + kGap), kButton); }

}  // namespace

Rect GetSpotRect(const MVTimelineLine& line, MVLineSpot spot) {
    // The left parts begin at indent - kIndent, so a line of level 1 starts at the left edge and
    // each further level moves them by kIndent.
    const double indent = kIndent * line.level;
    const bool isObject = line.IsObjectRow();
    // A property line also carries the row kind of its owner, so the kind alone wouldn't tell a
    // group's own row from other lines.
    const bool isGroup = line.IsRow() && (line.row.kind == MVRowId::Effects || line.row.kind == MVRowId::Masks);
    const bool isSound = line.row.kind == MVRowId::Sound;
    switch (spot) {
        case MVLineSpot::Fold:
            return line.IsRow() && !isSound ? CentredInLine(indent - kIndent + kGap, kFoldWidth) : Rect();
        case MVLineSpot::Name: {
            // Property lines reserve the room of three key buttons even if they show none, as with
            // Integer, so that captions of one level line up.
            const double keys = line.IsRow() ? kFoldWidth : 3 * kButton;
            const double x = indent - kIndent + keys + 2 * kGap;
            // Five buttons take 5 * (16 + 5) = 105 points from the right end, and the name has to
            // stop before them.
            const int buttons = isObject ? 5 : isGroup ? 1 : 0;
            const double end = line.IsRow() ? kTimelineCaptionWidth - buttons * (kButton + kGap) : GetValuesX(line);
            return {x, 0, end - kGap - x, kTimelineLineHeight};
        }
        case MVLineSpot::ParentButton: return isObject ? GetButtonRect(0) : Rect();
        case MVLineSpot::LockToggle: return isObject ? GetButtonRect(1) : Rect();
        case MVLineSpot::SoloToggle: return isObject ? GetButtonRect(2) : Rect();
        case MVLineSpot::VisibilityToggle: return isObject ? GetButtonRect(3) : Rect();
        case MVLineSpot::SoundToggle: return isObject ? GetButtonRect(4) : Rect();
        case MVLineSpot::GroupToggle: return isGroup ? GetButtonRect(0) : Rect();
        case MVLineSpot::PreviousKey:
        case MVLineSpot::ToggleKey:
        case MVLineSpot::NextKey: {
            // Relies on PreviousKey, ToggleKey and NextKey following each other in MVLineSpot,
            // which gives the places 0, 1 and 2.
            const int place = static_cast<int>(spot) - static_cast<int>(MVLineSpot::PreviousKey);
            const bool hasKeys = !line.IsRow() && line.editor != MVPropertyEditor::Integer;
            return hasKeys ? CentredInLine(indent - kIndent + kGap + place * kButton, kButton) : Rect();
        }
        case MVLineSpot::ProportionLock:
            return line.editor == MVPropertyEditor::Scale ? CentredInLine(GetValuesX(line) - kGap - kButton, kButton)
                                                          : Rect();
        case MVLineSpot::FirstNumber:
        case MVLineSpot::SecondNumber: {
            // The comparison gives 0 or 1. With a single number, index 1 equals the count, so the
            // second spot is empty.
            const int index = spot == MVLineSpot::SecondNumber, count = CountNumbers(line.editor);
            if (index >= count) return {};
            const double width = (kTimelineCaptionWidth - GetValuesX(line)) / count;
            return {GetValuesX(line) + index * width, 0, width - 1, kTimelineLineHeight};
        }
        case MVLineSpot::Swatch: {
            const bool hasColour = line.editor == MVPropertyEditor::Colour || line.editor == MVPropertyEditor::Fill ||
                                   line.editor == MVPropertyEditor::Outline ||
                                   line.editor == MVPropertyEditor::Gradient;
            return hasColour ? Rect{GetValuesX(line), 3, kSwatchWidth, kTimelineLineHeight - 7} : Rect();
        }
        case MVLineSpot::NoFill: {
            // The gradient of an effect has a swatch but no such button, hence the test for the
            // row kind.
            const bool isFill = line.row.kind == MVRowId::Object &&
                                (line.editor == MVPropertyEditor::Fill || line.editor == MVPropertyEditor::Gradient);
            return isFill ? CentredInLine(GetValuesX(line) + kSwatchWidth + kGap, kButton) : Rect();
        }
        case MVLineSpot::Track: return {kTimelineCaptionWidth, 0, 1e9, line.height * kTimelineLineHeight};
        case MVLineSpot::None: break;
    }
    return {};
}

MVLineSpot FindSpot(const MVTimelineLine& line, platform::Point at) {
    // Where rectangles overlap, the spot that comes first in the enum wins. ProportionLock has to
    // stay before Name, since the name of a scale line reaches to GetValuesX - 5 and so covers the
    // lock, which ends at the same point. The loop stops at Track, so a spot added after it would
    // not be found.
    for (int i = 1; i <= static_cast<int>(MVLineSpot::Track); ++i) {
        const auto spot = static_cast<MVLineSpot>(i);
        if (GetSpotRect(line, spot).contains(at)) return spot;
    }
    return MVLineSpot::None;
}
