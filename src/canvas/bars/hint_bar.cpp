/*
 * Keeps one hint text in a label and finds the form in which it fits the bar. Update fetches the
 * text through getHint_, and SetHintText stores it in hint_ and asks for a new layout only if it
 * differs. Layout alone writes it to the label, so hint_ keeps its line breaks whatever form is on
 * screen.
 */
#include "canvas/bars/hint_bar.h"

#include <algorithm>
#include <cmath>

#include "corelib/settings/bubble_tips.h"
#include "corelib/settings/variants.h"
#include "gui/units.h"
#include "paint/font.h"

namespace {

enum ControlId { kText = 100 };

constexpr double kFontSize = 13, kSmallFontSize = 10.5;
constexpr LGuiColorAlpha kPaper{255, 251, 187, 255};

}  // namespace

double MVHintBar::GetHeight() { return IsVariantOn("Largeguidetext") ? UnitY(2.7) : UnitY(1.7); }

void MVHintBar::Build() {
    CreateStaticText(kText, "", {.align = LStaticTextFormat::Centre, .valign = LStaticTextFormat::Middle});
    SetStaticTextBackground(kText, kPaper);
    Update();
}

void MVHintBar::Update() {
    if (IsCreated()) SetHintText(getHint_());
}

void MVHintBar::SetHintText(const std::string& text) {
    if (std::exchange(hint_, text) != text) Relayout();
}

void MVHintBar::ShowHintBarTip() {
    Update();  // the text needs a new layout if it was hidden
    if (!ShouldShowBubbleTip(kHintBarTip)) return;
    ShowBubbleTip(kText, "Советы по инструменту отображаются здесь во время работы");
}

// Shows the lines below each other or, if that doesn't fit, in one row. Otherwise they are hidden.
void MVHintBar::Layout(platform::Rect area) {
    struct Form {
        double fontSize;
        bool isOneLine;
    };
    // The first form that fits ends the loop. Font and text go into the label before it is
    // measured, because width and height are asked of the control itself. An empty hint fits no
    // form, which leaves the label hidden.
    for (const Form form : {Form{kFontSize, false}, Form{kFontSize, true}, Form{kSmallFontSize, false}}) {
        std::string text = hint_;
        if (form.isOneLine) std::ranges::replace(text, '\n', ' ');
        SetControlFont(kText, LGuiFont::System(form.fontSize));
        if (text != GetLabelText(kText)) SetStaticText(kText, text);
        const double width = std::ceil(GetControlTextWidth(kText)) + UnitX(2);
        const bool fits = !text.empty() && width <= area.w && GetControlTextHeight(kText, width) <= area.h;
        ShowControl(kText, fits);
        if (!fits) continue;
        SetControlRect(kText, {std::floor(area.x + (area.w - width) / 2), area.y, width, area.h});
        return;
    }
}
