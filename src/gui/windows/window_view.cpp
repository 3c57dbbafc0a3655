/*
 * Connects the views on the screen with the LWindow around them. Resizes and keys go from the
 * content view to its window, and are ignored once Unbind has cleared the pointer. In the other
 * direction, GetWindowOfView climbs from a view to the innermost content view, and bubble tips and
 * sent commands find their window through it.
 */
#include "gui/windows/window_view.h"

#include <algorithm>

#include "gui/paint/paint_buffer.h"
#include "gui/windows/window.h"
#include "platform/paint.h"
#include "platform/panels.h"
#include "platform/textcontrols.h"
#include "platform/window.h"

using platform::View;

LWindowView::LWindowView(LWindow& window, platform::Rect frame) : LViewBase(frame), window_(&window) {
    setOpaque(true);
}

void LWindowView::setEnabled(bool enabled) {
    if (enabled == enabled_) return;
    // Taken out of the member, so disabling starts with an empty list and enabling leaves no old
    // entries behind.
    const std::vector<platform::Weak<View>> keepDisabled = std::exchange(disabledBefore_, {});
    for (View* child : children()) {
        // With A enabled and B disabled, disabling notes B and turns off A; enabling then skips B
        // and turns on only A. The early return above matters here: a second disabling would note
        // A as well, and A would stay off.
        if (!enabled && !child->enabled()) {
            disabledBefore_.emplace_back(child);
        } else if (std::none_of(keepDisabled.begin(), keepDisabled.end(),
                                [=](const auto& other) { return other.get() == child; })) {
            child->setEnabled(enabled);
        }
    }
    enabled_ = enabled;
    update();
}

void LWindowView::SetBackground(LOffscreenPaintBuffer* background) {
    background_ = background;
    update();
}

void LWindowView::draw(platform::Painter& painter, platform::Rect dirty) {
    if (opaque()) painter.fill(dirty, platform::Brush::solid(platform::systemColour(platform::SystemColour::Window)));
    if (!background_) return;
    LPaintContext context(painter, bounds());
    background_->PaintBackground(context);
}

void LWindowView::frameChanged() {
    if (window_) window_->ViewResized();
}

void LWindowView::shownChanged(bool shown) {
    if (!shown) bubbleTip.Hide();
}

// A press beside the controls commits what the user is typing.
bool LWindowView::mouse(const platform::MouseEvent& event) {
    if (event.kind == platform::MouseEvent::Down && window()) EndTyping(*window());
    return LViewBase::mouse(event);
}

// Only embedded windows get their keys here. Others get them from the native window.
bool LWindowView::key(const platform::KeyEvent& event) {
    return window_ && window_->GetTopLevelWindow() != window_ && window_->HandleKey(event);
}

void EndTyping(platform::Window& window) {
    // Without a focus this is null, both casts give null, and nothing happens.
    const View* const focus = window.focus();
    const bool isTyping =
        dynamic_cast<const platform::TextField*>(focus) || dynamic_cast<const platform::TextView*>(focus);
    if (isTyping) window.setFocus(nullptr);
}

LToolTip* GetBubbleTip(const View& view) {
    const LWindow* const window = GetWindowOfView(&view);
    return window ? &window->GetView()->bubbleTip : nullptr;
}

LWindow* GetWindowOfView(const View* view) {
    for (; view; view = view->parent()) {
        // Only a scroller without a parent is looked into, so a start from the scroller or its
        // bars still finds the dialog. Scrollers further inside are passed on the way up.
        const auto* const scroller = view->parent() ? nullptr : dynamic_cast<const platform::ScrollView*>(view);
        const View* const inside = scroller ? scroller->document() : view;  // on low screens, dialogs scroll
        if (const auto* content = dynamic_cast<const LWindowView*>(inside)) return content->GetWindow();
    }
    return nullptr;
}

bool SendCommandToWindow(const View& from, int command, int notifyCode) {
    LWindow* const window = GetWindowOfView(&from);
    return window && window->SendCommand(command, notifyCode);
}

void PostCommandToWindow(const View& from, int command, int notifyCode) {
    // Outside a window the id is 0, which the overload for ids ignores.
    PostCommandToWindow(WindowIdOfView(from), command, notifyCode);
}
