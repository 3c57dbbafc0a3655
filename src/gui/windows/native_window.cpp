#include "gui/windows/native_window.h"

#include <utility>

#include "gui/windows/window.h"

using platform::Rect;

namespace {

void TellFrames(platform::View& view) {
    for (const platform::Ref<platform::View> child : view.children()) {
        child->tellFrameChanged();
        TellFrames(*child);
    }
}

}  // namespace

LNativeWindow::LNativeWindow(LWindow& window, Rect content, unsigned style, Kind kind)
    : Window(content, style, kind),
      window_(&window),
      scales_(scaleChanged.Connect([this](double, double) { ScaleChanged(); })),
      minimises_(willMinimise.Connect([this] {
          if (window_) window_->OnMinimize();
      })) {}

// The close button closes the LWindow through CanCancel and EndDialog, and not this window directly.
bool LNativeWindow::shouldClose() {
    if (!window_) return true;
    toFront();
    const LWindowId id = window_->Id();
    if (window_->IsCreated() && window_->CanCancel() && FindWindow(id)) window_->Cancel();
    return false;
}

void LNativeWindow::becameKey() {
    if (!window_) return;
    if (window_->IsPrepared()) window_->UpdateControls();
    if (window_) window_->OnActivate();
}

void LNativeWindow::resignedKey() {
    if (!window_) return;
    if (window_->IsPrepared() && !isMinimised()) window_->UpdateControls();
    if (window_) window_->OnDeactivate();
}

// The thickness of the frame is known only after the window has appeared.
void LNativeWindow::exposedChanged(bool exposed) {
    if (exposed && !std::exchange(wasSeen_, true) && window_) window_->FitWindowAndResize();
}

void LNativeWindow::resized() {
    if (std::exchange(wasZoomed_, isZoomed()) && !wasZoomed_ && window_) window_->FitWindowAndResize();
}

void LNativeWindow::restored() {
    if (window_) window_->OnRestore();
}

bool LNativeWindow::shouldZoom() { return !window_ || !window_->OnZoom(!isZoomed()); }

Rect LNativeWindow::willResize(Rect from, Rect to) {
    return window_ ? window_->OnSizing(FindDraggedEdge(from, to), to) : to;
}

// Ctrl+W closes the panel that has the keyboard, and not the window with the menu.
bool LNativeWindow::keyEquivalent(const platform::KeyEvent& event) {
    const bool closes = MakeKeyFromEvent(event) == LKey(LKey::Command | 'W');
    return closes && window_ && window_->GetOwnerWindow() && window_->HandleKey(event);
}

bool LNativeWindow::key(const platform::KeyEvent& event) { return window_ && window_->HandleKey(event); }

void LNativeWindow::escape() {
    if (window_ && closesOnEscape) window_->SendCommand(kCommandCancel);
}

// Views with their own paint buffers need new ones.
void LNativeWindow::ScaleChanged() {
    if (!window_) return;
    if (content()) TellFrames(*content());
    if (window_) window_->FitWindowAndResize();
}
