/*
 * Lays a veil with a start button and explaining bubbles over a window, until input or a window
 * event ends it. ShowOver() attaches the control at the window's full size, then sets up a key
 * filter and three signal connections that lead to Hide(). Hide() takes these apart and detaches
 * the view, so the same object can be shown again later.
 */
#include "controls/help_overlay.h"

#include <cmath>

#include "gui/tool_tip.h"
#include "gui/windows/window.h"
#include "platform/look.h"

using platform::Point;
using platform::Rect;
namespace look = platform::look;

namespace {

constexpr int kOverlay = 2500;
constexpr platform::Colour kVeil = look::rgb(0x1F2329, 0.6F);

constexpr platform::Size kLargeWindow{1365, 993}, kSmallWindow{480, 510};
constexpr double kLargeTips = 1.3;
constexpr platform::Size kButton{480, 84}, kSmallButton{240, 44};
constexpr double kButtonText = 26, kSmallButtonText = 13;

}  // namespace

void LHelpOverlay::ShowOver(LWindow& window, std::span<const LHelpTip> tips) {
    // Takes down an overlay that is still shown, so keys_ and ends_ start empty. In that case
    // closeCommand is posted as well.
    Hide();
    tips_ = tips;
    Attach(window, kOverlay);
    const platform::Size size = window.GetSize();
    window.SetControlRect(kOverlay, {0, 0, size.w, size.h});
    keys_ = std::make_unique<platform::EventFilter>(nullptr, [this](const platform::KeyEvent& key) {
        if (key.kind != platform::KeyEvent::Down) return false;
        Hide();
        return true;
    });
    platform::Window& native = *window.GetNativeWindow();
    for (LNotifier<>* const signal : {&native.lostKey, &native.willClose, &native.resizeStarted}) {
        ends_.push_back(signal->Connect([this] { Hide(); }));
    }
}

void LHelpOverlay::Hide() {
    ends_.clear();
    keys_ = nullptr;
    hovered_ = false;
    // IsShown() asks for the view, so this must come before DetachView(). ShowOver() also calls
    // Hide() when nothing is shown, and then no command may go out.
    if (IsShown() && closeCommand) PostCommand(closeCommand);
    DetachView();
}

Rect LHelpOverlay::GetStartButton() const {
    // One short side is enough for the small button: a 400 x 600 window gets 240 x 44 at (80,
    // 278).
    const bool isSmall = GetWidth() < kSmallWindow.w || GetHeight() < kSmallWindow.h;
    const platform::Size size = isSmall ? kSmallButton : kButton;
    return {std::floor((GetWidth() - size.w) / 2), std::floor((GetHeight() - size.h) / 2), size.w, size.h};
}

void LHelpOverlay::OnMouseMove(Point at) {
    const Rect button = GetStartButton();
    if (std::exchange(hovered_, button.contains(at)) == hovered_) return;
    SetCursor(hovered_ ? platform::Cursor::Hand : platform::Cursor::Arrow);
    Invalidate(button);
}

void LHelpOverlay::Paint(LPaintContext& context) {
    context.Native().fill({0, 0, GetWidth(), GetHeight()}, platform::Brush::solid(kVeil));
    const Rect button = GetStartButton();
    const look::State state{.hovered = hovered_};
    look::drawPlate(context.Native(), button, look::Plate::Primary, state, 8);
    const double size = button.h < kButton.h ? kSmallButtonText : kButtonText;
    look::drawText(context.Native(), "Щелкните, чтобы начать работу", button, platform::Font::system(size, true),
                   look::textOn(look::Plate::Primary, state), platform::TextBox::Centre);

    const bool isLarge = GetWidth() > kLargeWindow.w && GetHeight() > kLargeWindow.h;
    // Bubbles are placed in the unscaled size and enlarged by the transform, so they grow but
    // still point at the same spot. In a large window 1950 wide, `width` is 1500; a tip with x =
    // 0.51 lies at 765, and 765 * 1.3 = 994.5 = 0.51 * 1950.
    const double scale = isLarge ? kLargeTips : 1, width = GetWidth() / scale, height = GetHeight() / scale;
    context.PushTransform();
    context.Scale(scale, scale);
    for (const LHelpTip& tip : tips_)
        DrawBubble(context, tip.text, {tip.x * width, tip.y * height}, {0, 0, width, height});
    context.PopTransform();
}
