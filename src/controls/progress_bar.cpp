/*
 * Creates progress bars in a window and updates them by id, turning a fraction such as 0.25 into
 * 25; an id without a bar is ignored.
 */
#include "gui/windows/window_controls.h"
#include "platform/controls.h"

using platform::ProgressBar;

void LWindowControls::CreateProgressBar(int id, platform::Rect at) {
    AddControl(id, platform::makeRef<ProgressBar>(), at);
}

void LWindowControls::SetProgressPos(int id, double fraction) {
    if (auto* bar = FindControl<ProgressBar>(id)) bar->setValue(fraction * 100);
}

void LWindowControls::SetProgressIndeterminate(int id, bool on) {
    if (auto* bar = FindControl<ProgressBar>(id)) bar->setBusy(on);
}
