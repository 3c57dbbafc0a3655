/*
 * Shows the hint for the current canvas state as one centred label. Update fetches the text,
 * SetHintText fits it to the height of the bar, and Layout fits the label to the width or hides
 * it.
 */
#include "canvas/hint_bar.h"

#include <algorithm>
#include <cmath>

#include "canvas/tools/tools.h"
#include "corelib/settings/bubble_tips.h"
#include "corelib/settings/variants.h"
#include "gui/units.h"
#include "paint/font.h"

namespace {

enum ControlId { kText = 100 };

constexpr double kFontSize = 13;
constexpr LGuiColorAlpha kPaper{255, 251, 187, 255};

}  // namespace

double MVHintbar::GetHeight() {
    return IsSplitVariantOn("MORVANELargeguidetexton", "MORVANELargeguidetextoff") ? UnitY(2.7) : UnitY(1.7);
}

void MVHintbar::Build() {
    CreateStaticText(kText, "", {.align = LStaticTextFormat::Centre, .valign = LStaticTextFormat::Middle});
    SetControlFont(kText, LGuiFont::System(kFontSize));
    SetStaticTextBackground(kText, kPaper);
    Update();
}

void MVHintbar::Update() {
    // Updates may come before Build has made the label; Build then catches up by calling this
    // itself.
    if (IsCreated()) SetHintText(GetCanvasHint(session_));
}

void MVHintbar::SetHintText(const std::string& text) {
    std::string shown = text;
    // Measured at its own full width, the text wraps nowhere, so only its line breaks can make it
    // too high. They become spaces then.
    if (MeasureTextHeight(kText, text, MeasureTextWidth(kText, text)) > GetHeight()) {
        std::ranges::replace(shown, '\n', ' ');
    }
    // Compares the text after that replacement, as the label holds this form; unchanged hints
    // cause no new layout.
    if (shown == GetLabelText(kText)) return;
    SetStaticText(kText, shown);
    Relayout();
}

void MVHintbar::ShowHintBarTip() {
    if (!ShouldShowBubbleTip("BTHintBarShows")) return;
    ShowBubbleTip(kText, "Советы по инструменту отображаются здесь во время работы");
}

// A text that is wider than the bar doesn't show.
void MVHintbar::Layout(platform::Rect area) {
    const bool isEmpty = GetLabelText(kText).empty();
    const double width = std::ceil(GetControlTextWidth(kText)) + UnitX(2);
    ShowControl(kText, !isEmpty && width <= area.w);
    SetControlRect(kText, {std::floor(area.x + (area.w - width) / 2), area.y + 2, width, area.h - 4});
}
