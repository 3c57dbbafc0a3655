/*
 * Reads the property's value at the given time and shows it by type: numbers and points as text,
 * colours and gradients as a swatch. Values of other types leave the area empty.
 */
#include "timeline/property_values.h"

#include "corelib/text/format.h"
#include "editor_dialogs/fill_button.h"

namespace {

constexpr LGuiColor kValue{43, 107, 227};
constexpr double kSwatchWidth = 28;

}  // namespace

void PaintPropertyValues(LPaintContext& context, const MVTimelineLine& line, const MVAnimationBase& parameter,
                         double time, platform::Rect area) {
    // Percentages are stored as fractions, so 0.5 is shown as 50.0. Only the branch for double
    // applies the factor.
    const double factor = line.editor == MVPropertyEditor::Percent ? 100 : 1;
    const platform::Rect swatch{area.x, area.y + 3, kSwatchWidth, area.h - 7};
    std::string text;
    VisitParameter(parameter, [&](const auto& typed) {
        const auto value = typed.GetValueAtTime(time);
        using T = std::remove_cvref_t<decltype(value)>;
        // Chosen at compile time, since each branch compiles only for its own type.
        if constexpr (std::is_same_v<T, double>) {
            text = FormatString("%.1f", value * factor);
        } else if constexpr (std::is_same_v<T, int32_t>) {
            text = FormatString("%d", value);
        } else if constexpr (std::is_same_v<T, MVPoint>) {
            text = FormatString("%.2f,  %.2f", value.x, value.y);
        } else if constexpr (std::is_same_v<T, MVColor>) {
            PaintFill(context, {.color = value}, swatch);
        } else if constexpr (std::is_same_v<T, MVGradient>) {
            PaintFill(context, {.kind = MVFill::Gradient, .gradient = value}, swatch);
        }
    });
    context.SetTextColor(kValue);
    // For swatches the text is still empty here, so nothing is written over them.
    context.DrawTextFormatted(text, {.valign = LDrawTextFormat::Middle}, area.x, area.y, area.w, area.h);
}
