/*
 * Opens dialogs that stay above their owner without blocking it. CreateFloating makes the window
 * and starts it through DoModal; CreatePopup also turns on auto-close. Then the owner's signals,
 * connected in WatchOwner, and the loss of the keyboard both send Cancel.
 */
#include "gui/windows/modeless_dialog.h"

using platform::Window;

bool LModelessDialog::CreatePopup(LWindow& owner) {
    if (!CreateFloating(owner)) return false;
    SetAutoClose(true);
    return true;
}

bool LModelessDialog::CreateFloating(LWindow& owner, bool resizable) {
    // Has to be cleared before DoModal reads it, so that the caller can place the window while it
    // is still hidden.
    showOnRun_ = false;
    unsigned style = Window::Titled | Window::Closable;
    if (resizable) style |= Window::Resizable | Window::Minimisable;
    CreateNativeWindow({}, style, panel_, &owner);
    // Keeps the dialog above its owner.
    if (Window* const below = owner.GetNativeWindow()) below->addChild(*GetNativeWindow());
    return DoModal(&owner, LPlacement::OnOwner);
}

bool LModelessDialog::DoModal(LWindow* owner, LPlacement placement) {
    if (!ShowModeless(owner, placement, showOnRun_)) return false;
    WatchOwner();
    return true;
}

void LModelessDialog::SetAutoClose(bool on) {
    if (on == autoClose_) return;
    autoClose_ = on;
    // Before the window exists the choice is only stored; DoModal connects the signals later.
    if (IsCreated()) WatchOwner();
}

void LModelessDialog::WatchOwner() {
    // Starts afresh each time, so repeated calls don't connect twice, and turning auto-close off
    // disconnects.
    watching_.clear();
    const LWindow* const owner = GetOwnerWindow();
    Window* const below = owner ? owner->GetNativeWindow() : nullptr;
    if (!autoClose_ || !below) return;
    for (LNotifier<>* const signal : {&below->willClose, &below->willMinimise, &below->resizeStarted}) {
        watching_.push_back(signal->Connect([this] { SendCommand(kCommandCancel); }));
    }
}

void LModelessDialog::EndDialog(int code) {
    // Turned off first, since closing also takes the keyboard away, and OnDeactivate would cancel
    // once more.
    autoClose_ = false;
    watching_.clear();
    LDialog::EndDialog(code);
}

void LModelessDialog::OnDeactivate() {
    if (!autoClose_) return;
    // Committing the text can run code that closes and deletes this dialog. The id is kept in a
    // local variable, so that no member is touched until FindWindow has found the window again.
    const LWindowId self = Id();
    GetNativeWindow()->setFocus(nullptr);  // commits what the user is typing
    if (!FindWindow(self)) return;
    ShowWindow(false);
    SendCommand(kCommandCancel);
}
