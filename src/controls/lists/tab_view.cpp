/*
 * Appends pages to a platform tab view, so that AddTab() can return the last index, and creates
 * such views in a window under an id.
 */
#include "controls/lists/tab_view.h"

#include "gui/windows/window_controls.h"

LTabView::LTabView(Look look) : LCommandControl(look, kUnplacedControl) {}
LTabView::~LTabView() = default;

int LTabView::AddTab(const std::string& label, platform::Ref<platform::View> page) {
    platform::TabView::insert(count(), label, std::move(page));
    return count() - 1;
}

LTabView* LWindowControls::CreateTabView(int id, platform::Rect at) {
    const auto tabs = platform::makeRef<LTabView>();
    AddControl(id, tabs, at);
    return FindControl<LTabView>(id);
}
