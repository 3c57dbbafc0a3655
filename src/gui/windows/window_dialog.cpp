/*
 * Opens a dialog where its settings section says it was left, and saves the placement there on
 * destruction. OnSize divides the content between toolbar, Layout and bottom bar.
 */
#include "gui/windows/window_dialog.h"

#include <utility>

#include "corelib/settings/settings.h"

using platform::Size;

namespace {

constexpr double kBottomBarHeight = 30;

}  // namespace

bool LWindowDialog::OpenAsWindow(LWindow* owner, const std::string& placementSection, Size size, Size minimum) {
    if (GetView()) {
        ShowWindow(true);
        return false;
    }
    using platform::Window;
    CreateNativeWindow({UnitX(size.w), UnitY(size.h)}, Window::Titled | Window::Closable | Window::Resizable, panel_,
                       owner);
    const Size least{UnitX(minimum.w), UnitY(minimum.h)};
    SetMinimumSize(least);
    const bool known = SettingSectionExists(placementSection);
    if (known) RestorePlacement(placementSection, GetSize(), least);
    placementSection_ = placementSection;
    return DoModal(owner, known ? LPlacement::AsItIs : LPlacement::OnScreen);
}

void LWindowDialog::Cancel() { EndDialog(panel_ ? kCommandOK : kCommandCancel); }

void LWindowDialog::DestroyWindow() {
    // Emptied here, so a second call saves nothing. The placement is saved before the base class
    // destroys the window.
    const std::string section = std::exchange(placementSection_, {});
    if (GetView() && !section.empty()) SavePlacement(section);
    LDialog::DestroyWindow();
}

void LWindowDialog::OnSize(Size content) {
    // Without a bottom bar its height is 0. With one, a content height of 400 and a toolbar of 40
    // leave 330 for Layout.
    const double top = PlaceToolbar(content.w), bottom = FindControl(kBottomBar) ? kBottomBarHeight : 0;
    SetControlRect(kBottomBar, {0, content.h - bottom, content.w, bottom});
    Layout({0, top, content.w, content.h - top - bottom});
}
