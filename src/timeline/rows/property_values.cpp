/*
 * Paints the part of a line that shows its value: up to two numbers, the proportion lock, the
 * swatch and the button for no fill. ListPropertyNumbers supplies the texts, and GetSpotRect says
 * where things go; an empty rectangle means that the line has no such spot.
 */
#include "timeline/rows/property_values.h"

#include "editor_dialogs/fill/fill_button.h"
#include "editor_dialogs/row_buttons.h"
#include "gui/paint/picture_ids.h"
#include "model/shape_object.h"
#include "timeline/rows/property_numbers.h"

namespace {

constexpr LGuiColor kValue{43, 107, 227};

MVFill GetFillAtTime(const MVTimelineLine& line, const MVObject& object, const MVAnimationBase& parameter,
                     double time) {
    // The type of the parameter decides here, not the editor of the line. Whatever isn't a
    // gradient is cast to a colour below, so this may be called only for lines that have a swatch.
    if (parameter.Type() == MVNodeType::Gradient) {
        const auto& gradient = static_cast<const MVGradientParameter&>(parameter);
        return {.kind = MVFill::Gradient, .gradient = gradient.GetValueAtTime(time)};
    }
    const auto* const shape = As<MVObjectShape>(&object);
    // A shape without a fill still has its colour line, so the missing fill has to be told from
    // the shape itself. Outlines and text colours count as solid.
    const bool isNone = line.editor == MVPropertyEditor::Fill && shape && shape->fillKind == MVObjectShape::None;
    return {.kind = isNone ? MVFill::None : MVFill::Solid,
            .color = static_cast<const MVColorParameter&>(parameter).GetValueAtTime(time)};
}

}  // namespace

void PaintPropertyValues(LPaintContext& context, const MVTimelineLine& line, const MVObject& object,
                         const MVAnimationBase& parameter, double time, MVLineSpot hoveredButton) {
    context.SetTextColor(kValue);
    MVLineSpot spot = MVLineSpot::FirstNumber;
    for (const MVPropertyNumber& number : ListPropertyNumbers(line.editor, parameter, time)) {
        // The first pass uses FirstNumber and leaves SecondNumber for the next.
        const platform::Rect at = GetSpotRect(line, std::exchange(spot, MVLineSpot::SecondNumber));
        context.DrawTextFormatted(number.text, {.valign = LDrawTextFormat::Middle}, at.x, at.y, at.w, at.h);
    }
    if (line.editor == MVPropertyEditor::Scale) {
        // The lock belongs to the transform of the object and isn't animated, so `time` has no
        // effect on it.
        const LImageToggle lock{LPicture::ProportionsLocked, LPicture::ProportionsFree,
                                object.GetTransform().keepsProportions};
        PaintImageToggle(context, lock, GetSpotRect(line, MVLineSpot::ProportionLock),
                         hoveredButton == MVLineSpot::ProportionLock);
    }
    if (const platform::Rect swatch = GetSpotRect(line, MVLineSpot::Swatch); !swatch.empty()) {
        PaintFill(context, GetFillAtTime(line, object, parameter, time), swatch);
    }
    if (const platform::Rect none = GetSpotRect(line, MVLineSpot::NoFill); !none.empty()) {
        // This button has no state, hence the same picture for on and off.
        PaintImageToggle(context, {LPicture::NoFill, LPicture::NoFill, true}, none,
                         hoveredButton == MVLineSpot::NoFill);
    }
}
