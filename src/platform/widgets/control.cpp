/*
 * Keeps the enabled state and the font that controls share, and calls update() after a change;
 * setting the same enabled state again does nothing.
 */
#include "platform/controls.h"

namespace platform {

Control::Control(Rect frame) : View(frame) {}
Control::~Control() = default;

bool Control::enabled() const { return enabled_; }

void Control::setEnabled(bool enabled) {
    if (enabled == enabled_) return;
    enabled_ = enabled;
    update();
}

Font Control::font() const { return font_; }

void Control::setFont(const Font& font) {
    font_ = font;
    update();
}

Size Control::naturalSize() const { return {frame().w, frame().h}; }

}  // namespace platform
