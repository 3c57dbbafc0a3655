// The sizes of texts, for dialogs that place their controls according to their contents.
#include <cmath>

#include "controls/text/label.h"
#include "corelib/text/strings.h"
#include "gui/windows/window_controls.h"
#include "paint/font.h"
#include "platform/controls.h"
#include "platform/textcontrols.h"

namespace {

// A control that is missing or isn't a platform::Control gets the default font, since dynamic_cast
// gives null for both.
platform::Font FontOf(const platform::View* control) {
    const auto* own = dynamic_cast<const platform::Control*>(control);
    return own ? own->font() : platform::Font();
}

// A label's text comes first. If it is empty, the edit text is taken, so the GetControlText
// methods work for labels and fields alike.
std::string TextOf(const LWindowControls& window, int id) {
    const std::string label = window.GetLabelText(id);
    return label.empty() ? window.GetEditText(id) : label;
}

}  // namespace

double LWindowControls::MeasureTextWidth(int id, const std::string& text) const {
    // Only a positive id must belong to a control. With 0 or less the text is still measured, in
    // the default font if there is no control.
    if (id > 0 && !FindControl(id)) return 0;
    return std::ceil(platform::TextLayout(text, FontOf(FindControl(id))).used().w);
}

double LWindowControls::MeasureTextHeight(int id, const std::string& text, double width) const {
    if (text.empty() || (id > 0 && !FindControl(id))) return 0;
    const platform::TextBox lines{.width = width, .wrap = true, .lineSpacing = LStaticText::kLineGap};
    return std::ceil(platform::TextLayout(text, FontOf(FindControl(id)), lines).used().h);
}

double LWindowControls::GetControlTextWidth(int id) const { return MeasureTextWidth(id, TextOf(*this, id)); }

double LWindowControls::GetControlTextHeight(int id, double width) const {
    return MeasureTextHeight(id, TextOf(*this, id), width);
}

std::string LWindowControls::FitTextWithEllipsis(int id, const std::string& text, platform::Size room,
                                                 bool wrap) const {
    const auto fits = [&](const std::string& shown) {
        return wrap ? MeasureTextHeight(id, shown, room.w) <= room.h : MeasureTextWidth(id, shown) <= room.w;
    };
    if (fits(text)) return text;
    const auto shortened = [&](size_t characters) {
        // The cut is counted in characters and then turned into bytes, so that it can't split a
        // letter of several bytes.
        return text.substr(0, Utf8CharsToBytes(text, characters)) + "...";
    };
    // Binary search between a count that fits, or 0, and one that doesn't. For 10 characters with
    // room for 4 and the dots, it tries 5, 2, 3 and 4, and ends with 4 and 5.
    size_t most = 0, tooMany = UTF8CharacterCount(text);
    while (most + 1 < tooMany) {
        const size_t middle = (most + tooMany) / 2;
        (fits(shortened(middle)) ? most : tooMany) = middle;
    }
    // If not even one character fits together with the dots, the result is empty.
    return most ? shortened(most) : std::string();
}

void LWindowControls::SetControlFont(int id, const LGuiFont& font) {
    if (auto* control = FindControl<platform::Control>(id)) control->setFont(font.Native());
}
