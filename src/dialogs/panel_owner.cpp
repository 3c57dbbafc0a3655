/*
 * Finds the window for a panel, falling back to the modal window if the asking one isn't created.
 */
#include "dialogs/panel_owner.h"

#include "platform/loop.h"

platform::Window* BringPanelOwnerForward(LWindow* asking) {
    LWindow* const owner = asking ? asking->GetTopLevelWindow() : nullptr;
    if (!owner || !owner->IsCreated()) return platform::modalWindow();
    if (!owner->IsActive() || !owner->IsVisible()) owner->ShowWindow(true);
    return owner->GetNativeWindow();
}
