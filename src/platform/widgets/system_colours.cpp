/*
 * Translates system colour names into the colours of the program's own look, so that several names
 * can share one colour; selected text, for example, looks like other text and differs in its
 * background.
 */
#include "platform/look.h"
#include "platform/panels.h"

namespace platform {

Colour systemColour(SystemColour which) {
    switch (which) {
        case SystemColour::Window: return look::kWindow;
        case SystemColour::Control: return look::kControl;
        case SystemColour::Text:
        case SystemColour::ControlText:
        case SystemColour::SelectedText: return look::kText;
        case SystemColour::DisabledText: return look::kDisabledText;
        case SystemColour::SelectedTextBack: return look::kTextSelection;
        case SystemColour::Shadow: return look::kOutline;
        case SystemColour::DarkShadow: return look::kGlyph;
        case SystemColour::Frame: return look::kOutlineHover;
        case SystemColour::FocusRing: return look::kAccentLight;
        case SystemColour::LightGrey: return look::kPrompt;
        case SystemColour::Accent: return look::kAccent;
    }
    // Reached by a value without a case, since the switch has no default.
    return look::kText;
}

}  // namespace platform
